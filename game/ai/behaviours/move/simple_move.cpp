#include "game/ai/behaviours/move/simple_move.h"

#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"

static constexpr f32 AHEAD = 1000, TURNED = 5; // units; degrees that are left

static QVec3 GetPointAhead(const CActor& actor) {
	return actor.origin + AngleForward(actor.angles) * AHEAD;
}

static bool HaveLegsTurned(const CActor& actor) {
	return std::fabs(WrapDegreesSigned(actor.m_LegsYaw.target - actor.m_LegsYaw.current)) < TURNED;
}

static void LookAhead(CActor& actor) {
	actor.AIC_SetAimPitch(0);
	actor.AIC_BodyYawToLegs();
	actor.m_pAttackBrain->m_nAimModeRequest = 2;
	actor.m_pAttackBrain->Update();
}

// --- Wandering

bool CTAIBSimpleMove::Begin() {
	UpdateJumpAllowed();
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	m_fNextTurn = g_fAITime + 6 + 4 * RandomShare();
	return true;
}

void CTAIBSimpleMove::Turn(f32 degrees) {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(m_pActor->angles.heading + degrees), 0);
	m_bTurning = true;
	m_fNextTurn = g_fAITime + 3 + 2 * RandomShare();
}

bool CTAIBSimpleMove::Evaluate() {
	m_dwState &= ~AIBS_LOOKPOINT;
	m_pActor->AIC_MoveType(EMT_MOVE_WALK);
	if (!m_bTurning) {
		const QVec3 &here = m_pActor->origin, ahead = GetPointAhead(*m_pActor);
		SteerToPoint(ahead);
		if (VectorLength(m_vObstacleForce) > VectorLength(m_vTargetForce) || LeadsOverEdge(here, ahead - here)) {
			Turn(170 + 20 * RandomShare());
		} else if (m_fNextTurn < g_fAITime) {
			const f32 turn = 45 + 45 * RandomShare();
			Turn(RandomShare() < 0.5f ? turn : -turn);
		}
	}
	if (HaveLegsTurned(*m_pActor)) {
		m_bTurning = false;
		ApplyMoveDirectionBits();
	}
	LookAhead(*m_pActor);
	return true;
}

void CTAIBSimpleMove::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fNextTurn);
	media.Archive(m_bTurning);
}

// --- Where the console wants him

bool CTAIBDebug::Begin() {
	m_pActor->AIC_Humor(0);
	m_pActor->AIC_StopMove();
	return true;
}

static QVec3 GetChosenPoint(const CActor& actor) {
	if (g_nNavigatorNode >= 0 && g_nNavigatorNode < g_pGroundNodes->nodeCount) {
		return g_pGroundNodes->nodes[g_nNavigatorNode].pos;
	}
	const CEntity* chosen = g_pEM->GetEntityAt(g_pEM->m_nSelectedEntity);
	if (!chosen) {
		chosen = g_pEM->FindEntityByName("$client0");
	}
	return chosen ? chosen->origin : GetPointAhead(actor);
}

bool CTAIBDebug::Evaluate() {
	m_dwState &= ~AIBS_LOOKPOINT;
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	SteerToPoint(GetChosenPoint(*m_pActor));
	if (HaveLegsTurned(*m_pActor)) {
		ApplyMoveDirectionBits();
	}
	LookAhead(*m_pActor);
	return true;
}

void CTAIBDebug::DebugDraw(bool drawPath) {
	static constexpr u32 RED = 0xFFFF0000;
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (gm->pRender) {
		gm->pRender->DrawLine(&m_pActor->origin, &g_vDebugGlance, RED);
	}
}
