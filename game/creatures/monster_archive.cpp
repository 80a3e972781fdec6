// Creatures in saved games.
//
// Ragdoll and storm are made together with the creature's identity, before any entity reads its own values, because others
// may refer to them. Weapons, brain and shadow are made here.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/ai/attack_types.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/archive_owned.h"
#include "game/core/bits.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

// Which ragdolls of a creature are saved.
enum SavedRagdoll : u32 {
	SVR_NONE,
	SVR_WAITING, // for its death
	SVR_BACK_UP  // lies knocked down
};

static u32 GetSavedRagdoll(const CMonster& monster) {
	return monster.m_pRagdoll ? SVR_WAITING : monster.m_pRagdollForBackUp ? SVR_BACK_UP : SVR_NONE;
}

void CMonster::ArchiveIdentity(CMedia& media) {
	CEntity::ArchiveIdentity(media);
	u32 ragdoll = GetSavedRagdoll(*this);
	bool hasStorm = m_pStorm;
	media.Archive(ragdoll);
	media.Archive(hasStorm);
	if (media.saving || media.failed) {
		return;
	}
	if (ragdoll == SVR_WAITING) {
		m_pRagdoll = new CRagdollPhysic;
	} else if (ragdoll == SVR_BACK_UP) {
		m_pRagdollForBackUp = new CRagdollPhysic;
	}
	if (hasStorm) {
		m_pStorm = MakeObject<CTelekineticStorm>(TAG_LEVEL, this);
	}
}

void CMonster::Archive(CMedia& media) {
	MarkClass(media, "CMonster");
	CEntity::Archive(media);
	m_Contact.Archive(media);
	media.Archive(m_fStillTime);
	ArchiveIndex(m_nVehicle, media);
	media.Archive(m_DuckedBox);
	media.Archive(m_SpawnBox);
	media.ArchiveUnsigned(m_nGender);
	media.ArchiveUnsigned(m_nTeam);
	media.Archive(m_vForward);
	media.Archive(m_fNextPainTime);
	media.ArchiveSigned(m_dwButtons);
	media.ArchiveSigned(m_dwPrevButtons);
	media.Archive(m_nSpareEntity);
	media.Archive(m_fDuckFraction);
	media.ArchiveUnsigned(m_nCrouchChange);
	media.Archive(m_fSpare1);
	media.Archive(m_dwSpare2);
	media.Archive(m_dwAnimState);
	media.Archive(m_nTeleportFrames);
	const u32 carried = ArchiveWeaponSlots(media);
	ArchiveTimedEffects(media);
	ArchiveBody(media);
	ArchiveSenses(media);
	CPhysic* attached = CPhysic::From(GetVehicle());
	CPhysic::ArchivePtr(attached, media);
	SetVehicle(attached);
	ArchiveWeapons(media, carried);
	ArchiveVoice(media);
	ArchiveBrain(media);
	media.Archive(m_nSpare3);
	media.Archive(m_fTouchForceStart);
	ArchiveRagdoll(media);
	ArchiveSplinter(media);
	ArchiveStorm(media);
	ArchiveShadow(media);
	ArchiveState(media);
	if (!media.saving) {
		m_ContactEntity = {};
		for (i32 i = 0; i < 2; i++) {
			if (m_PushedChannels[i].animation != channels[i].animation) {
				m_PushedChannels[i] = channels[i];
			}
			channels[i].changed = 0; // or the animations would start anew
		}
	}
}

void CMonster::ArchiveTransitions(CMedia& media) {
	ArchiveEachEntity<CMonster>(media, "Transitions", ET_MONSTER, [&media](CMonster& creature) {
		ArchiveRef(creature.m_ContactEntity, media);
		for (TAnimChannelState& channel : creature.m_PushedChannels) {
			media.Archive(channel);
			if (!media.saving) {
				RebaseAnimation(channel);
			}
		}
	});
}

