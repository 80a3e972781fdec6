// How the physics world follows the game clock.
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/step/step.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/fast_items.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/near_callback.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// Bits of game_physic_disable_update.
static constexpr i32 NO_STEPS = 0x2;
static constexpr i32 NO_SOLVER = 0x40;

// Reports the floating-point faults of the steps taken while it lives, if the console wants them.
class FloatFaultReport {
public:
	FloatFaultReport() {
		if (game_physic_check_float_exeptions) {
			dFPUExceptionClear();
		}
	}
	~FloatFaultReport() {
		if (game_physic_check_float_exeptions) {
			dFPUExceptionFilter(nullptr);
		}
	}
	FloatFaultReport(const FloatFaultReport&) = delete;
};

// --- One step

void CPhysicThread::Collide() {
	dWorldBeginStep(m_pWorld, GetStepLength(), i32(m_nFrame), m_nTime.ToClock());
	dWorldCollide(m_pWorld, m_pSpace, this, PhysicNearCallback);
}

void CPhysicThread::Solve() {
	if (m_nStepper == STEPPER_QUICK) {
		dWorldQuickStep(m_pWorld, GetStepLength());
	} else {
		dWorldStepFast1(m_pWorld, GetStepLength(), i32(m_nIterations));
	}
}

void CPhysicThread::TakeStep(bool timed) {
	const u64 start = ReadSteadyCounter();
	Collide();
	const u64 collided = ReadSteadyCounter();
	if (!timed || !(game_physic_disable_update.Int() & NO_SOLVER)) {
		Solve();
		BringBackFastItems();
	}
	const u64 solved = ReadSteadyCounter();
	dJointGroupEmpty(m_pContactGroup);
	dWorldUpdateConstructions(m_pWorld);
	if (timed) {
		m_Stats.collideTime += f64(collided - start) * 1e-9;
		m_Stats.worldTime += f64(solved - collided) * 1e-9;
		m_Stats.totalTime += f64(solved - start) * 1e-9;
		m_Stats.steps++;
	}
}

bool CPhysicThread::GetStepStats(TPhysicStepStats* out) {
	*out = std::exchange(m_Stats, {});
	return out->steps != 0;
}

// --- Frames

void CPhysicThread::SetFrameTime() {
	m_nFrame = g_pEM->m_nFrameCounter;
	m_nTime = GetGameTime();
}

void CPhysicThread::Frame() {
	if (!m_pWorld || m_bStopped || m_nPauseCount != 0 || m_nPendingSteps == 0) {
		return;
	}
	if (m_nPendingSteps > 0) {
		Step();
		m_nPendingSteps--;
	} else {
		CatchUp();
	}
}

f32 CPhysicThread::GetFrameSteps() const {
	const i32 owed = m_nOwedTime + i32(std::max<i64>(GetGameTime() - m_nLastTime, 0));
	return f32(std::min(owed, game_physic_limit_frame_delta.Int())) * 0.001f * f32(m_nUpdatesPerSecond);
}

// A single step that was asked for. The time that was owed is dropped.
void CPhysicThread::Step() {
	m_nOverloadEstimate = 0;
	if (game_physic_disable_update.Int() & NO_STEPS) {
		return;
	}
	m_nLastTime = m_nTime;
	m_nOwedTime = 0;
	m_nIterations = m_nMaxIterations;
	TakeStep(true);
}

// How much there is to compute, in per cent of what a frame can bear.
static i32 EstimateLoad(dxWorld* world) {
	const f32 bodies = f32(dWorldGetEnabledBodyCount(world));
	const f32 most = game_physic_overload_max_enabled_bodies.Float();
	const f32 least = game_physic_overload_min_enabled_bodies.Float();
	if (bodies >= most) {
		return 100;
	}
	return bodies <= least ? 0 : FloatToInt((bodies - least) * 100.0f * (1.0f / (most - least)));
}

void CPhysicThread::CatchUp() {
	const i32 previousEstimate = std::exchange(m_nOverloadEstimate, 0);
	if (game_physic_disable_update.Int() & NO_STEPS) {
		return;
	}
	const FloatFaultReport report;
	m_nOwedTime += i32(std::max<i64>(m_nTime - m_nLastTime, 0));
	m_nLastTime = m_nTime;
	m_nUpdateDelta = m_nOwedTime;

	// Steps that come too late are dropped, because they would make the next frame even later.
	const i32 limit = std::max(game_physic_limit_frame_delta.Int(), 1);
	m_nOwedTime = std::min(m_nOwedTime, limit);
	const bool overloaded = previousEstimate > game_physic_overload_limit_iteration_decrease.Int();
	m_nIterations = overloaded ? m_nMinIterations : m_nMaxIterations;
	const i32 stepTime = i32(GetStepLength() * 1000.0f);
	while (stepTime < m_nOwedTime) {
		TakeStep(true);
		m_nOwedTime -= stepTime;
		m_nOverloadEstimate = std::max(m_nOverloadEstimate, EstimateLoad(m_pWorld));
	}
	const f32 lateness = f32(std::max(m_nUpdateDelta, limit));
	m_nOverloadEstimate = FloatToInt(f32(m_nOverloadEstimate) * lateness * (1.0f / f32(limit)));
}

