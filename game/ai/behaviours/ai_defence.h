// Groups of places that squads hold or attack from, as level scripts describe them.
#pragma once

#include <vector>

#include "engine/types.h"

class CMedia;

// The common part of both kinds of places.
struct TAIPlace {
	TShortString m_szBehavior; // the line to be started on arrival
	QEuler m_vAngles;
	TShortString m_szName; // that of its marker
	QVec3 m_vOrigin;
	bool m_bOccupied = false;
	i32 m_nOccupant = NO_ENTITY;

	bool IsFreeFor(i32 entity) const { return !m_bOccupied || m_nOccupant == entity; }
};

// A place that protects against enemies in front of it.
struct TAIDefencePoint : TAIPlace {
	i32 m_iAngle = 45; // degrees to both sides
	i32 m_iMinDistance = 2000;
	i32 m_iMaxDistance = 500000;
	f32 m_fTime = 30; // seconds, for which a defender stays while there is a threat
	i32 m_nNode = -1;

	// Whether the place covers a threat there, and the entity can come to it without passing the threat.
	bool AcceptsThreat(i32 entity, const QVec3& threat) const;
};

struct TAIOffencePoint : TAIPlace {
	bool m_bAuxiliary = false; // for when all others are taken
	f32 m_fDelay = 0;          // unused, but saved
};

template <class Point, i32 MOST>
struct TAIPlaces {
	static constexpr i32 MAX_POINTS = MOST;

	TShortString m_szName;
	i32 m_iDistance = 7000; // length of the last part of the way to a place, for "attacktoposition"
	std::vector<Point> m_Points;

	Point* GetPoint(i32 index) { return index >= 0 && index < i32(m_Points.size()) ? &m_Points[size_t(index)] : nullptr; }
	i32 FindPointByName(const char* name) const; // ignores case
	void OccupyPoint(i32 entity, i32 index);
	void ReleasePoint(i32 entity, i32 index); // works for the occupant only
};

// Points are named by their number; -1 is none.
struct CAIDefence : TAIPlaces<TAIDefencePoint, 24> {
	i32 FindNearestFreePoint(i32 entity, const QVec3& position) const;
	i32 FindFreePoint(i32 entity, const QVec3& threat) const;

	bool m_bThreat = false; // a defender sees an enemy in this frame
	QVec3 m_vThreat;
};

struct CAIOffence : TAIPlaces<TAIOffencePoint, 12> {
	// A place that is taken is free for nobody, not even for its occupant.
	i32 FindNearestFreePoint(const QVec3& position) const;
	i32 FindFreePoint() const;
};

// The lists live as long as the AI of a level.
void MakeAIDefences();
void DeleteAIDefences();
// Reads the global script table with that name, which is also the name of the group.
void RegisterAIDefence(const char* name);
void RegisterAIOffence(const char* name);
i32 FindAIDefence(const char* name);
i32 FindAIOffence(const char* name);
// Null for a number that is none. Don't keep the result.
CAIDefence* GetAIDefence(i32 index);
CAIOffence* GetAIOffence(i32 index);
// Called in each AI frame.
void BeginAIDefenceFrame();
void DrawAIDefences();
void ArchiveAIDefences(CMedia& media);
void ArchiveAIOffences(CMedia& media);