void CMonster::ArchiveMoments(CMedia& media) {
	ArchiveEachEntity<CMonster>(media, "Moments", ET_MONSTER, [&media](CMonster& creature) {
		if (CAttackBrain* brain = creature.m_pAttackBrain) {
			ArchiveRef(brain->m_LastTarget, media);
			media.Archive(brain->m_vLeadOffset);
		}
		if (creature.m_pShadow) {
			creature.m_pShadow->ArchiveMoment(media);
		}
	});
}

void CMonster::ArchiveKillers(CMedia& media) {
	ArchiveEachEntity<CMonster>(media, "Killers", ET_ACTOR, [&media](CMonster& creature) { ArchiveRef(creature.m_ShockedBy, media); });
}

void CMonster::ArchiveLiftSpeeds(CMedia& media) {
	ArchiveEachEntity<CMonster>(media, "LiftSpeeds", ET_MONSTER, [&media](CMonster& creature) {
		if (creature.m_pShadow) {
			media.Archive(creature.m_pShadow->m_vLiftSpeed);
		}
	});
}

// --- Weapons

// Returns the weapons that have a record in the save, which are those with an object.
u32 CMonster::ArchiveWeaponSlots(CMedia& media) {
	media.ArchiveUnsigned(m_nCurrentWeapon);
	media.ArchiveUnsigned(m_nWantedWeaponSlot);
	u32 carried = 0;
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		carried |= m_pWeapons[id] && (m_dwWeaponMask & (1u << id)) ? 1u << id : 0;
	}
	media.ArchiveSigned(carried);
	media.ArchiveSigned(m_dwHiddenWeapons);
	media.Archive(m_dwSpare5);
	media.ArchiveRaw(m_nSlotWeapon, sizeof m_nSlotWeapon);
	const auto isWeapon = [](i32 id) { return id >= 0 && id <= EWI_TOTAL; };
	media.Require(isWeapon(m_nCurrentWeapon) && std::all_of(std::begin(m_nSlotWeapon), std::end(m_nSlotWeapon), isWeapon) &&
	                  m_nWantedWeaponSlot >= 0 && m_nWantedWeaponSlot <= EWS_NONE && !(carried >> EWI_TOTAL),
	              "weapon slots of a creature");
	return carried;
}

void CMonster::ArchiveWeapons(CMedia& media, u32 carried) {
	if (!media.saving) {
		m_dwWeaponMask = 0;
	}
	for (i32 id = 0; id < EWI_TOTAL && !media.failed; id++) {
		if (!(carried & (1u << id))) {
			continue;
		}
		i32 saved = id;
		media.ArchiveUnsigned(saved);
		if (!media.Require(saved == id, "weapon of a creature")) {
			return;
		}
		ArchiveWeapon(media, id);
		m_dwWeaponMask |= m_pWeapons[id] ? 1u << id : 0;
	}
	for (i32& ammo : m_nAmmo) {
		media.ArchiveUnsigned(ammo);
	}
}

void CMonster::ArchiveWeapon(CMedia& media, i32 id) {
	if (!media.saving && !m_pWeapons[id]) {
		m_pWeapons[id] = g_pWeaponMgr->CreateWeapon(id, this, false, nullptr);
		if (!m_pWeapons[id]) {
			gm->Error(2, "Weapon not created");
		}
	}
	// Nobody else can read the record of that weapon.
	if (media.Require(m_pWeapons[id], "weapon of a creature")) {
		m_pWeapons[id]->Archive(media);
	}
}

void CMonster::ArchiveLostWeapons(CMedia& media) {
	ArchiveEachEntity<CMonster>(media, "LostWeapons", ET_MONSTER, [&media](CMonster& creature) {
		u32 lost = 0;
		for (i32 id = 0; id < EWI_TOTAL; id++) {
			lost |= creature.m_pWeapons[id] && !(creature.m_dwWeaponMask & 1u << id) ? 1u << id : 0;
		}
		media.Archive(lost);
		media.Require(!(lost >> EWI_TOTAL) && !(lost & creature.m_dwWeaponMask), "weapons that a creature has lost");
		for (; lost != 0 && !media.failed; lost &= lost - 1) {
			creature.ArchiveWeapon(media, LowestSetBit(lost));
		}
	});
}

