#include "game/objects/piro_patron.h"

CPiroPatron::CPiroPatron() {
	m_dwType = ET_PIROPATRON;
}

// The level object is the model.
void CPiroPatron::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}
