// The physics world.
#include <cstring>

#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/world/stepper.h"

// Null, after a message, without a level.
static CPhysicThread* GetStepper() {
	if (!g_pPhysicThread) {
		gm->Printf("There is no physics world");
	}
	return g_pPhysicThread;
}

// A word that wasn't given leaves the value as it is.
static void ReadWord(const CVarsContainer& words, i32 index, i32& value) {
	value = index < words.count ? words.GetInt(index) : value;
}

static void ReadWord(const CVarsContainer& words, i32 index, f32& value) {
	value = index < words.count ? words.GetFloat(index) : value;
}

// --- Steps

void Cmd_physic_pause(CVarsContainer& words) {
	if (CPhysicThread* stepper = GetStepper()) {
		stepper->PauseSteps();
	}
}

void Cmd_physic_continue(CVarsContainer& words) {
	if (CPhysicThread* stepper = GetStepper()) {
		stepper->ContinueSteps();
	}
}

void Cmd_physic_step(CVarsContainer& words) {
	i32 steps = 1;
	ReadWord(words, 1, steps);
	if (CPhysicThread* stepper = GetStepper()) {
		stepper->StepCount(steps);
	}
}

void Cmd_physic_quickstepparameters(CVarsContainer& words) {
	CPhysicThread* stepper = GetStepper();
	if (!stepper) {
		return;
	}
	i32 updates = i32(stepper->m_nUpdatesPerSecond), iterations = stepper->GetQuickStepIterations();
	f32 w = stepper->GetQuickStepW();
	ReadWord(words, 1, updates);
	ReadWord(words, 2, iterations);
	ReadWord(words, 3, w);
	stepper->SetQuickStepParams(updates, iterations, w);
	gm->Printf("Switched to quickstep solver");
	gm->Printf("============================");
	gm->Printf("Updates per second = %d", i32(stepper->m_nUpdatesPerSecond));
	gm->Printf("Iterations = %d", stepper->GetQuickStepIterations());
	gm->Printf("SOR over-relaxation = %f", stepper->GetQuickStepW());
}

void Cmd_physic_faststepparameters(CVarsContainer& words) {
	CPhysicThread* stepper = GetStepper();
	if (!stepper) {
		return;
	}
	i32 updates = i32(stepper->m_nUpdatesPerSecond), most = i32(stepper->m_nMaxIterations);
	i32 least = i32(stepper->m_nMinIterations), mode = i32(stepper->m_nLCPMode);
	ReadWord(words, 1, updates);
	ReadWord(words, 2, most);
	ReadWord(words, 3, least);
	ReadWord(words, 4, mode);
	stepper->SetStepFastParams(updates, most, least, mode);
	gm->Printf("Switched to faststep solver");
	gm->Printf("===========================");
	gm->Printf("Updates per second = %d", i32(stepper->m_nUpdatesPerSecond));
	gm->Printf("Max iterations = %d", i32(stepper->m_nMaxIterations));
	gm->Printf("Min iterations = %d", i32(stepper->m_nMinIterations));
	gm->Printf("LCP mode = %d", i32(stepper->m_nLCPMode));
}

// --- Contacts and surfaces

void Cmd_physic_setmaxcontacts(CVarsContainer& words) {
	CPhysicThread* stepper = GetStepper();
	if (!stepper) {
		return;
	}
	i32 contacts = i32(stepper->m_nMaxContacts);
	f32 force = stepper->m_fPushForce, distance = stepper->m_fPushForceDistance;
	ReadWord(words, 1, contacts);
	ReadWord(words, 2, force);
	ReadWord(words, 3, distance);
	stepper->SetContactParams(contacts, force, distance);
	gm->Printf("Max contacts = %d", i32(stepper->m_nMaxContacts));
	gm->Printf("Push force = %f", stepper->m_fPushForce);
	gm->Printf("Push force distance = %f", stepper->m_fPushForceDistance);
}

void Cmd_physic_reload_surfaceman(CVarsContainer& words) {
	if (CPhysicThread* stepper = GetStepper()) {
		stepper->ReloadSurfaces();
	}
}

// --- Reports

void Cmd_physic_memory(CVarsContainer& words) {
	if (CPhysicThread* stepper = GetStepper()) {
		stepper->PrintMemory();
	}
}

void Cmd_physic_dumpspace(CVarsContainer& words) {
	CPhysicThread* stepper = GetStepper();
	if (!stepper) {
		return;
	}
	const i32 mode = physics::dGetSpaceDumpMode();
	if (!std::strcmp(words.GetString(1), "full")) {
		physics::dSetSpaceDumpMode(1);
	}
	stepper->DumpSpace("ode_space.txt");
	physics::dSetSpaceDumpMode(mode);
}

COMMAND_NOT_AVAILABLE(physic_autodisable)
COMMAND_NOT_AVAILABLE(physic_import_scene)
COMMAND_NOT_AVAILABLE(physic_import_body)
COMMAND_NOT_AVAILABLE(physic_import_ragdoll)
COMMAND_NOT_AVAILABLE(physic_editor_adjust_mo)
COMMAND_NOT_AVAILABLE(physic_construction_settings)
COMMAND_NOT_AVAILABLE(physic_motion_parameters)
COMMAND_NOT_AVAILABLE(physic_serialize)
COMMAND_NOT_AVAILABLE(physic_bulletkickfactor)
COMMAND_NOT_AVAILABLE(physic_splashkickfactor)
COMMAND_NOT_AVAILABLE(physic_damagekickfactor)
