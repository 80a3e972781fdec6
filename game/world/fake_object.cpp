#include "game/world/fake_object.h"

CFakeObject::CFakeObject() {
	m_dwType = ET_FAKE_TYPE;
}
