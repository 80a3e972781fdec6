#include <doctest/doctest.h>

#include <algorithm>

#include "engine/breakpoints.h"
#include "game/core/level_state.h"
#include "game/editors/host_tools/editor_interface.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"
#include "tests/entities/setting_game.h"

namespace {

struct EditorGame : SettingGame {
	CEntityEditorInterface& tools = g_EntityEditorInterface;

	EditorGame() {
		LoadLevel("room hall\nvolume 0 0 0  10000 4000 10000\nroom yard\nvolume 10000 0 0  20000 4000 10000\n");
		InitializeAllRooms();
		SetLevelNames("one", "levels/one", "one.map");
		tools.SetExportMode(1);
	}
	~EditorGame() { FlushEntities(); }

	CSound* AddSound(const char* name, const char* wave, const QVec3& at, i32 room) {
		CSound* sound = static_cast<CSound*>(Add(ET_SOUND, at, room));
		sound->SetName(name, false);
		sound->m_dwState |= ESB_ACTIVE | ESB_FROM_SCRIPT;
		tools.SetSoundHandle(sound, gm->pSound->RegisterSoundName(wave));
		return sound;
	}
	CEntity* Join() {
		CEntity* player = Add(ET_PLAYER, {1000, 2000, 3000}, 1);
		em.m_pClients->GetRecord(0).entity = player;
		em.m_pClients->SetInUse(0, true);
		return player;
	}
};

} // namespace

TEST_CASE("sounds placed by the editor are written as a script that places them again") {
	EditorGame game;
	game.AddSound("wind", "sounds\\amb\\wind.wav", {10, 20.5f, -3.25f}, 0);
	game.AddSound("a \"b\" \\ c\n", "hum", {}, 1)->m_dwState &= ~ESB_ACTIVE;
	game.AddSound("of the level", "hum", {}, 1)->m_dwState &= ~ESB_FROM_SCRIPT;
	game.tools.DeleteEntity(game.AddSound("deleted just now", "hum", {}, 1));
	CEntity* car = game.Add(ET_DUMMY);
	car->SetName("car", false);
	game.AddSound("engine", "hum", {}, 1)->m_Link = car->GetRef();
	CHECK(game.tools.ExportScripts() == 1);
	CHECK(game.TestFolder::Read("levels/one/lua/one_snd.lua") ==
	      "SpawnSound( \"wind\", QVec3:new(10.00, 20.50, -3.25), \"hall\", \"\", \"sounds/amb/wind.wav\", true, \"\" );\n"
	      "SpawnSound( \"a \\\"b\\\" \\\\ c\\n\", QVec3:new(0.00, 0.00, 0.00), \"yard\", \"\", \"hum\", false, \"\" );\n"
	      "SpawnSound( \"engine:car\", QVec3:new(0.00, 0.00, 0.00), \"yard\", \"\", \"hum\", true, \"\" );\n");

	SetLevelNames("one", "../outside", "one.map");
	game.tools.ExportScripts();
	CHECK(game.Printed("Can't open file '../outside/lua/one_snd.lua'"));
}

TEST_CASE("the tools find and name entities") {
	EditorGame game;
	CEntityEditorInterface& tools = game.tools;
	CEntity* first = game.AddSound("sound_1", "hum", {}, 0);
	CEntity* second = game.AddSound("sound_0", "hum", {}, 1);
	CEntity* unnamed = game.Add(ET_DUMMY);

	CHECK(tools.FindEntity("sound_0", nullptr) == second);
	CHECK(tools.FindEntity("sound_0", "yard") == second);
	CHECK(tools.FindEntity("sound_0", "hall") == nullptr);
	CHECK(tools.FindEntity("UNNAMED", "hall") == unnamed);
	CHECK_FALSE(game.Printed("Can't find room"));
	CHECK(tools.FindEntity("sound_0", "attic") == nullptr);
	CHECK(game.Printed("Can't find room attic!"));

	std::vector<CEntity*> walked;
	CEntity* entity = nullptr;
	for (i32 iterator = 0; tools.NextEntity(&iterator, &entity);) {
		walked.push_back(entity);
	}
	CHECK(walked == std::vector<CEntity*>{first, second, unnamed});

	TShortString name;
	CHECK(tools.MakeUniqueName(first, &name));
	CHECK(name.text == std::string("sound_2"));
	CHECK(tools.MakeUniqueName(unnamed, &name));
	CHECK(name.text == std::string("invalid_0"));
	CHECK(tools.RenameEntity(first, "sound_1"));
	CHECK_FALSE(tools.RenameEntity(first, "sound_0"));
	CHECK(game.Printed("Entity with name 'sound_0' already exist"));
	CHECK(tools.RenameEntity(first, "bell"));
	CHECK(tools.GetEntityName(first) == std::string("bell"));
}

