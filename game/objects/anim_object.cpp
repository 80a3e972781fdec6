#include "game/objects/anim_object.h"

CAnimObject::CAnimObject() {
	m_dwType = ET_ANIMOBJECT;
}
