#include "game/weapons/kinds/k98_sniper.h"

#include "engine/stream/media.h"

void CWeaponK98Sniper::Archive(CMedia& media) {
	CWeaponK98::Archive(media);
	media.Archive(m_nAltShotStep);
}
