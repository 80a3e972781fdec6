#include "host/world/contacts.h"

#include "host/world/sweep.h"

#include <algorithm>

void Contacts::Begin(std::span<const Convex> allBodies, std::span<const i32> nearBodies, u32 skipMask) {
	bodies = allBodies;
	near = nearBodies;
	mask = skipMask & 0xFF;
	count = 0;
}

void Contacts::Add(const Vec& position, const Vec& normal, f64 depth, i32 body, i32 face, bool onFace) {
	depth = std::max(0.0, depth);
	for (i32 i = 0; i < count; i++) {
		// At a joint both neighbours have the same corners.
		Contact& known = found[i];
		if (Dot(known.normal, normal) > 0.9999 && MaxAbs(known.position - position) < 0.1) {
			known.depth = std::max(known.depth, depth);
			return;
		}
	}
	if (count < MAX_CONTACTS) {
		found[count++] = {position, normal, depth, body, face, onFace};
	}
}

bool Contacts::IsCovered(const Vec& surface, const Vec& normal, i32 body) const {
	Vec before = surface + normal * (0.05 + touch);
	for (i32 other : near) {
		if (other != body && !(bodies[other].skip & mask) && bodies[other].Contains(before, touch)) {
			return true;
		}
	}
	return false;
}

// Whether a neighbour continues the surface there, seen from the middle of the touching area.
bool Contacts::IsOnJoint(const Vec& corner, const Vec& middle, const Vec& normal, i32 body) const {
	Vec out = corner - middle;
	f64 length = Length(out);
	return length > 1 && IsCovered(corner + out * (1 / length) - normal * (0.1 + touch * 2), normal, body);
}

void Contacts::Clip(const Plane& plane) {
	clipped.count = 0;
	const auto keep = [this](const Vec& corner) {
		if (clipped.count < MAX_CORNERS) {
			clipped.corners[clipped.count++] = corner;
		}
	};
	for (i32 i = 0; i < polygon.count; i++) {
		const Vec &a = polygon.corners[i], &b = polygon.corners[(i + 1) % polygon.count];
		f64 heightA = plane.Height(a), heightB = plane.Height(b);
		if (heightA <= 0) {
			keep(a);
		}
		if ((heightA > 0) != (heightB > 0) && heightA != 0 && heightB != 0) {
			keep(a + (b - a) * (heightA / (heightA - heightB)));
		}
	}
	std::copy_n(clipped.corners, clipped.count, polygon.corners);
	polygon.count = clipped.count;
}

static const Plane& SidePlane(const Convex& body, const Face& face, i32 edge) {
	return body.sides[face.firstCorner + edge];
}

// --- boxes

void Contacts::Box(const Frame& at, const Vec& half) {
	touch = TouchDepth(at.position);
	for (i32 body : near) {
		if (!(bodies[body].skip & mask)) {
			BoxOnBody(at, half, body);
		}
	}
}

// How far the turned box reaches from its middle along the direction.
static f64 BoxReach(const Frame& at, const Vec& half, const Vec& n) {
	const Vec* axes = at.rotation.rows;
	return std::fabs(Dot(n, axes[0])) * half.x + std::fabs(Dot(n, axes[1])) * half.y + std::fabs(Dot(n, axes[2])) * half.z;
}

