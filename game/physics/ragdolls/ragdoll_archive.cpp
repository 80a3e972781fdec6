// Ragdolls in saved games. Their bodies and shapes come with the physics world and stand here by number. A dead creature
// that a ragdoll owns is made with the ragdoll's identity, before any entity reads its own record.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_link_pool.h"
#include "game/physics/ragdolls/ragdoll_impulse.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/world/stepper.h"

// How a save refers to the creature.
enum SavedCreature : u32 {
	SCR_NONE,
	SCR_OWNED, // dead
	SCR_LINKED // lies knocked down, and has a place of its own in the table
};

static u32 GetSavedCreature(const CRagdollPhysic& ragdoll) {
	return ragdoll.m_dwRagdollFlags & RDF_LINKED ? SCR_LINKED : ragdoll.m_pMonster ? SCR_OWNED : SCR_NONE;
}

void CRagdollPhysic::ArchiveIdentity(CMedia& media) {
	CPhysic::ArchiveIdentity(media);
	u32 kind = GetSavedCreature(*this);
	media.Archive(kind);
	if (kind != SCR_OWNED || media.failed) {
		return;
	}
	u32 type = media.saving ? m_pMonster->m_dwType : 0;
	media.Archive(type);
	if (media.saving || media.failed) {
		return;
	}
	if (type == ET_ACTOR || type == ET_PLAYER || type == ET_TECHNICS) {
		m_pMonster = static_cast<CMonster*>(CreateEntity(type));
		if (m_pMonster) {
			m_pMonster->m_nUID = m_nUID; // the ragdoll has taken it over with the creature's place in the table
		}
	} else {
		gm->Error(2, "Load error: ragdoll linked monster type has bad type. line %d", 668);
	}
}

void CRagdollPhysic::ArchiveLimbs(CMedia& media, u32 count) {
	if (!media.saving) {
		if (!media.Require(count <= u32(MOST_LIMBS), "number of a ragdoll's limbs")) {
			return;
		}
		m_pLimbs = MakeArray<RagdollLimb>(TAG_LEVEL, i32(count));
		m_nLimbs = m_pLimbs ? i32(count) : 0;
	}
	for (i32 i = 0; i < m_nLimbs && !media.failed; i++) {
		RagdollLimb& limb = m_pLimbs[i];
		PhysicArchiveBodyPtr(limb.pBody, media);
		u32 shapes = u32(limb.nGeoms);
		media.Archive(shapes);
		if (!media.saving && media.Require(shapes <= u32(MOST_LIMBS), "number of a limb's shapes")) {
			limb.pGeoms = PhysicGeomRecord::NewArray(i32(shapes));
			limb.nGeoms = limb.pGeoms ? i32(shapes) : 0;
		}
		for (i32 k = 0; k < limb.nGeoms; k++) {
			limb.pGeoms[k].Archive(media);
		}
		media.Archive(limb.vAngles);
		media.ArchiveUnsigned(limb.nBone);
		PhysicArchiveBodyPtr(limb.pCarrierBody, media);
		media.Archive(limb.vOffset);
		media.ArchiveUnsigned(limb.nParent);
	}
	if (!media.saving) {
		JoinCarriedShapes();
	}
}

// A limb without a body has read a copy of the shape that its carrier owns.
void CRagdollPhysic::JoinCarriedShapes() {
	for (i32 i = 0; i < m_nLimbs; i++) {
		RagdollLimb& limb = m_pLimbs[i];
		if (limb.pBody || !limb.pGeoms) {
			continue;
		}
		const physics::dxGeom* geom = limb.pGeoms->geom;
		PhysicGeomRecord::DeleteArray(limb.pGeoms, limb.nGeoms);
		for (i32 k = 0; geom && k < m_nLimbs && !limb.pGeoms; k++) {
			const RagdollLimb& carrier = m_pLimbs[k];
			PhysicGeomRecord* end = carrier.pGeoms + carrier.nGeoms;
			PhysicGeomRecord* shape = std::find_if(carrier.pGeoms, end, [geom](const PhysicGeomRecord& own) { return own.geom == geom; });
			if (carrier.pBody && shape != end) {
				limb.pGeoms = shape;
				limb.nGeoms = 1;
			}
		}
	}
}

