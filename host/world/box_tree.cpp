#include "host/world/box_tree.h"

#include <algorithm>
#include <numeric>

void BoxTree::Build(const std::vector<Bounds>& boxes) {
	nodes.clear();
	bounds.clear();
	order.resize(boxes.size());
	std::iota(order.begin(), order.end(), 0);
	if (!boxes.empty()) {
		BuildNode(boxes, 0, i32(boxes.size()));
	}
	for (i32 index : order) {
		bounds.push_back(boxes[index]);
	}
}

i32 BoxTree::BuildNode(const std::vector<Bounds>& boxes, i32 first, i32 count) {
	i32 node = i32(nodes.size());
	nodes.push_back({{}, first, count, 0});
	Bounds all, middles;
	for (i32 i = first; i < first + count; i++) {
		const Bounds& box = boxes[order[i]];
		all.Add(box);
		middles.Add((box.min + box.max) * 0.5);
	}
	nodes[node].bounds = all;
	if (count <= 2) {
		return node;
	}
	// Halves of equal number along the axis on which the boxes lie farthest apart; equal places by number.
	Vec size = middles.max - middles.min;
	i32 axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
	i32 half = count / 2;
	std::sort(order.begin() + first, order.begin() + first + count, [&](i32 a, i32 b) {
		f64 p = boxes[a].min[axis] + boxes[a].max[axis], q = boxes[b].min[axis] + boxes[b].max[axis];
		return p != q ? p < q : a < b;
	});
	BuildNode(boxes, first, half);
	i32 second = BuildNode(boxes, first + half, count - half);
	nodes[node].first = second;
	nodes[node].count = 0;
	nodes[node].axis = axis;
	return node;
}