// --- The body

void CMonster::ArchiveTimedEffects(CMedia& media) {
	for (TTimedEffect& effect : m_TimedEffects) {
		media.Archive(effect.bActive);
		media.ArchiveSigned(effect.dwStateBits);
		media.Archive(effect.fValue);
		media.Archive(effect.fTimeLeft);
		media.Archive(effect.nClientCode);
	}
}

void CMonster::ArchiveBody(CMedia& media) {
	media.Archive(m_fArmor);
	media.Archive(m_fDeathTime);
	media.Archive(m_fMaxHealth);
	media.Archive(m_nDropMode);
	media.Archive(m_vViewOffset);
	media.Archive(m_vDuckedViewOffset);
	media.Archive(m_vWeaponOffset);
	media.Archive(m_vDuckedWeaponOffset);
	ArchiveGameTime(media, m_nBodySoundTime);
	ArchiveGameTime(media, m_nBurnEndTime);
	media.Archive(m_fFlameDamageLimit);
	media.Archive(m_nParty);
	media.Require(m_nParty < EAP_COUNT, "party of a creature");
}

void CMonster::ArchiveRagdoll(CMedia& media) {
	u32 kind = GetSavedRagdoll(*this);
	media.Archive(kind);
	if (kind == SVR_NONE || media.failed) {
		return;
	}
	CRagdollPhysic* ragdoll = kind == SVR_WAITING ? m_pRagdoll : m_pRagdollForBackUp;
	if (!ragdoll) {
		gm->Error(2, "CMonster::Archive error. %s is NULL", kind == SVR_WAITING ? "m_pRagdoll" : "m_pRagdollForBackUp");
	}
	if (media.Require(ragdoll, "ragdoll of a creature")) {
		ragdoll->Archive(media);
	}
}

void CMonster::ArchiveSplinter(CMedia& media) {
	bool exists = GetSplinterRagdoll();
	media.Archive(exists);
	if (!exists || media.failed) {
		return;
	}
	if (!media.saving) {
		m_pSplinter = MakeObject<TSplinter>(TAG_LEVEL);
		if (!media.Require(m_pSplinter, "memory for splinters")) {
			return;
		}
	}
	media.Archive(m_pSplinter->fUnused);
	media.Archive(m_pSplinter->nEffect);
	media.Archive(m_pSplinter->vUnused);
	ArchiveIndex(m_pSplinter->Ragdoll, media);
	if (!media.saving && !media.failed && !g_pEM->GetEntityOfType(m_pSplinter->Ragdoll, ET_RAGDOLL)) {
		m_pSplinter->Ragdoll = {};
		gm->Error(2, "Loading splinters error");
	}
}

void CMonster::ArchiveStorm(CMedia& media) {
	if (ArchiveOwned(media, m_pStorm, "storm of a creature", this)) { // a dead creature inside its ragdoll has no identity record
		m_pStorm->Archive(media);
	}
}

void CMonster::ArchiveShadow(CMedia& media) {
	if (ArchiveOwned(media, m_pShadow, "memory for a shadow")) {
		m_pShadow->Archive(media);
		const bool isTouched = m_pShadow->m_pEntity && (m_pShadow->m_dwState & SHS_PHYSIC);
		media.Require(!isTouched || m_Contact.m_pGeom == m_pShadow->m_pGeom, "capsule of a creature");
	}
	if (!media.saving && m_pShadow && m_pShadow->m_pEntity) {
		m_pShadow->m_pEntity = this; // another object may now be in the creature's place of the table
	}
}

