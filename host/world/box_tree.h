// Finds boxes by place: a tree of boxes, built once and walked without allocation.
#pragma once

#include "host/world/vec.h"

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

class BoxTree {
public:
	void Build(const std::vector<Bounds>& boxes);
	bool IsEmpty() const { return nodes.empty(); }

	// Calls visit(index) for each box that meets the given one.
	template <class Visit>
	void Overlap(const Bounds& box, Visit visit) const {
		i32 stack[MAX_DEPTH], top = 0;
		for (i32 node = nodes.empty() ? -1 : 0; node >= 0;) {
			const Node& n = nodes[node];
			if (n.bounds.Meets(box)) {
				if (n.count == 0) {
					stack[top++] = n.first;
					node++;
					continue;
				}
				for (i32 i = 0; i < n.count; i++) {
					if (bounds[n.first + i].Meets(box)) {
						visit(order[n.first + i]);
					}
				}
			}
			node = top ? stack[--top] : -1;
		}
	}

	// Calls visit(index) for each box that a box with these half extents may meet on its way, which visit
	// shortens through the limit.
	template <class Visit>
	void Along(const Vec& start, const Vec& way, const Vec& half, const f64& limit, Visit visit) const {
		Vec inverse(1 / way.x, 1 / way.y, 1 / way.z);
		i32 stack[MAX_DEPTH], top = 0;
		for (i32 node = nodes.empty() ? -1 : 0; node >= 0;) {
			const Node& n = nodes[node];
			if (Crosses(n.bounds, start, way, inverse, half, limit)) {
				if (n.count == 0) {
					// The nearer half first, so that the limit falls early.
					bool swap = way[n.axis] < 0;
					stack[top++] = swap ? node + 1 : n.first;
					node = swap ? n.first : node + 1;
					continue;
				}
				for (i32 i = 0; i < n.count; i++) {
					if (Crosses(bounds[n.first + i], start, way, inverse, half, limit)) {
						visit(order[n.first + i]);
					}
				}
			}
			node = top ? stack[--top] : -1;
		}
	}

private:
	static constexpr i32 MAX_DEPTH = 64;
	struct Node {
		Bounds bounds;
		i32 first; // of a leaf its first box; otherwise its second child, the first child follows the node
		i32 count; // 0 for a node with children
		i32 axis;
	};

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
	i32 BuildNode(const std::vector<Bounds>& boxes, i32 first, i32 count);

	std::vector<Node> nodes;
	std::vector<Bounds> bounds; // of the boxes, in the order of the leaves
	std::vector<i32> order;
};
