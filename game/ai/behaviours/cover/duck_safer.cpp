#include "game/ai/behaviours/cover/duck_safer.h"

#include <algorithm>
#include <cstring>

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/projectiles/projectile.h"

static constexpr u32 BRAIN_REQUESTS = ABF_NO_RELOAD | ABF_HOLD_FIRE | ABF_FIRE_AHEAD;
static constexpr f32 HIDES_ALREADY = 4;

CTAIBDuckSafer::CTAIBDuckSafer() {
	std::fill(std::begin(m_afStateTime), std::end(m_afStateTime), g_fAITime);
	IModel* model = m_pActor->m_pModel;
	m_nAnimTrick = model ? model->FindAnimation("attack_trick") : -1;
	m_nAnimStayTrick = model ? model->FindAnimation("stay_for_attack_trick") : -1;
	m_nAnimTrickPrepare = model ? model->FindAnimation("attack_trick_prepare") : -1;
}

void CTAIBDuckSafer::SetParametrs(const CVarsContainer& words) {
	SetFlag(DSF_NO_EXIT, HasFlag(DSF_NO_EXIT) || std::strcmp(words.GetString(1), "noexit") == 0);
}

// --- His place

i32 CTAIBDuckSafer::FindTactic() const {
	return m_pActor->AIR_FindNodeTactic(*m_pSaferNode, nullptr, NTF_DUCK_SAFER);
}

// For a while neither he nor a friend comes back.
void CTAIBDuckSafer::MarkTacticTaken(f32 seconds) {
	if (m_nTactic != -1) {
		g_pGroundNodes->SetTacticOwner(m_pSaferNode->id, m_nTactic, g_fAITime + seconds);
	}
}

bool CTAIBDuckSafer::GiveUp(u32 result, f32 seconds) {
	MarkTacticTaken(seconds);
	return End(result);
}

// Adds the modes that the tactic allows. False when no combination is possible.
bool CTAIBDuckSafer::SetModes(u32 tacticFlags) {
	u32& enabled = m_pActor->m_pAttackBrain->m_dwEnabledTypes;
	const bool hasGun = CanUseGunAttack(), hasGrenade = CanUseGrenadeAttack();
	if ((tacticFlags & NTF_SHOOT_ONLY) && hasGun) {
		m_dwModes |= DSM_GUN;
		enabled &= ~(1u << EAT_GRENADE);
	} else if ((tacticFlags & NTF_GRENADE_ONLY) && hasGrenade) {
		m_dwModes |= DSM_GRENADE;
		enabled &= ~(1u << EAT_SUBMACHINE);
	} else {
		m_dwModes |= (hasGun ? u32(DSM_GUN) : 0u) | (hasGrenade ? u32(DSM_GRENADE) : 0u);
	}
	m_dwModes |= tacticFlags & NTF_DUCK ? u32(DSM_DUCK) : tacticFlags & NTF_RANDOM_DUCK ? DSM_DUCK | DSM_STAND : u32(DSM_STAND);
	if (!(m_pActor->m_dwAnimAvailability & AIAA_HASTRICK)) {
		m_dwModes &= ~DSM_DUCK;
	}
	if ((tacticFlags & NTF_HIDE) && m_pActor->AIR_CanDuck()) {
		m_dwModes |= DSM_HIDE;
	}
	static constexpr struct {
		u32 parts, both;
	} COMBINATIONS[] = {{DSM_DUCK | DSM_GUN, DSM_DUCK_GUN},
	                    {DSM_DUCK | DSM_GRENADE, DSM_DUCK_GRENADE},
	                    {DSM_STAND | DSM_GUN, DSM_STAND_GUN},
	                    {DSM_STAND | DSM_GRENADE, DSM_STAND_GRENADE}};
	for (const auto& [parts, both] : COMBINATIONS) {
		m_dwModes |= (m_dwModes & parts) == parts ? both : 0;
	}
	return HasMode(DSM_DUCK_GUN | DSM_DUCK_GRENADE | DSM_STAND_GUN | DSM_STAND_GRENADE);
}

// --- Beginning and end

