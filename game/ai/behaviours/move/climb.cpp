#include "game/ai/behaviours/move/climb.h"

#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"

struct CTAIBClimb::ClimbAnimations {
	u32 link;
	const char* climb;
	const char* stop;
};

static constexpr f32 CLAIM = 0.1f; // seconds; renewed in each frame
static constexpr f32 LOCK_TIME = 10;
static constexpr f32 ELSEWHERE = 3000;
static constexpr f32 CLIMBER = -1; // the standing time by which others know one

const CTAIBClimb::ClimbAnimations& CTAIBClimb::GetAnimations() const {
	static constexpr ClimbAnimations KINDS[] = {
		{NLF_CLIMBLOW, "climb_low", "climb_stop_low"},
		{NLF_CLIMBHI, "climb_hi", "climb_stop"},
		{NLF_CLIMBHIWIDE, "climb_hiwide", "climb_stop"},
	};
	for (const ClimbAnimations& kind : KINDS) {
		if (m_pClimbLink->flags & kind.link) {
			return kind;
		}
	}
	return KINDS[0];
}

static TNavNode* GetNode(i32 id) {
	return id >= 0 && id < g_pGroundNodes->nodeCount ? &g_pGroundNodes->nodes[id] : nullptr;
}

void CTAIBClimb::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_nToNode);
	if (words.count > 2) {
		m_pFromNode = GetNode(words.GetInt(2));
	}
}

// Without parameters it tries the first link from here.
bool CTAIBClimb::FindLink() {
	if (m_nToNode == -1) {
		gm->Printf("Warning: CTAIBClimb test mode");
		m_pFromNode = m_pActor->GetFrameNode();
		m_nToNode = m_pFromNode && m_pFromNode->linkCount > 0 ? m_pFromNode->links[0].target : -1;
	}
	m_pClimbLink = m_pFromNode && GetNode(m_nToNode) ? m_pFromNode->FindLink(m_nToNode) : nullptr;
	return m_pClimbLink && m_pActor->HasAnimation(GetAnimations().climb) && m_pActor->HasAnimation(GetAnimations().stop);
}

bool CTAIBClimb::Begin() {
	m_pActor->m_dwState |= ESB_FILTER;
	const TNavNode* here = m_pActor->GetFrameNode();
	if (here && here->id == m_nToNode) {
		return false;
	}
	if (!FindLink()) {
		return End(ebrResultError);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwFlags |= ABF_HOLD_FIRE | ABF_NO_RELOAD;
	brain.m_dwEnabledTypes &= ~(1u << EAT_GRENADE);
	m_vClimbPoint = GetNode(m_nToNode)->pos;
	m_pActor->AIC_SetAimPitch(0);
	UpdateAttack(2);
	m_pActor->SetClimbTimeout(CLAIM);
	if (IsFromNodeHeldByClimber()) {
		m_eClimbState = eWaitOccupied;
	} else {
		m_eClimbState = eExact;
		ClaimFromNode();
	}
	m_IgnorePhysic.Keep(m_pActor->m_dwMonsterFlags & MNF_IGNORES_PHYSIC);
	m_pActor->m_dwMonsterFlags |= MNF_IGNORES_PHYSIC;
	m_pActor->StartDelay2();
	return true;
}

bool CTAIBClimb::Evaluate() {
	static constexpr f32 ON_WALL = 400; // above the far node, although that is the nearest: he has yet to come down
	m_pActor->AIC_SetAimPitch(0);
	const TNavNode* here = m_pActor->GetFrameNode();
	if (here && here->id == m_nToNode && m_pActor->origin.y < here->pos.y + ON_WALL) {
		return false;
	}
	if (!m_pClimbLink || !m_pFromNode || !(m_pClimbLink->flags & NLF_CLIMB)) {
		return End(ebrResultError);
	}
	if (m_eClimbState > eExact && LevelDistance(m_pActor->origin, m_pFromNode->pos) > ELSEWHERE) {
		m_eClimbState = eExact; // a script has put him there, where he stays
		return End(ebrResultError);
	}
	m_pActor->StartDelay2();
	if (m_eClimbState != eWaitOccupied && !IsFromNodeHeldByClimber()) {
		ClaimFromNode();
	}
	m_pActor->SetClimbTimeout(CLAIM);
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE | ABF_NO_RELOAD;
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	switch (m_eClimbState) {
	case eWaitOccupied: WaitForClimber(); return true;
	case eExact:
		GoToFromNode();
		if (IsHeldUp()) {
			return End(ebrResultError);
		}
		break;
	case eAiming: TurnToFarNode(); break;
	case eWaiting:
		if (!m_pActor->AIR_ProcessAttacking() && !m_pActor->AIR_ProcessReloading()) {
			m_eClimbState = eClimbing;
		}
		break;
	case eClimbing: m_pActor->AIC_ForceAnimation(GetAnimations().climb); break;
	case eBeginStand:
		StopPointApproach();
		PlaceAtFootsteps();
		m_pActor->AIC_ForceAnimation(GetAnimations().stop);
		m_eClimbState = eStanding;
		break;
	case eStanding: m_pActor->AIC_ForceAnimation(GetAnimations().stop); break;
	default:
		if (IsHeldUp()) {
			// He came down before the wall, because it is too far from the near node. Another way may lead there.
			g_pGroundNodes->states[m_nToNode].SetUnPassable(LOCK_TIME, NO_ENTITY);
			return End(ebrResultError);
		}
		if (!WalkToFarNode()) {
			return End(ebrReady);
		}
	}
	UpdateAttack(2);
	return true;
}

// --- One at a time

bool CTAIBClimb::IsFromNodeHeldByClimber() {
	CEntity* owner = GetOccupant(*m_pFromNode);
	return owner && owner->GetStillTime() < 0;
}

void CTAIBClimb::ClaimFromNode() {
	g_pGroundNodes->UnpassableNode(m_pFromNode, m_pActor, CLAIM);
	m_pActor->m_fStillTime = CLIMBER;
}

void CTAIBClimb::WaitForClimber() {
	m_pActor->AIC_StopMove();
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		FaceEnemy();
	} else {
		TurnToVisibleAlarm();
	}
	m_pActor->m_pAttackBrain->m_dwFlags &= ~(ABF_HOLD_FIRE | ABF_NO_RELOAD);
	UpdateAttack(0);
	if (!IsFromNodeHeldByClimber()) {
		ClaimFromNode();
		m_eClimbState = eExact;
	}
}

