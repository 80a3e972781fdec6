#include "game/editors/navigation/links/passage.h"

#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/number_text.h"
#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/creatures/actor_move.h"
#include "game/editors/navigation/node_editor.h"

static constexpr f32 DIAGONAL = 1.4142135f;
static constexpr f32 MIN_WIDTH = 636.3961f; // side of the square inside a circle with the smallest radius of a node, 450
static constexpr f32 MIN_HEIGHT = 450;
static constexpr f32 PERSON = 830; // people need a passage that is a little wider

// --- Sizes

BBox PassageBox(f32 width, f32 height) {
	return {{-width / 2, 0, -width / 2}, {width / 2, height, width / 2}};
}

TLinkSizes::TLinkSizes()
	: width(std::max(nd_linkwidthmin.Float(), MIN_WIDTH)), height(std::max(nd_pathheightmin.Float(), MIN_HEIGHT)),
	  path(PassageBox(width, height)) {
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f);
	probe = {{-side, 0, -side}, {side, 1, side}};
}

bool IsWayFree(const QVec3& from, const QVec3& to, const BBox& box) {
	const TraceResult trace = NavTrace(from, to, box, GROUND_MASK);
	return !trace.startSolid && trace.fraction == 1;
}

// --- The largest box that gets through

namespace {

struct CPassageTest {
	const TEditNode& from;
	const TEditNode& to;
	const bool walks;

	bool Fits(f32 width, f32 height) const {
		static constexpr f32 MOST_DEVIATION = 500;
		const BBox box = PassageBox(width, height);
		if (!walks) {
			return IsWayFree(from.pos, to.pos, box);
		}
		const auto isNearby = [&box](const TEditNode& start, const TEditNode& end) {
			const f32 deviation = EmulateMoveTest(start.pos, end.pos, box);
			return deviation >= 0 && deviation < MOST_DEVIATION;
		};
		// Down stairs he leaves each step late, and so strays further from the line. But whoever gets up there also gets down.
		return isNearby(from, to) || (to.pos.y < from.pos.y && isNearby(to, from));
	}
};

} // namespace

// Increases a size as long as the box fits. The last step may exceed the limit. 0 when even the first box doesn't fit.
template <class Fits>
static f32 GrowSize(f32 start, f32 limit, f32 step, Fits fits) {
	f32 size = std::min(start, limit);
	if (!fits(size)) {
		return 0;
	}
	while (size <= limit && fits(size + step)) {
		size += step;
	}
	return size;
}

// Reduces one size step by step until the other one reaches its goal. False, with both sizes unchanged, when the first one
// would fall to its normal value.
template <class Fits>
static bool TradeSizes(f32& grown, f32 goal, f32 growStep, f32& given, f32 normal, f32 giveStep, Fits fits) {
	for (f32 less = given - giveStep; less > normal; less -= giveStep) {
		for (f32 more = grown + growStep; fits(more, less); more += growStep) {
			if (more >= goal) {
				grown = more;
				given = less;
				return true;
			}
		}
	}
	return false;
}

static f32 HeightStep() {
	return std::max(nd_pathheightstep.Float(), 1.0f);
}
static f32 WidthStep() {
	return std::max(nd_pathwidthstep.Float(), 1.0f);
}

static f32 MeasureLinkHeight(const CPassageTest& test, f32 start, f32 width) {
	const f32 limit = std::max(f32(std::min(test.from.height, test.to.height)), 1.0f);
	return GrowSize(start, limit, HeightStep(), [&](f32 height) { return test.Fits(width, height); });
}

static f32 MeasureLinkWidth(const CPassageTest& test, f32 height, f32 start) {
	const f32 limit = f32(std::min(test.from.radius, test.to.radius)) * DIAGONAL;
	return GrowSize(start, limit, WidthStep(), [&](f32 width) { return test.Fits(width, height); });
}

