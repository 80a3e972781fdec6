#include "game/ai/behaviours/orders/hold_position.h"

#include <algorithm>
#include <utility>

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/weapon.h"

static constexpr u32 FIGHTING_SAFERS = NTF_WALL_SAFER | NTF_DUCK_SAFER | NTF_LOW_SAFER;

CTAIBHoldPosition::CTAIBHoldPosition() : m_fRushTimeout(ai_holdposition_rushtimeout.Float()) {}

void CTAIBHoldPosition::SetParametrs(const CVarsContainer& words) {
	ReadPlace(words);
	m_fHoldRadius = words.count > 2 ? std::clamp(words.GetFloat(2), 1000.0f, 40000.0f) : m_pActor->GetSaferBoundValues()[3];
	ReadNumber(words, 3, m_fRushTimeout, 5, 1000);
	m_bDefend |= EqualNoCase(words.GetString(4), "def");
}

// The name of an entity, or the number of a node.
void CTAIBHoldPosition::ReadPlace(const CVarsContainer& words) {
	CEventVar place = words.Get(1);
	place.DetectType();
	if (place.type == EVT_INTEGER) {
		const i32 node = place.GetInt();
		if (node >= 0 && node < g_pGroundNodes->nodeCount) {
			m_vHoldPoint = g_pGroundNodes->nodes[node].pos;
		}
	} else if (const CEntity* marker = place.type == EVT_STRING ? FindNamedMarker(words, 1) : nullptr) {
		m_vHoldPoint = marker->origin;
		m_Marker = TEntityRef(marker);
	}
}

bool CTAIBHoldPosition::IsRoping() const {
	return m_pActor->m_nMoveType == EMT_MOVE_ROPEDOWN;
}

bool CTAIBHoldPosition::HasAnimations(u32 set) const {
	return m_pActor->m_dwAnimAvailability & set;
}

// --- States

const char* CTAIBHoldPosition::GetStateName() const {
	static constexpr const char* NAMES[STATE_COUNT] = {"none",         "movetowallsafer", "movetoducksafer",  "movetolowsafer",
	                                                   "distancestay", "wallsafer",       "ducksafer",        "lowsafer",
	                                                   "contactmain",  "pistoluse",       "attacktoposition", "movetowaiting",
	                                                   "undefined",    "stayonducksafer", "stayonlowsafer"};
	return NAMES[m_eState];
}

// The cover to which he goes is his. Without cover he has some seconds to find a place from which he sees his enemy.
void CTAIBHoldPosition::SetState(State state) {
	static constexpr f32 ROOM = 1000, SEARCH = 5;
	if (WAYS & 1u << state) {
		g_pGroundNodes->OccupyNodes(m_pMoveGoal, ROOM, m_pActor, true);
	} else if (state == DISTANCE_STAY) {
		m_fRushTime = g_fAITime + SEARCH;
	} else if (state == STAY_ON_DUCK_SAFER || state == STAY_ON_LOW_SAFER) {
		m_fRushTime = g_fAITime;
	}
	m_eState = state;
}

// The way to the cover that was found.
CTAIBHoldPosition::State CTAIBHoldPosition::ChooseSaferState() {
	const i32 tactic = m_pMoveGoal ? m_pActor->AIR_FindNodeTactic(*m_pMoveGoal, nullptr, FIGHTING_SAFERS) : -1;
	if (tactic == -1) {
		return DISTANCE_STAY;
	}
	const u32 flags = m_pMoveGoal->tactics[tactic].flags;
	return flags & NTF_WALL_SAFER ? MOVE_TO_WALL_SAFER : flags & NTF_DUCK_SAFER ? MOVE_TO_DUCK_SAFER : MOVE_TO_LOW_SAFER;
}

