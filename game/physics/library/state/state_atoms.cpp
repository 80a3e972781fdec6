// The single values of a saved state. A byte before each tells its kind.
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/mass.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/state/state_index.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

namespace {

// The byte before each atom.
enum AtomMark : u8 {
	MARK_OBJECT = 1,
	MARK_POINTER = 2,
	MARK_STRING = 3,
	MARK_UNSIGNED_INT = 4,
	MARK_INT = 5,
	MARK_UNSIGNED_LONG = 6,
	MARK_LONG = 7,
	MARK_FLOAT = 8,
	MARK_DOUBLE = 9,
	MARK_LONG_DOUBLE = 10,
	MARK_VECTOR = 14,
	MARK_MASS_CENTRE = 15,
	MARK_QUATERNION = 16,
	MARK_MATRIX = 17,
	MARK_48_FLOATS = 19,
	MARK_BOUNDS = 20,
	MARK_JOINT_NODE = 21,
	MARK_USER_DATA = 22,
};

// So small a number is left over from a cancellation, and would cost time as a denormal one.
void flush(dReal& value) {
	if (value > -1e-20f && value < 1e-20f)
		value = 0;
}

void flush_all(dReal* values, i32 count) {
	for (i32 i = 0; i < count; i++)
		flush(values[i]);
}

// Copies between the buffer and the object, whichever way the context goes; the room is tested before.
void transfer(dxSerializeContext& context, void* value, i32 bytes) {
	if (context.Loading())
		std::memcpy(value, context.cursor, static_cast<size_t>(bytes));
	else
		std::memcpy(context.cursor, value, static_cast<size_t>(bytes));
	context.cursor += bytes;
}

} // namespace

void dxSerializeContext::Error(const char* format, ...) {
	char message[512];
	va_list arguments;
	va_start(arguments, format);
	std::vsnprintf(message, sizeof message, format, arguments);
	va_end(arguments);
	char* text = registry->error_text;
	size_t used = std::strlen(text);
	std::snprintf(text + used, sizeof registry->error_text - used, "%s\n%s", used ? "" : "Physic serialize error occured!", message);
}

bool dxSerializeContext::Room(i32 bytes, const char* name) {
	if (Remaining() >= bytes)
		return true;
	Error("Buffer has no space for serialize %s", name);
	return false;
}

bool dxSerializeContext::AtomMark(u8 mark) {
	if (Remaining() < 1) {
		Error("Buffer has no space for serialize atom mark %d", mark);
	} else {
		u8 found = mark;
		transfer(*this, &found, 1);
		if (found == mark)
			return true;
		Error("Atom mark inconsistent. Must be %d, presented %d", mark, found);
	}
	Error("bad mark %d encounter during serialize atom", mark);
	return false;
}

bool dxSerializeContext::Plain(void* value, i32 bytes, u8 mark, i32 atomStage, const char* name) {
	if (!InStage(atomStage))
		return true;
	if (!Ok() || !AtomMark(mark) || !Room(bytes, name))
		return false;
	transfer(*this, value, bytes);
	return true;
}

bool dxSerializeContext::PointerValue(u32& value, i32 atomStage) {
	return Plain(&value, 4, MARK_POINTER, atomStage, "pointer");
}

bool dxSerializeContext::UInt(u32& value, i32 atomStage) {
	return Plain(&value, 4, MARK_UNSIGNED_INT, atomStage, "unsigned int");
}

bool dxSerializeContext::Int(i32& value, i32 atomStage) {
	return Plain(&value, 4, MARK_INT, atomStage, "int");
}

bool dxSerializeContext::ULong(u32& value, i32 atomStage) {
	return Plain(&value, 4, MARK_UNSIGNED_LONG, atomStage, "unsigned long");
}

bool dxSerializeContext::Long(i32& value, i32 atomStage) {
	return Plain(&value, 4, MARK_LONG, atomStage, "long");
}

bool dxSerializeContext::Float(dReal& value, i32 atomStage) {
	if (!Plain(&value, 4, MARK_FLOAT, atomStage, "float"))
		return false;
	if (Loading() && InStage(atomStage))
		flush(value);
	return true;
}

bool dxSerializeContext::Double(double& value, i32 atomStage) {
	return Plain(&value, 8, MARK_DOUBLE, atomStage, "double");
}

