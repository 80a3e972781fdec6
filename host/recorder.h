// Records everything that the module sends to the host, in order.
#pragma once

#include "engine/client_records.h"

#include <deque>
#include <functional>
#include <string>
#include <vector>

enum class LogKind : u8 { Print, Developer, Warning, Error, Notice, Effect, Message, Sound, Checkpoint, Draw, Call };

// The word for a kind in host scripts: "print", "developer", ...
const char* LogKindName(LogKind kind);
bool FindLogKind(const std::string& name, LogKind* out);

struct LogEntry {
	u64 number; // counts the entries of all kinds
	u32 frame;
	f32 time; // game time in seconds
	LogKind kind;
	bool isTrouble; // something that level makers or operators should see
	i32 level;      // category of a warning, level of an error or notice, else 0
	std::string text;
};

struct SentEffect {
	i32 client; // -1 for all
	u32 frame;
	ClientFXRecord record;
};

// A message that was composed with the Write operations and then sent.
struct SentMessage {
	enum Form : u8 { Event, Form, Hud } form = Event;
	i32 values[5] = {};   // of an event message
	std::string texts[3]; // of a form or display message
	i32 client = -1;      // -1 for all
	i32 mode = 0;         // of a message to all: 1, 2 or 4
	bool reliable = false;
	u32 frame = 0;
};

struct StartedSound {
	i32 entity; // 4095 for a sound without an entity
	i32 channel;
	std::string name;
	u32 frame;
};

struct DrawnShape {
	enum Kind : u8 { Line, Box, Sphere, Arrow, Sprite, Rect, Text, Text3D } kind;
	u32 colour;
	QVec3 at;         // start, centre or place on the screen
	std::string text; // what was printed, or the shape's measures
};

// "line colour=0xffff0000 at=1,2,3 to=4,5,6"
std::string DescribeShape(const DrawnShape& shape);

class Recorder {
public:
	u32 frame = 0;
	f32 time = 0;
	// Also records every single call of a host operation. This is slow and fills the log, so use it only in tests that
	// check the order of calls.
	bool recordCalls = false;
	// The object of the level that the module is reading, as "FILE:LINE: NAME: ". Everything that the module prints or
	// reports meanwhile begins with it.
	std::string place;
	std::function<void(const LogEntry&)> onTrouble; // may be empty
	std::string ignoredPrint;                       // isn't recorded; empty for none

	std::deque<LogEntry> log;
	std::vector<SentEffect> effects;
	std::vector<SentMessage> messages;
	std::vector<StartedSound> sounds;
	std::vector<std::string> checkpoints;
	std::vector<DrawnShape> drawn; // of the last rendered frame

	void Add(LogKind kind, i32 level, std::string text);
	void AddCheckpoint(std::string text);
	void Clear();
	u64 LastNumber() const { return nextNumber - 1; }
	// Place in the log of the first entry with a higher number.
	size_t IndexAfter(u64 number) const;

	// Records a call with its arguments as text: Call("IWorld::GetModel", handle).
	template <class... Args>
	void Call(const char* operation, const Args&... args) {
		if (recordCalls) {
			std::string text = operation;
			text += '(';
			(AppendArgument(text, args), ...);
			text += ')';
			Add(LogKind::Call, 0, std::move(text));
		}
	}
	// The same for an operation with a result.
	template <class Result, class... Args>
	Result Answer(const char* operation, Result result, const Args&... args) {
		if (recordCalls) {
			Call(operation, args...);
			log.back().text += " = ";
			AppendValue(log.back().text, result);
		}
		return result;
	}

	// All texts of a kind since the last Clear.
	std::vector<std::string> Texts(LogKind kind) const;
	// Whether one of these texts contains the words.
	bool Has(LogKind kind, const char* words) const;

private:
	template <class Value>
	static void AppendArgument(std::string& out, const Value& value) {
		out += out.back() == '(' ? "" : ", ";
		AppendValue(out, value);
	}
	static void AppendValue(std::string& out, i64 value);
	static void AppendValue(std::string& out, i32 value) { AppendValue(out, i64(value)); }
	static void AppendValue(std::string& out, u32 value) { AppendValue(out, i64(value)); }
	static void AppendValue(std::string& out, u64 value) { AppendValue(out, i64(value)); }
	static void AppendValue(std::string& out, bool value) { AppendValue(out, i64(value)); }
	static void AppendValue(std::string& out, f64 value);
	static void AppendValue(std::string& out, const char* value);
	static void AppendValue(std::string& out, const std::string& value) { AppendValue(out, value.c_str()); }
	static void AppendValue(std::string& out, const QVec3* value);
	static void AppendValue(std::string& out, const QEuler* value);
	static void AppendValue(std::string& out, const BBox* value);
	static void AppendValue(std::string& out, const void* value); // for other records: only whether there is one

	u64 nextNumber = 1;
};