bool CTAIBHoldPosition::Begin() {
	if (HasLeftMarker()) {
		SetState(ATTACK_TO_POSITION); // he shoots on the way
		return true;
	}
	const State state = ChangeGoal() ? ChooseSaferState() : DISTANCE_STAY;
	if (state == DISTANCE_STAY && m_pActor->HasEnemy() && HasPost() && !IsAtPost() && !SeesEnemy()) {
		m_bReturns = true;
		SetState(ATTACK_TO_POSITION);
		return true;
	}
	const i32 tactic = state == DISTANCE_STAY ? -1 : m_pActor->AIR_FindNodeTactic(*m_pMoveGoal, nullptr, FIGHTING_SAFERS);
	const bool hasEdge = tactic != -1 && (m_pMoveGoal->tactics[tactic].flags & (NTF_LEFT | NTF_RIGHT));
	const bool isUsable = state == MOVE_TO_WALL_SAFER ? hasEdge && HasAnimations(AIAA_HASWALLSTAY) : m_pActor->AIR_CanDuck();
	SetState(isUsable ? state : DISTANCE_STAY);
	return true;
}

// --- Back to his post, and out of his cover

TText CTAIBHoldPosition::GetWayLine() {
	if (!HasLeftMarker() && !m_bReturns && !(m_bNoEnemy && HasPost())) {
		const i32 edge = FindAttackNode();
		if (edge != -1 || !HasPost()) {
			return MakeText("rerun movetoposition %d 999999 noturn", edge);
		}
	}
	const char* manner = m_bReturns && !m_bNoEnemy ? "exact" : ""; // a step beside his window he sees nobody
	m_bReturns = true;
	if (HasLeftMarker() || !MayFightAt(m_vHoldPoint)) {
		m_vHoldPoint = m_Marker.Get()->origin; // it may have moved
	}
	const QVec3& post = m_vHoldPoint;
	return MakeText("rerun movetoposition (%f %f %f) 999999 %s", f64(post.x), f64(post.y), f64(post.z), manner);
}

// Beside his window or in a corner of the yard he would wait in vain for an enemy whom he sees from his post. So he goes back there, and
// looks out for a while.
void CTAIBHoldPosition::ReturnToPost() {
	if (HasPost() && EndSubBehavior(STOP_FOR_COVER, false)) {
		m_bReturns = !IsAtPost();
		m_bReturns ? SetState(ATTACK_TO_POSITION) : LookOut();
	}
}

void CTAIBHoldPosition::LookOut() {
	static constexpr f32 PATIENCE = 5;
	SetState(STAY_ON_DUCK_SAFER);
	m_fNextSaferTime = g_fAITime + PATIENCE;
}

// --- Questions

// Without anything to shoot or throw he strikes down whoever comes into the area that he holds.
bool CTAIBHoldPosition::HasOnlyBlows() const {
	for (i32 type = EAT_GRENADE; type <= EAT_CANNON; type++) {
		if (m_pActor->m_pAttackBrain->IsTypeReady(type)) {
			return false;
		}
	}
	return true;
}

// Whether he can run at the enemy and strike.
bool CTAIBHoldPosition::CanContact(bool isStraight) {
	static constexpr f32 DETOUR = 2;
	CEntity* enemy = m_pActor->AIR_LastEnemyActual() ? m_pActor->AIR_GetEnemyPtr() : nullptr;
	if (!enemy || IsRoping() || m_pActor->m_fContactAttackBlock > g_fAITime) {
		return false;
	}
	const f32 distance = isStraight ? Distance(enemy->origin, m_pActor->origin) : m_pActor->AIR_DistToEnemy();
	const f32 limit = HasOnlyBlows() ? std::max(m_pActor->m_MeleeDistances[1], m_fHoldRadius)
	                                 : m_pActor->m_MeleeDistances[m_pActor->IsCurrentWeaponOutOfAmmo() ? 1 : 0];
	TNavNode *here = m_pActor->GetFrameNode(), *there = enemy->GetFrameNode();
	if (distance >= limit || here == there || !m_pActor->AIR_CanMeleeAttack() || !IsEnemyAtNode()) {
		return false;
	}
	const f32 way = PathLength(here, there, true);
	return way >= 0 && way <= DETOUR * limit && (isStraight || CanReachEnemyDirectly());
}

