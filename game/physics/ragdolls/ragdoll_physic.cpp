#include "game/physics/ragdolls/ragdoll_physic.h"

#include "engine/model.h"
#include "game/core/units.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"

CRagdollPhysic::CRagdollPhysic() {
	m_dwType = ET_RAGDOLL;
}

physics::dxBody* CRagdollPhysic::GetLimbBone(i32 limb) const {
	if (limb < 0 || limb >= m_nLimbs) {
		return nullptr;
	}
	return m_pLimbs[limb].pBody ? m_pLimbs[limb].pBody : m_pLimbs[limb].pCarrierBody;
}

void CRagdollPhysic::GetLimbPosition(QVec3& out) const {
	out = origin;
	const i32 head = m_pModel ? m_pModel->FindTag("Bip01_Head") : -1;
	for (i32 i = 0; i < m_nLimbs && head != -1; i++) {
		physics::dxBody* body = m_pLimbs[i].nBone == head ? GetLimbBone(i) : nullptr;
		if (body) {
			out = ToGame(VectorToGame(physics::dBodyGetPosition(body)));
		}
	}
}

void CRagdollPhysic::UpdateBones() {}
void CRagdollPhysic::Init(const char* description, CEntity* creature) {}
void CRagdollPhysic::AddImpulse(const QVec3& start, const QVec3& end, f32 length, f32 strength, bool directed) {}
void CRagdollPhysic::LoadModel(const char* model) {}
void CRagdollPhysic::RemoveChain() {}

CRagdollPhysic* CRagdollPhysic::AppendToChain(i32 depth) {
	return nullptr;
}

void CRagdollPhysic::TraceAgainst(TraceRequest& request) {
	if ((m_dwState & ESB_DELETED) || m_nLimbs == 0 || !DoesTraceMeetBox(request, *GetWorldBoxCached())) {
		return;
	}
	if (m_nBonesFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdateBones();
	}
	i32 part = 0;
	for (const RagdollLimb* limb = m_pLimbs; limb != m_pLimbs + m_nLimbs; limb++) {
		for (const PhysicGeomRecord* geom = limb->pGeoms; geom != limb->pGeoms + limb->nGeoms; geom++) {
			TraceResult hit = TracePlacedPart(request, geom->position, geom->rotation, geom->localBox);
			hit.part = PhysicGeomToId(geom->geom);
			if (MergeTraceResult(request, hit, this)) {
				part = hit.part;
			}
		}
	}
	// Shots find what the creature still wears; they push the limb under it.
	if (m_pHitZones && (request.kind == TRK_SHOT || request.kind == TRK_PIERCING_SHOT)) {
		m_pHitZones->TraceAgainst(request, true);
		if (request.result->entity == dwNumber) {
			request.result->part = part;
		}
	}
}

void CRagdollPhysic::ClearImpulses() {}

void CRagdollPhysic::Deactivate() {
	m_dwPhysicFlags |= EPHF_HIDDEN;
	g_pEM->UnlinkFromRoomLists(this);
	room = -1;
}

void CRagdollPhysic::CreateForPlayer(CMonster* player) {
	m_dwPhysicFlags &= ~EPHF_HIDDEN;
}
