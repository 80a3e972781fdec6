// The room between two nodes, and the ground there.
#pragma once

#include "engine/trace_records.h"
#include "game/core/tagged_array.h"

struct TEditNode;

// The least sizes of a link, and the boxes that look for them. Read once for a pass, from the console variables.
struct TLinkSizes {
	TLinkSizes();

	f32 width;
	f32 height;
	BBox path;  // as narrow and low as a link may be
	BBox probe; // flat, for the ground
};

// A box of that size round a point on its lower side.
BBox PassageBox(f32 width, f32 height);
// Whether the box gets through the level from one place to the other.
bool IsWayFree(const QVec3& from, const QVec3& to, const BBox& box);

// --- How large a box gets from one node to the other ---

// With boxes swept along the straight line or, if it walks, with a walker. The sizes are told even when they don't reach
// the normal ones, which is the answer.
bool EmulateLink(const TEditNode& from, const TEditNode& to, f32& height, f32& width, bool walks);
// Both ways one after the other, if need be. Answers whether the sizes are enough for a link.
bool MeasureLinkWithEmulate(const TEditNode& from, const TEditNode& to, f32& height, f32& width);
// Lets a box walk there. Answers how far it left the straight line, or -1 when it didn't arrive.
f32 EmulateMoveTest(QVec3 start, QVec3 end, const BBox& box);

// --- Ground ---

enum GroundProfile : i32 {
	GP_REJECTED, // a gap, or too high a step
	GP_UNEVEN,
	GP_SMOOTH
};

// Feels for the ground below a line.
GroundProfile LinkDifferenceTest(const QVec3& from, const QVec3& to, const BBox& probe);
// Where the node would stand above the ground; its own place when that lies in something.
QVec3 NodeGroundPoint(const TEditNode& node, const BBox& probe);

// Finds each node's ground point once for a pass, not once for each pair of nodes. Nodes must not move meanwhile.
class CGroundPoints {
public:
	CGroundPoints();
	QVec3 Find(const TEditNode& node);

	const TLinkSizes sizes;

private:
	struct Point {
		QVec3 place;
		bool isKnown = false;
	};
	TTaggedArray<Point> m_Points; // by the nodes' ids; none without memory
};
