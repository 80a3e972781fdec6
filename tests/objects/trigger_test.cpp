#include "game/objects/triggers/trigger.h"

#include "engine/client_effects.h"
#include "game/objects/doors/door_ex.h"
#include "game/scripting/sm_vars.h"
#include "tests/objects/placed_game.h"

namespace {

std::string Trigger(const std::string& settings, const char* name = "plate", i32 id = 20) {
	return std::string("object ") + name + " " + std::to_string(id) +
	       "\nat 0 1000 0\nbounds -1000 -1000 -1000  1000 1000 1000\nproperties\n\tentity_type trigger\n" + settings + "\nend\n";
}

const char REPORT[] = "function OnActivate_plate(trigger, activator, on) con_print('switched', on) end";

struct TriggerGame : PlacedGame {
	CTrigger* trigger;
	CEntity* first = AddMover();
	CEntity* second = AddMover();

	explicit TriggerGame(const std::string& settings, const std::string& more = "")
		: PlacedGame(Trigger(settings) + more, REPORT), trigger(Find<CTrigger>("plate")) {
		recorder.Clear();
	}
	void Hit(f32 damage) { Tell(trigger, ET_InflictDamage, first->dwNumber, NO_ENTITY, damage, 0); }
};

} // namespace

TEST_CASE("a trigger switches on when the first one enters and off when the last one leaves, and opens a door") {
	TriggerGame game("\ttrigger_type multi", "object door_b 30\nat 5000 1000 0\nbounds -500 -1000 -50  500 1000 50\nown_geometry\n"
	                                         "properties\n\tentity_type doorex\n\topen_direction +_move\n\ttriggedby 20\nend\n");
	for (CEntity* mover : {game.first, game.second}) {
		mover->SetPosition(game.trigger->origin, {}, 0);
		game.trigger->OnEnter(mover);
	}
	CHECK(game.trigger->IsActive());
	CHECK(game.TakePrinted("switched\t1") == 1);
	game.Run(400);
	CHECK(game.Find<CDoorEx>("door_b")->IsPassable());
	game.player->SetPosition(game.trigger->origin, {}, 0); // he returns to life there
	game.Tell(game.trigger, ET_RescanActivators, game.player->dwNumber);
	CHECK(game.trigger->IsCrewed());
	game.trigger->OnLeave(game.player);
	const auto isHint = [](const SentEffect& sent) { return sent.record.type == EFX_TECHNICS_USE_MSG; };
	CHECK(std::ranges::none_of(game.recorder.effects, isHint)); // it would hide that of a lever at which he stands
	game.trigger->OnLeave(game.first);
	CHECK(game.trigger->IsActive());
	game.trigger->OnLeave(game.second);
	CHECK_FALSE(game.trigger->IsActive());
	CHECK(game.TakePrinted("switched") == 1);

	// A new entity will get the index of the door, but it isn't this trigger's.
	game.Find<CDoorEx>("door_b")->Delete();
	game.Run(60);
	CHECK(game.trigger->m_aControlled.IsEmpty());
}

TEST_CASE("each type of trigger reacts in its own way when a second entity enters") {
	const struct {
		const char* type;
		bool states[4]; // after each entry and each leave
		i32 told;
	} CASES[] = {
		{"once", {true, true, true, true}, 1},          {"multi", {true, false, true, false}, 4},
		{"toggle", {true, true, false, false}, 0},      {"manual", {false, false, false, false}, 0},
		{"hazardous", {false, false, false, false}, 0}, {"strange", {true, false, true, false}, 4},
	};
	for (const auto& test : CASES) {
		CAPTURE(test.type);
		TriggerGame game(std::string("\ttrigger_type ") + test.type);
		for (i32 i = 0; i < 4; i++) {
			CEntity* mover = i < 2 ? game.first : game.second;
			i % 2 ? game.trigger->OnLeave(mover) : game.trigger->OnEnter(mover);
			CHECK(game.trigger->IsActive() == test.states[i]);
		}
		CHECK(game.TakePrinted("switched") == test.told);
	}
}

TEST_CASE("a trigger with hit points goes when they are spent, also where nobody sees it") {
	TriggerGame game("\ttrigger_type damage\n\tdamage_amount 30");
	game.player->room = 1; // behind the closed portal
	game.Run(4000);
	const TEntityRef trigger = game.trigger->GetRef();
	for (i32 hit : {1, 2, 3}) {
		game.Hit(10);
		CHECK(game.trigger->IsActive() == (hit == 3));
	}
	CHECK(game.TakePrinted("switched\t1") == 1);
	game.Run(1500);
	CHECK_FALSE((game.trigger->m_dwState & ESB_DELETED));
	game.Run(40);
	CHECK((game.trigger->m_dwState & ESB_DELETED));
	game.Run(2000);
	CHECK_FALSE(trigger.Get());
}

