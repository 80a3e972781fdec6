// The classes that a saved state may name.
#include <cstring>

#include "game/physics/engine/body.h"
#include "game/physics/engine/obstack.h"
#include "game/physics/engine/primitives.h"
#include "game/physics/engine/quadtree_space.h"
#include "game/physics/engine/state_stream.h"
#include "game/physics/engine/world.h"

namespace physics {

namespace {

// Gets the whole stored name, with the number of a pooled object behind a "$".
using Creator = dxSerializable* (*)(const char* storedName);

template <class T> dxSerializable* create(const char*) {
	return new T(dForLoading{});
}

struct ClassEntry {
	Creator creator;
	char name[64];
};

const ClassEntry CLASSES[] = {
	{create<dxSphere>, "dxSphere"},
	{create<dxBox>, "dxBox"},
	{create<dxCCylinder>, "dxCCylinder"},
	{create<dxPlane>, "dxPlane"},
	{create<dxRay>, "dxRay"},
	{create<dxGeomTransform>, "dxGeomTransform"},
	{create<dxQuadTreeSpace>, "dxQuadTreeSpace"},
	{create<dxBody>, "dxBody"},
	{nullptr, "dxConstructionManager"},
	{nullptr, "dxConstructionNode"},
	{nullptr, "dxTempPosR"},
	{nullptr, "dxJointGroup"},
	{nullptr, "dxJointBall"},
	{nullptr, "dxJointHinge"},
	{nullptr, "dxJointUniversal"},
	{nullptr, "dxJointSlider"},
	{nullptr, "dxJointContact"},
	{nullptr, "dxJointHinge2"},
	{nullptr, "dxJointAMotor"},
	{nullptr, "dxJointFixed"},
	{nullptr, "dxJointMotion"},
	{nullptr, "dxJointPoint"},
	{nullptr, "dxJointFarkop"},
	{nullptr, "dxJointVelocity"},
	{nullptr, "dxJointForcevelocity"},
	{nullptr, "dxJointNull"},
	{create<dxAttachInfo>, "dxAttachInfo"},
	{create<dAutoDisable>, "dAutoDisable"},
	{create<dxForceStorage>, "dxForceStorage"},
	{create<dxWorld>, "dxWorld"},
	{create<dObStack>, "dObStack"},
	{create<dxUserGeom>, "dxUserGeom"},
	{nullptr, "dxConstructionJointHandler"},
	{create<dxTempDisabledInfo>, "dxTempDisabledInfo"},
	{create<dxSimpleSpace>, "dxSimpleSpace"},
	{nullptr, "dxConstruction"},
};

} // namespace

dxSerializable* create_object(const char* storedName) {
	dxSerializeContext context;
	context.registry = g_pPhysicsRegistry;
	size_t length = std::strcspn(storedName, "$");
	for (const ClassEntry& entry : CLASSES) {
		if (std::strlen(entry.name) != length || std::memcmp(entry.name, storedName, length) != 0)
			continue;
		if (!entry.creator) {
			context.Error("create_object fail: Creator func is NULL for object named '%s'", storedName);
			return nullptr;
		}
		dxSerializable* object = entry.creator(storedName);
		if (!object)
			context.Error("create_object fail: Creator func return NULL for object named '%s'", storedName);
		return object;
	}
	context.Error("create_object fail: Attempt to create unknown object name '%s'", storedName);
	return nullptr;
}

} // namespace physics
