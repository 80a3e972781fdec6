// The classes that a saved state may name.
#include <cstring>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_contact.h"
#include "game/physics/library/joints/joint_farkop.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_forcevelocity.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_hinge2.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_null.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_pose.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/library/joints/joint_velocity.h"
#include "game/physics/library/obstack.h"
#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

// Gets the whole stored name, with the number of a pooled object behind a "$".
using Creator = dxSerializable* (*)(const char* storedName);

// Gives every class the same function signature, so that one table can hold them all. The
// dForLoading argument picks the constructor meant for loading, and the stored name is ignored
// because these classes need nothing from it.
template <class T>
dxSerializable* create(const char*) {
	return new T(dForLoading{});
}

// The name lies in the entry itself and may have at most 63 characters, as the terminating zero
// needs the last place.
struct ClassEntry {
	Creator creator;
	char name[64];
};

// The strings are what saved states contain, so they must stay the same even if a class is renamed
// in the code. A class without an entry cannot be created by name. Names are compared in full, so
// the order is free, but of two equal names only the first would be found.
const ClassEntry CLASSES[] = {
	{create<dxSphere>, "dxSphere"},
	{create<dxBox>, "dxBox"},
	{create<dxCCylinder>, "dxCCylinder"},
	{create<dxPlane>, "dxPlane"},
	{create<dxRay>, "dxRay"},
	{create<dxGeomTransform>, "dxGeomTransform"},
	{create<dxQuadTreeSpace>, "dxQuadTreeSpace"},
	{create<dxBody>, "dxBody"},
	{create<dxConstructionManager>, "dxConstructionManager"},
	{create<dxConstructionNode>, "dxConstructionNode"},
	{create<dxTempPosR>, "dxTempPosR"},
	{create<dxJointGroup>, "dxJointGroup"},
	{create<dxJointBall>, "dxJointBall"},
	{create<dxJointHinge>, "dxJointHinge"},
	{create<dxJointUniversal>, "dxJointUniversal"},
	{create<dxJointSlider>, "dxJointSlider"},
	{create<dxJointContact>, "dxJointContact"},
	{create<dxJointHinge2>, "dxJointHinge2"},
	{create<dxJointAMotor>, "dxJointAMotor"},
	{create<dxJointFixed>, "dxJointFixed"},
	{create<dxJointMotion>, "dxJointMotion"},
	{create<dxJointPoint>, "dxJointPoint"},
	{create<dxJointFarkop>, "dxJointFarkop"},
	{create<dxJointVelocity>, "dxJointVelocity"},
	{create<dxJointForcevelocity>, "dxJointForcevelocity"},
	{create<dxJointNull>, "dxJointNull"},
	{create<dxAttachInfo>, "dxAttachInfo"},
	{create<dAutoDisable>, "dAutoDisable"},
	{create<dxForceStorage>, "dxForceStorage"},
	{create<dxWorld>, "dxWorld"},
	{create<dObStack>, "dObStack"},
	{create<dxUserGeom>, "dxUserGeom"},
	{create<dxConstructionJointHandler>, "dxConstructionJointHandler"},
	{create<dxTempDisabledInfo>, "dxTempDisabledInfo"},
	{dSimpleSpaceForName, "dxSimpleSpace"},
	{dConstructionForName, "dxConstruction"},
};

} // namespace

// Makes the object for a stored name, or reports an error and returns null. The name must not be
// null.
dxSerializable* create_object(const char* storedName) {
	dxSerializeContext context;
	context.registry = g_pPhysicsRegistry;
	// Only the part before the "$" names the class: "dxSimpleSpace$12" gives a length of 13.
	// Without a "$" it is the whole string.
	size_t length = std::strcspn(storedName, "$");
	for (const ClassEntry& entry : CLASSES) {
		// The lengths must agree first. Otherwise "dxJointHinge" would also match the beginning of
		// "dxJointHinge2", and memcmp could read past the end of the shorter name.
		if (std::strlen(entry.name) != length || std::memcmp(entry.name, storedName, length) != 0)
			continue;
		if (!entry.creator) {
			context.Error("create_object fail: Creator func is NULL for object named '%s'", storedName);
			return nullptr;
		}
		// The creator gets the whole name, not just the compared part, because the pooled classes
		// need the number behind the "$".
		dxSerializable* object = entry.creator(storedName);
		if (!object)
			context.Error("create_object fail: Creator func return NULL for object named '%s'", storedName);
		// May still be null after the error above, so the caller has to check the result.
		return object;
	}
	// Reached only when no entry matched, since a match returns from inside the loop even if its
	// creator fails.
	context.Error("create_object fail: Attempt to create unknown object name '%s'", storedName);
	return nullptr;
}

} // namespace physics
