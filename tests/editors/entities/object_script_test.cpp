// The level's objects as a script: written, loaded, and made real again.
#include "game/editors/host_tools/editor_interface.h"
#include "game/objects/piro_patron.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"
#include "tests/editors/entities/editing_game.h"

static constexpr char TRIGGER_LINE[] =
	"ent_table={entity_type=\"trigger\";origin=QVec3:new(100.000, 250.000, -300.000);euler=QEuler:new(0.00, 0.00, 0.00);room=\"hall\";"
	"minbbox=QVec3:new(-200.000, -200.000, -200.000);maxbbox=QVec3:new(200.000, 200.000, 200.000);type=\"multi\";effect=\"none\";"
	"objectmask=\"monster player \";} SpawnEntity(\"ent_table\");free(ent_table);ent_table=nil;\n";

TEST_CASE("A placed trigger becomes a line of the level's script, and a real one at the next start") {
	EditingGame game;
	game.Begin();
	game.StandAt({100, 50, -300});
	game.Ask("addentity trigger");
	game.Ask("saveeditorsentities new.lua");
	CHECK(game.Read("new.lua") == TRIGGER_LINE);

	game.Objects().at(0)->SetName("a\"b\\c", false);
	game.Objects().at(0)->SetPropertyText("damage 5\r\n\tperiod \"2\"");
	game.Ask("addentity trigger");
	game.host.RunFrames(1);
	CFakeObject* second = game.Objects().at(1);
	g_pEntityEditor->DeleteEntity(second->dwNumber); // gone at once for the script, though not yet from the level
	game.Ask("saveeditorsentities");
	game.Ask("endeditentities");
	game.Restart();
	const CTrigger* trigger = game.Find<CTrigger>("a\"b\\c");
	CHECK(trigger->m_dwType == ET_TRIGGER);
	CHECK(trigger->m_nTriggerType == TRT_MULTI);
	CHECK(trigger->m_dwActivators == (ET_ACTOR | ET_PLAYER));
	CHECK(trigger->m_pszPropertyText == std::string("damage 5\n\tperiod \"2\""));
	CHECK(game.CountKind(ET_TRIGGER) == 1);
}

TEST_CASE("The level's objects are written as they were read, also a kind that the editor can't add") {
	static constexpr char BARREL_LINE[] =
		"ent_table={entity_type=\"destructible\";name=\"keg\";origin=QVec3:new(21000.000, 0.000, 9000.000);euler=QEuler:new(0.00, 90.00, "
		"0.00);room=\"yard\";minbbox=QVec3:new(-300.000, 0.000, -300.000);maxbbox=QVec3:new(300.000, 900.000, 300.000);"
		"mifname=\"models/mifs/objects/barrel.mif\";} SpawnEntity(\"ent_table\");free(ent_table);ent_table=nil;\n";
	static constexpr char SCRIPT[] = "levels/sample/lua/sample_obj.lua";
	SampleCopy sample;
	const std::string before = sample.folder.Read(SCRIPT) + BARREL_LINE;
	sample.folder.Write(SCRIPT, before);
	TestGame game;
	REQUIRE(game.host.StartLevel("sample") == "");
	game.host.RunFrames(5);
	game.host.commands.Run(-1, "startdebug");
	game.host.commands.Run(-1, "begineditentities");
	game.host.commands.Run(-1, "loadeditorsentities");
	game.host.RunFrames(200);
	game.host.commands.Run(-1, "saveeditorsentities written.lua");
	CHECK(sample.folder.Read("written.lua") == before.substr(before.find("ent_table")));
}

