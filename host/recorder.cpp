#include "host/recorder.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

static constexpr const char* kindNames[] = {"print",   "developer", "warning",    "error", "notice", "effect",
                                            "message", "sound",     "checkpoint", "draw",  "call"};

// The log of a level that runs for hours must not fill the memory.
static constexpr size_t MAX_ENTRIES = 200000;

const char* LogKindName(LogKind kind) {
	return kindNames[size_t(kind)];
}

bool FindLogKind(const std::string& name, LogKind* out) {
	for (size_t i = 0; i < std::size(kindNames); i++) {
		if (name == kindNames[i]) {
			*out = LogKind(i);
			return true;
		}
	}
	return false;
}

std::string DescribeShape(const DrawnShape& shape) {
	static constexpr const char* names[] = {"line", "box", "sphere", "arrow", "sprite", "rect", "text", "text3d"};
	char place[120];
	std::snprintf(place, sizeof place, "%s colour=0x%08x at=%g,%g,%g ", names[shape.kind], shape.colour, shape.at.x, shape.at.y,
	              shape.at.z);
	return place + shape.text;
}

template <class List>
static void DropOldHalf(List& list) {
	if (list.size() >= MAX_ENTRIES) {
		list.erase(list.begin(), list.begin() + MAX_ENTRIES / 2);
	}
}

void Recorder::Add(LogKind kind, i32 level, std::string text) {
	if (kind == LogKind::Print && !ignoredPrint.empty() && text == ignoredPrint) {
		return;
	}
	DropOldHalf(effects);
	DropOldHalf(messages);
	DropOldHalf(sounds);
	DropOldHalf(checkpoints);
	if (log.size() == MAX_ENTRIES) {
		log.pop_front();
	}
	const bool isGrave = kind == LogKind::Warning || kind == LogKind::Error;
	const bool isPlaced = !place.empty() && (isGrave || kind == LogKind::Print);
	// The module says this about every line with that keyword.
	const bool isHarmless = text.starts_with("Incorrect LuaEventUse flag 'luaeventuse'");
	const bool isTrouble = isGrave || (isPlaced && !isHarmless) || (kind == LogKind::Print && text.starts_with("WARNING"));
	log.push_back({nextNumber++, frame, time, kind, isTrouble, level, isPlaced ? place + text : std::move(text)});
	if (isTrouble && onTrouble) {
		onTrouble(log.back());
	}
}

void Recorder::AddCheckpoint(std::string text) {
	checkpoints.push_back(text);
	Add(LogKind::Checkpoint, 0, std::move(text));
}

void Recorder::Clear() {
	log.clear();
	effects.clear();
	messages.clear();
	sounds.clear();
	checkpoints.clear();
	drawn.clear();
}

size_t Recorder::IndexAfter(u64 number) const {
	// The numbers have no gaps.
	return log.empty() || number < log.front().number ? 0 : std::min<size_t>(number - log.front().number + 1, log.size());
}

std::vector<std::string> Recorder::Texts(LogKind kind) const {
	std::vector<std::string> texts;
	for (const LogEntry& entry : log) {
		if (entry.kind == kind) {
			texts.push_back(entry.text);
		}
	}
	return texts;
}

bool Recorder::Has(LogKind kind, const char* words) const {
	for (const LogEntry& entry : log) {
		if (entry.kind == kind && entry.text.find(words) != std::string::npos) {
			return true;
		}
	}
	return false;
}

void Recorder::AppendValue(std::string& out, i64 value) {
	out += std::to_string(value);
}

void Recorder::AppendValue(std::string& out, f64 value) {
	char text[40];
	std::snprintf(text, sizeof text, "%g", value);
	out += text;
}

void Recorder::AppendValue(std::string& out, const char* value) {
	if (!value) {
		out += "null";
		return;
	}
	out += '"';
	out += value;
	out += '"';
}

static void AppendTriple(std::string& out, f32 a, f32 b, f32 c) {
	char text[100];
	std::snprintf(text, sizeof text, "(%g %g %g)", a, b, c);
	out += text;
}

void Recorder::AppendValue(std::string& out, const QVec3* value) {
	value ? AppendTriple(out, value->x, value->y, value->z) : void(out += "null");
}

void Recorder::AppendValue(std::string& out, const QEuler* value) {
	value ? AppendTriple(out, value->elevation, value->heading, value->roll) : void(out += "null");
}

void Recorder::AppendValue(std::string& out, const BBox* value) {
	if (!value) {
		out += "null";
		return;
	}
	AppendValue(out, &value->min);
	out += "..";
	AppendValue(out, &value->max);
}

void Recorder::AppendValue(std::string& out, const void* value) {
	out += value ? "record" : "null";
}
