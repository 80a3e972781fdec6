#include "game/physics/files/physic_composite_script.h"

#include <algorithm>

#include "game/core/tagged_memory.h"

// A body without mass can't be moved by any force.
static constexpr f32 LEAST_SHAPE_MASS = 0.00001f;
static constexpr f32 LEAST_BODY_MASS = 0.0001f;

void PhysicCompositeObject::OnParsed() {
	mass = std::max(mass, LEAST_SHAPE_MASS);
}

std::vector<TStructField> PhysicCompositeObject::CommonTemplate() {
	return {
		MakeField("mass", mass, REQUIRED),
		MakeField("px", position.x, REQUIRED),
		MakeField("py", position.y, REQUIRED),
		MakeField("pz", position.z, REQUIRED),
		MakeField("name", name),
		MakeField("disabled", disabled),
	};
}

// In the order of QEuler, although the keywords' letters suggest another one.
void PhysicCompositeObject::AddAngles(std::vector<TStructField>& fields) {
	fields.push_back(MakeField("ay", angles.elevation, REQUIRED));
	fields.push_back(MakeField("ap", angles.heading, REQUIRED));
	fields.push_back(MakeField("ar", angles.roll, REQUIRED));
}

std::vector<TStructField> PhysicCompositeBox::GetTemplate() {
	std::vector<TStructField> fields = CommonTemplate();
	AddAngles(fields);
	fields.push_back(MakeField("length", size1, REQUIRED));
	fields.push_back(MakeField("height", size2, REQUIRED));
	fields.push_back(MakeField("width", size3, REQUIRED));
	fields.push_back(MakeField("noncapsulable", noncapsulable));
	return fields;
}

std::vector<TStructField> PhysicCompositeSphere::GetTemplate() {
	std::vector<TStructField> fields = CommonTemplate();
	fields.push_back(MakeField("radius", size1, REQUIRED));
	return fields;
}

std::vector<TStructField> PhysicCompositeCapsule::GetTemplate() {
	std::vector<TStructField> fields = CommonTemplate();
	AddAngles(fields);
	fields.push_back(MakeField("length", size1, REQUIRED));
	fields.push_back(MakeField("radius", size2, REQUIRED));
	return fields;
}

void PhysicCompositeScript::Clear() {
	for (i32 i = 0; objects && i < objectCount; i++) {
		DeleteObject(objects[i]);
	}
	TaggedDelete(objects);
	objects = nullptr;
	objectCount = 0;
	loaded = false;
}

void PhysicCompositeScript::OnParsed() {
	loaded = true;
	mass = std::max(mass, LEAST_BODY_MASS);
}

std::vector<TStructField> PhysicCompositeScript::GetTemplate() {
	return {
		MakeVariantArrayField("objects", objects, objectCount, TAG_LEVEL),
		MakeVariant<PhysicCompositeBox>("objects", "box"),
		MakeVariant<PhysicCompositeSphere>("objects", "sphere"),
		MakeVariant<PhysicCompositeCapsule>("objects", "capsule"),
		MakeField("modelx", modelOffset.x),
		MakeField("modely", modelOffset.y),
		MakeField("modelz", modelOffset.z),
		MakeField("mass", mass),
	};
}
