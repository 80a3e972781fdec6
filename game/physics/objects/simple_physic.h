// A physics object of one shape.
#pragma once

#include "engine/math/box.h"
#include "game/physics/objects/base/physic.h"

class PhysicCompositeObject;

// An object that is a box or a capsule. Its body is at the centre of the shape.
class CSimplePhysic : public CPhysic {
public:
	CSimplePhysic();
	~CSimplePhysic() override;

	// Takes the sizes of a shape of the object's kind, in the order of physics files.
	void MakeGeom(const QVec3& sizes);
	// Makes body and geom of an object that stands alone.
	void BuildBody(bool enabled);

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CPhysic>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	void OnRoomChange(i32 oldRoom, i32 newRoom) override;
	void TraceAgainst(TraceRequest& request) override;
	void DebugDraw() override;
	BBox GetTraceBounds() override;

	physics::dxGeom* GetGeom() override { return m_pGeom; }
	i32 BuildPhysic(const PhysicPartSetup& part) override;
	void SetConstructionFrame(const QVec3& centre, QMatrix4& frame) override;
	void UpdateRoomSpace() override;

	// In a construction this is a transform that contains the shape.
	physics::dxGeom* m_pGeom = nullptr;
	QVec3 m_mRotation[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
	QVec3 m_vGeomPos;
	u32 m_nGeomType = 0; // PhysicShapeKind
	BBox m_Box;          // box of the shape around its own centre
	f32 m_fCapsuleLength = 0;
	f32 m_fCapsuleRadius = 0;

private:
	static const EventTable<CSimplePhysic> s_Events;

	void EH_LoadPhysicFile(CEvent* event);
	void TakeShape(const PhysicCompositeObject& shape, const char* file);
	QVec3 GetSizes() const;
	void PlaceAt(const PhysicCompositeObject& shape, const QMatrix4& frame);
};
