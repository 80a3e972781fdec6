#include "game/ai/behaviours/guns/shooting_from_cover.h"

#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"

static constexpr const char* POSES[][2] = {
	{"stay_war_free", "stay_dck_war_free"},
	{"script_cover_by_hand1", "script_cover_by_hand1"},
};

CTAIBShotingFromCover::CTAIBShotingFromCover() : m_CoverAngles(m_pActor->angles), m_vCoverPoint(m_pActor->origin) {}

void CTAIBShotingFromCover::SetParametrs(const CVarsContainer& words) {
	if (const CEntity* marker = words.count > 1 ? FindNamedMarker(words, 1) : nullptr) {
		m_CoverAngles = marker->angles;
		m_vCoverPoint = marker->origin;
	}
	if (EqualNoCase(words.GetString(2), "ducked") || EqualNoCase(words.GetString(2), "standed")) {
		m_bDucked = EqualNoCase(words.GetString(2), "ducked");
		m_nPose = m_bDucked;
	}
}

// --- What the cover keeps off

bool CTAIBShotingFromCover::IsUncovered(const QVec3& point) const {
	static constexpr f32 NEAR = 1500;
	const QVec3 way = point - m_vCoverPoint;
	const f32 ahead = Dot(Horizontal(way), AngleForward(m_CoverAngles));
	if (VectorLength(way) < NEAR || ahead <= 0) {
		return VectorLength(way) < NEAR || ahead < 0;
	}
	return std::fabs(WrapDegreesSigned(VectorYaw(way) - m_CoverAngles.heading)) > m_fSectorHalf;
}

bool CTAIBShotingFromCover::SeesUncoveredEnemy() const {
	return SeesEnemy() && IsUncovered(m_pActor->AIR_LastEnemyPos());
}

// In a crowd everybody has his place: going nearer, he would drive the next one out.
bool CTAIBShotingFromCover::IsFarFromCover() const {
	const f32 way = LevelDistance(m_pActor->origin, m_vCoverPoint);
	if (way <= m_fLeash) {
		return false;
	}
	i32 nearer = 0;
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& other = *g_pAIManager->m_Monsters[slot];
		const bool isThere = !(other.dwFlags & EF_HIDDEN) && !other.IsDying() && Distance(other.origin, m_vCoverPoint) < way;
		nearer += &other != m_pActor && isThere;
	}
	return way > m_fLeash * std::sqrt(f32(nearer)); // the area grows with their number
}

// --- States

void CTAIBShotingFromCover::ChangeState(State state) {
	if (m_nState == COVER_DOWN || m_nState == STAY_WAR_FREE) {
		m_pActor->AIC_ForceAnimation("");
	}
	switch (state) {
	case COVER_DOWN:
		PlayPose(HIDES);
		m_fDuckStart = g_fAITime;
		break;
	case STAY_WAR_FREE:
		PlayPose(WATCHES);
		FaceAhead();
		break;
	case STAY_FROM_COVER: m_fStayStart = g_fAITime; break;
	default: break;
	}
	m_nState = state;
}

void CTAIBShotingFromCover::LeaveTo(State state) {
	if (EndSubBehavior(STOP_NOW, false)) {
		ChangeState(state);
	}
}

void CTAIBShotingFromCover::PlayPose(PoseRow row) {
	m_nPoseRow = row;
	m_pActor->AIC_ForceAnimation(POSES[row][m_nPose]);
}

void CTAIBShotingFromCover::FaceAhead() {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(m_CoverAngles.heading), 0);
	m_pActor->AIC_SetAimPitch(WrapDegrees(m_CoverAngles.elevation));
}

bool CTAIBShotingFromCover::Begin() {
	ChangeState(STAY_FROM_COVER);
	return true;
}

void CTAIBShotingFromCover::Stop() {
	m_pActor->AIC_ForceAnimation("");
	CTAIBaseBehavior::Stop();
}

// --- A frame. It never ends by itself

bool CTAIBShotingFromCover::Evaluate() {
	QVec3 point;
	i32 type;
	const bool seesAlarm = IsAlarmPointVisible(&point, &type);
	if (seesAlarm) {
		m_vAlarmPoint = point;
		m_fAlarmSeen = g_fAITime;
	}
	const i32 alarm = m_pActor->AIR_HasAlarm() ? m_pActor->m_nAlarmType : i32(eatNone);
	switch (m_nState) {
	case COVER_DOWN: HideDown(alarm, seesAlarm); break;
	case STAY_FROM_COVER: Fight(alarm); break;
	case STAY_WAR_FREE: KeepWatch(seesAlarm); break;
	case BACK_TO_COVER:
		if (SeesUncoveredEnemy()) {
			LeaveTo(OUT_COVER_ATTACK);
		}
		break;
	case CHECK_ALARM: LookAtAlarm(); break;
	default: break;
	}
	UpdateSubBehavior();
	return true;
}

