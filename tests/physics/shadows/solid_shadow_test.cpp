// Doors and vehicles as physics objects feel them.
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door.h"
#include "game/physics/shadows/common_shadow.h"
#include "game/physics/shadows/technic_shadow.h"
#include "host/world/world.h"
#include "tests/physics/world/crate.h"

using namespace physics;

namespace {

// A door that has its shadow from the beginning.
class SolidDoor : public CDoor {
public:
	SolidDoor() { shadow.SetEntity(this); }
	~SolidDoor() override { shadow.DestroyPhysic(); }
	CPhysicShadow* GetMover() override { return &shadow; }

	CCommonShadow shadow;
};

struct DoorGame : CrateGame {
	// Doors of a metre, each beside the last; all but the first are fixed to that one.
	static std::string MakeDoors(i32 count) {
		std::string text;
		for (i32 i = 0; i < count; i++) {
			text += "object leaf" + std::to_string(i) + " " + std::to_string(50 + i) + "\nat " + std::to_string(i * 1000) +
			        " 1000 0  0 0 0\n" + "bounds -500 -1000 -50  500 1000 50\n" + (i ? "parent 50\n" : "");
		}
		return text;
	}
	explicit DoorGame(i32 count) : CrateGame(SURFACES, MakeDoors(count)) {
		for (i32 i = 0; i < count; i++) {
			CEntity* place = g_pEM->Create(ET_DOOR);
			SolidDoor* door = new SolidDoor;
			door->dwNumber = door->dwSelfNumber = place->dwNumber;
			delete g_pEM->ReplaceEntity(place->dwNumber, door);
			door->m_pModel = host.world->FindLevelModel(50 + i);
			REQUIRE(door->m_pModel);
			door->nModel = door->m_pModel->GetId();
			door->m_pModel->GetTransform(&door->origin, &door->angles);
			door->room = 0;
			if (i > 0) {
				door->m_Owner = doors[0]->GetRef();
			}
			g_pEM->LinkToRooms(door);
			doors.push_back(door);
		}
		CCommonShadow::OptimizeLinked();
	}
	std::vector<SolidDoor*> doors;
};

} // namespace

TEST_CASE("doors that are fixed to one another have one body, and a root") {
	DoorGame game(3);
	const CCommonShadow& root = game.doors[0]->shadow;
	REQUIRE(root.m_dwBuild == CCommonShadow::ROOT);
	REQUIRE(root.m_pBody);
	CHECK(root.m_pJoint);
	CHECK(dBodyGetMassValue(root.m_pBody) == doctest::Approx(42.43).epsilon(0.001));
	CHECK(ToGame(dBodyGetPosition(root.m_pBody)[0]) == doctest::Approx(1000));
	CHECK(dSpaceGetNumGeoms(root.m_pSpace) == 3);
	for (size_t i = 1; i < 3; i++) {
		CHECK(game.doors[i]->shadow.m_dwBuild == CCommonShadow::MEMBER);
		CHECK(game.doors[i]->shadow.m_pBody == nullptr);
		CHECK(game.doors[i]->shadow.m_pJoint == nullptr);
	}
	// Each box disappears with its object, and all boxes disappear with the root.
	game.doors[2]->shadow.DestroyPhysic();
	CHECK(dSpaceGetNumGeoms(root.m_pSpace) == 2);
	game.doors[0]->shadow.DestroyPhysic();
	CHECK(game.doors[1]->m_Contact.m_pGeom == nullptr);
	game.doors[1]->shadow.DestroyPhysic();
}

TEST_CASE("a moving door pushes objects in its way, and wakes sleeping ones") {
	DoorGame game(1);
	SolidDoor& door = *game.doors[0];
	REQUIRE(door.shadow.m_dwBuild == CCommonShadow::SINGLE);
	CHECK(dBodyGetMassValue(door.shadow.m_pBody) == doctest::Approx(std::sqrt(200.0f)));
	door.m_pModel = nullptr; // the host alone moves models of the level
	door.localBox = {{-500, -1000, -50}, {500, 1000, 50}};
	CPhysic* crate = game.Add({0, 250, 600});
	game.Run(3000);
	REQUIRE_FALSE(crate->IsEnabled());
	for (i32 i = 0; i < 100; i++) {
		door.origin.z += 15;
		PhysicQueueGeomSync(door.m_Contact, &door);
		PhysicSyncEntityGeoms(); // as each frame with players does
		game.Frame(16);
	}
	CHECK(ToGame(dBodyGetPosition(door.shadow.m_pBody)[2]) > 1200);
	CHECK(crate->origin.z > 1500);
	CHECK(std::abs(crate->origin.x) < 500);
	CHECK(door.m_nWakeRecord != -1); // it goes on where nobody sees it
}

