// What scripts, the AI and the editors ask an entity, and the state machine that drives it.
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/skip_bits.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/text_machines/sm_scheduler.h"

// Called when the level is complete. A level model that is attached to another one belongs to the other one's entity.
void CEntity::PostInitialize() {
	IModel* parent = HasLevelModel() && m_pModel ? m_pModel->GetParent() : nullptr;
	if (!parent) {
		return;
	}
	const CEntity* owner = g_pEM->FindEntityByModelId(parent->GetId());
	m_Owner = TEntityRef(owner && owner->m_dwType != ET_PHYSICJOINT ? owner : nullptr);
}

// --- Direction and sight

static QVec3 CentreOf(CEntity& entity) {
	QVec3 offset;
	entity.GetCenterOffset(offset);
	return entity.origin + offset;
}

// True when nothing but the target itself stands between the two points.
static bool IsWayFree(CEntity& from, const CEntity& target, const QVec3& start, const QVec3& end, const BBox& box) {
	TraceResult result{};
	g_pEM->TraceEx(&result, &from, start, end, box, LETS_SIGHT_PASS, 0, true);
	return result.fraction == 1.0f || result.entity == target.dwNumber;
}

f32 CEntity::GetDirAngle(i32 target, f32 yawOffset) {
	const CEntity* other = g_pEM->GetEntityAt(target);
	if (!other) {
		return 1.0f;
	}
	QEuler turned = angles;
	turned.heading += yawOffset;
	return Dot(Normalized(other->origin - origin), AngleForward(turned));
}

bool CEntity::IsLookOn(i32 target, i32 angle, i32 distance, bool trace) {
	CEntity* other = g_pEM->GetEntityAt(target);
	if (!other) {
		return false;
	}
	const QVec3 start = CentreOf(*this), end = CentreOf(*other), way = end - start;
	QVec3 forward;
	GetForward(forward);
	if (std::cos(f32(angle) * f32(RADIANS_PER_DEGREE)) > Dot(Normalized(way), forward) || f32(distance) <= VectorLength(way)) {
		return false;
	}
	return !trace || IsWayFree(*this, *other, start, end, {});
}

bool CEntity::IsTracedTo(i32 target, f32 maxDistance, f32 halfSize) {
	CEntity* other = g_pEM->GetEntityAt(target);
	if (!other) {
		return false;
	}
	QVec3 start;
	GetAttackStartPosition(start);
	const QVec3 end = CentreOf(*other), half = {halfSize, halfSize, halfSize};
	return maxDistance > Distance(start, end) && IsWayFree(*this, *other, start, end, {-half, half});
}

// --- Navigation

TNavNode* CEntity::GetNearestNode() {
	static constexpr f32 NEAR_NODE = 150, SHORT_MOVE = 30;
	m_nNearestNodeStamp = g_nAIFrame;
	if (!g_pGroundNodes || !g_pGroundNodes->loaded) {
		return nullptr;
	}
	const QVec3 position = *GetOriginPtr();
	if (m_pNearestNode && (VectorLengthSquared(position - m_pNearestNode->pos) < NEAR_NODE * NEAR_NODE ||
	                       VectorLengthSquared(position - m_vSaved) < SHORT_MOVE * SHORT_MOVE)) {
		return m_pNearestNode;
	}
	m_pNearestNode = ai_findnodemode ? g_pGroundNodes->FindNode(position) : g_pGroundNodes->FindNodeHeap(position, this);
	m_vSaved = position;
	return m_pNearestNode;
}

TNavNode* CEntity::GetFrameNode() {
	return m_pNearestNode && m_nNearestNodeStamp == g_nAIFrame ? m_pNearestNode : GetNearestNode();
}

// --- Sound and animation, as the editors set and show them

bool CEntity::SetLoopSound(const char* name) {
	nLoopSound = -1;
	if (name && *name) {
		ResName file;
		file.Set(name);
		nLoopSound = gm->pCM->RegisterSound(&file);
	}
	return true;
}

i32 CEntity::GetModelCount() {
	return m_pModel ? m_pModel->GetPartCount(0) : 0;
}

const char* CEntity::GetModelNameOf(i32 animation) {
	return m_pModel ? m_pModel->GetAnimationName(animation) : nullptr;
}

// --- The state machine

// The thread of a machine that has ended may be in use by another machine.
static bool IsThreadOf(const CEntity& entity) {
	return g_pSMScheduler && g_pSMScheduler->IsThreadOfEntity(entity.m_nStateMachineThread, entity.dwNumber);
}

const char* CEntity::GetStateMachineName() {
	return IsThreadOf(*this) ? g_pEM->GetEntityThreadScript(m_nStateMachineThread) : "";
}

i32 CEntity::SetStateMachine(const char* scriptName) {
	if (IsThreadOf(*this)) {
		g_pEM->KillEntityThread(m_nStateMachineThread);
	}
	m_nStateMachineThread = scriptName && *scriptName ? g_pEM->StartEntityThread(this, scriptName) : -1;
	return m_nStateMachineThread;
}
