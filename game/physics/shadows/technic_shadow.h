// The solid presence of a vehicle: shapes that follow the bones of its model.
#pragma once

#include "game/physics/shadows/following_shadow.h"

class CTechnics;
class PhysicCompositeObject;
class PhysicCompositeScript;
namespace physics {
struct dxGeom;
struct dxSpace;
} // namespace physics

struct TTechnicGeom {
	i32 nKind = 0; // PhysicShapeKind
	physics::dxGeom* hGeom = nullptr;
	i32 nTag = -1;      // the bone; without one the shape keeps its place in the vehicle
	QMatrix4 mOffset{}; // relative to the bone
	QVec3 vPosition;
	QVec3 mRotation[3]; // axes in the world
	BBox LocalBox;
};

// The values of its template change nothing.
class CTechnicShadow : public CFollowingShadow {
public:
	static constexpr i32 MOST_SHAPES = 64;

	CTechnicShadow() = default;
	~CTechnicShadow() override;

	// Once; the shapes keep the place relative to their bones that they have now.
	void Load(CTechnics* vehicle);
	// Moves the shapes with their bones, or the box with the vehicle.
	void UpdateBones();

	void Archive(CMedia& media) override;
	void Update(CEntity* entity, CPhysicGeom* contact) override;
	void DestroyPhysic() override;
	void DebugDraw() override;
	bool IsBound() override { return m_pEntity != nullptr; }

	TTechnicGeom* m_pGeoms = nullptr;
	i32 m_nGeoms = 0;
	BBox m_Bounds; // around all shapes, in the world
	CTechnics* m_pEntity = nullptr;

private:
	void MakeBox(physics::dxSpace* room);
	bool PlaceBox(physics::dxGeom* geom);
	void MakeShapes(const PhysicCompositeScript& description, physics::dxSpace* room);
	void MakeShape(const PhysicCompositeObject& shape, const QVec3& modelOffset, physics::dxSpace* space);
	void ArchiveShapes(CMedia& media);

	u32 m_dwReserved = 0; // unused, but saved
};