TEST_CASE("triggers that stay after they were hit") {
	SUBCASE("one recovers") {
		TriggerGame game("\ttrigger_type multidamage\n\tdamage_amount 20\n\tperiod 5");
		for (i32 round = 0; round < 2; round++) {
			game.Hit(20);
			CHECK(game.trigger->IsActive());
			game.Run(4900);
			CHECK(game.trigger->IsActive());
			game.Run(200);
			CHECK_FALSE(game.trigger->IsActive());
			CHECK(game.trigger->GetHealth() == 20);
		}
	}
	SUBCASE("the other feels only heavy hits") {
		TriggerGame game("\ttrigger_type heavydamage\n\tdamage_amount 50");
		game.Hit(49);
		CHECK_FALSE(game.trigger->IsActive());
		game.Hit(50);
		CHECK(game.trigger->IsActive());
	}
}

TEST_CASE("a hazard harms everybody inside while it is off") {
	TriggerGame game("\ttrigger_type once\n\tdamage_amount -20");
	CHECK(game.trigger->m_nTriggerType == TRT_HAZARDOUS);
	CHECK(game.trigger->GetHealth() == 50);
	game.trigger->OnEnter(game.player);
	const f32 before = game.player->GetHealth();
	game.Frame();
	game.Frame();
	const f32 lost = before - game.player->GetHealth();
	CHECK(lost >= 10);
	CHECK(lost < 60);
	game.Tell(game.trigger, ET_Active, 1);
	game.Frame();
	const f32 safe = game.player->GetHealth();
	game.Run(200);
	CHECK(game.player->GetHealth() == safe);

	// While it is hidden, a script can harm those who are still there, but nobody who has gone.
	game.Tell(game.trigger, ET_Hide, "", 1);
	for (bool isThere : {false, true}) {
		game.player->SetOrigin(isThere ? game.trigger->origin : QVec3{30000, 0, 30000});
		game.Tell(game.trigger, ET_DamageActivators, 10, 0, QVec3());
		game.Run(40);
		CHECK((game.player->GetHealth() < safe) == isThere);
	}
}

TEST_CASE("a light follows its variable, and the two don't notify each other for ever") {
	TriggerGame game("\ttrigger_type light\n\tsm_var 'lamp'\n\tswitched on");
	CHECK(game.trigger->IsActive());
	CHECK(g_pSMVars->GetVarN("lamp") == 1);
	game.Tell(game.trigger, ET_ManualControl, game.player->dwNumber, 1);
	CHECK_FALSE(game.trigger->IsActive());
	CHECK(g_pSMVars->GetVarN("lamp") == 0);
	g_pSMVars->SetVar("lamp", 5);
	game.Frame();
	CHECK(game.trigger->IsActive());
	CHECK(game.trigger->IsUserControl());
	CHECK_FALSE(game.trigger->IsUserControl());
}

TEST_CASE("a trigger lists only its own kinds of activators, and reads its settings") {
	TriggerGame game("\ttrigger_type manual\n\tactivators { player object_named bob actor }\n\tmessage 7");
	CTrigger& trigger = *game.trigger;
	CHECK(trigger.m_dwActivators == (ET_PLAYER | ET_ACTOR | ET_TECHNICS));
	game.Tell(&trigger, ET_UniqueActivators, "", game.player->dwNumber);
	trigger.OnEnter(game.second);
	CHECK(trigger.m_aActivators.IsEmpty());
	game.recorder.Clear();
	trigger.OnEnter(game.player);
	REQUIRE(game.recorder.effects.size() == 1);
	CHECK(game.recorder.effects[0].record.type == EFX_TECHNICS_USE_MSG);
	CHECK(game.recorder.effects[0].record.info == 7);
	CHECK(game.recorder.effects[0].record.originator == 1);
	game.Tell(&trigger, ET_ManualControl, game.player->dwNumber, 1);
	CHECK(trigger.IsActive());
	game.Tell(&trigger, ET_ManualControl, game.player->dwNumber, 1);

	// A trigger of the level is only hidden, with its message, and notices who is inside when it returns.
	game.recorder.Clear();
	game.Tell(&trigger, ET_Delete);
	REQUIRE_FALSE(game.recorder.effects.empty());
	CHECK(game.recorder.effects.back().record.originator == 0);
	CHECK((trigger.dwFlags & EF_HIDDEN));
	CHECK_FALSE((trigger.m_dwState & ESB_DELETED));
	game.Tell(&trigger, ET_RescanActivators, game.player->dwNumber);
	CHECK_FALSE(trigger.m_aActivators.IsEmpty());
	game.Tell(&trigger, ET_Hide, "", 0);
	CHECK(trigger.m_aActivators.IsEmpty());
}

