// Choosing, arranging and setting objects inside the running game.
#include "engine/math/angles.h"
#include "game/core/game_cvars.h"
#include "game/objects/triggers/trigger.h"
#include "tests/editors/entities/editing_game.h"

TEST_CASE("The commands need an open editor, a designer and their words") {
	EditingGame game;
	CHECK(game.Ask("endeditentities") == "Non edit mode\n");
	game.Check(-1, {{"alloweditorsentities", ""},
	                {"alloweditorsentities all", "Non edit mode"},
	                {"selectentities unselectall", ""},
	                {"saveeditorsentities", "Non edit mode"}});
	game.Begin();
	game.Check(-1, {{"begineditentities", "Already edited"},
	                {"addentity", "Usage: addentity <entity type>\n\t\t\t\t\tactor\n\t\t\t\t\titem"},
	                {"addentity actor", "Unknown entity type 'actor'"},
	                {"addentity monster", ""},
	                {"setselentityname", "Usage: setselentityname <name>"},
	                {"setselentityname new", "There is no chosen entity"},
	                {"selectentitybyname nobody", "CEntityEditor: can't find entity 'nobody'"},
	                {"editentityparameters size", "Unknown edit mode 'size'"},
	                {"editentityparameters", ""},
	                {"entityundo", ""},
	                {"entityredo", ""}});
	CHECK(game.Objects().empty());
	game.Add("trigger", "door");
	game.Add("dummy", "place");
	game.Check(-1, {{"setselentityname door", "CEntityEditor: The entity with name 'door' already exists"},
	                {"setselentityname mark", ""},
	                {"selectentitybyname mark", ""}});
	game_debugentitiesfilter.Record()->SetInt(ET_TRIGGER);
	CHECK(game.Ask("selectentitybyname door") == "CEntityEditor: entity 'door' exist, but isn't shown\n");
	game.host.DisconnectClient(0);
	for (const char* line : {"addentity trigger", "delentity", "moveentity", "setcurentity first", "setentitytype", "setentityflag"}) {
		CHECK(game.Ask(line) == "Debugged entity is not set\n");
	}
	game.host.EndLevel();
	CHECK(!g_pEntityEditor);
}

TEST_CASE("Editing begins and ends by removing the objects that scripts have made") {
	EditingGame game("t = {entity_type='trigger'; name='old'; room='hall'} SpawnEntity('t')\n"
	                 "t = {entity_type='monster'; name='guard'; room='hall'} SpawnEntity('t')\n"
	                 "t = {entity_type='item'; name='key'; room='hall'} SpawnEntity('t')\n");
	const TEntityRef old(game.em.FindEntityByName("old")), guard(game.em.FindEntityByName("guard")), key(game.em.FindEntityByName("key"));
	const TEntityRef ragdoll(game.em.Create(ET_RAGDOLL)), ownDummy(game.em.Create(ET_DUMMY));
	REQUIRE((old.Get() && guard.Get() && key.Get() && ragdoll.Get()));
	CHECK(game.em.IsSavingAllowed());
	game.Begin();
	CHECK_FALSE(game.em.IsSavingAllowed());
	CHECK(!(key.Get()->m_dwState & ESB_FROM_SCRIPT));
	game.Run(2000);
	for (const TEntityRef& gone : {old, guard, key, ragdoll}) {
		CHECK(!gone.Get());
	}
	CHECK(ownDummy.Get());
	CHECK(game.player == game.em.GetLocalPlayer());

	CFakeObject& object = game.Add("trigger", "new");
	CHECK(g_pEntityEditor->GetCurrent() == &object);
	game.Add("trigger", "other");
	g_pEntityEditor->DeleteEntity(object.dwNumber);
	CHECK(!g_pEntityEditor->GetCurrent());
	game.Ask("endeditentities");
	CHECK(!g_pEntityEditor);
	CHECK(game.Objects().empty());
}

