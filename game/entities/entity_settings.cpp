// The settings of an entity, from the properties of its level object or from a script's table, and changes of its model.
#include "game/entities/entity_settings.h"

#include <string>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/memory_manager.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/skip_bits.h"
#include "engine/trace_records.h"
#include "engine/world.h"
#include "game/core/game_cvars.h"
#include "game/core/must.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/tag_array.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/lua/lua_value.h"

// --- Keywords

static TShortString ReadQuoted(CScript& settings) {
	TShortString text;
	return settings.ReadQuoted(text, '\'');
}

// Reads a name, with or without apostrophes.
static TShortString ReadName(CScript& settings) {
	TShortString text;
	return settings.ReadString(text, true);
}

static void AddCollisionBit(CEntity& entity, i32 bit) {
	entity.SetPhysicSurface(entity.m_nSurface | bit);
}

namespace {

struct Setting {
	const char* keyword;
	const char* otherKeyword; // a synonym, or null
	void (*apply)(CEntity& entity, CScript& settings);
};

} // namespace

// The keywords are looked up in this order, wherever they stand in the text. When two contradict each other, the later row
// wins.
static constexpr Setting SETTINGS_BEFORE_MODEL[] = {
	{"solid", nullptr, [](CEntity& entity, CScript&) { entity.dwFlags &= ~EF_NOT_SOLID; }},
	{"nopvsupdate", nullptr, [](CEntity& entity, CScript&) { g_pEM->RemoveEntityFromLists(&entity, RLB_PVS); }},
	{"pvsupdate", nullptr, [](CEntity& entity, CScript&) { g_pEM->AddEntityToLists(&entity, RLB_PVS); }},
	{"not_solid", "solid_not", [](CEntity& entity, CScript&) { entity.dwFlags |= EF_NOT_SOLID; }},
	{"client", "sent_to_client", [](CEntity& entity, CScript&) { entity.dwFlags &= ~EF_NO_CLIENT; }},
	{"noclient", nullptr, [](CEntity& entity, CScript&) { entity.dwFlags |= EF_NO_CLIENT; }},
	{"norender", nullptr, [](CEntity& entity, CScript&) { entity.dwFlags |= EF_NO_RENDER; }},
	{"controlledpws", nullptr, [](CEntity& entity, CScript&) { entity.dwFlags |= EF_CONTROLLED_PWS; }},
	{"helpframe", nullptr, [](CEntity& entity, CScript&) { entity.dwFlags |= EF_HELP_FRAME; }},
	{"hit_points", nullptr, [](CEntity& entity, CScript& settings) { entity.m_fHealth = settings.ReadFloat(); }},
	{"group", nullptr, [](CEntity& entity, CScript& settings) { g_pEM->SetLogicGroupMember(settings.ReadInt(), entity.dwNumber); }},
	{"sm", nullptr, [](CEntity& entity, CScript& settings) { entity.SetStateMachine(ReadQuoted(settings).text); }},
	{"invulnerable", nullptr, [](CEntity& entity, CScript&) { entity.m_dwState |= ESB_INVULNERABLE; }},
	{"noshadow", nullptr, [](CEntity& entity, CScript&) { entity.dwRenderFlags |= ERF_NO_SHADOW; }},
	{"sound", nullptr,
     [](CEntity& entity, CScript& settings) {
		 if (entity.m_dwType != ET_SOUND) { // sounds read this keyword themselves
			 entity.SetLoopSound(ReadName(settings).text);
		 }
	 }},
};

