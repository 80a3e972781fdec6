#include "game/ai/behaviours/move/way_round_people.h"

#include <cmath>

#include "tests/ai/squads/squad_game.h"

TEST_CASE("Of two who go the same way inside one another it is always the same one who lets the other go ahead") {
	SquadGame game(std::vector<SquadGame::Soldier>{{0}, {100}});
	CActor &first = *game.actors[0], &second = *game.actors[1];
	for (CActor* actor : game.actors) {
		actor->AIC_WakeUp();
	}
	const QVec3 way = {1000, 0, 0};
	first.m_vVelocity = second.m_vVelocity = {2000, 0, 0};
	first.m_flVelocity = second.m_flVelocity = 2000;
	first.m_vFrameStartOrigin = first.origin;
	for (const f32 lead : {-400.0f, -100.0f, 100.0f, 400.0f}) {
		CAPTURE(lead);
		second.origin = second.m_vFrameStartOrigin = first.origin + QVec3{lead, 0, 100};
		const bool isFirstBehind = std::fabs(lead) > 250 ? lead > 0 : second.dwNumber < first.dwNumber;
		CHECK(MustFallBehind(first, way) == isFirstBehind);
		CHECK(MustFallBehind(second, way) != isFirstBehind);
	}
}
