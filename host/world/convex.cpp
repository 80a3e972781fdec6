#include "host/world/convex.h"

#include <algorithm>

static constexpr f64 SAME_DIRECTION = 1 - 1e-10;

bool Convex::Build(std::vector<Vec> corners) {
	if (corners.empty()) {
		return false;
	}
	min = max = corners[0];
	for (const Vec& p : corners) {
		min = Min(min, p);
		max = Max(max, p);
	}
	f64 tolerance = 1e-9 * std::max(1.0, std::max(MaxAbs(min), MaxAbs(max)));
	for (const Vec& p : corners) {
		bool known = std::any_of(points.begin(), points.end(), [&](const Vec& q) { return MaxAbs(p - q) <= tolerance; });
		if (!known) {
			points.push_back(p);
		}
	}
	if (!FindFaces(tolerance)) {
		return false;
	}
	FindSides();
	FindEdges();
	FindStops(tolerance * 10);
	return true;
}

// Every plane through three points that has no point in front of it contains a face.
bool Convex::FindFaces(f64 tolerance) {
	i32 count = i32(points.size());
	std::vector<i32> corners;
	for (i32 i = 0; i < count; i++) {
		for (i32 j = i + 1; j < count; j++) {
			for (i32 k = j + 1; k < count; k++) {
				Vec normal = Cross(points[j] - points[i], points[k] - points[i]);
				f64 length = Length(normal);
				f64 size = Length(points[j] - points[i]) * Length(points[k] - points[i]);
				if (length <= 1e-9 * size || length == 0) {
					continue;
				}
				normal = normal * (1 / length);
				bool before = false, behind = false;
				corners.clear();
				for (i32 p = 0; p < count; p++) {
					f64 height = Dot(normal, points[p] - points[i]);
					before |= height > tolerance;
					behind |= height < -tolerance;
					if (std::fabs(height) <= tolerance) {
						corners.push_back(p);
					}
				}
				if (before == behind) { // this plane cuts the body, or the body is flat
					continue;
				}
				if (before) {
					normal = -normal;
				}
				bool known = false;
				for (const Face& face : faces) {
					known |= Dot(face.normal, normal) > SAME_DIRECTION;
				}
				if (!known) {
					Face face;
					face.normal = normal;
					face.distance = -Dot(normal, points[i]);
					SortLoop(face, corners);
					faces.push_back(face);
				}
			}
		}
	}
	return faces.size() >= 4;
}

// Sorts the corners along the face's edge, and drops points on the edge or inside.
void Convex::SortLoop(Face& face, std::vector<i32>& corners) {
	face.firstCorner = i32(loops.size());
	i32 first = corners[0];
	auto less = [&](i32 a, i32 b) {
		const Vec &p = points[a], &q = points[b];
		return p.x != q.x ? p.x < q.x : p.y != q.y ? p.y < q.y : p.z < q.z;
	};
	for (i32 corner : corners) {
		if (less(corner, first)) {
			first = corner;
		}
	}
	i32 at = first;
	do {
		loops.push_back(at);
		// The next corner is the one with all others on the inner side. Of several on a line, the farthest counts.
		i32 next = -1;
		for (i32 corner : corners) {
			if (corner == at) {
				continue;
			}
			if (next < 0) {
				next = corner;
				continue;
			}
			Vec a = points[next] - points[at], b = points[corner] - points[at];
			f64 side = Dot(face.normal, Cross(a, b)), size = Length(a) * Length(b);
			if (side < -1e-9 * size || (side <= 1e-9 * size && Dot(b, b) > Dot(a, a))) {
				next = corner;
			}
		}
		at = next;
	} while (at != first && loops.size() - face.firstCorner < corners.size());
	face.corners = i32(loops.size()) - face.firstCorner;
}

void Convex::FindSides() {
	for (const Face& face : faces) {
		for (i32 i = 0; i < face.corners; i++) {
			const Vec& a = points[loops[face.firstCorner + i]];
			const Vec& b = points[loops[face.firstCorner + (i + 1) % face.corners]];
			Plane plane;
			plane.normal = Cross(b - a, face.normal);
			plane.normal = plane.normal * (1 / Length(plane.normal));
			plane.distance = -Dot(plane.normal, a);
			sides.push_back(plane);
		}
	}
}

void Convex::FindEdges() {
	const auto along = [this](const Edge& edge) {
		const Vec way = points[edge.b] - points[edge.a];
		return way * (1 / Length(way));
	};
	for (const Face& face : faces) {
		for (i32 i = 0; i < face.corners; i++) {
			i32 a = loops[face.firstCorner + i];
			i32 b = loops[face.firstCorner + (i + 1) % face.corners];
			// Every edge occurs twice, once in each direction.
			if (a < b) {
				Edge edge = {a, b};
				while (edge.sameWay < i32(edges.size()) && std::fabs(Dot(along(edges[edge.sameWay]), along(edge))) <= 1 - 1e-14) {
					edge.sameWay++;
				}
				edges.push_back(edge);
			}
		}
	}
}

// Together with the faces, the upright directions and those perpendicular to an edge and an upright axis, these planes
// enclose exactly the places where a box touches the body.
void Convex::FindStops(f64 tolerance) {
	for (i32 i = 0; i < i32(faces.size()); i++) {
		Stop stop;
		static_cast<Plane&>(stop) = faces[i];
		stop.face = i;
		stops.push_back(stop);
	}
	for (i32 axis = 0; axis < 3; axis++) {
		for (f64 sign : {1.0, -1.0}) {
			Vec direction;
			direction[axis] = sign;
			AddStop(direction, tolerance, nullptr);
		}
	}
	for (const Edge& edge : edges) {
		Vec along = points[edge.b] - points[edge.a];
		for (i32 axis = 0; axis < 3; axis++) {
			Vec upright;
			upright[axis] = 1;
			Vec direction = Cross(along, upright);
			f64 length = Length(direction);
			if (length > 1e-9 * Length(along)) {
				AddStop(direction * (1 / length), tolerance, &edge);
				AddStop(direction * (-1 / length), tolerance, &edge);
			}
		}
	}
}

void Convex::AddStop(const Vec& direction, f64 tolerance, const Edge* along) {
	for (const Stop& stop : stops) {
		if (Dot(stop.normal, direction) > SAME_DIRECTION) {
			return;
		}
	}
	f64 reach = Dot(points[0], direction);
	for (const Vec& p : points) {
		reach = std::max(reach, Dot(p, direction));
	}
	if (along && Dot(points[along->a], direction) < reach - tolerance) {
		return; // the box would touch another part first
	}
	Stop stop;
	stop.normal = direction;
	stop.distance = -reach;
	for (i32 i = 1; i < i32(faces.size()); i++) {
		if (Dot(faces[i].normal, direction) > Dot(faces[stop.face].normal, direction) + 1e-9) {
			stop.face = i;
		}
	}
	stops.push_back(stop);
}

bool Convex::Contains(const Vec& p, f64 tolerance) const {
	for (const Face& face : faces) {
		if (face.Height(p) > tolerance) {
			return false;
		}
	}
	return true;
}