static constexpr Setting SETTINGS_AFTER_MODEL[] = {
	{"name", nullptr, [](CEntity& entity, CScript& settings) { entity.SetName(ReadQuoted(settings).text, false); }},
	{"material_name", nullptr, [](CEntity& entity, CScript& settings) { entity.SetMaterial(ReadQuoted(settings).text); }},
	{"collision_see", nullptr, [](CEntity& entity, CScript&) { AddCollisionBit(entity, LETS_SIGHT_PASS); }},
	{"collision_fire", nullptr, [](CEntity& entity, CScript&) { AddCollisionBit(entity, LETS_SHOTS_PASS); }},
	{"collision_walk", nullptr, [](CEntity& entity, CScript&) { AddCollisionBit(entity, LETS_WALKERS_PASS); }},
	{"collision_physic", nullptr, [](CEntity& entity, CScript&) { AddCollisionBit(entity, LETS_PHYSICS_PASS); }},
	{"collision_randomfire", nullptr, [](CEntity& entity, CScript&) { AddCollisionBit(entity, LETS_SOME_SHOTS_PASS); }},
	{"altmode", "tex_bit", [](CEntity& entity, CScript& settings) { entity.SetTexBits(settings.ReadInt()); }},
	{"trace_water", nullptr, [](CEntity& entity, CScript&) { entity.m_dwState |= ESB_TRACE_WATER; }},
};

template <size_t count>
static void ApplySettings(CEntity& entity, CScript& settings, const Setting (&rows)[count]) {
	for (const Setting& row : rows) {
		if (settings.FindKeyword(row.keyword, true) || (row.otherKeyword && settings.FindKeyword(row.otherKeyword, true))) {
			row.apply(entity, settings);
		}
	}
}

void CEntity::SetMaterial(const char* name) {
	CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
	SetPhysicSurface(surfaces ? surfaces->FindSurface(name) << 8 : 0);
}

// --- The model

static void RegisterModelFile(CEntity& entity, const char* name) {
	ResName file;
	file.Set(name);
	entity.nModel = gm->pCM->RegisterModel(&file);
	if (entity.nModel == -1) {
		gm->Error(1, "Can't load model %s", name);
	}
	entity.m_pModel = gm->pWorld->GetModel(entity.nModel);
}

// Reads the model that the "model" line names. The place comes from the level object, if there is one. False when the place
// is in no room.
static bool ReadModel(CEntity& entity, CScript& settings, IModel* object) {
	const TShortString name = ReadQuoted(settings);
	im->Checkpoint("before gm->pCM->RegisterModel( '%s' );", name.text);
	RegisterModelFile(entity, name.text);
	im->Checkpoint("after gm->pCM->RegisterModel( '%s' );", name.text);
	if (object) {
		object->GetTransform(&entity.origin, &entity.angles);
		entity.room = object->GetRoom();
		if (entity.room == -1) {
			gm->Error(1, "Object '%s' is not in any room", object->GetName());
			return false;
		}
	}
	if (g_developer) {
		gm->DPrintf("Initializing model %s", entity.m_pModel ? entity.m_pModel->GetName() : "<NULL>");
	}
	RunModelInitServer(&entity, entity.nModel);
	entity.ReadInitServer(&settings);
	return true;
}

// The class has given the entity a model of the level, which determines everything else: name, place, box and room.
static void TakeLevelModel(CEntity& entity, CScript& settings) {
	IModel& model = *entity.m_pModel;
	ResName id;
	id.length = FormatText(id.text, sizeof id.text, "*%08X", u32(model.GetId()));
	gm->pCM->RegisterModel(&id);
	QVec3 place;
	QEuler turn;
	model.GetTransform(&place, &turn);
	entity.SetName(model.GetName(), false);
	entity.nModel = model.GetId();

	BBox bounds;
	model.GetBounds(1, &bounds);
	place = BBoxCenter(bounds);
	entity.PutAt(place, turn, BBoxMoved(bounds, -place));
	entity.room = model.GetRoom();
	if (!RunModelInitServer(&entity, entity.nModel)) {
		entity.ReadInitServer(&settings);
	}
}