TEST_CASE("the tools make, place and change entities") {
	EditorGame game;
	CEntityEditorInterface& tools = game.tools;
	CHECK(tools.CreateEntity("trigger") == nullptr);
	game.Join();
	CEntity* trigger = tools.CreateEntity("trigger");
	REQUIRE(trigger);
	CHECK(tools.GetEntityName(trigger) == std::string("trigger_0"));
	CHECK(tools.IsPlacedByEditor(trigger));
	CHECK(trigger->m_nListRoom == 1);
	BBox box;
	CHECK(tools.GetEntityWorldBox(trigger, &box));
	CHECK(box.min.x == 750);
	CHECK(box.max.z == 3250);

	const f32 damage = -5;
	CHECK(tools.SetTriggerSettings(trigger, nullptr, "lamp", nullptr, &damage, nullptr, nullptr));
	const char* variable = nullptr;
	f32 period = 0, read = 1;
	CHECK(tools.GetTriggerSettings(trigger, nullptr, &variable, nullptr, &read, &period, nullptr));
	CHECK(variable == std::string("lamp"));
	CHECK(read == 0);
	CHECK(period == 0.005f);

	const i32 queued = trigger->GetQueuedCount();
	CHECK(tools.SetEntityActive(trigger, !tools.IsEntityActive(trigger)));
	CHECK(tools.SetEntityActive(trigger, tools.IsEntityActive(trigger)));
	CHECK(trigger->GetQueuedCount() == queued + 1);

	CEntity* ragdoll = game.Add(ET_RAGDOLL);
	CHECK_FALSE(tools.SetEntityWorldBox(ragdoll, &box));
	CHECK(tools.GetClassName(0x201) == std::string("CEntity"));
	CHECK(tools.GetClassName(0x200) == std::string("CSound"));

	trigger->SetFlags(false, EF_NOT_SOLID);
	const QVec3 start = {1000, 2000, -9000}, end = {1000, 2000, 9000};
	CHECK(tools.PickEntity(&start, &end, 0) != nullptr);
	const QVec3 away = {1000, 3900, -9000};
	const QVec3 farEnd = {1000, 3900, 9000};
	CHECK(tools.PickEntity(&away, &farEnd, 0) == nullptr);
}

TEST_CASE("entities that are gone, and rooms that never were, are answered like none") {
	EditorGame game;
	CEntityEditorInterface& tools = game.tools;
	CEntity* gone = game.Add(ET_SOUND);
	game.Remove(gone->dwNumber);
	i32 rooms[1];
	BBox box;
	for (CEntity* entity : {gone, static_cast<CEntity*>(nullptr)}) {
		CHECK(tools.GetEntityName(entity) == std::string());
		CHECK(tools.GetEntityIndex(entity) == NO_ENTITY);
		CHECK(tools.GetEntityType(entity) == 0);
		CHECK(tools.GetEntitySound(entity) == 0);
		CHECK(tools.GetSoundEntityHandle(entity) == -1);
		CHECK_FALSE(tools.SetEntityActive(entity, 1));
		CHECK_FALSE(tools.GetEntityWorldBox(entity, &box));
		CHECK(tools.GetEntityRoomFlags(entity, rooms, false) == 0);
		tools.DeleteEntity(entity);
		tools.MovePlayerToEntity(entity);
	}
	CHECK(tools.GetRoomName(2) == std::string());
	CHECK_FALSE(tools.GetRoomBox(-1, &box));
	CHECK(tools.GetRoomBox(0, &box));
	CHECK(box.max.y == 5000);
	CHECK(tools.GetChosenEntity() == nullptr);
	CHECK(tools.GetBreakpoints()->head == -1);
}

TEST_CASE("the tools are told of the kinds of entities") {
	EditorGame game;
	auto& types = game.host.services.types.types;
	types.clear();
	CHECK(game.tools.RegisterTypes() == 0);
	CHECK(game.tools.IsTypesRegistered());
	const auto find = [&types](const char* name) {
		const auto found = std::find_if(types.begin(), types.end(), [name](const auto& type) { return type.name == name; });
		REQUIRE(found != types.end());
		CHECK(found->finished);
		return *found;
	};
	CHECK(find("CEntityState").size == 316);
	CHECK(find("CEntityState").properties[0].offset == 32);
	CHECK(find("CSound").base == "CEntity");
	CHECK(find("TEntityType").values.front() == std::pair<std::string, i32>("player", 4));
	CHECK(find("TTriggerType").values.back() == std::pair<std::string, i32>("manualdelay", 11));
}
