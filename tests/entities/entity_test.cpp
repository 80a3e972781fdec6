#include <doctest/doctest.h>

#include <cfloat>

#include "game/core/game_cvars.h"
#include "game/entities/script_vars.h"
#include "tests/entities/probe_entity.h"

TEST_CASE("an entity is its event target, and its state lies behind") {
	TestHost host;
	CProbe probe(ET_DUMMY);
	CEntity* entity = &probe;
	CHECK(static_cast<void*>(static_cast<CEvtTarget*>(entity)) == entity);
	CHECK(reinterpret_cast<char*>(static_cast<CEntityState*>(entity)) - reinterpret_cast<char*>(entity) == sizeof(CSMObject));
	CHECK(entity->m_PushedChannels[1].animation == 0xFFFFFFFF);
}

TEST_CASE("the players' display forgets an entity that is gone") {
	EntityGame host;
	for (u32 shown : {0u, u32(ESB2_IN_HUD)}) {
		CProbe probe(ET_DUMMY);
		probe.dwNumber = 12;
		probe.m_dwState2 = shown;
	}
	REQUIRE(host.recorder.effects.size() == 1);
	const ClientFXRecord& effect = host.recorder.effects[0].record;
	CHECK(effect.type == 171);
	CHECK(effect.flags == 0x44);
	CHECK(effect.entity == 12);
}

TEST_CASE("names") {
	TestHost host;
	CProbe probe(ET_DUMMY);
	probe.dwNumber = 12;
	probe.DebugPrintf("%d%%", 50);
	CHECK(host.Printed("UNNAMED(12) : 50%"));
	probe.SetName("lantern", false);
	const char* text = probe.m_pszName;
	probe.SetName("lamp", false);
	CHECK(probe.m_pszName == text);
	probe.DebugPrintf("%s", std::string(3000, 'x').c_str());
	CHECK(host.Printed(("lamp(12) : " + std::string(1023, 'x')).c_str()));
	CHECK(!host.Printed(std::string(1024, 'x').c_str()));
	probe.SetName("a longer name than before", false);
	CHECK(std::string(probe.GetPrintName()) == "a longer name than before");
	probe.SetName("", false);
	CHECK(probe.m_pszName == nullptr);
}

TEST_CASE("bone controllers, texture and client stamps") {
	TestHost host;
	CProbe probe(ET_DUMMY);
	probe.SetControllerTag(1, 7);
	probe.SetControllerTag(2, 8);
	CHECK(host.Printed("! CEntity::SetControllerTag : Incorrect bone controller index 2"));
	CHECK(probe.nBoneController[0] == -1);
	CHECK(probe.nBoneController[1] == 7);
	probe.dwRenderFlags = 0xFFFFFFFF;
	probe.SetTexBits(0x15);
	CHECK(probe.dwRenderFlags == 0xFFFFFFD7);

	CHECK(probe.m_nClientStamps == 1);
	probe.SetClientStamp(5, 40);
	CHECK(probe.GetClientStamp(5) == 40);
	CHECK(probe.GetClientStamp(4) == -1);
	CHECK(probe.GetClientStamp(6) == -1);
	CHECK(probe.GetClientStamp(-1) == -1);
	CHECK(probe.GetClientNum() == 999);
}

TEST_CASE("an entity holds four script variables") {
	TestHost host;
	const size_t before = host.host.memory.BlocksInTag(TAG_LEVEL);
	{
		CScriptVars vars;
		vars.SetInteger("Door", 5);
		vars.SetText("dOOR", "open");
		for (const char* name : {"b", "c", "d", "e"}) {
			vars.SetInteger(name, name[0]);
		}
		REQUIRE(vars.Find("door"));
		CHECK(vars.Find("door")->integer == 5);
		CHECK(std::string(vars.Find("door")->text) == "open");
		CHECK(vars.Find("D")->integer == 'd');
		CHECK(vars.Find("e") == nullptr);
		CHECK(vars.IsSlotUsed(3));
		CHECK(!vars.IsSlotUsed(4));
	}
	CHECK(host.host.memory.BlocksInTag(TAG_LEVEL) == before);
}

TEST_CASE("boxes and distances") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY, {100, 0, 0});
	CProbe* other = test.Add(ET_DUMMY, {125, 0, 0});
	probe->GetWorldBox();
	CHECK(BBoxEquals(probe->m_WorldBox, {{90, -10, -10}, {110, 10, 10}}));
	CHECK(probe->m_vWorldCenter == QVec3{100, 0, 0});
	CHECK(probe->m_fWorldRadius == doctest::Approx(std::sqrt(300)));
	CHECK(probe->m_vWorldBoxPadded[4] == 110);
	// The box is that of the frame, until the pass forgets it.
	probe->origin.x = 900;
	other->GetWorldBox();
	CHECK(probe->GetDistanceTo(other->dwNumber) == 5);
	test.Run(1);
	CHECK(probe->GetWorldBoxCached()->min.x == 890);
	CHECK(probe->GetDistanceTo(other->dwNumber) == 755);
	CHECK(probe->GetDistanceTo(NO_ENTITY) == FLT_MAX);
	CHECK(test.game.Printed("CEntity::GetDistanceTo: Entity 4095 not exist"));

	// A model of the level has its own box, wherever the entity thinks it is.
	probe->m_pModel = test.game.host.world->FindLevelModel(80);
	probe->nModel = probe->m_pModel->GetId();
	CHECK(BBoxEquals(*probe->GetWorldBox(), {{1900, -100, 1900}, {2100, 100, 2100}}));

	other->SetOrigin({3000, 100, 9000});
	CHECK(other->TestMoveTo({3000, 100, 9000}));
	CHECK(other->TestMoveTo({3900, 100, 9000}));
	CHECK(!other->TestMoveTo({3995, 100, 9000}));
}

