#include "game/core/hash_table.h"

#include <cstring>

#include "engine/globals.h"
#include "engine/memory_manager.h"

u32 HashKey(const char* key, u32 bits) {
	u32 sum = 0;
	for (u32 i = 0; key[i]; i++) {
		sum += (i & 0xFF) * u8(key[i]);
	}
	u32 folded = sum;
	for (u32 part = 1; part <= 3 && part * bits < 32; part++) {
		folded ^= sum >> part * bits;
	}
	return folded & ((1u << bits) - 1) & 0xFF;
}

CHashTable::CHashTable(u32 bits) : bucketCount(1u << bits), bits(bits), buckets(new Entry*[bucketCount]()) {}

CHashTable::~CHashTable() {
	Clear();
	delete[] buckets;
}

CHashTable::Entry** CHashTable::Locate(const char* key) const {
	Entry** place = &buckets[HashKey(key, bits)];
	while (*place && std::strcmp((*place)->key, key) != 0) {
		place = &(*place)->next;
	}
	return place;
}

const char* CHashTable::Insert(const char* key, intptr_t value) {
	size_t size = std::strlen(key) + 1;
	Entry* entry = static_cast<Entry*>(im->Alloc(sizeof(Entry) + size, TAG_PERMANENT));
	if (!entry) {
		return nullptr;
	}
	Entry*& head = buckets[HashKey(key, bits)];
	entry->value = value;
	entry->next = head;
	std::memcpy(entry->key, key, size);
	head = entry;
	return entry->key;
}

intptr_t CHashTable::Find(const char* key, intptr_t defaultValue) const {
	const Entry* entry = *Locate(key);
	return entry ? entry->value : defaultValue;
}

bool CHashTable::Remove(const char* key) {
	Entry** place = Locate(key);
	Entry* entry = *place;
	if (!entry) {
		return false;
	}
	*place = entry->next;
	im->Free(entry);
	return true;
}

u32 CHashTable::Count() const {
	u32 count = 0;
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		for (const Entry* entry = buckets[bucket]; entry; entry = entry->next) {
			count++;
		}
	}
	return count;
}

void CHashTable::Clear() {
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		while (Entry* entry = buckets[bucket]) {
			buckets[bucket] = entry->next;
			im->Free(entry);
		}
	}
}

u32 CHashTable::GetAll(const char**& keys, intptr_t*& values) const {
	u32 count = Count();
	if (count == 0) {
		keys = nullptr;
		values = nullptr;
		return 0;
	}
	keys = new const char*[count];
	values = new intptr_t[count];
	u32 at = 0;
	for (u32 bucket = 0; bucket < bucketCount; bucket++) {
		for (const Entry* entry = buckets[bucket]; entry; entry = entry->next) {
			keys[at] = entry->key;
			values[at++] = entry->value;
		}
	}
	return count;
}

void CHashTable::FreeAll(const char**& keys, intptr_t*& values) {
	delete[] keys;
	delete[] values;
	keys = nullptr;
	values = nullptr;
}