bool dxSerializeContext::LongDouble(double& value, i32 atomStage) {
	return Plain(&value, 8, MARK_LONG_DOUBLE, atomStage, "long double");
}

bool dxSerializeContext::Floats(dReal* value, i32 count, u8 mark, i32 atomStage) {
	if (!InStage(atomStage))
		return true;
	if (!Ok() || !AtomMark(mark))
		return false;
	i32 bytes = count * 4;
	if (Remaining() < bytes + 4) {
		Error("Buffer has no space for serialize static byte flow (needed %d bytes)", bytes + 4);
		return false;
	}
	i32 stored = bytes;
	transfer(*this, &stored, 4);
	if (stored != bytes) {
		Error("Inconsistent static raw byte flow size (stored %d bytes, needed %d bytes)", stored, bytes);
		return false;
	}
	// A saved value is cleaned before it is written, so that two saves in a row are equal byte for byte.
	if (!Loading())
		flush_all(value, count);
	transfer(*this, value, bytes);
	if (Loading())
		flush_all(value, count);
	return true;
}

bool dxSerializeContext::Vector(dReal* value, i32 atomStage) {
	return Floats(value, 4, MARK_VECTOR, atomStage);
}

bool dxSerializeContext::MassCentre(dReal* value, i32 atomStage) {
	return Floats(value, 4, MARK_MASS_CENTRE, atomStage);
}

bool dxSerializeContext::Quaternion(dReal* value, i32 atomStage) {
	return Floats(value, 4, MARK_QUATERNION, atomStage);
}

bool dxSerializeContext::Matrix(dReal* value, i32 atomStage) {
	return Floats(value, 12, MARK_MATRIX, atomStage);
}

bool dxSerializeContext::Floats48(dReal* value, i32 atomStage) {
	return Floats(value, 48, MARK_48_FLOATS, atomStage);
}

bool dxSerializeContext::Bounds(dReal* value, i32 atomStage) {
	return Floats(value, 8, MARK_BOUNDS, atomStage);
}

bool dxSerializeContext::Mass(dMass& mass, i32 atomStage) {
	return Float(mass.mass, atomStage) && MassCentre(mass.c, atomStage) && Matrix(mass.I, atomStage);
}

bool dxSerializeContext::Reference(dxSerializable*& object, i32 atomStage) {
	if (!InStage(atomStage) || atomStage == 1)
		return true;
	if (!Ok() || !AtomMark(MARK_OBJECT) || !Room(4, "object"))
		return false;
	i32 index = Loading() ? 0 : get_index_by_object(object);
	if (!Ok()) {
		Error("Saving object fail. Can't find object index for object '%s'", object ? object->GetName() : "NULL");
		return false;
	}
	transfer(*this, &index, 4);
	if (!Loading())
		return true;
	object = dFindByIndex(index);
	if (object || index == -1)
		return true;
	Error("Loading object fail. Can't find object by saved index %d", index);
	return false;
}

void dxSerializeContext::WrongReference(dxSerializable* object) {
	Error("Loading object fail. An object '%s' can't stand here", object->GetName());
}

bool dxSerializeContext::JointNode(dxJointNode*& node, i32 atomStage) {
	if (!InStage(atomStage))
		return true;
	if (!Ok() || !AtomMark(MARK_JOINT_NODE))
		return false;
	dxJoint* joint = Loading() || !node ? nullptr : node->joint;
	if (!Object(joint, atomStage))
		return false;
	if (!joint) {
		if (Loading())
			node = nullptr;
		return true;
	}
	if (!Room(1, "joint node index"))
		return false;
	u8 second = node == &joint->node[1];
	transfer(*this, &second, 1);
	if (second > 1) {
		Error("Loading joint node fail. A joint has no node %d", second);
		return false;
	}
	if (Loading())
		node = &joint->node[second];
	return true;
}

bool dxSerializeContext::UserData(void*& userdata, i32 atomStage) {
	i32 id = Loading() || !InStage(atomStage) ? 0 : dGameUserDataToId(userdata);
	if (!Plain(&id, 4, MARK_USER_DATA, atomStage, "user data"))
		return false;
	if (Loading() && InStage(atomStage))
		userdata = dGameIdToUserData(id);
	return true;
}

