#include "game/ai/actor/actor.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "tests/support/test_host.h"

namespace {

// A squad whose members stand along the x axis.
struct Squad : TestGame {
	explicit Squad(std::initializer_list<f32> places) {
		for (f32 x : places) {
			CActor& actor = *actors.emplace_back(std::make_unique<CActor>());
			actor.origin = {x, 0, 0};
			actor.m_nUID = EntityUid(actors.size());
			const i32 slot = master.m_Friends.Take();
			master.m_Friends[slot].SetActor(&actor);
		}
	}
	~Squad() { master.m_Friends.Reset(); }

	std::vector<std::unique_ptr<CActor>> actors;
	CTAIMaster master;
};

} // namespace

TEST_CASE("Members of a squad know their neighbours and how far the others are") {
	Squad squad{0, 1000, 4000};
	CTAIMaster& master = squad.master;
	CHECK(master.GetPrevFriendActor(0) == squad.actors[2].get());
	CHECK(master.GetPrevFriendActor(2) == squad.actors[1].get());
	CHECK(master.GetNextFriendActor(0) == squad.actors[1].get());
	CHECK(master.GetNextFriendActor(2) == squad.actors[0].get());
	CHECK(master.FindFriendByUID(EntityUid(3)) == 2);
	CHECK(master.FindFriendByUID(EntityUid(4)) == -1);
	CHECK(master.AvgDistToFriends({2000, 0, 0}, 1) == 2000);
	CHECK(master.MaxDistToFriends({0, 0, 0}, 0) == 4000);
	CHECK(master.MinDistToFriends({0, 0, 0}, 0) == 1000);
	QVec3 center;
	CHECK(master.CalcGCWithoutFriend(&center, 0));
	CHECK(center.x == 2500);
	master.UpdateFriendGroupCenter();
	CHECK(master.m_FriendCenter.pos.x == doctest::Approx(5000.0f / 3));
	CHECK(master.m_FriendCenter.radius == doctest::Approx(4000 - 5000.0f / 3));
	CHECK(master.m_FriendCenter.refreshTime == g_fAITime + 0.5f);
}

TEST_CASE("A squad of one has no others") {
	Squad squad{500};
	QVec3 center{1, 2, 3};
	CHECK(!squad.master.GetPrevFriendActor(0));
	CHECK(!squad.master.GetNextFriendActor(0));
	CHECK(!squad.master.CalcGCWithoutFriend(&center, 0));
	CHECK(center.x == 1);
	CHECK(squad.master.MinDistToFriends({}, 0) == 0);
	CHECK(squad.master.MaxDistToFriends({}, 0) == 0);
}
