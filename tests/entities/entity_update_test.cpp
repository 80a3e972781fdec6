#include <doctest/doctest.h>

#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "tests/entities/frame_game.h"
#include "tests/entities/probe_entity.h"

static const CProbe::Seen BOOM = {ET_PlaySound, EVS_CHANNEL_ONE, "playsound 1 boom"};
static const CProbe::Seen STEP = {ET_PlaySound, EVS_CHANNEL_ONE, "playsound 1 step"};

TEST_CASE("the line of an animation frame reaches the entity once, when the frame has passed") {
	ProbeGame test;
	CProbe* walker = test.Add(ET_DUMMY);
	CProbe* runner = test.Add(ET_DUMMY);
	test.SetModel(*walker, "probe.mif");
	test.SetModel(*runner, "probe.mif");
	SUBCASE("") {}
	SUBCASE("with a tag array, which poses the model first") {
		walker->InitTagArray();
		runner->InitTagArray();
	}
	test.Start(*walker, "walk");
	test.Start(*runner, "run");
	test.Run(5, 90);
	CHECK(walker->events.empty());
	test.Run(3, 90);
	CHECK(walker->events == std::vector{BOOM});
	test.Run(22, 90);
	CHECK(walker->events == std::vector{BOOM});
	CHECK(walker->IsAnimDone());
	CHECK(runner->events == std::vector{STEP, STEP, STEP});
	CHECK(!runner->IsAnimDone());

	// Another animation has lines of its own, and the same one can start anew.
	test.Start(*walker, "run");
	test.Start(*runner, "run");
	test.Run(8);
	CHECK(walker->events == std::vector{BOOM, STEP});
	CHECK(runner->events == std::vector{STEP, STEP, STEP, STEP});
}

TEST_CASE("the second channel has a source of its own") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	test.SetModel(*probe, "probe.mif");
	probe->dwFlags |= EF_TWO_CHANNELS;
	test.Start(*probe, "walk", 1);
	test.Run(10);
	CHECK(probe->events == std::vector<CProbe::Seen>{{ET_PlaySound, EVS_CHANNEL_TWO, "playsound 1 boom"}});
}

TEST_CASE("frames need no memory") {
	ProbeGame test;
	for (i32 i = 0; i < 4; i++) {
		CProbe* probe = test.Add(i % 2 ? ET_BULLET : ET_DUMMY, {1000, 500, 1000});
		test.SetModel(*probe, "probe.mif");
		probe->InitTagArray();
		probe->way = {200, 0, 0};
		test.Start(*probe, "run");
	}
	test.Run(12);
	test.game.host.memory.FailAllocation(1);
	test.Run(40);
	// The allocation that fails is still to come.
	CHECK(im->Alloc(8, TAG_LEVEL) == nullptr);
}

TEST_CASE("the velocity after a move depends on the kind of entity") {
	ProbeGame test;
	static constexpr QVec3 OLD = {7, 7, 7};
	const struct {
		const char* what;
		u32 type;
		i32 milliseconds;
		bool moves;
		u32 flags, state;
		QVec3 velocity;
		i32 postMoves;
	} cases[] = {
		{"a body of physics", ET_BULLET, 500, true, 0, 0, {200, 0, 0}, 1},
		{"a player", ET_PLAYER, 500, true, 0, 0, {200, 0, 0}, 1},
		{"no time has passed", ET_BULLET, 0, true, 0, 0, OLD, 1},
		{"an actor goes as fast as his animation", ET_ACTOR, 500, true, 0, 0, {30, 0, 0}, 1},
		{"a vehicle knows it itself", ET_TECHNICS, 500, true, 0, 0, OLD, 1},
		{"a trigger has none", ET_TRIGGER, 500, true, 0, 0, {}, 1},
		{"a thing that has not moved has none", ET_BULLET, 500, false, 0, 0, {}, 0},
		{"a jump is no velocity", ET_ACTOR, 500, true, EF_TELEPORTED, 0, OLD, 1},
		{"the dead only lie", ET_ACTOR, 500, true, 0, ESB_DELETED, OLD, 0},
		{"a sound never moves", ET_SOUND, 500, true, 0, 0, OLD, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		CProbe* probe = test.Add(c.type, {1000, 100, 1000});
		probe->way = {100, 0, 0};
		probe->m_vVelocity = OLD;
		probe->moves = c.moves;
		probe->dwFlags = c.flags;
		probe->m_dwState |= c.state;
		probe->channels[0].motion = {0, 0, 60};
		probe->channels[0].played = 2;
		test.Advance(c.milliseconds);
		CHECK(probe->Update() == 1);
		CHECK(probe->m_nFrameMs == c.milliseconds);
		CHECK(Distance(probe->m_vVelocity, c.velocity) < 0.01f);
		CHECK(probe->postMoves == c.postMoves);
	}
}

TEST_CASE("a jump counts for one update") {
	ProbeGame test;
	CProbe* crate = test.Add(ET_BULLET, {9000, 500, 5000});
	crate->m_dwState &= ~ESB_ROOM_NOT_TRACKED;
	crate->way = {1500, 0, 0};
	for (i32 i = 0; i < 2; i++) {
		crate->SetPosition({9000, 500, 5000}, {}, 0);
		crate->m_vVelocity = {};
		test.Advance(100);
		crate->Update();
		CHECK((crate->dwFlags & EF_TELEPORTED)); // the clients are still to hear of it
		CHECK(crate->m_vVelocity == QVec3{});
		CHECK(crate->room == 0);
	}
	test.Advance(100);
	crate->Update();
	CHECK(!(crate->dwFlags & EF_TELEPORTED));
	CHECK(crate->m_vVelocity.x == doctest::Approx(15000));
	CHECK(crate->room == 1);
}

TEST_CASE("a looping sound ends when its timer has run out") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	probe->nLoopSound = 5;
	test.Run(3);
	CHECK(probe->nLoopSound == 5);
	probe->m_dwLoopTimer = GetGameTime() + 100;
	test.Run(1);
	CHECK(probe->nLoopSound == 5);
	test.Run(1, 1);
	CHECK(probe->nLoopSound == -1);
	CHECK(probe->m_dwLoopTimer == NEVER);
}

