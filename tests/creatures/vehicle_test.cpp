#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/way_round_vehicle.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/vehicles/technics.h"
#include "game/physics/shadows/technic_shadow.h"
#include "game/physics/world/stepper.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon.h"
#include "tests/creatures/player_game.h"

namespace {

// A turret turns about the upright axis, and the barrel on it rises; the muzzle is a metre before them, 100 above.
const std::string GUN = "bounds -400 0 -400  400 1200 400\n"
						"bone body -  0 0 0\n"
						"bone turret body  0 900 0  90 0 0\n"
						"bone barrel turret  0 0 0  -90 -90 0\n"
						"tag tag_fire1 barrel  1000 0 -100  -90 90 0\n"
						"tag tag_camera barrel  -500 0 -300  0 0 -90\n"
						"tag mount_tag -  -1000 0 0\n"
						"tag monster_offset -  -1000 0 0\n"
						"animation default\nanimation shoot frames 4\n"
						"initserver bbox (-400 0 -400) (400 1200 400)\n"
						"initserver viewoffset (0 1000 0)\n"
						"initserver vehiclelrbone turret\ninitserver vehicleudbone barrel\n";

struct VehicleGame : PlayerGame {
	VehicleGame() { host.frameMilliseconds = 50; }

	// With more lines for its model.
	CTechnics* Add(const std::string& lines, const QVec3& at = {0, 0, 0}) {
		const std::string file = "models/gun" + std::to_string(std::hash<std::string>()(lines)) + ".mif";
		folder.Write(file, GUN + lines);
		auto* gun = static_cast<CTechnics*>(g_pEM->Create(ET_TECHNICS));
		REQUIRE(gun);
		gun->origin = at;
		gun->room = 0;
		const std::string text = "model '" + file + "' name 'gun'";
		CScript settings;
		settings.LoadMemory(text.data(), i32(text.size()));
		gun->ReadPropertiesFromScript(&settings, nullptr);
		g_pEM->LinkToRooms(gun);
		return gun;
	}
	void Frames(i32 count) {
		for (i32 i = 0; i < count; i++) {
			for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
				if (g_pEM->GetEntityAt(index)->m_dwType == ET_TECHNICS) {
					g_pEM->WakeEntity(g_pEM->GetEntityAt(index), 0);
				}
			}
			host.RunFrame();
		}
	}
	CPlayer* Seat(CTechnics& vehicle) {
		CPlayer* player = Join();
		host.frameMilliseconds = 50;
		EventPtr mount = NewEvent(ET_ForceMount);
		mount->args.AddString(vehicle.m_pszName);
		player->Send(std::move(mount));
		return player;
	}
	i32 Count(i32 effect, i32 originator) const {
		i32 count = 0;
		for (const SentEffect& sent : game.recorder.effects) {
			count += sent.record.type == effect && sent.record.originator == originator;
		}
		return count;
	}
};

} // namespace

TEST_CASE("a barrel turns and rises, and shoots along itself") {
	VehicleGame game;
	CTechnics* gun = game.Add("initserver vehicleudbounds -45 60\n");
	CHECK(Distance(gun->m_vFireDir, {1, 0, 0}) < 0.01f);
	CHECK(gun->m_fUDBarrelOfs == doctest::Approx(100).epsilon(0.01));
	for (const QVec3& target : {QVec3{10000, 1000, -5000}, QVec3{10000, 6000, 5000}, QVec3{3000, 0, 0}}) {
		CAPTURE(target.z);
		gun->AIC_AimAtPoint(target, 0, false);
		for (i32 i = 0; i < 20; i++) {
			gun->m_fFrameTime = 0.05f;
			gun->Drive(nullptr);
		}
		// The line of the barrel goes through the point.
		const QVec3 start = gun->GetAttackOrigin();
		CHECK(PointLineDistance(target, start, start + gun->m_vFireDir * 10000) < 100);
		CHECK(gun->CanAimAt(target));
	}
	// The gun doesn't follow targets outside its limits.
	gun->AIC_AimAtPoint({0, 900, -10000}, 0, false);
	gun->m_fFrameTime = 1;
	gun->Drive(nullptr);
	CHECK(std::fabs(gun->m_fLR) <= 45);
	CHECK(!gun->CanAimAt({0, 900, -10000}));
	CHECK(IsAngleBetween(350, 300, 60));
	CHECK(!IsAngleBetween(180, 300, 60));

	// Its settings are checked.
	CTechnics* bad = game.Add(
		"initserver vehiclelrbounds 30 -30\ninitserver vehicleweapon spoon\ninitserver vehiclemountdistance 1 2\ninitserver side nobody\n");
	CHECK(bad->m_fLRMax == 179.99989f);
	CHECK(game.game.Printed("Weapon of type \"spoon\" can not be added to vicle"));
	CHECK(game.game.Printed("incorrect number of parameters in ET_VehicleMountDistance"));
	CHECK(bad->m_uSide == EAP_UNKNOWN);
	CHECK(bad->m_nParty == EAP_NEUTRAL);
}

