#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "tests/ai/navigation/path_game.h"

namespace {

// Gives access to the parts of the goal test, because only a squad can tell which tactic is suitable.
struct TNearProbe : TNearTPMovement {
	using TNearTPMovement::IsThreatInView;
};

// An actor at the origin and a threat 20000 along +x. Nodes can be put anywhere; a link leads there from the
// actor's.
struct CorridorGame : PathGame {
	CActor& actor;
	TNavTactic tactic{{1, 0, 0}, 500, NTF_WALL_SAFER, 0};

	explicit CorridorGame(const std::string& solids = "") : PathGame(solids), actor(static_cast<CActor&>(*Add(ET_ACTOR))) {
		actor.m_vViewOffset = {0, 1600, 0};
		Draw({{0, 0, 0}, {1000, 0, 0}}, {{0, 1}});
		ground.searchStates[0].travelled = 0;
		ground.searchStates[1].travelled = 1000;
		TNavNode& node = ground.nodes[1];
		node.flags = NNF_COVER;
		node.tactics = &tactic;
		node.tacticCount = 1;
	}
	template <class TCriterion>
	TCriterion Make() {
		TCriterion criterion;
		criterion.m_pActor = &actor;
		criterion.m_pStartNode = &ground.nodes[0];
		criterion.m_vThreat = {20000, 0, 0};
		return criterion;
	}
	// The cost of the link when it leads to that place.
	template <class TCriterion>
	f32 CostTo(const TCriterion& criterion, const QVec3& place) {
		ground.nodes[1].pos = place;
		return criterion.TestLink(ground.nodes[0], ground.links[0]);
	}
};

} // namespace

TEST_CASE_FIXTURE(CorridorGame, "cover is looked for in a corridor that ends before the threat") {
	TNearTPMovement near = Make<TNearTPMovement>();
	near.BeginSearch();
	const struct {
		QVec3 place;
		bool reached;
	} cases[] = {
		{{12999, 0, 0}, true},     {{13001, 0, 0}, false},   {{14000, 0, 1100}, true},   {{14000, 0, 900}, false}, {{-1e6f, 0, 0}, true},
		{{21001, 0, 9999}, false}, {{20999, 0, 9999}, true}, {{5000, 0, -10001}, false}, {{5000, 9999, 0}, true},
	};
	for (const auto& c : cases) {
		CAPTURE(c.place.x);
		CAPTURE(c.place.z);
		CHECK((CostTo(near, c.place) == 1000) == c.reached);
	}
	near.m_fBackLimit = 500;
	CHECK(CostTo(near, {-501, 0, 0}) == NO_WAY);
	near.m_bNoGeometry = true;
	CHECK(CostTo(near, {-501, 0, 0}) == 1000);

	TNavLink& link = ground.links[0];
	SUBCASE("locked links") {
		ground.LockLink(link);
	}
	SUBCASE("doors") {
		link.flags |= NLF_DOOR;
	}
	SUBCASE("low places") {
		ground.nodes[1].flags |= NNF_DUCK;
	}
	SUBCASE("what is too small") {
		near.m_wOptions |= NSO_CHECK_SIZE;
		near.m_fActorHeight = 1;
	}
	SUBCASE("long ways") {
		ground.searchStates[0].travelled = 20001;
	}
	CHECK(CostTo(near, {1000, 0, 0}) == NO_WAY);
}

TEST_CASE("with the threat near by, only the way past it is closed") {
	CorridorGame game;
	TNearTPMovement near = game.Make<TNearTPMovement>();
	near.m_vThreat = {5000, 0, 0};
	near.BeginSearch();
	CHECK(game.CostTo(near, {500, 0, 0}) == NO_WAY);
	CHECK(game.CostTo(near, {500, 0, 600}) == 1000);
	CHECK(game.CostTo(near, {-500, 0, 0}) == 1000);
}

TEST_CASE_FIXTURE(CorridorGame, "a search without geometry takes any free cover") {
	TNodeSearch<TNearTPMovement> near;
	static_cast<TNearTPMovement&>(near) = Make<TNearTPMovement>();
	near.m_bNoGeometry = true;
	near.m_wOptions |= NSO_GOAL_ONLY;
	const auto isFound = [&] {
		near.m_pStartNode = &ground.nodes[0];
		near.Search(nullptr);
		return near.m_fResultLength == 0 && near.m_pStartNode->id == 1;
	};
	CHECK(isFound());
	SUBCASE("door") {
		ground.nodes[1].flags |= NNF_DOOR;
	}
	SUBCASE("no cover") {
		ground.nodes[1].flags = 0;
	}
	SUBCASE("near") {
		near.m_fMinTravel = 1001;
	}
	SUBCASE("another kind") {
		near.m_nTacticMask = NTF_LOW_SAFER;
	}
	SUBCASE("unwanted kind") {
		near.m_nForbiddenTactics = NTF_WALL_SAFER;
	}
	SUBCASE("occupied") {
		ground.states[1].SetOccupant(900, 5);
	}
	CHECK(!isFound());
}