// He can't shoot while he reloads, so he may come out.
void CTAIBShotingFromCover::HideDown(i32 alarm, bool seesAlarm) {
	static constexpr f32 LONGEST = 4;
	m_pActor->AIC_Duck();
	if (seesAlarm && alarm >= eatDamage && alarm <= eatShots && IsUncovered(m_vAlarmPoint)) {
		ChangeState(CHECK_ALARM);
	}
	if (g_fAITime - m_fDuckStart > LONGEST || alarm == eatReload) {
		ChangeState(STAY_FROM_COVER);
	}
}

void CTAIBShotingFromCover::Fight(i32 alarm) {
	static constexpr f32 LONGEST = 7, WITHOUT_ENEMY = 4;
	const bool seesEnemy = m_pActor->AIR_LastEnemyTrue();
	const f32 since = g_fAITime - m_fStayStart;
	if (SeesUncoveredEnemy()) {
		LeaveTo(OUT_COVER_ATTACK);
	} else if ((seesEnemy && since > LONGEST) || alarm == eatBoom) {
		LeaveTo(COVER_DOWN);
	} else if (!seesEnemy && since > WITHOUT_ENEMY) {
		LeaveTo(STAY_WAR_FREE);
	}
	if (IsFarFromCover()) {
		LeaveTo(BACK_TO_COVER);
	}
}

void CTAIBShotingFromCover::KeepWatch(bool seesAlarm) {
	m_pActor->AIC_SetDucked(m_bDucked);
	const bool isMet = m_pActor->AIR_IsPlaceTaken(m_pActor->origin); // and makes room, which he can't in his pose
	if (isMet || m_pActor->AIR_LastEnemyTrue()) {
		ChangeState(STAY_FROM_COVER);
	} else if (seesAlarm) {
		ChangeState(CHECK_ALARM);
	}
	if (IsFarFromCover()) {
		ChangeState(BACK_TO_COVER);
	}
}

void CTAIBShotingFromCover::LookAtAlarm() {
	static constexpr f32 LONGEST = 5, EYES = 1000;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (m_pActor->AIR_LastEnemyTrue()) {
		brain.m_dwFlags &= ~ABF_HOLD_FIRE;
		ChangeState(STAY_FROM_COVER);
		return;
	}
	m_pActor->AIC_SetDucked(m_bDucked);
	brain.SetTargetPoint(m_vAlarmPoint + QVec3{0, EYES, 0}, EntityUid::None);
	brain.m_dwFlags |= ABF_HOLD_FIRE;
	UpdateAttack(1);
	if (g_fAITime - m_fAlarmSeen > LONGEST) {
		brain.m_dwFlags &= ~ABF_HOLD_FIRE;
		ChangeState(STAY_WAR_FREE);
	}
}

// --- Sub-behaviours

bool CTAIBShotingFromCover::CheckSubBehaviors() {
	using Self = CTAIBShotingFromCover;
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_distancestayattack, "5 5 3000 5"},
	                            {behavior_movetopointexact,
	                             [](CBehavior& behavior) -> TText { return RunToLine(static_cast<Self&>(behavior).m_vCoverPoint); }},
	                            {behavior_simpleattack, [](CBehavior& behavior) -> TText {
									 return static_cast<Self&>(behavior).m_bDucked ? "enemyattack ducked" : "enemyattack standed";
								 }}});
}

void CTAIBShotingFromCover::RestoreAfterSubBehavior() {
	if (m_nState == OUT_COVER_ATTACK && !SeesUncoveredEnemy()) {
		ChangeState(BACK_TO_COVER);
	} else if (m_nState == BACK_TO_COVER) {
		// The cover itself may keep him from the last step.
		const bool isBack = m_pSubBehavior->m_dwResult == ebrGoalReached || !IsFarFromCover();
		if (isBack && !m_pActor->AIR_LastEnemyTrue()) {
			FaceAhead();
		}
		ChangeState(isBack ? STAY_FROM_COVER : OUT_COVER_ATTACK);
	}
}

void CTAIBShotingFromCover::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_CoverAngles);
	media.Archive(m_vCoverPoint);
	media.Archive(m_fSectorHalf);
	media.Archive(m_fLeash);
	media.Archive(m_nState);
	media.Archive(m_fDuckStart);
	media.Archive(m_fAlarmSeen);
	media.Archive(m_fStayStart);
	media.Archive(m_bDucked);
	media.Archive(m_vAlarmPoint);
	media.Archive(m_nPose);
	media.Archive(m_nPoseRow);
	media.Require(m_nState <= CHECK_ALARM && m_nPose <= 1, "state of a soldier behind cover");
}
