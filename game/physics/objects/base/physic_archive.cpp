// Physics objects in saved games. Their bodies, shapes and joints come with the physics world, and stand
// here by number.
#include <cstring>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/archive_owned.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/world/stepper.h"

// --- What all objects share

void CPhysic::ArchiveGlobals(CMedia& media) {
	media.Archive(g_PhysicWorldCube);
	media.Archive(s_nLastPart);
	media.Archive(s_bNoRoomSpaces);
	media.Forget(ForgetHitEffects);
}

void CPhysic::ArchivePtr(CPhysic*& physic, CMedia& media) {
	CEntity* entity = physic;
	g_pEM->ArchiveEntityPtr(entity, media);
	if (media.saving) {
		return;
	}
	physic = From(entity);
	if (entity && !physic) {
		gm->Error(2, "Error loading pointer to CPhysic");
	}
}

// --- Parts of the record

// Vectors of the physics library have a fourth number that nobody needs.
static void ArchiveVector4(CMedia& media, QVec3& vector) {
	f32 unused = 0;
	for (f32* value : {&vector.x, &vector.y, &vector.z, &unused}) {
		media.Archive(*value);
	}
}

template <class Record>
static bool ArchiveRecord(CMedia& media, const char* mark, Record*& record) {
	media.Mark(mark);
	return ArchiveOwned(media, record, mark);
}

static void ArchiveExtinguisher(CMedia& media, PhysicExtinguisher& thruster) {
	ArchiveVector4(media, thruster.force);
	ArchiveVector4(media, thruster.point);
	media.Archive(thruster.longestTime);
	media.Archive(thruster.shortestTime);
	ArchiveGameTime(media, thruster.endTime);
	media.Archive(thruster.state);
	media.Archive(thruster.thrust);
	media.ArchiveUnsigned(thruster.explodeChance);
	media.Archive(thruster.localDirection);
	media.Archive(thruster.localPoint);
}

// A storm is saved with the creature that owns it.
void CPhysic::ArchiveStorm(CMedia& media) {
	media.Mark("<stormptr>");
	CEntity* owner = media.saving && m_pStorm ? m_pStorm->GetTarget() : nullptr;
	g_pEM->ArchiveEntityPtr(owner, media);
	if (media.saving) {
		return;
	}
	m_pStorm = nullptr;
	if (owner && !(owner->m_dwType & ET_MONSTER)) {
		gm->Error(2, "CPhysic loading error. Incorrect storm pointer has been loaded");
	} else if (owner) {
		m_pStorm = static_cast<CMonster*>(owner)->m_pStorm;
	}
}

// --- Joints

static void SaveLibraryJoints(CMedia& media, const PhysicJointListNode* first) {
	u32 count = 0;
	for (const PhysicJointListNode* node = first; node; node = node->next) {
		count++;
	}
	media.Archive(count);
	for (const PhysicJointListNode* node = first; node; node = node->next) {
		physics::dxJoint* joint = node->joint;
		PhysicArchiveJointPtr(joint, media);
	}
}

static void LoadLibraryJoints(CMedia& media, PhysicJointListNode*& first) {
	u32 count = 0;
	media.Archive(count);
	PhysicJointListNode** end = &first;
	for (u32 i = 0; i < count && !media.failed; i++) {
		physics::dxJoint* joint = nullptr;
		PhysicArchiveJointPtr(joint, media);
		if (PhysicJointListNode* node = joint ? MakeObject<PhysicJointListNode>(TAG_LEVEL, PhysicJointListNode{joint, nullptr}) : nullptr) {
			*end = node;
			end = &node->next;
		}
	}
}

static void ArchiveHandler(CMedia& media, TEntityRef& joint, bool& isLocking) {
	i32 index = joint.GetIndex(), uid = i32(joint.uid);
	media.Archive(index);
	media.ArchiveUnsigned(uid);
	joint = {index, EntityUid(uid)};
	media.Archive(isLocking);
}

void CPhysic::SaveHandlers(CMedia& media) {
	u32 count = 0;
	for (const PhysicJointHandler* handler = m_pJointHandlers; handler; handler = handler->next) {
		count++;
	}
	media.Archive(count);
	for (const PhysicJointHandler* handler = m_pJointHandlers; handler; handler = handler->next) {
		TEntityRef joint = handler->joint;
		bool isLocking = handler == m_pLockingJoint;
		ArchiveHandler(media, joint, isLocking);
	}
}