TEST_CASE("New objects stand at the designer's place or ahead of him") {
	EditingGame game;
	game.Write("models/box.mif", "bounds -1 -1 -1  1 1 1\nanimation default\ninitserver bbox (-300 0 -300) (300 1800 300)\n");
	game.Write("models/gun.mif", "bounds -1 -1 -1  1 1 1\nanimation default\n");
	for (const char* variable :
	     {"ee_defaultitemmifname", "game_cfg_mp_ee_default_weapon_box_model", "game_cfg_mp_ee_default_spawnpos_model"}) {
		gm->pConsole->SetVariableString(variable, "models/box.mif");
	}
	gm->pConsole->SetVariableString("game_cfg_mp_ee_default_weapon_model_in_box", "models/gun.mif");
	game.Begin();
	game.StandAt({1000, 100, 2000});
	game.player->angles = {20, 90, 0};
	QVec3 forward;
	game.player->GetForward(forward);
	const QVec3 ahead = Normalized({forward.x, 0, forward.z}) * 1000;

	const CFakeObject& charge = game.Add("piropatron", "charge");
	CHECK(charge.m_fForce == 3000);
	CHECK(charge.origin == QVec3{1000, 300, 2000});
	CHECK(game.Ask("addentity spawn_position") == "Object scripts can't make a spawn_position: it belongs into the level's map\n");
	const CFakeObject& start = game.Add("dummy spawnpos", "start");
	CHECK(start.angles.heading == 90);
	CHECK(start.angles.elevation == 0);
	CHECK(start.m_pModel);
	const CFakeObject& crate = game.Add("item", "crate");
	CHECK(Distance(crate.origin, game.player->origin + ahead) < 0.1f);
	CHECK(crate.angles.elevation == 20);
	CHECK(BBoxEquals(crate.localBox, {{-200, -200, -200}, {200, 200, 200}}));

	game.Ask("addentity item weapon");
	const std::vector<CFakeObject*> objects = game.Objects();
	REQUIRE(objects.size() == 5);
	const CFakeObject &box = *objects[3], &gun = *objects[4];
	CHECK(Distance(box.origin, game.player->origin + ahead + QVec3{0, 200, 0}) < 0.1f);
	CHECK(box.m_pszPropertyText == std::string("solid_not"));
	CHECK(Distance(gun.origin, box.origin - QVec3{0, 100, 0}) < 0.1f);
	CHECK(gun.angles.roll == 90);
	CHECK(gun.localBox.max == QVec3{500, 500, 500});
	CHECK(gun.m_pszPropertyText == std::string("item_type weapon"));
}

TEST_CASE("The designer aims at the object whose place is nearest, but never out of its box") {
	EditingGame game;
	game.Begin();
	QVec3 eye, forward;
	game.player->GetCenter(eye);
	static_cast<CPlayer*>(game.player)->GetViewForward(forward);
	const auto put = [&](const char* name, f32 distance, f32 size) -> CFakeObject& {
		CFakeObject& object = game.Add("trigger", name);
		object.SetOrigin(eye + forward * distance);
		object.SetLocalBox({{-size, -size, -size}, {size, size, size}});
		return object;
	};
	put("round him", 1000, 3000);
	CFakeObject& small = put("small", 5000, 200);
	CFakeObject& large = put("large", 6000, 4000);
	game.Ask("selectentitybyname small"); // no longer the current one below
	game.Ask("setcurentity second");
	const auto hovered = [&] {
		game.host.Render();
		return g_pEntityEditor->GetHovered();
	};
	CHECK(hovered() == &small);
	game.Ask("setcurentity second");
	CHECK(!g_pEntityEditor->GetCurrent());
	game.Ask("setcurentity second");
	CHECK(g_pEntityEditor->GetCurrent() == &small);
	game.host.Render();
	CHECK(game.HasDrawn(DrawnShape::Text3D, ""));

	game.Ask("setcurentity first");
	game.Ask("delentity");
	CHECK(hovered() == &large);
	game.Ask("alloweditorsentities \"item dummy\"");
	CHECK(!hovered());
	game.Ask("alloweditorsentities all");
	game.host.SetRenderer(false);
	CHECK(hovered() == &large);
	game.host.SetRenderer(true);

	// A click selects it alone, with Shift beside the others.
	CFakeObject& other = *game.Objects()[0];
	other.m_bSelected = true;
	game.host.input.Press(0x2A);
	game.Ask("setcurentity first");
	CHECK((large.m_bSelected && other.m_bSelected));
	game.host.input.Release(0x2A);
	game.Ask("setcurentity first");
	CHECK((!large.m_bSelected && !other.m_bSelected));
	game.Ask("setcurentity first");
	CHECK(large.m_bSelected);
	game.Ask("selectentities unselectall");
	CHECK(!large.m_bSelected);
}