static void PlaceOnGround(CEntity& entity) {
	static constexpr f32 DEPTH = 100000.0f;
	static constexpr f32 ITEM_HEIGHT = 200.0f;
	const BBox box = {{-10, entity.localBox.min.y, -10}, {10, entity.localBox.max.y, 10}};
	TraceResult ground;
	g_pEM->TraceEx(&ground, &entity, entity.origin, entity.origin - QVec3{0, DEPTH, 0}, box, 0, 0, true);
	if (ground.startSolid || ground.allSolid) {
		return;
	}
	entity.origin = ground.end;
	if (entity.m_dwType == ET_ITEM) {
		entity.origin.y += ITEM_HEIGHT;
	}
}

// Sets what depends on the model, and on whether it can move.
static void SettleModel(CEntity& entity) {
	if (!entity.m_pModel || entity.m_pModel->GetPartCount(0) == 0) {
		entity.dwFlags |= EF_NO_MODEL_ANIMATION;
	}
	entity.DropWorldBox();
	entity.m_dwState &= ~ESB_LEVEL_MODEL;
	if (entity.HasLevelModel() && !(entity.dwFlags & EF_NO_MODEL_ANIMATION)) {
		entity.m_dwState |= ESB_LEVEL_MODEL;
	}
}

void CEntity::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	ApplySettings(*this, *settings, SETTINGS_BEFORE_MODEL);

	if (m_pModel) {
		TakeLevelModel(*this, *settings);
	} else if (settings->FindKeyword("model", true) && !ReadModel(*this, *settings, object)) {
		return;
	}
	if (settings->FindKeyword("place_on_ground", true)) {
		PlaceOnGround(*this);
	}
	SettleModel(*this);

	for (bool found = settings->FindKeyword("triggedby", true); found; found = settings->FindKeyword("triggedby", false)) {
		ReadTriggerLink(settings);
	}
	ApplySettings(*this, *settings, SETTINGS_AFTER_MODEL);
	ReadRoomLinks(settings);
}

void ReadSettings(CEntity& entity, std::string_view text) {
	CScript settings(text);
	entity.ReadPropertiesFromScript(&settings, nullptr);
}

void ReadModelSetting(CEntity& entity, const char* file) {
	MUST(!entity.m_pModel); // it would be taken for a model of the level
	ReadSettings(entity, std::string("model '") + file + "'");
}

void CEntity::RunInitServer(const TShortString& modelName) {
	ReleaseModel();
	m_pModel = nullptr;
	nModel = -1;

	// Clients remove the marks on the old model.
	gm->SendClientFX(ClientFXRecord(EFX_REMOVEMARKS, dwNumber));

	for (TAnimChannelState& channel : channels) {
		channel.animation = 0;
	}
	RegisterModelFile(*this, modelName.text);
	dwFlags &= ~EF_NO_MODEL_ANIMATION;
	SettleModel(*this);
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	m_nTagStamp = -1;
	// The new model has different bones and tags.
	const bool hadTags = m_pTags;
	DeleteObject(m_pTags);
	if (hadTags) {
		InitTagArray();
	}
	RunModelInitServer(this, nModel);
}

i32 CEntity::ReadPhysicShadow(CScript* settings, const char* name) {
	enum Result { TAKEN = 0, NO_SHADOW = 1, NO_NAME = 2 };
	TShortString shadow;
	shadow.Set(name);
	if (settings->FindKeyword("physicshadow", true)) {
		shadow = ReadQuoted(*settings);
	}
	if (shadow.IsEmpty()) {
		return NO_NAME;
	}
	CPhysicShadow* mover = GetMover();
	if (!mover) {
		return NO_SHADOW;
	}
	mover->SetTemplate(shadow.text);
	return TAKEN;
}

// --- Rooms that the entity is seen from, or that it also counts as standing in

