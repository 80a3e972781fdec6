#include "game/world/trigger.h"

CTrigger::CTrigger() {
	m_dwType = ET_TRIGGER;
}
