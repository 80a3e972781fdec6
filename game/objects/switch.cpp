#include "game/objects/switch.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/bits.h"
#include "game/core/profile_section.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"

const EventTable<CSwitch> CSwitch::s_Events = {
	{ET_Active, &CSwitch::EH_Active},
	{ET_Delete, &CSwitch::EH_Delete},
};

CSwitch::CSwitch() {
	m_dwType = ET_SWITCH;
	dwFlags |= EF_NOT_SOLID;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

// The level object itself is the model.
void CSwitch::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	if (!(dwFlags & EF_NOT_COUNTED)) {
		gm->Warning(0, "WARNING: switch with 'solid' flag not allowed. Object '%s' in room '%s'", GetPrintName(), GetRoomName());
	}
	if (settings->FindKeyword("switched", true)) {
		TShortString word;
		const bool on = !std::strcmp(settings->ReadString(word).text, "on");
		SetBits(m_dwState, ESB_ACTIVE, on);
	}
}

void CSwitch::EH_Active(CEvent* event) {
	SetBits(m_dwState, ESB_ACTIVE, event->args.GetInt(0));
}

i32 CSwitch::Update() {
	const ProfileSection section("CDirector::Update");
	if (!CEntity::Update()) {
		return 0;
	}
	if (HasLevelModel()) {
		origin = BBoxCenter(*GetWorldBoxCached());
		if (m_pModel) {
			m_pModel->GetTransform(nullptr, &angles);
		}
	}
	return 1;
}

void CSwitch::OnPendingAction() {
	CEntity::OnPendingAction();
	if (HasLevelModel()) {
		origin = BBoxCenter(*GetWorldBoxCached());
	}
}

void CSwitch::Archive(CMedia& media) {
	MarkClass(media, "CSwitch");
	CEntity::Archive(media);
}
