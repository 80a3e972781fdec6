#include "game/ai/navigation/search/near_tp_criteria.h"

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/path_search_loop.h"
#include "game/core/ai_cvars.h"

static constexpr f32 COSINE_45 = 0.7071f;

static bool IsCoverWithoutDoor(const TNavNode& node) {
	return (node.flags & (NNF_COVER | NNF_DOOR)) == NNF_COVER;
}

void TNearTPMovement::SetActor(CActor& actor, f32 reach) {
	const f32* bounds = actor.GetSaferBoundValues();
	m_pActor = &actor;
	m_pStartNode = m_pStorage->FindNode(actor.origin);
	m_vFrom = actor.origin;
	m_vThreat = actor.AIR_LastEnemyPos();
	m_fKeepDist = bounds[0];
	m_fBackLimit = reach * bounds[1];
	m_fHalfWidth = reach * bounds[2];
	m_fMaxTravel = reach * bounds[3];
	SetActorBounds(actor);
}

// --- The corridor

void TNearTPMovement::BeginSearch() {
	const QVec3 way = m_vThreat - m_vFrom;
	const f32 length = VectorLength(way);
	m_vAxis = way / std::max(length, 1.0f);
	if (m_pActor) {
		m_vEyeOffset = m_pActor->m_vViewOffset + QVec3{0, 100 - nd_nodeupperdist.Float(), 0};
	}
	m_fNearProj = length - m_fKeepDist;
	m_vNearPoint = m_vFrom + m_vAxis * m_fNearProj;
	m_vCorner = m_fNearProj < 0 ? m_vFrom : m_vNearPoint;
	m_fMaxProj = length + 1000;
	m_wForbiddenLinks |= NLF_DOOR;
}

bool TNearTPMovement::IsBeyond(const TNavNode& node, const QVec3& corner) const {
	return Dot(node.pos - m_vFrom, m_vAxis) > m_fNearProj && Dot(Normalized(node.pos - corner), m_vAxis) > COSINE_45;
}

bool TNearTPMovement::IsInCorridor(const TNavNode& node) const {
	const QVec3 way = node.pos - m_vFrom;
	const f32 along = Dot(way, m_vAxis);
	return along >= -m_fBackLimit && along <= m_fMaxProj && !IsBeyond(node, m_vCorner) &&
	       VectorLength(way - m_vAxis * along) <= m_fHalfWidth;
}

f32 TNearTPMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const TNavNode& target = GetTarget(link);
	if (GetTravelled(from) > m_fMaxTravel || IsClosed(link) || (link.flags & NLF_LOCKED) || (target.flags & NNF_DUCK)) {
		return NO_WAY;
	}
	if (!(link.flags & NLF_COOL) && (IsLinkTooSmall(link) || IsNodeTooSmall(target))) {
		return NO_WAY;
	}
	return m_bNoGeometry || IsInCorridor(target) ? GetBaseCost(link) : NO_WAY;
}

bool TNearTPMovement::IsGoal(const TNavNode& node) const {
	if (!IsCoverWithoutDoor(node) || GetTravelled(node) < m_fMinTravel || IsOccupied(node)) {
		return false;
	}
	if (m_bNoGeometry) {
		return IsAllowed(node.GetTactic(FindFreeTactic(node, m_nTacticMask)));
	}
	const TNavTactic* tactic = FindTactic(node, m_nTacticMask);
	return IsAllowed(tactic) && !IsBeyond(node, m_vNearPoint) && ((m_nTacticMask & NTF_RELOAD_SAFER) || IsThreatInView(node, *tactic));
}

f32 TNearTPMovement::GetThreatSide(const TNavNode& node, const TNavTactic& tactic) const {
	const QVec3 threat = Normalized(m_vThreat - node.pos);
	return tactic.dir.x * threat.z - tactic.dir.z * threat.x;
}

