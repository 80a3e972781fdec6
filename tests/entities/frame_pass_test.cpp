#include <doctest/doctest.h>

#include "game/core/game_cvars.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/world/stepper.h"
#include "tests/entities/frame_game.h"

TEST_CASE("a broadcast reaches every entity of its types in the next frame, once") {
	for (bool everybody : {false, true}) {
		CAPTURE(everybody);
		FrameGame game(4);
		game.host.world->SetPortalState(0, false);
		game.em.ResetPortal(0, false);
		game.em.m_pPortalCounters[0] = 0;
		if (!everybody) {
			game.Join();
		}
		Probe* sender = game.AddProbe(ET_CUSTOM, 0, RLB_PVS);
		Probe* receiver = game.AddProbe(ET_DUMMY, 3);
		Probe* other = game.AddProbe(ET_SOUND, 3);
		game.Frame();
		game.Frame(); // the player has settled
		receiver->updates = 0;

		const i32 before = g_EventPool.GetUsedCount();
		sender->onUpdate = [](Probe& probe) {
			g_pEM->BroadcastEvent(NewEvent(ET_RescanActivators), ET_DUMMY);
			probe.onUpdate = nullptr;
		};
		game.Frame();
		CHECK(receiver->events.empty());
		CHECK(g_EventPool.GetUsedCount() == before + 1);
		game.Frame();
		CHECK(receiver->events == std::vector<i32>{ET_RescanActivators});
		CHECK(g_EventPool.GetUsedCount() == before);
		game.Frame();
		CHECK(receiver->events.size() == 1);
		CHECK(other->events.empty());
		CHECK(receiver->updates == (everybody ? 3 : 1));
	}
}

TEST_CASE("rooms joined by open portals are active together") {
	FrameGame game(5);
	game.host.world->SetPortalState(3, false);
	game.em.ActivateRoom(1);
	std::vector<i32> active;
	for (i32 room = 0; room < 5; room++) {
		if (game.em.m_Rooms[room].m_dwFlags & RF_ACTIVE) {
			active.push_back(room);
		}
	}
	CHECK(active == std::vector<i32>{0, 1, 2, 3});
	game.em.UpdateRoomActivation();
	CHECK(!(game.em.m_Rooms[1].m_dwFlags & RF_ACTIVE));
}

TEST_CASE("joints run first, then entities that physics moves; in each group the newest comes first") {
	FrameGame game;
	game.Join();
	std::vector<i32> order, follows, expected;
	std::vector<Probe*> probes;
	for (u32 type : {ET_CUSTOM, ET_PHYSICJOINT, ET_TECHNICS, ET_PROJECTILE, ET_PHYSICJOINT, ET_TECHNICS}) {
		probes.push_back(game.AddProbe(type, 0, RLB_PVS));
		probes.back()->log = &order;
		probes.back()->follows = &follows;
	}
	game.Frame();
	for (i32 i : {4, 1, 5, 2, 3, 0}) {
		expected.push_back(probes[size_t(i)]->dwNumber);
	}
	CHECK(order == expected);
	std::reverse(expected.begin(), expected.end());
	CHECK(follows == expected);
}

TEST_CASE("a sleeping entity runs when something happens to it") {
	FrameGame game;
	game.host.world->SetPortalState(0, false);
	game.em.m_pPortalCounters[0] = 0;
	game.Join();
	Probe* probe = game.AddProbe(ET_CUSTOM, 1);
	game.Frame();
	game.Frame();
	CHECK(probe->updates == 0);

	probe->onUpdate = [](Probe& self) {
		self.Post(NewEvent(ET_Hide));
		self.onUpdate = nullptr;
	};
	probe->Post(NewEvent(ET_Test));
	game.Frame();
	CHECK(probe->events == std::vector<i32>{ET_Test});
	game.Frame();
	CHECK(probe->events == std::vector<i32>{ET_Test, ET_Hide});
	game.Frame();
	CHECK(probe->updates == 2);
	CHECK(probe->m_nWakeRecord == -1);
	CHECK(game.em.m_WakeList.GetCount() == 0);

	game.em.WakeEntity(probe, 100);
	for (i32 i = 0; i < 10; i++) {
		game.Frame(20);
	}
	CHECK(probe->updates == 2 + 5);
}

namespace {

struct Crate : CSimplePhysic {
	i32 Update() override { return ++updates; }
	i32 updates = 0;
};

} // namespace

TEST_CASE("an object that physics has woken runs once") {
	for (bool everybody : {false, true}) {
		CAPTURE(everybody);
		FrameGame game;
		game.host.world->SetPortalState(0, false);
		game.em.m_pPortalCounters[0] = 0;
		if (!everybody) {
			game.Join();
		}
		CPhysicThread stepper;
		g_pPhysicThread = &stepper;
		Crate* crate = new Crate;
		game.Adopt(crate, 1);
		crate->m_dwPhysicFlags2 |= EPHF2_ACTIVATED;
		stepper.m_ActivatedEntities[stepper.m_nActivatedCount++] = crate;
		game.Frame();
		CHECK(crate->updates == 1);
		CHECK(!(crate->m_dwPhysicFlags2 & EPHF2_ACTIVATED));
		CHECK(stepper.m_nActivatedCount == 0);
		game.Frame();
		CHECK(crate->updates == (everybody ? 2 : 1));
		game.Remove(crate->dwNumber);
		FlushEntities(); // the player has a shape, too
		g_pPhysicThread = nullptr;
	}
}

