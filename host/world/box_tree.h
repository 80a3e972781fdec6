// A tree that finds boxes by place. It is built once, and searched without allocation.
#pragma once

#include "engine/math/four_floats.h"
#include "host/world/vec.h"

#include <bit>
#include <vector>

struct Bounds {
	Vec min{1e30, 1e30, 1e30}, max{-1e30, -1e30, -1e30};

	void Add(const Vec& p) { min = Min(min, p), max = Max(max, p); }
	void Add(const Bounds& b) { min = Min(min, b.min), max = Max(max, b.max); }
	bool Contains(const Vec& p) const {
		return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y && p.z >= min.z && p.z <= max.z;
	}
	bool Meets(const Bounds& b) const {
		return min.x <= b.max.x && max.x >= b.min.x && min.y <= b.max.y && max.y >= b.min.y && min.z <= b.max.z && max.z >= b.min.z;
	}
	Bounds Grown(const Vec& by) const { return {min - by, max + by}; }
};

// Each node holds the boxes round its four children in single precision, so that all are tested at once. They are rounded
// outwards, and the boxes that pass are tested exactly.
class BoxTree {
public:
	void Build(const std::vector<Bounds>& boxes);
	bool IsEmpty() const { return nodes.empty(); }

	// Calls visit(index) for each box that overlaps the given one.
	template <class Visit>
	void Overlap(const Bounds& box, Visit visit) const {
		f32 low[3], high[3];
		for (i32 axis = 0; axis < 3; axis++) {
			low[axis] = RoundDown(box.min[axis]);
			high[axis] = RoundUp(box.max[axis]);
		}
		i32 stack[MAX_WAITING], top = IsEmpty() ? 0 : 1;
		stack[0] = 0;
		while (top > 0) {
			const i32 next = stack[--top];
			if (next < 0) {
				if (bounds[size_t(~next)].Meets(box)) {
					visit(~next);
				}
				continue;
			}
			const Node& node = nodes[size_t(next)];
			for (u32 met = GetBits((node.min[0] <= high[0]) & (node.max[0] >= low[0]) & (node.min[1] <= high[1]) & (node.max[1] >= low[1]) &
			                       (node.min[2] <= high[2]) & (node.max[2] >= low[2]));
			     met; met &= met - 1) {
				if (const i32 child = node.children[std::countr_zero(met)]; child != NO_BOXES) {
					stack[top++] = child;
				}
			}
		}
	}

	// Calls visit(index) for each box that a moving box with these half extents may touch. The call may shorten the way
	// through the limit.
	template <class Visit>
	void Along(const Vec& start, const Vec& way, const Vec& half, const f64& limit, Visit visit) const {
		const Vec inverse(1 / way.x, 1 / way.y, 1 / way.z);
		const Ray ray(start, way, half);
		struct Waiting {
			f32 enter;
			i32 next;
		} stack[MAX_WAITING];
		stack[0] = {0, 0};
		i32 top = IsEmpty() ? 0 : 1;
		while (top > 0) {
			// Read one by one, as they were written: the processor would have to wait for both together.
			const f32 entered = stack[--top].enter;
			const i32 next = stack[top].next;
			const f32 end = f32(limit) + 0x1p-20f;
			if (entered > end) {
				continue;
			}
			if (next < 0) {
				if (Crosses(bounds[size_t(~next)], start, way, inverse, half, limit)) {
					visit(~next);
				}
				continue;
			}
			const Node& node = nodes[size_t(next)];
			Float4 enter;
			const i32 others = top;
			for (u32 met = ray.Meet(node, end, enter); met; met &= met - 1) {
				// The nearest last, as it is taken first, so that the limit falls early.
				const i32 child = std::countr_zero(met);
				if (node.children[child] == NO_BOXES) {
					continue;
				}
				i32 place = top++;
				for (; place > others && stack[place - 1].enter < enter[child]; place--) {
					stack[place] = stack[place - 1];
				}
				stack[place] = {enter[child], node.children[child]};
			}
		}
	}

private:
	static constexpr i32 MAX_WAITING = 64; // three for each level of the tree, which has at most 16
	// Marks a child without boxes; the first node is nobody's child. A way without end also meets what lies nowhere.
	static constexpr i32 NO_BOXES = 0;
	struct Node {
		Float4 min[3], max[3];
		i32 children[4]; // a node, or ~ the index of a box
	};

	// The way in single precision, and wide enough for what that loses.
	struct Ray {
		Float4 low[3], high[3]; // how far the least and the greatest side of a box may lie beyond the start, repeated four times
		Float4 inverse[3];

		Ray(const Vec& start, const Vec& way, const Vec& half) {
			static constexpr f64 SHORTEST = 1e-25;
			const f64 slack = (MaxAbs(start) + MaxAbs(way) + MaxAbs(half)) * 0x1p-21;
			for (i32 axis = 0; axis < 3; axis++) {
				low[axis] = Float4{} + f32(start[axis] + half[axis] + slack);
				high[axis] = Float4{} + f32(start[axis] - half[axis] - slack);
				inverse[axis] = Float4{} + (std::fabs(way[axis]) < SHORTEST ? f32(1 / SHORTEST) : f32(1 / way[axis]));
			}
		}

		// A bit for each child that the way meets before the end, and where it enters them.
		u32 Meet(const Node& node, f32 end, Float4& enter) const {
			enter = Float4{};
			Float4 leave = {end, end, end, end};
			for (i32 axis = 0; axis < 3; axis++) {
				const Float4 a = (node.min[axis] - low[axis]) * inverse[axis], b = (node.max[axis] - high[axis]) * inverse[axis];
				enter = Greater(enter, Lesser(a, b));
				leave = Lesser(leave, Greater(a, b));
			}
			return GetBits(enter <= leave);
		}
	};

	static f32 RoundDown(f64 value) { return f32(value) - std::fabs(f32(value)) * 0x1p-23f; }
	static f32 RoundUp(f64 value) { return -RoundDown(-value); }

	static bool Crosses(const Bounds& box, const Vec& start, const Vec& way, const Vec& inverse, const Vec& half, f64 limit) {
		f64 enter = 0, leave = limit;
		for (i32 axis = 0; axis < 3; axis++) {
			f64 low = box.min[axis] - half[axis] - start[axis], high = box.max[axis] + half[axis] - start[axis];
			if (way[axis] == 0) {
				if (low > 0 || high < 0) {
					return false;
				}
				continue;
			}
			low *= inverse[axis];
			high *= inverse[axis];
			enter = std::max(enter, std::min(low, high));
			leave = std::min(leave, std::max(low, high));
		}
		return enter <= leave;
	}
	i32 BuildNode(i32* indices, i32 count);
	i32 SortAcross(i32* indices, i32 count) const;

	std::vector<Node> nodes;
	std::vector<Bounds> bounds; // of the boxes
};