TEST_CASE("a player hears the music of an area when he comes, not once more when he leaves others there") {
	TriggerGame game("\ttrigger_type audio_ctrl\n\ttrack_name 'waltz'");
	game.trigger->OnEnter(game.first);
	game.trigger->OnEnter(game.player);
	game.trigger->OnLeave(game.player);
	const auto isTrack = [](const SentEffect& sent) { return sent.record.type == EFX_AUDIOCTRL; };
	CHECK(std::ranges::count_if(game.recorder.effects, isTrack) == 1);
}

TEST_CASE("a trigger that only some may switch goes off when they leave, whoever else has tried") {
	TriggerGame game("\ttrigger_type multi");
	game.Tell(game.trigger, ET_UniqueActivators, "", game.first->dwNumber);
	game.trigger->OnEnter(game.first);
	game.Tell(game.trigger, ET_Active, 0, game.second->dwNumber);
	CHECK(game.trigger->IsActive());
	game.trigger->OnLeave(game.first);
	CHECK_FALSE(game.trigger->IsActive());
}

TEST_CASE("a trigger that follows somebody goes with him") {
	TriggerGame game("\ttrigger_type multi");
	const auto add = [&game]() -> CTrigger& {
		CTrigger* trigger = static_cast<CTrigger*>(game.em.Create(ET_TRIGGER));
		trigger->SetLocalBox({{-500, -500, -500}, {500, 500, 500}});
		trigger->room = 0;
		trigger->m_dwActivators = ET_PLAYER | ET_ACTOR;
		game.em.LinkToRooms(trigger);
		return *trigger;
	};
	CTrigger& follower = add();
	CEntity* owner = game.em.Create(ET_DUMMY);
	owner->origin = game.player->origin;
	owner->SetName("owner", false);
	game.Tell(&follower, ET_Owner, "", "owner");
	game.Run(40);
	CHECK(follower.IsActive());

	// He is hidden for the scene that the trigger began.
	game.Tell(game.player, ET_Hide, "", 1);
	owner->origin.x += 10;
	game.Run(40);
	CHECK(follower.IsActive());
	game.Tell(game.player, ET_Hide, "", 0);

	// A hidden trigger doesn't switch until it is shown.
	game.Tell(&follower, ET_Hide, "", 1);
	owner->origin = {30000, 0, 30000};
	game.Run(40);
	CHECK(follower.IsActive());
	game.Tell(&follower, ET_Hide, "", 0);
	CHECK_FALSE(follower.IsActive());

	owner->origin = game.first->origin;
	game.Run(40);
	CHECK(follower.IsActive());
	CHECK(follower.m_aActivators.Has(game.first->GetRef()));
	CHECK_FALSE(follower.m_aActivators.Has(game.player->GetRef()));
	owner->origin = {30000, 0, 30000};
	game.Run(40);
	CHECK_FALSE(follower.IsActive());
	CHECK(follower.m_aActivators.IsEmpty());
	game.Tell(&follower, ET_Hide, "", 1);
	owner->origin = game.player->origin;
	game.Run(40);
	CHECK(follower.m_aActivators.IsEmpty()); // a hidden one notices nobody
	game.Tell(&follower, ET_Hide, "", 0);
	game.Tell(&follower, ET_SetPosition, game.first->origin.x, game.first->origin.y, game.first->origin.z);
	CHECK(follower.IsActive());

	// One that is linked to somebody notices the same, and stays when he is deleted.
	CTrigger& linked = add();
	linked.SetName("linked", false);
	game.Tell(owner, ET_LinkEntity, "linked");
	owner->origin = game.player->origin;
	game.Run(40);
	CHECK(linked.IsActive());
	owner->origin = {30000, 0, 30000};
	game.Run(40);
	CHECK_FALSE(linked.IsActive());
	owner->Delete();
	game.Run(3000);
	CHECK_FALSE(game.em.IsValidEntityPointer(&follower));
}

TEST_CASE("a trigger that moves with a lift notices whom it leaves behind and whom it reaches") {
	PlacedGame game("object lift 30\nat 5000 100 0\nbounds -500 -100 -500  500 100 500\nanimation default\nanimation up frames 31\n"
	                "key 0  0 0 0\nkey last  0 9000 0\nanimation down frames 31\nkey 0  0 9000 0\nkey last  0 0 0\n"
	                "properties\n\tentity_type custom\nend\n"
	                "object plate 20\nat 0 0 40000\nbounds -1000 -1000 -1000  1000 1000 1000\nparent 30\n"
	                "properties\n\tentity_type trigger\nend\n");
	CTrigger* plate = game.Find<CTrigger>("plate");
	plate->OnEnter(game.AddMover());
	for (bool up : {true, false}) {
		game.Tell(game.Find<CEntity>("lift"), ET_SetAnim, up ? "up" : "down");
		game.Run(1200);
		CHECK(plate->IsActive() == !up);
	}
}
