// The small records that an actor keeps of its enemy, of dangers and of its surroundings.
#pragma once

#include "game/ai/actor/actor_flags.h"
#include "game/core/moment.h"
#include "game/entities/entity_ref.h"

class CActor;
class CEntity;
class CMedia;
struct CVarsContainer;
struct TNavNode;
struct TraceResult;

// Bits of TEnemyMemory::wFlags.
enum EnemyMemoryFlags : u16 {
	EMF_ON_GROUND = 0x1,  // he stood on the ground
	EMF_FROM_SQUAD = 0x2, // the squad told the actor, who hasn't seen him himself
	EMF_REACTING = 0x4,   // a reaction waits
	EMF_FROM_NOBODY = 0x8 // the squad's record doesn't say who has seen him
};

// Where the enemy was when the actor last knew, and the actor's own place then. Times are AI seconds.
struct TEnemyMemory {
	QVec3 vPosition;
	QEuler vFacing;
	f32 fTimeSeen = 0;
	f32 fReactionTime = 0;     // before it the actor doesn't react
	TMoment m_nEnemyStateTime; // since when he is certain; NEVER when he isn't
	i32 m_nEnemyMemoryState = EMS_NONE;
	TNavNode* pNode = nullptr;
	QVec3 vVelocity;
	QVec3 vOwnVelocity;
	QVec3 vOwnPosition;
	f32 fSpeed = 0;
	u16 wFlags = 0; // EnemyMemoryFlags
	i32 nRoom = 0;
	u16 wHint = 0;

	bool IsFromSquad() const { return wFlags & EMF_FROM_SQUAD; }
};

// An entity that the actor sees in this frame. The first record belongs to the enemy.
struct TSeenEntity {
	CEntity* pEntity = nullptr;
	i32 nVisibility = 0; // per cent
	i32 nVisible = 0;    // masks of the visible body points
	i32 nFlags = 0;
	QVec3 vTarget;
};

// A thing in flight that may hurt the actor.
struct TDangerRecord {
	i32 nEntity = NO_ENTITY;
	EntityUid nUid = EntityUid::None;
	f32 fExpiryTime = 0;
	f32 fIgnoreUntil = 0;
	QVec3 vPosition;
	QVec3 vVelocity;
	i32 nKind = 0;
	const char* pszTest = nullptr; // the case by which it was judged last
	i32 nFreeLink = -1;            // -1 while in use
	i32 nNext = -1;
	i32 nPrevious = -1;
};

inline constexpr i32 DANGER_RECORD_COUNT = 4;

// A record that is taken again returns to its old place, so that the list is always in ascending order.
struct TDangerPool {
	TDangerPool();
	i32 Alloc(); // -1 when all are in use
	void Free(i32 index);
	void SortFree(); // from now on the first free record is taken first

	i32 nHead = -1;
	i32 nTail = -1;
	i32 nFreeHead = 0;
	i32 nCount = 0;
	TDangerRecord records[DANGER_RECORD_COUNT];
};

// An entity that the enemy detector has noticed.
struct TDetectedEnemy {
	f32 fTime = 0;
	i32 nEntity = NO_ENTITY; // NO_ENTITY for a free record
};

// How far the head turns after something.
struct TLookLimits {
	TEntityRef Target;
	f32 fSmoothing = 0.1f;
	f32 fYawMin = -80; // degrees
	f32 fYawMax = 80;
	f32 fPitchMin = -80;
	f32 fPitchMax = 80;

	// The speed, then the limits of yaw and pitch. Words that aren't there change nothing.
	void Read(const CVarsContainer& words, i32 first);
};

// A value that level scripts give the actor for its brain file.
struct TActorVariable {
	f32 fValue = 0;
	TActorVariable* pNext = nullptr;
	char* pszName = nullptr;
};

enum ObstacleSensorFlags : u32 {
	OSF_HIT = 0x1,          // the last look found an obstacle
	OSF_SELFBBOX = 0x2,     // sweeps a column of the actor's own height
	OSF_IGNORENORMAL = 0x4, // hits of the level count fully, however they stand
	OSF_SQUAREURGENCY = 0x8
};

enum ObstacleStepMode : u32 { OSM_AUTO_UP_STEP, OSM_NO_UP_STEP, OSM_ONLY_UP_STEP };

// A feeler with which an actor detects obstacles.
struct TObstacleSensor {
	// The ends of the feeler for a movement in that direction, which is adjusted to the slope.
	void GetSegment(const CActor& actor, QVec3& direction, QVec3& start, QVec3& end) const;
	// Sweeps; true when it pushes, with m_vForce.
	bool Evaluate(CActor& actor, const QVec3& wish);
	TraceResult FindWay(CActor& actor, const QVec3& start, const QVec3& end) const;
	void Archive(CMedia& media);

	u32 m_dwFlags = 0;
	f32 m_fForceWeight = 1;
	f32 m_fOrthoWeight = 1;
	f32 m_fLengthFactor = 1;
	f32 m_fYawOffset = 0; // degrees
	f32 m_fPitchOffset = 0;
	f32 m_fStartDistance = 0;
	f32 m_fWalkableAngle = 60; // degrees
	QVec3 m_vMountOffset;
	BBox m_Box; // a zero box makes it a line
	f32 m_fHitDistance = 0;
	QVec3 m_vForce;
	u32 m_nStepMode = OSM_AUTO_UP_STEP;
};

// Whether the enemy's place can be reached; -1 in numbers and lengths without a way.
struct TEnemyReachment {
	i16 m_shBreak = -1; // the node where the way ends for this actor
	i16 m_shBoundBreak = -1;
	i16 m_shCount = -1; // links from the enemy back to it
	i16 m_shBoundCount = -1;
	i16 m_shFullCount = -1;
	u16 wFlags = 0; // 0x1 the enemy stands at its node, 0x2 the way ends at the actor's own
	f32 m_flLength = -1;
	f32 m_flBoundLength = -1;
	f32 m_flFullLength = -1;
	f32 m_flPercent = 0;
	f32 m_flBoundPercent = 0;
};
