// Represents a game object inside the physics library.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;
namespace physics {
struct dxBody;
}

// The type of the object that m_pOwner points to: a CPhysic, a CRoom, a CPhysicJoint, or for the other kinds a CEntity.
enum PhysicOwnerKind : i32 {
	POK_NONE,
	POK_PHYSIC,
	POK_ROOM,
	POK_CREATURE,
	POK_DOOR,
	POK_CUSTOM,
	POK_DESTRUCTIBLE,
	POK_BREAKABLE,
	POK_ITEM,
	POK_JOINT
};

enum PhysicBaseFlags : i32 {
	PBF_STATIC = 1 // two objects that both have it never touch
};

enum PhysicHitFlags : i32 {
	PHF_EFFECT = 1, // the materials make a sound or particles, and nobody has taken them
	PHF_SECOND = 2  // the receiver is the pair's second object
};

// The user data of every body, geom and joint that the game makes: its owner, its material, and the hardest contact in the
// present game frame. It is a part of its owner.
class CPhysicBase {
public:
	explicit CPhysicBase(i32 flags = 0) : m_nFlags(flags) {}
	virtual ~CPhysicBase();
	CPhysicBase(const CPhysicBase&) = delete;
	CPhysicBase& operator=(const CPhysicBase&) = delete;

	// Called once for each touching pair and physics step, with the deepest contact. The flags are PhysicHitFlags. Returns
	// true when this object makes the sound or particles.
	virtual bool ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
	                      i32 surface2, physics::dxBody* otherBody);

	void SetSurfaceFromEntity(const CEntity* entity);
	void SetMonsterOwner(CEntity* creature);
	void SetPlayerOwner(CEntity* player);
	void Archive(CMedia& media);

	i32 m_nKind = POK_NONE;
	void* m_pOwner = nullptr;
	i32 m_nSurface = 0; // material id
	i32 m_nHitFrame = -9999;
	CPhysicBase* m_pHitOther = nullptr;
	f32 m_fHitStrength = 0; // depth in metres
	f32 m_vHitPoint[4] = {};
	i32 m_nFlags;

private:
	friend void PhysicProcessPendingHits();
	friend void PhysicClearPendingHits();
	void LeavePendingHits();
	void SetCreatureOwner(CEntity* creature, const char* surface);

	CPhysicBase* m_pNextHit = nullptr;
	bool m_bHitQueued = false;
};

// The level's own geometry, and the shots of all weapons.
extern CPhysicBase g_PhysicWorldOwner;
extern CPhysicBase g_PhysicLeadShots;

// Puts the owners of everything hit since the last call into the frame pass.
void PhysicProcessPendingHits();
void PhysicClearPendingHits();

// The entity behind a user data; null for rooms and the level.
CEntity* PhysicUserDataGetEntity(const CPhysicBase* base);
bool PhysicUserDataIsRemoved(const CPhysicBase* base);

// User data as saves hold it. A number that leads nowhere gives null and, unless quiet, an error.
i32 PhysicUserDataToId(const CPhysicBase* base);
CPhysicBase* PhysicIdToUserData(i32 id, bool quiet);
