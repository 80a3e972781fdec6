// Convex bodies, which make up a level's geometry.
#pragma once

#include "host/world/vec.h"

#include <vector>

// normal . p + distance is the height of p above the plane.
struct Plane {
	Vec normal;
	f64 distance = 0;

	f64 Height(const Vec& p) const { return Dot(normal, p) + distance; }
};

struct Face : Plane {
	i32 firstCorner = 0, corners = 0; // a range of Convex::loops
	u32 surface = 0;                  // surface id << 8
};

// A plane that stops a moving upright box: either one of the faces, or a plane that closes the gap where only an edge or
// corner of the body can touch the box.
struct Stop : Plane {
	i32 face = 0; // the face whose surface it has
};

class Convex {
public:
	struct Edge {
		i32 a, b;
		i32 sameWay = 0; // the first edge that runs along the same line or a parallel one
	};

	// Builds the smallest body around the points. False when they enclose no volume.
	bool Build(std::vector<Vec> corners);
	bool Contains(const Vec& p, f64 tolerance) const;

	std::vector<Vec> points;
	std::vector<Face> faces;
	std::vector<i32> loops;   // the corners of each face in turn, as indices of points
	std::vector<Plane> sides; // for each of these the plane through the edge that begins there, square to the face, which lies behind it
	std::vector<Edge> edges;
	std::vector<Stop> stops; // begins with the faces
	Vec min, max;
	u32 skip = 0;      // masks that have a bit in common with it pass through
	i32 firstFace = 0; // number of its first face within the whole level

private:
	bool FindFaces(f64 tolerance);
	void SortLoop(Face& face, std::vector<i32>& corners);
	void FindSides();
	void FindEdges();
	void FindStops(f64 tolerance);
	void AddStop(const Vec& direction, f64 tolerance, const Edge* along);
};