// --- Vehicles

namespace {

struct VehicleGame : CrateGame {
	static std::string MakeShapes(i32 count) {
		std::string text = "mass 10\nobjects\n{\n";
		for (i32 i = 0; i < count; i++) {
			text += "box { mass 1 px 0 py " + std::to_string(i * 100) +
			        " pz 0 ay 0 ap 0 ar 0 length 100 height 50 width 20 name \"turret\" }\n";
		}
		return text + "}\n";
	}
	VehicleGame()
		: CrateGame(SURFACES, "",
	                {{"tank.mif", "bounds -500 0 -500  500 1000 500\nbone turret - 0 500 0\nanimation default\n"},
	                 {"full.cph", MakeShapes(64)},
	                 {"over.cph", MakeShapes(65)}}) {}

	CTechnics* Add(const char* shapes) {
		auto* vehicle = static_cast<CTechnics*>(g_pEM->Create(ET_TECHNICS));
		ResName name;
		name.Set("tank.mif");
		vehicle->nModel = gm->pCM->RegisterModel(&name);
		vehicle->m_pModel = gm->pWorld->GetModel(vehicle->nModel);
		vehicle->room = 0;
		vehicle->localBox = {{-500, 0, -500}, {500, 1000, 500}};
		vehicle->origin = {5000, 0, 0};
		vehicle->angles = {0, 90, 0};
		vehicle->m_PhysicFile.Set(shapes);
		vehicle->m_pTechnicShadow = MakeObject<CTechnicShadow>(TAG_LEVEL);
		vehicle->m_pTechnicShadow->Load(vehicle);
		return vehicle;
	}
};

} // namespace

TEST_CASE("the shapes of a vehicle stand where its file places them, and follow their bone") {
	VehicleGame game;
	CTechnics* vehicle = game.Add("full");
	CTechnicShadow& shadow = *vehicle->m_pTechnicShadow;
	REQUIRE(shadow.m_nGeoms == 64);
	CHECK(Distance(shadow.m_pGeoms[3].vPosition, {5000, 300, 0}) < 1);
	CHECK(shadow.m_pGeoms[3].LocalBox.max == QVec3{50, 25, 10});
	vehicle->origin = {6000, 200, 0};
	vehicle->m_nTagStamp = -1;
	shadow.UpdateBones();
	CHECK(Distance(shadow.m_pGeoms[3].vPosition, {6000, 500, 0}) < 1);
	CHECK(shadow.m_Bounds.min.x > 5900);

	vehicle = game.Add("over");
	CHECK(game.game.Printed("Geom limit exceed in file over"));
	CHECK(vehicle->m_pTechnicShadow->m_nGeoms == 0);
	vehicle = game.Add("");
	CHECK(vehicle->m_Contact.m_pGeom);
	CHECK(vehicle->m_pTechnicShadow->m_nGeoms == 0);
	vehicle->origin = {60000, 0, 0};
	vehicle->m_pTechnicShadow->UpdateBones();
	CHECK(BBoxContainsPoint(vehicle->m_pTechnicShadow->m_Bounds, vehicle->origin + BBoxCenter(*vehicle->GetLocalBox())));
}

TEST_CASE("objects asleep in the way of a vehicle give way") {
	for (const char* shapes : {"", "full"}) {
		CAPTURE(std::string(shapes));
		VehicleGame game;
		CTechnics* vehicle = game.Add(shapes);
		CPhysic* crate = game.CrateGame::Add({5800, 250, 0});
		game.Run(2000);
		REQUIRE_FALSE(crate->IsEnabled());
		const QVec3 place = crate->origin;
		vehicle->m_pTechnicShadow->UpdateBones();
		game.Run(100);
		CHECK_FALSE(crate->IsEnabled());
		vehicle->origin.x = 5700;
		vehicle->m_nTagStamp = -1;
		vehicle->m_pTechnicShadow->UpdateBones();
		game.Run(1000);
		CHECK(Distance(crate->origin, place) > 50);
	}
}