bool dxSerializeContext::ConstString(const char* text, i32 atomStage) {
	if (!InStage(atomStage))
		return true;
	if (!Ok())
		return false;
	if (Loading()) {
		Error("Internal error: serialize(const char* string) called in loading mode");
		return false;
	}
	if (!AtomMark(MARK_STRING))
		return false;
	i32 length = static_cast<i32>(std::strlen(text));
	if (Remaining() < length + 5) {
		Error("Buffer has no space for saving const string '%s'", text);
		return false;
	}
	transfer(*this, &length, 4);
	transfer(*this, const_cast<char*>(text), length + 1);
	return true;
}

bool dxSerializeContext::String(char* text, i32 capacity, i32 atomStage) {
	if (!InStage(atomStage))
		return true;
	if (!Ok() || !AtomMark(MARK_STRING))
		return false;
	if (!Loading()) {
		i32 length = static_cast<i32>(std::strlen(text));
		if (Remaining() < length + 5) {
			Error("Buffer has no space for saving string '%s'", text);
			return false;
		}
		transfer(*this, &length, 4);
		transfer(*this, text, length + 1);
		return true;
	}
	if (Remaining() < 4) {
		Error("Buffer has no space for loading string length");
		return false;
	}
	i32 length = 0;
	transfer(*this, &length, 4);
	if (length < 0 || length >= capacity || length >= Remaining() ||
	    strnlen(reinterpret_cast<char*>(cursor), static_cast<size_t>(length) + 1) != static_cast<size_t>(length)) {
		Error("Loading string failed. String length not coincide with length from header.");
		return false;
	}
	transfer(*this, text, length + 1);
	return true;
}

bool dxSerializeContext::AllocatedString(char*& text, i32 atomStage) {
	if (!InStage(atomStage))
		return true;
	if (!Ok() || !AtomMark(MARK_STRING))
		return false;
	if (!Loading()) {
		i32 length = text ? static_cast<i32>(std::strlen(text)) : -1;
		if (Remaining() < 4) {
			Error("Buffer has no space for saving allocated string length'%s'", text ? text : "NULL");
			return false;
		}
		transfer(*this, &length, 4);
		if (!text)
			return true;
		if (Remaining() < length + 1) {
			Error("Buffer has no space for saving allocated string '%s'", text);
			return false;
		}
		transfer(*this, text, length + 1);
		return true;
	}
	if (Remaining() < 4) {
		Error("Buffer has no space for loading allocated string length");
		return false;
	}
	i32 length = 0;
	transfer(*this, &length, 4);
	text = nullptr;
	if (length == -1)
		return true;
	if (length < 0 || length >= Remaining() ||
	    strnlen(reinterpret_cast<char*>(cursor), static_cast<size_t>(length) + 1) != static_cast<size_t>(length)) {
		Error("Loading allocated string failed. String length not coincide with length from header.");
		return false;
	}
	if (dWorldMemoryLeft() < static_cast<size_t>(length) + 64) {
		Error("Loading allocated string failed. World memory has no room for %d bytes", length + 1);
		return false;
	}
	text = static_cast<char*>(dWorldAlloc(static_cast<size_t>(length) + 1));
	transfer(*this, text, length + 1);
	return true;
}

bool dxSerializeContext::Mark(const char* text) {
	if (!Ok())
		return false;
	i32 bytes = static_cast<i32>(std::strlen(text)) + 1;
	if (Remaining() < bytes) {
		Error("Buffer has no space for serialize mark '%s'", text);
		return false;
	}
	if (Loading() && std::memcmp(cursor, text, static_cast<size_t>(bytes)) != 0) {
		Error("Mark inconsistent. Must be '%s', presented '%.*s'", text, std::min(Remaining(), 63), reinterpret_cast<char*>(cursor));
		return false;
	}
	if (!Loading())
		std::memcpy(cursor, text, static_cast<size_t>(bytes));
	cursor += bytes;
	return true;
}

bool dxSerializeContext::Signature(u32& value) {
	if (!Room(4, "sign"))
		return false;
	transfer(*this, &value, 4);
	return true;
}

bool dxSerializeContext::CheckCount(i32 count, i32 bytesEach) {
	if (!Ok())
		return false;
	if (!Loading() || (count >= 0 && static_cast<std::int64_t>(count) * bytesEach <= Remaining()))
		return true;
	Error("Loading failed. %d elements can't follow in %d bytes", count, Remaining());
	return false;
}

} // namespace physics