// With a rifle in his hand, a pistol would fire faster.
bool CTAIBHoldPosition::WantsPistol() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return m_pSubBehavior && m_pSubBehavior->GetType() == behavior_distancestayattack && !m_pSubBehavior->m_pSubBehavior && !IsRoping() &&
	       !(m_pActor->m_dwActorSettingsEx & AIAPX_NONEARPISTOL) && (!weapon || weapon->GetWeaponType() == EWT_RIFLE) &&
	       m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_DistToEnemy() <= ai_pistoluse_enter.Float() && brain.IsTypeReady(EAT_PISTOL) &&
	       brain.IsTypeEnabled(EAT_PISTOL);
}

// --- A frame. It never ends by itself

bool CTAIBHoldPosition::Evaluate() {
	m_pActor->LetPlayersThrough();
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	if (m_bDefend) {
		m_bNoEnemy = !m_pActor->HasEnemy();
		LetEnemyGo();
	}
	switch (m_eState) {
	case DISTANCE_STAY: FightFromPlace(); break;
	case WALL_SAFER:
	case DUCK_SAFER:
	case LOW_SAFER: FightFromCover(); break;
	case PISTOL_USE: FightWithPistol(); break;
	case ATTACK_TO_POSITION:
		if (!HasLeftMarker() && SeesEnemy()) {
			EndSubBehavior(STOP_FOR_ENEMY, false);
		}
		break;
	case MOVE_TO_WAITING:
		if (m_pActor->AIR_LastEnemyNoDoubt()) {
			EndSubBehavior(STOP_FOR_ENEMY, false);
		}
		break;
	case STAY_ON_DUCK_SAFER:
	case STAY_ON_LOW_SAFER: WaitForEnemy(); break;
	default: break;
	}
	if (!UpdateSubBehavior()) {
		UpdateAttack(2);
	}
	return true;
}

// He strikes whoever comes to him, but nobody leads him away from his post.
void CTAIBHoldPosition::LetEnemyGo() {
	static constexpr f32 REACH = 1500, PAUSE = 1;
	if (!m_pActor->HasEnemy() || m_pActor->AIR_DistToEnemy() <= REACH || MayFightAt(m_pActor->AIR_LastEnemyPos())) {
		return;
	}
	m_pActor->DisableContactAttack(PAUSE);
	for (CBehavior* behavior = m_pSubBehavior; behavior; behavior = behavior->m_pSubBehavior) {
		if (behavior->GetType() == behavior_contactmain) {
			behavior->SignalAttemptToForceEndBehavior(STOP_FOR_ENEMY);
		}
	}
}

// EndSubBehavior leads to a new state by itself; the one that is set afterwards holds.
void CTAIBHoldPosition::FightFromPlace() {
	static constexpr f32 PERIOD = 1, LOST = 3;
	if (m_pActor->HasSecondGun()) {
		return;
	}
	if (m_bNoEnemy) {
		const bool isFound = FindSaferInTurn();
		if (EndSubBehavior(isFound ? STOP_FOR_COVER : STOP_FOR_WEAPON, false)) {
			SetState(isFound ? MOVE_TO_WAITING : STAY_ON_DUCK_SAFER);
			m_fNextSaferTime = g_fAITime + PERIOD; // until then he may find cover
		}
		return;
	}
	const CBehavior* below = m_pSubBehavior ? m_pSubBehavior->m_pSubBehavior : nullptr;
	if (below && below->GetType() != behavior_reloading) {
		return;
	}
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	m_bNoEnemy = m_bDefend && (!enemy || (enemy->m_dwState & ESB_DYING));
	if (SeesEnemy()) {
		m_fRushTime = g_fAITime + LOST;
	}
	if (g_fAITime > m_fNextSaferTime) {
		if (ChangeGoal() && EndSubBehavior(STOP_FOR_COVER, false)) {
			SetState(ChooseSaferState());
		} else if (HasOnlyBlows() && CanContact(false) && EndSubBehavior(STOP_FOR_ENEMY, false)) {
			SetState(CONTACT_MAIN);
		}
		m_fNextSaferTime = g_fAITime + PERIOD;
		if (m_bDefend && m_eState == DISTANCE_STAY && g_fAITime > m_fRushTime) {
			ReturnToPost();
		}
	} else if (WantsPistol() && EndSubBehavior(STOP_FOR_ENEMY, false)) {
		SetState(PISTOL_USE);
	}
}