// All directions in which the box touches or enters the body. False when one of them separates the two.
bool Contacts::FindExits(const Frame& at, const Vec& half, const Convex& body) {
	exitCount = 0;
	const Vec* axes = at.rotation.rows;
	for (i32 i = 0; i < i32(body.faces.size()); i++) {
		const Face& face = body.faces[i];
		f64 centre = face.Height(at.position), depth = BoxReach(at, half, face.normal) - centre;
		if (depth < -touch) {
			return false;
		}
		exits[exitCount++] = {Exit::BodyFace, i, 0, face.normal, depth, centre > 0};
	}
	for (i32 axis = 0; axis < 3; axis++) {
		f64 low = 1e30, high = -1e30, centre = Dot(axes[axis], at.position);
		for (const Vec& p : body.points) {
			f64 place = Dot(axes[axis], p) - centre;
			low = std::min(low, place);
			high = std::max(high, place);
		}
		if (low > half[axis] + touch || high < -half[axis] - touch) {
			return false;
		}
		exits[exitCount++] = {Exit::BoxFace, axis, 0, -axes[axis], half[axis] - low, low > 0};
		exits[exitCount++] = {Exit::BoxFace, axis, 0, axes[axis], half[axis] + high, high < 0};
	}
	knownAxes.assign(body.edges.size(), 0);
	for (i32 i = 0; i < i32(body.edges.size()); i++) {
		Vec along = body.points[body.edges[i].b] - body.points[body.edges[i].a];
		// An edge that runs the same way gives the same directions.
		u8& knownOfWay = knownAxes[size_t(body.edges[i].sameWay)];
		for (i32 axis = 0; axis < 3; axis++) {
			if (knownOfWay >> axis & 1) {
				continue;
			}
			Vec normal = Cross(along, axes[axis]);
			f64 length = Length(normal);
			if (length < 1e-3 * Length(along)) {
				continue;
			}
			normal = normal * (1 / length);
			// Edges that are parallel to a known face add nothing.
			bool known = false;
			for (i32 other = 0; other < exitCount && !known; other++) {
				known = std::fabs(Dot(exits[other].normal, normal)) > 1 - 1e-8;
			}
			if (known) {
				knownOfWay |= u8(1 << axis);
				continue;
			}
			f64 low = 1e30, high = -1e30, centre = Dot(normal, at.position), size = BoxReach(at, half, normal);
			for (const Vec& p : body.points) {
				f64 place = Dot(normal, p) - centre;
				low = std::min(low, place);
				high = std::max(high, place);
			}
			if (low > size + touch || high < -size - touch) {
				return false;
			}
			// Only an outermost edge can touch.
			f64 place = Dot(normal, body.points[body.edges[i].a]) - centre;
			if (exitCount + 2 <= MAX_EXITS) {
				if (place <= low + touch) {
					exits[exitCount++] = {Exit::Edges, i, axis, -normal, size - low, low > 0};
				}
				if (place >= high - touch) {
					exits[exitCount++] = {Exit::Edges, i, axis, normal, size + high, high < 0};
				}
			}
		}
	}
	return true;
}

// The face that the box stands on, far from the face's edges; -1 without one. Every other way out of the body leads past an edge, and
// is longer.
i32 Contacts::FindGround(const Vec& middle, const Vec& half, const Convex& body) {
	// To tip a box by an angle a lifts it by no more than its radius times a. The way past the edge grows by the distance times the
	// sine of a, which is at least a / 1.42 for all that matters.
	const f64 far = Length(half) * 1.5;
	for (i32 i = 0; i < i32(body.faces.size()); i++) {
		const Face& face = body.faces[i];
		if (face.Height(middle) < 0) {
			continue;
		}
		const Plane* sides = &body.sides[size_t(face.firstCorner)];
		if (std::all_of(sides, sides + face.corners, [&](const Plane& side) { return side.Height(middle) <= -far; })) {
			return i;
		}
	}
	return -1;
}

void Contacts::BoxOnBody(const Frame& at, const Vec& half, i32 body) {
	if (const i32 ground = FindGround(at.position, half, bodies[body]); ground >= 0) {
		const Face& face = bodies[body].faces[ground];
		const f64 height = face.Height(at.position), depth = BoxReach(at, half, face.normal) - height;
		if (depth < -touch || TouchBox(at, half, body, {Exit::BodyFace, ground, 0, face.normal, depth, height > 0})) {
			return;
		}
	}
	if (!FindExits(at, half, bodies[body])) {
		return;
	}
	// The shortest way out counts. Faces go before edges that are hardly better.
	static constexpr f64 HANDICAP[3] = {0, 0.01, 0.02};
	auto cost = [&](const Exit& exit) { return exit.depth * (1 + HANDICAP[exit.kind]) + HANDICAP[exit.kind]; };
	for (bool first = true; exitCount > 0; first = false) {
		i32 best = 0;
		for (i32 i = 1; i < exitCount; i++) {
			if (cost(exits[i]) < cost(exits[best])) {
				best = i;
			}
		}
		// If a neighbour covers the shortest way, the next one counts whose side the box's centre is on.
		if ((first || exits[best].centreOut) && TouchBox(at, half, body, exits[best])) {
			return;
		}
		std::copy(exits + best + 1, exits + exitCount, exits + best);
		exitCount--;
	}
}

// The face of the body that looks most directly along the direction.
static i32 FindFacing(const Convex& solid, const Vec& direction) {
	i32 face = 0;
	for (i32 i = 1; i < i32(solid.faces.size()); i++) {
		if (Dot(solid.faces[i].normal, direction) > Dot(solid.faces[face].normal, direction) + 1e-9) {
			face = i;
		}
	}
	return face;
}

