#include "game/creatures/technics.h"

CTechnics::CTechnics() {
	m_dwType = ET_TECHNICS;
}