void CTAIBHoldPosition::FightFromCover() {
	static constexpr f32 PAUSE = 0.5f;
	if (m_bNoEnemy && !MayWaitAt(m_pActor->origin)) {
		ReturnToPost();
		return;
	}
	if (g_fAITime > m_fRushTime) {
		m_fRushTime = g_fAITime + PAUSE;
		if (m_pSubBehavior && m_pSubBehavior->CanStop(STOP_FOR_COVER)) {
			m_bRushNeeded = true;
			if (ChangeGoal()) {
				m_pSubBehavior->SignalAttemptToForceEndBehavior(STOP_FOR_COVER);
			}
		}
	}
	if (m_eState == WALL_SAFER && m_pSubBehavior && !m_pSubBehavior->m_pSubBehavior && EndSubBehavior(STOP_FOR_ENEMY, false)) {
		LeaveCoverForContact();
	}
}

// To the enemy, or to another cover when that isn't much farther away.
void CTAIBHoldPosition::LeaveCoverForContact() {
	static constexpr f32 MUCH_FARTHER = 5;
	m_bRushNeeded = true;
	const bool canContact = CanContact(true);
	bool isFound = ChangeGoal();
	if (!canContact && !isFound) {
		return;
	}
	if (isFound) {
		TNavNode *here = m_pActor->GetFrameNode(), *there = m_pActor->AIR_LastEnemyNode();
		const f32 toEnemy = here && there ? PathLength(here, there, true) : -1;
		isFound = toEnemy <= 0 || PathLength(here, m_pMoveGoal, true) / toEnemy <= MUCH_FARTHER;
	}
	const bool prefersContact = canContact && Random() > RANDOM_MAX / 2;
	SetState(prefersContact || !isFound ? CONTACT_MAIN : ChooseSaferState());
}

void CTAIBHoldPosition::FightWithPistol() {
	static constexpr f32 PERIOD = 1;
	if (!m_pActor->AIR_GetEnemyPtr() || !m_pActor->AIR_LastEnemyNoDoubt() || m_pActor->AIR_DistToEnemy() > ai_pistoluse_exit.Float()) {
		EndSubBehavior(STOP_FOR_WEAPON, false);
	} else if (g_fAITime > m_fNextSaferTime) {
		m_fNextSaferTime = g_fAITime + PERIOD;
		if (ChangeGoal()) {
			EndSubBehavior(STOP_FOR_COVER, false);
		}
	}
}

// --- Waiting

void CTAIBHoldPosition::WaitForEnemy() {
	static constexpr u32 IGNORED = 1u << eatNone | 1u << eatFriendShots;
	static constexpr f32 PERIOD = 2, LISTENS = 3;
	const bool isInSight = SeesEnemy(), isKnown = m_pActor->AIR_LastEnemyNoDoubt(), isTime = g_fAITime > m_fNextSaferTime;
	if (isInSight || (isKnown && isTime)) {
		const State next = ChangeGoal() ? ChooseSaferState() : ChooseFightState();
		if (isInSight || next != DISTANCE_STAY || !HasPost() || MayFightAt(m_pActor->AIR_LastEnemyPos()) || HasDamageAlarm()) {
			SetState(next);
			return;
		}
		m_fNextSaferTime = g_fAITime + PERIOD; // his post is the best place to wait for him
	}
	if (!isKnown && FindSaferInTurn() && EndSubBehavior(STOP_FOR_COVER, false)) {
		SetState(MOVE_TO_WAITING);
		return;
	}
	if (isTime && (HasLeftMarker() || (HasPost() && !IsAtPost()))) {
		m_fNextSaferTime = g_fAITime + PERIOD; // there may be no way
		m_bReturns = !HasLeftMarker();
		SetState(ATTACK_TO_POSITION);
		return;
	}
	QVec3 alarm;
	i32 type = eatNone;
	if (m_pActor->AIR_AlarmInFrame(alarm, type) && type >= 0 && type < eatAlarmCount && !(IGNORED & 1u << type)) {
		m_fRushTime = g_fAITime + LISTENS;
		TurnTo(alarm);
	} else if (m_pActor->HasEnemy()) {
		TurnTo(m_pActor->AIR_LastEnemyPos());
	} else if (const CEntity* marker = g_fAITime > m_fRushTime ? m_Marker.Get() : nullptr) { // between two shots he doesn't turn back
		FaceLike(marker->angles);
	}
	m_pActor->AIC_StopMove(); // an order before this one may have ended on the way
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	m_pActor->AIC_SetDucked(m_eState == STAY_ON_LOW_SAFER);
}

