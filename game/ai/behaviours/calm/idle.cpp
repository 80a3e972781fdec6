#include "game/ai/behaviours/calm/idle.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

static constexpr f32 FOREVER = std::numeric_limits<f32>::max();

void CTAIBIdle::SetParametrs(const CVarsContainer& words) {
	static constexpr f32 FASTEST = 0.05f, SHORTEST = 1000;
	ReadNumber(words, 1, m_fSlowness, FASTEST);
	ReadNumber(words, 2, m_nTurnWeight, 0, 100);
	ReadNumber(words, 3, m_nTravelWeight, 0, 100);
	ReadNumber(words, 4, m_nFindWeight, 0, 100);
	ReadNumber(words, 5, m_fTravelDistance, SHORTEST);
}

bool CTAIBIdle::Begin() {
	static constexpr f32 GLANCE_INTERVAL = 10;
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	m_pActor->AIC_StandUp();
	LookStraight();
	m_dwState = (m_dwState | AIBS_FACELOOKPOINT) & ~(AIBS_JUMPALLOWED | AIBS_GLANCECROUCHOK | AIBS_CHECKTARGETMOVE);
	m_flGlanceInterval = GLANCE_INTERVAL;
	m_vHome = m_pActor->origin;
	ChooseAction();
	return true;
}

void CTAIBIdle::Stop() {
	CTAIBaseBehavior::Stop();
	m_pActor->AIC_Humor(0);
}

bool CTAIBIdle::Evaluate() {
	static constexpr u32 FACING_ALARM = 0; // a step of looking around
	m_pActor->LetPlayersThrough();
	if (UpdateSubBehavior()) {
		return true;
	}
	QVec3 alarm;
	i32 kind;
	LookAround(&alarm, &kind);
	m_pActor->AIC_MoveType(m_nLookAroundState == FACING_ALARM ? EMT_MOVE_WARY : EMT_MOVE_WALK);
	if (m_pActor->HasEnemy() && m_pActor->AIR_LastEnemyTrue()) {
		SetResult(ebrEnemyDetected);
	}
	switch (m_nMode) {
	case CHOOSE: ChooseAction(); break;
	case FIND:
	case FIND_START: Find(); break;
	case TRAVEL: Travel(); break;
	default: Turn(); break;
	}
	UpdateAttack(2);
	return true;
}

// --- What to do next

CTAIBIdle::Mode CTAIBIdle::DrawAction() const {
	const i32 sum = m_nTurnWeight + m_nTravelWeight + m_nFindWeight;
	if (sum <= 0) {
		return CHOOSE;
	}
	const i32 drawn = Random() % sum;
	return drawn < m_nTurnWeight ? TURN_START : drawn < m_nTurnWeight + m_nTravelWeight ? TRAVEL : FIND_START;
}

// When there is nowhere to stroll, he chooses again in the next frame.
void CTAIBIdle::ChooseAction(Mode forced) {
	m_pActor->AIC_StopMove();
	m_nMode = forced != CHOOSE ? forced : DrawAction();
	switch (m_nMode) {
	case CHOOSE: return;
	case FIND_START: m_fTimeout = 3 + 4 * RandomShare(); break;
	case TURN_START: m_fTimeout = 2 + 3 * RandomShare(); break;
	case TRAVEL:
		m_pCurrent = m_pActor->GetFrameNode();
		if (!FindNewPath(true)) {
			m_nMode = CHOOSE;
			return;
		}
		m_fTimeout = 4 + 3 * RandomShare();
		break;
	default: break;
	}
	m_fTurnWait = FOREVER;
	m_fTimeout *= forced != CHOOSE ? 2 : m_fSlowness;
	m_fNextAction = g_fAITime + m_fTimeout;
}

// --- Glancing round

void CTAIBIdle::Find() {
	if (m_nMode == FIND_START) {
		ResetMoveState();
		m_nMode = FIND;
	} else if (m_eGlanceState == 0) {
		m_nMode = CHOOSE;
	} else {
		GlanceAround();
		if (m_pActor->AIR_HasAlarm()) {
			m_eGlanceState = 0;
			ChooseAction(TURN_START);
		}
	}
}

// --- Turning about

void CTAIBIdle::Turn() {
	QVec3 alarm;
	i32 kind;
	m_pActor->AIC_StopMove();
	if (m_pActor->AIR_AlarmInFrame(alarm, kind)) {
		TurnToAlarm(alarm);
	} else {
		TurnAbout();
	}
}