static void LinkToNamedRoom(CEntity& entity, const char* keyword, const char* roomName, RoomViewList list) {
	const i32 room = g_pEM->FindRoomByName(roomName);
	if (room != -1) {
		g_pEM->m_Rooms[room].AddViewLink(&entity, list);
		return;
	}
	static const char MESSAGE[] = "Entity %d[%d]:%s - token '%s' - unknow room name %s";
	const i32 uid = i32(entity.m_nUID);
	if (game_popup_inroomlist_error) {
		gm->Warning(0x10, MESSAGE, uid, entity.dwNumber, entity.GetPrintName(), keyword, roomName);
	} else {
		gm->Printf(MESSAGE, uid, entity.dwNumber, entity.GetPrintName(), keyword, roomName);
	}
}

void CEntity::ReadRoomLinks(CScript* settings) {
	for (bool found = settings->FindKeyword("viewed_from", true); found; found = settings->FindKeyword("viewed_from", false)) {
		LinkToNamedRoom(*this, "viewed_from", ReadName(*settings).text, RVL_VIEWED_FROM);
	}
	for (bool found = settings->FindKeyword("locatein", true); found; found = settings->FindKeyword("locatein", false)) {
		LinkToNamedRoom(*this, "locatein", ReadQuoted(*settings).text, RVL_LOCATED_IN);
	}
}

// --- A table of a level script

// The script's call stack, one line for each call.
static std::string GetScriptCalls() {
	std::string calls;
	for (i32 level = 1; g_pLuaScript; level++) {
		const char* where = g_pLuaScript->Where(level);
		if (!*where) {
			break;
		}
		calls += where;
		calls += '\n';
	}
	return calls;
}

i32 FindRoomOfTable(const CLuaValue& table) {
	const CLuaValue value = table.GetField("room");
	const char* name = value.IsString() ? value.ToString() : "";
	const i32 room = g_pEM->FindRoomByName(name);
	if (room == -1) {
		gm->Error(1, "Full pipiska: Actor has not any room ( input room name %s )", name);
	}
	return room;
}

static void CheckRoom(CEntity& entity) {
	if (entity.room != -1 && !BBoxOverlaps(*entity.GetWorldBox(), g_pEM->m_Rooms[entity.room].m_RoomBox)) {
		gm->Warning(0x10, "Entity '%s' has room '%s', but this room change name or place\n%s", entity.GetPrintName(), entity.GetRoomName(),
		            GetScriptCalls().c_str());
	}
}

void CEntity::InitFromScriptTable(const CLuaValue& table) {
	if (const CLuaValue name = table.GetField("name"); name.IsString()) {
		SetName(name.ToString(), false);
	}
	if (const QVec3* position = table.GetField("origin").GetObject<QVec3>()) {
		SetOrigin(*position);
	}
	if (const QEuler* euler = table.GetField("euler").GetObject<QEuler>()) {
		SetEuler(*euler);
	}
	room = FindRoomOfTable(table);
	CheckRoom(*this);
	const QVec3* min = table.GetField("minbbox").GetObject<QVec3>();
	const QVec3* max = table.GetField("maxbbox").GetObject<QVec3>();
	if (min && max) {
		SetLocalBox({*min, *max});
	}

	const CLuaValue properties = table.GetField("udp"), model = table.GetField("mifname");
	std::string_view text;
	if (properties.IsString()) {
		SetPropertyText(properties.ToString());
		text = properties.ToString();
	}
	std::string withModel;
	if (model.IsString()) {
		text = withModel = std::string(text) + "\nmodel '" + model.ToString() + "'";
	}
	if (const CLuaValue animation = table.GetField("animname"); animation.IsString()) {
		Post(MakeEvent(ET_SetAnim, animation.ToString()));
	}
	if (text.empty()) {
		return;
	}
	ReadSettings(*this, text);
	im->Checkpoint("after ReadPropertiesFromScript '%s'", text.data());
}

void CEntity::SetPropertyText(const char* text) {
	AssignOwnedText(m_pszPropertyText, text && *text ? text : nullptr, TAG_LEVEL);
}
