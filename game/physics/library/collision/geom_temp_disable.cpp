// Pauses of collision: a geom that overlaps others by design, such as the shape of a torn-off limb, is left out of
// contacts until it has been free of them for some steps.
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/world.h"

#include <initializer_list>

namespace physics {

namespace {

// A pause ends this many steps after it was last confirmed.
constexpr u32 PAUSE_STEPS = 4;
// Links between geoms should never form a circle; a longer way counts as one.
constexpr int MAX_LINKS = 64;

void EndPause(dxGeom* geom) {
	delete geom->temp_disabled;
	geom->temp_disabled = nullptr;
	geom->flags &= ~GEOM_TEMP_DISABLED;
}

bool StillPaused(const dxTempDisabledInfo* info, u32 now) {
	if (!info)
		return false;
	if (static_cast<i32>(now - info->stamp) < static_cast<i32>(PAUSE_STEPS))
		return true;
	return info->link && info->link->flags & GEOM_TEMP_DISABLED && dGeomCheckTempDisabled(info->link, now);
}

// Confirms the pause of a geom whose pair touches, or ends it.
bool ProlongPause(dxGeom* geom, u32 now) {
	if (!(geom->flags & GEOM_TEMP_DISABLED))
		return false;
	if (!StillPaused(geom->temp_disabled, now)) {
		EndPause(geom);
		return false;
	}
	geom->temp_disabled->stamp = now;
	return true;
}

} // namespace

void dxTempDisabledInfo::SetLink(dxGeom* geom) {
	if (link)
		for (dxTempDisabledInfo** other = &link->linked_by; *other; other = &(*other)->next_linked)
			if (*other == this) {
				*other = next_linked;
				break;
			}
	link = geom;
	next_linked = nullptr;
	if (geom) {
		next_linked = geom->linked_by;
		geom->linked_by = this;
	}
}

void dGeomSetTempDisabled(dxGeom* geom, dxWorld* world, dxGeom* link) {
	geom->flags |= GEOM_TEMP_DISABLED;
	if (!geom->temp_disabled)
		geom->temp_disabled = new dxTempDisabledInfo;
	geom->temp_disabled->stamp = world->step_count;
	geom->temp_disabled->SetLink(link == geom ? nullptr : link);
}

bool dGeomIsTempDisabled(dxGeom* geom) {
	return geom->flags & GEOM_TEMP_DISABLED;
}

dxGeom* dGeomGetTempDisabledLink(dxGeom* geom) {
	return geom->flags & GEOM_TEMP_DISABLED && geom->temp_disabled ? geom->temp_disabled->link : nullptr;
}

bool dGeomCheckTempDisabled(dxGeom* geom, u32 now) {
	dxGeom* holder = geom;
	for (int i = 0; i < MAX_LINKS && holder && holder->flags & GEOM_TEMP_DISABLED && holder->temp_disabled; i++) {
		if (now - holder->temp_disabled->stamp < PAUSE_STEPS)
			return true;
		holder = holder->temp_disabled->link;
	}
	// Nothing along the links holds any more, so all of them end.
	while (geom && geom->flags & GEOM_TEMP_DISABLED) {
		dxGeom* link = geom->temp_disabled ? geom->temp_disabled->link : nullptr;
		EndPause(geom);
		geom = link;
	}
	return false;
}

bool dGeomPairTempDisableCheck(dxGeom* geom1, dxGeom* geom2, dxWorld* world) {
	u32 now = world->step_count;
	for (dxGeom* geom : {geom1, geom2})
		if (geom->temp_disabled && geom->body && geom->body->Has(dBODY_DISABLED))
			geom->temp_disabled->stamp = now;
	bool first = ProlongPause(geom1, now);
	bool second = ProlongPause(geom2, now);
	return first || second;
}

} // namespace physics