// --- Start and pauses

static void PrintState(const char* text) {
	if (g_developer) {
		gm->Printf("%s", text);
	}
}

void CPhysicThread::LevelStartSteps() {
	if (!m_pWorld) {
		return;
	}
	const FloatFaultReport report;
	m_nIterations = m_nMaxIterations;
	for (i32 i = 0; i < 3; i++) {
		TakeStep(false);
	}
	CleanSpace();
}

void CPhysicThread::CleanSpace() {
	dSpaceClean(m_pSpace);
	dGeomComputeAABB(m_pSpace);
}

// Only its own updates hold a creature on the ground. Those that a level's script has woken before the first frame wait until the rest has
// settled.
class CreaturesHeld {
public:
	CreaturesHeld() {
		if (!g_pEM) {
			return;
		}
		for (CEntity* entity : g_pEM->m_Entities) {
			const CMonster* creature = entity ? entity->GetMonster() : nullptr;
			if (creature && creature->m_pShadow && (creature->m_pShadow->m_dwState & SHS_PHYSIC)) {
				creature->m_pShadow->DisablePhysic();
				m_Shadows.push_back(creature->m_pShadow);
			}
		}
	}
	~CreaturesHeld() {
		for (CMonsterShadow* shadow : m_Shadows) {
			shadow->EnablePhysic();
		}
	}
	CreaturesHeld(const CreaturesHeld&) = delete;

private:
	std::vector<CMonsterShadow*> m_Shadows;
};

// Runs steps until everything sleeps. Objects that don't fall asleep in time are put to sleep.
void CPhysicThread::Settle() {
	const CreaturesHeld held;
	m_nIterations = m_nMaxIterations;
	for (i32 left = game_physic_world_rest_frames.Int(); dWorldHasEnabledBodies(m_pWorld); left--) {
		if (left <= 0) {
			dWorldDisableAllBodies(m_pWorld);
			return;
		}
		TakeStep(false);
	}
}

template <class Visit>
static void ForEachPhysicEntity(Visit visit) {
	for (CEntity* entity : g_pEM->m_Entities) {
		if (CPhysic* physic = CPhysic::From(entity)) {
			visit(*physic);
		}
	}
}

void CPhysicThread::Start(bool settle) {
	PrintState("CPhysicThread start thread...");
	if (!m_pWorld) {
		return;
	}
	if (settle) {
		if (g_pEM) {
			// What falls into another room before its first update would otherwise be taken for lost, and removed.
			ForEachPhysicEntity([](CPhysic& entity) { entity.m_dwState &= ~ESB_ROOM_NOT_TRACKED; });
		}
		Settle();
	}
	CleanSpace();
	dWorldResizeTempMemory(GetStepBytes(game_physic_temp_work_mempool_size));
	if (settle || !m_bLoaded) {
		m_nOwedTime = 0;
		if (g_pEM) {
			ForEachPhysicEntity([](CPhysic& entity) { entity.UpdatePhysic(); });
		}
	}
	m_bLoaded = false;
	m_bStopped = false;
	m_nPauseCount = 1;
	m_nPendingSteps = 0;
	m_nLastTime = m_nTime = GetGameTime();
}

void CPhysicThread::StopThread() {
	PrintState("CPhysicThread::StopThread");
	m_bStopped = true;
}

void CPhysicThread::Pause() {
	if (m_nPauseCount != 0) {
		PrintState("CPhysicThread cant pause thread - already paused...");
		return;
	}
	PrintState("CPhysicThread paused...");
	if (!m_bStopped) {
		m_nPendingSteps = 0;
		m_nPauseCount++;
	}
}

void CPhysicThread::Continue() {
	if (m_nPauseCount <= 0) {
		PrintState("CPhysicThread cant continue thread - already continued...");
		return;
	}
	PrintState("CPhysicThread continued...");
	if (!m_bStopped) {
		m_nPendingSteps = -1;
		m_nPauseCount--;
	}
}
