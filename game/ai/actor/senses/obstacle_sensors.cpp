// The feelers of an actor: boxes that are swept a short distance ahead of it. When they hit something, it pushes the actor
// back, and behaviours combine that push with the direction in which they want to move.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity_types.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/monster_shadow.h"

// --- Settings

static void ReportCount(const char* setting) {
	gm->Error(1, "Incorrect arguments count in Actor setting '%s'", setting);
}

void CActor::EH_ObstacleParameters(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (m_dwActorState & AISS_INITIALIZED) {
		gm->Error(1, "Actor setting 'ObstacleParameters' could not be changed after initializing");
		return;
	}
	if (args.count < 2) {
		ReportCount("ObstacleParameters");
		return;
	}
	if (m_pObstacleSensors) {
		gm->Printf("Attempt to overwrite Actor setting 'ObstacleParameters' - ignore new values");
		return;
	}
	m_nObstacleSensors = i16(std::clamp(args.GetInt(1), 0, 32767));
	if (m_nObstacleSensors > 0) {
		m_pObstacleSensors = MakeArray<TObstacleSensor>(TAG_LEVEL, m_nObstacleSensors);
		if (!m_pObstacleSensors) {
			m_nObstacleSensors = 0;
		}
	}
	for (i32 i = 0; i < i32(std::size(m_ObstacleParameters)) && args.count > i + 2; i++) {
		m_ObstacleParameters[i] = std::max(args.GetFloat(i + 2), 0.0f);
	}
}

void CActor::ReadObstacleSensorFlags(const CVarsContainer& args, i32 first, TObstacleSensor& sensor) {
	for (i32 i = first; i < args.count; i++) {
		const char* word = args.GetString(i);
		if (!std::strcmp(word, "ignorenormal")) {
			sensor.m_dwFlags |= OSF_IGNORENORMAL;
		} else if (!std::strcmp(word, "squareurgency")) {
			sensor.m_dwFlags |= OSF_SQUAREURGENCY;
		} else if (!std::strcmp(word, "onlyupstep")) {
			sensor.m_nStepMode = OSM_ONLY_UP_STEP;
		} else if (!std::strcmp(word, "noupstep")) {
			sensor.m_nStepMode = OSM_NO_UP_STEP;
		} else if (!std::strcmp(word, "autoupstep")) {
			sensor.m_nStepMode = OSM_AUTO_UP_STEP;
		} else {
			gm->Printf("Incorrect obstacle sensor flag '%s'", word);
		}
	}
}

void CActor::EH_ObstacleSensor(CEvent* event) {
	static constexpr i32 LEAST = 8, WITH_BOX = 11;
	const CVarsContainer& args = event->args;
	if (m_dwActorState & AISS_INITIALIZED) {
		gm->Error(1, "Actor setting could not be changed after initializing");
		return;
	}
	if (args.count < LEAST) {
		ReportCount("ObstacleSensor");
		return;
	}
	if (m_nObstacleSensorCur >= m_nObstacleSensors) {
		return;
	}
	TObstacleSensor sensor;
	f32* const values[] = {&sensor.m_fForceWeight, &sensor.m_fOrthoWeight, &sensor.m_fLengthFactor,
	                       &sensor.m_fYawOffset,   &sensor.m_fPitchOffset, &sensor.m_fStartDistance};
	for (i32 i = 0; i < i32(std::size(values)); i++) {
		*values[i] = args.GetFloat(i + 1);
	}
	sensor.m_vMountOffset = args.GetVector(7);
	sensor.m_fWalkableAngle = args.GetFloat(8);
	if (args.count > 9 && !std::strcmp(args.GetString(9), "selfbbox")) {
		sensor.m_dwFlags |= OSF_SELFBBOX;
		ReadObstacleSensorFlags(args, 10, sensor);
	} else if (args.count >= WITH_BOX) {
		sensor.m_Box = {args.GetVector(9), args.GetVector(10)};
		ReadObstacleSensorFlags(args, WITH_BOX, sensor);
	} else {
		ReportCount("ObstacleSensor");
		return;
	}
	m_pObstacleSensors[m_nObstacleSensorCur++] = sensor;
}

// --- One feeler

