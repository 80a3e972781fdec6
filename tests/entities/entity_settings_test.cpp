#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "game/core/game_cvars.h"
#include "game/entities/tag_array.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"
#include "tests/entities/setting_game.h"

static i32 FindSurface(const char* name) {
	return g_pPhysicThread && g_pPhysicThread->m_pSurfaces ? g_pPhysicThread->m_pSurfaces->FindSurface(name) : 0;
}

static IModel* LevelObject(i32 id) {
	return gm->pWorld->GetModel(id | LEVEL_MODEL_BIT);
}

TEST_CASE("settings work in an order of their own, not in that of the text") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	entity.m_nSurface = 0x914;
	game.Read(entity, "not_solid solid noclient client collision_fire material_name 'beton'");
	CHECK((entity.dwFlags & EF_NOT_SOLID));
	CHECK((entity.dwFlags & EF_NO_CLIENT));
	CHECK(entity.m_nSurface == (FindSurface("beton") << 8 | 0x2));

	// Without a material the bits are added to the existing ones.
	game.Read(entity, "collision_walk solid collision_see client");
	CHECK((entity.m_nSurface & 0xFF) == 0x7);
	CHECK_FALSE((entity.dwFlags & (EF_NOT_SOLID | EF_NO_CLIENT)));
}

TEST_CASE("settings with values") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	game.Read(entity, "triggedby 7 name 'old lift' hit_points 12.5 triggedby 5 tex_bit 3 invulnerable triggedby 6");
	CHECK(entity.GetPrintName() == std::string("old lift"));
	CHECK(entity.m_fHealth == 12.5f);
	CHECK((entity.dwRenderFlags & ERF_TEXTURE_MASK) == 3 << ERF_TEXTURE_SHIFT);
	CHECK((entity.m_dwState & ESB_INVULNERABLE));
	REQUIRE(game.em.m_nTriggerPairs == 3);
	CHECK(game.em.m_TriggerPairs[0].trigger == 7);
	CHECK(game.em.m_TriggerPairs[1].trigger == 5);
	CHECK(game.em.m_TriggerPairs[2].trigger == 6);
}

TEST_CASE("a model line, and the place of the level object") {
	SettingGame game;
	game.LoadLevel("room hall\nvolume 0 0 0  9000 9000 9000\n"
	               "object crate 5\nat 1000 2000 3000  0 90 0\nobject lost 6\nat -5000 0 0\n");
	game.MakeModel("crate.mif", "initserver healths 40\ninitserver mass 7\nanimation default\n");

	CEntity& entity = game.AddPlain();
	game.Read(entity, "model 'crate.mif' initserver {\nmass 9\n}\n", LevelObject(5));
	REQUIRE(entity.m_pModel);
	CHECK(entity.origin == QVec3{1000, 2000, 3000});
	CHECK(entity.angles.heading == doctest::Approx(90));
	CHECK(entity.room == 0);
	CHECK(entity.m_fHealth == 40);
	CHECK(entity.m_fMass == 9);
	CHECK_FALSE((entity.dwFlags & EF_NO_MODEL_ANIMATION));
	CHECK_FALSE((entity.m_dwState & ESB_LEVEL_MODEL));

	CEntity& without = game.AddPlain();
	game.Read(without, "model 'nothing.mif' name 'ghost'");
	CHECK(game.recorder.Has(LogKind::Error, "Can't load model nothing.mif"));
	CHECK(without.GetPrintName() == std::string("ghost"));
	CHECK((without.dwFlags & EF_NO_MODEL_ANIMATION));

	CEntity& lost = game.AddPlain();
	game.Read(lost, "model 'crate.mif' name 'unread'", LevelObject(6));
	CHECK(game.recorder.Has(LogKind::Error, "Object 'lost' is not in any room"));
	CHECK(lost.GetPrintName() == std::string("UNNAMED"));
}

TEST_CASE("a model of the level tells name, place, box and room") {
	SettingGame game;
	game.LoadLevel("room hall\nvolume 0 0 0  9000 9000 9000\nobject lift 5\nat 1000 2000 3000\n"
	               "bounds 0 0 0  400 200 600\nanimation up frames 10\n");
	CEntity& entity = game.AddPlain();
	entity.m_pModel = LevelObject(5);
	game.Read(entity, "model 'other.mif' initserver {\nmass 9\n}\n");
	CHECK(entity.GetPrintName() == std::string("lift"));
	CHECK(entity.origin == QVec3{1200, 2100, 3300});
	CHECK(entity.localBox.min == QVec3{-200, -100, -300});
	CHECK(entity.room == 0);
	CHECK(entity.nModel == (5 | LEVEL_MODEL_BIT));
	CHECK(entity.m_fMass == 9);
	CHECK((entity.m_dwState & ESB_LEVEL_MODEL));
}