// --- His sub-behaviours, and what follows them

bool CTAIBHoldPosition::SubCondition_CTAIBMoveToSaferExact(u32 permission) {
	if (m_pActor->HasSecondGun() || !m_pMoveGoal) {
		return false;
	}
	const bool isFighting = m_eState >= MOVE_TO_WALL_SAFER && m_eState <= MOVE_TO_LOW_SAFER;
	if (isFighting) {
		m_pActor->SendBehaviorEvent({LUA_SCR_EV_MOVE_TO_SAFER, m_pActor->dwNumber});
	}
	return isFighting || m_eState == MOVE_TO_WAITING;
}

bool CTAIBHoldPosition::CheckSubBehaviors() {
	using Self = CTAIBHoldPosition;
	static constexpr auto wayLine = [](CBehavior& behavior) -> TText {
		const auto& self = static_cast<Self&>(behavior);
		const QVec3& place = self.m_pMoveGoal->pos;
		const f64 least = self.m_bRushNeeded || self.m_eState == MOVE_TO_WAITING ? 500 : 0;
		return MakeText("1 (%f %f %f) %f %f %s %d", f64(place.x), f64(place.y), f64(place.z), least, f64(self.m_fHoldRadius),
		                self.GetStateName(), 0);
	};
	return StartByRules(
		*this, {{behavior_deathshock},
	            {behavior_shellshock},
	            {behavior_fleefromprojectile},
	            {behavior_firing},
	            {behavior_distancestayattack,
	             [](CBehavior& behavior) -> TText { return MakeText("5 5 3000 10 %f", f64(static_cast<Self&>(behavior).m_fHoldRadius)); }},
	            {behavior_movetosaferexact, wayLine},
	            {behavior_contactmain,
	             [](CBehavior& behavior) -> TText {
					 static constexpr f32 BEYOND = 2000;
					 auto& self = static_cast<Self&>(behavior);
					 const f32 exit = self.m_pActor->m_MeleeDistances[2];
					 return MakeText("%f", f64(self.HasOnlyBlows() ? std::max(exit, self.m_fHoldRadius + BEYOND) : exit));
				 }},
	            {behavior_wallsafer,
	             [](CBehavior& behavior) -> TText {
					 const auto& self = static_cast<Self&>(behavior);
					 return self.m_bNoEnemy ? MakeText("wait %d", self.m_Marker.GetIndex()) : "";
				 }},
	            {behavior_ducksafer},
	            {behavior_lowsafer},
	            {behavior_pistoluse},
	            {behavior_attacktoposition, [](CBehavior& behavior) { return static_cast<Self&>(behavior).GetWayLine(); }}});
}

bool CTAIBHoldPosition::CanStop(i32 reason) {
	static constexpr u32 BUSY = 1u << MOVE_TO_WALL_SAFER | 1u << MOVE_TO_DUCK_SAFER | 1u << MOVE_TO_LOW_SAFER | 1u << WALL_SAFER |
	                            1u << DUCK_SAFER | 1u << LOW_SAFER | 1u << ATTACK_TO_POSITION;
	return (reason != STOP_TO_FIGHT && reason != STOP_UNUSED) || !IsIn(BUSY);
}

