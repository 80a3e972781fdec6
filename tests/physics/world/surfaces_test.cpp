#include <doctest/doctest.h>

#include "game/physics/shadows/shadow_values.h"
#include "game/physics/surfaces/physic_contact_type.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_base.h"
#include "tests/support/test_host.h"

using namespace physics;

struct SurfacesTest : TestHost {
	TestFolder folder;
	CPhysicSurfaces surfaces;

	bool Read(const std::string& text) {
		folder.Write("surfaces.phs", text);
		return surfaces.ReadScript("surfaces.phs");
	}
	std::string Contact(i32 a, i32 b) { return surfaces.GetPairContactName(surfaces.GetPairIndex(a, b)); }
	std::string Effect(const char* name) { return surfaces.GetSurfaceName(surfaces.GetSurfaceEffect(surfaces.FindSurface(name))); }
};

TEST_CASE("materials and their hit effects") {
	SurfacesTest test;
	REQUIRE(test.Read("surfaces { { name \"tar\" hiteffectname \"carpet\" } { name \"metal\" hiteffectname \"wood\" }\n"
	                  "  { name \"rock\" hiteffectname \"glass\" } { name \"wall\" hiteffectname \"beton\" } }\n"
	                  "contact_types { } pairs { }"));
	CHECK(test.surfaces.FindSurface("metal") == SURFACE_METAL);
	CHECK(test.surfaces.FindSurface("steel") == SURFACE_STEEL);
	CHECK(test.surfaces.FindSurface("tar") == 24);
	CHECK(test.surfaces.FindSurface("rock") == 25);
	CHECK(test.surfaces.IsValidSurface(25));
	CHECK_FALSE(test.surfaces.IsValidSurface(26));

	CHECK(test.Effect("metal") == "metal"); // has its own, whatever the file says
	CHECK(test.Effect("wall") == "beton");
	CHECK(test.Effect("water") == "carpet"); // from the first block
	CHECK(test.Effect("rock") == "metal");   // "glass" has none to lend
	CHECK(test.Printed("Unknown or undefined effect surface name 'glass', for surface 'rock'"));
	CHECK(test.surfaces.FindEffectSurface("steel") == SURFACE_STEEL);
	CHECK(test.surfaces.FindEffectSurface("water") == -1);

	CHECK(test.surfaces.FindSurface("Metal") == 0);
	CHECK(test.Printed("Unknow surface name 'Metal'"));
	CHECK(g_PhysicLeadShots.m_nSurface == SURFACE_BULLET);
	CHECK(test.Contact(0, 25) == "default_contact_type");
}

TEST_CASE("pairs of materials: later rules hold, in both directions") {
	SurfacesTest test;
	REQUIRE(test.Read("surfaces { } contact_types { { name \"a\" mu 1 } { name \"b\" mu 2 } { name \"c\" mu 3 } }\n"
	                  "pairs { { type \"b\" s1 \"#all\" s2 \"water\" } { type \"c\" s1 \"water\" s2 \"wood, sand\" } }"));
	CHECK(test.Contact(SURFACE_METAL, SURFACE_METAL) == "a");
	CHECK(test.Contact(SURFACE_WATER, SURFACE_METAL) == "b");
	CHECK(test.Contact(SURFACE_METAL, SURFACE_WATER) == "b");
	CHECK(test.Contact(SURFACE_WATER, SURFACE_SAND) == "c");
	CHECK(test.Contact(SURFACE_WOOD, SURFACE_WATER) == "c");
	// A material that doesn't exist counts as the first.
	CHECK(test.Contact(-5, 1 << 24) == "a");
}

