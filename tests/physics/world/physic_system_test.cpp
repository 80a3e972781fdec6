#include <doctest/doctest.h>

#include "game/core/script.h"
#include "game/entities/entity_manager.h"
#include "game/physics/engine/construction.h"
#include "game/physics/objects/composite_physic.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/world/physic_system.h"
#include "tests/physics/world/physic_files.h"
#include "tests/physics/world/physic_game.h"

using namespace physics;

static std::vector<CPhysic*> FindPhysics() {
	std::vector<CPhysic*> found;
	for (i32 i = g_pEM->m_Entities.GetFirst(); i != -1; i = g_pEM->m_Entities.GetNext(i)) {
		CEntity* entity = g_pEM->m_Entities[i];
		if (entity && (entity->m_dwType & (ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) && !(entity->m_dwState & ESB_DELETED)) {
			found.push_back(static_cast<CPhysic*>(entity));
		}
	}
	return found;
}

static i32 CountLines(const TestHost& host, const std::string& words) {
	const std::string lines = host.Lines();
	i32 count = 0;
	for (size_t at = lines.find(words); at != lines.npos; at = lines.find(words, at + 1)) {
		count++;
	}
	return count;
}

// A body of two shapes, one of a single shape, and one of none.
static std::string MakeMixedSystem(const std::string& single) {
	const std::string pair = ShapesText(4, BoxText({-100, 0, 0}, {100, 100, 100}) + BoxText({100, 0, 0}, {100, 100, 100}));
	return SystemText(BodyText(0, "pair", {0, 0, 0}, "contents { " + pair + " }") +
	                      BodyText(1, "single", {400, 0, 0}, "contents { " + ShapesText(12, single) + " }") +
	                      BodyText(2, "none", {800, 0, 0}, "contents { }"),
	                  JointText(0, 1) + JointText(1, 2));
}

TEST_CASE("one file as a construction and as a jointed system") {
	PhysicGame game;
	game.folder.Write("mixed.psy", MakeMixedSystem(BoxText({0, 0, 0}, {100, 100, 100})));
	const char text[] = "name 'shelf'";
	CScript settings;
	settings.LoadMemory(text, sizeof text - 1);

	CPhysicSystem::SpawnEntities("mixed", 0, {1000, 2000, 0}, {0, 90, 0}, &settings, "other");
	std::vector<CPhysic*> parts = FindPhysics();
	REQUIRE(parts.size() == 2);
	CHECK(parts[0]->m_dwType == ET_COMPOSITEPHYSIC);
	CHECK(parts[1]->m_dwType == ET_SIMPLEPHYSIC);
	CHECK(std::string(parts[1]->GetPrintName()) == "shelf_single");
	CHECK(std::string(parts[1]->GetPartName()) == "single");
	dxBody* body = parts[0]->m_pBody;
	REQUIRE(body);
	CHECK(parts[1]->m_pBody == body);
	CHECK(parts[0]->IsMaster());
	CHECK(parts[0]->GetLinkedPhysic() == parts[1]);
	CHECK(dBodyGetMassValue(body) == doctest::Approx(4));
	// Three quarters of the way from the first to the second, along the turned system's x axis.
	const dReal* centre = dBodyGetPosition(body);
	CHECK(centre[0] == doctest::Approx(1.0));
	CHECK(centre[1] == doctest::Approx(2.0));
	CHECK(centre[2] == doctest::Approx(-0.3));
	CHECK(Distance(parts[1]->origin, {1000, 2000, -400}) < 0.5f);
	CHECK(CountLines(game.game, "JOINT 1 - body2 not exist") == 1);
	CHECK(CountLines(game.game, "JOINT") == 1);

	// The lone shape is a sphere now, of which no object can be made.
	game.folder.Write("mixed.psy", MakeMixedSystem(SphereText(50)));
	game.host.recorder.Clear();
	CPhysicSystem::Spawn("mixed", 0, {5000, 2000, 0}, {}, nullptr);
	parts = FindPhysics();
	REQUIRE(parts.size() == 3);
	CHECK(parts[2]->m_dwType == ET_COMPOSITEPHYSIC);
	CHECK(parts[2]->m_pBody != body);
	CHECK(CountLines(game.game, "Warning: JOINT 0 - body2 not exist") == 1);
	CHECK(CountLines(game.game, "Warning: JOINT 1 - body1 not exist") == 1);
}
