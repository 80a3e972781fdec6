// An actor's frame: first its body and what it carries, then the AI, then the consequences of its decisions.
//
// A sleeping actor only handles its events, and a corpse only runs its own steps. An actor without a squad turns, aims and
// moves, but makes no decisions.
#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/attach_slots.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/profile_section.h"
#include "game/creatures/damage_event.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/weapon.h"

i32 CActor::Update() {
	const ProfileSection section("CActor::Update");
	// Clients let the body glide from the animation of the last frame into a new one.
	for (i32 i = 0; i < (dwFlags & EF_TWO_CHANNELS ? 2 : 1); i++) {
		CopyAnimChannel(m_PushedChannels[i], channels[i]);
		m_PushedChannels[i] = channels[i];
	}
	m_nRagdollPoseMode = RPM_ANIMATION;
	dwFlags &= ~EF_EXTRA_CLIENT_DATA;
	if (UpdateGetUp()) {
		return 1;
	}
	UpdateAnimStates(true);
	if (m_nPainWobbleKind != 0) {
		UpdatePainWobble();
	}
	UpdateHeadTracking();
	if (m_nTeleportFrames != 0 && (dwFlags & EF_TELEPORTED)) {
		m_nTeleportFrames--;
	}
	if (m_dwActorState & AISS_CORPSE) {
		UpdateCorpse();
		return 0;
	}
	if (m_nAIIndex == -1) {
		UpdateAsleep();
		return 0;
	}
	m_vFrameStartOrigin = origin;
	CMonster::Update();
	if (m_dwState & ESB_DELETED) {
		return 0;
	}
	ShowCarriedWeapons();
	if (m_dwActorState & AISS_WASASLEEP) {
		// Movements from before it slept, and those of its animation since then, must not count now.
		AdvanceModel();
		channels[0].frameMotion.x = channels[0].frameMotion.z = 0;
		m_vVelocity.x = m_vVelocity.z = 0;
	}
	UpdateAI();
	m_dwActorState &= ~AISS_WASASLEEP;
	UpdateAfterAI();
	return 1;
}

void CActor::UpdateAsleep() {
	m_nTagStamp = -1;
	m_dwActorState |= AISS_WASASLEEP;
	const TMoment now = GetGameTime();
	m_nFrameMs = i32(now - m_dwLastUpdate);
	m_dwLastUpdate = now;
	m_fFrameTime = f32(m_nFrameMs) * 0.001f;
	ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this); // like CEntity::Update
}

// The weapons on its back, but for the one in the hand.
void CActor::ShowCarriedWeapons() {
	i32 inHand = m_dwActorSettings & AIAP_MULTIWEAPON ? GetAnimWeaponId() : EWI_TOTAL;
	for (i32 slot : {eAttSlotBackPrimary, eAttSlotBackSecondary}) {
		const i32 weapon = m_dwActorSettings & AIAP_MULTIWEAPON ? GetItemSlotWeaponId(slot) : EWI_TOTAL;
		const bool isInHand = weapon == inHand;
		SetItemFlag(slot, weapon != EWI_TOTAL && !isInHand && (m_dwWeaponMask & (1u << weapon)));
		if (isInHand) {
			inHand = EWI_TOTAL; // of two equal weapons, the other one stays on its back
		}
	}
}

void CActor::UpdateAI() {
	if (m_dwActorState & AISS_SCRIPTDRIVEN) {
		ResetSeenEntities();
		AIU_Update();
		if (m_dwState & ESB_DYING) {
			UpdateDead(); // even an actor driven by a script falls
		}
		return;
	}
	if (g_bAIPaused) {
		AIU_UpdateAttack(false);
		return;
	}
	if (m_dwMonsterFlags & MNF_ON_GROUND) {
		FilterSpeed(channels[0].frameMotion * g_fAIFps, m_flVelocity, m_fSpeedDropTime);
		UpdateSpeedEstimate(m_vVelocity, m_fOwnSpeedEstimate);
	}
	ResetSeenEntities();
	if (m_dwState & ESB_DYING) {
		UpdateDead();
		AIU_UpdateAttack(false);
	} else if (!ai_disable) {
		AIU_Update();
	}
	if (!(m_dwActorState & AISS_REVIVED)) {
		TestWorldBounds();
	}
}

void CActor::UpdateDead() {
	if (m_dwActorState & AISS_REVIVED) {
		UpdateDeath();
	} else {
		UpdateDying();
	}
}

