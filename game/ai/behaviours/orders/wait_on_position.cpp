#include "game/ai/behaviours/orders/wait_on_position.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/parties.h"
#include "game/core/text/text_tools.h"
#include "game/physics/shadows/physic_shadow.h"

// --- Parameters

void CTAIBWaitOnPosition::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1) {
		ReadPose(words.GetString(1));
	}
	if (words.count > 2) {
		m_Marker = TEntityRef(FindNamedMarker(words, 2));
	}
	if (words.count > 3) {
		ReadMode(words.GetString(3));
	}
	ReadNumber(words, 4, m_fReturnDelay, 2, 50);
	ReadNumber(words, 5, m_fHoldRadius, 0, 30000);
	ReadNumber(words, 6, m_fSearchTime, 20, 20000);
	m_bNoAlarm |= EqualNoCase(words.GetString(7), "noalarm");
	ReadNumber(words, 8, m_fRushTimeout, 5, 1000);
}

void CTAIBWaitOnPosition::ReadPose(const char* word) {
	if (EqualNoCase(word, "ducked") || EqualNoCase(word, "standed")) {
		m_bDucked = EqualNoCase(word, "ducked");
	} else {
		gm->Warning(0, "CTAIBWaitOnPosition::SetParametrs - bad mode name %s", word);
	}
}

void CTAIBWaitOnPosition::ReadMode(const char* word) {
	static constexpr struct {
		const char* name;
		i32 mode;
	} MODES[] = {{"stay", 0}, {"move", MAY_MOVE | MAY_SEARCH}, {"findenemy", MAY_MOVE | MAY_SEARCH}, {"nofindenemy", MAY_MOVE}};
	for (const auto& [name, mode] : MODES) {
		if (EqualNoCase(word, name)) {
			m_dwMode = mode;
			return;
		}
	}
	gm->Warning(0, "CTAIBWaitOnPosition::SetParametrs - bad mode name <%s>", word);
}

// --- The marker

const char* CTAIBWaitOnPosition::GetMarkerName() const {
	const CEntity* marker = m_Marker.Get();
	return marker ? marker->GetPrintName() : "UNNAMED";
}

// --- A frame. It never ends by itself

bool CTAIBWaitOnPosition::Begin() {
	Halt(); // who has just begun to run would run on for 2 m
	m_fContactTime = g_fAITime;
	if (const CEntity* marker = m_Marker.Get()) {
		FaceLike(marker->angles);
	} else {
		m_Marker = m_pActor->GetRef();
	}
	if (CanStartSmoking()) {
		ChangeState(SMOKING);
	}
	return true;
}

bool CTAIBWaitOnPosition::Evaluate() {
	m_pActor->LetPlayersThrough();
	UpdateEnemyContact();
	if (!UpdateSubBehavior() && (m_eState == ON_POSITION || m_eState == BACK_TO_POSITION)) {
		KeepPost();
	}
	return true;
}

void CTAIBWaitOnPosition::KeepPost() {
	m_pActor->AIC_StopMove(); // his way may have ended at a wall before the post
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	m_pActor->AIC_SetDucked(m_bDucked);
	const bool isReloading = m_pActor->AIR_ProcessReloading();
	const CEntity* marker = m_Marker.Get();
	if (m_pActor->AIR_LastEnemyNoDoubt() && !isReloading) {
		ChangeState(HOLD_POSITION);
	} else if (m_pActor->m_dwActorState & AISS_ALARM) {
		TurnToAlarm();
	} else if (marker && g_fAITime - m_fAlarmTime > m_fReturnDelay) {
		FaceLike(marker->angles);
	}
	UpdateAttack(2);
	if (marker && !isReloading && IsAwayFrom(*m_pActor, *marker, m_fLeash)) {
		m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
		ChangeState(FORCE_BACK);
	}
}

void CTAIBWaitOnPosition::TurnToAlarm() {
	QVec3 alarm;
	i32 type = eatNone;
	if (m_bNoAlarm || !m_pActor->AIR_AlarmInFrame(alarm, type) || type <= eatNone || type >= eatAlarmCount || type == eatFriendShots) {
		return;
	}
	m_fAlarmTime = g_fAITime;
	TurnTo(alarm);
	if ((m_dwMode & MAY_SEARCH) && m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		LookForSource(alarm, type);
	}
}

// Once he looks there. Friends may walk, open doors and reload.
void CTAIBWaitOnPosition::LookForSource(const QVec3& alarm, i32 type) {
	static constexpr u32 HARMLESS = 1u << eatSteps | 1u << eatDoor | 1u << eatReload;
	CEntity* source = m_pActor->GetLinkedEntity();
	const CMonster* creature = source ? source->GetMonster() : nullptr;
	if ((HARMLESS & 1u << type) && creature && !IsEnemyParty(m_pActor->m_nParty, creature->m_nParty)) {
		return;
	}
	QVec3 aim;
	m_pActor->GetAimDirection(aim);
	if (Dot(alarm - m_pActor->origin, aim) > 0) {
		m_fContactTime = g_fAITime;
		ChangeState(FIND_ENEMY);
	}
}

