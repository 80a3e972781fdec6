// The physics world.
#include <memory>
#include <string_view>

#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/physics/library/bodies/auto_disable.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// Null, after a message, when no level is running.
static CPhysicThread* GetStepper() {
	if (!g_pPhysicThread) {
		gm->Printf("There is no physics world");
	}
	return g_pPhysicThread;
}

// Also null after a load that failed.
static dxWorld* GetWorld() {
	CPhysicThread* stepper = GetStepper();
	return stepper ? stepper->m_pWorld : nullptr;
}

// A missing word leaves the value unchanged.
static void ReadWord(const CVarsContainer& words, i32 index, i32& value) {
	if (index < words.count) {
		value = words.GetInt(index);
	}
}

static void ReadWord(const CVarsContainer& words, i32 index, f32& value) {
	if (index < words.count) {
		value = words.GetFloat(index);
	}
}

// --- Steps

PLAIN_COMMAND(physic_pause, GetStepper(), PauseSteps())
PLAIN_COMMAND(physic_continue, GetStepper(), ContinueSteps())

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

PLAIN_COMMAND(physic_reload_surfaceman, GetStepper(), ReloadSurfaces())

// --- Reports

PLAIN_COMMAND(physic_memory, GetStepper(), PrintMemory())

void Cmd_physic_dumpspace(CVarsContainer& words) {
	CPhysicThread* stepper = GetStepper();
	if (!stepper) {
		return;
	}
	const i32 mode = dGetSpaceDumpMode();
	if (IsWord(words, 1, "full")) {
		dSetSpaceDumpMode(1);
	}
	stepper->DumpSpace("ode_space.txt");
	dSetSpaceDumpMode(mode);
}

// --- Rest, joints and constructions

// False when no setting has that keyword.
static bool SetRest(dAutoDisableParams& values, std::string_view keyword, const CEventVar& value) {
	const std::pair<std::string_view, f32*> settings[] = {{"avel0", &values.avel0}, {"avel1", &values.avel1}, {"lvel0", &values.lvel0},
	                                                      {"lvel1", &values.lvel1}, {"time0", &values.time0}, {"time1", &values.time1}};
	if (keyword == "steps") {
		values.steps = value.GetInt();
		return true;
	}
	for (const auto& [name, setting] : settings) {
		if (keyword == name) {
			*setting = value.GetFloat();
			return true;
		}
	}
	return false;
}

void Cmd_physic_autodisable(CVarsContainer& words) {
	dxWorld* world = GetWorld();
	if (!world) {
		return;
	}
	const char* name = words.count > 3 ? words.GetString(3) : nullptr;
	dAutoDisableParams values;
	if (!dWorldGetAutoDisableParams(world, values, name)) {
		gm->Printf("Cant find autodisable template %s", name ? name : "");
		return;
	}
	if (HasWords(words, 2, "Usage: physic_autodisable [help|avel0|lvel0|time0|avel1|lvel1|time1|steps] [<value>] [<template name>]") &&
	    SetRest(values, words.GetString(1), words.Get(2))) {
		dWorldSetAutoDisableParams(world, values, name);
	}
	gm->Printf("%s", "");
	gm->Printf("template name %s", name ? name : "default");
	gm->Printf("steps = %d", values.steps);
	gm->Printf("avel0 = %f", f64(values.avel0));
	gm->Printf("lvel0 = %f", f64(values.lvel0));
	gm->Printf("time0 = %f", f64(values.time0));
	gm->Printf("avel1 = %f", f64(values.avel1));
	gm->Printf("lvel1 = %f", f64(values.lvel1));
	gm->Printf("time1 = %f", f64(values.time1));
}

void Cmd_physic_construction_settings(CVarsContainer& words) {
	f32 external, contact, collapse;
	dGetConstructionSettings(&external, &contact, &collapse);
	ReadWord(words, 1, external);
	ReadWord(words, 2, contact);
	ReadWord(words, 3, collapse);
	gm->Printf("externalFactor %f", external);
	gm->Printf("contactFactor %f", contact);
	gm->Printf("factorGradualCollapse %f", collapse);
	dSetConstructionSettings(external, contact, collapse);
}