// --- The mind

// The AI's list must contain the creature under its number.
static bool IsInAIList(const CMonster& monster) {
	const i32 index = monster.m_nAIIndex;
	return g_pAIManager && g_pAIManager->m_Monsters.IsUsed(index) && g_pAIManager->m_Monsters[index] == &monster;
}

void CMonster::ArchiveSenses(CMedia& media) {
	media.ArchiveUnsigned(m_nAIIndex);
	if (media.Require(m_nAIIndex >= -1 && m_nAIIndex < MAX_ENTITIES, "AI index of a creature") && m_nAIIndex != -1 && !IsInAIList(*this)) {
		gm->Error(1, "Bad monster AI index");
		m_nAIIndex = -1;
	}
	media.ArchiveSigned(m_dwVisibilityPoints);
	media.Archive(m_fDuckChangeTime);
	media.ArchiveUnsigned(m_nPreferredWeapon);
	media.Require(m_nPreferredWeapon >= 0 && m_nPreferredWeapon <= EWI_TOTAL, "preferred weapon of a creature");
	media.Archive(m_dwSpare5); // saves hold it twice
	media.Archive(m_fSpare6[0]);
	media.Archive(m_fSpare6[1]);
	media.Archive(m_fViewAngle);
	media.Archive(m_fViewAngleCos);
	for (f32& parameter : m_fVisibilityParameters) {
		media.Archive(parameter);
	}
	media.Archive(m_fVisibilityDistance1);
	media.Archive(m_fVisibilityDistance2);
}

void CMonster::ArchiveVoice(CMedia& media) {
	TShortString name;
	if (m_pSoundProfile) {
		name = m_pSoundProfile->m_Name;
	}
	media.Archive(name);
	if (!media.saving && !media.failed && !name.IsEmpty() && g_pMonsterSoundProfiles) {
		m_pSoundProfile = g_pMonsterSoundProfiles->LoadProfile(name.text);
	}
}

void CMonster::ArchiveBrain(CMedia& media) {
	if (ArchiveOwned(media, m_pAttackBrain, "memory for an attack brain", this)) {
		m_pAttackBrain->Archive(media);
	}
}

// --- All the rest

void CMonster::ArchiveState(CMedia& media) {
	media.ArchiveSigned(m_dwMonsterFlags);
	media.ArchiveUnsigned(m_nWeaponToDrop);
	media.Archive(m_fDamageMult);
	media.Archive(m_fArmorMult);
	media.ArchiveUnsigned(m_nAttackType);
	media.Require(m_nWeaponToDrop >= 0 && m_nWeaponToDrop <= EWI_TOTAL && m_nAttackType >= 0 && m_nAttackType <= EAT_UNDEFINED,
	              "weapon or attack type of a creature");
	media.ArchiveSigned(m_dwParsedItemSlots);
	media.Archive(m_nRagdollPoseMode);
	ArchiveGameTime(media, m_nContactDelayTime);
	media.ArchiveUnsigned(m_nContactFrame);
	media.Archive(m_fContactStrength);
	media.Archive(m_vSpare4);
	media.Archive(m_vGroundNormal);
	media.Archive(m_nRagdollBlend);
	media.Archive(m_fRagdollBlend);
	for (TLocalTimer& timer : m_LocalTimers) {
		media.Archive(timer.fDuration);
		media.Archive(timer.fStart);
		media.Archive(timer.nId);
		media.Archive(timer.bRunning);
	}
	media.Archive(m_fMoveToEntitySpeed);
	media.Archive(m_fSpare7);
	media.Archive(m_fScriptDamageFactor);
	media.Archive(m_fScriptDamageFactorRate);
	media.Archive(m_fScriptDamageFactorTime);
	media.Archive(m_fScriptDamageFactorEnd);
	media.Archive(m_fFrameFlameDamage);
	media.Archive(m_bKeepItemSlotMask);
}