TEST_CASE("a sleeping entity wakes to end its looping sound") {
	FrameGame game;
	game.Join(0, 0);
	CEntity* lamp = new CEntity;
	lamp->m_dwType = ET_DUMMY;
	game.Adopt(lamp, 1);
	lamp->nLoopSound = 5;
	game.Frame();
	lamp->Post(NewEventFromLine("loopsound none 500"));
	for (i32 i = 0; i < 5; i++) {
		game.Frame(100);
		CHECK(lamp->nLoopSound == 5);
	}
	game.Frame(101);
	game.Frame(101);
	CHECK(lamp->nLoopSound == -1);
	CHECK(lamp->m_nWakeRecord == -1);
}

TEST_CASE("entering water splashes once") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_BULLET, {13000, 300, 5000}, 1);
	probe->m_dwState |= ESB_TRACE_WATER;
	const auto enters = [&](f32 way) {
		probe->way = {way, 0, 0};
		test.Advance(100);
		test.game.recorder.Clear();
		test.game.recorder.recordCalls = true;
		probe->Update();
		test.game.recorder.recordCalls = false;
		// The splash is placed at the water's model, so that is requested.
		return test.game.recorder.Has(LogKind::Call, "IWorld::GetModel");
	};
	CHECK(!enters(500));
	CHECK(enters(1000));
	CHECK(!enters(200));
	CHECK(!enters(0));
	CHECK(probe->m_dwState2 == ESB2_IN_WATER);
	// The move out begins in the water.
	CHECK(!enters(-2500));
	CHECK(!enters(-100));
	CHECK(probe->m_dwState2 == 0);
	CHECK(enters(2500));
}

TEST_CASE("an entity that moves through a trigger touches, enters and leaves it") {
	ProbeGame test;
	CProbe* trigger = test.Add(ET_TRIGGER, {5000, 0, 5000});
	test.em.AddEntityToLists(trigger, RLB_TOUCH);
	trigger->localBox = {{-500, -500, -500}, {500, 500, 500}};
	trigger->GetWorldBox();
	CProbe* walker = test.Add(ET_BULLET, {0, 0, 5000});
	const auto at = [](f32 x) { return BBox{{x - 10, 0, 4990}, {x + 10, 10, 5010}}; };
	const struct {
		f32 from, to;
		const char* met;
		const char* picked;
	} cases[] = {
		{1000, 2000, "", ""},       {3000, 5000, "touch enter ", "pick "}, {5000, 5100, "touch ", ""},
		{5100, 5100, "touch ", ""}, {5100, 7000, "touch leave ", ""},      {3000, 7000, "touch ", ""},
	};
	for (const auto& c : cases) {
		CAPTURE(c.from);
		CAPTURE(c.to);
		trigger->met = walker->met = "";
		walker->TouchTriggers(at(c.from), at(c.to));
		CHECK(trigger->met == c.met);
		CHECK(walker->met == c.picked);
	}
	trigger->met = "";
	walker->SetOrigin({5000, 0, 5000});
	walker->GetWorldBox();
	walker->TouchTriggersStatic();
	CHECK(trigger->met == "touch enter ");
	trigger->met = "";
	test.em.UnlinkFromRoomLists(trigger);
	trigger->dwFlags |= EF_HIDDEN;
	test.em.LinkToRooms(trigger);
	walker->TouchTriggersStatic();
	CHECK(trigger->met == "");
}

TEST_CASE("a player wakes the actors when he has moved, and every second") {
	ProbeGame test;
	CProbe* player = test.Add(ET_PLAYER, {1000, 0, 1000});
	CProbe* actor = test.Add(ET_ACTOR, {2000, 0, 1000});
	const auto signals = [&](f32 way, i32 milliseconds) {
		actor->events.clear();
		player->SetOrigin(player->origin + QVec3{way, 0, 0});
		test.Advance(milliseconds);
		player->UpdateMoveSignal(true);
		test.em.Think();
		return actor->events == std::vector<CProbe::Seen>{{ET_WakeUpActors, EVS_CODE, std::to_string(player->dwNumber)}};
	};
	CHECK(signals(0, 10));
	CHECK(!signals(200, 10));
	CHECK(signals(200, 10));
	CHECK(!signals(0, 900));
	CHECK(signals(0, 200));
}
