#include "game/physics/library/bodies/auto_disable.h"

#include <cstdio>
#include <cstring>
#include <initializer_list>

#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"

namespace physics {

dAutoDisable::dAutoDisable(const char* templateName) : dxSerializable(true) {
	std::snprintf(name, sizeof name, "%s", templateName);
}

void dAutoDisable::Set(const dAutoDisableParams& params) {
	steps = static_cast<u32>(params.steps);
	time0 = params.time0;
	time1 = params.time1;
	lvel0_sq = params.lvel0 * params.lvel0;
	avel0_sq = params.avel0 * params.avel0;
	lvel1_sq = params.lvel1 * params.lvel1;
	avel1_sq = params.avel1 * params.avel1;
}

void dAutoDisable::Get(dAutoDisableParams& params) const {
	params = {static_cast<i32>(steps), time0, time1, std::sqrt(lvel0_sq), std::sqrt(avel0_sq), std::sqrt(lvel1_sq), std::sqrt(avel1_sq)};
}

void dAutoDisable::Serialize(dxSerializeContext& context) {
	context.String(name, sizeof name, 1);
	context.UInt(steps, 1);
	for (dReal* value : {&time0, &time1, &lvel0_sq, &avel0_sq, &lvel1_sq, &avel1_sq})
		context.Float(*value, 1);
	context.Object(next, 2);
}

dAutoDisable* dWorldFindAutoDisable(dxWorld* world, const char* name) {
	dAutoDisable* found = world->autodisable_templates;
	while (found && std::strcmp(found->name, name) != 0)
		found = found->next;
	return found;
}

static dAutoDisable* find_or_default(dxWorld* world, const char* name) {
	return name ? dWorldFindAutoDisable(world, name) : world->autodisable_templates;
}

int dWorldSetAutoDisable(dxWorld* world, const dAutoDisableParams& params, const char* name) {
	if (dWorldAddAutoDisable(world, params, name))
		return 1;
	dWorldFindAutoDisable(world, name)->Set(params);
	return 0;
}

int dWorldAddAutoDisable(dxWorld* world, const dAutoDisableParams& params, const char* name) {
	if (dWorldFindAutoDisable(world, name))
		return 0;
	auto* added = new dAutoDisable(name);
	added->Set(params);
	// Inserted after the head, which always holds the world's default.
	added->next = world->autodisable_templates->next;
	world->autodisable_templates->next = added;
	return 1;
}

int dWorldSetAutoDisableParams(dxWorld* world, const dAutoDisableParams& params, const char* name) {
	dAutoDisable* found = find_or_default(world, name);
	if (found)
		found->Set(params);
	return found != nullptr;
}

int dWorldGetAutoDisableParams(dxWorld* world, dAutoDisableParams& params, const char* name) {
	const dAutoDisable* found = find_or_default(world, name);
	if (found)
		found->Get(params);
	return found != nullptr;
}

} // namespace physics
