// How somebody gets to the graph from a place beside it: out of a nook, from behind a wall, or off a table or wagon.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/entities/entity.h"

static bool IsFreeWay(CEntity& entity, const QVec3& from, const QVec3& to) {
	static constexpr f32 ROUND_HEAD = 100; // may be in a ceiling's edge, for example beside stairs
	static constexpr f32 REACHED = 0.999f;
	BBox box = *entity.GetLocalBox();
	box.min.y += GetStepHeight();
	box.max.y -= ROUND_HEAD;
	const TraceResult trace = NavTrace(from, to, box, GROUND_MASK);
	return !trace.startSolid && trace.fraction > REACHED && !IsBehindRail(entity, from, to, box);
}

bool CNodeStorage::IsInStraightReach(CEntity& entity, const TNavNode& node) {
	return IsFreeWay(entity, entity.origin, node.pos);
}

namespace {
class CWayOut {
public:
	CWayOut(CNodeStorage& graph, const QVec3& here, CEntity& entity, const TNavNode* joined);
	// Who leaps also gets down over an edge.
	TNavNode* Find(bool leaps, QVec3* corner) const;

private:
	static constexpr f32 LEAP = 900; // as far as people step down

	bool MayLeadOn(const CNodeStorage& graph, const TNavNode& node) const;
	bool IsFree(const QVec3& from, const QVec3& to, bool leaps) const;
	TNavNode* FindFrom(const QVec3& from, bool leaps) const;

	const QVec3& m_vHere;
	CEntity& m_Entity;
	const TNavNode* const m_pJoined;
	const f32 m_fStep = GetStepHeight();
	bool m_bOnGround;     // of the level
	TNavNode* m_Near[20]; // by their distance. In a nook the nearest ones may all be behind its walls
	i32 m_nNear = 0;
};
} // namespace

// Cells only list the nodes that can be the nearest ones, so this looks at all.
CWayOut::CWayOut(CNodeStorage& graph, const QVec3& here, CEntity& entity, const TNavNode* joined)
	: m_vHere(here), m_Entity(entity), m_pJoined(joined) {
	m_bOnGround = TraceGround(here + QVec3{0, m_fStep, 0}, *entity.GetLocalBox()).end.y > here.y - m_fStep;
	const COpenListUse use;
	graph.openCount = 0;
	for (i32 i = 0; i < graph.nodeCount; i++) {
		if (MayLeadOn(graph, graph.nodes[i])) {
			graph.PushCandidate(graph.nodes[i], VectorLengthSquared(graph.nodes[i].pos - here));
		}
	}
	while (m_nNear < i32(std::size(m_Near)) && graph.openCount) {
		m_Near[m_nNear++] = graph.PopCandidate();
	}
	graph.openCount = 0;
}

bool CWayOut::MayLeadOn(const CNodeStorage& graph, const TNavNode& node) const {
	static constexpr f32 BESIDE = 6000;
	const QVec3 way = node.pos - m_vHere;
	const f32 steepest = NODE_HEIGHT + m_fStep + std::hypot(way.x, way.z); // nobody walks up to the upper stop of a lift
	return !(node.flags & NNF_FLY) && node.linkCount && way.y >= NODE_HEIGHT - LEAP && way.y <= steepest &&
	       (!m_pJoined || (VectorLengthSquared(way) < BESIDE * BESIDE && graph.AreJoined(node, *m_pJoined)));
}

// Seen from a boat or gangway the quay would lie above a ledge, because traces only meet the level.
bool CWayOut::IsFree(const QVec3& from, const QVec3& to, bool leaps) const {
	static constexpr QVec3 FROM_FLOOR = {0, NODE_HEIGHT, 0};
	const auto isOverEdge = [&] { // or across a pit, or up a ledge
		return IsBelowEdge(from, to) || (m_bOnGround && IsLedgeBetween(from, to)) || IsLedgeBetween(to - FROM_FLOOR, from + FROM_FLOOR);
	};
	return IsFreeWay(m_Entity, from, to) && (leaps || !isOverEdge());
}

TNavNode* CWayOut::FindFrom(const QVec3& from, bool leaps) const {
	TNavNode* const* const end = m_Near + m_nNear;
	TNavNode* const* const node = std::find_if(m_Near, end, [&](const TNavNode* each) {
		return IsFree(from, each->pos, leaps) && !(m_pJoined && IsLedgeBetween(from, each->pos));
	});
	return node == end ? nullptr : *node;
}

TNavNode* CWayOut::Find(bool leaps, QVec3* corner) const {
	static constexpr f32 FAR_AROUND[] = {1500, 3000, 6000};
	if (TNavNode* node = FindFrom(m_vHere, leaps); node || !corner) {
		return node;
	}
	for (const f32 distance : FAR_AROUND) {
		for (f32 yaw = 0; yaw < 360; yaw += 22.5f) {
			const QVec3 place = m_vHere + AngleForward({0, yaw, 0}) * distance;
			const bool isGround = TraceGround(place, {}).end.y > m_vHere.y - (leaps ? LEAP : m_fStep) && IsFree(m_vHere, place, leaps);
			if (TNavNode* node = isGround ? FindFrom(place, leaps) : nullptr) {
				*corner = place;
				return node;
			}
		}
	}
	return nullptr;
}

TNavNode* CNodeStorage::FindWayOut(const QVec3& here, CEntity& entity, QVec3* corner, const TNavNode* joined) {
	const CWayOut way(*this, here, entity, joined);
	for (const bool leaps : {false, true}) {
		if (TNavNode* node = way.Find(leaps, corner)) {
			return node;
		}
	}
	return joined ? FindFoot(here, *joined, true, &entity) : nullptr;
}

TNavNode* CNodeStorage::FindFoot(const QVec3& place, const TNavNode& other, bool isJoined, CEntity* passenger) {
	static constexpr f32 HIGHEST = 2000, BESIDE = 4000;
	const f32 step = GetStepHeight(), leastRise = isJoined ? -step : step;
	const f32 floor = place.y + NODE_HEIGHT, height = isJoined ? floor : std::max(other.pos.y, floor);
	const QVec3 from = place + QVec3{0, step, 0};
	TNavNode* foot = nullptr;
	f32 nearest = BESIDE;
	for (i32 i = 0; i < nodeCount; i++) {
		TNavNode& node = nodes[i];
		const f32 rise = height - node.pos.y;
		if (rise <= leastRise || rise >= HIGHEST) { // this is asked for all nodes, and the distance takes longer
			continue;
		}
		const QVec3 above = {node.pos.x, from.y, node.pos.z};
		const f32 way = Distance(from, above);
		if (way < nearest && !(node.flags & NNF_FLY) && AreJoined(node, other) == isJoined &&
		    NavTrace(from, above, {}, GROUND_MASK).fraction == 1 && !IsLedgeBetween(place, node.pos) &&
		    !(passenger && IsBehindRail(*passenger, from, above, {}))) {
			nearest = way;
			foot = &node;
		}
	}
	return foot;
}