// The actor looks from where he leans or stands up to shoot. A tactic for one side is useless against a
// threat on the other.
bool TNearTPMovement::IsThreatInView(const TNavNode& node, const TNavTactic& tactic) const {
	static constexpr f32 STEP_AHEAD = 2000, STEP_ASIDE = 750, LEAST_SIDE = 0.01f, SEEN = 0.9f, NEAR_MISS = 3000;
	const f32 side = GetThreatSide(node, tactic);
	const QVec3 threat = Normalized(m_vThreat - node.pos);
	const QVec3 ahead = Horizontal(threat) * STEP_AHEAD;
	const QVec3 aside = AngleSideVector(VectorToAngles(tactic.dir)) * STEP_ASIDE;
	QVec3 eyes = node.pos + m_vEyeOffset;
	switch (tactic.flags & (NTF_LEFT | NTF_RIGHT | NTF_DUCK_SAFER | NTF_LOW_SAFER)) {
	case NTF_LEFT:
		if (side < LEAST_SIDE) {
			return false;
		}
		eyes += ahead + aside;
		break;
	case NTF_RIGHT:
		if (side > -LEAST_SIDE) {
			return false;
		}
		eyes += ahead - aside;
		break;
	case NTF_DUCK_SAFER: break;
	case NTF_LOW_SAFER: eyes = node.pos + m_vEyeOffset * 0.7f; break;
	default: eyes += side >= LEAST_SIDE ? ahead + aside : ahead - aside;
	}
	if (ai_notraceforfindsafers) {
		return true;
	}
	const QVec3 seen = m_vThreat + m_vEyeOffset;
	const TraceResult trace = NavTrace(eyes, seen, {}, SHOT_MASK);
	return trace.fraction >= SEEN || (m_bNearMissOk && VectorLengthSquared(trace.end - seen) <= NEAR_MISS * NEAR_MISS);
}

// --- The cone

void TDirectionNearTPMovement::BeginSearch() {
	m_fConeCos = f32(std::cos(m_fConeAngle * RADIANS_PER_DEGREE));
	m_vSearchDir = Normalized(m_vSearchDir);
	m_fNearProj = Dot(m_vThreat - m_vFrom, m_vSearchDir) - m_fKeepDist;
	m_wForbiddenLinks |= NLF_DOOR;
}

f32 TDirectionNearTPMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	static constexpr f32 START_CONE_COSINE = 0.5f, NO_DISTANCE = 1e-3f;
	if (IsClosed(link) || CountObstructions(link)) {
		return NO_WAY;
	}
	const QVec3& to = GetTarget(link).pos;
	const QVec3 way = to - m_vFrom;
	const f32 ahead = VectorLength(way) < NO_DISTANCE ? 0 : Dot(Normalized(way), m_vSearchDir);
	if (ahead < (&from == m_pStartNode ? START_CONE_COSINE : m_fConeCos)) {
		return NO_WAY;
	}
	const bool passesThreat =
		Dot(way, m_vSearchDir) > m_fNearProj && PointSegmentDistance(to, m_vThreat, m_vThreat + m_vSearchDir) < m_fKeepDist;
	return passesThreat ? NO_WAY : GetBaseCost(link);
}

bool TDirectionNearTPMovement::IsGoal(const TNavNode& node) const {
	static constexpr f32 LEAST_SIDE = 0.1f;
	if (!IsCoverWithoutDoor(node) || GetTravelled(node) < m_fMinTravel || IsOccupied(node)) {
		return false;
	}
	const TNavTactic* tactic = FindTactic(node, m_nTacticMask);
	if (!IsAllowed(tactic)) {
		return false;
	}
	if (m_nTacticMask & NTF_RELOAD_SAFER) {
		return true;
	}
	const f32 side = GetThreatSide(node, *tactic);
	switch (tactic->flags & (NTF_LEFT | NTF_RIGHT)) {
	case NTF_LEFT: return side >= LEAST_SIDE;
	case NTF_RIGHT: return side <= -LEAST_SIDE;
	default: return true;
	}
}

// --- Away from a projectile

f32 TFleeFromProjectileMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (GetTravelled(from) > m_fMaxTravel || IsClosed(link) || !IsInCorridor(GetTarget(link))) {
		return NO_WAY;
	}
	return f32(CountObstructions(link)) * link.length * GetUnpassableCost() + GetBaseCost(link);
}

bool TFleeFromProjectileMovement::IsGoal(const TNavNode& node) {
	if ((node.flags & NNF_DOOR) || GetTravelled(node) < m_fMinTravel || IsOccupied(node)) {
		return false;
	}
	const f32 distance = VectorLengthSquared(node.pos - m_vProjectile);
	const bool isFar = distance > m_fSafeDistSq;
	if (isFar && distance > m_fBestDistSq) {
		m_pBestFar = &GetNode(node.id);
		m_fBestDistSq = distance;
	}
	if (!(node.flags & NNF_COVER)) {
		return false;
	}
	const u32 duckMask = m_pActor && m_pActor->AIR_CanDuck() ? u32(NTF_DUCK_SAFER) : 0;
	if (!isFar &&
	    !(m_pActor && m_pActor->AIR_FindNodeTacticToward(node, m_vProjectile, NTF_WALL_SAFER | NTF_RELOAD_SAFER | duckMask) != -1)) {
		return false;
	}
	m_pLastCover = &GetNode(node.id);
	return IsAllowed(FindTactic(node, m_nTacticMask));
}

template class TNodeSearch<TNearTPMovement>;
template class TNodeSearch<TDirectionNearTPMovement>;
template class TNodeSearch<TFleeFromProjectileMovement>;