// With a faster weapon he stays for a shorter time.
f32 CTAIBHoldPosition::GetPause(f32 automatic, f32 other, f32 spread) {
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return (weapon && weapon->IsAutomaticFire() ? automatic : other) + spread * RandomShare();
}

void CTAIBHoldPosition::OnSubBehaviorStart() {
	if (m_eState == WALL_SAFER || m_eState == DUCK_SAFER || m_eState == LOW_SAFER) {
		m_fRushTime = g_fAITime + m_fRushTimeout * (0.7f + 0.6f * RandomShare());
		m_bRushNeeded = false;
		m_fNextSaferTime = g_fAITime + GetPause(3, 5, 2);
	}
}

void CTAIBHoldPosition::RestoreAfterSubBehavior() {
	static constexpr u32 FIGHTS = 1u << DISTANCE_STAY | 1u << WALL_SAFER | 1u << DUCK_SAFER | 1u << LOW_SAFER | 1u << CONTACT_MAIN;
	CTAIBaseBehavior::RestoreAfterSubBehavior();
	if (IsIn(FIGHTS) && HasLeftMarker()) {
		SetState(ATTACK_TO_POSITION);
		return;
	}
	switch (m_eState) {
	case MOVE_TO_WALL_SAFER:
	case MOVE_TO_DUCK_SAFER:
	case MOVE_TO_LOW_SAFER: GoOnAfterWay(); break;
	case DISTANCE_STAY:
	case CONTACT_MAIN:
	case ATTACK_TO_POSITION: GoOnAfterFight(); break;
	case WALL_SAFER:
	case DUCK_SAFER:
	case LOW_SAFER: GoOnAfterCover(); break;
	case PISTOL_USE:
		GoOnAfterFight();
		if (CWeapon* weapon = m_pActor->GetCurrentWeapon()) {
			weapon->SetClipAmmoOrFill(-1);
		}
		break;
	case MOVE_TO_WAITING: GoOnAfterWayToWait(); break;
	default: break;
	}
}

// The state in which he uses cover of that kind; NONE when he can't.
CTAIBHoldPosition::State CTAIBHoldPosition::GetSaferState(u32 tacticFlags) const {
	if (tacticFlags & NTF_WALL_SAFER) {
		return HasAnimations(AIAA_HASWALLSTAY) ? WALL_SAFER : NONE;
	}
	if (tacticFlags & NTF_DUCK_SAFER) {
		return HasAnimations(AIAA_HASTRICK) || !(tacticFlags & NTF_DUCK) ? DUCK_SAFER : NONE;
	}
	return (tacticFlags & NTF_LOW_SAFER) && m_pActor->AIR_CanDuck() ? LOW_SAFER : NONE;
}

void CTAIBHoldPosition::GoOnAfterWay() {
	const TNavNode* node = m_pSubBehavior->m_dwResult == ebrGoalReached ? m_pActor->GetFrameNode() : nullptr;
	const i32 tactic = node ? m_pActor->AIR_FindNodeTactic(*node, nullptr, FIGHTING_SAFERS) : -1;
	const State state = tactic != -1 ? GetSaferState(node->tactics[tactic].flags) : NONE;
	m_fNextSaferTime = g_fAITime + GetPause(2, 3, 1);
	SetState(state != NONE ? state : ChooseFightState());
}