TEST_CASE("a mere place of the level's file can be moved, a body of it can't") {
	SettingGame game;
	game.LoadLevel("room hall\nvolume 0 0 0  9000 9000 9000\nobject marker 6\nat 1000 0 3000\n"
	               "object lift 5\nat 1000 2000 3000\nbounds 0 0 0  400 200 600\n");
	struct Case {
		i32 object;
		EntityType type;
		bool isFixed;
	};
	for (const auto& [object, type, isFixed] :
	     {Case{5, ET_DUMMY, true}, {6, ET_DUMMY, false}, {6, ET_DIRECTOR, true}}) { // a boat may carry a director
		CEntity& entity = game.AddPlain();
		entity.m_dwType = type;
		entity.m_pModel = LevelObject(object);
		game.Read(entity, "");
		CHECK(entity.IsFixedInLevel() == isFixed);
		entity.SetOrigin({5000, 0, 5000});
		CHECK((entity.GetWorldBox()->min == entity.origin) == !isFixed);
	}
}

TEST_CASE("placing on the ground") {
	SettingGame game;
	game.LoadLevel("room hall\nvolume 0 0 0  9000 9000 9000\nbox 0 -100 0  9000 0 9000 surface 1\n");
	CEntity& entity = game.AddPlain();
	entity.origin = {1000, 5000, 1000};
	game.Read(entity, "place_on_ground");
	CHECK(entity.origin.y == doctest::Approx(10).epsilon(0.01)); // it stands on the lower side of its box

	entity.m_dwType = ET_ITEM;
	entity.origin.y = 5000;
	game.Read(entity, "place_on_ground");
	CHECK(entity.origin.y == doctest::Approx(210).epsilon(0.01));
	entity.m_dwType = ET_DUMMY;

	entity.origin.y = -50;
	game.Read(entity, "place_on_ground");
	CHECK(entity.origin.y == -50);
}

TEST_CASE("rooms from which an entity is seen") {
	SettingGame game;
	game.LoadLevel("room hall\nvolume 0 0 0  9000 9000 9000\nroom yard\nvolume 9000 0 0  18000 9000 9000\n");
	InitializeAllRooms();
	CEntity& entity = game.AddPlain("lamp");
	game.Read(entity, "locatein 'yard' viewed_from hall viewed_from nowhere");
	CHECK(game.em.m_Rooms[0].HasViewLink(&entity, RVL_VIEWED_FROM));
	CHECK(game.em.m_Rooms[1].HasViewLink(&entity, RVL_LOCATED_IN));
	CHECK_FALSE(game.em.m_Rooms[1].HasViewLink(&entity, RVL_VIEWED_FROM));
	const char* message = ":lamp - token 'viewed_from' - unknow room name nowhere";
	CHECK(game.recorder.Has(LogKind::Warning, message));

	game.host.console.SetVariableInt("game_popup_inroomlist_error", 0);
	game.Read(entity, "viewed_from nowhere");
	CHECK(game.recorder.Has(LogKind::Print, message));
}

TEST_CASE("another model brings its own tags and lines") {
	SettingGame game;
	IModel* before = game.MakeModel("before.mif", "bone root - 0 0 0\nanimation default\n");
	game.MakeModel("after.mif", "initserver mass 3\nbone root - 0 0 0\nbone arm root 0 0 0\ntag hand arm 0 0 0\n");
	CEntity& entity = game.AddPlain();
	game.Read(entity, "model 'before.mif'");
	entity.InitTagArray();
	REQUIRE(entity.m_pTags);
	CHECK(before->GetAnimState(0) == &entity.channels[0]);

	CHECK(game.Send(entity, ET_ChangeModel, "", "after.mif"));
	CHECK(before->GetAnimState(0) == nullptr);
	CHECK(entity.m_pModel->GetName() == std::string("after.mif"));
	CHECK(entity.m_pTags->m_nFirstCount == 2);
	CHECK(entity.m_pTags->m_nSecondCount == 1);
	CHECK(entity.m_fMass == 3);
	CHECK(game.recorder.effects.back().record.type == EFX_REMOVEMARKS);
	CHECK(game.recorder.effects.back().record.originator == entity.dwNumber);

	// An entity without animations can now move.
	CEntity& lamp = game.AddPlain();
	game.Read(lamp, "solid");
	CHECK((lamp.dwFlags & EF_NO_MODEL_ANIMATION));
	game.Send(lamp, ET_ChangeModel, "", "after.mif");
	CHECK(!(lamp.dwFlags & EF_NO_MODEL_ANIMATION));

	CHECK(game.Send(entity, ET_ChangeModel, "", "missing.mif"));
	CHECK(entity.m_pModel == nullptr);
	CHECK(entity.m_pTags == nullptr);
	CHECK(game.recorder.Has(LogKind::Error, "Can't load model missing.mif"));
}