TEST_CASE("A script is loaded when the old objects are gone, and nothing is written until then") {
	EditingGame game;
	game.Write("new.lua", TRIGGER_LINE);
	game.Write("other.lua", std::string(TRIGGER_LINE) + TRIGGER_LINE);
	game.Begin();
	// The level's own script stays until its objects are in the editor, where a mistake in it keeps them out.
	game.Write("levels/hall/lua/hall_obj.lua", "SpawnEntity(");
	game.Ask("saveeditorsentities");
	CHECK(game.recorder.Has(LogKind::Warning, "isn't written over before loadeditorsentities has succeeded"));
	game.Ask("loadeditorsentities");
	game.Run(4000);
	game.Ask("saveeditorsentities");
	CHECK(game.Read("levels/hall/lua/hall_obj.lua") == "SpawnEntity(");

	game.Ask("addentity trigger");
	CHECK(game.Ask("loadeditorsentities missing.lua") == "Can't open file missing.lua\n");
	CHECK(game.Objects().size() == 1);

	game.Ask("loadeditorsentities other.lua");
	CHECK(game.Objects().empty());
	game.Run(1000);
	game.Ask("loadeditorsentities new.lua");
	game.Ask("saveeditorsentities new.lua");
	CHECK(game.recorder.Has(LogKind::Warning, "'new.lua' isn't written"));
	game.Run(150 * 20);
	CHECK(game.Objects().empty());
	game.Frame(20);
	CHECK(game.Objects().size() == 1);
	game.Run(4000);
	CHECK(game.Objects().size() == 1);

	game.Ask("saveeditorsentities ../outside.lua");
	CHECK(game.recorder.Has(LogKind::Warning, "Can't open file '../outside.lua'"));
	game.Ask("endeditentities");
	game.Run(100);
	game.Ask("loadeditorsentities other.lua");
	CHECK(game.Objects().empty());
	CHECK(game.CountKind(ET_TRIGGER) == 2);
}

TEST_CASE("The host's tools get the real objects as calls of the level's own functions") {
	EditingGame game;
	game.Write("models/lamp.mif", "bounds -1 -1 -1  1 1 1\nanimation glow\n");
	const auto add = [&](u32 type, const char* name) -> CEntity& {
		CEntity* entity = game.em.Create(type);
		REQUIRE(entity);
		entity->m_dwState |= ESB_FROM_SCRIPT;
		entity->SetName(name, false);
		entity->PutAt({1, 2.5f, -3}, {10, 20, 30}, {{-4, -5, -6}, {4, 5, 6}});
		entity->room = 0;
		game.em.LinkToRooms(entity);
		return *entity;
	};
	add(ET_DUMMY, "");
	auto& trigger = static_cast<CTrigger&>(add(ET_TRIGGER, "t"));
	trigger.m_fPeriod = 1.5f;
	trigger.m_fDamageAmount = 7;
	auto& charge = static_cast<CPiroPatron&>(add(ET_PIROPATRON, "c\"4"));
	charge.SetEffect("none");
	charge.m_fDamage = 12;
	CEntity& lamp = add(ET_ANIMOBJECT, "lamp");
	lamp.RunInitServer({.length = 15, .text = "models/lamp.mif"});
	add(ET_SOUND, "hum");

	CEntityEditor editor;
	const std::string box = "QVec3:new(1.00, 2.50, -3.00), QVec3:new(-4.00, -5.00, -6.00), QVec3:new(4.00, 5.00, 6.00), ";
	editor.WriteSpawnCalls("calls.lua");
	CHECK(
		game.Read("calls.lua") ==
		"SpawnMarker( " + box +
			"QEuler:new(10.00, 20.00, 30.00), \"hall\", \"UNNAMED\" );\n"
			"SpawnTrigger( " +
			box +
			"QEuler:new(10.00, 20.00, 30.00), \"hall\", \"t\", \"multi\", \"none\", 1.500, 2054, 7.000 );\n"
			"SpawnPiropatron( " +
			box +
			"\"hall\", \"c\\\"4\", QEuler:new(10.00, 20.00, 30.00), 3000.00, 12.00, \"none\" );\n"
			"SpawnAnimObject( \"models/lamp.mif\", QVec3:new(1.00, 2.50, -3.00), \"hall\", \"lamp\", QEuler:new(10.00, 20.00, 30.00), \"glow\", false );\n"
			"SpawnSound( \"hum\", QVec3:new(1.00, 2.50, -3.00), \"hall\", \"\", \"\", true, \"\" );\n");

	// While the level is edited, its objects aren't there.
	game.Begin();
	game.Write("levels/hall/lua/hall_obj.lua", "-- old");
	g_EntityEditorInterface.SetExportMode(2);
	g_EntityEditorInterface.ExportScripts();
	CHECK(game.recorder.Has(LogKind::Warning, "scripts have made nothing"));
	add(ET_DUMMY, "new");
	game.Ask("addentity trigger");
	g_EntityEditorInterface.ExportScripts();
	CHECK(game.recorder.Has(LogKind::Warning, "placeholders stand"));
	CHECK(game.Read("levels/hall/lua/hall_obj.lua") == "-- old");
}
