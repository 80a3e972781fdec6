// Where a physics shape touches the level's bodies.
#pragma once

#include "engine/trace_records.h"
#include "host/world/convex.h"

#include <span>

// Collects the contacts of one shape after the other. Bodies that stand side by side act as one: faces and edges that a
// neighbour covers push nobody, so that shapes slide over the joints.
//
// It is kept from shape to shape: clearing its arrays would take longer than filling them.
class Contacts {
public:
	// The next shape. "near" are the bodies near it, in the order in which their contacts are to come.
	void Begin(std::span<const Convex> bodies, std::span<const i32> near, u32 mask);

	void Box(const Frame& at, const Vec& half);
	// With two equal ends it is a sphere.
	void Capsule(const Vec& a, const Vec& b, f64 radius);

	// Writes at most max contacts, the deepest ones if there are more. Normals point out of the level or into it.
	i32 Write(WorldContact* out, i32 max, bool intoLevel);

private:
	static constexpr i32 MAX_CONTACTS = 256;
	static constexpr i32 MAX_CORNERS = 72;
	static constexpr i32 MAX_EXITS = 512;

	struct Contact {
		Vec position; // the deepest point of the shape
		Vec normal;   // points out of the level
		f64 depth;
		i32 body, face;
		bool onFace; // not on an edge or corner of the body
	};
	struct Polygon {
		Vec corners[MAX_CORNERS];
		i32 count = 0;
	};
	// A direction in which the shape can leave the body.
	struct Exit {
		enum Kind { BodyFace, BoxFace, Edges } kind;
		i32 index; // face, axis or edge
		i32 axis;  // of the box, for edges
		Vec normal;
		f64 depth;
		bool centreOut; // the centre of the shape is outside on this side
	};

	void BoxOnBody(const Frame& at, const Vec& half, i32 body);
	static i32 FindGround(const Vec& middle, const Vec& half, const Convex& body);
	bool FindExits(const Frame& at, const Vec& half, const Convex& body);
	void Clip(const Plane& plane); // keeps the part of the polygon that lies behind the plane
	bool TouchBox(const Frame& at, const Vec& half, i32 body, const Exit& exit);
	bool TouchEdges(const Frame& at, const Vec& half, i32 body, const Exit& exit);
	void CutBoxSide(const Frame& at, const Vec& half, const Convex& solid, const Face& face, Vec (&corners)[4]);
	void CutBodyFace(const Frame& at, const Vec& half, const Convex& solid, const Face& face, i32 axis);
	void CapsuleOnBody(const Vec& a, const Vec& b, f64 radius, i32 body);
	void CapsuleInBody(const Vec& a, const Vec& b, f64 radius, i32 body);
	void CapsuleOnFace(const Vec& a, const Vec& b, f64 radius, i32 body, i32 face);

	void Add(const Vec& position, const Vec& normal, f64 depth, i32 body, i32 face, bool onFace);
	// Whether another body covers this point on the surface of a body.
	bool IsCovered(const Vec& surface, const Vec& normal, i32 body) const;
	bool IsOnJoint(const Vec& corner, const Vec& middle, const Vec& normal, i32 body) const;
	void DropJoints();

	std::span<const Convex> bodies;
	std::span<const i32> near;
	u32 mask = 0;
	f64 touch = 0.001;
	Contact found[MAX_CONTACTS];
	i32 count = 0;

	Exit exits[MAX_EXITS]; // of the box from the body that is looked at
	i32 exitCount = 0;
	Polygon polygon, clipped;  // the area in which these two touch
	std::vector<u8> knownAxes; // for each edge of the body, a bit for each axis of the box with which it gives a known exit
};
