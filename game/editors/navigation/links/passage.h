// Measures the room between two nodes, and the ground there.
#pragma once

#include "engine/trace_records.h"
#include "game/core/tagged_array.h"

struct TEditNode;

// The smallest sizes of a link, and the boxes for finding links. Read from the console variables once for each pass.
struct TLinkSizes {
	TLinkSizes();

	f32 width;
	f32 height;
	BBox path;  // the narrowest and lowest possible link
	BBox probe; // flat, to find the ground
};

// A box of that size around a point on its bottom.
BBox PassageBox(f32 width, f32 height);
// Whether the box can move through the level from one place to the other.
bool IsWayFree(const QVec3& from, const QVec3& to, const BBox& box);
// Whether the smallest link could lead straight from one node to the other, also over stairs.
bool IsWayOpen(const TEditNode& from, const TEditNode& to, const TLinkSizes& sizes);

// --- The largest box that gets from one node to the other ---

// Measures with boxes that are swept along the straight line, or with a walker. Returns whether the normal sizes are
// reached, and the sizes in either case.
bool EmulateLink(const TEditNode& from, const TEditNode& to, f32& height, f32& width, bool walks);
// Tries both methods if necessary. Returns whether the sizes are enough for a link.
bool MeasureLinkWithEmulate(const TEditNode& from, const TEditNode& to, f32& height, f32& width);
// Lets a box walk there. Returns how far it strayed from the straight line, or -1 when it didn't arrive.
f32 EmulateMoveTest(QVec3 start, QVec3 end, const BBox& box);

// --- Ground ---

enum GroundProfile : i32 {
	GP_REJECTED, // there is a gap, or a step that is too high
	GP_UNEVEN,
	GP_SMOOTH
};

// Checks the ground below a line.
GroundProfile LinkDifferenceTest(const QVec3& from, const QVec3& to, const BBox& probe);
// The place above the ground where the node would stand. Its own place when that is inside something.
QVec3 NodeGroundPoint(const TEditNode& node, const BBox& probe);

// Finds each node's ground point once for a pass, instead of once for each pair of nodes. The nodes must not move in the
// meantime.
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
