#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "game/physics/files/physic_system_script.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "tests/support/test_host.h"

// The error's name, or nothing.
template <class Script>
static std::string Parse(Script& script, const std::string& text) {
	try {
		script.Parse(text.c_str());
	} catch (const CStructParser::CParserError& error) {
		return error.GetName();
	}
	return "";
}

static const std::string SHAPES =
	"modelx 5 mass 0 objects 3 {\n"
	"  box { mass 2 px 1 py 2 pz 3 ay 10 ap 20 ar 30 length 40 height 50 width 60 noncapsulable true name \"lid\" }\n"
	"  sphere { mass 0 px 0 py 0 pz 0 radius 70 disabled true }\n"
	"  capsule { mass 1 px 0 py 0 pz 0 ay 0 ap 0 ar 0 length 80 radius 9 }\n"
	"}\n";

static void CheckShapes(const PhysicCompositeScript& shapes) {
	CHECK(shapes.loaded);
	CHECK(shapes.modelOffset.x == 5);
	CHECK(shapes.mass == 0.0001f);
	REQUIRE(shapes.objectCount == 3);
	const PhysicCompositeObject& box = *shapes.objects[0];
	CHECK(box.kind == PSH_BOX);
	CHECK(box.position.z == 3);
	CHECK(box.angles.heading == 20);
	CHECK(box.size3 == 60);
	CHECK(box.noncapsulable);
	CHECK(std::string(box.name.text) == "lid");
	CHECK(shapes.objects[1]->kind == PSH_SPHERE);
	CHECK(shapes.objects[1]->mass == 0.00001f);
	CHECK(shapes.objects[1]->disabled);
	CHECK(shapes.objects[2]->kind == PSH_CAPSULE);
	CHECK(shapes.objects[2]->size2 == 9);
	CHECK(shapes.objects[2]->size3 == 0);
}

TEST_CASE("shapes of a body, in a file of their own or inside a system") {
	TestHost host;
	PhysicCompositeScript shapes;
	CHECK(Parse(shapes, SHAPES) == "");
	CheckShapes(shapes);

	PhysicSystemScript system;
	CHECK(Parse(system,
	            "joints { { anchorx 1 anchory 2 anchorz 3 axis1y 0 axis1p 0 axis1r 0 type 2 body1 0 body2 h10 lostop1 30 cfm 0.5 } }\n"
	            "bodys { { number 0 px 0 py 0 pz 0 ay 0 ap 0 ar 0 filename \"a\" }\n"
	            "{ number b101 px 0 py 0 pz 7 ay 0 ap 0 ar 0 filename \"b\" ground true contents { " +
	                SHAPES + " } } }") == "");
	REQUIRE(system.bodyCount == 2);
	CHECK_FALSE(system.bodies[0].contents.loaded);
	CHECK(system.bodies[1].number == 5);
	CHECK(system.bodies[1].position.z == 7);
	CheckShapes(system.bodies[1].contents);
	const PhysicJointDesc& joint = system.joints[0].desc;
	CHECK(joint.body2 == 16);
	CHECK(joint.lostop1 == 30);
	CHECK(joint.histop1 == NO_STOP);
	CHECK(IsSet(joint.cfm));
	CHECK_FALSE(IsSet(joint.erp));
}

TEST_CASE("damaged physics files") {
	TestHost host;
	const struct {
		const char* text;
		const char* error;
	} cases[] = {
		{"objects { sphere { mass 1 px 0 py 0 pz 0 radius 1 ay 0 } }", "UnknowKeyWord"},
		{"objects { box { mass 1 px 0 py 0 pz 0 ay 0 ap 0 ar 0 length 1 height 1 } }", "NecessaryFieldNotLoaded"},
		{"objects { cone { mass 1 } }", "BadArrayItemName"},
		{"", ""},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.text);
		PhysicCompositeScript shapes;
		CHECK(Parse(shapes, entry.text) == entry.error);
	}
}

TEST_CASE("physics files of the sample game") {
	TestHost host;
	SampleFolder sample;
	CPhysicSurfaces surfaces;
	CHECK(surfaces.ReadScript("scripts/surfaces.phs"));
	for (const auto& file : std::filesystem::recursive_directory_iterator(".")) {
		CAPTURE(file.path().string());
		std::ostringstream text;
		if (file.path().extension() == ".cph") {
			text << std::ifstream(file.path()).rdbuf();
			PhysicCompositeScript shapes;
			CHECK(Parse(shapes, text.str()) == "");
		} else if (file.path().extension() == ".psy") {
			text << std::ifstream(file.path()).rdbuf();
			PhysicSystemScript system;
			CHECK(Parse(system, text.str()) == "");
		}
	}
}