void CActor::TestWorldBounds() {
	const BBox& box = *GetWorldBoxCached();
	const BBox& world = g_pAIManager->m_WorldBounds;
	if (BBoxContainsPoint(world, box.min) && BBoxContainsPoint(world, box.max)) {
		return;
	}
	if (g_developer) {
		gm->Printf("Actor '%s' %d[%d] out from game space - force delete", GetPrintName(), i32(m_nUID), dwNumber);
	}
	Post(NewEvent(ET_Delete));
}

void CActor::UpdateAfterAI() {
	static constexpr f32 SHELL_SHOCK_MEMORY = 1;
	const bool isAlive = !(m_dwState & ESB_DYING);
	if (isAlive && !(m_dwActorControl & AICS_MOVE) && !m_pRagdollForBackUp && !(m_dwActorSettingsEx & AIAPX_NOTOCCUPIEDNODES)) {
		OccupyNodes();
	}
	if (m_fShellShockStart + SHELL_SHOCK_MEMORY < g_fAITime) {
		m_nShellShockKind = 0;
		m_fShellShockTime = -1;
	}
	UpdateLocalTimers();
	ClearRagdollImpulses();
	if (!m_pRagdollForBackUp) {
		AdvanceModel();
		if (isAlive) {
			PreUpdate();
		}
	}
	if (m_pStorm) {
		m_pStorm->Update();
	}
	ShowTrail();
	auto& [windowEnd, nextStep, period] = m_fScriptedWeaponWindow;
	if (m_pScriptedWeapon && m_pScriptedWeapon->m_nWeapon != EWI_TOTAL && windowEnd > g_fAITime && nextStep <= g_fAITime) {
		m_pScriptedWeapon->Update();
		nextStep = g_fAITime + period;
	}
}

// Leaves a trail when it flies, if its settings say so. Clients are told only when the trail begins.
void CActor::ShowTrail() {
	const bool hasTrail = (m_dwActorSettings & AIAP_MOTIONBLUR) && m_pShadow && m_pShadow->m_nMoveMode == MSJM_FREE_MOVING;
	if (!hasTrail) {
		dwRenderFlags &= ~ERF_CARRIED;
		return;
	}
	if (!(dwRenderFlags & ERF_CARRIED)) {
		gm->SendClientFX(ClientFXRecord(EFX_TELEKINETIC_TRAIL).SetEntity(dwNumber));
	}
	dwRenderFlags |= ERF_CARRIED;
}

// --- The AI's part

// The state that scripts can query stays true for one frame of the AI.
void CActor::UpdateStateFlags() {
	static constexpr f32 SECTOR_TIME = 0.5f;
	SetBits(m_dwState, ESB_DAMAGED, m_dwActorState & AISS_DAMAGED);
	SetBits(m_dwActorState, AISS_DETECTENEMY, m_dwActorState & AISS_ENEMYDETECTED);
	m_dwActorState &= ~(AISS_DAMAGED | AISS_ENEMYDETECTED | AISS_BEHAVIORDONE | AISS_AIMPOINTSET);
	SetBits(m_dwActorState, AISS_RELOADALARM, (m_dwActorState & AISS_ALARM) && m_nAlarmType == eatReload);
	if (m_fMoveSectorRefresh + SECTOR_TIME < g_fAITime) {
		m_nMoveSector = 0;
	}
}

// Over a gap he can neither turn nor stop. What he is told in the air begins where he lands.
static bool MustLandFirst(const CActor& actor) {
	static constexpr QVec3 HIGHEST_LEAP = {0, 300, 0};              // above this the ground is level, or the gap is shallow
	const bool isOnGround = actor.m_dwMonsterFlags & MNF_ON_GROUND; // also for a moment after it has left it
	const bool leaps = actor.m_nJumpState == AJS_START || (actor.m_nJumpState == AJS_FLIGHT && !isOnGround);
	return leaps && actor.m_pShadow && actor.m_pShadow->m_nMoveMode == MSJM_GROUND_MOVING &&
	       ((actor.m_dwActorState & AISS_NEWBEHAVIOR) || IsInTheAir(actor.origin + HIGHEST_LEAP));
}

// Until he has left the ground he is held on his way, as without a new order. Otherwise he would lose his run-up when frames are long.
static void LeapOn(CActor& actor) {
	actor.AIC_SetLegsYaw(actor.m_LegsYaw.current, 0);
	if (actor.m_dwMonsterFlags & MNF_ON_GROUND) {
		actor.AIC_SetMoveSegment(actor.origin + AngleForward({0, actor.m_LegsYaw.current, 0}), actor.origin);
	}
}

static bool IsInShock(const CActor& actor) {
	const CBehavior* behavior = actor.m_pRootBehavior;
	while (behavior && behavior->GetType() != behavior_shellshock) {
		behavior = behavior->m_pSubBehavior;
	}
	return behavior;
}

