#include "game/ai/behaviours/cover/wall_safer.h"

#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/weapon.h"

CTAIBWallSafer::CTAIBWallSafer() {
	FindAnimations();
}

// Looked up once: names are slow.
void CTAIBWallSafer::FindAnimations() {
	static constexpr const char* NAMES[2][ANIMATION_COUNT] = {
		{"stay_wall", "see_wall", nullptr, "attack_wall_prepare", "attack_wall_arm_prepare", "attack_wall_return", "attack_wall_arm_return",
	     "attack_wall", "stay_for_attack_wall", "attack_wall_arm", "stay_for_attack_wall_arm"},
		{"stay_dck_wall", "see_dck_wall", nullptr, "attack_dck_wall_prepare", "attack_dck_wall_arm_prepare", "attack_dck_wall_return",
	     "attack_dck_wall_arm_return", "attack_dck_wall", "stay_dck_for_attack_wall", "attack_dck_wall_arm",
	     "stay_dck_for_attack_wall_arm"}};
	static constexpr const char* SIDES[] = {"left", "right"};
	IModel* model = m_pActor->m_pModel;
	for (i32 posture = 0; posture < 2; posture++) {
		for (i32 side = 0; side < 2; side++) {
			for (i32 i = 0; i < ANIMATION_COUNT; i++) {
				const char* name = NAMES[posture][i];
				m_nAnimations[posture][side][i] = model && name ? model->FindAnimation(MakeText("%s_%s", name, SIDES[side]).text) : -1;
			}
		}
	}
}

void CTAIBWallSafer::SetParametrs(const CVarsContainer& words) {
	const char* mode = words.GetString(1);
	m_dwMode |= std::strcmp(mode, "wait") == 0 ? WAIT : std::strcmp(mode, "noexit") == 0 ? NO_EXIT : 0;
	m_Marker = ReadNumberedMarker(words, 2);
}

// --- His place

// For a while neither he nor a friend comes back.
void CTAIBWallSafer::TakePlace(f32 seconds) {
	g_pGroundNodes->SetTacticOwner(m_pSaferNode->id, m_nTactic, g_fAITime + seconds);
}

bool CTAIBWallSafer::GiveUpPlace(u32 result, f32 seconds) {
	TakePlace(seconds);
	return End(result);
}

const TNavTactic& CTAIBWallSafer::GetTactic() const {
	return m_pSaferNode->tactics[m_nTactic];
}

i32 CTAIBWallSafer::FindSaferTactic(const TNavNode& node) {
	if (m_pActor->AIR_IsNodeOccupied(node)) {
		return -1;
	}
	i32 tactic;
	if (CEntity* marker = m_dwMode & WAIT ? m_Marker.Get() : nullptr) {
		QVec3 forward;
		marker->GetForward(forward);
		tactic = FindFreeTacticToward(node, forward, NTF_WALL_SAFER);
	} else {
		tactic = m_pActor->HasEnemy() ? m_pActor->AIR_FindNodeTactic(node, nullptr, NTF_WALL_SAFER) : FindFreeTactic(node, NTF_WALL_SAFER);
	}
	if (tactic == -1 && (m_dwMode & NO_EXIT) && (node.flags & NNF_COVER)) {
		for (i32 i = 0; i < node.tacticCount; i++) {
			if (node.tactics[i].flags & NTF_WALL_SAFER) {
				return i;
			}
		}
	}
	return tactic;
}

