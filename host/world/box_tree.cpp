#include "host/world/box_tree.h"

#include <algorithm>
#include <numeric>

void BoxTree::Build(const std::vector<Bounds>& boxes) {
	nodes.clear();
	bounds = boxes;
	std::vector<i32> indices(boxes.size());
	std::iota(indices.begin(), indices.end(), 0);
	if (!boxes.empty()) {
		BuildNode(indices.data(), i32(boxes.size()));
	}
}

// Sorts along the axis on which the boxes lie farthest apart, equal places by number. Answers where the second half begins.
i32 BoxTree::SortAcross(i32* indices, i32 count) const {
	Bounds middles;
	for (i32 i = 0; i < count; i++) {
		const Bounds& box = bounds[size_t(indices[i])];
		middles.Add((box.min + box.max) * 0.5);
	}
	const Vec size = middles.max - middles.min;
	const i32 axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
	std::sort(indices, indices + count, [&](i32 a, i32 b) {
		const Bounds &first = bounds[size_t(a)], &second = bounds[size_t(b)];
		const f64 p = first.min[axis] + first.max[axis], q = second.min[axis] + second.max[axis];
		return p != q ? p < q : a < b;
	});
	return count / 2;
}

// Where a child without boxes lies: farther than anybody gets.
static const Bounds NOWHERE = {{1e30, 1e30, 1e30}, {1e30, 1e30, 1e30}};

// Four quarters of equal number.
i32 BoxTree::BuildNode(i32* indices, i32 count) {
	const i32 half = SortAcross(indices, count);
	const i32 ends[] = {0, SortAcross(indices, half), half, half + SortAcross(indices + half, count - half), count};
	const i32 number = i32(nodes.size());
	nodes.emplace_back();
	for (i32 child = 0; child < 4; child++) {
		i32* const first = indices + ends[child];
		const i32 size = ends[child + 1] - ends[child];
		Bounds all = size == 0 ? NOWHERE : Bounds{};
		for (i32 i = 0; i < size; i++) {
			all.Add(bounds[size_t(first[i])]);
		}
		for (i32 axis = 0; axis < 3; axis++) {
			nodes[size_t(number)].min[axis][child] = RoundDown(all.min[axis]);
			nodes[size_t(number)].max[axis][child] = RoundUp(all.max[axis]);
		}
		const i32 next = size == 0 ? NO_BOXES : size == 1 ? ~first[0] : BuildNode(first, size);
		nodes[size_t(number)].children[child] = next;
	}
	return number;
}
