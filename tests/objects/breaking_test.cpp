// Panes, barrels and charges.
#include <doctest/doctest.h>

#include <cstring>

#include "game/core/events/event.h"
#include "game/core/means_of_death.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/damage_event.h"
#include "game/objects/breakable.h"
#include "game/objects/destructible.h"
#include "game/objects/piro_patron.h"
#include "tests/ai/navigation/path_game.h"
#include "tests/entities/level_game.h"
#include "tests/entities/probe_entity.h"

static void Hit(CEntity& entity, f32 damage, i32 meansOfDeath) {
	entity.Send(NewDamage(NO_ENTITY, NO_ENTITY, damage, meansOfDeath, {}, {1, 2, 3}, {4, 5, 6}));
}

static void ReadSettings(CEntity& entity, const char* text) {
	CScript settings;
	settings.LoadMemory(text, i32(strlen(text)));
	entity.ReadPropertiesFromScript(&settings, nullptr);
}

namespace {

struct BreakGame : LevelGame {
	CBreakable* Pane(const std::string& properties) {
		Start("object pane 5\nat 0 1000 0\nbounds -1000 -500 -5  1000 500 5\nanimation default\nanimation break frames 11 rate 10\n"
		      "properties\nentity_type breakable\n" +
		      properties + "\nend\n");
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		host.RunFrames(2);
		recorder.Clear();
		return static_cast<CBreakable*>(em.FindEntityByName("pane"));
	}
	std::vector<i32> GlassHits() {
		std::vector<i32> infos;
		for (const SentEffect& effect : recorder.effects) {
			if (effect.record.type == 79) {
				infos.push_back(effect.record.info);
			}
		}
		return infos;
	}
};

} // namespace

TEST_CASE_FIXTURE(BreakGame, "glass of 2 square metres breaks at the fourth bullet, and splinters for 10 s") {
	CBreakable* pane = Pane("solid\ndisappear\nsplinters");
	CHECK(pane->m_nShotsLimit == 4);
	for (i32 i = 0; i < 5; i++) {
		Hit(*pane, 30, i32(MOD_MP40) | MODF_HEADSHOT);
	}
	CHECK(GlassHits() == std::vector<i32>{0, 0, 0, 1});
	host.RunFrames(1);
	CHECK((pane->dwFlags & EF_NOT_SOLID));
	const TMoment broken = GetGameTime();
	while ((pane->dwRenderFlags & ERF_DRAWN) && GetGameTime() < broken + 20000) {
		host.RunFrames(1);
	}
	CHECK(GetGameTime() - broken > 10000);
	CHECK(GetGameTime() - broken <= 10000 + 2 * u32(host.frameMilliseconds));
	host.RunFrames(1);
	CHECK((pane->dwFlags & EF_EVENTS_ONLY));
}

TEST_CASE_FIXTURE(BreakGame, "glass and what isn't solid") {
	SUBCASE("one heavy gun, or whatever crashes through") {
		CBreakable* pane = Pane("solid\ndisappear\nsplinters");
		Hit(*pane, 30, MOD_GRENADE_M39);
		CHECK(pane->m_fHealth == 20);
		CHECK(GlassHits().empty());
		SUBCASE("gun") {
			Hit(*pane, 1, MOD_FLAK);
		}
		SUBCASE("crash") {
			pane->Send(NewEvent(ET_CrashGlass));
		}
		CHECK(GlassHits() == std::vector<i32>{1});
		pane->Send(NewEvent(ET_CrashGlass));
		CHECK(GlassHits().size() == 1);
	}
	SUBCASE("not solid: only a trigger breaks it, with its animation") {
		CBreakable* pane = Pane("damage_amount 5");
		Hit(*pane, 30, MOD_MP40);
		CHECK(pane->m_fHealth == 5);
		pane->SetTriggered(nullptr, true);
		host.RunFrames(2);
		CHECK(pane->m_nBreakStage == BST_BREAKING);
		host.RunFrames(100);
		CHECK(pane->m_nBreakStage == BST_BROKEN);
		CHECK((pane->dwRenderFlags & ERF_DRAWN));
	}
}

TEST_CASE_FIXTURE(PathGame, "a barrel blocks the way until one hit point is left") {
	DrawDetour();
	CDestructible* barrel = static_cast<CDestructible*>(Add(ET_DESTRUCTIBLE));
	barrel->SetLocalBox({{-100, 0, -100}, {100, 900, 100}});
	barrel->SetOrigin({1000, 0, 0});
	ReadSettings(*barrel, " ");
	TNodeSearch<TCommonMovement> search;
	CHECK(Find(search, 0, 2) == Ids{0, 3, 2});

	Hit(*barrel, 24, MOD_MP40);
	CHECK_FALSE((barrel->dwFlags & EF_NOT_SOLID));
	barrel->Update();
	CHECK((barrel->dwFlags & EF_NOT_SOLID));
	CHECK(Find(search, 0, 2) == Ids{0, 1, 2});
	Hit(*barrel, 24, MOD_MP40);
	CHECK(barrel->m_fHealth == 1);

	EventPtr model = NewEvent(ET_DamageModel);
	model->args.AddString("damagemodel");
	model->args.AddString("models/none.mif");
	for (i32 i = 0; i < 5; i++) {
		barrel->Send(model->Clone());
	}
	CHECK(barrel->m_nDamageModels == 4);
	CHECK(Printed("Couldn't add 'models/none.mif' damage model, only 4"));
}

TEST_CASE_FIXTURE(ProbeGame, "a charge pushes along its direction, and with tnt away from itself") {
	CPiroPatron* charge = static_cast<CPiroPatron*>(game.Add(ET_PIROPATRON, {5000, 1000, 5000}));
	charge->SetLocalBox({{-500, -500, -500}, {500, 500, 500}});
	CProbe* actor = Add(ET_ACTOR, {5100, 1000, 5000});
	CProbe* player = Add(ET_PLAYER, {5000, 1000, 5000});
	const auto fire = [&] {
		actor->events.clear();
		player->events.clear();
		charge->Send(NewEvent(ET_Detonate));
		for (CProbe* probe : {actor, player}) {
			probe->ProcessQueue(true);
		}
	};
	fire();
	REQUIRE(actor->events.size() == 1);
	CHECK(actor->events[0].id == ET_PushPhysics);
	REQUIRE(player->events.size() == 1);
	CHECK(player->events[0].id == ET_ForceMove);
	CHECK(player->events[0].words == "(3000.000000, 0.000000, -0.000000) 1");

	ReadSettings(*charge, "damage 40 push_force 500 effect_id 'nothing'");
	CHECK(game.Printed("Error ! An unrecognized effect name\nEntityName \"UNNAMED\""));
	fire();
	REQUIRE(actor->events.size() == 2);
	CHECK(actor->events[0].id == ET_InflictDamage);
	CHECK(actor->events[0].words.find(" 40.000000 0 ") != std::string::npos);

	ReadSettings(*charge, "tnt");
	player->SetOrigin({5000, 1000, 4900});
	fire();
	REQUIRE(player->events.size() > 0);
	CHECK(player->events.back().words == "(0.000000, 0.000000, -500.000000) 1");
}