TEST_CASE("the keys of a driver turn the body, and send off torpedoes") {
	VehicleGame game;
	CTechnics* boat = game.Add("initserver vehicletype vehicle\ninitserver vehiclephysparms 180 90 1 2 3\n");
	CPlayer* player = game.Seat(*boat);
	REQUIRE(boat->GetDriver() == player);
	CHECK(boat->m_nParty == player->m_nParty);
	game.Frames(2);
	UserCmd& input = game.host.GetClient(0).input;
	const f32 heading = boat->angles.heading;
	input.buttons = UB_LEFT;
	game.Frames(20);
	input.buttons = 0;
	game.Frames(1); // the keys reach it a frame late
	CHECK(boat->angles.heading - heading == doctest::Approx(47.25).epsilon(0.001));
	game.Frames(19);
	CHECK(boat->angles.heading - heading == doctest::Approx(90).epsilon(0.001));
	game.Frames(5);
	CHECK(boat->angles.heading - heading == doctest::Approx(90).epsilon(0.001));

	// The trigger counts once, the torpedo follows after 2 seconds, and the next one may be asked for 3 later.
	input.buttons = UB_FIRE;
	game.Frames(1);
	CHECK(boat->m_iTorpedoes == 3);
	game.Frames(39);
	const auto countTorpedoes = [] {
		i32 count = 0;
		for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
			count += g_pEM->GetEntityAt(index)->m_dwType == ET_PROJECTILE;
		}
		return count;
	};
	CHECK(countTorpedoes() == 0);
	game.game.recorder.Clear();
	game.Frames(2);
	CHECK(countTorpedoes() == 1);
	CHECK(std::count_if(game.game.recorder.effects.begin(), game.game.recorder.effects.end(),
	                    [](const SentEffect& sent) { return sent.record.type == EFX_UPDATE_COMPAS_DATA; }) == 1);
	game.Frames(9);
	CHECK(game.Count(EFX_UPDATE_TREADY_PROGRESS, 16) >= 1);
	input.buttons = 0;
	game.Frames(10);
	input.buttons = UB_FIRE;
	game.Frames(2);
	CHECK(boat->m_iTorpedoes == 3);
	input.buttons = 0;
	game.Frames(40);
	input.buttons = UB_FIRE;
	game.Frames(2);
	CHECK(boat->m_iTorpedoes == 2);
	input.buttons = 0;
	// However many commands he sends in a frame, the others are told once how far it has reloaded.
	game.game.recorder.Clear();
	for (i32 i = 0; i < 10; i++) {
		game.host.exports.pEntityManager->UserInput(0, &input);
	}
	game.Frames(1);
	CHECK(std::count_if(game.game.recorder.effects.begin(), game.game.recorder.effects.end(),
	                    [](const SentEffect& sent) { return sent.record.type == EFX_UPDATE_TREADY_PROGRESS; }) == 1);

	// When it is destroyed and leaves a wreck, the driver is thrown out.
	boat->m_uSide = EAP_NAZI;
	boat->m_iDestroyedModel = boat->nModel;
	PlayerGame::Hit(player, player, 0, MOD_FALL);
	const auto hit = [&](f32 damage, i32 mod) {
		EventPtr event = NewEvent(ET_InflictDamage);
		event->args.AddInt(NO_ENTITY);
		event->args.AddInt(NO_ENTITY);
		event->args.AddFloat(damage);
		event->args.AddInt(mod);
		boat->Send(std::move(event));
	};
	boat->m_fHealth = 100;
	hit(1000, MOD_MP40);
	hit(1000, MOD_ROCKET_SPLASH);
	hit(50, MOD_FLAMETHROWER);
	CHECK(boat->m_fHealth == doctest::Approx(95));
	hit(95, i32(MOD_ROCKET) | i32(MODF_HEADSHOT));
	CHECK(boat->IsDying());
	CHECK(!boat->GetDriver());
	CHECK(player->m_nVehicle.IsEmpty());
	CHECK(boat->m_nParty == EAP_NAZI);
	game.Frames(5);
}

