// Makes entities. Each gets its properties as text, like an object of a level.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/trace_records.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/console/command_tools.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/composite_physic.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/world/physic_cvars.h"

static std::string ModelFile(const char* model) {
	return std::string("models/") + model + ".mif";
}

static std::string ModelProperty(const char* model) {
	return "model '" + ModelFile(model) + "'";
}

void Cmd_spawn(CVarsContainer& words) {
	static constexpr f32 AHEAD = 1000;
	if (!HasWords(words, 2, "spawn <file.mif> <animation_name>")) {
		return;
	}
	const char *model = words.GetString(1), *animation = words.GetString(2);
	if (g_developer) {
		gm->DPrintf("tolvar.dll : spawn %s %s", model, animation);
	}
	CEntity* player = FindCommandEntity();
	if (!player) {
		gm->Printf("%s", gm->GetCommandClient() == -1 ? "Invalid client" : "Client has not been spawned");
		return;
	}
	if (!HasModel(model)) {
		return;
	}
	QVec3 forward;
	player->GetForward(forward);
	const QVec3 place = player->origin + forward * AHEAD;
	CEntity* dummy = g_pEM->SpawnEntityAt(ET_PROJECTILE, player, &place);
	if (!dummy) {
		return;
	}
	ReadSettings(*dummy, std::string("model '") + model + "' projectile_type body invulnerable lifetime -1 forced_anim " + animation);
	dummy->SetName(MakeText("Dummy#%d", dummy->dwNumber).text, false);
	dummy->room = player->room;
	g_pEM->LinkToRooms(dummy);
}

// --- At a place, in the form that playerpos prints

// Otherwise a room that the level doesn't have would be created.
static bool HasRoom(const CVarsContainer& words, i32 word, const char* usage) {
	const i32 room = words.GetInt(word);
	const bool exists = room >= -1 && room < g_pEM->m_nRooms;
	if (!exists) {
		gm->Printf("%s", usage);
	}
	return exists;
}

// With or without commas. Fewer or more than three numbers would put the entity in the wrong place.
static bool ReadPlace(const CVarsContainer& words, i32 word, const char* usage, QVec3& place) {
	std::string text = words.GetString(word);
	std::ranges::replace(text, ',', ' ');
	CEventVar numbers(text.c_str());
	numbers.DetectType();
	if (numbers.type != EVT_VECTOR) {
		gm->Printf("%s", usage);
		return false;
	}
	place = numbers.GetVector();
	return true;
}

static CEntity* CreateAbove(u32 type, const CVarsContainer& words, const char* usage) {
	static constexpr f32 RAISE = 10;
	if (!HasWords(words, 3, usage)) {
		return nullptr;
	}
	if (!g_pGroundNodes) {
		gm->Printf("Node system not loaded!");
		return nullptr;
	}
	QVec3 place;
	if (!ReadPlace(words, 2, usage, place) || !HasRoom(words, 3, usage) || !HasModel(ModelFile(words.GetString(1)))) {
		return nullptr;
	}
	CEntity* entity = g_pEM->Create(type);
	if (entity) {
		entity->SetOrigin(place + QVec3{0, RAISE, 0});
	}
	return entity;
}

void Cmd_spawn_monster(CVarsContainer& words) {
	CEntity* monster = CreateAbove(ET_ACTOR, words, "spawn_monster <mif_name> (x, y, z) <room_number> [ai_script_name] [name]");
	if (!monster) {
		return;
	}
	std::string properties = ModelProperty(words.GetString(1));
	if (*words.GetString(4)) {
		properties += std::string(" \ninitserver \n { \n  actorscript ") + words.GetString(4) + " \n } ";
	}
	ReadSettings(*monster, properties);
	monster->room = words.GetInt(3);
	if (*words.GetString(5)) {
		monster->SetName(words.GetString(5), false);
	}
	gm->Printf("Monster %d spawned, name %s", monster->dwNumber, monster->GetPrintName());
	g_pEM->LinkToRooms(monster);
	if (g_pAIManager) {
		g_pAIManager->AssignMasters();
	}
}

void Cmd_spawn_item(CVarsContainer& words) {
	if (CEntity* item = CreateAbove(ET_ITEM, words, "spawn_item <mif_name> (x, y, z) <room_number>")) {
		item->room = words.GetInt(3);
		g_pEM->LinkToRooms(item);
		ReadSettings(*item, ModelProperty(words.GetString(1)));
		gm->Printf("Item spawned");
	}
}

