#include "game/world/custom.h"

CCustom::CCustom() {
	m_dwType = ET_CUSTOM;
}

void CCustom::OnPhysicTouch() {}
