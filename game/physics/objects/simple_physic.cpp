#include "game/physics/objects/simple_physic.h"

#include "game/entities/trace_request.h"
#include "game/physics/world/physic_ids.h"

CSimplePhysic::CSimplePhysic() {
	m_dwType = ET_SIMPLEPHYSIC;
}

void CSimplePhysic::TraceAgainst(TraceRequest& request) {
	if ((m_dwState & ESB_DELETED) || !BBoxOverlaps(*GetWorldBoxCached(), request.sweepBounds)) {
		return;
	}
	TraceResult hit = TracePlacedPart(request, m_vGeomPos, m_mRotation, m_Box);
	hit.part = PhysicGeomToId(m_pGeom);
	MergeTraceResult(request, hit, this);
}
