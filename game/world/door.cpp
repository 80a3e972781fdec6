#include "game/world/door.h"

CDoor::CDoor() {
	m_dwType = ET_DOOR;
}