// Adds the point where an edge of the box is nearest to one of the body.
bool Contacts::TouchEdges(const Frame& at, const Vec& half, i32 body, const Exit& exit) {
	const Convex& solid = bodies[body];
	const Vec* axes = at.rotation.rows;
	Vec boxEdge = at.position;
	for (i32 i = 0; i < 3; i++) {
		if (i != exit.axis) {
			boxEdge += axes[i] * (Dot(axes[i], exit.normal) > 0 ? -half[i] : half[i]);
		}
	}
	const Vec& bodyEdge = solid.points[solid.edges[exit.index].a];
	Vec u = axes[exit.axis], v = solid.points[solid.edges[exit.index].b] - bodyEdge, w = boxEdge - bodyEdge;
	f64 uv = Dot(u, v), vv = Dot(v, v), square = vv - uv * uv;
	f64 along = square > 0 ? (uv * Dot(v, w) - vv * Dot(u, w)) / square : 0;
	Vec position = boxEdge + u * std::clamp(along, -half[exit.axis], half[exit.axis]);
	if (IsCovered(position + exit.normal * exit.depth, exit.normal, body)) {
		return false;
	}
	Add(position, exit.normal, exit.depth, body, FindFacing(solid, exit.normal), false);
	return true;
}

// The polygon becomes the part of the box's side that lies over the body's face. The corners are those of the whole side.
void Contacts::CutBoxSide(const Frame& at, const Vec& half, const Convex& solid, const Face& face, Vec (&corners)[4]) {
	const Vec* axes = at.rotation.rows;
	i32 side = 0; // the one that faces the body most directly
	for (i32 i = 1; i < 3; i++) {
		if (std::fabs(Dot(axes[i], face.normal)) > std::fabs(Dot(axes[side], face.normal)) + 1e-9) {
			side = i;
		}
	}
	f64 sign = Dot(axes[side], face.normal) > 0 ? -1 : 1;
	Vec middle = at.position + axes[side] * (half[side] * sign);
	Vec u = axes[(side + 1) % 3] * half[(side + 1) % 3], v = axes[(side + 2) % 3] * half[(side + 2) % 3];
	corners[0] = middle - u - v;
	corners[1] = middle + u - v;
	corners[2] = middle + u + v;
	corners[3] = middle - u + v;
	std::copy(corners, corners + 4, polygon.corners);
	polygon.count = 4;
	for (i32 i = 0; i < face.corners; i++) {
		Clip(SidePlane(solid, face, i));
	}
}

// The polygon becomes the part of the body's face that lies over the box's side on that axis.
void Contacts::CutBodyFace(const Frame& at, const Vec& half, const Convex& solid, const Face& face, i32 axis) {
	polygon.count = std::min(face.corners, MAX_CORNERS / 2);
	for (i32 i = 0; i < polygon.count; i++) {
		polygon.corners[i] = solid.points[solid.loops[face.firstCorner + i]];
	}
	for (i32 i = 0; i < 3; i++) {
		for (f64 sign : {1.0, -1.0}) {
			if (i != axis) {
				Plane side;
				side.normal = at.rotation.rows[i] * sign;
				side.distance = -Dot(side.normal, at.position) - half[i];
				Clip(side);
			}
		}
	}
}

// Adds the places where the box touches the body on this side. False when it doesn't touch, or when a neighbour covers this
// side.
bool Contacts::TouchBox(const Frame& at, const Vec& half, i32 body, const Exit& exit) {
	if (exit.kind == Exit::Edges) {
		return TouchEdges(at, half, body, exit);
	}
	const Convex& solid = bodies[body];
	const bool onBox = exit.kind == Exit::BodyFace; // the polygon is a part of the box, and the plane is the body's
	const i32 face = onBox ? exit.index : FindFacing(solid, exit.normal);
	Vec boxCorners[4];
	Plane plane;
	if (onBox) {
		plane = solid.faces[face];
		CutBoxSide(at, half, solid, solid.faces[face], boxCorners);
	} else {
		plane.normal = -exit.normal;
		plane.distance = -Dot(plane.normal, at.position) - half[exit.index];
		CutBodyFace(at, half, solid, solid.faces[face], exit.index);
	}
	Vec middle;
	i32 touching = 0;
	for (i32 i = 0; i < polygon.count; i++) {
		if (plane.Height(polygon.corners[i]) <= touch) {
			polygon.corners[touching++] = polygon.corners[i];
			middle += polygon.corners[i];
		}
	}
	if (touching == 0) {
		return false;
	}
	middle = middle * (1.0 / touching);
	Vec surface = onBox ? middle - plane.normal * plane.Height(middle) : middle;
	if (IsCovered(surface, exit.normal, body)) {
		return false;
	}
	for (i32 i = 0; i < touching; i++) {
		f64 depth = -plane.Height(polygon.corners[i]);
		if (onBox && IsOnJoint(polygon.corners[i] + plane.normal * depth, surface, exit.normal, body) &&
		    !std::any_of(boxCorners, boxCorners + 4, [&](const Vec& p) { return MaxAbs(p - polygon.corners[i]) == 0; })) {
			continue;
		}
		Vec position = onBox ? polygon.corners[i] : polygon.corners[i] + plane.normal * depth;
		Add(position, exit.normal, depth, body, face, onBox);
	}
	return true;
}