// The marker may be in a wall. Then his post is beside it.
void CTAIBHoldPosition::GoOnAfterFight() {
	static constexpr f32 BESIDE = 1200;
	if (m_eState == CONTACT_MAIN && m_pSubBehavior->m_dwResult == ebrPathNotFound) {
		m_pActor->DisableContactAttack(-1); // he would stand there and search that way again and again, instead of walking up to him
	}
	const bool hasReturned = std::exchange(m_bReturns, false) && !SeesEnemy() && LevelDistance(m_vHoldPoint, m_pActor->origin) < BESIDE;
	if (m_eState == ATTACK_TO_POSITION && (m_bNoEnemy || hasReturned) && !HasLeftMarker() && !IsAtPost()) {
		m_vHoldPoint = m_pActor->origin;
	}
	if (m_eState == ATTACK_TO_POSITION && !SeesEnemy() && IsAtPost()) {
		LookOut();
		return;
	}
	SetState(g_fAITime <= m_fNextSaferTime && ChangeGoal() ? ChooseSaferState() : ChooseFightState());
}

void CTAIBHoldPosition::GoOnAfterCover() {
	const bool wasAtWall = m_eState == WALL_SAFER;
	if (m_bNoEnemy) {
		SetState(FindSaferNearMark() ? MOVE_TO_WAITING : wasAtWall ? ATTACK_TO_POSITION : DISTANCE_STAY);
	} else if (m_bRushNeeded) {
		m_bRushNeeded = m_pMoveGoal && m_pActor->AIR_FindNodeTactic(*m_pMoveGoal, nullptr, FIGHTING_SAFERS) != -1;
		SetState(m_bRushNeeded ? ChooseSaferState() : ChooseFightState());
	} else if (CanContact(false)) {
		SetState(CONTACT_MAIN);
	} else if (g_fAITime > m_fNextSaferTime && ChangeGoal()) {
		SetState(ChooseSaferState());
	} else if (wasAtWall && CanContact(true)) {
		SetState(CONTACT_MAIN);
	} else {
		SetState(wasAtWall && FindAttackNode() != -1 ? ATTACK_TO_POSITION : DISTANCE_STAY);
	}
}

void CTAIBHoldPosition::GoOnAfterWayToWait() {
	if (m_pSubBehavior->m_dwResult != ebrGoalReached) {
		SetState(m_pActor->AIR_LastEnemyNoDoubt() && ChangeGoal() ? ChooseSaferState() : DISTANCE_STAY);
		return;
	}
	const TNavNode* node = m_pActor->GetFrameNode();
	const i32 tactic = node ? FindFreeTactic(*node, FIGHTING_SAFERS) : -1;
	const State state = tactic != -1 ? GetSaferState(node->tactics[tactic].flags) : NONE;
	if (state == WALL_SAFER) {
		SetState(WALL_SAFER);
	} else if (state != NONE) {
		m_vHoldPoint = m_pActor->origin;
		SetState(state == DUCK_SAFER ? STAY_ON_DUCK_SAFER : STAY_ON_LOW_SAFER);
	}
}

// --- Debugging and saving

TText CTAIBHoldPosition::GetDebugInfo() {
	return MakeText("%s\n%s MoveGoal #%d\nRushTime: %.1f %s NextSaferTime: %.1f\nNoCurEnemy %d", CTAIBaseBehavior::GetDebugInfo().text,
	                GetStateName(), m_pMoveGoal ? m_pMoveGoal->id : -1, f64(m_fRushTime - g_fAITime), m_bRushNeeded ? "RushNeed" : "",
	                f64(m_fNextSaferTime - g_fAITime), m_bNoEnemy);
}

void CTAIBHoldPosition::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_bRushNeeded);
	media.Archive(m_fRushTime);
	media.Archive(m_fRushTimeout);
	media.Archive(m_fNextSaferTime);
	media.Archive(m_vHoldPoint);
	media.Archive(m_eState);
	media.Archive(m_fHoldRadius);
	media.Archive(m_bDefend);
	media.Archive(m_bNoEnemy);
	ArchiveUnsignedIndex(m_Marker, media);
	media.Require(m_eState < STATE_COUNT, "state of a soldier who holds a position");
	media.Forget([this] { m_bReturns = false; }); // at worst he goes there once more
	if (!media.saving && !m_pMoveGoal && IsIn(WAYS)) {
		m_eState = DISTANCE_STAY; // the ways have changed
	}
}
