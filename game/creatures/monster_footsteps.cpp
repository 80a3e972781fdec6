// The steps of a creature, as announced by its animations: their sound, and what they stir up.
#include "engine/game_import.h"
#include "engine/skip_bits.h"
#include "engine/world.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"

void CMonster::EH_FootStep(CEvent* event) {
	static constexpr i32 LADDER_INTERVAL = 500;
	if (!(event->source & EVS_CHANNEL_ONE)) {
		return;
	}
	if (m_pShadow && (m_pShadow->m_dwContacts & SHC_LADDER)) {
		PlayBodySound(GetLadderSoundType(m_pShadow->m_nSurface), LADDER_INTERVAL);
		return;
	}
	if (!(m_dwMonsterFlags & MNF_ON_GROUND) || (m_dwMonsterFlags & MNF_DUCKED)) {
		return;
	}
	if (m_pShadow) {
		PlayBodySound(GetFootstepSoundType(m_pShadow->m_nSurface), 0);
	}
	QVec3 foot;
	if (FindFrontFoot(foot)) {
		CastStepEffect(foot);
	}
}

// The foot that is farther ahead; false for a model without feet.
bool CMonster::FindFrontFoot(QVec3& out) {
	QMatrix4 left, right;
	if (!m_pModel || !GetTagMatrixByName("Bip01_L_Foot_lo", left, false) || !GetTagMatrixByName("Bip01_R_Foot_lo", right, false)) {
		return false;
	}
	const QVec3 feet[2] = {MatrixGetTranslation(left), MatrixGetTranslation(right)};
	QVec3 forward;
	GetForward(forward);
	out = feet[Dot(feet[0] - origin, forward) > Dot(feet[1] - origin, forward) ? 0 : 1];
	return true;
}

static TraceResult TraceUpright(const QVec3& foot, f32 from, f32 to, i32 mask) {
	return TraceLevel(foot + QVec3{0, from, 0}, foot + QVec3{0, to, 0}, mask);
}

void CMonster::CastStepEffect(const QVec3& foot) {
	static constexpr QVec3 UP = {0, 1, 0};
	static constexpr i32 WEATHER = 0x1;
	if (!g_pEffMgr) {
		return;
	}
	const auto cast = [this](const char* name, const QVec3& at, const QVec3& direction) {
		g_pEffMgr->CreateEffect(g_pEffMgr->GetEffectId(name), room, at, direction);
	};
	const TraceResult water = TraceUpright(foot, -300, 600, TRACE_WATER_SURFACES);
	if (!water.startSolid && !water.allSolid && water.fraction < 1) {
		cast("sys_water_splash_footsteps", water.end, UP);
		return;
	}
	if (gm->pConsole->GetVariableInt("cl_fx_weather") & WEATHER) {
		const TraceResult sky = TraceUpright(foot, 300, 10000000, LETS_SHOTS_PASS);
		if (!sky.startSolid && !sky.allSolid && sky.fraction >= 1) {
			cast("sys_rain_footsteps", foot, UP);
			return;
		}
	}
	const TraceResult ground = TraceUpright(foot, 600, -300, LETS_WALKERS_PASS | LETS_ACTORS_PASS);
	CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
	if (ground.startSolid || ground.fraction >= 1 || !surfaces) {
		return;
	}
	if (surfaces->GetSurfaceEffect(ground.surface >> 8) == SURFACE_SAND) {
		cast("sys_sand_footsteps", ground.end, ground.normal);
	}
}
