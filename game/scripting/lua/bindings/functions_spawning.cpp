// Functions that make entities. The object scripts of levels consist of calls to them.
#include <cstring>
#include <string>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/memory_manager.h"
#include "engine/resources.h"
#include "game/ai/ai_manager.h"
#include "game/console/command_tools.h"
#include "game/core/events/event.h"
#include "game/core/level_state.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/entities/fake_object.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// Makes triggers and doors notice those who already stand there, and the newcomer.
static void LookAround(CEntity& entity) {
	if (entity.m_dwType & ET_RESCANACTIVATORS) {
		entity.Post(NewEvent(ET_RescanActivators));
	}
	entity.RescanTriggers();
}

// --- Entities of any type, from a table of settings

static i32 InitEntity(CEntity& entity, const CLuaValue& table) {
	entity.MarkFromMap();
	entity.m_dwState |= ESB_FROM_SCRIPT;
	entity.InitFromScriptTable(table);
	return entity.dwNumber;
}

// While a level is being edited, placeholders stand for the entities that its scripts make.
static i32 SpawnPlaceholder(const CLuaValue& table, u32 type) {
	static constexpr i32 WAKE_TIME = 5000;
	static constexpr u32 LOOSE_OBJECTS = ET_PHYSICITEM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC;
	CFakeObject* placeholder = static_cast<CFakeObject*>(g_pEM->Create(ET_FAKE_TYPE));
	if (!placeholder) {
		return NO_ENTITY;
	}
	placeholder->m_dwRealType = type;
	InitEntity(*placeholder, table);
	g_pEM->WakeEntity(placeholder, WAKE_TIME);
	g_pEM->LinkToRooms(placeholder);
	if (type & LOOSE_OBJECTS) {
		placeholder->SetLocalBox({{-200, -200, -200}, {200, 200, 200}});
	}
	return placeholder->dwNumber;
}

template <class Record>
static Record ReadRecord(const CLuaValue& table, const char* key) {
	const Record* record = table.GetField(key).GetObject<Record>();
	return record ? *record : Record();
}

// Items that roll and fall come from a pool of their own.
static i32 SpawnPhysicItem(CLuaState& state, const CLuaValue& table) {
	static constexpr i32 RESOURCE = 0x10;
	const char* modelName = table.GetField("mifname").ToString();
	ResName file;
	file.Set(modelName);
	const i32 model = gm->pCM->RegisterModel(&file);
	if (model == -1) {
		gm->Warning(RESOURCE, "Can't register model '%s'", file.text);
		return NO_ENTITY;
	}
	CPhysicPool* pool = GetPhysicPool();
	const i32 type = pool ? pool->FindType(model, ET_PHYSICITEM) : NO_PHYSIC_POOL;
	CPhysic* item = type != NO_PHYSIC_POOL ? pool->GetInstance(type) : nullptr;
	if (!item) {
		gm->Warning(RESOURCE, "Can't create item from pool %s", state.Where(1));
		return NO_ENTITY;
	}
	item->m_dwState |= ESB_FROM_SCRIPT;
	if (const CLuaValue name = table.GetField("name"); name.IsString()) {
		item->SetName(name.ToString(), false);
	}
	// Without a room it is made for later, and isn't placed yet.
	if (table.GetField("room").IsString()) {
		const i32 room = FindRoomOfTable(table);
		const QMatrix3 axes = AxesFromAngles(ReadRecord<QEuler>(table, "euler"));
		item->SetTransform(ReadRecord<QVec3>(table, "origin"), axes.rows, room);
	}
	im->Checkpoint("END SpawnEntity PhysicItem '%s'", file.text);
	return item->dwNumber;
}

static i32 SpawnEntity(CLuaState& state, const char* tableName) {
	const CLuaValue table = state.GetGlobal(tableName);
	if (!table.IsTable()) {
		gm->Printf("Lua warning: table %s", tableName);
		return NO_ENTITY;
	}
	im->Checkpoint("BEGIN SpawnEntity");
	const CLuaValue keyword = table.GetField("entity_type");
	const u32 type = keyword.IsString() ? g_pEM->GetTypeMaskByName(keyword.ToString()) : u32(ET_INVALID_TYPE);
	if (g_pEntityEditor) {
		return SpawnPlaceholder(table, type);
	}
	if (type == ET_PHYSICITEM) {
		return SpawnPhysicItem(state, table);
	}
	CEntity* entity = g_pEM->Create(type);
	if (!entity) {
		return NO_ENTITY;
	}
	InitEntity(*entity, table);
	g_pEM->LinkToRooms(entity);
	LookAround(*entity);
	// Those of the level itself are shared out together when all are there.
	if (type == ET_ACTOR && !g_bBuildingLevel && g_pAIManager) {
		g_pAIManager->AssignMasters();
	}
	return entity->dwNumber;
}

