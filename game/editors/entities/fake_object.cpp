#include "game/editors/entities/fake_object.h"

CFakeObject::CFakeObject() {
	m_dwType = ET_FAKE_TYPE;
}
