#include "game/ai/navigation/obstacles/other_vehicles.h"

#include <algorithm>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/core/bits.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/systems/physic_system_parts.h"

const BBox& COtherVehicles::GetBox(const CEntity& vehicle) {
	return vehicle.m_dwType == ET_TECHNICS ? static_cast<const CTechnics&>(vehicle).m_LocalBox : vehicle.localBox;
}

void COtherVehicles::Find(CEntity& vehicle, bool onlyParked) {
	static constexpr f32 DRIVER = 400; // he must get past himself
	static constexpr f32 SLOPE = 1500; // on which one stands higher than the other
	const f32 halfWidth = GetBox(vehicle).max.z;
	const QVec3 room = {halfWidth, SLOPE, halfWidth};
	m_nCount = 0;
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_TECHNICS)]; entity; entity = entity->m_pTypeNext) {
		auto& other = static_cast<CTechnics&>(*entity);
		if (other.m_eTechKind != ETK_VEHICLE || (other.dwFlags & EF_NOT_COUNTED) || other.GetCarrier() == vehicle.GetCarrier() ||
		    (onlyParked && !other.IsParked()) || m_nCount == m_Places.size()) {
			continue;
		}
		Place& place = m_Places[m_nCount++];
		place.other = &other;
		place.toVehicle = PhysicMakeFrame(other.origin, other.angles);
		MatrixInverse(place.toVehicle);
		const BBox& box = GetBox(other);
		place.box = {box.min - room, box.max + room};
		place.scraped = other.m_Link.Get() ? 0 : std::max(halfWidth - DRIVER, 0.0f);
	}
}

CEntity* COtherVehicles::FindOnWay(const QVec3& from, const QVec3& to, Room room) const {
	static constexpr f32 BESIDE = 200;
	for (u32 i = 0; i < m_nCount; i++) {
		const auto& [other, toVehicle, around, scraped] = m_Places[i];
		const f32 margin = room == AMPLE ? BESIDE : room == ENOUGH ? 0 : -scraped;
		const QVec3 beside = {margin, 0, margin};
		const BBox box = {around.min - beside, around.max + beside};
		const QVec3 start = MatrixTransformPoint(toVehicle, from);
		const bool leaves = BBoxContainsPoint(box, start) && Dot(to - from, from - other->origin) > 0;
		if (!leaves && BBoxIntersectsSegment(box, start, MatrixTransformPoint(toVehicle, to))) {
			return other;
		}
	}
	return nullptr;
}
