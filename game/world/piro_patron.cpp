#include "game/world/piro_patron.h"

CPiroPatron::CPiroPatron() {
	m_dwType = ET_PIROPATRON;
}
