// The clients: the host's connections, with the bodies that they play.
#pragma once

#include <memory>
#include <ranges>
#include <vector>

#include "engine/types.h"
#include "game/entities/manager/room_filter_buffers.h"

class CEntity;
class TConfigVarTable;

inline constexpr i32 NO_CLIENT = 999;

// A connection. Records never move, because the client's body points at its record.
struct TClientRecord {
	TClientRecord();
	~TClientRecord();
	TClientRecord(const TClientRecord&) = delete;
	TClientRecord& operator=(const TClientRecord&) = delete;

	// Removes everything that belongs to the last client with this number.
	void Reset();
	// 2 for "male", 1 for "female", else 0.
	i32 GetGenderCode() const;

	CEntity* entity = nullptr;
	TShortString name;
	TShortString model;
	TShortString extraText;
	TShortString gender;
	i32 clientNumber = NO_CLIENT;
	i32 entityIndex = NO_ENTITY;
	u32 lastCommandWord = 0xFFFFFFFF;
	i32 valueOne = 2; // this and the next two are kept for the host (ClientInfoRecord)
	i32 valueTwo = 0;
	i32 valueThree = 0;
	i32 roomsVisited = 0;
	i32 entitiesSent = 0;
	TRoomFilterBuffers seenRooms;
	std::unique_ptr<TConfigVarTable> configVars;
};

// Client numbers are indices. A number outside the table, including a negative one, counts as not in use.
class CClientTable {
public:
	explicit CClientTable(i32 capacity);

	i32 GetCount() const { return static_cast<i32>(m_Records.size()); }
	i32 GetUsedCount() const { return m_nUsed; }
	bool IsInUse(i32 client) const { return client >= 0 && client < GetCount() && m_InUse[client]; }
	// The record of any client number inside the table, in use or not.
	TClientRecord& GetRecord(i32 client) { return *m_Records[client]; }
	// The record of a client in use, or null.
	TClientRecord* Find(i32 client) { return IsInUse(client) ? m_Records[client].get() : nullptr; }
	// The bodies of all clients. Ask these where it matters who is near, who looks or who is told: client 0 is only one of them, and on
	// a dedicated server nobody in particular.
	auto GetPlayers() {
		return std::views::iota(0, GetCount()) | std::views::transform([this](i32 client) {
				   const TClientRecord* record = Find(client);
				   return record ? record->entity : nullptr;
			   }) |
		       std::views::filter([](const CEntity* player) { return player != nullptr; });
	}
	void Grow(i32 count);
	// A client who leaves takes his settings along. The rest of the record stays until the number is used again.
	void SetInUse(i32 client, bool inUse);
	void ClearInUse();

private:
	std::vector<std::unique_ptr<TClientRecord>> m_Records;
	std::vector<bool> m_InUse;
	i32 m_nUsed = 0;
};
