// Draws the rooms and their collision spaces in the level.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "game/core/units.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/world/physic_cvars.h"

static constexpr u32 CAMERA_ROOM_COLOUR = 0xFF00FFFF;
static constexpr u32 ROOM_COLOUR = 0xFFFFFFFF;
static constexpr u32 SPACE_COLOUR = 0xFFFFFF00;
static constexpr f32 LINE_HEIGHT = 300;

static i32 GetCameraRoom(CEntityManager& em) {
	CEntity* camera = em.GetEntityAt(em.m_nCutsceneCamera);
	if (!camera) {
		const TClientRecord* client = em.m_pClients->Find(0);
		camera = client ? client->entity : nullptr;
	}
	return camera ? camera->GetRoomNumber() : -1;
}

static void DrawSpace(CRoom& room, IScreenText* texts) {
	f32 bounds[8];
	physics::dGeomGetAABB(room.m_pSpace, bounds);
	if (bounds[0] > bounds[4]) {
		return; // nothing stands there
	}
	const BBox box = {ToGame(QVec3{bounds[0], bounds[1], bounds[2]}), ToGame(QVec3{bounds[4], bounds[5], bounds[6]})};
	if (texts) {
		const QVec3 centre = BBoxCenter(box);
		texts->PrintAt3D(centre.x, centre.y, centre.z, "%s", physics::dSpaceGetStatus(room.m_pSpace));
		texts->PrintAt3D(centre.x, centre.y + LINE_HEIGHT, centre.z, "%s: %d %d %s", room.GetName(), room.m_nSpaceUsers,
		                 room.m_nSecondCounter, room.m_dwFlags & RF_ACTIVE ? "enabled" : "disabled");
	}
	gm->pRender->DrawBox(&box, SPACE_COLOUR, nullptr, false);
}

void CEntityManager::DumpRooms() {
	if (!game_physic_draw_rooms || !gm->pRender) {
		return;
	}
	const i32 cameraRoom = GetCameraRoom(*this);
	IScreenText* texts = gm->GetHostServices()->pScreenText;
	for (i32 i = 0; i < m_nRooms; i++) {
		CRoom& room = m_Rooms[i];
		gm->pRender->DrawBox(&room.m_RoomBox, i == cameraRoom ? CAMERA_ROOM_COLOUR : ROOM_COLOUR, nullptr, false);
		if (room.m_pSpace && (game_physic_draw_rooms.Int() == 1 || (room.m_dwFlags & RF_ACTIVE))) {
			DrawSpace(room, texts);
		}
	}
}