void TObstacleSensor::GetSegment(const CActor& actor, QVec3& direction, QVec3& start, QVec3& end) const {
	static constexpr f32 LEAST_SPEED = 1500, LONGEST_TO_NODE = 2500;
	const QVec3& ground = actor.m_vGroundNormal;
	if (VectorPitch(ground) > m_fWalkableAngle) {
		direction = Cross(Cross(ground, direction), ground);
	}
	QEuler angles = VectorToAngles(direction);
	const QVec3 mount = actor.origin + RotateVector(m_vMountOffset, AxesFromAngles(angles));
	angles.elevation += m_fPitchOffset;
	angles.heading += m_fYawOffset;
	const QVec3 forward = AngleForward(angles);
	f32 length = std::max(actor.m_flVelocity, LEAST_SPEED) * m_fLengthFactor;
	if (actor.m_pObstacleNode) {
		length = std::min(length, LONGEST_TO_NODE);
	}
	start = mount + forward * m_fStartDistance;
	end = start + forward * length;
}

static TraceResult Sweep(CActor& actor, const QVec3& start, const QVec3& end, const BBox& box, f32 height) {
	static constexpr u32 NO_OBSTACLES = ET_TRIGGER | ET_ITEM | ET_BULLET | ET_PROJECTILE | ET_SWITCH | ET_DIRECTOR | ET_SOUND |
	                                    ET_PHYSICFETISH | ET_SPAWNPOSITION | ET_FAKE_TYPE | ET_PHYSICITEM | ET_FLAME | ET_RAGDOLL |
	                                    ET_DUMMY | ET_PIROPATRON | ET_PHYSICJOINT | ET_PHYSICGRENADE;
	const QVec3 raise = {0, height, 0}, from = start + raise, to = end + raise;
	TraceResult hit{};
	TraceRequest request{&hit, &from, &to, &box, GROUND_MASK, TRK_CREATURE_BOX}; // arms and guns may reach across an aisle
	request.filter.ignored = &actor;
	request.filter.typeMask = ~NO_OBSTACLES;
	request.filter.skipLoosePhysic = true;
	g_nAITraces++;
	SweepTraceOverlap(request);
	if (hit.startSolid) {
		hit.fraction = 0;
	}
	return hit;
}

// The second sweep passes over a step, which then is no obstacle. Where his way leads over steps, more sweeps climb stairs.
TraceResult TObstacleSensor::FindWay(CActor& actor, const QVec3& start, const QVec3& end) const {
	const f32 step = GetStepHeight();
	const BBox& body = *actor.GetLocalBox();
	const BBox column = {{-1, body.min.y, -1}, {1, body.max.y, 1}};
	BBox box = m_dwFlags & OSF_SELFBBOX ? column : m_Box;
	box.max.y = std::min(box.max.y, std::max(body.max.y, box.min.y)); // what he ducks under is no obstacle
	const TraceResult first = Sweep(actor, start, end, box, m_nStepMode == OSM_ONLY_UP_STEP ? step : 0);
	if (m_nStepMode != OSM_AUTO_UP_STEP || (!first.startSolid && first.fraction >= 1)) {
		return first;
	}
	TraceResult farthest = first;
	f32 height = 0, gain;
	do {
		height += step;
		const TraceResult raised = Sweep(actor, start, end, box, height);
		gain = raised.startSolid ? 0 : farthest.startSolid ? 1 : raised.fraction - farthest.fraction;
		if (gain > 0) {
			farthest = raised;
		}
	} while (actor.m_bWalksOverSteps && farthest.fraction < 1 && gain * Distance(start, end) > step / 2);
	return farthest;
}

