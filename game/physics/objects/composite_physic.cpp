#include "game/physics/objects/composite_physic.h"

CCompositePhysic::CCompositePhysic() {
	m_dwType = ET_COMPOSITEPHYSIC;
}

void CCompositePhysic::UpdatePartTransforms() {}
