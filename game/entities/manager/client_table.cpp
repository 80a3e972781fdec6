#include "game/entities/manager/client_table.h"

#include <cstring>

#include "game/clients/config_vars.h"

TClientRecord::TClientRecord() {
	name.Set("Clean");
}

TClientRecord::~TClientRecord() = default;

void TClientRecord::Reset() {
	entity = nullptr;
	name.Set("Clean");
	model = extraText = gender = {};
	clientNumber = NO_CLIENT;
	entityIndex = NO_ENTITY;
	lastCommandWord = 0xFFFFFFFF;
	valueOne = 2;
	valueTwo = valueThree = 0;
	roomsVisited = entitiesSent = 0;
	seenRooms = {};
	configVars.reset();
}

i32 TClientRecord::GetGenderCode() const {
	return !strcmp(gender.text, "male") ? 2 : !strcmp(gender.text, "female") ? 1 : 0;
}

CClientTable::CClientTable(i32 capacity) {
	Grow(capacity);
}

void CClientTable::Grow(i32 count) {
	m_Records.reserve(size_t(count));
	while (GetCount() < count) {
		m_Records.push_back(std::make_unique<TClientRecord>());
	}
	m_InUse.resize(m_Records.size());
}

void CClientTable::SetInUse(i32 client, bool inUse) {
	m_nUsed += i32(inUse) - i32(m_InUse[size_t(client)]);
	m_InUse[size_t(client)] = inUse;
	if (!inUse) {
		m_Records[size_t(client)]->configVars.reset();
	}
}

void CClientTable::ClearInUse() {
	for (i32 client = 0; client < GetCount(); client++) {
		SetInUse(client, false);
	}
}
