// A dictionary whose entries also have numbers.
#pragma once

#include "engine/types.h"

// Like CHashTable, but entries can be counted and numbered, and a key can be found by its value.
class CParserEx {
public:
	// 1 << bits buckets, of which at most 256 are used.
	explicit CParserEx(u32 bits = 8);
	virtual ~CParserEx();
	CParserEx(const CParserEx&) = delete;

	// A key may be entered again; the newest entry hides the older ones.
	void Add(const char* key, intptr_t value);
	intptr_t Find(const char* key, intptr_t defaultValue) const;
	const char* FindKeyByValue(intptr_t value, const char* defaultKey) const;
	i32 Count() const { return total; }
	// Entries are numbered bucket by bucket, newest first. False, with an error, for an index outside 0 to Count() - 1.
	bool GetByIndex(intptr_t* value, const char** key, i32 index) const;
	// Checks the counters, and reports each one that is wrong.
	bool InternalCheck() const;

private:
	struct Entry {
		intptr_t value;
		Entry* next;
		i32 bucketCount; // number of entries in the bucket, held by its first entry; 0 in the others
		char key[];
	};

	u32 bucketCount;
	u32 bits;
	i32 total = 0;
	Entry** buckets;
};
