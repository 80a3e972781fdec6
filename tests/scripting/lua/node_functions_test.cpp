// The scripts' questions about the ground: ways, covers and edges.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "tests/scripting/lua/script_game.h"

namespace {

struct Pushed : CActor {
	std::vector<EventPtr> pushes;

	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id != ET_PushPhysics) {
			return CActor::ProcessEvent(event, keep);
		}
		pushes.emplace_back(event);
		return true;
	}
};

} // namespace

TEST_CASE("An actor is kicked over the only edge near him") {
	static constexpr f32 HEIGHT = 5000;
	FunctionGame game;
	// A floor with a hole at yaw 45.
	const std::string floor =
		"box -5000 4000 -5000  600 5000 5000\nbox 1100 4000 -5000  5000 5000 5000\nbox 600 4000 -600  1100 5000 5000\n"
		"box 600 4000 -5000  1100 5000 -1100\n";
	bool isHole = true;
	SUBCASE("through a hole") {}
	SUBCASE("but not onto a floor a little lower") {
		isHole = false;
	}
	game.StartLevel(floor + (isHole ? "" : "box 600 3800 -1100  1100 4000 -600\n"));
	Pushed* actor = new Pushed;
	actor->dwNumber = game.Add(ET_ACTOR)->dwNumber;
	delete g_pEM->ReplaceEntity(actor->dwNumber, actor);
	actor->SetLocalBox({{-300, 0, -300}, {300, 1800, 300}});
	actor->SetOrigin({0, HEIGHT + 20, 0});
	game.Run("SPT_KickMonsterToDownfall(" + std::to_string(actor->dwNumber) + ")");
	REQUIRE(actor->pushes.size() == size_t(isHole));
	if (isHole) {
		const CVarsContainer& args = actor->pushes[0]->args;
		const QVec3 centre = actor->origin + QVec3{0, 1350, 0};
		CHECK(args.GetInt(0) == actor->dwNumber);
		CHECK(args.GetFloat(1) == 400);
		CHECK(Distance(args.GetVector(2), centre + QVec3{848.5f, 0, -848.5f}) < 1);
		CHECK(Distance(args.GetVector(3), centre - QVec3{353.6f, 0, -353.6f}) < 1);
	}
	actor->pushes.clear();
}
