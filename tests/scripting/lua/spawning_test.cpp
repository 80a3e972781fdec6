#include <doctest/doctest.h>

#include <cstring>

#include "game/core/game_clock.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/entities/fake_object.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"
#include "tests/scripting/lua/script_game.h"

struct SpawnGame : FunctionGame {
	template <class Type = CEntity>
	Type* Find(const char* name) {
		Type* found = dynamic_cast<Type*>(g_pEM->FindEntityByName(name));
		REQUIRE(found);
		return found;
	}
};

static bool IsBox(const BBox& box, QVec3 min, QVec3 max) {
	return std::memcmp(&box.min, &min, sizeof min) == 0 && std::memcmp(&box.max, &max, sizeof max) == 0;
}

TEST_CASE("Sounds that scripts place") {
	SpawnGame game;
	game.StartLevel("room r1\nvolume 50000 0 -500  51000 1000 500\n");
	Listener* lamp = game.AddListener("lamp01");

	game.Run("SpawnSound('lamp_hum:lamp01', QVec3:new(1, 2, 3), 'r1', '', 'hum.wav', true, 'r1')");
	CSound* hum = game.Find<CSound>("lamp_hum");
	CHECK(hum->origin.y == 2);
	CHECK(IsBox(hum->localBox, {-100, -100, -100}, {100, 100, 100}));
	CHECK((hum->m_dwState & 0x4000));
	CHECK(hum->room == 1);
	CHECK(hum->GetRoomListText(false) == std::string("r1"));
	CHECK(hum->nLoopSound == hum->GetSoundHandle());
	CHECK(hum->GetWaveName() == std::string("hum.wav"));
	lamp->ProcessQueue(true);
	REQUIRE(lamp->heard.size() == 1);
	CHECK(lamp->heard[0]->id == 207);
	CHECK(lamp->heard[0]->args.GetString(0) == std::string("lamp_hum"));
	lamp->heard.clear();

	game.recorder.Clear();
	game.Run("SpawnSound('a:', QVec3:new(0), 'hall', '', 'hum.wav', false, '') SpawnSound('b', QVec3:new(0), 'hall', '', '', true, '')");
	CHECK(game.Lines() == "");
	CHECK(game.Find("a")->nLoopSound == -1);
	game.Run("SpawnSound(string.rep('n', 300) .. ':moon:sun', QVec3:new(0), 'cellar', '', 'hum.wav', true, '')");
	CHECK(game.recorder.Has(LogKind::Error, "Can't find entity moon:sun to link sound!"));
	CHECK(game.recorder.Has(LogKind::Error, "Full pipiska: sound has not any room ( input room name cellar )"));
	game.Find(std::string(127, 'n').c_str());
}

TEST_CASE("Triggers that scripts place") {
	SpawnGame game;
	game.StartLevel();
	game.Run(
		"SpawnTriggerSndEd(QVec3:new(0, 0, 0), QVec3:new(10, 20, 30), nil, 'hall', 'plate', '', '', -1, 6, -5, string.rep('t', 200), '')");
	CTrigger* plate = game.Find<CTrigger>("plate");
	CHECK(plate->origin.x == 5);
	CHECK(plate->origin.y == 10);
	CHECK(plate->origin.z == 15);
	CHECK(IsBox(plate->localBox, {-5, -10, -15}, {5, 10, 15}));
	CHECK(plate->m_fPeriod == 0);
	CHECK(plate->m_fDamageAmount == 0);
	CHECK(plate->m_dwActivators == 6);
	CHECK(plate->m_sTrackName.length == 127);
	CHECK(plate->m_nTriggerType == TRT_MULTI);
	CHECK(game.Lines() == "");
}

