#include "game/objects/doors/door_ex.h"

CDoorEx::CDoorEx() {
	m_dwType = ET_DOOREX;
}
