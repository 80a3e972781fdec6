#include "game/world/switch.h"

CSwitch::CSwitch() {
	m_dwType = ET_SWITCH;
}