// Whether a wall, a table, a ledge or the next one of a row is right beside somebody who is in the way, on the side to which he pushes the
// actor. There they would hold each other up, or the actor would fall down, so they go through one another. His enemies don't go
// through a player: he shoots from behind a doorway, and whoever went round him would only reach the wall beside it.
static bool LeavesNoRoom(const CActor& actor, CEntity& other, const QVec3& push, const QVec3& wish) {
	static constexpr f32 WIDTH = 400, AHEAD = 1200, NEXT_ONE = 850;             // WIDTH: half a body
	static constexpr BBox BODY = {{-WIDTH, 330, -WIDTH}, {WIDTH, 1000, WIDTH}}; // above steps
	static constexpr QVec3 LEDGE = {0, 400, 0};                                 // up which he couldn't step again
	const CMonster* person = other.m_dwType & (ET_ACTOR | ET_PLAYER) ? other.GetMonster() : nullptr;
	if (!person || (other.m_dwType == ET_PLAYER && IsEnemyParty(i32(person->m_nParty), i32(actor.m_nParty)))) {
		return false;
	}
	if (actor.m_bGoesThroughOthers) {
		return true;
	}
	const auto isWalled = [](const QVec3& from, const QVec3& to) {
		const TraceResult trace = NavTrace(from, to, BODY, GROUND_MASK);
		return trace.startSolid || trace.fraction < 1;
	};
	const bool makesWay = other.m_dwType != ET_PLAYER && person->m_pShadow && person->m_pShadow->m_nMoveMode != MSJM_EXACT;
	const f32 room = makesWay ? 500 : 860; // to the middle of who passes him. Players don't make way, nor who goes straight to a point
	const QVec3& here = other.origin;
	const QVec3 way = Normalized(Horizontal(wish)), aside = push - way * Dot(push, way);
	const QVec3 side = Normalized(Horizontal(aside)), beside = here + side * room, edge = beside + side * WIDTH;
	const bool isRow = other.m_dwType != ET_PLAYER && side != QVec3{} && actor.AIR_IsPlaceTaken(here + side * NEXT_ONE);
	return isRow || isWalled(here, beside) || (other.m_dwType == ET_PLAYER && isWalled(beside, beside + way * AHEAD)) ||
	       NavTrace(edge + KNEE, edge - LEDGE, {}, GROUND_MASK).fraction >= 1;
}

// Ground that he can walk up is none.
static bool IsObstacle(const TraceResult& hit, f32 walkableAngle) {
	return hit.startSolid || (hit.fraction < 1 && (hit.entity != NO_ENTITY || VectorPitch(hit.normal) < walkableAngle));
}

static bool KeepsSeat(CEntity& other) {
	const CMonster* person = other.GetMonster();
	return person && person->m_pShadow && person->m_pShadow->GetPassengerData();
}

static bool IsStandingActor(const CEntity& other) {
	static constexpr f32 STANDS = 500; // if he is slower
	return other.m_dwType == ET_ACTOR && VectorLength(other.m_vVelocity) < STANDS;
}

// Two actors who stand inside each other must separate. If both were pushed back, they would run in the same direction together.
static QVec3 GetWayApart(const CActor& actor, const CEntity& other, const QVec3& back) {
	const QVec3 apart = Horizontal(actor.origin - other.origin);
	return apart == QVec3{} ? back : Normalized(apart);
}

bool TObstacleSensor::Evaluate(CActor& actor, const QVec3& wish) {
	static constexpr f32 SEEN_FROM_BEHIND = 0.001f;
	QVec3 direction = wish, start, end;
	GetSegment(actor, direction, start, end);
	m_dwFlags &= ~OSF_HIT;
	m_fHitDistance = 0;
	m_vForce = {};
	const f32 length = Distance(start, end);
	if (length <= 0) {
		return false;
	}
	const TraceResult hit = FindWay(actor, start, end);
	CEntity* met = g_pEM->GetEntityAt(hit.entity);
	QVec3 back = (start - end) / length;
	if (!IsObstacle(hit, m_fWalkableAngle) || (met && LeavesNoRoom(actor, *met, back, wish))) {
		return false;
	}
	bool staysInside = false;
	if (hit.startSolid && met && (met->m_dwType & ET_MONSTER)) {
		if (KeepsSeat(*met)) {
			return false; // physics would throw the actor back again and again
		}
		const bool wouldPushHim = IsStandingActor(*met) && Dot(met->origin - actor.origin, wish) > 0; // ahead, for some metres
		staysInside = wouldPushHim || !actor.SeparateFrom(*met);
		back = GetWayApart(actor, *met, back);
	}
	m_fHitDistance = hit.fraction * length;
	const bool isSurface = !hit.startSolid && hit.entity == NO_ENTITY;
	const f32 slant = isSurface && !(m_dwFlags & OSF_IGNORENORMAL) ? Dot(hit.normal, back) : 1;
	if (slant < SEEN_FROM_BEHIND) {
		return false;
	}
	m_dwFlags |= OSF_HIT;
	const f32 urgency = 1 - hit.fraction;
	QVec3 push = back * (slant * ((m_dwFlags & OSF_SQUAREURGENCY ? urgency * urgency : urgency) * m_fForceWeight));
	if (staysInside || (met && (met->m_dwType == ET_DOOREX || IsStandingActor(*met)))) {
		// Neither such a leaf nor another soldier stops his body. So he goes round it if there is room, otherwise through it.
		const QVec3 way = Normalized(wish);
		push -= way * std::min(Dot(push, way), 0.0f);
	}
	const QVec3 ahead = Normalized(direction);
	const QVec3 along = ahead * Dot(push, ahead);
	m_vForce = along + (push - along) * (m_fOrthoWeight * ai_oa_orthofactor.Float());
	return true;
}

