// The saved state of the whole library in one flat buffer. It consists of typed atoms, each preceded by a mark byte that is
// checked when loading.
//
// It is written and read in three stages: first plain values, then references between objects, and finally, when the game's
// own objects exist again, references to the game. An object's Serialize runs once in each stage and lists all its atoms.
// Each atom names its stage, and does nothing in the others.
#pragma once

#include "game/physics/library/object.h"

namespace physics {

struct dxSerializeContext {
	// Bytes in the buffer.
	i32 size = 0;
	// 1, 2, 3 while saving, -1, -2, -3 while loading.
	i32 stage = 0;
	u8* base = nullptr;
	u8* cursor = nullptr;
	dxSerializeRegistry* registry = nullptr;

	bool Loading() const { return stage < 0; }
	bool InStage(i32 atomStage) const { return stage == atomStage || stage == -atomStage; }
	i32 Remaining() const { return size - static_cast<i32>(cursor - base); }
	bool Ok() const { return !registry->error_text[0]; }

	// Records a failure. Every atom after it does nothing.
	void Error(const char* format, ...) __attribute__((format(printf, 2, 3)));

	// The atoms. All of them return false after a failure. References are only handled in stages 2 and 3.
	template <class T>
	bool Object(T*& object, i32 atomStage);
	bool JointNode(dxJointNode*& node, i32 atomStage);
	bool UserData(void*& userdata, i32 atomStage);
	bool PointerValue(u32& value, i32 atomStage);
	bool UInt(u32& value, i32 atomStage);
	bool Int(i32& value, i32 atomStage);
	bool ULong(u32& value, i32 atomStage);
	bool Long(i32& value, i32 atomStage);
	bool Float(dReal& value, i32 atomStage);
	bool Double(double& value, i32 atomStage);
	bool LongDouble(double& value, i32 atomStage);
	// Saving any of these also sets the object's elements that are as good as 0 to 0.
	bool Vector(dReal* value, i32 atomStage);
	bool MassCentre(dReal* value, i32 atomStage);
	bool Quaternion(dReal* value, i32 atomStage);
	bool Matrix(dReal* value, i32 atomStage);
	bool Floats48(dReal* value, i32 atomStage);
	bool Bounds(dReal* value, i32 atomStage);
	bool Mass(dMass& mass, i32 atomStage);
	// Text inside the object, with its terminator at most capacity bytes.
	bool String(char* text, i32 capacity, i32 atomStage);
	// Text in world memory, or null.
	bool AllocatedString(char*& text, i32 atomStage);
	// Saving only.
	bool ConstString(const char* text, i32 atomStage);

	// Writes a text, or compares it when loading. It begins a record in every stage, unless a single stage is given.
	bool Mark(const char* text);
	bool Mark(const char* text, i32 atomStage) { return !InStage(atomStage) || Mark(text); }
	// Four raw bytes.
	bool Signature(u32& value);

	// For a number of elements just read: false, and a failed load, unless at least that many bytes are left for each.
	bool CheckCount(i32 count, i32 bytesEach);

private:
	bool Reference(dxSerializable*& object, i32 atomStage);
	void WrongReference(dxSerializable* object);
	bool AtomMark(u8 mark);
	bool Plain(void* value, i32 bytes, u8 mark, i32 atomStage, const char* name);
	bool Room(i32 bytes, const char* name);
	bool Floats(dReal* value, i32 count, u8 mark, i32 atomStage);
};

template <class T>
bool dxSerializeContext::Object(T*& object, i32 atomStage) {
	dxSerializable* reference = object;
	if (!Reference(reference, atomStage))
		return false;
	if (Loading() && InStage(atomStage) && atomStage != 1) {
		object = dynamic_cast<T*>(reference);
		if (reference && !object) {
			WrongReference(reference);
			return false;
		}
	}
	return true;
}

// With which = 1 saves stages 1 and 2, with 2 saves stage 3 of the same objects. Returns 1 and a buffer for dSerializeFree,
// or 0.
int dSerializeSave(void** buffer, i32* size, int which);
// Load 1 makes the objects; it needs an empty registry. Load 2 follows once the game's objects exist. 1 on success.
int dSerializeLoad(const void* buffer, i32 size, int which);
void dSerializeFree(void* buffer);
// The error of the last save or load; empty when it succeeded.
const char* dSerializeGetContext();
void dSerializeDump();

// Only needed to save stage 3 alone: numbers the present objects. States with older numbers can no longer be loaded.
void dSerializeNumberObjects();
// Identifies the present numbering. 0 when there is none, or when objects have been made or destroyed since.
i32 dSerializeGetNumbering();

// The number of an object in the saved state, -1 for null.
i32 dSerializeWorldGetIndex(dxWorld* world);
i32 dSerializeJointGroupGetIndex(dxJointGroup* group);
i32 dSerializeJointGetIndex(dxJoint* joint);
i32 dSerializeSpaceGetIndex(dxSpace* space);
i32 dSerializeBodyGetIndex(dxBody* body);
i32 dSerializeGeomGetIndex(dxGeom* geom);

// The object of a number, null for -1. An object of another type ends the process: numbers from outside are tested
// first, with dSerializeIsIndexOf.
dxWorld* dSerializeWorldGetPtr(i32 index);
dxJointGroup* dSerializeJointGroupGetPtr(i32 index);
dxJoint* dSerializeJointGetPtr(i32 index);
dxSpace* dSerializeSpaceGetPtr(i32 index);
dxBody* dSerializeBodyGetPtr(i32 index);
dxGeom* dSerializeGeomGetPtr(i32 index);
// Whether the number is -1 or that of an object of this type (a space is a geom too).
bool dSerializeIsIndexOf(i32 index, dObjectType type);

i32 get_index_by_object(dxSerializable* object);
dxSerializable* get_object_by_index(i32 index);

// Writes the header of an object, or reads one and makes the object; null at the end and after a failure.
dxSerializable* SerializeHeader(dxSerializable* object, dxSerializeContext& context);

} // namespace physics
