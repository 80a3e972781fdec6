// Represents an entity in the physics world that isn't moved by physics.
#pragma once

#include "engine/types.h"
#include "game/physics/shadows/move_modes.h"

class CEntity;
class CMedia;
class CPhysicGeom;
namespace physics {
struct dxBody;
struct dxJoint;
} // namespace physics

enum PhysicShadowKind : i32 {
	PSK_TECHNIC,
	PSK_COMMON, // doors and custom objects
	PSK_MONSTER
};

// Doors, custom objects, creatures and vehicles own one each and give it out through
// CEntity::GetMover.
class CPhysicShadow {
public:
	CPhysicShadow() = default;
	CPhysicShadow(const CPhysicShadow&) = delete;
	CPhysicShadow& operator=(const CPhysicShadow&) = delete;

	// The base's part of a save; each kind puts its own mark in front and its own fields behind.
	virtual void Archive(CMedia& media);
	virtual void Update(CEntity* entity, CPhysicGeom* contact) = 0;
	// The entity has moved by itself, or was put elsewhere.
	virtual void OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) = 0;
	virtual void SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) = 0;
	virtual void DestroyPhysic() = 0;
	virtual void DebugDraw() = 0;
	virtual void SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) = 0;
	virtual void SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) = 0;
	virtual void SetMoveMode(i32 mode) = 0;
	virtual void EnablePhysic() = 0;
	virtual void DisablePhysic() = 0;
	virtual void SetCollide(bool on) = 0;
	virtual bool IsCollide() = 0;
	// Takes the tuning values of that name from the surfaces file.
	virtual void SetTemplate(const char* name) = 0;
	virtual bool IsBound() = 0;
	// Whether the entity's geom belongs into the space of the room where the entity stands.
	virtual bool UsesRoomSpace() = 0;
	// Whether it carries creatures that stand on it.
	virtual bool IsLift() { return false; }
	virtual void OnBodyStep() {}
	virtual ~CPhysicShadow() = default;

	physics::dxBody* m_pBody = nullptr;
	physics::dxJoint* m_pJoint = nullptr;
	QVec3 m_vReserved0;
	QVec3 m_vReserved1;
	QVec3 m_vOrigin; // reported back to the entity
	QVec3 m_vVelocity;
	QVec3 m_vOffset; // from the entity's origin to the centre of the body
	i32 m_nMoveMode = MSJM_GROUND_MOVING;
	i32 m_nShadowKind = PSK_TECHNIC;
};

// The name of the shadow's move mode, or "<BAD_MOVE_MODE>".
const char* PhysicMoveModeName(const CPhysicShadow& shadow);

// The edges of a box that stands somewhere in the world, for debug drawings.
void DrawBoxEdges(const BBox& box, const QMatrix4& place, u32 colour);
