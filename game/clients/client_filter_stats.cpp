// Shows developers what the client entity filter does.
#include <cstring>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "game/core/game_cvars.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static const char* GetRoomNameOf(i32 room) {
	return room >= 0 && room < g_pEM->m_nRooms ? g_pEM->m_Rooms[room].GetName() : "<unknown room>";
}

void CEntityManager::ReportSentStates(i32 client, const TClientRecord& record, const CEntityState* states) {
	if (game_client_ef_stats.Int() >= 0 && (game_client_ef_stats.Int() == client || !std::strcmp(game_client_ef_stats.Text(), "all"))) {
		gm->Printf("client%d:  rooms_visited = %d  ents_filtered = %d", client, record.roomsVisited, record.entitiesSent);
	}
	if (!game_debug_ef_log_sended) {
		return;
	}
	gm->Printf("%s", "");
	gm->Printf("===========================================");
	gm->Printf("Start sendeed log total %d", record.entitiesSent);
	for (i32 i = 0; i < record.entitiesSent; i++) {
		const CEntity* entity = m_Entities[states[i].dwNumber];
		gm->Printf("send %d %s UID# %d <%s> r %d rn %s sr %d srn %s ", entity->dwNumber, entity->GetPrintName(), i32(entity->m_nUID),
		           GetTypeKeyword(entity->m_dwType), entity->room, GetRoomNameOf(entity->room), states[i].room,
		           GetRoomNameOf(states[i].room));
	}
	gm->DPrintf("%s", "");
	gm->DPrintf("%s", "");
	for (i32 i = 0; i < record.entitiesSent; i++) {
		gm->DPrintf("%d", states[i].dwNumber);
	}
}

namespace {

struct SentCount {
	i32 total = 0;
	i32 filtered = 0; // entities of the types that developers have selected

	void Add(bool wanted) {
		total++;
		filtered += i32(wanted);
	}
};

// A column of lines on the screen.
struct StatsColumn {
	static constexpr i32 LEFT = 10, LINE = 16;

	IScreenText* screen;
	i32 y = LINE;

	void PrintSeparator() { Print("========================================="); }
	void Print(const char* text) {
		screen->PrintAt(LEFT, y, "%s", text);
		y += LINE;
	}
	void PrintRoom(i32 room, const SentCount& count) {
		screen->PrintAt(LEFT, y, "Room: %d '%s': filtered ents %d, total ents %d", room, g_pEM->m_Rooms[room].GetName(), count.filtered,
		                count.total);
		y += LINE;
	}
};

} // namespace

void CEntityManager::DrawClientFilterStats() {
	IScreenText* screen = gm->GetHostServices()->pScreenText;
	if (!screen) {
		return;
	}
	SentCount all, rooms[MAX_ROOMS];
	for (const CEntity* entity : m_Entities) {
		if (entity->room < 0 || entity->room >= MAX_ROOMS || entity->GetClientStamp(0) != i32(m_nFrameCounter)) {
			continue;
		}
		const bool wanted = entity->m_dwType & u32(game_debugentitiesfilter.Int());
		all.Add(wanted);
		rooms[entity->room].Add(wanted);
		if (wanted && game_debug_ef_showstat.Int() >= 2) {
			screen->PrintAt3D(entity->origin.x, entity->origin.y, entity->origin.z, "[%d]%d %s <%s> r %d:%s", i32(entity->m_nUID),
			                  entity->dwNumber, entity->GetPrintName(), GetTypeKeyword(entity->m_dwType), entity->room,
			                  GetRoomNameOf(entity->room));
		}
	}

	const TRoomFilterBuffers& seen = m_pClients->GetRecord(0).seenRooms;
	StatsColumn column{screen};
	screen->PrintAt(StatsColumn::LEFT, column.y, "Rooms visited: %d; filtered ents %d; total ents %d", seen.count, all.filtered, all.total);
	column.y += StatsColumn::LINE;
	column.PrintSeparator();
	for (i32 i = 0; i < seen.count; i++) {
		const i32 room = seen.lists[seen.currentList][i];
		column.PrintRoom(room, rooms[room]);
		rooms[room] = {};
	}
	column.y += StatsColumn::LINE;
	column.PrintSeparator();
	column.Print("ents from other rooms (viewed_from or locatein)");
	column.y += StatsColumn::LINE;
	for (i32 room = 0; room < m_nRooms; room++) {
		if (rooms[room].total > 0) {
			column.PrintRoom(room, rooms[room]);
		}
	}
}
