#include "game/ai/behaviours/guns/stationary_weapon.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/matrix.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/systems/physic_system_parts.h"

// --- Parameters

static CTechnics* AsGun(CEntity* entity) {
	return entity && (entity->m_dwType & ET_TECHNICS) ? static_cast<CTechnics*>(entity) : nullptr;
}

void CTAIBStationaryWeapon::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1) {
		const CTechnics* gun = AsGun(g_pEM->FindEntityByName(words.GetString(1)));
		m_Gun = TEntityRef(gun);
		if (!gun) {
			TellOfBadWords(MakeText("Cant find mark entity by name %s", words.GetString(1)).text);
		}
	}
	m_Animation.Set(words.GetString(2));
	ReadAnimation();
	if (words.count > 3) {
		ReadPose(words.GetString(3));
	}
	if (words.count > 4) {
		ReadDismount(words.GetString(4));
	}
	if (CTechnics* gun = GetGun()) {
		FindPlaces(*gun);
	}
}

void CTAIBStationaryWeapon::ReadAnimation() {
	if (m_Animation.IsEmpty()) {
		gm->Warning(0, "CTAIBStationaryWeapon::SetParametrs - no animation name");
	}
	if (!m_pActor->HasAnimation(m_Animation.text)) {
		gm->Warning(0, "Actor %s CTAIBStationaryWeapon::SetParametrs - animation %s not exist", m_pActor->GetPrintName(), m_Animation.text);
	}
}

void CTAIBStationaryWeapon::ReadPose(const char* word) {
	if (EqualNoCase(word, "ducked") || EqualNoCase(word, "standed")) {
		m_bDucked = EqualNoCase(word, "ducked");
	} else {
		gm->Warning(0, "CTAIBStationaryWeapon::SetParametrs - bad mode name %s \n or no animation name", word);
	}
}

void CTAIBStationaryWeapon::ReadDismount(const char* word) {
	if (EqualNoCase(word, "nodismount") || EqualNoCase(word, "dismount")) {
		m_bDismount = EqualNoCase(word, "dismount");
	} else {
		gm->Warning(0, "CTAIBStationaryWeapon::SetParametrs - bad mode name %s", word);
	}
}

void CTAIBStationaryWeapon::FindPlaces(CTechnics& gun) {
	if (m_bDucked) {
		QVec3 standing, ducked;
		m_pActor->GetWeaponOffset(standing);
		m_pActor->GetDuckedWeaponOffset(ducked);
		m_vDuckOffset = standing - ducked;
	}
	QMatrix4 tag;
	m_vStandPoint = gun.GetMonsterOffset() + m_vDuckOffset;
	const bool hasTag = gun.GetTagMatrixByName("monster_mount_tag", tag, false) || gun.GetTagMatrixByName("mount_tag", tag, false);
	m_vMountPoint = hasTag ? MatrixGetTranslation(tag) + m_vDuckOffset : m_vStandPoint;
}

// --- The gun

CTechnics* CTAIBStationaryWeapon::GetGun() {
	CTechnics* gun = AsGun(m_Gun.Get());
	return gun && !(gun->m_dwState & ESB_DYING) ? gun : nullptr;
}

// Also by somebody who works there, or plays a scene.
bool CTAIBStationaryWeapon::IsTaken(CTechnics& gun) const {
	return !m_pActor->IsPassenger(gun.dwNumber) && (gun.IsCrewed() || FindExactPlace(*this, m_vStandPoint) != m_vStandPoint);
}

bool CTAIBStationaryWeapon::IsOutOfReach(CTechnics& gun) const {
	return SeesEnemy() && !gun.CanAimAt(m_pActor->AIR_LastEnemyPos());
}

bool CTAIBStationaryWeapon::CanComeBack(CTechnics& gun) const {
	return g_fAITime >= m_fNextTryTime && !IsTaken(gun) && gun.CanAimAt(m_pActor->AIR_LastEnemyPos());
}

// --- Getting on and off. His place, his body and his own weapon change together

static constexpr f32 LONG_GONE = 5; // seconds, after which he comes back

void CTAIBStationaryWeapon::ChangeState(State state) {
	CTechnics* gun = GetGun();
	if (state == IN_WEAPON && gun) {
		TakeGun(*gun);
	} else if (state == STAY_ATTACK) {
		LeaveGun();
	}
	m_nState = state;
}

void CTAIBStationaryWeapon::TakeGun(CTechnics& gun) {
	m_pActor->SetPosition(m_vStandPoint, gun.angles, m_pActor->room);
	m_pActor->AIC_ForceAnimation(m_Animation.text);
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetCollide(false);
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
	m_pActor->MountVehicle(gun.dwNumber);
}

void CTAIBStationaryWeapon::LeaveGun() {
	m_pActor->AIC_ForceAnimation("");
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetCollide(true);
	}
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	CTechnics* gun = GetGun();
	const bool waitsForOther = gun && IsTaken(*gun); // and goes there as soon as that one leaves
	m_fLeaveTime = waitsForOther ? g_fAITime - LONG_GONE : g_fAITime;
	m_pActor->Dismount();
}

void CTAIBStationaryWeapon::Stop() {
	CTAIBaseBehavior::Stop();
	if (m_pActor->m_nParty != EAP_PLAYER) {
		m_pActor->AIC_ForceAnimation("");
	}
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetMoveMode(MSJM_GROUND_MOVING);
		body->SetCollide(true);
	}
	m_pActor->Dismount();
}

// --- A frame

