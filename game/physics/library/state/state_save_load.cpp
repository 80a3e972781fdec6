// Saves and loads the whole state of the library.
#include <cstdlib>
#include <limits>

#include "game/physics/library/error.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/state/state_index.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

namespace {

constexpr u32 SIGNATURE_OBJECT = 0x4A424F50; // "POBJ"
constexpr u32 SIGNATURE_STOP = 0x504F5453;   // "STOP"
// No object that a load makes is larger.
constexpr size_t ROOM_FOR_OBJECT = 32768;

void renew_index(dxSerializeRegistry& registry) {
	delete registry.hash;
	registry.hash = new dxSerializeHash(registry);
}

void ensure_index(dxSerializeRegistry& registry) {
	if (!registry.hash)
		registry.hash = new dxSerializeHash(registry);
}

// One stage over all objects in the order of their numbers. Objects made since the numbering take no part.
bool run_stage(dxSerializeContext& context, i32 stage) {
	context.stage = stage;
	const dxSerializeHash& table = *context.registry->hash;
	for (i32 i = 0; i < table.Count(); i++) {
		dxSerializable* object = table.ObjectAt(i);
		if (!object) {
			context.Error("Object %d was destroyed between the stages", i);
			return false;
		}
		if (stage == 1 && !SerializeHeader(object, context)) {
			context.Error("Can't save object header '%s'", object->GetName());
			return false;
		}
		object->Serialize(context);
		if (!context.Ok()) {
			context.Error("Can't %s object stage %d '%s'", stage > 0 ? "save" : "load", std::abs(stage), object->GetName());
			return false;
		}
	}
	return true;
}

bool save_all(dxSerializeContext& context, int which) {
	if (which == 2)
		return run_stage(context, 3);
	u32 stop = SIGNATURE_STOP;
	return run_stage(context, 1) && context.Signature(stop) && run_stage(context, 2);
}

// Makes the objects and reads their plain values.
bool load_objects(dxSerializeContext& context) {
	context.stage = -1;
	while (dxSerializable* object = SerializeHeader(nullptr, context)) {
		if (!context.Ok()) {
			context.Error("Can't load object header '%s'", object->GetName());
			break;
		}
		object->Serialize(context);
		if (!context.Ok()) {
			context.Error("Can't load object stage 1 '%s'", object->GetName());
			break;
		}
	}
	if (!context.Ok())
		context.Error("Can't identificate object by object header");
	return context.Ok();
}

bool link_objects(dxSerializeContext& context) {
	for (dxSerializable* object = context.registry->first; object; object = object->registry_next) {
		object->LinkLoaded(context);
		if (!context.Ok()) {
			context.Error("Can't link object '%s'", object->GetName());
			return false;
		}
	}
	return true;
}

} // namespace

dxSerializable* SerializeHeader(dxSerializable* object, dxSerializeContext& context) {
	if (context.Loading() && context.Remaining() <= 0) {
		context.Error("SerializeHeader load fail: Load buffer size inconsistent.");
		return nullptr;
	}
	u32 signature = SIGNATURE_OBJECT;
	if (!context.Signature(signature))
		return nullptr;
	if (object) {
		if (context.ConstString(object->GetName(), 1))
			return object;
		context.Error("SerializeHeader save fail: Can't save object name '%s'", object->GetName());
		return nullptr;
	}
	if (signature == SIGNATURE_STOP)
		return nullptr;
	if (signature != SIGNATURE_OBJECT) {
		context.Error("SerializeHeader fail: Bad object signature.");
		return nullptr;
	}
	char name[64];
	if (!context.String(name, sizeof name, 1)) {
		context.Error("SerializeHeader load fail: Can't load object name for create");
		return nullptr;
	}
	// A damaged state may ask for any number of objects; running out of memory would end the process.
	object = dWorldMemoryLeft() < ROOM_FOR_OBJECT ? nullptr : create_object(name);
	if (!object)
		context.Error("SerializeHeader load fail: can't create object");
	return object;
}

int dSerializeSave(void** buffer, i32* size, int which) {
	*buffer = nullptr;
	*size = 0;
	if (which != 1 && which != 2)
		dDebug(0, "Bad save stage %d", which);
	dxSerializeContext context;
	context.registry = g_pPhysicsRegistry;
	if (!context.registry)
		return 0;
	context.registry->error_text[0] = 0;
	if (which == 1)
		renew_index(*context.registry);
	else
		ensure_index(*context.registry);

	// A record is smaller than its object in memory; constructions live outside of world memory.
	std::int64_t room = 2 * static_cast<std::int64_t>(dGetMemoryPeak(0)) + context.registry->count * 1024ll + 4096;
	context.size = static_cast<i32>(std::min<std::int64_t>(room, std::numeric_limits<i32>::max()));
	context.base = context.cursor = static_cast<u8*>(std::malloc(static_cast<size_t>(context.size)));
	if (!context.base) {
		context.Error("Can't temp memory for save %d bytes", context.size);
		return 0;
	}
	if (!save_all(context, which)) {
		std::free(context.base);
		return 0;
	}
	*buffer = context.base;
	*size = static_cast<i32>(context.cursor - context.base);
	return 1;
}

int dSerializeLoad(const void* buffer, i32 size, int which) {
	if (which != 1 && which != 2)
		dDebug(0, "Bad load stage %d", which);
	dxSerializeContext context;
	context.registry = g_pPhysicsRegistry;
	if (!context.registry)
		return 0;
	context.size = size;
	// A load only reads through them.
	context.base = context.cursor = static_cast<u8*>(const_cast<void*>(buffer));
	context.registry->error_text[0] = 0;
	if (which == 2) {
		ensure_index(*context.registry);
		return run_stage(context, -3);
	}
	// Every object would be there twice.
	if (context.registry->count) {
		context.Error("Can't load into a world that has %d objects already", context.registry->count);
		return 0;
	}
	if (!load_objects(context))
		return 0;
	renew_index(*context.registry);
	return run_stage(context, -2) && link_objects(context);
}

void dSerializeFree(void* buffer) {
	std::free(buffer);
}

const char* dSerializeGetContext() {
	return g_pPhysicsRegistry ? g_pPhysicsRegistry->error_text : "";
}

void dSerializeDump() {}

void dSerializeNumberObjects() {
	if (g_pPhysicsRegistry)
		renew_index(*g_pPhysicsRegistry);
}

i32 dSerializeGetNumbering() {
	const dxSerializeRegistry* registry = g_pPhysicsRegistry;
	return registry && registry->hash && registry->hash->IsCurrent(*registry) ? registry->hash->id : 0;
}

} // namespace physics