void CRagdollPhysic::ArchiveCreature(CMedia& media) {
	u32 kind = GetSavedCreature(*this);
	media.Archive(kind);
	if (kind == SCR_OWNED && !media.failed) {
		if (!m_pMonster) {
			gm->Error(2, "Load error: ragdoll linked monster is NULL. line %d", 526);
		}
		if (media.Require(m_pMonster, "dead creature of a ragdoll")) {
			m_pMonster->Archive(media);
		}
	} else if (kind == SCR_LINKED) {
		CEntity* creature = m_pMonster;
		g_pEM->ArchiveEntityPtr(creature, media);
		if (!media.saving) {
			const bool isMonster = creature && (creature->m_dwType & ET_MONSTER);
			if (creature && !isMonster) {
				gm->Error(2, "Ragdoll loading error line %d ", 546);
			}
			m_pMonster = isMonster ? static_cast<CMonster*>(creature) : nullptr;
		}
	}
}

void CRagdollPhysic::ArchiveImpulses(CMedia& media) {
	u32 count = 0;
	for (const CPhysicLink* link = m_pImpulses; link; link = link->next) {
		count++;
	}
	media.Archive(count);
	CPhysicLink* saved = m_pImpulses;
	for (u32 i = 0; i < count && !media.failed; i++) {
		RagdollImpulse impulse{};
		if (media.saving) {
			impulse = saved->As<RagdollImpulse>();
			saved = saved->next;
		}
		bool directed = impulse.directed;
		media.Archive(directed);
		media.Archive(impulse.length);
		media.Archive(impulse.strength);
		media.Archive(impulse.end);
		media.Archive(impulse.start);
		impulse.directed = directed;
		if (!media.saving && !media.failed) {
			PushImpulse(m_pImpulses, impulse);
		}
	}
}

void CRagdollPhysic::ArchiveChain(CMedia& media) {
	const CRagdollPhysic* next = media.saving ? GetNextRagdoll() : nullptr;
	i32 index = next ? next->dwNumber : NO_ENTITY;
	media.ArchiveUnsigned(index);
	if (media.saving || media.failed) {
		return;
	}
	CEntity* entity = index == NO_ENTITY ? nullptr : g_pEM->GetEntityAt(index);
	if (entity && entity->m_dwType != ET_RAGDOLL) {
		gm->Error(2, "Load error: ragdoll next instance has bad type. line %d", 606);
	} else {
		m_NextRagdoll = TEntityRef(entity);
	}
}

void CRagdollPhysic::ArchiveHitZones(CMedia& media) {
	CHitZoneSet::ArchiveOwned(media, m_pHitZones, *this);
}

void CRagdollPhysic::Archive(CMedia& media) {
	media.Mark("CRagdollPhysic");
	CPhysic::Archive(media);
	u32 limbs = u32(m_nLimbs);
	media.Archive(limbs);
	ArchiveGameTime(media, m_dwRemoveTime);
	u32 doorAreas = 0; // no longer used
	media.Archive(doorAreas);
	ArchiveGameTime(media, m_dwDoorRemoveTime);
	ArchiveGameTime(media, m_dwDoorFreeTime);
	ArchiveLimbs(media, limbs);
	PhysicArchiveSpacePtr(m_pSpace, media);
	media.ArchiveUnsigned(m_nBonesFrame);
	media.Archive(m_dwSendMask);
	media.Archive(m_fSendAllUntil);
	CEntity* owner = media.saving ? m_LinkedEntity.Get() : nullptr;
	g_pEM->ArchiveEntityPtr(owner, media);
	if (!media.saving) {
		m_LinkedEntity = TEntityRef(owner);
	}
	ArchiveCreature(media);
	ArchiveImpulses(media);
	media.ArchiveUnsigned(m_nHeadLimb);
	media.ArchiveUnsigned(m_nSpineLimb);
	ArchiveChain(media);
	media.ArchiveBuffer(TAG_LEVEL, m_pszInfoName);
	media.ArchiveSigned(m_dwRagdollFlags);
	for (physics::dxSpace*& space : m_pLimbSpaces) {
		PhysicArchiveSpacePtr(space, media);
	}
	ArchiveHitZones(media);
}
