#include "game/creatures/hit_zones.h"

CHitZoneSet::CHitZoneSet() {}
CHitZoneSet::~CHitZoneSet() {}

bool CHitZoneSet::UpdateBounds() {
	return false;
}

bool CHitZoneSet::IsStale() {
	return false;
}

bool CHitZoneSet::IsZoneDamageable(i32 zone) {
	return true;
}

u32 CHitZoneSet::GetZoneMask(i32 zone) {
	return 0;
}

i32 CHitZoneSet::GetZoneBodyRegion(i32 zone) {
	return 0;
}

void CHitZoneSet::ResolveHit(CEvent* damage) {}
void CHitZoneSet::SetZoneItemGuard(i32 zone, i32 slot) {}
void CHitZoneSet::DebugDraw() {}
void CHitZoneSet::Archive(CMedia& media) {}
