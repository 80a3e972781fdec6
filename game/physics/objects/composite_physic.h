// A physics object of several shapes on one body.
#pragma once

#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/physic_geom_record.h"

class PhysicCompositeScript;
namespace physics {
struct dMass;
}

// An object made of boxes and capsules. Its body is at their common centre of mass.
class CCompositePhysic : public CPhysic {
public:
	CCompositePhysic();
	~CCompositePhysic() override;

	// The name of the description, without extension; it is read when the object is built.
	void LoadPhysicFile(const char* name);
	// Makes body and shapes for a separate object. Its place is that of the body, unless it is given as the place of the
	// description's origin.
	void BuildFromCph(const PhysicCompositeScript* shapes, bool enabled, bool bodyAtCentreOfMass);
	// Refreshes where the parts stand; needed when m_nPartsFrame is older than the frame.
	void UpdatePartTransforms();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CPhysic>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	void OnRoomChange(i32 oldRoom, i32 newRoom) override;
	void TraceAgainst(TraceRequest& request) override { TraceParts(request, 1); }
	void DebugDraw() override;
	BBox GetTraceBounds() override { return m_WorldBox; }

	physics::dxGeom* GetGeom() override;
	i32 BuildPhysic(const PhysicPartSetup& part) override;

	PhysicGeomRecord* m_pParts = nullptr;
	physics::dxSpace* m_pSpace = nullptr; // holds a transform for each part
	i32 m_nParts = 0;
	char* m_szPhysicFile = nullptr;
	i32 m_nPartsFrame = -1;

protected:
	// With a factor other than 1 the parts count as that much larger.
	void TraceParts(TraceRequest& request, f32 growth);

private:
	static const EventTable<CCompositePhysic> s_Events;

	void EH_LoadPhysicFile(CEvent* event);
	bool ArePartsWhole() const;
	i32 BuildParts(const PhysicCompositeScript& shapes, physics::dMass& mass, physics::dxGeom** geoms, QVec3* positions, i32 limit,
	               const QMatrix4& placement);
};
