#include "game/world/destructible.h"

CDestructible::CDestructible() {
	m_dwType = ET_DESTRUCTIBLE;
}
