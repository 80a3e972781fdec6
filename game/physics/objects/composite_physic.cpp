#include "game/physics/objects/composite_physic.h"

#include "game/entities/entity_manager.h"
#include "game/entities/trace_request.h"
#include "game/physics/world/physic_ids.h"

CCompositePhysic::CCompositePhysic() {
	m_dwType = ET_COMPOSITEPHYSIC;
}

void CCompositePhysic::UpdatePartTransforms() {}

void CCompositePhysic::TraceAgainst(TraceRequest& request) {
	TraceParts(request, 1);
}

void CCompositePhysic::TraceParts(TraceRequest& request, f32 growth) {
	if ((m_dwState & ESB_DELETED) || !DoesTraceMeetBox(request, *GetWorldBoxCached())) {
		return;
	}
	if (m_nPartsFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdatePartTransforms();
	}
	for (i32 i = 0; i < m_nParts; i++) {
		const PhysicGeomRecord& part = m_pParts[i];
		const BBox box = {part.localBox.min * growth, part.localBox.max * growth};
		TraceResult hit = growth == 1 ? TracePlacedPart(request, part.position, part.rotation, box)
		                              : TracePlacedBox(request, part.position, part.rotation, box);
		hit.part = PhysicGeomToId(part.geom);
		MergeTraceResult(request, hit, this);
	}
}