// --- spheres and capsules

void Contacts::Capsule(const Vec& a, const Vec& b, f64 radius) {
	touch = std::max(TouchDepth(a), TouchDepth(b));
	for (i32 body : near) {
		if (!(bodies[body].skip & mask)) {
			CapsuleOnBody(a, b, radius, body);
		}
	}
	DropJoints();
}

struct NearestPair {
	f64 square = 1e30; // of the distance
	Vec onShape, onBody;
	i32 edge = -1; // -1 for a face

	void Take(const Vec& shape, const Vec& body, i32 bodyEdge) {
		Vec between = shape - body;
		f64 distance = Dot(between, between);
		if (distance < square * (1 - 1e-9)) {
			*this = {distance, shape, body, bodyEdge};
		}
	}
};

static bool IsOverFace(const Convex& body, const Face& face, const Vec& p) {
	for (i32 i = 0; i < face.corners; i++) {
		if (SidePlane(body, face, i).Height(p) > 0) {
			return false;
		}
	}
	return true;
}

// The nearest points of two lines from a to b and from c to d.
static void NearestOnLines(const Vec& a, const Vec& b, const Vec& c, const Vec& d, Vec* onFirst, Vec* onSecond) {
	Vec u = b - a, v = d - c, w = a - c;
	f64 uu = Dot(u, u), uv = Dot(u, v), vv = Dot(v, v), uw = Dot(u, w), vw = Dot(v, w);
	f64 square = uu * vv - uv * uv;
	f64 s = square > 1e-9 * uu * vv ? std::clamp((uv * vw - vv * uw) / square, 0.0, 1.0) : 0;
	f64 t = vv > 0 ? std::clamp((uv * s + vw) / vv, 0.0, 1.0) : 0;
	s = uu > 0 ? std::clamp((uv * t - uw) / uu, 0.0, 1.0) : 0;
	*onFirst = a + u * s;
	*onSecond = c + v * t;
}

void Contacts::CapsuleOnBody(const Vec& a, const Vec& b, f64 radius, i32 body) {
	const Convex& solid = bodies[body];
	f64 enter = 0, leave = 1;
	NearestPair nearest;
	bool isOverFace = false; // then no edge can be nearer
	for (const Face& face : solid.faces) {
		f64 heightA = face.Height(a), heightB = face.Height(b);
		if (std::min(heightA, heightB) > radius + touch) {
			return;
		}
		if (heightA > 0 && heightB > 0) {
			enter = 2;
		} else if (heightA > 0) {
			enter = std::max(enter, heightA / (heightA - heightB));
		} else if (heightB > 0) {
			leave = std::min(leave, heightA / (heightA - heightB));
		}
		const Vec& end = heightA <= heightB ? a : b;
		if (face.Height(end) >= 0 && IsOverFace(solid, face, end)) {
			nearest.Take(end, end - face.normal * face.Height(end), -1);
			isOverFace = true;
		}
	}
	if (enter <= leave) {
		return CapsuleInBody(a, b, radius, body);
	}
	for (i32 i = 0; i < i32(solid.edges.size()) && !isOverFace; i++) {
		Vec onShape, onBody;
		NearestOnLines(a, b, solid.points[solid.edges[i].a], solid.points[solid.edges[i].b], &onShape, &onBody);
		nearest.Take(onShape, onBody, i);
	}
	f64 distance = std::sqrt(nearest.square);
	if (distance > radius + touch || distance < 1e-9) {
		return distance < 1e-9 ? CapsuleInBody(a, b, radius, body) : void();
	}
	Vec normal = (nearest.onShape - nearest.onBody) * (1 / distance);
	i32 face = 0;
	for (i32 i = 1; i < i32(solid.faces.size()); i++) {
		if (Dot(solid.faces[i].normal, normal) > Dot(solid.faces[face].normal, normal) + 1e-9) {
			face = i;
		}
	}
	if (Dot(solid.faces[face].normal, normal) > 1 - 1e-6) {
		return CapsuleOnFace(a, b, radius, body, face);
	}
	if (IsCovered(nearest.onBody, normal, body)) {
		return;
	}
	Vec along = b - a;
	f64 length = Length(along);
	const Convex::Edge* edge = nearest.edge >= 0 ? &solid.edges[nearest.edge] : nullptr;
	if (edge && length > 0) {
		// Parallel to an edge, the shape touches along a line, and both ends of that line count.
		Vec side = solid.points[edge->b] - solid.points[edge->a];
		if (Length(Cross(side, along)) < 1e-4 * length * Length(side)) {
			f64 from = Dot(solid.points[edge->a] - a, along) / (length * length),
				to = Dot(solid.points[edge->b] - a, along) / (length * length);
			if (from > to) {
				std::swap(from, to);
			}
			from = std::clamp(from, 0.0, 1.0);
			to = std::clamp(to, 0.0, 1.0);
			if ((to - from) * length > 1) {
				Add(a + along * from - normal * radius, normal, radius - distance, body, face, false);
				Add(a + along * to - normal * radius, normal, radius - distance, body, face, false);
				return;
			}
		}
	}
	Add(nearest.onShape - normal * radius, normal, radius - distance, body, face, false);
}