TEST_CASE("shots strike the box of a vehicle without shapes, as it stands") {
	VehicleGame game;
	CTechnics* gun = game.Add("");
	game.Add("", {5000, 0, 5000});
	const auto getStruck = [](f32 x) {
		TraceResult hit = {};
		WeaponTraceLine(hit, nullptr, {x, 600, -3000}, {x, 600, 3000}, {});
		return hit.entity;
	};
	game.Frames(1);
	CHECK(getStruck(390) == gun->dwNumber);
	CHECK(getStruck(500) == NO_ENTITY);
	gun->SetEuler({0, 45, 0});
	game.Frames(1);
	CHECK(getStruck(500) == gun->dwNumber);
}

TEST_CASE("soldiers go round a parked vehicle, as it stands") {
	VehicleGame game;
	game.folder.Write(
		"lorry.cph",
		"mass 100 objects { box { name \"body\" mass 100 px 0 py 500 pz 0 ay 0 ap 0 ar 0 length 6000 height 1000 width 2000 } }");
	const std::string box = "initserver vehicletype vehicle\ninitserver bbox (-3000 0 -1000) (3000 1000 1000)\n";
	f32 x = 0;
	for (const std::string& lines : {box, box + "initserver loadphysicfile lorry\n"}) {
		CTechnics* lorry = game.Add(lines, {x += 20000, 0, 0});
		lorry->SetEuler({0, 90, 0});
		game.Frames(2);
		for (const f32 beside : {0.0f, 100.0f, 1500.0f}) {
			const QVec3 step = FindStepRoundVehicle({x - 1500, 0, 0}, {x + 1000 + beside, 0, 500});
			CHECK(Distance(step, {x - 1600, 0, 3600}) < 1);
		}
		const QVec3 atDoor = {x + 1100, 0, 500};
		CHECK(Distance(FindStepRoundVehicle({x + 1500, 0, 1000}, atDoor), atDoor) == 0);

		// Nobody plans a way round it while it is hidden.
		CHECK(lorry->m_LinkLocker.IsLocked());
		lorry->Send(MakeEvent(ET_Hide, "", 1));
		game.Frames(1);
		CHECK(!lorry->m_LinkLocker.IsLocked());
		lorry->Send(MakeEvent(ET_Hide, "", 0));
	}
}

TEST_CASE("a vehicle can be made when there is no memory for the physics world") {
	SampleFolder folder;
	TestGame game;
	REQUIRE(!g_pPhysicThread);
	static constexpr char TEXT[] = "model 'models/mifs/objects/car.mif'";
	CScript settings;
	settings.LoadMemory(TEXT, sizeof TEXT - 1);
	CEntity* car = g_pEM->Create(ET_TECHNICS);
	car->ReadPropertiesFromScript(&settings, nullptr);
	CHECK(car->m_pModel);
}

TEST_CASE("a gun fires on while no command of its gunner arrives") {
	i32 shots[2];
	for (i32 period : {1, 3}) {
		VehicleGame game;
		CTechnics* gun = game.Add("initserver vehicleweapon mg42\n");
		game.Seat(*gun);
		game.Frames(40);
		Client& client = game.host.GetClient(0);
		client.input.buttons = UB_FIRE;
		const i32 before = gun->GetCurrentWeapon()->GetAmmo();
		for (i32 frame = 1; frame <= 30; frame++) {
			client.bot = frame % period != 0; // the host sends no commands for a bot
			game.Frames(1);
		}
		shots[period / 3] = before - gun->GetCurrentWeapon()->GetAmmo();
	}
	CHECK(shots[0] > 10);
	CHECK(std::abs(shots[0] - shots[1]) <= 2);
}

TEST_CASE("a gun that nobody mans fights for its party") {
	for (const bool isNeutral : {false, true}) {
		CAPTURE(isNeutral);
		VehicleGame game;
		CTechnics* gun = game.Add(std::string("initserver vehicleweapon mg42\n") + (isNeutral ? "" : "initserver side nazi\n"));
		REQUIRE(gun->GetCurrentWeapon());
		CPlayer* enemy = game.Join();
		game.host.frameMilliseconds = 50;
		const auto watch = [&](const QVec3& place, i32 frames) {
			enemy->SetOrigin(place);
			enemy->m_fHealth = 100000;
			game.game.recorder.Clear();
			for (i32 i = 0; i < frames; i++) {
				gun->DetectEnemy(enemy);
				game.Frames(1);
			}
		};
		watch({5000, 10, -8660}, 10); // 60 degrees aside
		CHECK(!gun->AIR_GetEnemyPtr());
		CHECK(gun->m_fLR == 0);
		watch({8660, 10, -5000}, 6); // 30 degrees
		CHECK((gun->AIR_GetEnemyPtr() == enemy) == !isNeutral);
		CHECK(gun->m_fLR == doctest::Approx(isNeutral ? 0 : 30).epsilon(0.1));
		watch({8660, 10, -5000}, 60);
		i32 shots = 0;
		for (const SentEffect& sent : game.game.recorder.effects) {
			shots += sent.record.type == EFX_BULLET_TRACER || sent.record.type == EFX_BULLET_HIT;
		}
		CHECK((shots > 0) == !isNeutral);
	}
}

