#include "tests/physics/world/physic_game.h"

#include <vector>

#include "game/physics/library/joints/joint_contact.h"

using namespace physics;

namespace {

constexpr const char* LOUD_SURFACES = "surfaces { { name \"soft\" hiteffectname \"beton\" } }\n"
									  "contact_types { { name \"quiet\" mu 1 } { name \"loud\" mu 1 sound_name \"waves/hit.wav\" } }\n"
									  "pairs { { type \"loud\" s1 \"steel\" s2 \"#all\" } }\n";

struct Listener : CPhysicBase {
	explicit Listener(bool takes) : takes(takes) {}
	bool ApplyHit(i32 flags, i32, f32 depth, CPhysicBase* other, const f32*, const f32*, i32 surface1, i32 surface2, dxBody*) override {
		hits.push_back({flags, depth, other, surface1, surface2});
		return takes;
	}

	struct Hit {
		i32 flags;
		f32 depth;
		CPhysicBase* other;
		i32 surface1, surface2;
	};
	bool takes;
	std::vector<Hit> hits;
};

// Two cubes in the air that reach 100 units into each other.
struct TouchingPair : PhysicGame {
	TouchingPair() : PhysicGame(LOUD_SURFACES), a(*this, FallingBody::BOX, {0, 9000, 0}), b(*this, FallingBody::BOX, {0, 9900, 0}) {}

	void Listen(Listener& first, Listener& second) {
		dGeomSetData(a.geom, &first);
		dGeomSetData(b.geom, &second);
	}
	void Step() {
		Thread().StepCount(1);
		Frame(16);
	}

	FallingBody a, b;
};

} // namespace

TEST_CASE("each owner hears once of a touch, the first one may take its effect") {
	for (bool takes : {false, true}) {
		CAPTURE(takes);
		TouchingPair pair;
		Listener listeners[2] = {Listener(takes), Listener(takes)};
		listeners[0].m_nSurface = SURFACE_STEEL;
		listeners[1].m_nSurface = SURFACE_WOOD;
		pair.Listen(listeners[0], listeners[1]);
		pair.Step();
		REQUIRE(listeners[0].hits.size() == 1);
		REQUIRE(listeners[1].hits.size() == 1);
		const bool firstIsSteel = !(listeners[0].hits[0].flags & PHF_SECOND);
		const Listener::Hit& first = listeners[firstIsSteel ? 0 : 1].hits[0];
		const Listener::Hit& second = listeners[firstIsSteel ? 1 : 0].hits[0];
		CHECK(first.flags == PHF_EFFECT);
		CHECK(second.flags == (takes ? PHF_SECOND : PHF_SECOND | PHF_EFFECT));
		CHECK(first.surface1 == (firstIsSteel ? SURFACE_STEEL : SURFACE_WOOD));
		CHECK(second.surface1 == first.surface1);
		CHECK(first.depth == doctest::Approx(0.1).epsilon(0.01));
		CHECK(pair.Thread().m_Stats.contacts >= 4);
	}
}

TEST_CASE("pairs that don't touch") {
	TouchingPair pair;
	Listener first(false), second(false);
	pair.Listen(first, second);
	const struct {
		const char* name;
		std::function<void()> prepare;
	} cases[] = {
		{"two that never move by themselves", [&] { first.m_nFlags = second.m_nFlags = PBF_STATIC; }},
		{"two sleepers",
	     [&] {
			 dBodyDisable(pair.a.body);
			 dBodyDisable(pair.b.body);
		 }},
		{"with contacts switched off", [&] { gm->pConsole->SetVariableInt("game_physic_disable_update", 0x20); }},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.name);
		first.m_nFlags = second.m_nFlags = 0;
		dBodyEnable(pair.a.body);
		dBodyEnable(pair.b.body);
		gm->pConsole->SetVariableInt("game_physic_disable_update", 0);
		entry.prepare();
		pair.Step();
		CHECK(first.hits.empty());
		CHECK(second.hits.empty());
	}
	gm->pConsole->SetVariableInt("game_physic_disable_update", 0);
	pair.Step();
	CHECK(first.hits.size() == 1);
}