TEST_CASE("Entities from tables") {
	SpawnGame game;
	game.StartLevel();
	game.Run("t = {entity_type = 'dummy', name = 'stone', origin = QVec3:new(1, 2, 3), euler = QEuler:new(0, 90, 0), room = 'hall',"
	         "minbbox = QVec3:new(-1), maxbbox = QVec3:new(1)}");
	CHECK(game.Ask("SpawnEntity('t') == g_pEM:FindEntityByName('stone')") == "true");
	CEntity* stone = game.Find("stone");
	CHECK(stone->m_dwType == ET_DUMMY);
	CHECK((stone->m_dwState & 0x4000));
	CHECK(stone->angles.heading == 90);
	CHECK(stone->m_nListRoom == 0);
	CHECK(IsBox(stone->localBox, {-1, -1, -1}, {1, 1, 1}));

	CHECK(game.Ask("SpawnEntity('nothing') .. SpawnEntity('ET_DUMMY') .. SpawnEntity()") == "409540954095");
	CHECK(game.recorder.Has(LogKind::Print, "Lua warning: table nothing"));
	game.Run("p = {entity_type = 'trigger', name = 'plate'} SpawnEntity('p')");
	CHECK(game.recorder.Has(LogKind::Error, "has not any room"));
	game.Run("t.entity_type = nil");
	CHECK(game.Ask("SpawnEntity('t')") == "4095");
	game.Run("t.entity_type = 'physicitem' t.mifname = 'models/none.mif'");
	CHECK(game.Ask("SpawnEntity('t')") == "4095");
	CHECK(game.recorder.Has(LogKind::Warning, "Can't register model 'models/none.mif'"));
	game.Write("models/box.mif", "bounds -1 -1 -1  1 1 1\nanimation default\n");
	CHECK(game.Warns("t.mifname = 'models/box.mif' SpawnEntity('t')", "Can't create item from pool [string \"test\"]:1: "));
}

TEST_CASE("While levels are edited, placeholders stand for scripted entities") {
	SpawnGame game;
	game.StartLevel();
	CEntityEditor editor;
	g_pEntityEditor = &editor;
	game.Run("t = {entity_type = 'monster', name = 'guard', room = 'hall'} SpawnEntity('t')"
	         "u = {name = 'odd'} SpawnEntity('u') w = {entity_type = 'physicitem', name = 'bottle'} SpawnEntity('w')");
	CFakeObject* guard = game.Find<CFakeObject>("guard");
	CHECK(guard->m_dwType == 0x2000);
	CHECK(guard->m_dwRealType == ET_ACTOR);
	CHECK((guard->m_dwState & 0x4000));
	REQUIRE(guard->m_nWakeRecord != -1);
	CHECK(g_pEM->m_WakeList[guard->m_nWakeRecord].wakeTime == GetGameTime() + 5000);
	CHECK(game.Find<CFakeObject>("odd")->m_dwRealType == ET_INVALID_TYPE);
	CHECK(IsBox(game.Find("bottle")->localBox, {-200, -200, -200}, {200, 200, 200}));
	g_pEntityEditor = nullptr;
}

TEST_CASE("A script that clears the level goes on, and its entities come back") {
	SpawnGame game;
	game.Write("levels/hall/lua/hall_obj.lua", R"(
		runs = (runs or 0) + 1
		lamp = {entity_type = "dummy", name = "lamp01", room = "hall"}
		number = SpawnEntity("lamp")
		SpawnSound("hum:lamp01", QVec3:new(1, 2, 3), "hall", "", "hum.wav", true, "")
	)");
	game.StartLevel();
	CHECK(game.Run("all = g_pEM:NumEnts() local e = g_pEM:GetEntity(number) local before = number g_pEM:ClearLevel()"
	               "return runs .. ' ' .. tostring(e:is_dead()) .. tostring(number ~= before)"
	               ".. tostring(g_pEM:FindEntityByName('lamp01') == number)") == "2 truetruetrue");
	game.host.RunFrames(100);
	CHECK(game.Ask("tostring(g_pEM:Exist(number)) .. tostring(g_pEM:NumEnts() == all)") == "truetrue");
}

TEST_CASE("Things to pick up come from their pool") {
	SampleFolder folder;
	TestGame game;
	REQUIRE(game.host.StartLevel("sample") == "");
	REQUIRE(g_pLuaScript->DoString("t = {entity_type = 'physicitem', mifname = 'models/mifs/health/health_medikit_medium.mif',"
	                               "name = 'bandages', origin = QVec3:new(2000, 1000, 3000), room = 'hall'}"
	                               "placed = SpawnEntity('t') t.room, t.name = nil, 'spare' spare = SpawnEntity('t')") == LS_DONE);
	CEntity* placed = g_pEM->GetEntityAt(g_pLuaScript->GetGlobal("placed").ToInteger());
	REQUIRE(placed);
	CHECK(placed->m_dwType == ET_PHYSICITEM);
	CHECK(placed->GetPrintName() == std::string("bandages"));
	CHECK((placed->m_dwState & 0x4000));
	CHECK(placed->room == 0);
	CHECK(!(placed->dwFlags & EF_HIDDEN));
	game.host.RunFrames(5);
	CHECK(placed->origin.x == doctest::Approx(2000));
	const CEntity* spare = g_pEM->FindEntityByName("spare");
	REQUIRE(spare);
	CHECK((spare->dwFlags & EF_HIDDEN));
	CHECK(!game.recorder.Has(LogKind::Error, "room"));
}