TEST_CASE("what an entity sees in front of it") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY, {1000, 500, 9000});
	CProbe* ahead = test.Add(ET_DUMMY, {3000, 500, 9000});
	CProbe* behindWall = test.Add(ET_DUMMY, {7000, 500, 9000});
	CProbe* behind = test.Add(ET_DUMMY, {500, 500, 9000});
	CHECK(probe->GetDirAngle(ahead->dwNumber, 0) == doctest::Approx(1));
	CHECK(probe->GetDirAngle(ahead->dwNumber, 90) == doctest::Approx(0).epsilon(0.001));
	CHECK(probe->GetDirAngle(behind->dwNumber, 0) == doctest::Approx(-1));
	CHECK(probe->GetDirAngle(NO_ENTITY, 0) == 1);

	const struct {
		CProbe* target;
		i32 angle, distance;
		bool trace, seen;
	} cases[] = {
		{ahead, 90, 2001, false, true},   {ahead, 90, 2000, false, false},     {behind, 90, 9000, false, false},
		{behind, 180, 9000, false, true}, {behindWall, 10, 9000, false, true}, {behindWall, 10, 9000, true, false},
		{ahead, 10, 9000, true, true},
	};
	for (const auto& c : cases) {
		CAPTURE(&c - cases);
		CHECK(probe->IsLookOn(c.target->dwNumber, c.angle, c.distance, c.trace) == c.seen);
	}
	CHECK(!probe->IsLookOn(NO_ENTITY, 180, 9000, false));

	// Without a fire tag shots start at the origin of the world.
	CProbe* target = test.Add(ET_DUMMY, {300, 400, 0});
	CHECK(probe->IsTracedTo(target->dwNumber, 501, 0));
	CHECK(!probe->IsTracedTo(target->dwNumber, 500, 0));
	CHECK(!probe->IsTracedTo(NO_ENTITY, 20000, 0));
}

TEST_CASE("a moving entity knows its room") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_BULLET, {9000, 500, 5000});
	const auto step = [&](f32 way) {
		probe->way = {way, 0, 0};
		test.Advance(100);
		probe->Update();
	};
	CHECK(probe->TraceFromCenter({15000, 500, 5000}) == 1);
	CHECK(probe->TraceFromCenter({5000, 500, 5000}) == 0);
	step(100);
	CHECK(probe->room == 0);
	step(1800);
	CHECK(probe->room == 1);
	CHECK(probe->m_nListRoom == 1);
	// An entity that is moved gets the room of its new place.
	probe->SetOrigin({5000, 500, 5000});
	step(0);
	CHECK(probe->room == 1);
	probe->m_dwState |= ESB_NO_RELINK;
	probe->SetOrigin({11000, 500, 5000});
	step(-2000);
	CHECK(probe->room == 0);
	CHECK(probe->m_nListRoom == 1);
}

TEST_CASE("rooms that list an entity") {
	ProbeGame test;
	InitializeAllRooms();
	CProbe* probe = test.Add(ET_DUMMY);
	CProbe* other = test.Add(ET_DUMMY);
	i32 rooms[MAX_ROOMS];
	CHECK(probe->SetRoomViewFlags("3 yard beef cellar 200", true, false));
	CHECK(test.game.Printed("An error, whale attempt to set vieved from information, room \"cellar\", not found"));
	CHECK(test.game.Printed("room \"200\", not found"));
	CHECK(probe->GetRoomFlags(rooms, true) == 3);
	CHECK(std::vector<i32>(rooms, rooms + 3) == std::vector<i32>{0, 1, 3});
	CHECK(probe->GetRoomFlags(rooms, false) == 0);

	CHECK(other->SetRoomFlags(std::vector<i32>{1, -1, 128}.data(), 3, true));
	CHECK(std::string(other->GetRoomListText(true)) == "yard");
	CHECK(probe->SetRoomViewFlags("yard hall", true, true));
	CHECK(std::string(probe->GetRoomListText(true)) == "hall yard");
	CHECK(std::string(probe->GetRoomListText(false)).empty());
}

TEST_CASE("the debug picture shows when an entity was updated") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	Recorder& recorder = test.game.recorder;
	game_debugentities.Record()->SetInt(1);
	const auto colour = [&](u32 age) {
		probe->m_dwLastUpdate = GetGameTime() - age;
		recorder.drawn.clear();
		probe->DebugDraw();
		for (const DrawnShape& shape : recorder.drawn) {
			if (shape.kind == DrawnShape::Box)
				return shape.colour;
		}
		return 0u;
	};
	test.Advance(2000);
	CHECK(colour(0) == 0xFFFF00FF);
	CHECK(colour(250) == 0xFF7F007F);
	CHECK(colour(499) == 0xFF190019);
	CHECK(colour(600) == 0xFF190019);
	game_debugentities.Record()->SetInt(0);
}
