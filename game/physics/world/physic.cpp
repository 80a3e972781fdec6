#include "game/physics/world/physic.h"

#include "game/core/stream/media.h"
#include "game/physics/world/physic_thread.h"

u32 CPhysic::s_nLastPart = 0;
bool CPhysic::s_bNoRoomSpaces = false;

CPhysic::CPhysic() {
	m_nKind = POK_PHYSIC;
	CPhysicBase::m_pOwner = this;
}

CPhysic::~CPhysic() {
	if (g_pPhysicThread) {
		g_pPhysicThread->ForgetActivated(this);
	}
}

void CPhysic::InitializePhysicSounds() {}
void CPhysic::ExpireHitEffects() {}
void CPhysic::ClearGlobalLists() {}
void CPhysic::DrawDebugLines() {}

CPhysic* CPhysic::GetLinkedPhysic() {
	return nullptr;
}

void CPhysic::RelinkToLinked() {}

void CPhysic::ArchiveGlobals(CMedia& media) {
	media.Archive(g_PhysicWorldCube);
	media.Archive(s_nLastPart);
	media.Archive(s_bNoRoomSpaces);
}
