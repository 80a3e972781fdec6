#include "game/physics/world/stepper.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/world.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/step/step.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/landscape.h"
#include "game/physics/world/library_hooks.h"
#include "game/physics/world/physic_cvars.h"

using namespace physics;

CPhysicThread* g_pPhysicThread = nullptr;
BBox g_PhysicWorldCube;

// --- Construction

i32 CPhysicThread::GetBytes(const ConsoleVar& size) {
	return std::clamp(size.Int(), 1, 2047) << 20;
}

// The settings were made for a solver that keeps a tenth as much for each contact.
i32 CPhysicThread::GetStepBytes(const ConsoleVar& size) {
	return (std::clamp(size.Int(), 1, 200) * 10) << 20;
}

void CPhysicThread::PrepareLibrary(const ConsoleVar& temporaryMemory) {
	PhysicSetLibraryHooks();
	dSetGeomDefaultBits(ECLB_GEOM_PHYSIC, ECLB_GEOM_ALL);
	dSetConstructionSettings(3, 200, 1);
	dInitPhysicsMemory(GetStepBytes(temporaryMemory), GetBytes(game_physic_mempool_size));
	PhysicRegisterLandscapeClass();
	PhysicClearPendingHits();
}

CPhysicThread::CPhysicThread() {
	PrepareLibrary(game_physic_temp_warm_mempool_size);
	MakeWorld();
	LoadSurfaces();
	if (g_developer) {
		gm->Printf("CPhysicThread created...");
	}
}

void CPhysicThread::MakeWorld() {
	BBox bounds;
	gm->pWorld->GetWorldBounds(&bounds);
	g_PhysicWorldCube = BBoxToCube(bounds);

	m_pWorld = dWorldCreate();
	m_fGravity = ToPhysic(game_physic_world_gravity.Float());
	dWorldClearTempDisableRegion(m_pWorld);
	dWorldSetGravity(m_pWorld, 0, m_fGravity, 0);
	dWorldSetCFM(m_pWorld, game_physic_world_cfm.Float());
	dWorldSetERP(m_pWorld, game_physic_world_erp.Float());
	dWorldSetContactSurfaceLayer(m_pWorld, ToPhysic(1));
	dWorldSetVelocityLimits(m_pWorld, 30, 55);
	AddSleepTemplates();

	m_pSpace = dSimpleSpaceCreate(nullptr);
	dSpaceSetSelfCollide(m_pSpace, 1);
	dSpaceSetCleanup(m_pSpace, 1);
	m_pContactGroup = dJointGroupCreate(0);
	m_pLandscape = PhysicCreateLandscape(m_pSpace);
	dGeomSetMarkered(m_pLandscape);
	dGeomSetStatic(m_pLandscape);
	dGeomSetData(m_pLandscape, &g_PhysicWorldOwner);
}

// How soon bodies of different kinds fall asleep.
void CPhysicThread::AddSleepTemplates() {
	dAutoDisableParams params;
	dWorldGetAutoDisableParams(m_pWorld, params, nullptr);
	dWorldAddAutoDisable(m_pWorld, params, "ragdoll");
	dWorldAddAutoDisable(m_pWorld, params, "bullet");
	params.time0 = 3;
	params.time1 = 6;
	dWorldAddAutoDisable(m_pWorld, params, "player");
	params.steps = 0;
	dWorldAddAutoDisable(m_pWorld, params, "none");
}

void CPhysicThread::LoadSurfaces() {
	DeleteObject(m_pSurfaces);
	m_pSurfaces = MakeObject<CPhysicSurfaces>(TAG_LEVEL);
	if (!m_pSurfaces || !m_pSurfaces->ReadScript(game_physic_surface_filename.Text())) {
		gm->Error(1, "Initialize physic surfaces failed");
	}
}

void CPhysicThread::ReloadSurfaces() {
	LoadSurfaces();
}

