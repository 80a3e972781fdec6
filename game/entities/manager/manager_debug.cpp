// Shows developers a level's entities, on the screen and in files.
#include <cstring>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// --- The entity of the developers

CEntity* GetDebugEntity() {
	if (!g_pEM) {
		return nullptr;
	}
	return g_pEM->m_nSelectedEntity == NO_ENTITY ? g_pEM->GetLocalPlayer() : g_pEM->GetEntityAt(g_pEM->m_nSelectedEntity);
}

CEntity* FindDebugEntity() {
	CEntity* entity = GetDebugEntity();
	if (!entity) {
		gm->Printf("Debugged entity is not set");
	}
	return entity;
}

// --- Statistics of the last frame pass

struct StatisticsLine {
	i32 y;
	const char* format;
	i32 value;
	i32 total;
};

static void PrintStatistics(const CEntityManager& em, IScreenText* texts) {
	static constexpr i32 LEFT = 20, ALSO_TO_CONSOLE = 10;
	const TPassStatistics& pass = em.m_PassStatistics;
	const StatisticsLine lines[] = {
		{32, "monsters %d", pass.fromActors, 0},
		{48, "unfreezed %d", pass.fromWakeList, 0},
		{64, "PVS entities %d", pass.fromRooms, 0},
		{80, "Broadcasted entities %d", pass.fromBroadcasts, 0},
		{96, "Processed physic entities %d", pass.fromPhysics, 0},
		{112, "Linked entities %d", pass.spare, 0},
		{128, "ALL entities %d/%d", pass.total, em.m_Entities.GetCount()},
		{148, "PWS entities animated %d", pass.models, 0},
		{168, "PVS rooms %d", pass.roomsVisible, 0},
		{184, "Updated rooms %d/%d", pass.roomsGathered, em.m_nRooms},
		{204, "Unfreeze queue size %d", em.m_WakeList.GetCount(), 0},
	};
	for (const StatisticsLine& line : lines) {
		const TText text = MakeText(line.format, line.value, line.total);
		if (texts) {
			texts->PrintAt(LEFT, line.y, "%s", text.text);
		}
		if (game_debug_update_stat.Int() > ALSO_TO_CONSOLE) {
			gm->DPrintf("%s", text.text);
		}
	}
}

static void PrintTypeCounts(const CEntityManager& em, IScreenText* texts) {
	static constexpr i32 NAMES = 520, COUNTS = 670, LINE_HEIGHT = 16;
	i32 y = LINE_HEIGHT;
	for (i32 bit = 0; texts && bit < 32; bit++) {
		if (*em.m_TypeNames[bit]) {
			texts->PrintAt(NAMES, y, "%2d: %s", bit, em.m_TypeNames[bit]);
			texts->PrintAt(COUNTS, y, "%d", em.m_PassStatistics.byType[bit]);
			y += LINE_HEIGHT;
		}
	}
}

// --- Boxes

static void DrawEntityBox(CEntity& entity) {
	static constexpr f32 HALF_SIZE = 300; // of the cube that stands for an entity without an extent
	static constexpr u32 BOX_COLOUR = 0xFFFFFF00, POINT_COLOUR = 0xFFFF00FF;
	const BBox& box = *entity.GetWorldBoxCached();
	if (box.min != box.max) {
		gm->pRender->DrawBox(&box, BOX_COLOUR, nullptr, false);
		return;
	}
	const QVec3 half = {HALF_SIZE, HALF_SIZE, HALF_SIZE};
	const BBox cube = {entity.origin - half, entity.origin + half};
	gm->pRender->DrawBox(&cube, POINT_COLOUR, nullptr, false);
}

static void DrawRoom(const CRoom& room) {
	static constexpr u32 ALL_COLOUR = 0xFFFFFFFF, SOLID_COLOUR = 0xFFFF0000, TOUCH_COLOUR = 0xFF0000FF;
	gm->pRender->DrawBox(&room.m_EntityBox, ALL_COLOUR, nullptr, false);
	if (room.m_nCountedEntities > 0) {
		gm->pRender->DrawBox(&room.m_CountedBox, SOLID_COLOUR, nullptr, false);
	}
	if (room.m_nTouchCount > 0) {
		gm->pRender->DrawBox(&room.m_TouchBox, TOUCH_COLOUR, nullptr, false);
	}
	for (CEntity* entity = room.m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
		DrawEntityBox(*entity);
	}
}

static void DrawRooms(CEntityManager& em) {
	const bool all = !std::strcmp(game_drawrooms.Text(), "all");
	for (i32 i = 0; gm->pRender && i < em.m_nRooms; i++) {
		if (em.m_Rooms[i].m_pFirstEntity && (all || i == game_drawrooms.Int())) {
			DrawRoom(em.m_Rooms[i]);
		}
	}
}

static void DrawEntities(CEntityManager& em) {
	static constexpr i32 SENT_ROOMS_ONLY = -1;
	const i32 wanted = game_debug_entity_id.Int();
	for (CEntity* entity : em.m_Entities) {
		const bool isSent = entity->m_nListRoom == -1 || em.m_Rooms[entity->m_nListRoom].m_nFilteredCounter != 0;
		if ((entity->m_dwType & u32(game_debugentitiesfilter.Int())) && (wanted == -1 || wanted == entity->dwNumber) &&
		    (isSent || game_debugentities.Int() != SENT_ROOMS_ONLY)) {
			entity->DebugDraw();
		}
	}
}

void CEntityManager::DrawDebugStats() {
	static constexpr i32 WITH_TYPES = 2;
	if (game_debug_update_stat) {
		HostServices* services = gm->GetHostServices();
		IScreenText* texts = services ? services->pScreenText : nullptr;
		PrintStatistics(*this, texts);
		if (game_debug_update_stat.Int() % 10 == WITH_TYPES) {
			PrintTypeCounts(*this, texts);
		}
	}
	DrawRooms(*this);
	if (game_debugentities || game_drawpushers || game_drawdynamiccollision) {
		DrawEntities(*this);
	}
}

// --- Waiting events

static void DumpLine(CEntityManager& em, std::FILE* file, i32 number, CEntity* entity) {
	std::fprintf(file, "%d ent %d[%d]:%p, type:'%s', num %d \n", number, i32(entity->m_nUID), entity->dwNumber, static_cast<void*>(entity),
	             em.GetTypeKeyword(entity->m_dwType), entity->GetQueuedCount());
}

void CEntityManager::DumpEntities(std::FILE* file) {
	static const char RULE[] = "=============================================\n";
	for (const bool withRules : {true, false}) {
		i32 number = 0;
		for (CEntity* entity : m_Entities) {
			if (entity->GetQueuedCount() > 0) {
				if (withRules) {
					std::fprintf(file, "\n\n%s%s", RULE, RULE);
				}
				DumpLine(*this, file, number, entity);
				std::fputs("\n", file);
			}
			number++;
		}
	}
}

void DumpEntitiesToFile(std::FILE* file) {
	g_pEM->DumpEntities(file);
}
