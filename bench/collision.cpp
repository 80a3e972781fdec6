// One collision pass over a large level with few awake objects, compared with the packaged ODE's own spaces; and the contacts of
// single pairs.
#include "game/physics/library/collision/collision.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

#include <ode/ode.h>

#undef dCreateCCylinder

#include <chrono>
#include <cstdio>
#include <random>
#include <vector>

// Inside the library's namespace, its names take precedence over those of the packaged ODE.
namespace physics {

namespace {

constexpr int OBJECTS = 4000, AWAKE = 80, ROOMS = 4; // along each side
constexpr float ROOM_SIZE = 50;

struct Place {
	float x, y, z;
};

// Microseconds for each call.
template <class F>
double Measure(int rounds, F&& call) {
	auto start = std::chrono::steady_clock::now();
	for (int i = 0; i < rounds; i++)
		call(i);
	return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count() / rounds;
}

std::vector<Place> Places() {
	std::mt19937 random(1);
	std::uniform_real_distribution<float> across(0, ROOMS * ROOM_SIZE), up(0, 3);
	std::vector<Place> places(OBJECTS);
	for (Place& place : places)
		place = {across(random), up(random), across(random)};
	return places;
}

void BenchLevel() {
	dInitPhysicsMemory(1 << 20, 64 << 20);
	dxWorld* world = dWorldCreate();
	dxSpace* level = dSimpleSpaceCreate(nullptr);
	dxSpace* rooms[ROOMS][ROOMS];
	for (int i = 0; i < ROOMS; i++)
		for (int j = 0; j < ROOMS; j++) {
			const dReal half = ROOM_SIZE / 2, extents[3] = {half, half, half};
			const dReal centre[3] = {i * ROOM_SIZE + half, 0, j * ROOM_SIZE + half};
			rooms[i][j] = dQuadTreeSpaceCreate(level, centre, extents, 3);
		}
	std::vector<dxBody*> awake;
	for (const Place& place : Places()) {
		dxSpace* room = rooms[static_cast<int>(place.x / ROOM_SIZE)][static_cast<int>(place.z / ROOM_SIZE)];
		dxGeom* geom = dCreateBox(room, 1, 1, 1);
		dxBody* body = dBodyCreate(world);
		dGeomSetBody(geom, body);
		dBodySetPosition(body, place.x, place.y, place.z);
		dBodySetActiveGeom(body, geom, 0);
		if (awake.size() < AWAKE)
			awake.push_back(body);
		else
			dBodyDisable(body);
	}
	int pairs = 0;
	dNearCallback* near = [](void* data, dxGeom*, dxGeom*) { ++*static_cast<int*>(data); };
	dWorldCollide(world, level, &pairs, near);
	pairs = 0;
	double time = Measure(1000, [&](int round) {
		for (dxBody* body : awake)
			dBodySetPosition(body, body->pos[0] + (round % 2 ? 0.01f : -0.01f), body->pos[1], body->pos[2]);
		dTempRewind(); // as each step does
		dWorldCollide(world, level, &pairs, near);
	});
	printf("collision pass, %d objects, %d awake: %.1f us, %d pairs\n", OBJECTS, AWAKE, time, pairs / 1000);
}

// The sleeping objects lie in the given space. The awake ones have their own, because ODE would also compare the sleeping ones with
// one another.
void BenchOdeSpace(const char* name, ::dSpaceID space) {
	const ::dSpaceID awake = ::dSimpleSpaceCreate(nullptr);
	std::vector<::dGeomID> geoms;
	for (const Place& place : Places()) {
		geoms.push_back(::dCreateBox(geoms.size() < AWAKE ? awake : space, 1, 1, 1));
		::dGeomSetPosition(geoms.back(), place.x, place.y, place.z);
	}
	int pairs = 0;
	auto near = [](void* data, ::dGeomID, ::dGeomID) { ++*static_cast<int*>(data); };
	double time = Measure(50, [&](int round) {
		for (int i = 0; i < AWAKE; i++) {
			const double* at = ::dGeomGetPosition(geoms[i]);
			::dGeomSetPosition(geoms[i], at[0] + (round % 2 ? 0.01 : -0.01), at[1], at[2]);
		}
		::dSpaceCollide(awake, &pairs, near);
		::dSpaceCollide2(reinterpret_cast<::dGeomID>(awake), reinterpret_cast<::dGeomID>(space), &pairs, near);
	});
	printf("  packaged ODE, %s: %.1f us, %d pairs\n", name, time, pairs / 50);
	::dSpaceDestroy(space);
	::dSpaceDestroy(awake);
}

void BenchPairs() {
	dxGeom* shapes[] = {dCreateSphere(nullptr, 1), dCreateBox(nullptr, 2, 2, 2), dCreateCCylinder(nullptr, 1, 1)};
	dxGeom* others[] = {dCreateSphere(nullptr, 1), dCreateBox(nullptr, 2, 2, 2), dCreateCCylinder(nullptr, 1, 1)};
	const char* names[] = {"sphere", "box", "capsule"};
	for (int i = 0; i < 3; i++)
		for (int j = i; j < 3; j++) {
			dGeomSetPosition(others[j], 0.3f, 1.8f, 0.2f);
			dContactGeom contacts[16];
			int count = 0;
			double time = Measure(200000, [&](int) { count = dCollide(shapes[i], others[j], 16, contacts, sizeof contacts[0]); });
			printf("  %s and %s: %.3f us, %d contacts\n", names[i], names[j], time, count);
		}
}

} // namespace

} // namespace physics

int main() {
	using namespace physics;
	BenchLevel();
	::dInitODE2(0);
	const double half = ROOMS * ROOM_SIZE / 2;
	const ::dVector3 centre = {half, 0, half}, extents = {half, half, half};
	BenchOdeSpace("quad-tree space", ::dQuadTreeSpaceCreate(nullptr, centre, extents, 5));
	BenchOdeSpace("hash space", ::dHashSpaceCreate(nullptr));
	BenchOdeSpace("sweep and prune space", ::dSweepAndPruneSpaceCreate(nullptr, dSAP_AXES_XZY));
	printf("contacts of one pair\n");
	BenchPairs();
}
