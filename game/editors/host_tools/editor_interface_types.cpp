// Tells the host's tools which kinds of entities exist.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "game/editors/host_tools/editor_interface.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"

struct Property {
	const char* name;
	const char* type;
	i32 offset;
};

static constexpr i32 NOT_A_FIELD = -1; // the tools use the interface for it
static constexpr i32 WAVE_PLACE = 24;  // the tools recognise the wave of a sound by this

static constexpr Property STATE_PROPERTIES[] = {
	{"origin", "QVec3", offsetof(CEntityState, origin)},
	{"angles", "QEuler", offsetof(CEntityState, angles)},
	{"room", "int", offsetof(CEntityState, room)},
	{"dwNumber", "dword", offsetof(CEntityState, dwNumber)},
};
static constexpr Property ENTITY_PROPERTIES[] = {{"sm", "state_machine_file", NOT_A_FIELD}};
static constexpr Property SOUND_PROPERTIES[] = {{"wave", "xsa_sound_file", WAVE_PLACE}};

// The kinds that the tools offer, in the order of their lists.
static constexpr NamedValue EDITED_TYPES[] = {
	{"player", ET_PLAYER},
	{"monster", ET_ACTOR},
	{"trigger", ET_TRIGGER},
	{"bullet", ET_BULLET},
	{"item", ET_ITEM},
	{"door", ET_DOOR},
	{"projectile", ET_PROJECTILE},
	{"switch", ET_SWITCH},
	{"director", ET_DIRECTOR},
	{"sound", ET_SOUND},
	{"technics", ET_TECHNICS},
	{"spawn_position", ET_SPAWNPOSITION},
	{"breakable", ET_BREAKABLE},
	{"custom", ET_CUSTOM},
	{"destructible", ET_DESTRUCTIBLE},
	{"simplephysic", ET_SIMPLEPHYSIC},
	{"compositephysic", ET_COMPOSITEPHYSIC},
	{"ragdoll", ET_RAGDOLL},
	{"dummy", ET_DUMMY},
	{"doorex", ET_DOOREX},
	{"piropatron", ET_PIROPATRON},
	{"physicjoint", ET_PHYSICJOINT},
	{"animobject", ET_ANIMOBJECT},
	{"physicgrenade", ET_PHYSICGRENADE},
	{"physicitem", ET_PHYSICITEM},
	{"flame", ET_FLAME},
	{"scriptedactor", ET_SCRIPTEDACTOR},
	{"fakeobject", ET_FAKE_TYPE},
	{"physicfetish", ET_PHYSICFETISH},
};

static constexpr NamedValue TRIGGER_OBJECTS[] = {{"player", ET_PLAYER}, {"monster", ET_ACTOR}, {"technics", ET_TECHNICS}};

static constexpr i32 VALUE_SIZE = 4;

template <size_t count>
static void AddClass(ITypeRegistry& types, const char* name, size_t size, const char* base, const Property (&properties)[count]) {
	ITypeBuilder* builder = types.RegisterClass(name, i32(size));
	if (!builder) {
		return;
	}
	if (base) {
		builder->SetBase(base);
	}
	for (const Property& property : properties) {
		builder->AddProperty(property.name, property.type, property.offset);
	}
	builder->Finish();
}

template <size_t count>
static void AddValues(IValueBuilder* builder, const NamedValue (&values)[count]) {
	if (!builder) {
		return;
	}
	for (const NamedValue& value : values) {
		builder->AddValue(value.name, i32(value.value));
	}
	builder->Finish();
}

static void AddEffects(IValueBuilder* builder) {
	if (!builder) {
		return;
	}
	for (i32 id = 0; g_pEffMgr && id < g_pEffMgr->GetEffectCount(); id++) {
		const char* name = g_pEffMgr->GetEffectName(id);
		if (name && *name) {
			builder->AddValue(name, id);
		}
	}
	builder->AddValue("", -1);
	builder->Finish();
}

i32 CEntityEditorInterface::RegisterTypes() {
	m_bTypesRegistered = true;
	HostServices* services = gm->GetHostServices();
	if (!services || !services->pTypes) {
		return -1;
	}
	ITypeRegistry& types = *services->pTypes;
	AddClass(types, "CEntityState", sizeof(CEntityState), nullptr, STATE_PROPERTIES);
	AddClass(types, "CEntity", sizeof(CEntity), "CEntityState", ENTITY_PROPERTIES);
	AddClass(types, "CSound", sizeof(CSound), "CEntity", SOUND_PROPERTIES);
	AddValues(types.RegisterEnum("TEntityType", VALUE_SIZE), EDITED_TYPES);
	AddEffects(types.RegisterEnum("TEffMgrEffectID", VALUE_SIZE));
	AddValues(types.RegisterEnum("TTriggerType", VALUE_SIZE), TRIGGER_TYPES);
	AddValues(types.RegisterFlags("TTriggerObjectsMask", VALUE_SIZE), TRIGGER_OBJECTS);
	return 0;
}

const char* CEntityEditorInterface::GetClassName(u32 type) {
	return type == ET_SOUND ? "CSound" : type == ET_TRIGGER ? "CTrigger" : "CEntity";
}

const char* CEntityEditorInterface::GetTypeKeyword(u32 type) {
	return type == ET_SOUND ? "sound" : type == ET_TRIGGER ? "trigger" : nullptr;
}
