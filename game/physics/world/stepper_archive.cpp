// The physics world in saved games. Its objects come first, and their connections to the game's objects follow the
// entities.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/state/state_index.h"
#include "game/physics/library/step/step.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/landscape.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_owners.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// --- References

// An object is saved by its number in the library's state.
template <class T>
static void ArchiveIndex(CMedia& media, T*& object, i32 (*getIndex)(T*), T* (*getObject)(i32), dObjectType type) {
	i32 index = media.saving ? getIndex(object) : -1;
	media.ArchiveUnsigned(index);
	if (media.saving) {
		return;
	}
	if (media.failed) {
		object = nullptr;
	} else if (dSerializeIsIndexOf(index, type)) {
		object = getObject(index);
	} else {
		gm->Error(1, "PhysicThread loading error - object %d is missing or of another type", index);
		media.failed = true;
		object = nullptr;
	}
}

void PhysicArchiveGeomPtr(dxGeom*& geom, CMedia& media) {
	media.Mark("<GEOM>");
	ArchiveIndex(media, geom, dSerializeGeomGetIndex, dSerializeGeomGetPtr, dTypeGeom);
}

void PhysicArchiveBodyPtr(dxBody*& body, CMedia& media) {
	media.Mark("<BODY>");
	ArchiveIndex(media, body, dSerializeBodyGetIndex, dSerializeBodyGetPtr, dTypeBody);
}

void PhysicArchiveSpacePtr(dxSpace*& space, CMedia& media) {
	media.Mark("<SPACE>");
	ArchiveIndex(media, space, dSerializeSpaceGetIndex, dSerializeSpaceGetPtr, dTypeSpace);
}

void PhysicArchiveJointPtr(dxJoint*& joint, CMedia& media) {
	media.Mark("<JOINT>");
	ArchiveIndex(media, joint, dSerializeJointGetIndex, dSerializeJointGetPtr, dTypeJoint);
}

// --- The library's state

static void ReportFailure(CMedia& media) {
	gm->Warning(0, "%s", dSerializeGetContext());
	media.failed = true;
}

// The first part holds the objects of the library, the second the game's data in them.
static void SaveLibrary(CMedia& media, i32 part) {
	void* state = nullptr;
	i32 size = 0;
	if (!dSerializeSave(&state, &size, part)) {
		ReportFailure(media);
		return;
	}
	media.ArchiveUnsigned(size);
	media.ArchiveRawVariant(state, u32(size), TAG_LOADING);
	dSerializeFree(state);
}

static void LoadLibrary(CMedia& media, i32 part) {
	void* state = nullptr;
	i32 size = 0;
	media.ArchiveUnsigned(size);
	media.ArchiveRawVariant(state, u32(size), TAG_LOADING);
	if (!media.failed && !dSerializeLoad(state, size, part)) {
		ReportFailure(media);
	}
	TaggedDelete(state);
}

void CPhysicThread::LoadStage1(CMedia& media) {
	media.Mark("<PHYSICSYSTEM>");
	if (media.saving) {
		if (g_pPhysicThread) {
			g_pPhysicThread->SaveStage1(media);
		} else {
			media.failed = true;
		}
		return;
	}
	// There is one stepper at a time, and entities need theirs to the end.
	if (g_pPhysicThread) {
		FlushEntities();
		DeleteObject(g_pPhysicThread);
	}
	g_pPhysicThread = MakeObject<CPhysicThread>(TAG_LEVEL, media);
	media.failed |= !g_pPhysicThread;
}

void CPhysicThread::SaveStage1(CMedia& media) {
	media.Forget([this] { CleanSpace(); }); // as a loaded game does when it starts
	i32 landscapeClass = PhysicGetLandscapeClass();
	media.ArchiveUnsigned(landscapeClass);
	media.Mark("<PhysicEngineRAWDataStage1>");
	SaveLibrary(media, 1);
}

// World, space and the rest come with the library's state, and Archive finds them in it.
CPhysicThread::CPhysicThread(CMedia& media) {
	PrepareLibrary(game_physic_temp_work_mempool_size);
	i32 landscapeClass = PhysicGetLandscapeClass();
	media.ArchiveUnsigned(landscapeClass);
	if (landscapeClass != PhysicGetLandscapeClass()) {
		gm->Error(2, "PhysicThread loading error - inconsistent landscape class number %d != %d", landscapeClass,
		          PhysicGetLandscapeClass());
	}
	media.Mark("<PhysicEngineRAWDataStage1>");
	LoadLibrary(media, 1);
	// Game objects of a damaged save may name the same shape. Until that is known to be right, none can
	// destroy it.
	dHoldObjects(true);
	LoadSurfaces();
	if (g_developer) {
		gm->Printf("CPhysicThread loading...");
	}
}