// Reads what the tactic allows him to do there.
void CTAIBWallSafer::ReadTactic() {
	const u32 flags = GetTactic().flags;
	const u32 animations = m_pActor->m_dwAnimAvailability;
	const bool canDuck = m_pActor->AIR_CanDuck();
	i32 mode = (m_dwMode & (WAIT | NO_EXIT)) | TACTIC_READ;
	if (!(flags & NTF_GRENADE_ONLY) && CanUseGunAttack()) {
		mode |= MAY_SHOOT | (animations & AIAA_HASWALLATTACK ? WALL_ATTACK : 0);
		mode |= (animations & AIAA_HASWALLARM) && !(flags & NTF_NOARMATTACK) ? WALL_ARM_ATTACK : 0;
	}
	if (!(flags & NTF_SHOOT_ONLY) && CanUseGrenadeAttack()) {
		mode |= MAY_THROW | (animations & AIAA_HASWALLATTACK ? WALL_THROW : 0);
	}
	mode |= canDuck && (flags & NTF_DUCK) ? MAY_DUCK : canDuck && (flags & NTF_RANDOM_DUCK) ? RANDOM_DUCK : STANDS;
	mode |= i32(flags & (NTF_LEFT | NTF_RIGHT)); // he shows the other side of himself
	if (!(flags & (NTF_LEFT | NTF_RIGHT))) {
		mode |= BOTH_SIDES;
		gm->Warning(0, "Хреновый сейфер, нет флагов SAFER_RIGHT u SAFER_LEFT!!! нода №%d, тактика %d", m_pSaferNode->id, m_nTactic);
		gm->Printf("!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
		gm->Printf("Хреновый сейфер, нет флагов SAFER_RIGHT u SAFER_LEFT!!!");
		gm->Printf("!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
	}
	m_dwMode = mode;
}

// Chooses the edge from which the point can be seen.
void CTAIBWallSafer::ChooseSide(const QVec3& point) {
	const QVec3 way = point - m_pSaferNode->pos;
	const QVec3& wall = GetTactic().dir;
	const bool mayChoose = (m_dwMode & BOTH_SIDES) == BOTH_SIDES;
	const bool isLeft = mayChoose ? way.z * wall.x - wall.z * way.x <= 0 : (m_dwMode & SIDE_LEFT) != 0;
	SetSide(isLeft ? LEFT : RIGHT);
}

void CTAIBWallSafer::SetSide(Side side) {
	const TNavTactic& tactic = GetTactic();
	const QVec3 step = AngleSideVector(VectorToAngles(tactic.dir)) * tactic.distance;
	u32& control = m_pActor->m_dwActorControl;
	m_nSide = side;
	m_vStepOutPoint = side == LEFT ? m_pSaferNode->pos - step : m_pSaferNode->pos + step;
	SetBits(control, AICS_MIRRORAIM, side == LEFT);
}

// --- Beginning and end

bool CTAIBWallSafer::Begin() {
	static constexpr f32 AHEAD = 2000, ABOVE = 5, LATEST_GRENADE = 10;
	m_EnabledTypes.Keep(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	if (!(m_pActor->m_dwAnimAvailability & AIAA_HASWALLSTAY)) {
		return End(ebrResultError);
	}
	m_pSaferNode = m_pActor->GetFrameNode();
	m_nTactic = m_pSaferNode ? FindSaferTactic(*m_pSaferNode) : -1;
	if (m_nTactic == -1) {
		m_pSaferNode = nullptr;
		return End(ebrNodeNotSafe);
	}
	if (IsAboveCover(*m_pActor, *m_pSaferNode)) {
		return GiveUpPlace(ebrResultError, ABOVE);
	}
	ReadTactic();
	m_nPosture = m_dwMode & STANDS ? 0 : 1;
	m_pActor->AIC_SetDucked(m_nPosture);
	ChooseSide(m_pSaferNode->pos + GetTactic().dir * AHEAD);
	m_fCampStart = g_fAITime;
	m_fNextGrenadeTime = g_fAITime + LATEST_GRENADE * RandomShare();
	ChangeState(STAY_FROM_WALL);
	m_pActor->CountAsStanding();
	return true;
}

void CTAIBWallSafer::Stop() {
	CTAIBaseBehavior::Stop();
	if (!m_EnabledTypes.IsKept()) {
		return;
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	FaceTactic(false);
	brain.m_dwFlags &= ~(ABF_HOLD_FIRE | ABF_FIRE_AHEAD);
	m_pActor->AIC_ForceAnimation(-1);
	ReportForgottenEnemy(*m_pActor);
	m_EnabledTypes.PutBack(brain.m_dwEnabledTypes);
}

// If he already stands as he would afterwards, he leaves at once.
void CTAIBWallSafer::Leave() {
	if (!ChangeState(EXIT)) {
		m_eState = FINISHED;
	}
}

// --- A frame

bool CTAIBWallSafer::Evaluate() {
	static constexpr f32 ROOM = 1000, NEAR = 5000;
	if (m_eState == CONTACT) {
		WatchRushFromCover(*this, m_fExposedSince, m_bContactPending);
	}
	g_pGroundNodes->OccupyNodes(m_pSaferNode, ROOM, m_pActor, true);
	if (UpdateSubBehavior()) {
		return true;
	}
	if (!m_pSaferNode || m_eState == FINISHED || !ExpectsEnemy()) {
		return false;
	}
	if (m_eState != MOVE_TO_WALL_BY_BEHAVIOR && IsCarriedOff(*m_pActor, *m_pSaferNode)) {
		return End(ebrNodeNotSafe);
	}
	m_pActor->CountAsStanding();
	if (m_pActor->AIR_GetEnemyPtr() && m_pActor->AIR_DistToEnemy() < NEAR && !m_pActor->AIR_LastEnemyTrue() &&
	    m_eState != ATTACK_ARM_FROM_WALL && m_eState != SEE_TO_EXPANSE) {
		ReportEnemy(*m_pActor, SURELY_SEEN);
	}
	m_pActor->AIC_SetDucked(m_nPosture);
	if (m_nPosture) {
		m_pActor->m_nReloadPosture = ARP_DUCKED;
	}
	if (m_eState != EXIT && m_eState != CONTACT && IsContactNear()) {
		ChangeState(CONTACT);
	}
	if ((!UpdateState() && !ChangeState(EXIT)) || !PrepareAttack()) {
		return false;
	}
	RunAttack();
	return true;
}

// False when he leaves at once.
bool CTAIBWallSafer::ExpectsEnemy() {
	static constexpr f32 LOST = 3;
	if (m_dwMode & (WAIT | NO_EXIT)) {
		m_dwMode &= m_pActor->AIR_LastEnemyNoDoubt() ? ~WAIT : ~0;
		return true;
	}
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState != EMS_NONE) {
		return true;
	}
	GiveUpPlace(ebrEnemyDisappear, LOST);
	return ChangeState(EXIT);
}

// Sets what the attack brain may do in his state, and his pose. False when he has left the wall.
bool CTAIBWallSafer::PrepareAttack() {
	static constexpr f32 LONGEST_EXIT = 1;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const auto takePose = [&](i32 moveType, bool holdsFire) {
		m_pActor->AIC_MoveType(moveType);
		brain.m_dwFlags |= holdsFire ? u32(ABF_HOLD_FIRE) : 0u;
	};
	brain.m_dwFlags |= ABF_NO_RELOAD;
	brain.m_nAimModeRequest = 2;
	switch (m_eState) {
	case STAY_FROM_WALL:
	case HIDE:
		takePose(m_ePreviousState == ATTACK_ARM_FROM_WALL ? EMT_MOVE_WALLARMATTACK : EMT_MOVE_WALLATTACK, true);
		brain.m_dwFlags &= ~ABF_NO_RELOAD;
		FaceTactic(true);
		break;
	case SEE_FROM_WALL:
	case SEE_TO_EXPANSE:
		takePose(EMT_MOVE_WALLATTACK, true);
		FaceTactic(true);
		break;
	case THROW_GRENADE:
	case ATTACK_FROM_WALL: takePose(EMT_MOVE_WALLATTACK, false); break;
	case ATTACK_ARM_FROM_WALL:
		m_pActor->m_dwActorControl |= AICS_PRECISEFIRE;
		takePose(EMT_MOVE_WALLARMATTACK, false);
		break;
	case RETURN_TO_WALL:
	case RETURN_ARM_TO_WALL:
		brain.m_dwFlags |= ABF_HOLD_FIRE;
		FaceTactic(true);
		break;
	case ATTACK_ON_POSITION:
		takePose(EMT_MOVE_WARY, false);
		brain.m_nAimModeRequest = 1;
		break;
	case EXIT: takePose(EMT_MOVE_WARY, true); return IsBusy() || (GetStateTime() <= LONGEST_EXIT && !HasLeftWallPose());
	case CONTACT: takePose(EMT_MOVE_WALLATTACK, true); break;
	default: break;
	}
	return true;
}

// --- Attacks

void CTAIBWallSafer::RunAttack() {
	static constexpr f32 RECOGNISES = 1;
	switch (m_eState) {
	case THROW_GRENADE: ThrowFromWall(); break;
	case ATTACK_FROM_WALL:
	case ATTACK_ARM_FROM_WALL: ShootFromWall(); break;
	default: AttackWith(GetReadyGunMask(*m_pActor->m_pAttackBrain)); break;
	}
	if (m_eState == SEE_FROM_WALL && GetStateTime() > RECOGNISES && !m_pActor->AIR_LastEnemyNoDoubt() && IsEnemyAround()) {
		ReportEnemy(*m_pActor, SURELY_SEEN);
	}
}

void CTAIBWallSafer::ThrowFromWall() {
	if (m_pActor->m_pAttackBrain->IsTypeReady(EAT_GRENADE)) {
		m_pActor->CMonster::SetAttackType(EAT_GRENADE);
	}
	if (AttackWith(1u << EAT_GRENADE)) {
		m_bThrowStarted = true;
	} else if (m_bThrowStarted) {
		m_pActor->m_nStandAnimOverride = GetAnimation(STAY_FROM_WALL);
		if (!m_pActor->AIR_ProcessAttacking() || m_pActor->IsAnimDone()) {
			ChangeState(STAY_FROM_WALL);
		}
	}
	m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
}

void CTAIBWallSafer::ShootFromWall() {
	static constexpr f32 RAISES_GUN = 0.6f;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool isArm = m_eState == ATTACK_ARM_FROM_WALL;
	const i32 playing = i32(m_pActor->channels[0].animation);
	if (m_bAttackReady && weapon && !weapon->IsAutomaticFire() && playing == GetAnimation(isArm ? WALL_ARM_ATTACKS : WALL_ATTACKS)) {
		m_pActor->m_nStandAnimOverride = GetAnimation(isArm ? WALL_ARM_AIMS : WALL_AIMS);
	}
	if (!m_bAttackReady && GetStateTime() > RAISES_GUN && (m_ePreviousState == SEE_FROM_WALL || m_pActor->IsAnimDone())) {
		m_bAttackReady = true;
		m_pActor->AIC_ForceAnimation(-1);
	}
	SetBits(brain.m_dwFlags, ABF_FIRE_AHEAD, m_bAttackReady);
	if (AttackWith(GetReadyGunMask(brain))) {
		m_pActor->AIC_ForceAnimation(-1);
	}
}

// --- Sub-behaviours

bool CTAIBWallSafer::CheckSubBehaviors() {
	static constexpr auto wayLine = [](CBehavior& behavior) -> TText {
		const QVec3& place = static_cast<CTAIBWallSafer&>(behavior).m_pSaferNode->pos;
		return MakeText("1 (%f %f %f) 0 %f movetowallsafer", f64(place.x), f64(place.y), f64(place.z), 10000.0);
	};
	return m_pSaferNode && StartByRules(*this, {{behavior_deathshock},
	                                            {behavior_shellshock},
	                                            {behavior_fleefromprojectile},
	                                            {behavior_firing},
	                                            {behavior_attacktoposition, "melee movetoenemy ? 9999999999"},
	                                            {behavior_movetosaferexact, wayLine}});
}

// Compares the place and direction of the model's feet. A model without that tag has no such pose.
bool CTAIBWallSafer::HasPoseOf(f32 distance, f32 cosine) {
	QMatrix4 feet;
	if (!m_pActor->GetTagMatrixByName("footsteps", feet, false)) {
		return true;
	}
	const QVec3 way = MatrixGetTranslation(feet) - m_pActor->origin;
	QVec3 forward;
	m_pActor->GetForward(forward);
	return LevelDistance(way, {}) < distance && CosineBetween({feet.m[0][0], feet.m[0][1], feet.m[0][2]}, forward) > cosine;
}

bool CTAIBWallSafer::SubCondition_CTAIBAttackToPosition(u32 permission) {
	static constexpr f32 LONGEST_EXIT = 1;
	return m_eState == CONTACT && m_pActor->m_nMoveType != EMT_MOVE_ROPEDOWN && (GetStateTime() > LONGEST_EXIT || HasLeftWallPose());
}

void CTAIBWallSafer::OnSubBehaviorStart() {
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	m_pActor->AIC_ForceAnimation(-1);
	StopPointApproach();
	if (m_eState == CONTACT) {
		m_fExposedSince = g_fAITime + 1 + RandomShare();
		m_bContactPending = false;
	}
}

void CTAIBWallSafer::RestoreAfterSubBehavior() {
	if (m_eState == MOVE_TO_WALL_BY_BEHAVIOR) {
		GoOnAfterApproach();
		return;
	}
	SetResult(m_eState == FLIGHT ? ebrDangerestProjectile : m_eState == CONTACT ? ebrEnemyGetingAway : ebrResultError);
	m_eState = FINISHED;
}

// He may have come to another wall.
void CTAIBWallSafer::GoOnAfterApproach() {
	TNavNode* node = m_pSubBehavior->m_dwResult == ebrGoalReached ? m_pActor->GetFrameNode() : nullptr;
	const i32 tactic = node ? FindSaferTactic(*node) : -1;
	m_fCampStart = g_fAITime;
	if (tactic == -1) {
		m_bApproachFailed = true;
		return;
	}
	if (node != m_pSaferNode) {
		m_pSaferNode = node;
		m_nFacedTactic = UNKNOWN;
		m_nTactic = tactic;
		ReadTactic();
		ChooseSide(m_pActor->AIR_LastEnemyPos());
	}
	ChangeState(STAY_FROM_WALL);
}

// --- What others want of him

bool CTAIBWallSafer::CanStop(i32 reason) {
	static constexpr f32 RATHER_FULL = 0.6f, FAR = 5000, LEAST_STAY = 2;
	if (m_pActor->AIR_ProcessReloading() || m_eState == THROW_GRENADE || m_eState == CONTACT || m_eState == FLIGHT) {
		return false;
	}
	if (reason == STOP_FOR_COVER) {
		const bool isOut = m_eState == SEE_FROM_WALL || m_eState == ATTACK_FROM_WALL || m_eState == ATTACK_ON_POSITION;
		return isOut && GetStateTime() > LEAST_STAY && m_pActor->GetCurrentWeaponAmmoFilling() > RATHER_FULL &&
		       (!m_pActor->AIR_LastEnemyNoDoubt() || m_pActor->AIR_DistToEnemy() > FAR);
	}
	if (reason == STOP_NOW) {
		Leave();
	} else if (reason == STOP_FOR_ENEMY && m_bContactPending) {
		if (Random() % 4 < 2) {
			ChangeState(SEE_TO_EXPANSE);
			m_bContactPending = false;
		} else {
			ReportEnemy(*m_pActor, SURELY_SEEN);
			Leave();
		}
	}
	return false;
}

void CTAIBWallSafer::SignalAttemptToForceEndBehavior(i32 reason) {
	static constexpr f32 CLOSE = 2500;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (reason == STOP_FOR_COVER) {
		Leave();
	} else if (reason == STOP_FOR_ENEMY && m_eState == ATTACK_ARM_FROM_WALL && enemy &&
	           (m_pActor->AIR_DistToEnemy() < CLOSE || !IsInCone(enemy->origin))) {
		m_bContactPending |= IsFarSide(enemy->origin);
	}
}

// He shoots when a friend asks for support. Others may hear it, too.
bool CTAIBWallSafer::ProcessScriptEvent(const CLuaSMEvent& event) {
	const bool mayAttack = (m_eState == STAY_FROM_WALL || m_eState == SEE_FROM_WALL) && !m_pActor->IsCurrentWeaponOutOfAmmo();
	if (mayAttack && !m_pActor->AIR_ProcessReloading() && EqualNoCase(event.type.text, LUA_SCR_EV_SUPPORT_FRIEND)) {
		ChooseAttack();
	}
	return false;
}

// --- Debugging and saving

TText CTAIBWallSafer::GetDebugInfo() {
	static constexpr const char* STATES[] = {"StayFromWall",
	                                         "SeeFromWall",
	                                         "ThrowGrenade",
	                                         "AttackFromWall",
	                                         "AttackArmFromWall",
	                                         "ReturnToWall",
	                                         "ReturnArmToWall",
	                                         "MoveFromWall",
	                                         "MoveToWall",
	                                         "MoveToWallByBehavior",
	                                         "AttackOnPosition",
	                                         "Hide",
	                                         "SeeToExpanse",
	                                         "Exit",
	                                         "Unknown",
	                                         "Contact",
	                                         "Unknown"};
	static_assert(std::size(STATES) == STATE_COUNT);
	return MakeText("%s\nstate: %s side: %s mode: %s allowattack: %d\nnext throw %.1f CampTime: %.2f StayedTime: %.2f\n "
	                "EnemyBlocked %d AlarmTime: %.2f WaitEnemy: %d NoExit: %d",
	                CTAIBaseBehavior::GetDebugInfo().text, STATES[m_eState], m_nSide == RIGHT ? "R" : "L", m_nPosture ? "D" : "S",
	                m_bAttackReady, m_fCautionTime > g_fAITime ? f64(m_fCautionTime - g_fAITime) : -1.0, f64(g_fAITime - m_fCampStart),
	                f64(GetStateTime()), m_nBlockedCount, f64(m_fNextGrenadeTime), (m_dwMode & WAIT) != 0, (m_dwMode & NO_EXIT) != 0);
}

void CTAIBWallSafer::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.ArchiveUnsigned(m_nTactic);
	media.Archive(m_vStepOutPoint);
	media.Archive(m_nSide);
	media.Archive(m_fNextGrenadeTime);
	media.ArchiveUnsigned(m_ePreviousState);
	media.ArchiveUnsigned(m_eState);
	media.Archive(m_nPosture);
	media.Archive(m_fCampStart);
	media.Archive(m_bApproachFailed);
	media.Archive(m_bThrowStarted);
	media.Archive(m_bAttackReady);
	media.Archive(m_dwMode);
	media.Archive(m_fNextLineTest);
	media.Archive(m_fNextContactTest);
	media.Archive(m_fCautionTime);
	media.Archive(m_bContactPending);
	ArchiveUnsignedIndex(m_Marker, media);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	for (StateRecord& record : m_States) {
		media.Archive(record.duration);
		media.Archive(record.entered);
		media.Archive(record.count);
	}
	g_pGroundNodes->ArchiveNodeRef(media, m_pSaferNode);
	const auto isState = [](i32 state) { return state >= STAY_FROM_WALL && state < STATE_COUNT; };
	media.Require(m_nSide <= RIGHT && m_nPosture <= 1 && isState(m_eState) && isState(m_ePreviousState), "state of a behaviour at a wall");
	media.Forget([this] {
		m_fNextLineTest = 0; // its result isn't saved
		m_nBlockedCount = 0;
		m_nFacedTactic = UNKNOWN;
	});
	if (!media.saving && m_pSaferNode && (m_nTactic < 0 || m_nTactic >= m_pSaferNode->tacticCount)) {
		m_pSaferNode = nullptr;
	}
}
