// The base of the entities that the physics world moves.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_base.h"
#include "game/physics/world/physic_flags.h"

namespace physics {
struct dxBody;
struct dxGeom;
}

// Its physics part comes first and its entity part behind; the entity framework only holds the entity.
class CPhysic : public CPhysicBase, public CEntity {
public:
	CPhysic();
	~CPhysic() override;

	// --- Once for each level or frame ---
	static void InitializePhysicSounds();
	static void ExpireHitEffects();
	static void ClearGlobalLists();
	static void DrawDebugLines();
	// What the objects of a level share.
	static void ArchiveGlobals(CMedia& media);

	// The shape, or the space of shapes, that stands for the object.
	virtual physics::dxGeom* GetGeom() { return nullptr; }
	// Puts an object of a pool into the world, awake.
	virtual void SetTransform(const QVec3& position, const QVec3 rotation[3], i32 room) {}
	// Brings the entity to where its body is.
	virtual bool UpdatePhysic() { return false; }
	// Adds the object's own forces to a body of it, in every physics step while that is awake.
	virtual void OnBodyStep(physics::dxBody* body, f32 step) {}

	// The next object of the chain that this one belongs to, and a chain without that one.
	CPhysic* GetLinkedPhysic();
	void RelinkToLinked();

	// Both parts have members of these names; here they mean the entity's.
	using CEntity::Archive;
	using CEntity::m_nSurface;
	using CEntity::m_pOwner;

	physics::dxBody* m_pBody = nullptr;
	u32 m_dwPhysicFlags = EPHF_ENABLED | EPHF_MOVED | EPHF_FIRSTUPDATE | EPHF_MODELOFFSET | EPHF_SHOOTABLE;
	u32 m_dwPhysicFlags2 = 0;
	TEntityRef m_NextPart;
	i32 m_nAttachSlot = 0;           // the item slot of its holder's model

	static u32 s_nLastPart;          // unique id of the part that was built last
	static bool s_bNoRoomSpaces;     // objects that are built now stay out of the rooms' spaces
};