void Contacts::CapsuleOnFace(const Vec& a, const Vec& b, f64 radius, i32 body, i32 face) {
	const Face& on = bodies[body].faces[face];
	// The part of the centre line that is above the face.
	f64 from = 0, to = 1;
	for (i32 i = 0; i < on.corners; i++) {
		Plane side = SidePlane(bodies[body], on, i);
		f64 heightA = side.Height(a), heightB = side.Height(b);
		if (heightA > 0 && heightB <= 0) {
			from = std::max(from, heightA / (heightA - heightB));
		} else if (heightB > 0 && heightA <= 0) {
			to = std::min(to, heightA / (heightA - heightB));
		} else if (heightA > touch && heightB > touch) {
			return;
		}
	}
	f64 ends[2] = {from, std::max(from, to)};
	for (f64 share : ends) {
		Vec middle = a + (b - a) * share;
		f64 height = on.Height(middle);
		if (height <= radius + touch && !IsCovered(middle - on.normal * height, on.normal, body)) {
			Add(middle - on.normal * radius, on.normal, radius - height, body, face, true);
		}
	}
}

// The centre line itself is inside the body, so the shape leaves through the nearest face that isn't covered.
void Contacts::CapsuleInBody(const Vec& a, const Vec& b, f64 radius, i32 body) {
	const Convex& solid = bodies[body];
	i32 best = -1;
	f64 bestDepth = 1e30;
	for (i32 i = 0; i < i32(solid.faces.size()); i++) {
		const Face& face = solid.faces[i];
		const Vec& end = face.Height(a) <= face.Height(b) ? a : b;
		f64 depth = radius - face.Height(end);
		if (depth < bestDepth - 1e-9 && !IsCovered(end - face.normal * face.Height(end), face.normal, body)) {
			best = i;
			bestDepth = depth;
		}
	}
	if (best >= 0) {
		const Face& face = solid.faces[best];
		const Vec& end = face.Height(a) <= face.Height(b) ? a : b;
		Add(end - face.normal * radius, face.normal, bestDepth, body, best, true);
	}
}

// Removes edges that only continue the face on which the shape rests, because they would push it aside.
void Contacts::DropJoints() {
	i32 kept = 0;
	for (i32 i = 0; i < count; i++) {
		Contact& contact = found[i];
		Vec surface = contact.position + contact.normal * contact.depth;
		bool joint = false;
		for (i32 other = 0; other < count && !contact.onFace; other++) {
			const Contact& face = found[other];
			f64 height = bodies[face.body].faces[face.face].Height(surface);
			joint |= face.onFace && face.body != contact.body && height <= touch * 2 && height >= -face.depth - touch * 2;
		}
		if (!joint) {
			found[kept++] = contact;
		}
	}
	count = kept;
}

// --- the answer

i32 Contacts::Write(WorldContact* out, i32 max, bool intoLevel) {
	if (!out || max <= 0) {
		return 0;
	}
	while (count > max) {
		i32 shallowest = 0;
		for (i32 i = 1; i < count; i++) {
			if (found[i].depth <= found[shallowest].depth) {
				shallowest = i;
			}
		}
		std::copy(found + shallowest + 1, found + count, found + shallowest);
		count--;
	}
	for (i32 i = 0; i < count; i++) {
		const Convex& body = bodies[found[i].body];
		out[i].position = ToFloat(found[i].position);
		out[i].normal = ToFloat(intoLevel ? -found[i].normal : found[i].normal);
		out[i].depth = f32(found[i].depth);
		out[i].face = u32(body.firstFace + found[i].face);
		out[i].surface = body.faces[found[i].face].surface;
	}
	return count;
}