static bool MeasurePassage(const CPassageTest& test, f32& height, f32& width) {
	const TLinkSizes least;
	width = least.width + 2;
	height = least.height + 2;
	height = MeasureLinkHeight(test, height, width);
	if (!(height > 0)) {
		return false;
	}
	width = MeasureLinkWidth(test, height, width);
	if (!(width > 0)) {
		return false;
	}
	CNodeEditor::Log("  link prepared, width %.0f, height %.0f", width, height);
	const f32 normalWidth = std::max(nd_pathwidthnormal.Float(), least.width);
	const f32 normalHeight = std::max(nd_pathheightnormal.Float(), least.height);
	if (width <= normalWidth && height <= normalHeight) {
		return false;
	}
	// The nodes themselves may have less room than normal.
	const f32 wantedWidth = std::min(normalWidth, f32(std::min(test.from.radius, test.to.radius)) * DIAGONAL);
	const f32 wantedHeight = std::min(normalHeight, f32(std::min(test.from.height, test.to.height)));
	if (height < wantedHeight) {
		CNodeEditor::Log("  start link height normalize...");
		TradeSizes(height, wantedHeight, HeightStep(), width, normalWidth, WidthStep(),
		           [&](f32 more, f32 less) { return test.Fits(less, more); });
	} else if (width < wantedWidth) {
		CNodeEditor::Log("  start link width normalize...");
		TradeSizes(width, wantedWidth, WidthStep(), height, normalHeight, HeightStep(),
		           [&](f32 more, f32 less) { return test.Fits(more, less); });
	}
	return width >= wantedWidth && height >= wantedHeight;
}

bool EmulateLink(const TEditNode& from, const TEditNode& to, f32& height, f32& width, bool walks) {
	const bool isNormal = MeasurePassage({from, to, walks}, height, width);
	CNodeEditor::Log("  link has width %.0f, height %.0f;  result: %s", width, height, isNormal ? "BOUND COMPLETE" : "NEED REBOUND");
	return isNormal;
}

// Two walls, or two trees, can leave room for the box with which links are tested, and yet stop a person: his body is round, as wide
// as the box's diagonal.
static bool IsTooNarrow(const TEditNode& from, const TEditNode& to) {
	static constexpr f32 STEP = 50, HALF = STEP / 2;
	static constexpr i32 REACH = i32(PERSON / STEP);                    // steps
	static const BBox SLICE = {{-HALF, 300, -HALF}, {HALF, 600, HALF}}; // from knee to hip, if the node is just above the ground
	const QVec3 way = to.pos - from.pos, along = Normalized(way), aside = Normalized({-way.z, 0, way.x}) * PERSON;
	TWorkArray<f32> left, right; // free room at each step
	for (f32 walked = 0; walked <= VectorLength(way); walked += STEP) {
		const QVec3 here = from.pos + along * walked;
		const auto findRoom = [&here](const QVec3& side) {
			const TraceResult trace = NavTrace(here, here + side, SLICE, GROUND_MASK);
			return trace.startSolid ? PERSON : trace.fraction * PERSON + HALF;
		};
		left.push_back(findRoom(aside));
		right.push_back(findRoom(-aside));
	}
	const i32 count = i32(left.size());
	for (i32 i = 0; i < count; i++) {
		for (i32 j = std::max(i - REACH, 0); j < std::min(i + REACH, count); j++) {
			if (std::hypot(left[size_t(i)] + right[size_t(j)], STEP * f32(i - j)) < PERSON) {
				return true;
			}
		}
	}
	return false;
}

// The straight line up a staircase passes through its last steps, unless the upper node is at their very edge.
static bool LeadsOverSteps(const TEditNode& from, const TEditNode& to, const TLinkSizes& sizes) {
	static constexpr f32 RISE = 350, HEAD = 200; // what rises less is no staircase
	BBox head = sizes.path;
	head.min.y = head.max.y - HEAD;
	return std::abs(to.pos.y - from.pos.y) > RISE && IsWayFree(from.pos, to.pos, head) &&
	       CPassageTest{from, to, true}.Fits(sizes.width, sizes.height);
}

bool IsWayOpen(const TEditNode& from, const TEditNode& to, const TLinkSizes& sizes) {
	return IsWayFree(from.pos, to.pos, sizes.path) || LeadsOverSteps(from, to, sizes);
}

