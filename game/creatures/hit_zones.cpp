#include "game/creatures/hit_zones.h"

CHitZoneSet::CHitZoneSet() {}
CHitZoneSet::~CHitZoneSet() {}

void CHitZoneSet::Build(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) {}
void CHitZoneSet::AttachItemToZone(CPhysic* item) {}

bool CHitZoneSet::UpdateBounds() {
	return false;
}

bool CHitZoneSet::IsStale() {
	return false;
}

// Only an invisible item that protects nothing can't be damaged.
bool CHitZoneSet::IsZoneDamageable(i32 zone) {
	static constexpr u32 ARMOR = 0x1, INVISIBLE = 0x400;
	return zone < 0 || zone >= m_nZones || (m_pZones[zone].dwItemFlags & (ARMOR | INVISIBLE)) != INVISIBLE;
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
