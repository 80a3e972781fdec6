#include "game/objects/anim_object.h"

#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/bits.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"

const EventTable<CAnimObject> CAnimObject::s_Events = {
	{ET_SetAnim, &CAnimObject::EH_SetAnim},
};

CAnimObject::CAnimObject() {
	m_dwType = ET_ANIMOBJECT;
	dwFlags |= EF_TWO_CHANNELS | EF_NOT_SOLID;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

void CAnimObject::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	if (settings->FindKeyword("hide", true)) {
		Send(MakeEvent(ET_Hide, -1, 1));
	}
	CEntity::ReadPropertiesFromScript(settings, object);
}

void UpdateAnimatedOnly(CEntity& entity) {
	entity.UpdateAnimStates(true);
	entity.ProcessQueue(true);
	SetBits(entity.m_dwState, ESB_ANIM_DONE, entity.channels[0].finished);
	if (entity.m_pModel) {
		entity.AdvanceModel();
	}
}

void SetBothAnimations(CEntity& entity, const CEvent& event) {
	if (HasArguments(entity, event, 1, "ET_SetAnim")) {
		entity.SetAnim(event.args.GetString(0), 0);
		entity.SetAnim(event.args.GetString(0), 1);
	}
}

i32 CAnimObject::Update() {
	UpdateAnimatedOnly(*this);
	return 1;
}

void CAnimObject::EH_SetAnim(CEvent* event) {
	SetBothAnimations(*this, *event);
}

void CAnimObject::Archive(CMedia& media) {
	MarkClass(media, "CAnimObject");
	CEntity::Archive(media);
}
