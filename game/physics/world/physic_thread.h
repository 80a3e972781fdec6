// The physics stepper of the running level.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;
class CPhysicSurfaces;
namespace physics {
struct dxBody;
struct dxGeom;
struct dxJointGroup;
struct dxSpace;
struct dxWorld;
}

// Measured since the last time somebody asked.
struct TPhysicStepStats {
	f64 totalTime;           // seconds: collision and solver together
	f64 collideTime;
	f64 worldTime;
	i32 contacts;
	i32 steps;
};

// There is one, g_pPhysicThread, while a level runs. In spite of its name it runs on the host's
// thread: it advances the physics world in fixed steps to the time of the game clock. Lengths in the
// world are metres, 1000 units of the game.
class CPhysicThread {
public:
	CPhysicThread();
	explicit CPhysicThread(CMedia& media);   // from a saved game
	~CPhysicThread();
	CPhysicThread(const CPhysicThread&) = delete;
	CPhysicThread& operator=(const CPhysicThread&) = delete;

	// The game and time that the steps of this frame belong to.
	void SetFrameTime();
	void Frame();
	// Puts the world to rest first when asked, and leaves the stepper running but held.
	void Start(bool settle);
	void LevelStartSteps();
	void StopThread();
	void Destroy();

	// Pause and Continue belong to the game's pauses; the others to the console.
	void Pause();
	void Continue();
	void PauseSteps();
	void ContinueSteps();
	void StepCount(i32 steps);

	void SetQuickStepParams(i32 updatesPerSecond, i32 iterations, f32 w);
	void SetStepFastParams(i32 updatesPerSecond, i32 maxIterations, i32 minIterations, i32 lcpMode);
	void SetContactParams(i32 maxContacts, f32 pushForce, f32 pushForceDistance);
	i32 GetQuickStepIterations();
	f32 GetQuickStepW();
	void ReloadSurfaces();
	// Forgets the breakable constructions.
	void ResetConstructions();
	// False when no step was taken.
	bool GetStepStats(TPhysicStepStats* out);

	// The world's objects stand at the start of a save, the stepper's own state behind the entities.
	static void LoadStage1(CMedia& media);
	void Archive(CMedia& media);

	void DrawSpace();
	void DrawConstructions();
	void DebugDump();
	void DebugRender();
	void DrawWorldBounds();
	void PrintMemory();
	void DumpSpace(const char* fileName);

	physics::dxJointGroup* m_pContactGroup = nullptr;
	physics::dxWorld* m_pWorld = nullptr;
	physics::dxSpace* m_pSpace = nullptr;
	physics::dxGeom* m_pLandscape = nullptr;
	physics::dxBody* m_pWatchedBody = nullptr;   // shown by the debug panel
	i32 m_nPauseCount = 0;
	i32 m_nOverloadEstimate = 0;                 // per cent; above 100 when frames come late
	i32 m_nUpdateDelta = 0;
	bool m_bStopped = true;
	CPhysicSurfaces* m_pSurfaces = nullptr;
	u32 m_nFrame = 0;
	i32 m_nTime = 0;
	i32 m_nPendingSteps = -1;                    // -1 runs with the clock, 0 stands, n single steps

	// Entities whose bodies woke since the frame pass was gathered last; each stands here once.
	CEntity* m_ActivatedEntities[MAX_ENTITIES] = {};
	i32 m_nActivatedCount = 0;
};

extern CPhysicThread* g_pPhysicThread;

// References to objects of the physics world in a save.
void PhysicArchiveGeomPtr(physics::dxGeom*& geom, CMedia& media);
void PhysicArchiveBodyPtr(physics::dxBody*& body, CMedia& media);
void PhysicArchiveSpacePtr(physics::dxSpace*& space, CMedia& media);
