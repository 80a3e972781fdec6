// The conditions of a script.
#include <cstring>

#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/core/random.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/level/objectives.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_arguments.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/scripting/text_machines/state_machine.h"

static bool IsMarkFarther(const char* mark, i32 distance, CSMObject& object) {
	const CEntity* self = object.GetEntityPtr();
	if (!self) {
		object.DebugPrintf("Self is NULL");
		return false;
	}
	const CEntity* entity = g_pEM->FindEntityByName(mark);
	if (!entity) {
		object.DebugPrintf("Can't find entity by name %s", mark);
		return false;
	}
	return Distance(self->origin, entity->origin) > f32(distance);
}

static bool LooksAt(const char* watcher, i32 angle, i32 distance, CSMObject& object) {
	const CEntity* self = object.GetEntityPtr();
	CEntity* entity = self ? g_pEM->FindEntityByName(watcher) : nullptr;
	return entity && entity->IsLookOn(self->dwNumber, angle, distance, true);
}

static bool IsAlive(const char* name, CSMObject& object) {
	CSMObject* asked = std::strcmp(name, "$self") ? g_pEM->FindEntityByName(name) : &object;
	return asked && !asked->IsDying();
}

static bool IsDamaged(const char* name) {
	CEntity* entity = g_pEM->FindEntityByName(name);
	return entity && entity->IsDamaged();
}

static bool IsGroupAlive(i32 magic, i32 count) {
	return g_pEM->IsGroupAlive(magic) > count && g_pEM->FindLogicGroup(magic) != -1;
}

static bool IsObjectiveDone(const char* name, CSMObject& object) {
	const TObjectives objectives;
	const i32 objective = objectives.Find(name);
	if (objective == -1) {
		object.DebugPrintf("No objective '%s' set", name);
		return false;
	}
	return objectives.IsDone(objective);
}

// -1, 0 or 1 as the variable is less than the number, equal or greater; 2 when it doesn't exist.
static i32 CompareVariable(const char* name, i32 number) {
	i32 value;
	if (!g_pSMVars || !g_pSMVars->FindVarN(name, value)) {
		return 2;
	}
	return (value > number) - (value < number);
}

// A variable that holds a number has no text.
static bool HasText(const char* variable, const char* wanted) {
	const char* text = "";
	if (!g_pSMVars || !g_pSMVars->VarExists(variable)) {
		return false;
	}
	g_pSMVars->GetVarS(variable, &text);
	return !std::strcmp(text, wanted);
}

bool CStateMachine::EvalCondition(i32 code, SMWordList& list, const SMState& state, CSMObject& object) {
	if (code < 0 || code > SM_LAST_CONDITION) {
		return false;
	}
	const SMArguments given(*FindSMToken(code), list, state);
	switch (code) {
	case SM_default: return true;
	case SM_chance: return Random() % 100 <= given.Number(0);
	case SM_time_done: return m_bTimeDone;

	case SM_anim_done: return object.IsAnimDone();
	case SM_triggered: return object.IsTriggered();
	case SM_dying: return object.IsDying();
	case SM_opened: return object.IsOpened();
	case SM_locked: return object.IsLocked();
	case SM_user_control: return object.IsUserControl();
	case SM_is_active: return object.IsActive();
	case SM_crewed: return object.IsCrewed();
	case SM_is_picked: return object.IsPicked();
	case SM_damaged: return object.IsDamaged();
	case SM_behavior_done: return object.IsBehaviorDone();
	case SM_detect_enemy: return object.IsEnemyDetected();
	case SM_hear_sound: return object.HearSound(given.Text(0), f32(given.Number(1)));
	case SM_has_behavior: return object.HasBehavior();
	case SM_has_enemy: return object.HasEnemy();
	case SM_physic_touched: return object.IsPhysicTouched();

	case SM_var_check: return HasText(given.Text(0), given.Text(1));
	case SM_var_eq: return CompareVariable(given.Text(0), given.Number(1)) == 0;
	case SM_var_less: return CompareVariable(given.Text(0), given.Number(1)) == -1;
	case SM_var_greater: return CompareVariable(given.Text(0), given.Number(1)) == 1;
	case SM_cvar_eq: return gm->pConsole->GetVariableInt(given.Text(0)) == given.Number(1);
	case SM_timer_less: return g_pSMScheduler && g_pSMScheduler->GetTimer(given.Text(0)) < given.Number(1) * 0.01;

	case SM_entity_exists: return g_pEM->FindEntityByName(given.Text(0)) != nullptr;
	case SM_entity_is_alive: return IsAlive(given.Text(0), object);
	case SM_other_damaged: return ::IsDamaged(given.Text(0));
	case SM_group_is_alive: return IsGroupAlive(given.Number(0), given.Number(1));
	case SM_mark_dist_greater: return IsMarkFarther(given.Text(0), given.Number(1), object);
	case SM_looks_at: return LooksAt(given.Text(0), given.Number(1), given.Number(2), object);

	case SM_is_objective_done: return IsObjectiveDone(given.Text(0), object);
	case SM_all_objectives_done: return TObjectives().AreAllDone();
	}
	return false;
}
