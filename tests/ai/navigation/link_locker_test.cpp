#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/ai_timer.h"
#include "tests/ai/navigation/path_game.h"

namespace {

// Locks of the links 0-1, 1-2 and 0-3 of the detour, there and back, and of node 1.
struct LockerGame : PathGame {
	LockerGame() { DrawDetour(); }
	Ids Locks() const {
		const auto locks = [this](i32 from, i32 to) { return i32(ground.nodes[from].FindLink(to)->lockCount); };
		return {locks(0, 1), locks(1, 0), locks(1, 2), locks(2, 1), locks(0, 3), locks(3, 0), ground.states[1].lockCount};
	}
};

constexpr BBox ON_NODE = {{900, -100, -100}, {1100, 100, 100}};
constexpr BBox BESIDE_LINK = {{100, -100, 150}, {200, 100, 250}};
const Ids NONE = {0, 0, 0, 0, 0, 0, 0};

} // namespace

TEST_CASE_FIXTURE(LockerGame, "a locker holds links, and if asked nodes, until it lets go") {
	CLinkLocker locker;
	locker.m_nOwner = 40;
	locker.Update(false);
	CHECK(Locks() == NONE);
	locker.Lock(ON_NODE, {});
	CHECK(Locks() == Ids{1, 1, 1, 1, 0, 0, 0});
	CHECK((ground.nodes[0].FindLink(1)->flags & NLF_LOCKED));
	locker.Update(true);
	CHECK(Locks() == Ids{1, 1, 1, 1, 0, 0, 1});
	CHECK(ground.states[1].owner == 40);
	CHECK(ground.states[1].until == g_fAITime);
	{
		CLinkLocker other;
		other.Lock(BESIDE_LINK, {});
		CHECK(Locks() == Ids{1, 1, 1, 1, 1, 1, 1});
		other.Lock(BESIDE_LINK, {0, 0, 150});
		CHECK(Locks() == Ids{2, 2, 1, 1, 1, 1, 1});
	}
	CHECK(Locks() == Ids{1, 1, 1, 1, 0, 0, 1});
	locker.Unlock();
	locker.Unlock();
	CHECK(Locks() == NONE);
	CHECK(!(ground.nodes[0].FindLink(1)->flags & NLF_LOCKED));
}

TEST_CASE_FIXTURE(PathGame, "an obstacle bars the way in a corridor whose nodes stand on one line") {
	Draw({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}});
	ground.IndexNodes(false);
	CHECK(IdAt({1900, 0, 50}) == 2);
	CLinkLocker locker;
	locker.Lock({{400, -100, -100}, {600, 100, 100}}, {});
	CHECK(ground.links[0].lockCount == 1);
	CHECK(ground.links[1].lockCount == 1);
	CHECK(ground.links[2].lockCount == 0);
}

TEST_CASE_FIXTURE(LockerGame, "a locker finds its links anew after a load, and in another graph") {
	CLinkLocker locker;
	locker.Update(true);
	locker.Lock(ON_NODE, {50, 50, 50});
	CMedia saved(false);
	REQUIRE(saved.OpenForWrite("locker", "sav"));
	locker.Archive(saved);
	saved.Close();
	locker.Unlock();

	CLinkLocker loaded;
	loaded.Lock(BESIDE_LINK, {});
	CMedia media(false);
	REQUIRE(media.OpenForRead("locker", "sav"));
	loaded.Archive(media);
	CHECK(!media.failed);
	CHECK(Locks() == Ids{1, 1, 1, 1, 0, 0, 1});

	REQUIRE(ground.SaveStorage());
	REQUIRE(ground.LoadStorage());
	CHECK(Locks() == Ids{1, 1, 1, 1, 0, 0, 1});
	ground.ReleaseUsers();
	CHECK(Locks() == NONE);
	loaded.Unlock();
	ground.RestoreUsers();
	CHECK(Locks() == NONE);
}