bool CTAIBDuckSafer::Begin() {
	m_pSaferNode = m_pActor->GetFrameNode();
	if (!m_pSaferNode) {
		return End(ebrNodeNotSafe);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	m_nTactic = FindTactic();
	for (i32 i = 0; m_nTactic == -1 && HasFlag(DSF_NO_EXIT) && (m_pSaferNode->flags & NNF_COVER) && i < m_pSaferNode->tacticCount; i++) {
		m_nTactic = m_pSaferNode->tactics[i].flags & NTF_DUCK_SAFER ? i : -1;
	}
	if (m_nTactic == -1) {
		return End(ebrNodeNotSafe);
	}
	if (IsAboveCover(*m_pActor, *m_pSaferNode)) {
		return GiveUp(ebrResultError, 5);
	}
	m_pActor->AIC_CancelAttack();
	if (!SetModes(m_pSaferNode->tactics[m_nTactic].flags)) {
		return GiveUp(ebrResultError, 1);
	}
	brain.m_dwEnabledTypes = (HasMode(DSM_GUN) ? GetReadyGunMask(brain) : 0u) | (HasMode(DSM_GRENADE) ? 1u << EAT_GRENADE : 0u);
	TakeFirstState(GetFilling());
	m_dwStartModes = m_dwModes;
	m_fLostEnemyTime = -1;
	m_fTrickCheckTime = g_fAITime;
	brain.m_dwFlags &= ~ABF_HOLD_FIRE;
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
	return true;
}

// An enemy close by leaves no time to reload.
void CTAIBDuckSafer::TakeFirstState(f32 filling) {
	static constexpr f32 NEARLY_EMPTY = 0.3f, CLOSE = 10000;
	if (filling < NEARLY_EMPTY && HasMode(DSM_GUN)) {
		m_eState = RELOADING;
	} else {
		SetState(HasMode(DSM_STAND) ? GetStandState() : GetDuckState());
	}
	if (HasMode(DSM_DUCK) && m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_DistToEnemy() < CLOSE) {
		SetState(GetDuckState());
	}
}

void CTAIBDuckSafer::Stop() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	m_EnabledTypes.PutBack(brain.m_dwEnabledTypes);
	StopPointApproach();
	brain.m_dwFlags &= ~BRAIN_REQUESTS;
	m_pActor->m_nStandAnimOverride = -1;
	m_pActor->AIC_ForceAnimation(-1);
	LookAt(nullptr);
	ReportForgottenEnemy(*m_pActor);
	if ((m_pActor->m_dwActorControl & AICS_ATTACKING) && m_pActor->m_nMoveType == EMT_MOVE_DUCKTRICK) {
		m_pActor->AIC_CancelAttack();
	}
}

bool CTAIBDuckSafer::CanStop(i32 reason) {
	static constexpr f32 LEAST_STAY = 1.5f, RATHER_FULL = 0.6f, FAR = 7000;
	if (reason != STOP_FOR_COVER) {
		return reason == STOP_NOW;
	}
	return m_eState == DUCK_GUN && GetStateTime() > LEAST_STAY && GetHidingLeft() < 0 && GetFilling() > RATHER_FULL &&
	       (!m_pActor->AIR_LastEnemyNoDoubt() || m_pActor->AIR_DistToEnemy() > FAR);
}

// Turns his head a little towards the target, or back when there is none.
void CTAIBDuckSafer::LookAt(const CEntity* target) {
	m_pActor->AIC_SetLookLimits(
		{.Target = TEntityRef(target), .fSmoothing = 0.2f, .fYawMin = -60, .fYawMax = 60, .fPitchMin = -60, .fPitchMax = 60});
}

// --- Sub-behaviours

bool CTAIBDuckSafer::CheckSubBehaviors() {
	return StartFromLowCover(*this);
}

bool CTAIBDuckSafer::SubCondition_CTAIBAttackToPosition(u32 permission) {
	return !HasFlag(DSF_NO_EXIT) && m_pActor->m_iForcedAnimIndexHi == -1 && !m_pActor->AIR_ProcessReloading() &&
	       ShouldRushFromCover(*this, m_pSaferNode, m_fMeleeCheckTime);
}

