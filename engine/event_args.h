// Typed values that travel with events, script variables and console lines.
#pragma once

#include <cstdio>

#include "engine/types.h"

enum EventVarType : u16 {
	EVT_STRING = 0,
	EVT_VECTOR = 1,
	EVT_INTEGER = 2,
	EVT_FLOAT = 3,
	EVT_EMPTY = 4,
};

inline constexpr u32 NO_STRING_HANDLE = 0xFFFFFFFF;

// One typed value, which can be read as any type. The first reading as another type converts it, and the result is kept
// until the value changes. A text from GetString is valid that long, too. The text is in a slot of the host's string pool,
// which the value owns.
struct CEventVar {
	u16 type = EVT_EMPTY;
	mutable u16 stale = 31; // bit t: the value as type t hasn't been computed yet
	mutable char* text = nullptr;
	mutable QVec3 vector;
	mutable i32 integer = 0;
	mutable f32 number = 0;
	mutable u32 stringHandle = NO_STRING_HANDLE;

	CEventVar() = default;
	CEventVar(const char* newText); // null counts as ""
	CEventVar(const TShortString& newText);
	CEventVar(const CEventVar& source);
	~CEventVar() { ReleaseText(); }

	void SetInt(i32 value);
	void SetFloat(f32 value);
	void SetVector(const QVec3& value);
	void SetString(const char* newText);
	void SetString(const char* newText, size_t length);
	// Copies the type and the primary value. This value keeps its own text slot.
	CEventVar& operator=(const CEventVar& source);
	// Stores a text without changing the type.
	void SetStringRaw(const char* newText);

	const char* GetString() const;       // never null
	const char* GetStringOrNull() const; // null when the value has no text at all
	i32 GetInt() const;
	f32 GetFloat() const;
	const QVec3& GetVector() const;

	// If the whole text reads as a vector, an integer or a float, changes the type to that. The text stays.
	void DetectType();
	bool Equals(const CEventVar& other) const;
	// False, with a developer line, when the record is damaged.
	bool SelfCheck() const;

private:
	bool IsStale(EventVarType reading) const { return stale & (1u << reading); }
	void SetCurrent(EventVarType newType);
	void StoreText(const char* newText, size_t length) const;
	void ReleaseText();
};

// Up to 16 values with their count: the arguments of an event, or the words of a line. An event made from a line of text
// holds the whole line, so its argument 0 is the keyword.
struct CVarsContainer {
	static constexpr i32 MAX_VALUES = 16;

	CEventVar values[MAX_VALUES];
	i32 count = 0;

	CVarsContainer() = default;
	CVarsContainer(const CVarsContainer& source) { *this = source; }
	CVarsContainer& operator=(const CVarsContainer& source);

	// A missing argument reads as an empty value: 0, the zero vector, "".
	const CEventVar& Get(i32 index) const;
	i32 GetInt(i32 index) const { return Get(index).GetInt(); }
	f32 GetFloat(i32 index) const { return Get(index).GetFloat(); }
	const QVec3& GetVector(i32 index) const { return Get(index).GetVector(); }
	const char* GetString(i32 index) const { return Get(index).GetString(); }

	// Append a value; a seventeenth one is dropped.
	void Add(const CEventVar& value);
	void AddInt(i32 value);
	void AddFloat(f32 value);
	void AddVector(const QVec3& value);
	void AddString(const char* text);
	void Add(i32 value) { AddInt(value); }
	void Add(f32 value) { AddFloat(value); }
	void Add(const QVec3& value) { AddVector(value); }
	void Add(const char* text) { AddString(text); }
	void Clear() { count = 0; }

	// Appends the words of a line as texts. Words are separated by tabs, line feeds, spaces and commas. "..." and (...),
	// which may contain brackets, are one word each, without their marks. There are no comments. This serves for single
	// lines, not for files: settings lines that become events, behaviours with their parameters, hit zones, and lists of
	// words in one text.
	void Tokenize(const char* line);

	bool SelfCheck() const;
	void Dump(FILE* out) const;
};

static_assert(sizeof(CEventVar) == 40 && offsetof(CEventVar, integer) == 28 && offsetof(CEventVar, stringHandle) == 36);
static_assert(sizeof(CVarsContainer) == 648 && offsetof(CVarsContainer, count) == 640);