bool CTAIBStationaryWeapon::Begin() {
	CTechnics* gun = GetGun();
	if (!gun) {
		return End(ebrPathNotFound);
	}
	ChangeState(m_bDismount && (IsOutOfReach(*gun) || gun->IsCrewed()) ? STAY_ATTACK : MOVE_TO_WEAPON);
	return true;
}

bool CTAIBStationaryWeapon::Evaluate() {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	CTechnics* gun = GetGun();
	if (!gun) {
		return End(ebrResultError);
	}
	if (m_nState == STAY_ATTACK) {
		FightOnFoot(*gun);
	} else if (m_nState == MOVE_TO_WEAPON && (IsTaken(*gun) || HasRunInto(*gun)) && EndSubBehavior(STOP_NOW, false)) {
		m_pActor->AIC_StopMove();
		ChangeState(IsTaken(*gun) ? STAY_ATTACK : IN_WEAPON); // who came first keeps it, and needs the room before it
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_nState == STAY_ATTACK) {
		m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	} else if (m_nState == IN_WEAPON) {
		ServeGun(*gun);
	}
	return true;
}

static bool IsAtHand(CActor& actor, const CTechnics& gun) {
	static constexpr f32 AT_HAND = 200;
	return actor.GetDistanceTo(gun.dwNumber) < AT_HAND;
}

// The place where he gets on may be inside the gun, as on a car, or too close to a wall behind it: then he can't come closer.
bool CTAIBStationaryWeapon::HasRunInto(CTechnics& gun) {
	static constexpr f32 ON_HIS_PLACE = 180;
	static constexpr QVec3 BODY = {300, 0, 300};
	QMatrix4 toGun = PhysicMakeFrame(gun.origin, gun.angles);
	MatrixInverse(toGun);
	const QVec3 place = MatrixTransformPoint(toGun, m_vMountPoint);
	const bool isInside = BBoxDistanceVector({place - BODY, place + BODY}, gun.m_LocalBox) == QVec3{};
	return IsAtHand(*m_pActor, gun) && (isInside || LevelDistance(m_pActor->origin, m_vStandPoint) < ON_HIS_PLACE);
}

// Back to the gun as soon as it can turn to his enemy, or when nobody has been there for a while.
void CTAIBStationaryWeapon::FightOnFoot(CTechnics& gun) {
	if (SeesEnemy()) {
		m_fLeaveTime = g_fAITime;
	}
	const bool canHit = m_pActor->AIR_LastEnemyTrue() && CanComeBack(gun), isLongGone = g_fAITime - m_fLeaveTime > LONG_GONE;
	if ((canHit || (isLongGone && !IsTaken(gun))) && EndSubBehavior(STOP_NOW, false)) {
		ChangeState(MOVE_TO_WEAPON);
	}
}

// Somebody else may have pushed him off the gun.
void CTAIBStationaryWeapon::ServeGun(CTechnics& gun) {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
	m_pActor->AIC_SetDucked(m_bDucked);
	TurnToYaw(gun.angles.heading);
	if (!m_pActor->IsPassenger(gun.dwNumber) || (m_bDismount && IsDrawnAway(gun))) {
		ChangeState(STAY_ATTACK);
	}
}

bool CTAIBStationaryWeapon::IsDrawnAway(CTechnics& gun) {
	if (m_pActor->AIR_LastEnemyTrue()) {
		return IsOutOfReach(gun);
	}
	QVec3 alarm;
	i32 type = eatNone;
	return IsAlarmPointVisible(&alarm, &type) && (type == eatDamage || type == eatShots || (type == eatSteps && !gun.CanAimAt(alarm)));
}

// --- Sub-behaviours

bool CTAIBStationaryWeapon::SubCondition_CTAIBFiring(u32 permission) {
	if (!m_pActor->AIR_IsBurning()) {
		return false;
	}
	ChangeState(STAY_ATTACK);
	return true;
}

bool CTAIBStationaryWeapon::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_firing},
	                            {behavior_distancestayattack, "5 5 3000 5"},
	                            {behavior_movetopointexact, [](CBehavior& behavior) -> TText {
									 return RunToLine(static_cast<CTAIBStationaryWeapon&>(behavior).m_vMountPoint);
								 }}});
}

void CTAIBStationaryWeapon::RestoreAfterSubBehavior() {
	static constexpr f32 NEXT_TRY = 5;
	CTechnics* gun = GetGun();
	if (!gun) {
		return;
	}
	if (m_nState == MOVE_TO_WEAPON) {
		const bool hasFailed = m_pSubBehavior->m_dwResult & (ebrPathNotFound | ebrResultError);
		if (hasFailed) {
			m_fNextTryTime = g_fAITime + NEXT_TRY; // trying in every frame, he would neither walk nor shoot
		}
		const bool isThere = m_pSubBehavior->m_dwResult == ebrGoalReached || (hasFailed && IsAtHand(*m_pActor, *gun)); // in a narrow nest
		ChangeState(isThere && !IsTaken(*gun) ? IN_WEAPON : STAY_ATTACK);
	} else if (m_nState == STAY_ATTACK && CanComeBack(*gun)) {
		ChangeState(MOVE_TO_WEAPON);
	}
}

void CTAIBStationaryWeapon::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nState);
	media.Archive(m_bDucked);
	media.Archive(m_bDismount);
	media.Archive(m_fNextTryTime);
	media.Archive(m_vStandPoint);
	ArchiveUnsignedIndex(m_Gun, media);
	media.Archive(m_fLeaveTime);
	media.Archive(m_vDuckOffset);
	media.Archive(m_bReserved);
	media.Archive(m_vMountPoint);
	media.Archive(m_Animation);
	media.Require(m_nState <= STAY_ATTACK, "state of a gunner");
}
