#include "game/objects/doors/door.h"

#include "game/entities/traces/trace_request.h"

CDoor::CDoor() {
	m_dwType = ET_DOOR;
}

// The level object is the model.
void CDoor::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

// Exact also when the door is hinged and its world box reaches far.
void CDoor::TraceAgainst(TraceRequest& request) {
	TraceAgainstModelBox(request, this);
}

void CDoor::OnPhysicTouch() {}
