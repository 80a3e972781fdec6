#include "game/core/text/parser_ex.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "game/core/hash_table.h"
#include "game/core/text/text_tools.h"

CParserEx::CParserEx(u32 bits) : bucketCount(1u << bits), bits(bits), buckets(new Entry*[bucketCount]()) {}

CParserEx::~CParserEx() {
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		while (Entry* entry = buckets[bucket]) {
			buckets[bucket] = entry->next;
			im->Free(entry);
		}
	}
	delete[] buckets;
}

void CParserEx::Add(const char* key, intptr_t value) {
	size_t size = std::strlen(key) + 1;
	Entry* entry = static_cast<Entry*>(im->Alloc(sizeof(Entry) + size, TAG_PERMANENT));
	if (!entry) {
		return;
	}
	Entry*& head = buckets[HashKey(key, bits)];
	entry->value = value;
	entry->next = head;
	entry->bucketCount = 1;
	std::memcpy(entry->key, key, size);
	if (head) {
		entry->bucketCount += head->bucketCount;
		head->bucketCount = 0;
	}
	head = entry;
	total++;
}

intptr_t CParserEx::Find(const char* key, intptr_t defaultValue) const {
	for (const Entry* entry = buckets[HashKey(key, bits)]; entry; entry = entry->next) {
		if (std::strcmp(entry->key, key) == 0) {
			return entry->value;
		}
	}
	return defaultValue;
}

const char* CParserEx::FindKeyByValue(intptr_t value, const char* defaultKey) const {
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		for (const Entry* entry = buckets[bucket]; entry; entry = entry->next) {
			if (entry->value == value) {
				return entry->key;
			}
		}
	}
	return defaultKey;
}

bool CParserEx::GetByIndex(intptr_t* value, const char** key, i32 index) const {
	if (index < 0 || index >= total) {
		gm->Error(0, "%s", MakeText("CParserEx::GetByIndex()\nIndex Overflow\nReqwest item %d, count %d", index, total).text);
		return false;
	}
	i32 left = index;
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		const Entry* head = buckets[bucket];
		if (!head) {
			continue;
		}
		if (head->bucketCount <= left) {
			left -= head->bucketCount;
			continue;
		}
		const Entry* entry = head;
		i32 walked = 0;
		for (; entry && walked < left; walked++) {
			entry = entry->next;
		}
		if (entry) {
			*value = entry->value;
			*key = entry->key;
			return true;
		}
		gm->Error(0, "%s",
		          MakeText("Corrupted Data in CParserEx\nLevel %d, NodePtr %p\nCounters (%d, %d)\nAn Attemp to get item by "
		                   "Index ( %d of %d ), Count %d",
		                   i32(bucket), static_cast<const void*>(head), head->bucketCount, walked, index, left, total)
		              .text);
	}
	return false;
}

bool CParserEx::InternalCheck() const {
	bool sound = true;
	i32 sum = 0;
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		const Entry* head = buckets[bucket];
		i32 length = 0;
		for (const Entry* entry = head; entry; entry = entry->next) {
			length++;
			if (entry != head && entry->bucketCount != 0) {
				gm->Error(0, "CParserEx::InternalCheck(), not root node contain not zero element count");
				sound = false;
			}
		}
		if (head && length != head->bucketCount) {
			gm->Error(0, "CParserEx::InternalCheck() -> Level %p has error, counter missmatch, ( %d != %d )",
			          static_cast<const void*>(head), length, head->bucketCount);
			sound = false;
		}
		sum += length;
	}
	if (sum != total) {
		gm->Error(0, "CParserEx::InternalCheck() -> Total Counter Missmatch ( %d, %d )", sum, total);
		sound = false;
	}
	return sound;
}
