#include "game/world/door.h"

#include "game/entities/trace_request.h"

CDoor::CDoor() {
	m_dwType = ET_DOOR;
}

// Exact also when the door is hinged and its world box reaches far.
void CDoor::TraceAgainst(TraceRequest& request) {
	TraceAgainstModelBox(request, this);
}

void CDoor::OnPhysicTouch() {}
