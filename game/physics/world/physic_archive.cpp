// Physics objects in saved games.
#include "game/core/stream/media.h"
#include "game/physics/world/physic.h"
#include "game/physics/world/physic_thread.h"

void CPhysic::ArchiveGlobals(CMedia& media) {
	media.Archive(g_PhysicWorldCube);
	media.Archive(s_nLastPart);
	media.Archive(s_bNoRoomSpaces);
}

void CPhysic::Archive(CMedia& media) {
	CEntity::Archive(media);
}
