#include "game/objects/dummy.h"

CDummy::CDummy() {
	m_dwType = ET_DUMMY;
}