// --- What he does about an enemy

void CTAIBWaitOnPosition::ChangeState(State state) {
	switch (state) {
	case HOLD_POSITION:
		m_eState = state;
		m_fAlarmTime = g_fAITime;
		break;
	case BACK_TO_POSITION: m_eState = m_dwMode & MAY_MOVE ? state : ON_POSITION; break;
	case FIND_ENEMY:
		m_eState = m_dwMode & MAY_SEARCH ? state : HOLD_POSITION;
		if (m_eState == FIND_ENEMY) {
			m_fAlarmTime = 0;
		}
		break;
	default: m_eState = state;
	}
}

void CTAIBWaitOnPosition::EndAndChange(i32 reason, State state) {
	if (EndSubBehavior(reason, false)) {
		ChangeState(state);
	}
}

void CTAIBWaitOnPosition::UpdateEnemyContact() {
	static constexpr i32 FOUND_CRY = 15;
	if (m_pActor->AIR_ProcessReloading()) {
		return;
	}
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		m_fContactTime = g_fAITime;
		if (m_eState == FIND_ENEMY) {
			m_pActor->PlayAICry(FOUND_CRY, -1);
		}
		const State wanted = HasToReachPost() ? FORCE_BACK : HOLD_POSITION;
		if (m_eState != wanted && m_eState != SMOKING) {
			EndAndChange(0, wanted);
		}
		return;
	}
	const f32 since = g_fAITime - m_fContactTime;
	if (m_eState == FIND_ENEMY ? since > m_fSearchTime : m_eState == HOLD_POSITION && since > m_fReturnDelay) {
		EndAndChange(STOP_NOW, BACK_TO_POSITION); // for any lesser reason he wouldn't leave his cover
	} else if (m_eState == HOLD_POSITION && (m_dwMode & MAY_SEARCH)) {
		SearchWhoIsLost();
	}
}

// An enemy whom he only knows of doesn't keep him from his post, unless he has left it to fight or search.
bool CTAIBWaitOnPosition::HasToReachPost() const {
	const CEntity* marker = m_Marker.Get();
	const bool hasLeft = m_eState == FIND_ENEMY || (m_eState == HOLD_POSITION && (m_dwMode & MAY_MOVE));
	return marker && !hasLeft && !SeesEnemy() && (m_eState == FORCE_BACK || IsAwayFrom(*m_pActor, *marker, m_fLeash));
}

// An enemy who has only just hidden may come out again.
void CTAIBWaitOnPosition::SearchWhoIsLost() {
	static constexpr i32 SEARCH = 2;
	static constexpr f32 RECENT = 7, NEAR = 3500;
	if (!m_pActor->HasEnemy()) {
		EndAndChange(SEARCH, BACK_TO_POSITION); // he has fallen
		return;
	}
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const bool isThere =
		g_fAITime - m_pActor->AIR_LastEnemyTime() <= RECENT && (!enemy || Distance(enemy->origin, m_pActor->AIR_LastEnemyPos()) <= NEAR);
	if (!isThere) {
		EndAndChange(SEARCH, FIND_ENEMY);
	}
}

bool CTAIBWaitOnPosition::CanStartSmoking() {
	if ((m_pActor->m_dwActorSettingsEx & AIAPX_NOSMOKING) || !(m_pActor->m_dwAnimAvailability & AIAA_HASSHUTTER) || !m_dwMode ||
	    (m_pActor->m_dwActorControl & AICS_ATTACKING)) {
		return false;
	}
	QVec3 alarm;
	i32 type;
	const i32 attack = m_pActor->m_nAttackType;
	return attack == EAT_NONE ||
	       (attack == EAT_UNDEFINED && m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE && !m_pActor->AIR_AlarmInFrame(alarm, type));
}

// --- Sub-behaviours

bool CTAIBWaitOnPosition::CheckSubBehaviors() {
	using Self = CTAIBWaitOnPosition;
	return StartByRules(
		*this,
		{{behavior_deathshock},
	     {behavior_shellshock},
	     {behavior_fleefromprojectile},
	     {behavior_firing},
	     {behavior_pistoluse, LOSE_WEAPON},
	     {behavior_distancestayattack, "5 5 3000 10"},
	     {behavior_simpleattack,
	      [](CBehavior& behavior) -> TText {
			  return static_cast<Self&>(behavior).m_bDucked ? "enemyattack ducked easyreload" : "enemyattack standed easyreload";
		  }},
	     {behavior_holdposition,
	      [](CBehavior& behavior) -> TText {
			  const auto& self = static_cast<Self&>(behavior);
			  return MakeText("%s %f %f %s", self.GetMarkerName(), f64(self.m_fHoldRadius), f64(self.m_fRushTimeout),
		                      self.m_dwMode & MAY_SEARCH ? "att" : "def");
		  }},
	     {behavior_attacktoposition,
	      [](CBehavior& behavior) -> TText { return MakeText("rerun movetomarker %s", static_cast<Self&>(behavior).GetMarkerName()); }},
	     {behavior_findenemy, "300"},
	     {behavior_smoking, [](CBehavior& behavior) -> TText {
			  const auto& self = static_cast<Self&>(behavior);
			  return MakeText("%d %s %f %s", self.m_Marker.GetIndex(), self.m_dwMode ? "move" : "stay", f64(self.m_fLeash),
		                      self.m_bNoAlarm ? "noalarm" : "alarm");
		  }}});
}

