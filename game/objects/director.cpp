#include "game/objects/director.h"

CDirector::CDirector() {
	m_dwType = ET_DIRECTOR;
}

// The level object is the model.
void CDirector::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}
