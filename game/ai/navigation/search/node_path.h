// Ways through the ground graph.
#pragma once

#include "engine/types.h"
#include "game/entities/entity_ref.h"

class CMedia;
class CTAIMaster;
struct TNavNode;

// A way that a search has found, with the place that an actor has reached on it. Paths come from a pool that
// lives as long as the AI of a level, and keep the room for their nodes. While a squad owns a path, each node from
// the one that the actor heads for on counts once among the squad's visits.
class CNodePath {
public:
	// Takes the way to the goal from the ground search that has just ended. ai_debugloadpath can put the path
	// of a file in its place.
	void Build(i32 goal, CTAIMaster* owner);
	// Reads the number of nodes and their ids from a text file. A list that breaks off early counts up to
	// there; false without a single node.
	bool LoadDebug(const char* fileName, CTAIMaster* owner);

	// The node to head for next; null behind the goal.
	TNavNode* Advance();
	// Measures how far the way ahead goes on without a sharp turn, for an actor at that position.
	void StraightAheadLength(const QVec3& position);
	// Subtracts the rest of the path from the owner's visits, and forgets the owner.
	void ReleaseVisits();

	// Draws the path while nd_drawpaths is set.
	void Print(u32 colour);
	// To load, take a path with AllocPath first.
	void Archive(CMedia& media);

	f32 m_fTravelled = 0;           // straight from node to node
	f32 m_fTotalLength = 0;         // along the links
	f32 m_fStraightLength = 0;      // on the level, without a sharp turn
	TNavNode** m_ppNodes = nullptr; // from the start to the goal
	i32 m_nCount = 0;
	i32 m_nCursor = 0; // index of the next node for Advance
	CTAIMaster* m_pOwner = nullptr;
	i32 m_nPoolIndex = -1;
	TEntityRef m_Door;      // the first one ahead
	i32 m_nStraightEnd = 0; // the last segment that m_fStraightLength counts
	i32 m_nNextFree = -1;   // -1 while the path is in use

private:
	// The node that the actor heads for, or the start.
	i32 GetHeading() const { return m_nCursor > 0 ? m_nCursor - 1 : 0; }
	// The path doesn't contain any nodes yet.
	void AllocateNodes(i32 count);
	void FindDoorAhead();
	void LoadNodes(CMedia& media, u32 count);
};

// The pool. It is made with the AI of a level, and no path outlives it.
void InitPathCache(i32 capacity);
void FreePathCache();
// Room for the nodes of one of its paths.
TNavNode** GetPathRoom(i32 path, i32 count);
// Null, with an error, when all paths are in use.
CNodePath* AllocPath();
// Gives a path back: with its visits, and without looking at them.
void ReleasePath(CNodePath* path);
void DestroyPath(CNodePath* path);

// For the console: searches keep no statistic.
void PrintFindStatistic();

// A path that is drawn while developers look for errors, or null.
extern CNodePath* g_pDebugPath;
void ReleaseDebugPath();