TEST_CASE("a driver looks through the camera, which sways on a vehicle and can be calmed") {
	VehicleGame game;
	CTechnics* gun = game.Add("");
	CPlayer* player = game.Seat(*gun);
	game.Frames(2);
	QMatrix4 camera;
	REQUIRE(gun->GetTagMatrixByName("tag_camera", camera, false));
	CHECK(Distance(player->m_vViewOrigin, MatrixGetTranslation(camera)) < 1);

	// A player who gets on a manned gun replaces its gunner.
	CPlayer* other = game.Join(1);
	game.host.frameMilliseconds = 50;
	other->MountVehicle(gun->dwNumber);
	CHECK(gun->GetDriver() == other);
	CHECK(player->m_nVehicle.IsEmpty());

	CTechnics* boat = game.Add("initserver vehicletype vehicle\n", {20000, 0, 0});
	player->MountVehicle(boat->dwNumber);
	REQUIRE(boat->GetDriver() == player);
	REQUIRE(boat->GetTagMatrixByName("tag_camera", camera, false));
	f32 highest = 0, farthest = 0;
	for (i32 i = 0; i < 400; i++) {
		game.Frames(1);
		const QVec3 way = player->m_vViewOrigin - MatrixGetTranslation(camera);
		highest = std::max(highest, std::fabs(way.y));
		farthest = std::max(farthest, std::fabs(way.z));
	}
	CHECK(highest == doctest::Approx(1000).epsilon(0.01));
	CHECK(farthest == doctest::Approx(1500).epsilon(0.01));

	// The filter removes shaking, but follows a steady movement.
	CViewFilter filter;
	filter.m_nPlaceInterval = 9;
	CHECK(!filter.IsOn());
	filter.m_nPlaceInterval = filter.m_nLagInterval = 10;
	filter.m_fPlaceWeight = 1;
	filter.Reset({}, {});
	f32 shaken = 0, lag = 0;
	for (u32 now = 10; now < 3000; now += 10) {
		const f32 place = f32(now), shake = now / 10 % 2 ? 50.0f : -50.0f;
		QVec3 position = {place + shake, 0, 0};
		QEuler view = {0, 30 + shake / 10, 0};
		filter.Apply({now}, {0, shake / 10, 0}, position, view);
		if (now > 2000) {
			shaken = std::max(shaken, std::fabs(position.x - place));
			lag = std::max(lag, std::fabs(WrapDegreesSigned(view.heading - 30)));
		}
	}
	CHECK(shaken < 20);
	CHECK(lag < 1);

	// After a quick turn by more than a half circle it rests where the body points.
	QEuler view;
	for (u32 step = 0; step < 100; step++) {
		const f32 heading = 10 * std::min(f32(step), 50.0f);
		QVec3 position;
		view = {0, heading, 0};
		filter.Apply({3000 + step * 10}, {0, heading, 0}, position, view);
	}
	CHECK(std::fabs(WrapDegreesSigned(view.heading - 500)) < 1);
}

TEST_CASE("a calmed view comes to rest where the body points, with one bone for both angles") {
	VehicleGame game;
	CTechnics* gun = game.Add("initserver vehicleudbone turret\ninitserver vehiclecamerasmoothtime 50 0 0.3 1\n");
	CPlayer* player = game.Seat(*gun);
	REQUIRE(gun->GetDriver() == player);
	game.Frames(5);
	const f32 before = player->m_aViewAngles.heading;
	gun->SetEuler({0, 20, 0});
	game.Frames(80); // more than the view remembers
	CHECK(std::fabs(WrapDegreesSigned(player->m_aViewAngles.heading - before - 20)) < 1);
	CHECK(std::fabs(WrapDegreesSigned(gun->aBoneController[1].heading - gun->m_fLR)) < 1);
}

TEST_CASE("a bone that is named while the barrel is turned turns with it") {
	VehicleGame game;
	CTechnics* gun = game.Add("");
	gun->m_fLR = 30;
	game.Frames(2);
	EventPtr event = NewEvent(ET_VehicleUDBone);
	event->args.AddString("vehicleudbone");
	event->args.AddString("turret");
	gun->Send(std::move(event));
	game.Frames(2);
	CHECK(gun->aBoneController[1].heading == doctest::Approx(30));
}