void CActor::AIU_Update() {
	const ProfileSection section("CActor::AIU_Update");
	m_fPainLevel = std::max(m_fPainLevel - g_fAIFrameTime * m_fPainDecay, 0.0f);
	if (m_fPainLevel < m_fPainThreshold) {
		m_dwActorState &= ~AISS_INPAIN;
	}
	EndWound();
	UpdateStateFlags();
	UpdateViewCone();
	m_dwActorControl &= ~AICS_HOLDSHADOW;
	if (!m_pMaster) {
		UpdateWithoutSquad();
		return;
	}
	QVec3 aim;
	GetAimDirection(aim); // also computes the weapon's tags for the rest of this frame
	TakePostponedBehavior();
	const bool wasInShock = IsInShock(*this);
	if (MustLandFirst(*this)) {
		LeapOn(*this);
	} else if (m_pRootBehavior) {
		RunBehavior();
	} else {
		StandIdle();
	}
	if (ai_manualcontrol && g_pTAIDebugger && g_pTAIDebugger->m_nSelectedActor == m_nUID) {
		ManualControlStep();
	}
	if (!m_pRootBehavior && m_pAttackBrain) {
		m_pAttackBrain->Update();
	}
	EndDeathShock();
	CheckEnemy();
	AIU_UpdateAttack(true);
	UpdateTurns(g_fAIFrameTime);
	UpdateMoveType();
	AIU_UpdateAnimation();
	if (m_fMoveDirTimeout > 0 && m_fMoveDirTimeout < g_fAITime) {
		AIC_StopMove();
		m_fMoveDirTimeout = -1;
	}
	m_dwActorControl &= ~(AICS_REQUESTS | AICS_PRECISEFIRE);
	m_dwActorState &= ~(AISS_DUCKREQUEST | AISS_STOPATTACK);
	if (!wasInShock && !IsInShock(*this)) { // otherwise he reacts to it as soon as he can
		m_dwActorState &= ~(AISS_ALARMCHANGED | AISS_ALARM);
	}
}

void CActor::UpdateWithoutSquad() {
	EndDeathShock();
	AIU_UpdateAttack(true);
	EndOrderedAttack();
	UpdateTurns(g_pSysTimer->df);
	if (m_dwState & ESB_DYING) {
		m_BodyYaw.target = m_BodyYaw.current = m_LegsYaw.current;
	}
	UpdateMoveType();
	AIU_UpdateAnimation();
	m_dwActorState &= ~(AISS_ALARMCHANGED | AISS_ALARM | AISS_DUCKREQUEST);
}

// A script orders an attack only once, and no animation tells when that attack is over, so the weapon decides. A gun that
// continues to fire keeps the order.
void CActor::EndOrderedAttack() {
	CWeapon* weapon = GetCurrentWeapon();
	if (!weapon || !weapon->IsAutomaticFire() || weapon->IsMelee()) {
		m_dwActorControl &= ~AICS_REQUESTS;
	}
	if (weapon && !(m_dwActorControl & AICS_REQUESTS) && weapon->IsAttackFinished() && !weapon->IsReloading()) {
		m_dwActorControl &= ~AICS_ATTACKING;
	}
}

// Without a behaviour it stands still, and turns towards alarms.
void CActor::StandIdle() {
	static constexpr u32 TURN_LEGS = 0, DONT_TURN = 2;
	AIC_StopMove();
	AIC_BodyYawToLegs();
	AIC_SetAimPitch(0);
	LetPlayersThrough();
	u32 aimMode = TURN_LEGS;
	QVec3 position;
	i32 type;
	if (!AIR_LastEnemyTrue() && (m_dwActorState & AISS_ALARM) && AIR_AlarmInFrame(position, type) && type != eatFriendShots &&
	    type != eatOtherDamage) {
		const f32 yaw = AIR_YawToPoint(position);
		AIC_SetLegsYaw(yaw, 0);
		AIC_SetBodyYaw(yaw);
		aimMode = DONT_TURN;
	}
	if (m_pAttackBrain) {
		m_pAttackBrain->m_nAimModeRequest = aimMode;
		m_pAttackBrain->m_dwFlags &= ~(ABF_DISABLED | ABF_HOLD_FIRE | ABF_NO_RELOAD);
	}
}

// A mortal hit lets an actor live on until the behaviour for its end has taken over (3). When none does, it dies now.
void CActor::EndDeathShock() {
	static constexpr i32 NONE = 0, TAKEN_OVER = 3;
	const i32 state = GetDeathShockState();
	if (state != NONE && state != TAKEN_OVER) {
		Post(NewDamage(NO_ENTITY, NO_ENTITY, -1, MOD_FORCED_DEATH));
	}
}