// --- To the link, and up

void CTAIBClimb::GoToFromNode() {
	const QVec3& place = m_pFromNode->pos;
	const CPhysicShadow* body = m_pActor->GetMover();
	if (body && body->m_nMoveMode == MSJM_EXACT) {
		TurnTo(place);
	}
	if (!ApplyMoveDirection(place, false)) {
		HoldAt(place);
		m_eClimbState = eAiming;
	}
}

void CTAIBClimb::TurnToFarNode() {
	static constexpr f32 TURNED = 1; // degree
	TurnTo(GetNode(m_nToNode)->pos);
	if (GetTurnLeft() < TURNED) {
		m_eClimbState = eWaiting;
	}
}

// On a broad wall the near node is still the nearest one: there he would begin to climb again. A node on top of the wall may
// have no links.
bool CTAIBClimb::WalkToFarNode() {
	const QVec3& place = GetNode(m_nToNode)->pos;
	m_pActor->AIC_ForceAnimation("");
	TurnTo(place);
	return ApplyMoveDirection(place, false);
}

void CTAIBClimb::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CBehavior::SignalStopActionEvent(kind, event);
	const char* what = GetSignalWord(event, 0).GetString();
	if (event.source & EVS_CHANNEL_TWO) {
		return;
	}
	if (m_eClimbState == eClimbing && strcmp(what, "teleport") == 0) {
		m_eClimbState = eBeginStand;
	} else if (m_eClimbState == eStanding && strcmp(what, "stop") == 0) {
		m_eClimbState = eEnd;
	}
}

// Uses the place of the feet in the animation. Without such a tag he is placed at the far node.
void CTAIBClimb::PlaceAtFootsteps() {
	QMatrix4 feet;
	if (m_pActor->GetTagMatrixByName("footsteps", feet, false)) {
		m_vClimbPoint = {feet.m[3][0], feet.m[3][1], feet.m[3][2]};
	}
	PlaceThroughRooms(*m_pActor, m_vClimbPoint);
	if (m_pActor->m_pShadow && m_pActor->AIR_CanDuck()) {
		m_pActor->m_pShadow->DuckWhereLow(); // in a window
	}
}

void CTAIBClimb::Stop() {
	CTAIBaseBehavior::Stop();
	if (m_eClimbState == eClimbing) {
		PlaceAtFootsteps();
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags &= ~(ABF_HOLD_FIRE | ABF_NO_RELOAD);
	m_EnabledTypes.PutBack(brain.m_dwEnabledTypes);
	m_pActor->AIC_ForceAnimation("");
	m_pActor->m_dwState &= ~ESB_FILTER;
	m_IgnorePhysic.PutBackFlag(m_pActor->m_dwMonsterFlags, MNF_IGNORES_PHYSIC);
}

// --- Debugging and saving

TText CTAIBClimb::GetDebugInfo() {
	static constexpr const char* STATES[] = {"eWaitOccupied", "eExact",    "eAiming", "eClimbing",
	                                         "eBeginStand",   "eStanding", "eEnd",    "eWaiting"};
	const f32 distance = m_pFromNode ? std::hypot(m_pFromNode->pos.x - m_pActor->origin.x, m_pFromNode->pos.z - m_pActor->origin.z) : 0;
	return MakeText("%s\n%s  %d %d %f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eClimbState < std::size(STATES) ? STATES[m_eClimbState] : "<unknown>", m_nToNode, m_pFromNode ? m_pFromNode->id : -1,
	                f64(distance));
}

void CTAIBClimb::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.ArchiveUnsigned(m_nToNode);
	g_pGroundNodes->ArchiveLinkRef(media, m_pClimbLink);
	g_pGroundNodes->ArchiveNodeRef(media, m_pFromNode);
	media.Archive(m_eClimbState);
	media.Archive(m_vClimbPoint);
	m_IgnorePhysic.Archive(media, *this);
	if (!GetNode(m_nToNode)) {
		m_pClimbLink = nullptr; // ends it
	}
}