// Before and behind stairs the straight line runs high above the ground. Below a lintel there it leaves less room than people have, and they
// would duck all along the link.
static f32 MeasureHeadroom(const TEditNode& from, const TEditNode& to) {
	static constexpr f32 STEP = 100;
	const QVec3 way = to.pos - from.pos, up = {0, f32(std::min(from.height, to.height)), 0};
	const f32 length = VectorLength(way), raise = std::max(nd_nodeupperdist.Float(), 1.0f);
	const BBox head = PassageBox(TLinkSizes().width, 1);
	f32 least = up.y;
	for (f32 at = 0; at < length; at += STEP) {
		const QVec3 here = from.pos + way * (at / length);
		const f32 ceiling = here.y + up.y * NavTrace(here, here + up, head, GROUND_MASK).fraction;
		least = std::min(least, ceiling - TraceGround(here, {}).end.y - raise);
	}
	return least;
}

bool MeasureLinkWithEmulate(const TEditNode& from, const TEditNode& to, f32& height, f32& width) {
	if (!EmulateLink(from, to, height, width, false)) {
		if (height > 0 && width > 0) {
			height = std::max(height, MeasureHeadroom(from, to));
		}
		CNodeEditor::Log("Emulate test");
		f32 walkHeight, walkWidth;
		EmulateLink(from, to, walkHeight, walkWidth, true);
		height = std::max(height, walkHeight);
		width = std::max(width, walkWidth);
	}
	const TLinkSizes least;
	return width >= least.width && height >= least.height && (width >= PERSON || !IsTooNarrow(from, to));
}

// --- A walk on trial

static void DropToGround(QVec3& point, const BBox& box) {
	const TraceResult ground = TraceGround(point, box);
	if (!ground.startSolid) {
		point = ground.end;
	}
}

f32 EmulateMoveTest(QVec3 start, QVec3 end, const BBox& box) {
	// A walking pace, whatever the game's speed. A faster walker would take off at the end of stairs and slopes.
	static constexpr f32 STEPS_PER_SECOND = 10;
	DropToGround(end, box);
	DropToGround(start, box);
	const f32 step = std::max(nd_emulatemovestep.Float(), 1.0f);
	const f32 longest = Distance(start, end) * nd_emulatemovefactor.Float();
	const QVec3 direction = Normalized(end - start);

	// Entities don't stop the walker, because doors open and others move on.
	TActorMoveState state;
	state.m_vOrigin = start;
	state.m_vVelocity = direction * (STEPS_PER_SECOND * step);
	state.m_wFlags = AMF_ON_GROUND;
	TActorMoveCmd command;
	command.m_pState = &state;
	command.m_fYaw = VectorYaw(direction);
	command.m_fFrameTime = 1 / STEPS_PER_SECOND;
	command.m_StandBox = command.m_DuckBox = box;
	f32 travelled = 0, deviation = 0;
	for (i32 left = FloatToInt(longest / step + 1); left > 0; left--) {
		const QVec3 before = state.m_vOrigin;
		command.m_fForwardMove = STEPS_PER_SECOND * step;
		g_pActorMove->Move(&command);
		travelled += Distance(before, state.m_vOrigin);
		if (travelled > longest) {
			return -1;
		}
		if (travelled > 0.0001f) {
			deviation = std::max(deviation, PointSegmentDistance(state.m_vOrigin, start, end));
		}
		const QVec3 rest = end - state.m_vOrigin;
		if (VectorLengthSquared(rest) < step * step && Dot(direction, rest) < 0) {
			return deviation;
		}
		command.m_fYaw = VectorYaw(rest);
	}
	return -1;
}

// --- Ground

namespace {

// A pit on one side of the way, for example beside the end of a bridge. Who cuts its corner falls, though the middle of the way only crosses
// a crack: that has ground on its other side, too, and is no longer beside the way.
struct PitBeside {
	f32 length = 0;
	bool isEntered = false;

	void Follow(bool isDeep, bool isInCorner, f32 step) {
		length = isDeep ? length + step : 0;
		isEntered = isDeep && (isEntered || isInCorner);
	}
	bool IsCut(f32 longestCrack) const { return isEntered && length > longestCrack; }
};

} // namespace

