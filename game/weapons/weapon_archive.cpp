// Saves and loads weapons. Derived classes call CWeapon::Archive and then archive their own values.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/weapons/weapon.h"

// A value that saves hold but that the game no longer needs.
template <class Value>
static void ArchiveUnused(CMedia& media, Value value) {
	media.Archive(value);
}

// A weapon that is made for a loaded creature already has its owner. Only without one is the file's owner used.
static void ArchiveOwner(CMedia& media, CMonster*& owner) {
	i32 index = owner ? owner->dwNumber : NO_ENTITY;
	if (media.saving && !owner) {
		gm->Error(1, "CWeapon::Archive - no pointer to entity-owner");
	}
	media.Archive(index);
	if (!media.saving && !owner) {
		CEntity* entity = g_pEM->GetEntityAt(index);
		owner = entity ? entity->GetMonster() : nullptr;
		if (!owner) {
			gm->Error(1, "CWeapon::Archive - pointer to non-existent entity-owner");
		}
	}
}

void CWeapon::ArchiveView(CMedia& media) {
	media.ArchiveUnsigned(m_nModel);
	ArchiveAnimation(media, m_Animation);
	ArchiveAnimation(media, m_PreviousAnimation);
	if (!media.saving) {
		m_pModel = m_nModel != -1 ? gm->pWorld->GetModel(m_nModel) : nullptr;
	}
}

void CWeapon::Archive(CMedia& media) {
	MarkClass(media, "CWeapon");
	CEvtTarget::Archive(media);
	ArchiveOwner(media, m_pOwner);
	ArchiveIndex(m_nTarget, media);
	media.Archive(m_dwState);
	media.Archive(m_bHidden);
	ArchiveView(media);
	media.ArchiveUnsigned(m_nWeaponSlot);
	media.ArchiveUnsigned(m_nStatus);
	ArchiveGameSeconds(media, m_fNextActionTime);
	media.Archive(m_fFov);
	media.Archive(m_fZoomFOV);
	media.Archive(m_fMaxDist);
	media.Archive(m_fDamage);
	ArchiveUnused(media, u32(0));
	media.ArchiveUnsigned(m_nClipCapacity);
	media.ArchiveUnsigned(m_nClip);
	for (f32* value : {&m_fMoveMult, &m_fJumpMult, &m_fGravityMult, &m_fActivatingTime, &m_fDeactivatingTime, &m_fDeactDeep,
	                   &m_fCrosshairLineLength, &m_fBob}) {
		media.Archive(*value);
	}
	for (f32 bob : {5.0f, 10.0f, 2.5f, 4.0f, 25.0f, 50.0f}) {
		ArchiveUnused(media, bob);
	}
	ArchiveUnused(media, true);
	media.Archive(m_bActionFinished);
	media.Archive(m_bAutoReload);
	media.Archive(m_bAINoise);
	media.Archive(m_vViewOffset);
	ArchiveUnused(media, QVec3());
	media.Archive(m_vBaseOffset);
	for (f32* value : {&m_fJamChance, &m_fJamTime, &m_fJamIntervalMin, &m_fJamIntervalMax}) {
		media.Archive(*value);
	}
	ArchiveGameSeconds(media, m_fNextJamCheck);
}

void CWeapon::ArchiveMoment(CMedia& media) {
	media.Archive(m_bAccurateShot);
	ArchiveMissedTime(media, m_Animation);
}

void CWeapon::ArchiveMoments(CMedia& media) {
	// A ragdoll answers with the dead creature that it owns. A creature that is only knocked down is in the table itself, and its
	// ragdoll isn't.
	ArchiveEachEntity(media, "Attacks", ET_MONSTER | ET_RAGDOLL, [&media](CEntity& entity) {
		CMonster* owner = entity.GetMonster();
		for (u32 carried = owner ? owner->m_dwWeaponMask : 0; carried != 0; carried &= carried - 1) {
			if (CWeapon* weapon = owner->m_pWeapons[LowestSetBit(carried)]) {
				weapon->ArchiveMoment(media);
			}
		}
	});
}
