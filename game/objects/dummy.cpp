#include "game/objects/dummy.h"

#include "engine/stream/media.h"
#include "game/core/text/tokenizer.h"

const EventTable<CDummy> CDummy::s_Events = {
	{ET_LockUnlockNodes, &CDummy::EH_LockUnlockNodes},
};

CDummy::CDummy() {
	m_dwType = ET_DUMMY;
	dwFlags |= EF_NO_CLIENT | EF_NO_MODEL_BOX | EF_NOT_SOLID;
}

// Without a model file, the level object itself is the model and gives name, place and box.
void CDummy::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = settings->FindKeyword("model", true) ? nullptr : object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

// A dummy never moves and has no animation.
i32 CDummy::Update() {
	ProcessQueue(true);
	return 1;
}

void CDummy::Archive(CMedia& media) {
	MarkClass(media, "CDummy");
	m_NodeLock.Archive(media);
	CEntity::Archive(media);
}
