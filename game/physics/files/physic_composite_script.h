// The shapes of one body, as described in a composite physics file (.cph).
#pragma once

#include "game/core/text/struct_parser.h"
#include "game/physics/objects/physic_geom_record.h"

// One shape. Lengths are in game units, angles in degrees.
class PhysicCompositeObject : public CStructParser {
public:
	explicit PhysicCompositeObject(PhysicShapeKind kind) : kind(kind) {}

	void OnParsed() override;

	QVec3 position; // in the frame of the body
	QEuler angles;
	// For a box these are its edges along x, y and z, for a sphere its radius, and for a capsule the length of its
	// cylinder, which lies along z, and its radius.
	f32 size1 = 100;
	f32 size2 = 100;
	f32 size3 = 100;
	PhysicShapeKind kind;
	f32 mass = 1;
	bool disabled = false;      // collides with nothing at first
	bool noncapsulable = false; // a box that ragdolls don't replace by a capsule
	TShortString name;

protected:
	// The fields of every kind, and the angles of those that have them.
	std::vector<TStructField> CommonTemplate();
	void AddAngles(std::vector<TStructField>& fields);
};

class PhysicCompositeBox final : public PhysicCompositeObject {
public:
	PhysicCompositeBox() : PhysicCompositeObject(PSH_BOX) {}
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class PhysicCompositeSphere final : public PhysicCompositeObject {
public:
	PhysicCompositeSphere() : PhysicCompositeObject(PSH_SPHERE) {}
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class PhysicCompositeCapsule final : public PhysicCompositeObject {
public:
	PhysicCompositeCapsule() : PhysicCompositeObject(PSH_CAPSULE) { size3 = 0; }
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

// The whole file. It owns its shapes.
class PhysicCompositeScript final : public CStructParser {
public:
	PhysicCompositeScript() = default;
	~PhysicCompositeScript() override { Clear(); }
	PhysicCompositeScript(const PhysicCompositeScript&) = delete;
	PhysicCompositeScript& operator=(const PhysicCompositeScript&) = delete;

	void Clear();

	void OnParsed() override;
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	PhysicCompositeObject** objects = nullptr;
	i32 objectCount = 0;
	QVec3 modelOffset; // from the body to its model
	f32 mass = 1;
	bool loaded = false; // false for a record that nothing has been read into
};