// First the legs, then the body to and fro above them.
void CTAIBIdle::TurnAbout() {
	const f32 legs = m_pActor->m_LegsYaw.current;
	if (m_nMode == TURN_START) {
		f32 yaw = legs;
		if (Random() % 101 >= 81) {
			const f32 turn = 60 + 120 * RandomShare();
			yaw = WrapDegrees(legs + (TossCoin() ? -turn : turn));
		}
		m_fTurnWait = g_fAITime + 0.5f + 0.5f * RandomShare();
		TurnToYaw(yaw);
		m_nMode = TURN_TOP;
		BeginPastime();
	} else if (g_fAITime <= m_fTurnWait) {
		return;
	} else if (m_nMode == TURN_TOP) {
		if (m_pActor->m_dwActorControl & AICS_HUMOR) {
			return;
		}
		const f32 turn = m_pActor->GetTopLimit(false) * (0.5f + 0.5f * RandomShare());
		m_pActor->AIC_SetBodyYaw(WrapDegrees(legs + (TossCoin() ? -turn : turn)));
		m_fTurnWait = g_fAITime + 0.5f + 1.5f * RandomShare();
		m_nMode = TURN_WAIT;
	} else {
		m_pActor->AIC_SetBodyYaw(legs);
		if (g_fAITime > m_fNextAction && TossCoin()) {
			m_nMode = CHOOSE;
			return;
		}
		m_fTurnWait = g_fAITime + 0.5f + 0.5f * RandomShare();
		m_nMode = TURN_TOP;
	}
}

// The legs follow the body after a moment.
void CTAIBIdle::TurnToAlarm(const QVec3& alarm) {
	static constexpr f32 ELSEWHERE = 5;
	const f32 yaw = m_pActor->AIR_YawToPoint(alarm);
	if (std::fabs(WrapDegreesSigned(yaw - m_pActor->m_BodyYaw.target)) > ELSEWHERE) {
		m_fTurnWait = FOREVER;
	}
	if (g_fAITime > m_fTurnWait || m_pActor->IsYawOutsideTopLimit(yaw, false, false)) {
		TurnTo(alarm);
	} else {
		if (m_fTurnWait == FOREVER) {
			m_fTurnWait = g_fAITime + 0.5f + RandomShare();
		}
		m_pActor->AIC_Humor(0);
		m_pActor->AIC_SetBodyYaw(yaw);
	}
	if (g_fAITime > m_fNextAction) {
		m_nMode = CHOOSE;
	} else {
		BeginPastime();
	}
}

void CTAIBIdle::BeginPastime() {
	static constexpr f32 TURNED = 5;
	static constexpr i32 ANY = -1;
	const TTurnAngle &legs = m_pActor->m_LegsYaw, &body = m_pActor->m_BodyYaw;
	if (std::fabs(WrapDegreesSigned(legs.target - legs.current)) < TURNED && body.target != body.current) {
		m_pActor->AIC_Humor(ANY);
	}
}

// --- Strolling

void CTAIBIdle::Travel() {
	if (!TravelOn()) {
		m_nMode = CHOOSE;
	}
}

// A way that ends early is followed by another one.
bool CTAIBIdle::TravelOn() {
	if (!m_pPath) {
		return false;
	}
	InvalidateNodeDistance();
	PassNode();
	if (!m_pCurrent && g_fAITime > m_fNextAction) {
		return false;
	}
	if (PathNotActual({})) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (m_pCurrent && !FindNewPath(true)) {
			return false;
		}
	}
	UpdateMovement();
	return (!m_pCurrent || MoveAlongPath(true)) && CheckStuckTimeout();
}

// A search that finds nothing costs most, so it isn't tried in every frame.
bool CTAIBIdle::FindNewPath(bool skipPassedNode) {
	static constexpr f32 AFTER_FAILURE = 0.5f, NEAR_HOME = 5000;
	ReleasePath();
	if (!m_pCurrent || g_fAITime < m_fNextSearch) {
		return false;
	}
	TNodeSearch<TFindEnemyMovement> search;
	search.m_pActor = m_pActor;
	search.m_pStartNode = m_pCurrent;
	search.m_fWantedTravel = m_fTravelDistance;
	search.m_vEnemy = m_vHome;
	search.m_fMinEstimate = NEAR_HOME;
	search.m_nForbiddenNodes = NNF_DOOR | NNF_NOSTOP;
	search.m_wForbiddenLinks |= NLF_NOIDLE;
	search.SetActorBounds(*m_pActor);
	search.PrepareLocksIf(true);
	TakePath(search.Search(m_pActor->GetMaster()), skipPassedNode, {}, OneNode::DROP);
	m_fNextSearch = m_pPath ? m_fNextSearch : g_fAITime + AFTER_FAILURE;
	return m_pPath != nullptr;
}

// --- Debugging and saving

TText CTAIBIdle::GetDebugInfo() {
	static constexpr const char* MODES[] = {"none", "find", "findstart", "turnstart", "turntop", "turnwait", "travel"};
	return MakeText("%s\nmode: %s\nnextaction: %f\ntimeout: %f", CTAIBaseBehavior::GetDebugInfo().text, MODES[m_nMode],
	                f64(m_fNextAction - g_fAITime), f64(m_fTimeout));
}

void CTAIBIdle::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	for (i32* weight : {&m_nTurnWeight, &m_nTravelWeight, &m_nFindWeight}) {
		media.ArchiveUnsigned(*weight);
		*weight = std::clamp(*weight, 0, 100);
	}
	media.Archive(m_nMode);
	for (f32* value : {&m_fNextAction, &m_fTurnWait, &m_fTimeout, &m_fSlowness, &m_fTravelDistance}) {
		media.Archive(*value);
	}
	media.Archive(m_vHome);
	if (m_nMode > TRAVEL) {
		m_nMode = CHOOSE;
	}
}
