#include "game/world/dummy.h"

CDummy::CDummy() {
	m_dwType = ET_DUMMY;
}
