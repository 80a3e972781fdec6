#include "game/objects/destructible.h"

CDestructible::CDestructible() {
	m_dwType = ET_DESTRUCTIBLE;
}
