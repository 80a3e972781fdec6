// Shots and other traces against the parts of a creature.
#include "game/creatures/hit_zones.h"
#include "game/entities/entity.h"
#include "game/entities/traces/trace_request.h"
#include "game/objects/items/items_table.h"

// What a piercing shot has learned about a worn item, combined with the number of its zone.
static constexpr i32 ITEM_KEPT = 0x10000;
static constexpr i32 ITEM_DAMAGED = 0x20000;

// An inner shape still counts when the outer one is hit up to this distance earlier.
static constexpr f32 LAYER_DISTANCE_SQUARED = 100 * 100;

namespace {

// A single trace through the zones.
class ZoneTrace {
public:
	ZoneTrace(TraceRequest& request, CHitZoneSet& zones, bool wornOnly) : m_Request(request), m_Zones(zones), m_bWornOnly(wornOnly) {}

	void Run() {
		for (i32 i = 0; i < m_Zones.m_nZones; i++) {
			if (IsTraced(m_Zones.m_pZones[i])) {
				TraceZone(i);
			}
		}
		if (m_bTaken) {
			m_Request.result->zone = m_nBestZone;
			m_Request.result->zoneDetail = m_nDetail;
		}
	}

private:
	static bool IsWorn(const THitZone& zone) { return zone.nType == HZT_PHYSIC_ITEM || zone.nType == HZT_ITEM; }

	bool IsTraced(const THitZone& zone) const {
		if (zone.nType == HZT_EMPTY) {
			return false;
		}
		if (!IsWorn(zone)) {
			return !m_bWornOnly;
		}
		// A shot goes through a thin hat, and counts for the head if it hits that.
		return zone.nSlot < 32 && (m_Zones.m_pOwner->dwAttachedItems & 1u << zone.nSlot) &&
		       !(m_bSolidZoneTaken && (zone.dwItemFlags & ITF_THINHAT));
	}

	void TraceZone(i32 index) {
		const THitZone& zone = m_Zones.m_pZones[index];
		if (zone.nGeoms > 2 && !DoesTraceMeetBox(m_Request, zone.Bounds)) {
			return;
		}
		const bool isMutable = zone.dwItemFlags & ITF_MUTABLE;
		for (i32 i = 0; i < zone.nGeoms; i++) {
			const THitZoneGeom& geom = zone.pGeoms[i];
			const TraceResult hit = TracePlacedPart(m_Request, geom.vPosition, geom.mRotation, geom.LocalBox);
			if (IsNearer(hit, isMutable)) {
				TakeTraceResult(m_Request, hit, m_Zones.m_pOwner);
				NoteZone(index, zone);
				m_bMutableTaken = isMutable;
			}
		}
	}

	// Mutable items lie so close to the body that the distance alone doesn't decide which of the two is hit.
	bool IsNearer(const TraceResult& hit, bool isMutable) const {
		const TraceResult& best = *m_Request.result;
		const bool apart = VectorLengthSquared(hit.end - best.end) > LAYER_DISTANCE_SQUARED;
		const bool together = VectorLengthSquared(hit.end - best.end) < LAYER_DISTANCE_SQUARED;
		if (m_bMutableTaken && !isMutable) {
			return !best.startSolid && (hit.startSolid || (hit.fraction < best.fraction && apart));
		}
		if (isMutable && !m_bMutableTaken) {
			return hit.startSolid || (!best.startSolid && hit.fraction < 1 && (best.fraction >= hit.fraction || together));
		}
		return hit.startSolid || hit.fraction < best.fraction;
	}

	void NoteZone(i32 index, const THitZone& zone) {
		m_bTaken = true;
		m_bSolidZoneTaken |= !(zone.dwItemFlags & ITF_THINHAT);
		if (!IsWorn(zone)) {
			m_nBestZone = index;
			return;
		}
		if (zone.pItem && zone.pItem->nSurface) {
			m_Request.result->surface = zone.pItem->nSurface;
		}
		const bool damageable = m_Zones.IsZoneDamageable(index);
		if (m_Request.kind == TRK_PIERCING_SHOT) {
			m_nDetail = index | (damageable ? ITEM_DAMAGED : ITEM_KEPT);
		} else if (damageable) {
			m_nBestZone = index;
		}
	}

	TraceRequest& m_Request;
	CHitZoneSet& m_Zones;
	const bool m_bWornOnly;
	bool m_bTaken = false;
	bool m_bSolidZoneTaken = false;
	bool m_bMutableTaken = false; // the last hit was on a mutable item
	i32 m_nBestZone = -1;
	i32 m_nDetail = 0;
};

} // namespace

void CHitZoneSet::TraceAgainst(TraceRequest& request, bool wornOnly) {
	const i32 kind = m_nZones > 0 ? request.kind : i32(TRK_CREATURE_BOX);
	if (kind == TRK_CREATURE_BOX || kind == TRK_LOW_CREATURES) {
		TraceAgainstEntityBox(request, m_pOwner, BBoxMoved(*m_pOwner->GetLocalBox(), m_pOwner->origin));
		return;
	}
	const BBox& worldBox = *m_pOwner->GetWorldBoxCached();
	if (kind != TRK_SHOT && kind != TRK_PIERCING_SHOT) {
		TraceAgainstEntityBox(request, m_pOwner, worldBox);
		return;
	}
	UpdateBounds();
	if (DoesTraceMeetBox(request, worldBox)) {
		ZoneTrace(request, *this, wornOnly).Run();
	}
}