TEST_CASE("The mouse sizes, turns and moves the current object until its mode is chosen again") {
	EditingGame game;
	game.Begin();
	game.player->angles = {};
	CFakeObject& object = game.Add("trigger", "t");
	bool isPlaceShown = false;
	const auto edit = [&](const char* mode, i32 key, i32 x, i32 y) {
		game.Ask(std::string("editentityparameters ") + mode);
		CHECK(game.host.input.editorInput);
		if (key) {
			game.host.input.Press(key);
		}
		game.host.input.MoveMouse(x, y);
		game.host.Render();
		isPlaceShown = game.HasDrawn(DrawnShape::Text, "X = ");
		game.host.input.EndFrame();
		game.host.input.Release(key);
		game.Ask(std::string("editentityparameters ") + mode);
		CHECK(!game.host.input.editorInput);
	};
	edit("bbox", 0, 10, 4);
	CHECK(BBoxEquals(object.localBox, {{-250, -200, -180}, {250, 200, 180}}));
	edit("bbox", 0xFC, -10, -4);
	CHECK(BBoxEquals(object.localBox, {{-200, -220, -180}, {200, 220, 180}}));
	edit("bbox", 0xFD, 0, 30);
	CHECK(BBoxEquals(object.localBox, {{-50, -70, -50}, {50, 70, 50}}));

	edit("direction", 0, 10, 4);
	edit("direction", 0xFC, 5, 1);
	CHECK(object.angles.elevation == 5);
	CHECK(object.angles.heading == 10);
	CHECK(object.angles.roll == 5);
	object.m_dwRealType = ET_ACTOR;
	edit("direction", 0, 10, 4);
	CHECK(object.angles.elevation == 0);
	CHECK(object.angles.heading == 20);
	CHECK(object.angles.roll == 0);

	const QVec3 before = object.origin;
	edit("origin", 0, 10, 4);
	const QVec3 moved = AngleSideVector({}) * 10 + AngleForward({}) * 4;
	CHECK(Distance(object.origin, before - moved * 5) < 0.01f);
	CHECK(isPlaceShown);

	// Through the portal it comes into the other room.
	object.SetOrigin({49990, 1000, 0});
	game.player->angles = VectorToAngles({1, 0, 0});
	edit("origin", 0, 0, -100);
	CHECK(object.origin.x > 50000);
	CHECK(object.GetRoomName() == std::string("yard"));

	game.Ask("editentityparameters origin");
	game.Ask("editentityparameters bbox");
	CHECK(game.Ask("setcurentity second") == "");
	CHECK(g_pEntityEditor->GetCurrent() == &object);
	game.Ask("endeditentities");
	CHECK(!game.host.input.editorInput);
}

TEST_CASE("Menus choose a trigger's type, its activators and the displayed kinds") {
	EditingGame game;
	game.Begin();
	Menu& menu = game.host.services.menu;
	game.Ask("setentitytype");
	CHECK(!menu.IsOpen());
	CFakeObject& trigger = game.Add("trigger", "t");
	game.Ask("setentitytype");
	CHECK(menu.Items() == std::vector<std::string>{"once", "toggle", "damage", "manual", "multidamage", "\\$FFFF0000$\\multi", "hazardous",
	                                               "effect", "Cancel"});
	menu.Choose(6);
	CHECK(trigger.m_nTriggerType == TRT_HAZARDOUS);
	CHECK(!menu.IsOpen());

	game.Ask("setentityflag");
	CHECK(menu.Items().at(1) == "P: \\$FFFF0000$\\player");
	CHECK(menu.Keys().at(9) == "ESCAPE");
	menu.Choose(0);
	CHECK(menu.Items().at(0) == "A: actor");
	menu.Choose(8);
	CHECK(trigger.m_dwObjectMask == (ET_PLAYER | ET_SWITCH));
	menu.Choose(9);
	CHECK(!menu.IsOpen());

	game_debugentitiesfilter.Record()->SetInt(ET_TRIGGER);
	game.Ask("setentitiesfilter");
	menu.Choose(2);
	CHECK(menu.Items().at(2) == "trigger");
	menu.Choose(6);
	CHECK(game_debugentitiesfilter.Int() == ET_ITEM);
	CHECK(menu.IsOpen());
	game_debugentitiesfilter.Record()->SetInt(-1);

	// Others have no such settings, and a menu may outlive the editor.
	game.Add("piropatron", "c");
	game.Ask("setentityflag");
	CHECK(!menu.IsOpen());
	game.Ask("selectentitybyname t");
	game.Ask("setentityflag");
	game.Ask("endeditentities");
	menu.Choose(1);
	CHECK(!menu.IsOpen());
	CHECK(trigger.m_dwObjectMask == (ET_PLAYER | ET_SWITCH));
}

