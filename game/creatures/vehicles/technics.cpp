#include "game/creatures/vehicles/technics.h"

#include "game/core/tagged_memory.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/technic_shadow.h"
#include "game/physics/world/physic_ids.h"

CTechnics::CTechnics() {
	m_dwType = ET_TECHNICS;
}

CTechnics::~CTechnics() {
	DeleteObject(m_pTechnicShadow);
}

CPhysicShadow* CTechnics::GetMover() {
	return m_pTechnicShadow;
}

void CTechnics::TraceAgainst(TraceRequest& request) {
	if (!m_pTechnicShadow || !DoesTraceMeetBox(request, m_pTechnicShadow->m_Bounds)) {
		return;
	}
	for (i32 i = 0; i < m_pTechnicShadow->m_nGeoms; i++) {
		const TTechnicGeom& part = m_pTechnicShadow->m_pGeoms[i];
		TraceResult hit = TracePlacedPart(request, part.vPosition, part.mRotation, part.LocalBox);
		hit.part = PhysicGeomToId(part.hGeom);
		MergeTraceResult(request, hit, this);
	}
}
