// Bodies and the joints between them, as described in a physics-system file (.psy).
#pragma once

#include "game/physics/files/physic_composite_script.h"
#include "game/physics/joints/physic_joint_desc.h"

class PhysicSystemJoint final : public CStructParser {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	PhysicJointDesc desc;
};

class PhysicSystemBody final : public CStructParser {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	bool ground = false;         // fixed to the ground
	bool gradualcollapse = true; // weaker loads wear it down
	bool ishead = false;         // of a ragdoll
	bool isbody = false;
	i32 parent = -1;      // number of another body
	f32 overforce = 5000; // load at which it breaks away
	i32 number = -1;
	QEuler angles;
	QVec3 position;
	TShortString filename; // of its shapes, without extension
	TShortString mifname;  // of its model
	TShortString name;
	PhysicCompositeScript contents; // isn't loaded when the shapes have a file of their own
};

class PhysicSystemScript final : public CStructParser {
public:
	static constexpr f32 DEFAULT_MASS = 60;

	PhysicSystemScript() = default;
	~PhysicSystemScript() override;
	PhysicSystemScript(const PhysicSystemScript&) = delete;
	PhysicSystemScript& operator=(const PhysicSystemScript&) = delete;

	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	// The place of the system's own origin.
	void GetZeroMatrix(QMatrix4& out) const;
	// Gives the joints the system's values where they have none of their own.
	void InheritJointParams();
	// The first joint between bodies with these files, without regard to a "_lo" at the end; or -1.
	i32 FindJointByBodyFiles(const char* file1, const char* file2) const;

	// For joints that leave them unset.
	f32 fudge = UNSET_FLOAT;
	f32 erp = UNSET_FLOAT;
	f32 cfm = UNSET_FLOAT;
	f32 stop_erp = UNSET_FLOAT;
	f32 stop_cfm = UNSET_FLOAT;
	f32 force = UNSET_FLOAT;
	PhysicSystemJoint* joints = nullptr;
	i32 jointCount = 0;
	PhysicSystemBody* bodies = nullptr;
	i32 bodyCount = 0;
	f32 mass = DEFAULT_MASS;
	QVec3 zeroPosition; // the origin for the editor and for ragdolls
	QEuler zeroAngles;
};

// The name without the "_lo" with which the files of simpler models end.
void PhysicStripLoSuffix(const char* name, TShortString& out);
