// A level with a floor of concrete at height 0 and bodies that a test lets fall on it.
#pragma once

#include <doctest/doctest.h>

#include "game/core/units.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_base.h"
#include "game/physics/world/stepper.h"
#include "tests/support/test_host.h"

struct PhysicGame {
	// Unless a test gives other surfaces, everything touches with friction and without bouncing.
	static constexpr const char* SURFACES = "surfaces { { name \"own\" hiteffectname \"beton\" } }\n"
											"contact_types { { name \"firm\" mu 0.8 soft_erp 0.5 soft_cfm 0.0001 } }\n"
											"pairs { }\n";

	using Files = std::vector<std::pair<std::string, std::string>>; // names and texts

	explicit PhysicGame(const std::string& surfaces = SURFACES, const std::string& objects = "", const Files& files = {}) {
		for (const auto& [name, text] : files) {
			folder.Write(name, text);
		}
		folder.Write("scripts/surfaces.phs", surfaces);
		folder.Write("levels/yard/yard.map",
		             "room yard\nvolume -50000 -1000 -50000  50000 20000 50000\n"
		             "box -50000 -1000 -50000  50000 0 50000 surface 3\n" +
		                 objects + // players come far away from what a test builds
		                 "\nobject start 900\nat 45000 10 45000  0 0 0\nproperties\n\tentity_type spawn_position\nend\n");
		host.renders = false;
		REQUIRE(host.StartLevel("yard") == "");
		REQUIRE(g_pPhysicThread);
		CHECK_FALSE(game.Printed("Initialize physic surfaces failed"));
	}

	CPhysicThread& Thread() { return *g_pPhysicThread; }
	void Frame(i32 milliseconds) {
		host.frameMilliseconds = milliseconds;
		host.RunFrame();
	}

	TestFolder folder;
	TestGame game;
	Host& host = game.host;
};

// A body of mass 1 with one shape; lengths are those of the game.
struct FallingBody {
	enum Shape { BOX, SPHERE, CAPSULE };

	FallingBody(PhysicGame& game, Shape shape, const QVec3& at) {
		using namespace physics;
		CPhysicThread& thread = game.Thread();
		body = dBodyCreate(thread.m_pWorld);
		dMass mass;
		dMassSetBoxTotal(&mass, 1, 1, 1, 1);
		dBodySetMass(body, &mass);
		geom = shape == BOX      ? dCreateBox(thread.m_pSpace, 1, 1, 1)
		       : shape == SPHERE ? dCreateSphere(thread.m_pSpace, 0.5f)
		                         : dCreateCCylinder(thread.m_pSpace, 0.5f, 1);
		dGeomSetBody(geom, body);
		dGeomSetData(geom, &base);
		dBodySetData(body, &base);
		base.m_nSurface = SURFACE_WOOD;
		dBodySetActiveGeom(body, geom, 0);
		dBodySetPosition(body, ToPhysic(at.x), ToPhysic(at.y), ToPhysic(at.z));
	}

	f32 Height() const { return ToGame(physics::dBodyGetPosition(body)[1]); }
	bool IsAsleep() const { return !physics::dBodyIsEnabled(body); }

	CPhysicBase base;
	physics::dxBody* body;
	physics::dxGeom* geom;
};