CPhysicThread::~CPhysicThread() {
	if (!m_bStopped) {
		StopThread();
	}
	gm->DPrintf("physic world memory current = %d, peak = %d", dGetMemoryCurrent(0), dGetMemoryPeak(0));
	gm->DPrintf("physic temp memory current = %d, peak = %d", dGetMemoryCurrent(1), dGetMemoryPeak(1));
	if (m_pWorld) {
		dJointGroupDestroy(m_pContactGroup);
		dSpaceDestroy(m_pSpace);
		dWorldDestroy(m_pWorld);
	} else {
		dDestroyMemoryManagers();
	}
	DeleteObject(m_pSurfaces);
	dClosePhysicsRegistry();
}

void CPhysicThread::ResetConstructions() {
	if (m_pWorld) {
		dWorldDestroyConstructions(m_pWorld);
	}
}

// --- Settings

static constexpr i32 MIN_PAIR_CONTACTS = 4;
static constexpr f32 LEAST_PUSH_DISTANCE = 0.00001f;

// Steps in a second, and iterations in a step.
static i32 LimitCount(i32 count) {
	return std::clamp(count, 1, 1000);
}

void CPhysicThread::SetQuickStepParams(i32 updatesPerSecond, i32 iterations, f32 w) {
	m_nUpdatesPerSecond = u32(LimitCount(updatesPerSecond));
	m_nStepper = STEPPER_QUICK;
	if (m_pWorld) {
		dWorldSetQuickStepNumIterations(m_pWorld, LimitCount(iterations));
		dWorldSetQuickStepW(m_pWorld, w);
	}
}

void CPhysicThread::SetStepFastParams(i32 updatesPerSecond, i32 maxIterations, i32 minIterations, i32 lcpMode) {
	m_nUpdatesPerSecond = u32(LimitCount(updatesPerSecond));
	m_nMaxIterations = u32(LimitCount(maxIterations));
	m_nMinIterations = u32(LimitCount(minIterations));
	dSetStepFastFlag(lcpMode);
	m_nLCPMode = u32(dGetStepFastFlag());
	m_nStepper = STEPPER_FAST;
}

void CPhysicThread::SetContactParams(i32 maxContacts, f32 pushForce, f32 pushForceDistance) {
	m_nMaxContacts = u32(std::clamp(maxContacts, MIN_PAIR_CONTACTS, MAX_PAIR_CONTACTS));
	m_fPushForce = pushForce < 0 ? 0 : pushForce;
	m_fPushForceDistance = pushForceDistance <= 0 ? LEAST_PUSH_DISTANCE : pushForceDistance;
}

// A save may hold anything.
void CPhysicThread::LimitSettings() {
	const u32 stepper = m_nStepper == STEPPER_QUICK ? STEPPER_QUICK : STEPPER_FAST;
	SetStepFastParams(i32(m_nUpdatesPerSecond), i32(m_nMaxIterations), i32(m_nMinIterations), i32(m_nLCPMode));
	SetContactParams(i32(m_nMaxContacts), m_fPushForce, m_fPushForceDistance);
	m_nIterations = u32(LimitCount(i32(m_nIterations)));
	m_nStepper = stepper;
	if (m_pWorld) {
		dWorldSetQuickStepNumIterations(m_pWorld, LimitCount(dWorldGetQuickStepNumIterations(m_pWorld)));
	}
}

i32 CPhysicThread::GetQuickStepIterations() {
	return m_pWorld ? dWorldGetQuickStepNumIterations(m_pWorld) : 0;
}

f32 CPhysicThread::GetQuickStepW() {
	return m_pWorld ? dWorldGetQuickStepW(m_pWorld) : 0;
}

// --- Woken entities

void CPhysicThread::AddActivated(CPhysic* physic) {
	if ((physic->m_dwPhysicFlags2 & EPHF2_ACTIVATED) || (physic->m_dwState & ESB_DELETED)) {
		return;
	}
	physic->m_dwPhysicFlags2 |= EPHF2_ACTIVATED;
	if (m_nActivatedCount < MAX_ENTITIES) {
		m_ActivatedEntities[m_nActivatedCount++] = physic;
	}
}

void CPhysicThread::ForgetActivated(CPhysic* physic) {
	if (physic->m_dwPhysicFlags2 & EPHF2_ACTIVATED) {
		std::replace(m_ActivatedEntities, m_ActivatedEntities + m_nActivatedCount, static_cast<CEntity*>(physic),
		             static_cast<CEntity*>(nullptr));
	}
}
