#include "game/objects/piro_patron.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/bits.h"
#include "game/core/means_of_death.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/damage_event.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_value.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/shots/radius_damage.h"

const EventTable<CPiroPatron> CPiroPatron::s_Events = {
	{ET_Detonate, &CPiroPatron::EH_Detonate},
	{ET_StopEffect, &CPiroPatron::EH_StopEffect},
};

CPiroPatron::CPiroPatron() {
	m_dwType = ET_PIROPATRON;
	dwFlags |= EF_NOT_SOLID | EF_NO_MODEL_BOX;
}

// --- Settings

// The level object itself is the model.
void CPiroPatron::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	settings->ReadSetting("push_force", m_fPushForce);
	settings->ReadSetting("damage", m_fDamage);
	if (settings->FindKeyword("effect_id", true)) {
		TShortString effect;
		SetEffect(settings->ReadQuoted(effect, '\'').text);
	}
	if (settings->FindKeyword("tnt", true)) {
		m_dwFlags |= PPF_TNT;
	}
}

void CPiroPatron::InitFromScriptTable(const CLuaValue& table) {
	if (const CLuaValue force = table.GetField("force"); force.IsNumber()) {
		m_fPushForce = f32(force.ToNumber());
	}
	if (const CLuaValue damage = table.GetField("damage"); damage.IsNumber()) {
		m_fDamage = f32(damage.ToNumber());
	}
	if (const CLuaValue effect = table.GetField("effect"); effect.IsString()) {
		SetEffect(effect.ToString());
	}
	CEntity::InitFromScriptTable(table);
}

void CPiroPatron::SetEffect(const char* name) {
	m_nEffect = g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
	if (m_nEffect == -1) {
		gm->Error(0, "CPiroPatron::SetEffect( \"%s\" )\nError ! An unrecognized effect name\nEntityName \"%s\"", name, GetPrintName());
	}
}

const char* CPiroPatron::GetEffectName() const {
	return g_pEffMgr ? g_pEffMgr->GetEffectName(m_nEffect) : nullptr;
}

// --- Fired

i32 CPiroPatron::Update() {
	ProcessQueue(true);
	return 1;
}

void CPiroPatron::SetTriggered(CEntity* by, bool triggered) {
	SetBits(m_dwState, ESB_TRIGGERED, triggered);
	if (triggered) {
		Fire();
	}
}

void CPiroPatron::EH_StopEffect(CEvent* event) {
	if (event->args.count > 1) {
		CEntity::EH_StopEffect(event);
	} else if (m_nEffect != -1 && g_pEffMgr) {
		g_pEffMgr->StopEffect(m_nEffect, this);
	}
}

void CPiroPatron::Fire() {
	ShowEffect();
	if (m_fDamage != 0 && (m_dwFlags & PPF_TNT)) {
		const BBox& box = *GetWorldBoxCached();
		const QVec3 size = box.max - box.min;
		RadiusDamageAtEntity(std::max({size.x, size.y, size.z}), m_fDamage, 0, MOD_HAZARDOUS_ENVIRONMENT, this, NO_ENTITY, -1, -1, -1);
	} else if (m_fDamage != 0) {
		DamageTouching();
	}
	PushTouching();
	m_dwState &= ~ESB_ACTIVE;
}

void CPiroPatron::ShowEffect() {
	if (m_nEffect != -1 && g_pEffMgr) {
		QVec3 forward;
		GetForward(forward);
		GetWorldBoxCached();
		g_pEffMgr->CreateEffect(m_nEffect, this, {}, forward * m_fWorldRadius, 0);
	}
}

void CPiroPatron::DamageTouching() {
	static constexpr u32 HARMED = ET_ACTOR | ET_PLAYER | ET_BREAKABLE | ET_ODEPHYSIC;
	TEntityList list;
	g_pEM->GetEntitiesTouching(this, HARMED, &list, false);
	for (CEntity* entity : list) {
		CEntity& target = *entity;
		if (EventPtr event = NewDamage(NO_ENTITY, dwNumber, m_fDamage, MOD_NONE, {}, origin, target.origin)) {
			target.Post(std::move(event));
		}
	}
}

void CPiroPatron::PushTouching() {
	static constexpr u32 PUSHED = ET_MONSTER | ET_ODEPHYSIC;
	TEntityList list;
	g_pEM->GetEntitiesTouching(this, PUSHED, &list, false);
	for (CEntity* entity : list) {
		Push(*entity);
	}
}

void CPiroPatron::Push(CEntity& target) {
	static constexpr f32 SAME_PLACE = 0.000001f;
	QVec3 direction;
	if (m_dwFlags & PPF_TNT) {
		const QVec3 way = target.origin - origin;
		const f32 distance = VectorLength(way);
		direction = distance > SAME_PLACE ? way / distance : QVec3();
	} else {
		GetForward(direction);
	}
	const QVec3 push = direction * m_fPushForce;
	const bool isMovedByPhysics = target.m_dwType & (ET_ACTOR | ET_ODEPHYSIC);
	target.Post(isMovedByPhysics ? MakeEvent(ET_PushPhysics, dwNumber, m_fPushForce, target.origin, target.origin - push, 0, PPK_BLAST)
	                             : MakeEvent(ET_ForceMove, push, 1));
}

void CPiroPatron::Archive(CMedia& media) {
	MarkClass(media, "CPiroPatron");
	CEntity::Archive(media);
	media.Archive(m_fDamage);
	media.Archive(m_fPushForce);
	ArchiveEffectId(media, m_nEffect);
	media.ArchiveSigned(m_dwFlags);
}
