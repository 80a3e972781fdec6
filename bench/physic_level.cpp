// The physics of a full level: crates that somebody has thrown about the sample level, among many more that lie there.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/physic_geom_record.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/world/stepper.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 AWAKE = 80, ASLEEP = 400, STEPS = 500;

struct Level : SampleFolder, TestGame {
	Level() {
		host.renders = false;
		if (!host.StartLevel("sample").empty() || !host.ConnectClient(0, "Ann").empty()) {
			std::exit(1);
		}
		g_pPhysicThread->StepCount(0);
	}
	// On the floor of the hall, in rows.
	CPhysic* Add(i32 number) {
		CSimplePhysic* crate = static_cast<CSimplePhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
		crate->origin = {600 + 460.0f * f32(number % 24), 151, 600 + 460.0f * f32(number / 24)};
		crate->room = 0;
		crate->m_nGeomType = PSH_BOX;
		crate->MakeGeom({300, 300, 300});
		crate->BuildBody(true);
		g_pEM->LinkToRooms(crate);
		return crate;
	}
	f64 Time(void (*call)()) {
		const auto start = std::chrono::steady_clock::now();
		call();
		return std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
	}
};

void Throw(CPhysic* crate) {
	if (!crate->IsEnabled() && crate->EnablePhysic()) {
		physics::dBodySetLinearVel(crate->m_pBody, 2 * RandomShare() - 1, 3, 2 * RandomShare() - 1);
		physics::dBodySetAngularVel(crate->m_pBody, 3, RandomShare(), 0);
	}
}

} // namespace

int main() {
	Level level;
	std::vector<TEntityRef> crates;
	for (i32 i = 0; i < AWAKE + ASLEEP; i++) {
		CPhysic* crate = level.Add(i);
		physics::dBodyDisable(crate->m_pBody);
		crates.push_back(crate->GetRef());
	}
	f64 steps = 0, longest = 0, frames = 0;
	i32 awake = 0;
	for (i32 i = 0; i < STEPS; i++) {
		// Objects that a thrown crate hits wake up, too.
		for (i32 missing = AWAKE - physics::dWorldGetEnabledBodyCount(g_pPhysicThread->m_pWorld); missing > 0; missing--) {
			const size_t number = size_t(Random()) % crates.size();
			// A crate that has left its room is gone, and another one takes its place.
			if (!crates[number].Get()) {
				crates[number] = level.Add(i32(number))->GetRef();
			}
			Throw(static_cast<CPhysic*>(crates[number].Get()));
		}
		level.host.engineClock.elapsed += 10'000'000;
		level.host.clock.Update(0);
		frames += level.Time(level.host.exports.GameFrame);
		g_pPhysicThread->StepCount(1);
		const f64 step = level.Time(level.host.exports.PhysicFrame);
		steps += step;
		longest = std::max(longest, step);
		awake += physics::dWorldGetEnabledBodyCount(g_pPhysicThread->m_pWorld);
	}
	std::printf("%d crates, %d of them awake on average\n", AWAKE + ASLEEP, awake / STEPS);
	std::printf("%-44s %8.3f   (longest %.3f)\n", "milliseconds for a step of 10 ms", steps / STEPS, longest);
	std::printf("%-44s %8.3f\n", "milliseconds for the entities' frame", frames / STEPS);
}
