// Adds new objects in front of the designer, and copies groups.
#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/core/events/event.h"
#include "game/core/game_cvars.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/triggers/trigger.h"

static constexpr QVec3 RAISED = {0, 200, 0};
static constexpr f32 AHEAD = 1000;
static constexpr QVec3 HALF_SIZE = {200, 200, 200};

// The model may be null.
static CFakeObject* MakeEditedObject(u32 realType, const char* model) {
	auto* object = static_cast<CFakeObject*>(g_pEM->Create(ET_FAKE_TYPE));
	if (!object) {
		gm->Printf("Error: cant create entity");
		return nullptr;
	}
	object->m_dwRealType = realType;
	object->m_dwState |= ESB_FROM_SCRIPT;
	if (model) {
		ReadModelSetting(*object, model);
	}
	object->SetLocalBox({-HALF_SIZE, HALF_SIZE}); // whatever the model's size
	return object;
}

static void Place(CFakeObject& object, const QVec3& at, i32 room) {
	object.SetOrigin(at);
	object.room = room;
	g_pEM->LinkToRooms(&object);
}

// The horizontal direction of his look.
static QVec3 GetWayAhead(CEntity& designer) {
	QVec3 forward;
	designer.GetForward(forward);
	return Normalized(Horizontal(forward)) * AHEAD;
}

// --- Adding

