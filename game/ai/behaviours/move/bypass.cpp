#include "game/ai/behaviours/move/bypass.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/text/text_tools.h"
#include "game/effects/monster_sounds.h"

// How far the goal must reach towards the bypass point, and how far that may move: a share of the distance.
static constexpr f32 GOOD_ENOUGH = 0.3f;

void CTAIBBypass::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* SIDES[SIDE_COUNT] = {"head", "back", "left", "right"};
	ReadNumber(words, 1, m_fDistance, 1000);
	ReadWord(words.GetString(2), SIDES, m_eSide);
	ReadNumber(words, 3, m_fConeAngle, 1, 180);
}

bool CTAIBBypass::Begin() {
	m_fConeAngle *= f32(RADIANS_PER_DEGREE);
	UpdateJumpAllowed();
	if (!ChangeGoal() || !m_pActor->GetFrameNode()) {
		return End(ebrResultError);
	}
	if (!PlanFromHere()) {
		return false;
	}
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	if (m_pActor->m_nMoveType != EMT_MOVE_WOUNDED) {
		m_pActor->PlayAICry(MST_URA, -1);
	}
	return true;
}

bool CTAIBBypass::Evaluate() {
	if (!m_pCurrent || !m_pPath) {
		return End(m_pCurrent ? ebrResultError : ebrGoalReached);
	}
	InvalidateNodeDistance();
	PassNode();
	if (PathNotActual(m_vBypassPoint)) {
		if (!ChangeGoal()) {
			return End(ebrResultError);
		}
		if (!PlanFromHere()) {
			return false;
		}
	}
	UpdateMovement();
	return WalkAndShoot();
}

// --- Where to

bool CTAIBBypass::GetBypassPoint(QVec3* point) const {
	const QEuler& facing = m_pActor->m_EnemyMemory.vFacing;
	const f32 way = m_eSide == HEAD || m_eSide == LEFT ? m_fDistance : -m_fDistance;
	*point = m_pActor->AIR_LastEnemyPos() + (m_eSide <= BACK ? AngleForward(facing) : AngleSideVector(facing)) * way;
	return m_eSide < SIDE_COUNT;
}

bool CTAIBBypass::ChangeGoal() {
	if (!m_pActor->AIR_LastEnemyActual() || !GetBypassPoint(&m_vBypassPoint)) {
		return false;
	}
	if (!m_pMoveGoal) {
		m_pMoveGoal = FindGoal();
	}
	return m_pMoveGoal != nullptr;
}

// The node round the enemy that reaches farthest towards the bypass point.
TNavNode* CTAIBBypass::FindGoal() {
	static constexpr f32 BEYOND = 2000;
	const QVec3& enemy = m_pActor->AIR_LastEnemyPos();
	const QVec3 direction = Normalized(m_vBypassPoint - enemy);
	const f32 radius = m_fDistance + BEYOND;
	f32 farthest = GOOD_ENOUGH * m_fDistance;
	TNavNode* goal = nullptr;
	const COpenListUse use;
	g_pGroundNodes->FloodRadius(m_pActor->AIR_LastEnemyNode(), radius, 0);
	while (TNavNode* node = g_pGroundNodes->FloodRadiusNext(radius, 0)) {
		const QVec3 way = node->pos - enemy;
		const f32 reach = Dot(way, direction);
		if (reach > farthest && std::acos(CosineBetween(way, direction)) <= m_fConeAngle) {
			goal = node;
			farthest = reach;
		}
	}
	return goal;
}

// The enemy has turned or gone away, and his sides with him.
bool CTAIBBypass::PathNotActual(const QVec3& target) {
	static constexpr f32 LEAST = 1000;
	QVec3 point;
	if (GetBypassPoint(&point) && Distance(point, m_vBypassPoint) > std::max(GOOD_ENOUGH * m_fDistance, LEAST)) {
		m_pMoveGoal = nullptr;
		return true;
	}
	return CTAIBaseBehavior::PathNotActual(target);
}

bool CTAIBBypass::FindNewPath(bool skipPassedNode) {
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	TNodeSearch<TDangerDistMovement> search;
	search.ForbidClimbs();
	search.m_vDanger = GetDangerPoint();
	search.m_fNearRadius = m_fDistance / 2;
	search.SetDangerCurve(20, 1);
	return SearchPath(search, skipPassedNode, m_vBypassPoint);
}

// --- Debugging and saving

void CTAIBBypass::DebugDraw(bool drawPath) {
	static constexpr u32 GREEN = 0xFF00FF00, YELLOW = 0xFFFFFF00, CYAN = 0xFF00FFFF;
	CTAIBaseBehavior::DebugDraw(drawPath);
	QVec3 point;
	if (!drawPath || !gm->pRender || !GetBypassPoint(&point)) {
		return;
	}
	const auto mark = [](const QVec3& at, u32 colour) {
		const BBox box = {at + QVec3{-200, -100, -200}, at + QVec3{200, 700, 200}};
		gm->pRender->DrawBox(&box, colour, nullptr, false);
	};
	mark(m_vBypassPoint, GREEN);
	mark(point, YELLOW);
	gm->pRender->DrawLine(&m_pActor->AIR_LastEnemyPos(), &point, CYAN);
}

TText CTAIBBypass::GetDebugInfo() {
	static constexpr const char* SIDES[SIDE_COUNT] = {"Head", "Back", "Left", "Right"};
	return MakeText("%s\n%s: %.2f", CTAIBaseBehavior::GetDebugInfo().text, m_eSide < SIDE_COUNT ? SIDES[m_eSide] : "unknow",
	                m_fConeAngle * DEGREES_PER_RADIAN);
}

void CTAIBBypass::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eSide);
	media.Archive(m_fDistance);
	media.Archive(m_fConeAngle);
	media.Archive(m_vBypassPoint);
}
