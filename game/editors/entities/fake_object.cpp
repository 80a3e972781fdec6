#include "game/editors/entities/fake_object.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "game/core/game_cvars.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/anim_object.h"
#include "game/objects/triggers/trigger.h"
#include "game/scripting/lua/lua_value.h"

const EventTable<CFakeObject> CFakeObject::s_Events = {
	{ET_SetAnim, &CFakeObject::EH_SetAnim},
};

CFakeObject::CFakeObject() {
	m_dwType = ET_FAKE_TYPE;
	dwFlags |= EF_TWO_CHANNELS | EF_NOT_SOLID;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

void CFakeObject::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	g_pEM->WakeEntity(this, 10000000);
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CFakeObject::TakeEffect(const CLuaValue& table) {
	const CLuaValue effect = table.GetField("effect");
	if (!effect.IsString()) {
		return;
	}
	m_nEffectId = g_pEffMgr ? g_pEffMgr->GetEffectId(effect.ToString()) : -1;
	if (m_nEffectId == -1) {
		gm->Error(0, "CTrigger::SetEffect( \"%s\" )\nUnrecognized effect id passed to fuction\nEntityName \"%s\"", effect.ToString(),
		          GetPrintName());
	}
}

void CFakeObject::InitFromScriptTable(const CLuaValue& table) {
	CEntity::InitFromScriptTable(table);
	if (m_dwRealType == ET_TRIGGER) {
		if (const CLuaValue mask = table.GetField("objectmask"); mask.IsString()) {
			CVarsContainer keywords;
			keywords.Tokenize(mask.ToString());
			m_dwObjectMask = g_pEM->GetTypeMaskFromList(&keywords);
		}
		if (const CLuaValue type = table.GetField("type"); type.IsString()) {
			m_nTriggerType = FindTriggerType(type.ToString());
		}
		TakeEffect(table);
	} else if (m_dwRealType == ET_PIROPATRON) {
		if (const CLuaValue force = table.GetField("force"); force.IsNumber()) {
			m_fForce = f32(force.ToNumber());
		}
		if (const CLuaValue damage = table.GetField("damage"); damage.IsNumber()) {
			m_fDamage = f32(damage.ToNumber());
		}
		TakeEffect(table);
	}
}

const char* CFakeObject::GetEffectName() const {
	const char* name = g_pEffMgr ? g_pEffMgr->GetEffectName(m_nEffectId) : nullptr;
	return name ? name : "none";
}

const char* CFakeObject::GetTriggerTypeName() const {
	return m_nTriggerType >= 0 && m_nTriggerType < i32(std::size(TRIGGER_TYPES)) ? TRIGGER_TYPES[m_nTriggerType].name : "";
}

i32 CFakeObject::Update() {
	UpdateAnimatedOnly(*this);
	return 1;
}

void CFakeObject::EH_SetAnim(CEvent* event) {
	SetBothAnimations(*this, *event);
}

void CFakeObject::DebugDraw() {
	CEntity::DebugDraw();
	if (IScreenText* text = game_debugentities ? gm->GetHostServices()->pScreenText : nullptr) {
		text->PrintAt3D(origin.x, origin.y + 300, origin.z, "%s", g_pEM->GetTypeKeyword(m_dwRealType));
	}
}
