#include "game/objects/director.h"

#include "engine/math/box.h"
#include "engine/stream/media.h"
#include "game/core/profile_section.h"
#include "game/entities/manager/entity_manager.h"

CDirector::CDirector() {
	m_dwType = ET_DIRECTOR;
	dwFlags |= EF_NOT_SOLID;
	m_dwState |= ESB_ACTIVE;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

// The level object itself is the model.
void CDirector::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	static constexpr BBox FLAT = {{-300, 0, -300}, {300, 0, 300}};
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	SetLocalBox(FLAT);
}

i32 CDirector::Update() {
	const ProfileSection section("CDirector::Update");
	if (!CEntity::Update()) {
		return 0;
	}
	origin = BBoxCenter(*GetWorldBoxCached());
	return 1;
}

void CDirector::OnPendingAction() {
	CEntity::OnPendingAction();
	origin = BBoxCenter(*GetWorldBoxCached());
}

void CDirector::Archive(CMedia& media) {
	MarkClass(media, "CDirector");
	CEntity::Archive(media);
}
