// The game's dictionary from texts to numbers or pointers.
#pragma once

#include "engine/types.h"

// Keys are compared exactly. A key may be entered again: the newest entry hides the older ones until
// it is removed.
class CHashTable {
public:
	// 1 << bits buckets, of which at most 256 are used.
	explicit CHashTable(u32 bits = 8);
	virtual ~CHashTable();
	CHashTable(const CHashTable&) = delete;

	// Returns the table's own copy of the key, or null without memory.
	const char* Insert(const char* key, intptr_t value);
	intptr_t Find(const char* key, intptr_t defaultValue) const;
	// Removes the newest entry of the key; false when there is none.
	bool Remove(const char* key);
	u32 Count() const;
	void Clear();

	// All keys and values, bucket by bucket, newest first. An empty table gives 0 and null. Return the arrays with FreeAll,
	// which also accepts null. The keys belong to the table.
	u32 GetAll(const char**& keys, intptr_t*& values) const;
	static void FreeAll(const char**& keys, intptr_t*& values);

private:
	struct Entry {
		intptr_t value;
		Entry* next;
		char key[];
	};

	// The pointer to the newest entry of the key, or to the end of its chain.
	Entry** Locate(const char* key) const;

	u32 bucketCount;
	u32 bits;
	Entry** buckets;
};

// The bucket of a key in a table of 1 << bits buckets. The first character doesn't count.
u32 HashKey(const char* key, u32 bits);
