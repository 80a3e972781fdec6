// The shapes that bodies collide with, and the transform that sets one of them off from its body.
#pragma once

#include "game/physics/library/collision/geom.h"

#include <optional>

namespace physics {

// The last contact that supported a geom.
struct dxGeomGroundContact {
	i32 time = 0;
	i32 ground_id = -1;
	dReal threshold = 0.866f;
};

// The shapes that actors stand on the ground with.
struct dxTrackedGeom : dxGeom {
	std::optional<dxGeomGroundContact> ground;

	dxTrackedGeom() : dxGeom(true) {}
	void OnContact(dxWorld* world, dxGeom* other, dReal up) override;
	i32 GetGroundTime() const override { return ground ? ground->time : -1; }
	i32 GetGroundId() const override { return ground ? ground->ground_id : -1; }
	void EnableContactTracking(dReal threshold) override;

protected:
	void SerializeGround(dxSerializeContext& context);
};

struct dxSphere : dxTrackedGeom {
	dReal radius = 0;

	explicit dxSphere(dReal radius);
	explicit dxSphere(dForLoading) : dxSphere(0.0f) {}
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxSphere"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
	void ConstructionRequest(const dConstructionRequest& request) override;
	dReal get_max_radius(const dReal* point) override;
};

struct dxBox : dxGeom {
	dVector3 side;

	dxBox(dReal lx, dReal ly, dReal lz);
	explicit dxBox(dForLoading) : dxBox(0, 0, 0) {}
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxBox"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
	void ConstructionRequest(const dConstructionRequest& request) override;
	dReal get_max_radius(const dReal* point) override;
};

// A cylinder along its own z axis, with a half sphere on each end.
struct dxCCylinder : dxTrackedGeom {
	dReal radius = 0;
	dReal length = 0; // without the two hemispheres

	dxCCylinder(dReal radius, dReal length);
	explicit dxCCylinder(dForLoading) : dxCCylinder(0, 0) {}
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxCCylinder"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
	void ConstructionRequest(const dConstructionRequest& request) override;
	dReal get_max_radius(const dReal* point) override;
};

// The half space below a x + b y + c z = d, with (a, b, c) of length 1.
struct dxPlane : dxGeom {
	dVector4 p;

	dxPlane(dReal a, dReal b, dReal c, dReal d);
	void SetParams(dReal a, dReal b, dReal c, dReal d);
	explicit dxPlane(dForLoading) : dxPlane(0, 0, 0, 0) {}
	const char* GetName() const override { return "dxPlane"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
};

// Starts at the geom's position and runs along its z axis.
struct dxRay : dxGeom {
	dReal length = 0;

	explicit dxRay(dReal length);
	explicit dxRay(dForLoading) : dxRay(0.0f) {}
	const char* GetName() const override { return "dxRay"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
};

// Carries one geom at an offset, so that a body can have several shapes at different places. The child's position
// and rotation are that offset; the child is in no space and has no body.
struct dxGeomTransform : dxGeom {
	dxGeom* obj = nullptr;
	i32 cleanup = 0;  // the child is deleted with the transform or its replacement
	i32 infomode = 0; // contacts name the transform in place of the child
	// The actual place of the child, as it was last computed.
	dVector3 final_pos = {};
	dMatrix3 final_R;

	dxGeomTransform();
	explicit dxGeomTransform(dForLoading) : dxGeomTransform() {}
	~dxGeomTransform() override;
	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxGeomTransform"; }
	void ComputeAABBForced() override;
	void computeAABB() override;
	void Dump(FILE* file, int indent) override;
	void ConstructionRequest(const dConstructionRequest& request) override;
	void SetConstructionNode(dxConstructionNode* node) override;
	dReal get_max_radius(const dReal* point) override;
	void UpdateCollideMask() override;
	void ComputeFinalPose();

	// While it lives, the child stands at the final pose and belongs to the transform's body.
	struct ChildInPlace {
		explicit ChildInPlace(dxGeomTransform* transform);
		~ChildInPlace();

		dxGeom* child;
		dReal* offset_pos;
		dReal* offset_R;
		dxBody* child_body;
	};
};

// Each is created in the given space, or with null outside of any.
dxGeom* dCreateSphere(dxSpace* space, dReal radius);
dxGeom* dCreateBox(dxSpace* space, dReal lx, dReal ly, dReal lz);
dxGeom* dCreateCCylinder(dxSpace* space, dReal radius, dReal length);
dxGeom* dCreatePlane(dxSpace* space, dReal a, dReal b, dReal c, dReal d);
dxGeom* dCreateRay(dxSpace* space, dReal length);
dxGeom* dCreateGeomTransform(dxSpace* space);

// The point depths are positive inside the shape and measure the way to its surface.
void dGeomSphereSetRadius(dxGeom* geom, dReal radius);
dReal dGeomSpherePointDepth(dxGeom* geom, dReal x, dReal y, dReal z);
void dGeomBoxSetLengths(dxGeom* geom, dReal lx, dReal ly, dReal lz);
void dGeomBoxGetLengths(dxGeom* geom, dReal* lengths);
dReal dGeomBoxPointDepth(dxGeom* geom, dReal x, dReal y, dReal z);
void dGeomCCylinderSetParams(dxGeom* geom, dReal radius, dReal length);
void dGeomCCylinderGetParams(dxGeom* geom, dReal* radius, dReal* length); // either may be null
dReal dGeomCCylinderPointDepth(dxGeom* geom, dReal x, dReal y, dReal z);
void dGeomPlaneSetParams(dxGeom* geom, dReal a, dReal b, dReal c, dReal d);
void dGeomPlaneGetParams(dxGeom* geom, dReal* params);
dReal dGeomPlanePointDepth(dxGeom* geom, dReal x, dReal y, dReal z);
void dGeomRaySetLength(dxGeom* geom, dReal length);
dReal dGeomRayGetLength(dxGeom* geom);
void dGeomRaySet(dxGeom* geom, dReal px, dReal py, dReal pz, dReal dx, dReal dy, dReal dz);
void dGeomRayGet(dxGeom* geom, dReal* start, dReal* direction);
void dGeomRaySetParams(dxGeom* geom, i32 first_contact, i32 backface_cull);
void dGeomRaySetClosestHit(dxGeom* geom, i32 closest_hit);
i32 dGeomRayGetClosestHit(dxGeom* geom);

void dGeomTransformSetGeom(dxGeom* transform, dxGeom* child);
dxGeom* dGeomTransformGetGeom(dxGeom* transform);
void dGeomTransformSetCleanup(dxGeom* transform, i32 cleanup);
i32 dGeomTransformGetCleanup(dxGeom* transform);
void dGeomTransformSetInfo(dxGeom* transform, i32 infomode);
i32 dGeomTransformGetInfo(dxGeom* transform);

} // namespace physics