// --- Actors

// The actor stands where the marker is, and does only what scripts order.
static i32 SpawnActor(const char* model, CEntity* marker, std::optional<LuaText> name) {
	CEntity* actor = marker && HasModel(model) ? g_pEM->Create(ET_ACTOR) : nullptr;
	if (!actor) {
		return NO_ENTITY;
	}
	actor->MarkFromMap();
	actor->m_dwState |= ESB_FROM_SCRIPT;
	ReadModelSetting(*actor, model);
	actor->SetOrigin(marker->origin);
	actor->SetEuler({0, marker->angles.heading, 0});
	actor->room = marker->room;
	if (name) {
		actor->SetName(name->text, false);
	}
	g_pEM->LinkToRooms(actor);
	if (g_pAIManager) {
		g_pAIManager->AssignMasters();
	}
	actor->Send(MakeEvent(ET_SetMonsterType, "<scripted>"));
	return actor->dwNumber;
}

// --- Sounds and triggers

// Without a room the entity never runs: nobody hears the sound, and the trigger notices nobody.
static void PlaceInRoom(CEntity& entity, const char* room) {
	entity.m_dwState |= ESB_FROM_SCRIPT;
	entity.room = g_pEM->FindRoomByName(room);
	if (entity.room == -1) {
		gm->Error(1, "Full pipiska: sound has not any room ( input room name %s )", room);
	}
	g_pEM->LinkToRooms(&entity);
}

// From then on the sound moves with the other entity.
static void LinkSound(const char* name, const char* targetName) {
	CEntity* target = g_pEM->FindEntityByName(targetName);
	if (target) {
		target->Post(MakeEvent(ET_LinkEntity, name));
	} else {
		gm->Error(0, "Can't find entity %s to link sound!", targetName);
	}
}

// The name may be followed by a colon and the name of another entity.
static void SpawnSound(const char* nameSpec, QVec3 position, const char* room, const char* stateMachine, const char* wave, bool active,
                       const char* viewRooms) {
	CSound* sound = static_cast<CSound*>(g_pEM->Create(ET_SOUND));
	if (!sound) {
		return;
	}
	const char* colon = std::strchr(nameSpec, ':');
	TShortString name, target;
	name.Set(std::string(nameSpec, colon ? colon : nameSpec + std::strlen(nameSpec)).c_str());
	target.Set(colon ? colon + 1 : "");
	sound->SetName(name.text, false);
	sound->SetOrigin(position);
	sound->localBox = {{-100, -100, -100}, {100, 100, 100}};
	sound->SetStateMachine(stateMachine);
	sound->SetWave(wave);
	sound->SetActive(active);
	if (!target.IsEmpty()) {
		LinkSound(name.text, target.text);
	}
	PlaceInRoom(*sound, room);
	sound->SetRoomViewFlags(viewRooms, false, true);
}

// Earlier scripts pass two arguments that nobody needs now.
static void SpawnTriggerSndEd(QVec3 min, QVec3 max, CLuaValue, const char* room, const char* name, CLuaValue, const char* effect,
                              f32 period, u32 activators, f32 damage, const char* track, const char* stateMachine) {
	CTrigger* trigger = static_cast<CTrigger*>(g_pEM->Create(ET_TRIGGER));
	if (!trigger) {
		return;
	}
	trigger->SetName(name, false);
	const BBox corners = {min, max};
	trigger->SetOrigin(BBoxCenter(corners));
	trigger->SetLocalBox(BBoxMoved(corners, -trigger->origin));
	if (*stateMachine) {
		trigger->SetStateMachine(stateMachine);
	}
	trigger->m_fDamageAmount = std::max(damage, 0.0f);
	trigger->m_fPeriod = std::max(period, 0.0f);
	if (*effect) {
		trigger->SetEffect(effect);
	}
	if (*track) {
		trigger->m_sTrackName.Set(track);
	}
	trigger->m_dwActivators = activators;
	PlaceInRoom(*trigger, room);
	LookAround(*trigger);
}

void RegisterSpawningFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SpawnSound", Bind<SpawnSound>},
		{"SpawnTriggerSndEd", Bind<SpawnTriggerSndEd>},
		{"SpawnEntity", Bind<SpawnEntity>},
		{"SPT_SpawnActor", Bind<SpawnActor>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