void CPhysic::LoadHandlers(CMedia& media) {
	u32 count = 0;
	media.Archive(count);
	for (u32 i = 0; i < count && !media.failed; i++) {
		TEntityRef joint;
		bool isLocking = false;
		ArchiveHandler(media, joint, isLocking);
		CEntity* entity = media.failed ? nullptr : joint.Get();
		if (entity && entity->m_dwType != ET_PHYSICJOINT) {
			gm->Error(2, "Cant load joint handler %d[%d]", joint.GetIndex(), i32(joint.uid));
		} else if (entity) {
			AddJointHandler(static_cast<CPhysicJoint*>(entity), isLocking);
		}
	}
}

void CPhysic::ArchiveJoints(CMedia& media) {
	media.Mark("PhysicJoints");
	i32 index = dwNumber;
	media.ArchiveUnsigned(index);
	if (media.saving) {
		SaveLibraryJoints(media, m_pLibraryJoints);
		SaveHandlers(media);
		return;
	}
	if (index != dwNumber && !media.failed) {
		gm->Error(2, "Cant load joints info");
	}
	LoadLibraryJoints(media, m_pLibraryJoints);
	LoadHandlers(media);
}

// --- The whole record

void CPhysic::Archive(CMedia& media) {
	media.Mark("CPhysic");
	CPhysicBase::Archive(media);
	CEntity::Archive(media);
	ArchiveJoints(media);
	PhysicArchiveBodyPtr(m_pBody, media);
	media.ArchiveSigned(m_dwPhysicFlags);
	media.ArchiveSigned(m_dwPhysicFlags2);
	media.Archive(m_vModelOffset);
	ArchiveGameTime(media, m_dwSleepTime);
	ArchiveGameTime(media, m_dwDetachTime);
	ArchiveEffectId(media, m_nDestructionEffect);
	ArchiveEffectId(media, m_nFirstEffect);
	ArchiveGameTime(media, m_dwBurnEnd);
	media.Archive(m_nDetachSpread);
	media.Archive(m_nFlameDuration);
	media.Archive(m_fOverForce);
	media.Archive(m_fDamageMass);
	media.Archive(m_fStormLift);
	media.Archive(m_fStormSwirl);
	ArchiveStorm(media);
	ArchiveGameTime(media, m_dwCarryTime);

	if (ArchiveRecord(media, "<contactdamage>", m_pContactDamage)) {
		media.Archive(m_pContactDamage->height);
		media.ArchiveUnsigned(m_pContactDamage->frame);
	}
	if (ArchiveRecord(media, "<extinguisher>", m_pExtinguisher)) {
		ArchiveExtinguisher(media, *m_pExtinguisher);
	}
	media.Archive(m_nFirstBurnTime);
	media.ArchiveUnsigned(m_nAttachSlot);
	if (ArchiveRecord(media, "<linklocker>", m_pNodeLocker)) {
		m_pNodeLocker->Archive(media);
	}
	media.Archive(m_vPullTarget);
	ArchiveGameSeconds(media, m_fPullEnd);
	PhysicArchiveBodyPtr(m_pPullBody, media);
	ArchiveRef(m_NextPart, media);
	ArchiveGameTime(media, m_dwNextImpact);
	for (f32& value : m_vImpactNormal) {
		media.Archive(value);
	}
	media.ArchiveUnsigned(m_nImpactSurface1);
	media.ArchiveUnsigned(m_nImpactSurface2);
	ArchiveGameTime(media, m_dwLastContact);
	ArchiveGameTime(media, m_dwFirstContact);
	media.Mark(m_dwState & ESB_DELETED ? "UNNAMED" : GetPrintName()); // a load takes the name of a deleted one away
	media.ArchiveUnsigned(m_nPartName);
	if (!media.saving) {
		FinishLoading();
	}
	media.Forget([this] { ForgetImpact(); });
	media.Archive(m_fSplashKickMass);
	media.Archive(m_fBulletKickMass);
}

// The values may be wrong, because they may come from a damaged save.
void CPhysic::FinishLoading() {
	if (m_nPartName < 0 || !m_pszName || m_nPartName > i32(std::strlen(m_pszName))) {
		m_nPartName = -1;
	}
	if (m_dwPhysicFlags2 & EPHF2_ACTIVATED) {
		m_dwPhysicFlags2 &= ~EPHF2_ACTIVATED;
		if (g_pPhysicThread) {
			g_pPhysicThread->AddActivated(this);
		}
	}
}

void CPhysic::ForgetImpact() {
	m_dwPhysicFlags &= ~EPHF_IMPACTSENT;
	m_dwPhysicFlags2 &= ~EPHF2_IMPACTPENDING;
	m_fHitStrength = -1;
}
