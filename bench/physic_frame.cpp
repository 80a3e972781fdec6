// Frames of the physics world in a level: heaps of boxes that tumble on the floor, and a level at rest. They are compared with the
// packaged ODE, which has the same boxes on an endless plane.
#include <ode/ode.h>

#undef dCreateCCylinder

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/world.h"
#include "game/physics/world/physic_base.h"
#include "game/physics/world/stepper.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 HEAPS = 8, HEAP = 10, FRAMES = 120;
constexpr i32 FRAME = 20; // milliseconds: two steps

struct Place {
	f32 x, y, z;
};

// In metres. Each box is a little aside of the one below it, so that the heap falls over.
std::vector<Place> Places() {
	std::vector<Place> places;
	for (i32 i = 0; i < HEAPS * HEAP; i++) {
		const i32 layer = i % HEAP;
		places.push_back({f32(i / HEAP) * 8 + f32(layer % 3) * 0.2f, 0.6f + f32(layer) * 1.1f, f32(layer % 2) * 0.3f});
	}
	return places;
}

template <class Frame>
f64 Measure(Frame frame) {
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < FRAMES; i++) {
		frame();
	}
	return std::chrono::duration<f64, std::micro>(std::chrono::steady_clock::now() - start).count() / FRAMES;
}

struct Level : TestFolder, TestGame {
	Level() {
		Write("scripts/surfaces.phs", "surfaces { } pairs { } contact_types { { name \"firm\" mu 0.8 soft_erp 0.5 soft_cfm 0.0001 } }");
		Write("levels/yard/yard.map", "room yard\nvolume -20000 -1000 -20000  90000 20000 20000\n"
		                              "box -20000 -1000 -20000  90000 0 20000 surface 3\n");
		if (!host.StartLevel("yard").empty()) {
			std::exit(1);
		}
	}
	void Add(const Place& place) {
		using namespace physics;
		static CPhysicBase base;
		physics::dxBody* body = dBodyCreate(g_pPhysicThread->m_pWorld);
		physics::dxGeom* geom = dCreateBox(g_pPhysicThread->m_pSpace, 1, 1, 1);
		dGeomSetBody(geom, body);
		dGeomSetData(geom, &base);
		dBodySetData(body, &base);
		dBodySetActiveGeom(body, geom, 0);
		dBodySetPosition(body, place.x, place.y, place.z);
	}
	void Frame() {
		host.engineClock.elapsed += FRAME * 1'000'000;
		host.clock.Update(0);
		host.exports.GameFrame();
		host.exports.PhysicFrame();
	}
};

struct OdeScene {
	OdeScene() {
		::dInitODE();
		::dWorldSetGravity(world, 0, -9.8f, 0);
		::dCreatePlane(space, 0, 1, 0, 0);
		for (const Place& place : Places()) {
			::dBodyID body = ::dBodyCreate(world);
			::dGeomID box = ::dCreateBox(space, 1, 1, 1);
			::dGeomSetBody(box, body);
			::dBodySetPosition(body, place.x, place.y, place.z);
		}
	}
	void Frame() {
		for (i32 step = 0; step < FRAME / 10; step++) {
			::dSpaceCollide(space, this, Touch);
			::dWorldQuickStep(world, 0.01f);
			::dJointGroupEmpty(contacts);
		}
	}
	static void Touch(void* data, ::dGeomID a, ::dGeomID b) {
		OdeScene& scene = *static_cast<OdeScene*>(data);
		::dContact contact[16] = {};
		const i32 count = ::dCollide(a, b, 16, &contact[0].geom, sizeof(::dContact));
		for (i32 i = 0; i < count; i++) {
			contact[i].surface.mode = ::dContactSoftERP | ::dContactSoftCFM | ::dContactApprox1;
			contact[i].surface.mu = 0.8f;
			contact[i].surface.soft_erp = 0.5f;
			contact[i].surface.soft_cfm = 0.0001f;
			::dJointAttach(::dJointCreateContact(scene.world, scene.contacts, &contact[i]), ::dGeomGetBody(a), ::dGeomGetBody(b));
		}
	}

	::dWorldID world = ::dWorldCreate();
	::dSpaceID space = ::dHashSpaceCreate(nullptr);
	::dJointGroupID contacts = ::dJointGroupCreate(0);
};

} // namespace

int main() {
	Level level;
	std::printf("%-44s %10s\n", "microseconds for a frame of 20 ms", "");
	std::printf("%-44s %10.1f\n", "empty level", Measure([&] { level.Frame(); }));
	for (const Place& place : Places()) {
		level.Add(place);
	}
	std::printf("%-44s %10.1f", "80 boxes fall and tumble", Measure([&] { level.Frame(); }));
	std::printf("   (awake at the end: %d)\n", physics::dWorldGetEnabledBodyCount(g_pPhysicThread->m_pWorld));
	OdeScene scene;
	std::printf("%-44s %10.1f\n", "the same with the packaged ODE on a plane", Measure([&] { scene.Frame(); }));
	for (i32 i = 0; i < 2000; i++) {
		level.Frame();
	}
	std::printf("%-44s %10.1f", "the boxes at rest", Measure([&] { level.Frame(); }));
	std::printf("   (awake: %d)\n", physics::dWorldGetEnabledBodyCount(g_pPhysicThread->m_pWorld));
}
