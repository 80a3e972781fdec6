#include "game/creatures/player.h"

CPlayer::CPlayer() {
	m_dwType = ET_PLAYER;
}

void CPlayer::EnsureWeapon(i32 weapon) {}
void CPlayer::SetSpectatorTarget(i32 entity, bool flag) {}
void CPlayer::DumpWeapons() {}
