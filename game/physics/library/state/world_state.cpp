// The record of a world, and the test of its lists after a load.
#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"

namespace physics {

void dxWorld::Serialize(dxSerializeContext& context) {
	context.Mark("WRD");
	context.Object(firstbody, 2);
	context.Object(firstjoint, 2);
	context.Int(nb, 1);
	context.Int(nj, 1);
	context.Vector(gravity, 1);
	context.Float(global_erp, 1);
	context.Float(global_cfm, 1);
	context.Int(reserved, 1);
	context.ULong(step_count, 1);
	context.Object(construction_manager, 2);
	context.Float(clock, 1);
	context.Float(slow_damping, 1);
	context.Float(motion_params.angle_erp, 1);
	context.Float(motion_params.cfm, 1);
	context.Float(motion_params.erp, 1);
	context.Float(motion_params.fmax, 1);
	context.Float(contact_max_vel, 1);
	context.Float(contact_surface_layer, 1);
	context.Int(qs_iterations, 1);
	context.Float(qs_w, 1);
	context.Object(autodisable_templates, 2);
	context.Bounds(bounds, 1);
	context.Float(wake_time_offset, 1);
	context.Float(max_angular_speed, 1);
	context.Float(max_linear_speed, 1);
	context.Float(max_angle_cos, 1);
	context.Vector(region_centre, 1);
	context.Float(region_outer, 1);
	context.Float(region_inner, 1);
	context.Int(region_enabled, 1);
	context.Int(last_frame, 1);
	context.UInt(last_time, 1);
	context.Int(enabled_body_count, 1);
	context.Object(active_ring, 2);
	context.Int(active_ring_count, 1);
}

namespace {

// Rebuilds the back links of a list. False when it doesn't hold exactly the stored number of this world's objects,
// which also ends the walk through a loop.
template <class T>
bool link_list(dxWorld* world, T*& head, i32 count) {
	T** link = &head;
	for (; *link && count > 0; link = &(*link)->next, count--) {
		if ((*link)->world != world)
			return false;
		(*link)->tome = link;
	}
	return !*link && !count;
}

bool templates_end(const dAutoDisable* entry, i32 most) {
	for (; entry && most > 0; most--)
		entry = entry->next;
	return !entry;
}

// Geoms that count as members of the world's ring.
i32 count_ringed(const dxWorld& world, const dxSerializable* object) {
	i32 count = 0;
	for (; object; object = object->registry_next) {
		if (object->GetType() != dTypeGeom && object->GetType() != dTypeSpace)
			continue;
		const auto* geom = static_cast<const dxGeom*>(object);
		count += (geom->ring_next || geom->ring_prev) && (!geom->ring_world || geom->ring_world == &world);
	}
	return count;
}

bool ring_is_whole(const dxWorld& world) {
	const dxGeom* geom = world.active_ring;
	if (!geom)
		return world.active_ring_count == 0;
	for (i32 i = 0; i < world.active_ring_count; i++, geom = geom->ring_next) {
		if (!geom->ring_next || geom->ring_next->ring_prev != geom || geom->ring_world != &world)
			return false;
		if (i > 0 && geom == world.active_ring)
			return false;
	}
	return world.active_ring_count > 0 && geom == world.active_ring;
}

} // namespace

void dxWorld::LinkLoaded(dxSerializeContext& context) {
	clock_sum = clock;
	qs_iterations = std::clamp(qs_iterations, 0, 1000);
	if (!link_list(this, firstbody, nb))
		return context.Error("The world's list doesn't hold its %d bodies", nb);
	if (!link_list(this, firstjoint, nj))
		return context.Error("The world's list doesn't hold its %d joints", nj);
	if (!autodisable_templates || !templates_end(autodisable_templates, context.registry->count))
		return context.Error("The world's list of sleep templates is broken");
	if (!ring_is_whole(*this) || count_ringed(*this, context.registry->first) != active_ring_count)
		return context.Error("The world's ring doesn't hold its %d active geoms", active_ring_count);
	body_tail = &firstbody;
	while (*body_tail)
		body_tail = &(*body_tail)->next;
}

} // namespace physics