void CTAIBDuckSafer::OnSubBehaviorStart() {
	static constexpr f32 LONGEST_RUSH = 2;
	m_pActor->AIC_ForceAnimation(-1);
	m_fHideUntil = g_fAITime + LONGEST_RUSH;
	SetFlag(DSF_RUSH_FOUGHT, false);
}

void CTAIBDuckSafer::RestoreAfterSubBehavior() {
	SetFlag(DSF_ENDED, HasFlag(DSF_ENDED) || !HasFlag(DSF_NO_EXIT));
	SetFlag(DSF_FLEE, false);
	SetResult(ebrResultError);
}

bool CTAIBDuckSafer::ProcessScriptEvent(const CLuaSMEvent& event) {
	if (HasMode(DSM_GUN) && m_eState == HIDE && EqualNoCase(event.type.text, LUA_SCR_EV_SUPPORT_FRIEND)) {
		SetState(HasMode(DSM_STAND) ? STAND_GUN : DUCK_GUN);
	}
	return false;
}

// --- A frame

bool CTAIBDuckSafer::Evaluate() {
	static constexpr f32 ROOM = 1000;
	if (m_pSubBehavior) {
		bool hasFought = HasFlag(DSF_RUSH_FOUGHT);
		WatchRushFromCover(*this, m_fHideUntil, hasFought);
		SetFlag(DSF_RUSH_FOUGHT, hasFought);
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	if (HasFlag(DSF_ENDED)) {
		return false;
	}
	m_pActor->CountAsStanding();
	if (!m_pSaferNode || IsCarriedOff(*m_pActor, *m_pSaferNode)) {
		return End(ebrNodeNotSafe);
	}
	if (!m_pActor->AIR_GetEnemyPtr() && !HasMode(DSM_STAND) && !HasFlag(DSF_NO_EXIT)) {
		return End(ebrEnemyDisappear);
	}
	FollowDistance();
	StandIfLimping();
	m_pActor->m_pAttackBrain->m_nAimModeRequest = 1;
	if (!KeepTactic()) {
		return false;
	}
	g_pGroundNodes->OccupyNodes(m_pSaferNode, ROOM, m_pActor, true);
	SetFlag(DSF_ALARM_HIDE | DSF_GRENADE_HIDE | DSF_ALARM_POINT, false);
	CheckGrenade();
	if ((m_pActor->m_dwActorState & AISS_ALARM) && !ReactToAlarm()) {
		return false;
	}
	if (!UpdateState()) {
		return false;
	}
	PerformState();
	return true;
}

// He hides from an enemy only while that is far away. Who has a gun, too, throws grenades only as far as they fly over the cover.
void CTAIBDuckSafer::FollowDistance() {
	static constexpr f32 CLOSE = 5000, TOO_NEAR_FOR_GRENADES = 8000, TOO_FAR_FOR_GRENADES = 20000, NOBODY = 1'000'000;
	const f32 distance = m_pActor->AIR_GetEnemyPtr() ? m_pActor->AIR_DistToEnemy() : NOBODY;
	if (distance < CLOSE) {
		m_dwModes &= ~(DSM_HIDE | DSM_GRENADE);
		return;
	}
	m_dwModes |= m_dwStartModes & DSM_HIDE;
	const bool throws = distance >= TOO_NEAR_FOR_GRENADES && (distance <= TOO_FAR_FOR_GRENADES || !HasMode(DSM_GUN));
	m_dwModes = throws ? m_dwModes | (m_dwStartModes & DSM_GRENADE) : m_dwModes & ~DSM_GRENADE;
}

// A limping soldier has no pose in which he leans over his cover, and would shoot at it.
void CTAIBDuckSafer::StandIfLimping() {
	if (m_pActor->m_nWishedMoveType != EMT_MOVE_WOUNDED || !HasMode(DSM_DUCK)) {
		return;
	}
	m_dwModes &= ~(DSM_DUCK | DSM_DUCK_GUN | DSM_DUCK_GRENADE);
	m_dwModes |= DSM_STAND | (HasMode(DSM_GUN) ? u32(DSM_STAND_GUN) : 0u) | (HasMode(DSM_GRENADE) ? u32(DSM_STAND_GRENADE) : 0u);
	if (m_eState == DUCK_GUN || m_eState == DUCK_GRENADE || m_eState == FIRE_AND_HIDE) {
		SetState(GetStandState());
	}
}

bool CTAIBDuckSafer::KeepTactic() {
	const i32 tactic = HasFlag(DSF_NO_EXIT) ? m_nTactic : FindTactic();
	if (tactic == -1) {
		return End(ebrNodeNotSafe);
	}
	if (tactic != m_nTactic && !SetModes(m_pSaferNode->tactics[tactic].flags)) {
		return GiveUp(ebrResultError, 1);
	}
	m_nTactic = tactic;
	return true;
}

// --- Grenades that lie near

// Whether one of the tactics has something between him and the point.
bool CTAIBDuckSafer::IsCoveredFrom(const QVec3& point) const {
	static constexpr f32 AHEAD = 0.7f;
	const TNavTactic* tactics = m_pSaferNode->tactics;
	return (m_pSaferNode->flags & NNF_COVER) && std::any_of(tactics, tactics + m_pSaferNode->tacticCount, [&](const TNavTactic& tactic) {
			   return CosineBetween(tactic.dir, point - m_pSaferNode->pos) > AHEAD;
		   });
}

void CTAIBDuckSafer::CheckGrenade() {
	static constexpr f32 FAST = 5000, WHILE_HE_FLEES = 2;
	static constexpr u32 THROWING = 1u << EAT_GRENADE;
	const i32 index = m_pActor->AIR_DangerestProjectileToEscape() == -1 ? -1 : m_pActor->AIR_CheckDangerestProjectile();
	if (index < 0 || index >= DANGER_RECORD_COUNT) {
		return;
	}
	const TDangerRecord& danger = m_pActor->m_DangerRecords.records[index];
	const CEntity* grenade = TEntityRef(danger.nEntity, danger.nUid).Get();
	if (!grenade) {
		return;
	}
	u32& enabled = m_pActor->m_pAttackBrain->m_dwEnabledTypes;
	if (danger.nKind != EPK_GRENADE1) {
		enabled |= HasMode(DSM_STAND) && m_EnabledTypes.IsKept() ? m_EnabledTypes.Get() & THROWING : 0;
		return;
	}
	enabled &= ~THROWING;
	if (m_pActor->AIR_ProcessReloading() || VectorLength(danger.vVelocity) > FAST) {
		return;
	}
	if (!HasFlag(DSF_NO_EXIT) && !(HasMode(DSM_HIDE) && IsCoveredFrom(danger.vPosition))) {
		MarkTacticTaken(WHILE_HE_FLEES);
		SetFlag(DSF_FLEE, true);
	} else if (GetHidingLeft() < HIDES_ALREADY) {
		HideFor(3);
		SetFlag(DSF_GRENADE_HIDE, true);
		m_pActor->AIC_Duck();
	}
}

// --- Alarms

void CTAIBDuckSafer::HideFor(f32 seconds) {
	m_fHideUntil = g_fAITime + seconds;
}

bool CTAIBDuckSafer::ReactToAlarm() {
	static constexpr u32 WORTH_A_LOOK = 1u << eatDamage | 1u << eatSteps | 1u << eatShots | 1u << eatReload;
	static constexpr f32 CLOSE_SHOT = 1500, CLOSE_BLAST = 7000;
	const i32 type = m_pActor->m_nAlarmType;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const bool isFromEnemy = enemy && m_pActor->GetLinkedEntity() == enemy;
	if (i32 kind; (WORTH_A_LOOK & 1u << type) && !m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_AlarmInFrame(m_vAlarmPoint, kind)) {
		SetFlag(DSF_ALARM_POINT, true);
	}
	if (!HasMode(DSM_HIDE)) {
		return true;
	}
	if (type == eatDamage) {
		return ReactToDamage(isFromEnemy);
	}
	if (type == eatShots && isFromEnemy && GetHidingLeft() < HIDES_ALREADY && GetAimMissDistance(*m_pActor) < CLOSE_SHOT) {
		HideFor(3 + 2 * RandomShare());
		SetFlag(DSF_ALARM_HIDE, true);
	} else if (type == eatBoom && m_pActor->m_fAlarmValue < CLOSE_BLAST) {
		if (GetHidingLeft() < HIDES_ALREADY) {
			HideFor(3 + 1.5f * RandomShare());
		}
		SetFlag(DSF_ALARM_HIDE, true);
	}
	return true;
}

// A soldier who is hit while he hides isn't really hidden.
bool CTAIBDuckSafer::ReactToDamage(bool isFromEnemy) {
	static constexpr f32 SETTLED = 1, SHUNNED = 3;
	const bool isHidden = m_eState == HIDE || m_eState == RELOADING || m_eState == TURN_TO_ALARM;
	if (isHidden && GetStateTime() > SETTLED && isFromEnemy && !HasFlag(DSF_NO_EXIT)) {
		return GiveUp(ebrInflictedDamage, SHUNNED);
	}
	HideFor(8 + 4 * RandomShare());
	SetFlag(DSF_ALARM_HIDE, true);
	return true;
}

// --- Debugging and saving

TText CTAIBDuckSafer::GetDebugInfo() {
	static constexpr const char* STATES[] = {"DuckGun",     "DuckGrenade", "StandGun",  "StandGrenade", "Hide",
	                                         "FireAndHide", "Reloading",   "Reloading", "default"};
	static constexpr const char* POSTURES[] = {"default", "Duck", "Stand", "Total"};
	static constexpr const char* ATTACKS[] = {"default", "Shoot only", "Grenade only", "Total"};
	return MakeText("state:%s StateTime:%.2f\nDuckMode:%s  AttackMode:%s Hide:%d Node#%2d\nAlarm:%.2f AttackTrick:%d LastEnemy:%.2f\n"
	                "FriendBlock:%d NoExit:%d\n",
	                STATES[m_eState], f64(GetStateTime()), POSTURES[m_dwModes & (DSM_DUCK | DSM_STAND)],
	                ATTACKS[(m_dwModes & (DSM_GUN | DSM_GRENADE)) / DSM_GUN], HasMode(DSM_HIDE), m_pSaferNode ? m_pSaferNode->id : -1,
	                GetHidingLeft() > 0 ? f64(GetHidingLeft()) : -1.0, m_bAttackTrick,
	                m_fLostEnemyTime > -0.5f ? f64(m_fLostEnemyTime - g_fAITime) : -1.0, m_nFriendBlock, HasFlag(DSF_NO_EXIT));
}

void CTAIBDuckSafer::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eState);
	media.Archive(m_fHideUntil);
	media.Archive(m_fLostEnemyTime);
	media.Archive(m_fBlockCountTime);
	media.Archive(m_nFriendBlock);
	media.Archive(m_fMeleeCheckTime);
	media.Archive(m_vAlarmPoint);
	media.ArchiveUnsigned(m_nTactic);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.ArchiveSigned(m_dwDuckFlags);
	media.ArchiveSigned(m_dwModes);
	media.ArchiveSigned(m_dwStartModes);
	media.Archive(m_bAttackTrick);
	for (f32& time : m_afStateTime) {
		media.Archive(time);
	}
	for (i32* animation : {&m_nAnimTrick, &m_nAnimStayTrick, &m_nAnimTrickPrepare}) {
		i32 number = *animation; // in the present model; a different model has other numbers
		media.ArchiveUnsigned(number);
	}
	g_pGroundNodes->ArchiveNodeRef(media, m_pSaferNode);
	media.Require(m_eState <= STATE_COUNT, "state behind low cover");
	if (m_pSaferNode && (m_nTactic < 0 || m_nTactic >= m_pSaferNode->tacticCount)) {
		m_pSaferNode = nullptr; // he leaves
		m_nTactic = -1;
	}
}