TEST_CASE("the entity that another one is linked to runs with it, and nobody runs twice") {
	FrameGame game;
	game.Join();
	Probe* owner = game.AddProbe(ET_CUSTOM, 1);
	Probe* part = game.AddProbe(ET_CUSTOM, 0, RLB_PVS | RLB_TOUCH);
	part->m_Owner = owner->GetRef();
	owner->m_Owner = part->GetRef();
	game.em.m_Rooms[0].AddViewLink(part, RVL_VIEWED_FROM);
	game.em.WakeEntity(part, 1000);
	game.Frame();
	CHECK(part->updates == 1);
	CHECK(owner->updates == 1);
}

// The last frame in which the entity is there, counted from the one that first found it deleted.
TEST_CASE("a deleted entity leaves a second after the frame that noticed it") {
	for (bool everybody : {false, true}) {
		CAPTURE(everybody);
		FrameGame game;
		if (!everybody) {
			game.Join();
		}
		Probe* trigger = game.AddProbe(ET_TRIGGER, 0);
		bool destroyed = false;
		Probe* probe = game.AddProbe(ET_SCRIPTEDACTOR, 1); // has no shape
		probe->destroyed = &destroyed;
		const i32 index = probe->dwNumber;
		game.em.ResetLogicGroups();
		game.em.SetLogicGroupMember(7, index);
		const TLogicGroupMember& member = game.em.m_LogicGroups.members[0];
		game.Frame();
		game.em.m_RemovalList.count = 0;

		probe->dwSelfNumber = NO_ENTITY;
		probe->Delete();
		probe->Post(NewEvent(ET_Test));
		game.Frame(500);
		game.Frame(1);
		CHECK(trigger->events == std::vector<i32>{ET_RemovingFromWorld});
		CHECK(game.em.m_RemovalList.count == i32(!everybody));
		CHECK(probe->dwSelfNumber == (everybody ? NO_ENTITY : index));
		CHECK(probe->events.empty());

		game.Frame(999);
		CHECK(game.em.GetEntityAt(index) == probe);
		CHECK(member.entity == index);
		game.Frame(1);
		CHECK(destroyed);
		CHECK(game.em.GetEntityAt(index) == nullptr);
		CHECK(member.entity == NO_ENTITY);
		CHECK(game.em.m_RemovalList.count == 0);
		CHECK(game.em.m_Rooms[1].m_pFirstEntity == nullptr);
		for (i32 i = game.em.m_WakeList.GetFirst(); i != -1; i = game.em.m_WakeList.GetNext(i)) {
			CHECK(game.em.m_WakeList[i].entity != index);
		}
		CHECK(trigger->events.size() == 1);
	}
}

TEST_CASE("an entity's own time stands still while it is held") {
	FrameGame game;
	game.Join();
	Probe* probe = game.AddProbe(ET_CUSTOM, 0, RLB_PVS);
	const TMoment start = probe->m_nLocalClockBase;
	game.Frame(100);
	CHECK(probe->m_nLocalClockBase == start + 100);
	probe->m_dwState |= ESB_CLOCK_HELD;
	game.Frame(50);
	CHECK(probe->m_nLocalClockBase == start + 100);
	probe->m_dwState &= ~ESB_CLOCK_HELD;
	game.Frame(30);
	CHECK(probe->m_nLocalClockBase == start + 130);
}

TEST_CASE("an entity that only takes events is not updated") {
	for (bool everybody : {false, true}) {
		FrameGame game;
		if (!everybody) {
			game.Join();
		}
		Probe* probe = game.AddProbe(ET_BREAKABLE, 0, RLB_PVS);
		probe->dwFlags |= EF_EVENTS_ONLY;
		probe->Post(NewEvent(ET_Test));
		game.Frame();
		CHECK(probe->updates == 0);
		CHECK(probe->events == std::vector<i32>{ET_Test});
	}
}

TEST_CASE("in multiplayer every room runs, unless the game is held") {
	FrameGame game(3);
	game.host.world->SetPortalState(0, false);
	g_gamemode.Record()->SetInt(2);
	game.Join(3);
	Probe* probe = game.AddProbe(ET_CUSTOM, 2, RLB_PVS);
	Probe* still = game.AddProbe(ET_CUSTOM, 2);
	game.Frame();
	CHECK(probe->updates == 1);
	CHECK(still->updates == 0);
	game.em.m_bPausedMP = true;
	game.Frame();
	CHECK(probe->updates == 1);
	game.em.m_bPausedMP = false;
	game.Frame();
	CHECK(probe->updates == 2);
}

TEST_CASE("a completed mission ends when its time has passed") {
	FrameGame game;
	game.em.m_NextMap.Set("harbour");
	game.em.m_CompletionReason.Set("done");
	game.em.m_nMissionState = 4;
	game.em.m_nMissionCountdown = 40;
	game.Frame(20);
	CHECK(sv_levelresult.Int() == 0);
	game.Frame(20);
	CHECK(sv_levelresult.Int() == 4);
	CHECK(std::string(g_loadmap.Text()) == "harbour");
	CHECK(std::string(sv_level_comp_reason.Text()) == "done");
	CHECK(game.em.m_nMissionCountdown == -1);
}