TEST_CASE("an actor must see the threat from where he leans out of his cover") {
	// The wall has gaps beside the node, to the side that tactics call left, and above it.
	CorridorGame game("box 4000 -1000 -5000  4100 1400 300 surface 1\n"
	                  "box 4000 -1000 1500  4100 1400 5000 surface 1\n"
	                  "box 4000 1450 -5000  4100 5000 5000 surface 1\n");
	TNearProbe near = game.Make<TNearProbe>();
	game.actor.m_vViewOffset = {0, 1200, 0};
	const struct {
		u32 flags;
		f32 facing; // along z, beside 1 along x
		f32 eyes;
		bool seen;
	} cases[] = {
		{NTF_WALL_SAFER | NTF_LEFT, -0.2f, 1200, true},
		{NTF_WALL_SAFER | NTF_LEFT, 0.2f, 1200, false},
		{NTF_WALL_SAFER | NTF_RIGHT, 0.2f, 1200, false},
		{NTF_WALL_SAFER | NTF_RIGHT, -0.2f, 1200, false},
		{NTF_WALL_SAFER, -0.2f, 1200, true},
		{NTF_WALL_SAFER, 0.2f, 1200, false},
		{NTF_DUCK_SAFER, 0, 1200, false},
		{NTF_DUCK_SAFER, 0, 1625, true},
		{NTF_LOW_SAFER, 0, 1625, false},
	};
	for (const auto& c : cases) {
		CAPTURE(c.flags);
		CAPTURE(c.facing);
		CAPTURE(c.eyes);
		game.actor.m_vViewOffset.y = c.eyes;
		near.BeginSearch();
		const TNavTactic tactic{Normalized({1, 0, c.facing}), 500, c.flags, 0};
		CHECK(near.IsThreatInView(game.ground.nodes[1], tactic) == c.seen);
	}
	const TNavTactic duck{{1, 0, 0}, 500, NTF_DUCK_SAFER, 0}, right{Normalized({1, 0, -0.2f}), 500, NTF_RIGHT, 0};
	game.actor.m_vViewOffset.y = 1200;
	near.BeginSearch();
	gm->pConsole->SetVariableInt("ai_notraceforfindsafers", 1);
	CHECK(near.IsThreatInView(game.ground.nodes[1], duck));
	CHECK(!near.IsThreatInView(game.ground.nodes[1], right));
	gm->pConsole->SetVariableInt("ai_notraceforfindsafers", 0);
	near.m_bNearMissOk = true;
	CHECK(!near.IsThreatInView(game.ground.nodes[1], duck));
	near.m_vThreat = {6900, 0, 0};
	CHECK(near.IsThreatInView(game.ground.nodes[1], duck));
}

TEST_CASE_FIXTURE(CorridorGame, "cover is looked for in a cone, past the threat with a clearance") {
	TDirectionNearTPMovement cone = Make<TDirectionNearTPMovement>();
	cone.m_vThreat = {0, 0, 20000};
	cone.m_vSearchDir = {3, 0, 0};
	cone.m_fConeAngle = 30;
	cone.BeginSearch();
	CHECK(CostTo(cone, {1000, 0, 1700}) == 1000);
	CHECK(CostTo(cone, {1000, 0, 1750}) == NO_WAY);
	CHECK(CostTo(cone, {-1000, 0, 0}) == NO_WAY);
	cone.m_pStartNode = &ground.nodes[1];
	CHECK(CostTo(cone, {1000, 0, 570}) == 1000);
	CHECK(CostTo(cone, {1000, 0, 590}) == NO_WAY);
	cone.m_vThreat = {8000, 0, 0};
	cone.BeginSearch();
	CHECK(CostTo(cone, {14000, 0, 0}) == NO_WAY);
	CHECK(CostTo(cone, {15002, 0, 0}) == 1000);
	ground.states[1].SetUnPassable(5, NO_ENTITY);
	CHECK(CostTo(cone, {15002, 0, 0}) == NO_WAY);
}

TEST_CASE_FIXTURE(CorridorGame, "an actor who flees from a projectile remembers the best places on the way, in case there is no goal") {
	Draw({{0, 0, 0}, {3000, 0, 0}, {5000, 0, 0}}, {{0, 1}, {1, 2}});
	ground.nodes[1].flags = NNF_COVER;
	ground.nodes[1].tactics = &tactic;
	ground.nodes[1].tacticCount = 1;
	tactic.dir = {-1, 0, 0};
	TNodeSearch<TFleeFromProjectileMovement> flee;
	static_cast<TFleeFromProjectileMovement&>(flee) = Make<TFleeFromProjectileMovement>();
	flee.m_wOptions |= NSO_GOAL_ONLY;
	flee.m_fSafeDistSq = 4000.0f * 4000.0f;
	flee.Search(nullptr);
	CHECK(flee.m_fResultLength == -1);
	CHECK(flee.m_pLastCover == &ground.nodes[1]);
	CHECK(flee.m_pBestFar == &ground.nodes[2]);

	flee.m_pLastCover = nullptr;
	tactic.dir = {1, 0, 0};
	flee.Search(nullptr);
	CHECK(flee.m_pLastCover == nullptr);
}