void Cmd_spawn_marker(CVarsContainer& words) {
	static constexpr char USAGE[] = "Error: some arguments were not defined";
	static constexpr f32 HALF_SIZE = 200;
	QVec3 place;
	if (!HasWords(words, 3, USAGE) || !ReadPlace(words, 1, USAGE, place) || !HasRoom(words, 2, USAGE)) {
		return;
	}
	CEntity* marker = g_pEM->Create(ET_ITEM);
	if (!marker) {
		gm->Printf("Error: cant create entity");
		return;
	}
	marker->SetOrigin(place);
	marker->room = words.GetInt(2);
	marker->SetName(words.GetString(3), false);
	marker->SetLocalBox({{-HALF_SIZE, -HALF_SIZE, -HALF_SIZE}, {HALF_SIZE, HALF_SIZE, HALF_SIZE}});
	g_pEM->LinkToRooms(marker);
}

// --- Physics objects, in front of the debugged entity

enum PhysicKind : i32 {
	PHK_SIMPLE,
	PHK_COMPOSITE,
	PHK_SYSTEM, // bodies with joints
	PHK_RAGDOLL,
	PHK_CONSTRUCTION
};

// The place for a system: on the ground, or in the air if there is no ground.
static Placement PlaceSystem(CEntity& viewer, const QVec3& above, const QVec3& forward, const QVec3& raise) {
	static constexpr f32 DEPTH = 10000;
	const TraceResult ground = TraceLevel(above, above - QVec3{0, DEPTH, 0});
	if (ground.startSolid || ground.fraction >= 1) {
		return {above + raise, VectorToAngles(forward)};
	}
	return {ground.end + raise, viewer.angles};
}

// The shapes of a composite are in the file that its model names, or in another one.
static void SpawnPhysicObject(u32 type, const QVec3& place, i32 room, const char* model, const char* shapesFile = "") {
	CEntity* object = HasModel(ModelFile(model)) ? g_pEM->Create(type) : nullptr;
	if (!object) {
		return;
	}
	object->MarkFromMap();
	object->SetOrigin(place);
	object->room = room;
	g_pEM->LinkToRooms(object);
	ReadSettings(*object, ModelProperty(model) + (*shapesFile ? std::string("\ninitserver {\nloadphysicfile ") + shapesFile + "\n}" : ""));
	if (type == ET_COMPOSITEPHYSIC && static_cast<CCompositePhysic*>(object)->m_nParts == 0) {
		gm->Printf("Can't spawn %s without shapes", model);
		object->Delete();
		return;
	}
	gm->Printf("Physic spawned");
}

void Cmd_spawn_physic(CVarsContainer& words) {
	static constexpr char USAGE[] = "spawn_item <mif_name>";
	static constexpr f32 AHEAD = 2000, ABOVE = 2000;
	if (!MayReachOthers() || !HasWords(words, 1, USAGE)) {
		return;
	}
	CEntity* viewer = GetDebugEntity();
	if (!viewer) {
		gm->Printf("can't find debug entity");
		return;
	}
	const char* model = words.GetString(1);
	QVec3 forward;
	viewer->GetForward(forward);
	const QVec3 above = viewer->origin + forward * AHEAD + QVec3{0, ABOVE, 0};
	const QVec3 raise = {0, game_physic_spawn_upward.Float(), 0};
	const i32 kind = words.count > 2 ? words.GetInt(2) : i32(PHK_CONSTRUCTION);
	switch (kind) {
	case PHK_SIMPLE: SpawnPhysicObject(ET_SIMPLEPHYSIC, above + raise, viewer->room, model); break;
	case PHK_COMPOSITE: SpawnPhysicObject(ET_COMPOSITEPHYSIC, above + raise, viewer->room, model, words.GetString(3)); break;
	case PHK_RAGDOLL: SpawnPhysicObject(ET_RAGDOLL, above + raise, viewer->room, model); break;
	case PHK_SYSTEM:
	case PHK_CONSTRUCTION: {
		const Placement place = PlaceSystem(*viewer, above, forward, raise);
		if (kind == PHK_SYSTEM) {
			CPhysicSystem::Spawn(model, viewer->room, place.position, place.angles, nullptr);
		} else {
			CPhysicSystem::SpawnEntities(model, viewer->room, place.position, place.angles, nullptr, nullptr);
		}
		break;
	}
	default: gm->Printf("%s", USAGE);
	}
}
