// Tests traces against whole entities, by the box of the entity or of its model.
#include <algorithm>

#include "engine/model.h"
#include "game/entities/entity.h"
#include "game/entities/traces/trace_request.h"

// Stamps the candidate with the entity's number and surface, since the shape tests never see the
// entity.
void TakeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity) {
	TraceResult& result = *request.result;
	// Copied first, because the next assignment overwrites every field, including those restored
	// below.
	const TraceResult before = result;
	result = candidate;
	result.startSolid |= before.startSolid;
	result.entity = entity->dwNumber;
	result.surface = entity->m_nSurface;
	// The host filled these in: only the level knows about rooms.
	result.room = before.room;
	result.reserved = before.reserved;
	result.reserved2 = before.reserved2;
}

bool MergeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity) {
	// A tie keeps the earlier hit: 0.5 against 0.5 returns false. A start inside a solid wins
	// whatever its fraction.
	if (!candidate.startSolid && !(candidate.fraction < request.result->fraction)) {
		return false;
	}
	TakeTraceResult(request, candidate, entity);
	return true;
}

void TraceAgainstEntityBox(TraceRequest& request, const CEntity* entity, const BBox& worldBox) {
	TraceResult result = FreshTraceResult(*request.end);
	TraceBoxAgainstBox(request, result, worldBox);
	MergeTraceResult(request, result, entity);
}

void TraceAgainstModelBox(TraceRequest& request, CEntity* entity) {
	if (!entity->m_pModel) {
		TraceAgainstEntityBox(request, entity, *entity->GetWorldBoxCached());
		return;
	}
	BBox box;
	entity->m_pModel->GetBounds(0x100, &box);
	// Has to run before the next line reads the axes.
	entity->UpdateModelAxes();
	MergeTraceResult(request, TracePlacedBox(request, entity->m_vModelOrigin, entity->m_mModelAxes, box), entity);
}

void CEntity::TraceAgainst(TraceRequest& request) {
	if (dwFlags & EF_NO_MODEL_BOX) {
		TraceAgainstEntityBox(request, this, *GetWorldBoxCached());
	} else {
		TraceAgainstModelBox(request, this);
	}
}

// Returns a cube that holds the model however it is turned, so the turn read below is dropped. The
// model must not be null.
BBox CEntity::GetModelReach() {
	BBox box;
	m_pModel->GetBounds(0x100, &box);
	QVec3 place = origin;
	if (HasLevelModel()) {
		QEuler turn;
		m_pModel->GetTransform(&place, &turn);
	}
	// Takes the farther side on each axis: -40 to 30 gives 40. A corner of 3, 4, 12 has length 13,
	// so the radius is 14.
	const QVec3 corner = {std::max(-box.min.x, box.max.x), std::max(-box.min.y, box.max.y), std::max(-box.min.z, box.max.z)};
	// Slightly larger, because even a model without extent can be hit.
	const f32 radius = VectorLength(corner) + 1;
	const QVec3 reach = {radius, radius, radius};
	return {place - reach, place + reach};
}
