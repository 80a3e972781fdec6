// The physics stepper of the running level.
#pragma once

#include "engine/types.h"
#include "game/core/moment.h"

class CEntity;
class CMedia;
class ConsoleVar;
class CPhysic;
class CPhysicSurfaces;
namespace physics {
struct dxBody;
struct dxGeom;
struct dxJoint;
struct dxJointGroup;
struct dxSpace;
struct dxWorld;
} // namespace physics

// Measured since the last time somebody asked.
struct TPhysicStepStats {
	f64 totalTime; // seconds: collision and solver together
	f64 collideTime;
	f64 worldTime;
	i32 contacts;
	i32 steps;
};

// There is one, g_pPhysicThread, while a level runs. In spite of its name it runs on the host's
// thread: it advances the physics world in fixed steps to the time of the game clock. Lengths in the
// world are metres, 1000 units of the game.
//
// After a load that failed there is no world, and every operation copes.
class CPhysicThread {
public:
	CPhysicThread();
	explicit CPhysicThread(CMedia& media); // from a saved game
	~CPhysicThread();
	CPhysicThread(const CPhysicThread&) = delete;
	CPhysicThread& operator=(const CPhysicThread&) = delete;

	// The game frame and time up to which Frame steps.
	void SetFrameTime();
	void Frame();
	f32 GetFrameSteps() const; // how many the physics world is behind the game
	// Puts the world to rest first when asked, and leaves the stepper running but held.
	void Start(bool settle);
	void LevelStartSteps();
	void StopThread();

	// Pause and Continue belong to the game's pauses; the others to the console.
	void Pause();
	void Continue();
	void PauseSteps() { m_nPendingSteps = 0; }
	void ContinueSteps() { m_nPendingSteps = -1; }
	void StepCount(i32 steps) { m_nPendingSteps = steps; }

	// Values out of range are brought into it.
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

	// A body of the object woke: it will run in the next frame pass.
	void AddActivated(CPhysic* physic);
	void ForgetActivated(CPhysic* physic);

	// The world's objects are at the start of a save, and the stepper's own state follows the entities. In between, nobody
	// may renumber the library's objects.
	static void LoadStage1(CMedia& media);
	void Archive(CMedia& media);
	static void ArchiveIds(CMedia& media); // by which waiting events name shapes and bodies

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
	physics::dxBody* m_pWatchedBody = nullptr; // shown by the debug panel
	CPhysicSurfaces* m_pSurfaces = nullptr;

	bool m_bContactsTold = false; // that there were more than fit into memory
	i32 m_nPauseCount = 0;
	i32 m_nPendingSteps = -1; // -1 runs with the clock, 0 stands, n single steps
	bool m_bStopped = true;
	bool m_bLoaded = false;      // and not started since: the objects stand where their bodies are
	i32 m_nOverloadEstimate = 0; // per cent; above 100 when frames come late
	i32 m_nUpdateDelta = 0;      // milliseconds that the last frame had to catch up
	u32 m_nFrame = 0;
	TMoment m_nTime;
	TMoment m_nLastTime; // accounted for up to here
	i32 m_nOwedTime = 0;
	TPhysicStepStats m_Stats{};

	u32 m_nStepper = STEPPER_FAST;
	u32 m_nLCPMode = 0;
	u32 m_nUpdatesPerSecond = 100;
	u32 m_nMaxIterations = 10;
	u32 m_nMinIterations = 2; // under overload
	u32 m_nIterations = 10;   // in the present step
	u32 m_nMaxContacts = 16;  // between two geoms
	f32 m_fPushForce = 1000;
	f32 m_fPushForceDistance = 300;
	f32 m_fGravity = 0; // in the units of the world

	// Entities whose bodies woke since the frame pass was gathered last; null for one that is gone.
	CEntity* m_ActivatedEntities[MAX_ENTITIES] = {};
	i32 m_nActivatedCount = 0;

private:
	enum Stepper : u32 { STEPPER_QUICK = 0, STEPPER_FAST = 1 };

	static void PrepareLibrary(const ConsoleVar& temporaryMemory);
	// The variables of memory sizes count in MiB.
	static i32 GetBytes(const ConsoleVar& size);
	// The size of the memory for one step.
	static i32 GetStepBytes(const ConsoleVar& size);
	void MakeWorld();
	void AddSleepTemplates();
	void LoadSurfaces();

	f32 GetStepLength() const { return 1.0f / f32(m_nUpdatesPerSecond); }
	void Step();
	void CatchUp();
	void TakeStep(bool timed);
	void Collide();
	void Solve();
	void Settle();
	void CleanSpace();

	void SaveStage1(CMedia& media);
	void ArchiveSettings(CMedia& media);
	void LimitSettings();
	void ArchiveObjects(CMedia& media);
};

extern CPhysicThread* g_pPhysicThread;

// The cube round the level.
extern BBox g_PhysicWorldCube;

// References to objects of the physics world in a save.
void PhysicArchiveGeomPtr(physics::dxGeom*& geom, CMedia& media);
void PhysicArchiveBodyPtr(physics::dxBody*& body, CMedia& media);
void PhysicArchiveSpacePtr(physics::dxSpace*& space, CMedia& media);
void PhysicArchiveJointPtr(physics::dxJoint*& joint, CMedia& media);