// The model for new objects of a kind. Null for kinds without one, and when no designer has set it.
static const char* GetNewModel(u32 type) {
	const char* model = nullptr;
	if (type & (ET_ACTOR | ET_RAGDOLL | ET_ANIMOBJECT)) {
		model = ee_defaultactormifname.Text();
	} else if (type & (ET_ITEM | ET_PHYSICITEM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) {
		model = ee_defaultitemmifname.Text();
	} else if (type & ET_TECHNICS) {
		model = "models/mifs/objects/mg45.mif";
	}
	return model && std::strcmp(model, "UNKNOWN") != 0 ? model : nullptr;
}

static void AddMarker(CEntity& designer, bool showsModel) {
	const char* model = showsModel ? game_cfg_mp_ee_default_spawnpos_model.Text() : nullptr;
	if (CFakeObject* marker = MakeEditedObject(ET_DUMMY, model)) {
		marker->SetEuler({0, designer.angles.heading, 0});
		Place(*marker, designer.origin + RAISED, designer.room);
	}
}

static void AddTriggerOrCharge(CEntity& designer, u32 type) {
	CFakeObject* object = MakeEditedObject(type, nullptr);
	if (!object) {
		return;
	}
	object->m_nEffectId = g_pEffMgr ? g_pEffMgr->GetEffectId("none") : -1;
	if (type == ET_TRIGGER) {
		object->m_nTriggerType = TRT_MULTI;
		object->m_dwObjectMask = ET_ACTOR | ET_PLAYER;
	} else {
		object->m_fForce = 3000;
	}
	Place(*object, designer.origin + RAISED, designer.room);
}

static CFakeObject* AddWithModel(CEntity& designer, u32 type, const char* model, const QVec3& at) {
	CFakeObject* object = MakeEditedObject(type, model);
	if (object) {
		object->SetEuler(designer.angles);
		Place(*object, at, designer.room);
	}
	return object;
}

static void AddWeaponInBox(CEntity& designer) {
	static constexpr QVec3 INTO_BOX = {0, -100, 0};
	const QVec3 at = designer.origin + RAISED + GetWayAhead(designer);
	CFakeObject* box = AddWithModel(designer, ET_ITEM, game_cfg_mp_ee_default_weapon_box_model.Text(), at);
	if (!box) {
		return;
	}
	box->SetPropertyText("solid_not");
	CFakeObject* weapon = AddWithModel(designer, ET_ITEM, game_cfg_mp_ee_default_weapon_model_in_box.Text(), at + INTO_BOX);
	if (weapon) {
		weapon->SetLocalBox({{-500, -500, -500}, {500, 500, 500}});
		weapon->SetEuler({designer.angles.elevation, designer.angles.heading, 90});
		weapon->SetPropertyText("item_type weapon");
	}
}

void CEntityEditor::AddEntity(const char* typeKeyword, const char* option) {
	CEntity* designer = FindDebugEntity();
	if (!designer) {
		return;
	}
	const u32 type = g_pEM->GetTypeMaskByName(typeKeyword);
	if (type == ET_SPAWNPOSITION) {
		gm->Printf("Object scripts can't make a spawn_position: it belongs into the level's map");
	} else if (type == ET_DUMMY) {
		AddMarker(*designer, !std::strcmp(option, "spawnpos"));
	} else if (type & (ET_TRIGGER | ET_PIROPATRON)) {
		AddTriggerOrCharge(*designer, type);
	} else if (const char* model = GetNewModel(type)) {
		if (type == ET_ITEM && !std::strcmp(option, "weapon")) {
			AddWeaponInBox(*designer);
		} else {
			AddWithModel(*designer, type, model, designer->origin + GetWayAhead(*designer));
		}
	}
}

// --- Fetching

void CEntityEditor::MoveEntity(CEntity& designer) {
	const u32 shown = game_debugentities ? u32(game_debugentitiesfilter.Int()) : 0;
	CFakeObject* nearest = nullptr;
	f32 best = 0;
	ForEachEditedObject([&](CFakeObject& object) {
		const f32 distance = VectorLengthSquared(object.origin - designer.origin);
		if ((object.m_dwRealType & shown) && (!nearest || distance < best)) {
			nearest = &object;
			best = distance;
		}
	});
	if (!nearest) {
		return;
	}
	CFakeObject* current = GetCurrent();
	CFakeObject& target = current ? *current : *nearest;
	const QVec3 place = current ? designer.origin : designer.origin + GetWayAhead(designer);
	g_pEM->UnlinkFromRoomLists(&target);
	Place(target, place + QVec3{0, target.localBox.max.y, 0}, designer.room);
}

// --- Copying

void CEntityEditor::CopyEntities() {
	// The other flags depend on where the object is now.
	static constexpr u32 OWN_STATE = ESB_IN_VIEW_LIST | ESB_WORLD_BOX_VALID | ESB_MODEL_AXES_VALID | ESB_CHANNELS_PUSHED;
	m_Copies.clear();
	BBox group = EMPTY_BOX;
	ForEachEditedObject([&](CFakeObject& object) {
		if (!object.m_bSelected) {
			return;
		}
		BBoxAddPoint(group, object.origin);
		if (m_Copies.size() == MAX_COPIES) {
			return;
		}
		const auto textOf = [](const char* text) { return std::string(text ? text : ""); };
		m_Copies.push_back({.realType = object.m_dwRealType,
		                    .state = object.m_dwState & ~OWN_STATE,
		                    .angles = object.angles,
		                    .localBox = object.localBox,
		                    .name = textOf(object.m_pszName),
		                    .triggerType = object.m_nTriggerType,
		                    .effect = object.m_nEffectId,
		                    .activators = object.m_dwObjectMask,
		                    .damage = object.m_fDamage,
		                    .force = object.m_fForce,
		                    .animation = textOf(object.GetModelName()),
		                    .model = textOf(object.m_pModel ? object.m_pModel->GetName() : nullptr),
		                    .settings = textOf(object.m_pszPropertyText),
		                    .offset = object.origin});
	});
	for (TEntityCopy& copy : m_Copies) {
		copy.offset -= BBoxCenter(group);
	}
}

static void Paste(CFakeObject& object, const TEntityCopy& copy) {
	object.m_dwState |= copy.state;
	object.m_nTriggerType = copy.triggerType;
	object.m_nEffectId = copy.effect;
	object.m_dwObjectMask = copy.activators;
	object.m_fDamage = copy.damage;
	object.m_fForce = copy.force;
	object.SetName(copy.name.c_str(), false);
	object.SetPropertyText(copy.settings.c_str());
	if (!copy.animation.empty()) {
		object.Send(MakeEvent(ET_SetAnim, copy.animation.c_str()));
	}
	object.SetEuler(copy.angles);
	object.SetLocalBox(copy.localBox);
}

void CEntityEditor::PasteEntities() {
	CEntity* designer = GetDebugEntity();
	if (!designer) {
		return;
	}
	for (const TEntityCopy& copy : m_Copies) {
		CFakeObject* object = MakeEditedObject(copy.realType, copy.model.empty() ? nullptr : copy.model.c_str());
		if (!object) {
			return;
		}
		Paste(*object, copy);
		Place(*object, designer->origin + copy.offset, designer->room);
	}
}
