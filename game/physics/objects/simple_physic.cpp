#include "game/physics/objects/simple_physic.h"

CSimplePhysic::CSimplePhysic() {
	m_dwType = ET_SIMPLEPHYSIC;
}
