// The objects that a telekinetic storm carries. It searches for the nearest ones in every frame, and adds pieces of its
// own.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/skip_bits.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/level_trace.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/physic_fetish.h"

static CPhysic* GetPiece(const TEntityRef& ref) {
	return static_cast<CPhysic*>(g_pEM->GetEntityOfType(ref, ET_STORMMASK));
}

// When several parts share a body, only its owner represents them. Otherwise the collide bits couldn't be restored
// correctly.
bool CTelekineticStorm::MayCarry(CPhysic& physic) const {
	return !physic.IsRemoved() && !(physic.dwFlags & EF_HIDDEN) && !(physic.m_dwPhysicFlags & EPHF_NOSTORM) && physic.m_pBody &&
	       CPhysic::GetOwner(physic.m_pBody) == &physic && (!physic.m_pStorm || physic.m_pStorm == this);
}

namespace {

struct Found {
	f32 distance;
	CPhysic* physic;
	bool operator<(const Found& other) const { return distance < other.distance; }
};

// The `most` nearest pieces, as a heap with the farthest on top.
struct NearestPieces {
	i32 most;
	i32 count = 0;
	Found found[CTelekineticStorm::MOST_PIECES];

	void Offer(const Found& candidate) {
		if (count == most) {
			if (most == 0 || !(candidate < found[0])) {
				return;
			}
			std::pop_heap(found, found + count--);
		}
		found[count++] = candidate;
		std::push_heap(found, found + count);
	}
};

} // namespace

// Whether the object comes to the storm without getting stuck.
static bool IsFreeToCome(CPhysic& physic, const QVec3& centre) {
	static constexpr f32 SHRUNK = 0.9f, WHOLE_WAY = 0.999f;
	const BBox& local = *physic.GetLocalBox();
	const BBox box = {local.min * SHRUNK, local.max * SHRUNK};
	const TraceResult result = TraceLevel(physic.origin, centre + QVec3{0, 500, 0}, LETS_PHYSICS_PASS, box);
	return !result.startSolid && result.fraction >= WHOLE_WAY;
}

void CTelekineticStorm::CollectPieces(f32 radius, i32 most) {
	const QVec3 reach = {radius, g_StormSettings.capturewindowheight, radius};
	const BBox window = {m_vOrigin - reach, m_vOrigin + reach};
	NearestPieces nearest{std::clamp(most, 0, MOST_PIECES)};
	for (const EntityType type : {ET_PHYSICFETISH, ET_PHYSICITEM, ET_SIMPLEPHYSIC, ET_COMPOSITEPHYSIC, ET_PHYSICGRENADE}) {
		for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(type)]; entity; entity = entity->m_pTypeNext) {
			CPhysic& physic = *static_cast<CPhysic*>(entity);
			const f32 distance = Distance(m_vOrigin, physic.origin);
			if (distance < radius && MayCarry(physic) && BBoxOverlaps(*physic.GetWorldBoxCached(), window)) {
				nearest.Offer({distance, &physic});
			}
		}
	}
	PieceList& list = GetPieces();
	list.count = 0;
	std::sort(nearest.found, nearest.found + nearest.count);
	for (i32 i = nearest.count - 1; i >= 0; i--) {
		CPhysic& physic = *nearest.found[i].physic;
		if (physic.m_pStorm == this || IsFreeToCome(physic, m_vOrigin)) {
			list.pieces[list.count++] = physic.GetRef();
		}
	}
}

void CTelekineticStorm::LetGo(PieceList& list) {
	for (i32 i = 0; i < list.count; i++) {
		if (CPhysic* physic = GetPiece(list.pieces[i])) {
			physic->EndCarry(this, m_CarryData[i]);
		}
	}
	list.count = 0;
}

void CTelekineticStorm::CarryPieces() {
	PieceList& before = GetPieces();
	m_nCurList ^= 1;
	CollectPieces(m_fRadius, g_StormSettings.maxphysics);
	LetGo(before);
	PieceList& now = GetPieces();
	for (i32 i = 0; i < now.count; i++) {
		m_CarryData[i] = GetPiece(now.pieces[i])->BeginCarry(this);
	}
}

// --- Pieces of its own

static f32 RandomWithin(f32 least, f32 most) {
	return f32(RandomFloat(least, most));
}

void CTelekineticStorm::ThrowChunk() {
	static constexpr f32 ENOUGH = 0.6f;
	const CStormSettings& settings = g_StormSettings;
	const TMoment now = GetGameTime();
	CPhysicPool* pool = GetPhysicPool();
	if (m_dwNextChunkTime >= now || f32(GetPieces().count) >= ENOUGH * f32(std::min(settings.maxphysics, MOST_PIECES)) || !pool) {
		return;
	}
	CPhysicFetish* chunk = static_cast<CPhysicFetish*>(pool->GetInstance(FIRST_SCRAP_POOL + RandomBelow(SCRAP_POOL_COUNT)));
	if (!chunk) {
		return;
	}
	m_dwNextChunkTime = now + settings.chunkspawninterval;
	QVec3 place = m_vOrigin + QVec3{0, 1000, 0};
	place.x += RandomWithin(-500, 500);
	place.y += RandomWithin(0, 500);
	place.z += RandomWithin(-500, 500);
	QEuler turn;
	for (f32* angle : {&turn.elevation, &turn.heading, &turn.roll}) {
		*angle = RandomWithin(0, 360);
	}
	chunk->Place(place, AxesFromAngles(turn).rows, m_nRoom);
	chunk->Send(NewEvent(ET_NoStorm));
	if (chunk->m_pBody) {
		const f32 side = settings.chunkforcehorz;
		const f32 x = RandomWithin(-side, side), y = RandomWithin(settings.chunkforcevertmin, settings.chunkforcevertmax);
		physics::dBodySetForce(chunk->m_pBody, x, y, RandomWithin(-side, side));
		physics::dBodySetTorque(chunk->m_pBody, 0, 0, 0);
		physics::dBodySetCollideSide(chunk->m_pBody);
	}
	chunk->SetLifeTime(u32(RandomBetween(i32(settings.chunkttlmin), i32(settings.chunkttlmax))));
}