// The probe also stands on an edge beside the way, where nobody walks. So the middle of the way needs even ground, too, but for
// cracks that the probe spans, and no high step beside it. Such a crack can also be the lower side of a ledge, which nobody gets up.
static GroundProfile TestMiddle(const QVec3& from, const QVec3& direction, f32 length, f32 halfWidth, f32 highestStep) {
	static constexpr f32 STEP = 100, DEPTH = 10000, DEEP = 900; // people step down less
	const auto findGround = [](const QVec3& point) {
		const TraceResult trace = NavTrace(point, point - QVec3{0, DEPTH, 0}, {}, GROUND_MASK);
		return trace.startSolid ? point.y : point.y - trace.fraction * DEPTH;
	};
	const QVec3 raise = {0, highestStep, 0}; // a bench on stairs may reach higher than the way from node to node
	const QVec3 aside = Normalized({-direction.z, 0, direction.x}) * halfWidth;
	GroundProfile result = GP_SMOOTH;
	f32 ground = findGround(from), crack = 0;
	PitBeside onLeft, onRight;
	for (f32 way = 0; way <= length; way += STEP) {
		const QVec3 point = from + direction * way;
		const f32 height = findGround(point + raise), left = findGround(point - aside), right = findGround(point + aside);
		if (std::abs(height - ground) <= highestStep) {
			ground = height;
			crack = 0;
		} else if (height > ground || (crack += STEP) > 2 * halfWidth) {
			return GP_REJECTED;
		} else {
			result = GP_UNEVEN;
		}
		const bool isLeftDeep = left < ground - DEEP, isRightDeep = right < ground - DEEP;
		onLeft.Follow(isLeftDeep, crack > 0 && !isRightDeep, STEP);
		onRight.Follow(isRightDeep, crack > 0 && !isLeftDeep, STEP);
		const bool cutsCorner = onLeft.IsCut(2 * halfWidth) || onRight.IsCut(2 * halfWidth);
		if (cutsCorner || std::max(left, right) > ground + highestStep) {
			return GP_REJECTED;
		}
	}
	return result;
}

GroundProfile LinkDifferenceTest(const QVec3& from, const QVec3& to, const BBox& probe) {
	const QVec3 direction = Normalized(to - from);
	const f32 length = Distance(from, to);
	const f32 depth = std::max(nd_linkgroundheight.Float(), 1.0f);
	const f32 most = std::max(nd_linkgrounddifference.Float(), 1.0f);
	const f32 step = std::max(nd_linkgroundstep.Float(), 1.0f);
	const f32 uneven = nd_linkgrounddifferenceflag.Float();
	GroundProfile result = GP_SMOOTH;
	f32 before = -1;
	for (i32 i = 0; f32(i) * step <= length; i++) {
		const QVec3 point = from + direction * (f32(i) * step);
		const TraceResult trace = NavTrace(point, point - QVec3{0, depth, 0}, probe, GROUND_MASK);
		if (trace.fraction == 1 && !trace.allSolid && !trace.startSolid) {
			CNodeEditor::Log("  Link on air - link rejected");
			return GP_REJECTED;
		}
		const f32 drop = trace.startSolid ? 0 : trace.fraction * depth;
		if (before >= 0) {
			const f32 change = std::abs(before - (drop + direction.y * step));
			if (change > most) {
				CNodeEditor::Log("  Link difference test fail - link rejected");
				return GP_REJECTED;
			}
			if (change > uneven) {
				result = GP_UNEVEN;
			}
		}
		before = drop;
	}
	const GroundProfile middle = TestMiddle(from, direction, length, probe.max.x, most);
	if (middle == GP_REJECTED) {
		CNodeEditor::Log("  Link difference test fail - link rejected");
	}
	return std::min(result, middle);
}

QVec3 NodeGroundPoint(const TEditNode& node, const BBox& probe) {
	const TraceResult ground = TraceGround(node.pos, probe);
	return ground.startSolid ? node.pos : ground.end + QVec3{0, std::max(nd_nodeupperdist.Float(), 1.0f), 0};
}

CGroundPoints::CGroundPoints() {
	m_Points.Allocate(CNodeEditor::MAX_EDIT_NODES, TAG_NAVIGATION_TEMP);
}

QVec3 CGroundPoints::Find(const TEditNode& node) {
	if (!m_Points.Has(node.id)) {
		return NodeGroundPoint(node, sizes.probe);
	}
	Point& point = m_Points[node.id];
	if (!point.isKnown) {
		point = {NodeGroundPoint(node, sizes.probe), true};
	}
	return point.place;
}
