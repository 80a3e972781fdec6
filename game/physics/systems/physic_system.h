// Makes entities and joints from the descriptions in physics files.
#pragma once

#include "engine/types.h"
#include "game/physics/joints/physic_joint_desc.h"

class CRagdollPhysic;
class CScript;
namespace physics {
struct dxJoint;
struct dxWorld;
} // namespace physics

// A joint that is ready to be built: its anchor is in world coordinates, and its axes are directions instead of angles.
struct PhysicJointBuild {
	PhysicJointDesc desc;
	QVec3 direction1;
	QVec3 direction2;
	// Names of the bodies inside the two entities; null for their main ones.
	const char* part1 = nullptr;
	const char* part2 = nullptr;
	// Quaternions (w, x, y, z) of the bodies to each other that count as the joint's rest, of the first and
	// second axis; null for the present ones.
	const f32* rest1 = nullptr;
	const f32* rest2 = nullptr;
};

// Names are relative to the game folder and without extension; the options of the settings may be null.
class CPhysicSystem {
public:
	// Bodies that joints hold together.
	static void Spawn(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings);
	// One construction that breaks into its parts.
	static void SpawnEntities(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings,
	                          const char* defaultName);
	// Gives the joint entities of the level to the constructions that they hold.
	static void RegisterConstructionJoints();

	// Carries a description into the world.
	static void TransformJointDesc(PhysicJointBuild& out, const PhysicJointDesc& desc, const QMatrix4& frame);
	// Makes the joint, or returns null when it has no body to hold. body1 and body2 are indices of entities or, with a
	// ragdoll, of its limbs; the joint then belongs to the ragdoll. A joint with only one body holds it to the world. Some
	// kinds need a second joint for a motor or friction.
	static physics::dxJoint* CopyJointParams(physics::dxWorld* world, const PhysicJointBuild& build, CRagdollPhysic* ragdoll,
	                                         physics::dxJoint** second);
};
