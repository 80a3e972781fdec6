// A creature's shadow in saved games.
#include "engine/stream/media.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/world.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/stepper.h"

// The object may be long gone when a creature that sleeps is saved.
static void ArchiveGroundBody(CMedia& media, physics::dxBody*& body) {
	const bool isGone = media.saving && body && !physics::dWorldGetBodyIndex(g_pPhysicThread->m_pWorld, body);
	physics::dxBody* present = isGone ? nullptr : body;
	PhysicArchiveBodyPtr(present, media);
	media.Forget([&body, present] { body = present; });
}

static void ArchiveTemplate(CMedia& media, MonsterShadowValues& values) {
	for (f32* value : {
			 &values.jointvelerp,
			 &values.jointvelexacterp,
			 &values.jointvelcfm,
			 &values.jointvelfmax,
			 &values.jointvelfmin,
			 &values.jointvelfpositioning,
			 &values.jumpforce,
			 &values.jumpforceratio,
			 &values.velocitythreshold,
			 &values.gravity,
			 &values.mass,
			 &values.dumpangfactor,
			 &values.dumplinfactor,
			 &values.fallingspeedlimit,
			 &values.defaultpositionmovespeed,
			 &values.sphereaddradius,
			 &values.groundtraceadd,
			 &values.statisforce,
			 &values.statisradiusfix,
			 &values.updatepositionshiftspeed,
		 }) {
		media.Archive(*value);
	}
	for (i32* value : {&values.dropladdertimeout, &values.fallingtimeout, &values.groundtimeout, &values.jumptimeout}) {
		media.Archive(*value);
	}
}

void CMonsterShadow::Archive(CMedia& media) {
	media.Mark("CMonsterShadow");
	CPhysicShadow::Archive(media);
	media.Require(m_nShadowKind == PSK_MONSTER && m_nMoveMode >= 0 && m_nMoveMode <= MSJM_TURNINGPASSENGER, "move mode of a creature");
	ArchiveWishes(media);
	media.Archive(m_dwContacts);
	ArchiveGroundBody(media, m_pGroundBody);
	media.Archive(m_dwPrevContacts);
	ArchiveGroundBody(media, m_pPrevGroundBody);
	media.Archive(m_sTemplateName);
	ArchiveTemplate(media, m_Template);
	ArchiveGround(media);
	ArchiveMotion(media);
	CEntity* entity = m_pEntity;
	g_pEM->ArchiveEntityPtr(entity, media);
	if (!media.saving) {
		m_pEntity = entity;
	}
}

void CMonsterShadow::ArchiveMoment(CMedia& media) {
	ArchiveGameTime(media, m_nPlacedTime, true);
	ArchiveIndex(m_nLift, media);
	media.Archive(m_vLiftOrigin);
}

void CMonsterShadow::ArchiveWishes(CMedia& media) {
	media.Archive(m_nCommandWord);
	media.Archive(m_nGroundId);
	media.Archive(m_vMoveDir);
	media.Archive(m_fMoveSpeed);
	media.Archive(m_vSideDir);
	media.Archive(m_fSideSpeed);
	media.Archive(m_vFreeDir);
	media.Archive(m_fFreeSpeed);
	media.Archive(m_fJump);
	media.Archive(m_bLeaveLadder);
	media.Archive(m_bBodyActorFlag);
	ArchiveGameTime(media, m_nLandTime);
	media.Archive(m_fMaxSlopeCos);
	media.Archive(m_bCanClimb);
}

void CMonsterShadow::ArchiveGround(CMedia& media) {
	media.Archive(m_nSurface);
	ArchiveIndex(m_nGroundEntity, media);
	media.Archive(m_vGroundNormal);
	media.Archive(m_vLadderCentre);
	media.Archive(m_vLadderDir);
	media.Archive(m_fClimbVertical);
	media.Archive(m_fClimbSide);
	media.Archive(m_vLadderFoot);
	media.Archive(m_vLadderPull);
	ArchiveGameTime(media, m_nGroundTime);
	ArchiveGameTime(media, m_nGroundStartTime);
	ArchiveGameTime(media, m_nAirStartTime);
	ArchiveGameTime(media, m_nLadderDropTime);
}

void CMonsterShadow::ArchiveMotion(CMedia& media) {
	media.Archive(m_fLastSpeed);
	media.Archive(m_fLandingImpact);
	for (f32& value : m_vAirVelocity) {
		media.Archive(value);
	}
	for (f32& value : m_vLastBodyPos) {
		media.Archive(value);
	}
	media.Archive(m_dwState);
	PhysicArchiveGeomPtr(m_pGeom, media);
	ArchiveGameTime(media, m_nInputUntil);
	ArchiveSignedRef(m_LinkedEntity, media);
	media.Archive(m_vTarget);
	media.Archive(m_fTargetSpeed);
	media.ArchiveMatrix4x4(m_mPassenger);
	media.Archive(m_PassengerAngles);
	media.Archive(m_vLiftContact);
	media.Archive(m_fLiftHeight);
	media.Archive(m_dwCollideMask);
	media.Archive(m_bDriveByDirection);
	media.Archive(m_vDriveDir);
	media.Archive(m_vDrivePoint);
	media.Archive(m_vShift);
	media.Archive(m_vShiftTarget);
	media.Archive(m_vLastGroundOrigin);
	ArchiveGameTime(media, m_nJumpTime);
}