TEST_CASE("A selected group is copied as often as it is pasted") {
	EditingGame game;
	game.Write("models/flag.mif", "bounds -1 -1 -1  1 1 1\nanimation default\nanimation wave\n");
	gm->pConsole->SetVariableString("ee_defaultactormifname", "models/flag.mif");
	game.Begin();
	game.StandAt({0, 100, 0});
	CFakeObject& flag = game.Add("animobject", "flag");
	flag.SetAnim("wave", 0);
	flag.SetOrigin({1000, 0, 0});
	flag.SetPropertyText(std::string(300, 'x').c_str());
	CFakeObject& trigger = game.Add("trigger", "t");
	trigger.m_nTriggerType = TRT_LIGHT;
	trigger.SetOrigin({3000, 400, 0});
	game.Ask("copyentities");
	game.Ask("pasteentities");
	CHECK(game.Objects().size() == 2);
	flag.m_bSelected = trigger.m_bSelected = true;
	game.Ask("copyentities");
	game.StandAt({0, 1000, 5000});
	game.Ask("pasteentities");
	game.Ask("pasteentities");
	const std::vector<CFakeObject*> objects = game.Objects();
	REQUIRE(objects.size() == 6);
	CHECK(objects[2]->origin == QVec3{-1000, 800, 5000});
	CHECK(objects[2]->GetModelName() == std::string("wave"));
	CHECK(objects[2]->m_pszPropertyText == std::string(300, 'x'));
	CHECK(objects[5]->origin == QVec3{1000, 1200, 5000});
	CHECK(objects[5]->m_nTriggerType == TRT_LIGHT);
	CHECK(objects[5]->GetPrintName() == std::string("t"));
	CHECK(!objects[5]->m_bSelected);
}

TEST_CASE("The current object, or otherwise the nearest, moves to the designer while objects are shown") {
	EditingGame game;
	game.Begin();
	game.StandAt({0, 100, 0});
	CFakeObject& near = game.Add("trigger", "near");
	CFakeObject& far = game.Add("trigger", "far");
	near.SetOrigin({500, 0, 0});
	far.SetOrigin({9000, 0, 0});
	game.Ask("moveentity");
	CHECK(far.origin.x == 9000);
	game_debugentities.Record()->SetInt(1);
	game.Ask("moveentity");
	CHECK(far.origin == QVec3{0, 300, 0});
	far.SetOrigin({9000, 0, 0});
	g_pEntityEditor->DeleteEntity(game.Add("dummy", "d").dwNumber);
	game.Ask("moveentity");
	CHECK(far.origin.x == 9000);
	CHECK(near.origin.y == 300);
	CHECK(std::hypot(near.origin.x, near.origin.z) == doctest::Approx(1000));
}

TEST_CASE("Recorded steps are taken back and made again") {
	EditingGame game;
	game.Begin();
	CFakeObject& object = game.Add("trigger", "t");
	CUndoStore& store = g_pEntityEditor->m_UndoStore;
	const auto moveTo = [&](f32 x) {
		store.Record(object, 1);
		object.SetOrigin({x, 0, 0});
	};
	object.SetOrigin({});
	moveTo(1);
	moveTo(2);
	game.Ask("entityundo");
	CHECK(object.origin.x == 1);
	game.Ask("entityundo");
	CHECK(object.origin.x == 0);
	game.Ask("entityundo");
	CHECK(object.origin.x == 0);
	game.Ask("entityredo");
	CHECK(object.origin.x == 1);

	g_pEntityEditor->DeleteEntity(object.dwNumber);
	game.Run(100);
	CHECK(game.Ask("entityundo") == "");
}