bool CTAIBWaitOnPosition::Fights(bool isAllowed) {
	m_pActor->m_pAttackBrain->m_dwFlags &= isAllowed ? ~ABF_HOLD_FIRE : ~0u;
	return isAllowed;
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBDistanceStayAttack(u32 permission) {
	const bool usesCover = !(m_pActor->m_dwActorSettingsEx & AIAPX_NOSAFERUSE);
	return Fights(!usesCover && m_eState == HOLD_POSITION && (m_dwMode & MAY_MOVE));
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBSimpleAttack(u32 permission) {
	return Fights(m_eState == HOLD_POSITION && !(m_dwMode & MAY_MOVE));
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBHoldPosition(u32 permission) {
	const bool usesCover = !(m_pActor->m_dwActorSettingsEx & AIAPX_NOSAFERUSE);
	return Fights(usesCover && !m_Marker.IsEmpty() && m_eState == HOLD_POSITION && (m_dwMode & MAY_MOVE));
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBAttackToPosition(u32 permission) {
	const bool isTime = m_eState == FORCE_BACK || (m_eState == BACK_TO_POSITION && g_fAITime - m_fContactTime > m_fReturnDelay);
	return Fights(m_Marker.Get() && isTime);
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBFindEnemy(u32 permission) {
	return Fights(m_eState == FIND_ENEMY);
}

bool CTAIBWaitOnPosition::SubCondition_CTAIBSmoking(u32 permission) {
	m_pActor->m_pAttackBrain->m_dwFlags |= m_eState == SMOKING ? u32(ABF_HOLD_FIRE) : 0u;
	return m_eState == SMOKING;
}

void CTAIBWaitOnPosition::RestoreAfterSubBehavior() {
	CTAIBaseBehavior::RestoreAfterSubBehavior();
	const bool hasFailed = m_pSubBehavior->m_dwResult & (ebrPathNotFound | ebrTimeLeave | ebrResultError);
	if (m_eState == FORCE_BACK && hasFailed && m_pActor->AIR_LastEnemyNoDoubt()) {
		ChangeState(HOLD_POSITION); // without a way to his post he fights where he is
	} else if (m_eState != FIND_ENEMY) {
		ChangeState(ON_POSITION);
	} else if (hasFailed) {
		ChangeState(BACK_TO_POSITION);
	}
}

// --- Debugging and saving

TText CTAIBWaitOnPosition::GetDebugInfo() {
	static constexpr const char* STATES[] = {"ewsOnPosition", "ewsHoldPosition", "ewsBackToPosition", "ewsForceBack", "ewsFindEnemy"};
	const auto word = [](bool flag) { return flag ? "true" : "false"; };
	return MakeText("%s\n%s; ducked %s\ntt:%.2f; tf:%.2f; starttime:%.2f; alarmtime:%.2f\ndist %.0f; find %s; move %s\nmark: '%s'",
	                CTAIBaseBehavior::GetDebugInfo().text,
	                m_eState >= 0 && m_eState < i32(std::size(STATES)) ? STATES[m_eState] : "undefined", word(m_bDucked),
	                f64(m_fReturnDelay), f64(m_fSearchTime), f64(g_fAITime - m_fContactTime), f64(g_fAITime - m_fAlarmTime), f64(m_fLeash),
	                word(m_dwMode & MAY_SEARCH), word(m_dwMode & MAY_MOVE), m_Marker.Get() ? GetMarkerName() : "no mark");
}

void CTAIBWaitOnPosition::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.ArchiveUnsigned(m_eState);
	media.Archive(m_bDucked);
	media.Archive(m_fContactTime);
	media.Archive(m_fReturnDelay);
	media.Archive(m_fAlarmTime);
	media.Archive(m_fLeash);
	media.Archive(m_dwMode);
	ArchiveUnsignedIndex(m_Marker, media);
	media.Archive(m_fSearchTime);
	media.Archive(m_fRushTimeout);
	media.Archive(m_fHoldRadius);
	media.Archive(m_bNoAlarm);
	media.Require(m_eState >= ON_POSITION && m_eState <= SMOKING, "state of a sentry");
}
