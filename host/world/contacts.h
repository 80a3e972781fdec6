// Where a physics shape touches the level's bodies.
#pragma once

#include "engine/trace_records.h"
#include "host/world/convex.h"

// Collects the contacts of one shape. Bodies that stand side by side act as one: faces and edges that a
// neighbour covers push nobody, so that shapes slide over the joints.
class Contacts {
public:
	// The bodies near the shape, in the order in which their contacts shall come.
	Contacts(const std::vector<Convex>& bodies, const std::vector<i32>& near, u32 mask);

	void Box(const Frame& at, const Vec& half);
	// A sphere where both ends are the same.
	void Capsule(const Vec& a, const Vec& b, f64 radius);

	// At most max, the deepest when there are more. Normals point out of the level, or into it.
	i32 Write(WorldContact* out, i32 max, bool intoLevel);

private:
	static constexpr i32 MAX_CONTACTS = 256;
	static constexpr i32 MAX_CORNERS = 72;

	struct Contact {
		Vec position; // the shape's point that lies deepest
		Vec normal;   // out of the level
		f64 depth;
		i32 body, face;
		bool onFace; // not on an edge or corner of the body
	};
	struct Polygon {
		Vec corners[MAX_CORNERS];
		i32 count = 0;

		void Clip(const Plane& plane); // keeps what lies behind the plane
	};
	// A direction in which the shape can leave the body.
	struct Exit {
		enum Kind { BodyFace, BoxFace, Edges } kind;
		i32 index; // face, axis or edge
		i32 axis;  // of the box, for edges
		Vec normal;
		f64 depth;
		bool centreOut; // the middle of the shape lies outside on this side
	};

	void BoxOnBody(const Frame& at, const Vec& half, i32 body);
	i32 FindExits(const Frame& at, const Vec& half, const Convex& body, Exit* exits) const;
	bool TouchBox(const Frame& at, const Vec& half, i32 body, const Exit& exit);
	void CapsuleOnBody(const Vec& a, const Vec& b, f64 radius, i32 body);
	void CapsuleInBody(const Vec& a, const Vec& b, f64 radius, i32 body);
	void CapsuleOnFace(const Vec& a, const Vec& b, f64 radius, i32 body, i32 face);

	void Add(const Vec& position, const Vec& normal, f64 depth, i32 body, i32 face, bool onFace);
	// Whether another body covers this place on the surface of a body.
	bool IsCovered(const Vec& surface, const Vec& normal, i32 body) const;
	bool IsOnJoint(const Vec& corner, const Vec& middle, const Vec& normal, i32 body) const;
	void DropJoints();

	const std::vector<Convex>& bodies;
	const std::vector<i32>& near;
	u32 mask;
	f64 touch = 0.001;
	Contact found[MAX_CONTACTS];
	i32 count = 0;
};