TEST_CASE("contact types: a value out of range doesn't count") {
	SurfacesTest test;
	const struct {
		const char* settings;
		i32 mode;
	} cases[] = {
		{"", dContactApprox1},
		{"approx1 false approx2 false", 0},
		{"approx1 false approx2 false mu2 1 slip1 0 slip2 0", dContactMu2 | dContactSlip1 | dContactSlip2},
		{"approx1 false approx2 false mu2 -1 motion1 2 motion2 -2", dContactMotion1},
		{"approx1 false approx2 false bounce 1.5 bounce_vel 1", 0},
		{"approx1 false approx2 false bounce 0.3", 0},
		{"approx1 false approx2 false bounce 0.3 bounce_vel 0", dContactBounce},
		{"approx1 false approx2 false soft_cfm 1 soft_erp 1.1", dContactSoftCFM},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.settings);
		CPhysicSurfaces surfaces;
		test.folder.Write("type.phs", "surfaces { } pairs { } contact_types { { name \"x\" mu 7 " + std::string(entry.settings) + " } }");
		REQUIRE(surfaces.ReadScript("type.phs"));
		CHECK(surfaces.FindContactType("x")->surface.mode == entry.mode);
	}

	REQUIRE(test.Read("surfaces { } pairs { } contact_types { { name \"hit\" mu 1 sound_name \"waves/hit.wav\" sound_time 70\n"
	                  "  particles_mif \"nowhere.mif\" mindepth 10 maxdepth 10 } }"));
	const PhysicContactType& hit = *test.surfaces.FindContactType("hit");
	CHECK(hit.maxdepth == 11);
	CHECK(test.Printed("maxdepth must be great mindepth in contact 'hit'"));
	i32 interval = 0;
	CHECK(test.surfaces.GetPairSound(0, &interval) != -1);
	CHECK(interval == 70);
	CHECK(test.surfaces.GetPairParticles(0) == -1);
	CHECK(test.surfaces.GetPairParticlesInterval(0) == 1000);
}

TEST_CASE("after a failed file the built-in materials all touch alike") {
	SurfacesTest test;
	const struct {
		const char* text;
		const char* report;
	} cases[] = {
		{"surfaces { { name \"x\" } { name \"x\" } } contact_types { } pairs { }", "Not unique surface name 'x'"},
		{"surfaces { } contact_types { { name \"t\" mu 1 } { name \"t\" mu 2 } } pairs { }", "Not unique surface type name t"},
		{"surfaces { } contact_types { } pairs { { type \"t\" s1 \"sand\" s2 \"sand\" } }", "Unknow surface type name t, for 0 th pair"},
		{"surfaces { } contact_types { } pairs { { type \"default_contact_type\" s1 \"sand\" s2 \"sand mud\" } }",
	     "Unknow surface #2 name mud, for 0 th pair"},
		{"surfaces { } contact_types { }", "type NecessaryFieldNotLoaded; keyword pairs"},
		{"surfaces { } contact_types { } pairs { } commonshadows { { name \"s\" } { name \"s\" } }", "Not unique common shadow name s"},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.report);
		CPhysicSurfaces surfaces;
		test.folder.Write("bad.phs", entry.text);
		CHECK_FALSE(surfaces.ReadScript("bad.phs"));
		CHECK(test.Printed(entry.report));
		CHECK(surfaces.FindSurface("steel") == SURFACE_STEEL);
		CHECK_FALSE(surfaces.IsValidSurface(SURFACE_FIRST_OWN));
		const PhysicContactType* type = surfaces.GetPairContactType(surfaces.GetPairIndex(SURFACE_STEEL, 24));
		REQUIRE(type);
		CHECK(type->surface.mu == 40000);
		CHECK(type->surface.mode == 412);
	}
	CHECK_FALSE(test.surfaces.ReadScript("missing.phs"));
	CHECK(test.Contact(1, 2) == "default_contact_type");
}

TEST_CASE("shadow templates") {
	SurfacesTest test;
	REQUIRE(test.Read("surfaces { } contact_types { } pairs { }\n"
	                  "monstershadows { { name \"giant\" jointvelfmin -5 mass 70 groundtimeout 40 } }\n"
	                  "commonshadows { { name \"gate\" lift false } }"));
	MonsterShadowValues monster;
	CHECK(test.surfaces.FindShadowTemplate("giant", monster));
	CHECK(monster.jointvelfmin == 1e30f);
	CHECK(monster.jointvelfmax == 150);
	CHECK(monster.mass == 70);
	CHECK(monster.groundtimeout == 40);
	CHECK_FALSE(test.surfaces.FindShadowTemplate("gate", monster));
	CHECK(monster.mass == 9);
	CommonShadowValues common;
	CHECK(test.surfaces.FindCommonShadowTemplate("gate", common));
	CHECK_FALSE(common.lift);
	CHECK(common.mass == 200);
}
