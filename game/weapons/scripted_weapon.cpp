#include "game/weapons/scripted_weapon.h"

#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "game/core/means_of_death.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

CWeaponScripted* CWeaponScripted::Create(i32 weapon, CEntity* owner) {
	return MakeObject<CWeaponScripted>(TAG_LEVEL, owner, weapon);
}

void CWeaponScripted::Update() {
	if (!m_pOwner) {
		return;
	}
	if (!(m_dwShotFlags & ESF_NO_FIRE_EFFECTS)) {
		ShowWeaponFire(*m_pOwner, m_nWeapon);
	}
	QVec3 start, direction;
	m_pOwner->GetAttackStartPosition(start);
	m_pOwner->GetAimDirection(direction);
	// Every weapon shoots the same bullet.
	TShotValues shot;
	shot.damage = 100;
	shot.force = 100;
	shot.hitEffect = EFX_BULLET_HIT;
	shot.ricochetEffect = EFX_BULLET_RICOCHET;
	shot.horizontalSpread = m_fHorizontalSpread;
	shot.verticalSpread = m_fVerticalSpread;
	shot.range = 100000;
	shot.carried = 100;
	shot.ricochets = 1;
	shot.meansOfDeath = MOD_MP40;
	shot.flags = m_dwShotFlags;
	CWeapon::TraceShot(m_pOwner, start, direction, shot);
}

void CWeaponScripted::Archive(CMedia& media) {
	media.Mark("CWeaponScripted");
	g_pEM->ArchiveEntityPtr(m_pOwner, media);
	media.ArchiveUnsigned(m_nWeapon);
	media.Archive(m_fHorizontalSpread);
	media.Archive(m_fVerticalSpread);
	media.ArchiveSigned(m_dwShotFlags);
}