// Called by the actor's own Archive.
void TObstacleSensor::Archive(CMedia& media) {
	media.ArchiveSigned(m_dwFlags);
	for (f32* value :
	     {&m_fForceWeight, &m_fOrthoWeight, &m_fLengthFactor, &m_fYawOffset, &m_fPitchOffset, &m_fStartDistance, &m_fWalkableAngle}) {
		media.Archive(*value);
	}
	media.Archive(m_vMountOffset);
	media.Archive(m_Box);
	media.Archive(m_fHitDistance);
	media.Archive(m_vForce);
	media.Archive(m_nStepMode);
}

// --- All together

const QVec3& CActor::GetObstacleForce() {
	if (m_dwFrameCache & AFC_OBSTACLE_FORCE) {
		return m_vObstacleAvoid;
	}
	m_dwFrameCache |= AFC_OBSTACLE_FORCE;
	if (m_nObstacleSensorCur == 0 || !ai_oa_enabled) {
		m_vObstacleAvoid = {};
		return m_vObstacleAvoid;
	}
	if (g_fAITime <= m_fObstacleValue) {
		return m_vObstacleAvoid;
	}
	QVec3 force;
	for (i32 i = 0; i < m_nObstacleSensorCur; i++) {
		if (m_pObstacleSensors[i].Evaluate(*this, m_vObstaclePoint)) {
			force += m_pObstacleSensors[i].m_vForce;
		}
	}
	m_vObstacleAvoid = force * (m_ObstacleParameters[1] * ai_oa_obstacleforcefactor.Float());
	m_fObstacleValue = 0;
	return m_vObstacleAvoid;
}

void CActor::DrawObstacleSensors() {
	static constexpr u32 RED = 0xFFFF0000, WHITE = 0xFFFFFFFF, GREEN = 0xFF10FF10;
	static constexpr QVec3 RAISE = {0, 1500, 0}, THICKNESS = {3, 3, 3}, HIT_SIZE = {20, 20, 20};
	GetObstacleForce();
	if (m_nObstacleSensorCur == 0 || !gm->pRender) {
		return;
	}
	const auto line = [](const QVec3& from, const QVec3& to, u32 colour) { gm->pRender->DrawLine(&from, &to, colour); };
	line(origin + RAISE * 2, origin + m_vObstaclePoint + RAISE * 2, RED);
	for (i32 i = 0; i < m_nObstacleSensorCur; i++) {
		const TObstacleSensor& sensor = m_pObstacleSensors[i];
		QVec3 direction = m_vObstaclePoint, start, end;
		sensor.GetSegment(*this, direction, start, end);
		start += RAISE;
		end += RAISE;
		line(start, end, RED);
		line(start + THICKNESS, end + THICKNESS, RED);
		if (sensor.m_dwFlags & OSF_HIT) {
			const QVec3 hit = start + Normalized(end - start) * sensor.m_fHitDistance;
			const BBox mark = {hit - HIT_SIZE, hit + HIT_SIZE};
			gm->pRender->DrawBox(&mark, WHITE, nullptr, false);
			line(origin + RAISE, origin + sensor.m_vForce + RAISE, GREEN);
		}
	}
	line(origin + RAISE, origin + m_vObstacleAvoid + RAISE, WHITE);
}
