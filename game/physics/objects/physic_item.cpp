#include "game/physics/objects/physic_item.h"

#include "game/entities/traces/trace_request.h"
#include "game/physics/world/physic_cvars.h"

CPhysicItem::CPhysicItem() {
	m_dwType = ET_PHYSICITEM;
}

// Somebody who looks for an item need not aim so well.
void CPhysicItem::TraceAgainst(TraceRequest& request) {
	TraceParts(request, request.kind == TRK_ITEM_SEARCH ? game_physic_item_trace_grow.Float() : 1);
}
