#include "game/world/director.h"

CDirector::CDirector() {
	m_dwType = ET_DIRECTOR;
}