// --- The numbers of shapes and bodies, by which waiting events name them

static i32* GetId(dxSerializable& object) {
	switch (object.GetType()) {
	case dTypeGeom:
	case dTypeSpace: return &static_cast<dxGeom&>(object).id;
	case dTypeBody: return &static_cast<dxBody&>(object).id;
	default: return nullptr;
	}
}

// The saved objects come first, and in their old order. Objects without a number count as 0.
void CPhysicThread::ArchiveIds(CMedia& media) {
	media.Mark("PhysicIds");
	dxSerializable* object = g_pPhysicsRegistry ? g_pPhysicsRegistry->first : nullptr;
	i32 count = g_pPhysicsRegistry ? g_pPhysicsRegistry->count : 0;
	for (media.Archive(count); count > 0 && !media.failed; count--) {
		i32* own = object ? GetId(*object) : nullptr;
		i32 id = own ? *own : 0;
		media.Archive(id);
		if (!media.saving && own && id > 0) {
			*own = id;
			dReserveObjectId(id);
		}
		object = object ? object->registry_next : nullptr;
	}
}

// --- The stepper's own state

void CPhysicThread::ArchiveSettings(CMedia& media) {
	u32 reserved = 0;
	media.ArchiveUnsigned(m_nPauseCount);
	media.Archive(reserved);
	media.ArchiveUnsigned(m_nOverloadEstimate);
	media.Archive(m_nUpdateDelta);
	media.Archive(m_bStopped);
	media.Archive(m_nFrame);
	ArchiveGameTime(media, m_nTime);
	ArchiveGameTime(media, m_nLastTime);
	media.Archive(m_nOwedTime);
	media.Archive(m_nStepper);
	media.Archive(m_nLCPMode);
	media.Archive(m_nUpdatesPerSecond);
	media.Archive(m_nMaxIterations);
	media.Archive(m_nMinIterations);
	media.Archive(m_nIterations);
	media.Archive(m_nMaxContacts);
	media.Archive(m_fPushForce);
	media.Archive(m_fPushForceDistance);
	media.ArchiveUnsigned(m_nPendingSteps);
	media.Archive(m_fGravity);
}

void CPhysicThread::ArchiveObjects(CMedia& media) {
	ArchiveIndex(media, m_pContactGroup, dSerializeJointGroupGetIndex, dSerializeJointGroupGetPtr, dTypeJointGroup);
	ArchiveIndex(media, m_pWorld, dSerializeWorldGetIndex, dSerializeWorldGetPtr, dTypeWorld);
	PhysicArchiveSpacePtr(m_pSpace, media);
	PhysicArchiveGeomPtr(m_pLandscape, media);
	PhysicArchiveBodyPtr(m_pWatchedBody, media);
	const bool hasAll = m_pWorld && m_pContactGroup && m_pSpace && m_pLandscape;
	const bool isWhole = hasAll && dGeomGetSpace(m_pLandscape) == m_pSpace;
	media.Require(isWhole, "physics world");
	media.failed |= !isWhole;
}

void CPhysicThread::Archive(CMedia& media) {
	CPhysic::ArchiveGlobals(media);
	media.Mark("<CPhysicThread::Archive>");
	ArchiveSettings(media);
	ArchiveObjects(media);
	media.Mark("<PhysicEngineRAWDataStage2>");
	media.Forget([this] {
		// A loaded game has these entities in the order of their numbers, so the running game takes the same order. Empty
		// places come first.
		std::sort(m_ActivatedEntities, m_ActivatedEntities + m_nActivatedCount,
		          [](const CEntity* a, const CEntity* b) { return b && (!a || a->dwNumber < b->dwNumber); });
	});
	if (media.saving) {
		SaveLibrary(media, 2);
		return;
	}
	LoadLibrary(media, 2);
	if (!media.failed) {
		PhysicBindOwners();
		media.failed = !PhysicAreOwnersRight();
	}
	if (media.failed) {
		// The stepper runs with all that it needs or not at all.
		m_pWorld = nullptr;
		m_pSpace = nullptr;
	} else {
		dHoldObjects(false);
	}
	LimitSettings();
	m_bStopped = m_bLoaded = true;
}