void Cmd_physic_motion_parameters(CVarsContainer& words) {
	dxWorld* world = GetWorld();
	if (!world) {
		return;
	}
	dMotionParams* motion = dWorldGetMotionParams(world);
	ReadWord(words, 1, motion->fmax);
	ReadWord(words, 2, motion->erp);
	ReadWord(words, 3, motion->cfm);
	ReadWord(words, 4, motion->angle_erp);
	gm->Printf("fmax %f", motion->fmax);
	gm->Printf("erp %f", motion->erp);
	gm->Printf("cfm %f", motion->cfm);
	gm->Printf("angle_erp %f", motion->angle_erp);
}

// --- The state of the whole world, kept in memory

// The first part holds the objects themselves, and can only be loaded into an empty world. The second part holds the
// connections to the game's objects, and can only be loaded for the same objects.
struct KeptState {
	std::unique_ptr<void, void (*)(void*)> buffer{nullptr, dSerializeFree};
	i32 size = 0;
	i32 numbering = 0; // numbering of the objects in part 2; 0 for part 1
};

static KeptState s_Kept;

static void KeepState(i32 part) {
	s_Kept = {};
	if (part == 2) {
		dSerializeNumberObjects();
	}
	void* buffer = nullptr;
	if (!dSerializeSave(&buffer, &s_Kept.size, part)) {
		gm->Warning(0, "%s", dSerializeGetContext());
		return;
	}
	s_Kept.buffer.reset(buffer);
	s_Kept.numbering = part == 2 ? dSerializeGetNumbering() : 0;
}

static void RestoreState(i32 part) {
	if (part == 2 && (!s_Kept.numbering || s_Kept.numbering != dSerializeGetNumbering())) {
		gm->Warning(0, "No state of the present physics objects was saved by save2");
	} else if (!dSerializeLoad(s_Kept.buffer.get(), s_Kept.size, part)) {
		gm->Warning(0, "%s", dSerializeGetContext());
	}
}

void Cmd_physic_serialize(CVarsContainer& words) {
	if (!HasWords(words, 1, "Usage: physic_serialize save|load|free|dump")) {
		return;
	}
	const std::string_view keyword = words.GetString(1);
	if (keyword == "free") {
		s_Kept = {};
	} else if ((keyword == "save1" || keyword == "save2") && GetWorld()) {
		KeepState(keyword.back() - '0');
	} else if ((keyword == "load1" || keyword == "load2") && GetWorld()) {
		RestoreState(keyword.back() - '0');
	}
}

// --- The object in the line of sight

// Null, after a message, when there is none.
static CPhysic* TraceToPhysicObject() {
	CEntity* entity = TraceAimedEntity();
	if (entity && !(entity->m_dwType & ET_ODEPHYSIC)) {
		gm->Printf("Can't trace to entity");
		return nullptr;
	}
	return static_cast<CPhysic*>(entity);
}

void Cmd_physic_bulletkickfactor(CVarsContainer& words) {
	CPhysic* object = HasWords(words, 1, "Bullet kick mass factor needed") ? TraceToPhysicObject() : nullptr;
	if (object) {
		object->Post(MakeEvent(ET_KickMass, -1, object->m_fSplashKickMass, words.GetFloat(1)));
	}
}

void Cmd_physic_splashkickfactor(CVarsContainer& words) {
	CPhysic* object = HasWords(words, 1, "Splash kick mass factor needed") ? TraceToPhysicObject() : nullptr;
	if (object) {
		object->Post(MakeEvent(ET_KickMass, -1, words.GetFloat(1), object->m_fBulletKickMass));
	}
}

void Cmd_physic_damagekickfactor(CVarsContainer& words) {
	CPhysic* object = HasWords(words, 1, "Damage mass factor needed") ? TraceToPhysicObject() : nullptr;
	if (object) {
		object->Post(MakeEvent(ET_Mass, -1, words.GetFloat(1)));
	}
}
