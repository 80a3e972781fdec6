#include "host/string_pool.h"

#include "host/format.h"
#include "host/recorder.h"

StringPool::StringPool(Recorder& recorder) : recorder(recorder), slots(CAPACITY), next(CAPACITY) {
	Reset();
}

void StringPool::Reset() {
	for (u32 i = 0; i < CAPACITY; i++) {
		slots[i] = {nullptr, 0};
		next[i] = i + 1 < CAPACITY ? i + 1 : END;
	}
	firstFree = 0;
	inUse = 0;
}

StringSlot* StringPool::AllocString() {
	if (firstFree == END) {
		return recorder.Answer("IStringPool::AllocString", (StringSlot*)nullptr);
	}
	u32 index = firstFree;
	firstFree = next[index];
	next[index] = TAKEN;
	inUse++;
	return recorder.Answer("IStringPool::AllocString", &slots[index]);
}

u32 StringPool::GetHandle(StringSlot* slot) {
	return recorder.Answer("IStringPool::GetHandle", u32(slot - slots.data()));
}

StringSlot* StringPool::GetString(u32 handle) {
	return recorder.Answer("IStringPool::GetString", handle < CAPACITY ? &slots[handle] : nullptr, handle);
}

void StringPool::FreeString(u32 handle) {
	recorder.Call("IStringPool::FreeString", handle);
	if (handle >= CAPACITY || next[handle] != TAKEN) {
		recorder.Add(LogKind::Error, 2, Format("String pool: slot %u is released but not in use", handle));
		return;
	}
	next[handle] = firstFree;
	firstFree = handle;
	inUse--;
}
