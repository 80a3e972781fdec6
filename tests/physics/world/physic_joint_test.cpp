#include <doctest/doctest.h>

#include <cmath>

#include "engine/math/angles.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/objects/physic_geom_record.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/systems/physic_system.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/physics/world/physic_files.h"
#include "tests/physics/world/physic_game.h"

using namespace physics;

// A box of wood that stands alone in the yard.
static CSimplePhysic* MakeBox(const QVec3& at, const QVec3& sizes, f32 mass = 1) {
	auto* box = static_cast<CSimplePhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
	REQUIRE(box);
	box->room = 0;
	box->origin = at;
	box->m_nGeomType = PSH_BOX;
	box->MakeGeom(sizes);
	box->m_fMass = mass;
	g_pEM->LinkToRooms(box);
	box->BuildBody(true);
	return box;
}

static dxJoint* Build(const PhysicJointDesc& desc, dxJoint** second = nullptr) {
	PhysicJointBuild build;
	CPhysicSystem::TransformJointDesc(build, desc, IDENTITY_MATRIX);
	return CPhysicSystem::CopyJointParams(g_pPhysicThread->m_pWorld, build, nullptr, second);
}

TEST_CASE("a door stops where its hinge says") {
	PhysicGame game;
	const CSimplePhysic* door = MakeBox({500, 3000, 0}, {1000, 2000, 50}, 25);
	PhysicJointDesc desc;
	desc.type = PJT_HINGE;
	desc.anchor = {0, 3000, 0};
	desc.axis1 = {90, 0, 0}; // upright
	desc.lostop1 = 30;
	desc.histop1 = 45;
	desc.force = 500;
	desc.body1 = door->dwNumber;
	dxJoint* friction = nullptr;
	dxJoint* hinge = Build(desc, &friction);
	REQUIRE(hinge);
	REQUIRE(friction);
	const f32 low = dJointGetHingeParam(hinge, dParamLoStop), high = dJointGetHingeParam(hinge, dParamHiStop);
	CHECK(low == doctest::Approx(-0.5236).epsilon(0.0001));
	CHECK(high == doctest::Approx(0.7854).epsilon(0.0001));
	CHECK(dJointGetAMotorNumAxes(friction) == 1);
	CHECK(dJointGetAMotorParam(friction, dParamFMax) == doctest::Approx(0.05));
	CHECK((hinge->flags & dJOINT_WAKEONDETACH) != 0);

	f32 least = 0, most = 0;
	for (f32 speed : {2.0f, -2.0f}) {
		dBodyEnable(door->m_pBody);
		dBodySetAngularVel(door->m_pBody, 0, speed, 0);
		dBodySetLinearVel(door->m_pBody, 0, 0, -0.5f * speed);
		for (i32 step = 0; step < 150; step++) {
			game.Frame(10);
			const f32 angle = dJointGetHingeAngle(hinge);
			least = std::min(least, angle);
			most = std::max(most, angle);
		}
	}
	CHECK(most > high - 0.02f);
	CHECK(most < high + 0.02f);
	CHECK(least < low + 0.02f);
	CHECK(least > low - 0.02f);
}

TEST_CASE("the rows of each type of joint") {
	PhysicGame game;
	const CSimplePhysic* first = MakeBox({0, 3000, 0}, {500, 500, 500});
	const CSimplePhysic* second = MakeBox({1000, 3000, 0}, {500, 500, 500});
	const struct {
		i32 type;
		dJointType made;
		dJointType motor;  // with friction
		dJointType always; // and without
	} cases[] = {
		{1, dJointTypeBall, dJointTypeAMotor, dJointTypeNone},   {2, dJointTypeHinge, dJointTypeAMotor, dJointTypeNone},
		{3, dJointTypeSlider, dJointTypeSlider, dJointTypeNone}, {4, dJointTypeUniversal, dJointTypeAMotor, dJointTypeNone},
		{5, dJointTypeHinge2, dJointTypeNone, dJointTypeNone},   {6, dJointTypeFixed, dJointTypeNone, dJointTypeNone},
		{7, dJointTypeBall, dJointTypeNone, dJointTypeNone},     {8, dJointTypeMotion, dJointTypeForcevelocity, dJointTypeForcevelocity},
		{9, dJointTypePoint, dJointTypeNone, dJointTypeNone},    {10, dJointTypeFarkop, dJointTypeNone, dJointTypeNone},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.type);
		PhysicJointDesc desc;
		desc.type = entry.type;
		desc.axis2 = {0, 90, 0};
		desc.body1 = first->dwNumber;
		desc.body2 = second->dwNumber;
		for (const dJointType motor : {entry.always, entry.motor}) {
			dxJoint* other = nullptr;
			dxJoint* joint = Build(desc, &other);
			REQUIRE(joint);
			CHECK(dJointGetType(joint) == entry.made);
			CHECK((joint->flags & dJOINT_WAKEONDETACH) != 0);
			CHECK((other ? dJointGetType(other) : dJointTypeNone) == motor);
			dJointDestroy(joint);
			if (other) {
				dJointDestroy(other);
			}
			desc.force = 10;
		}
	}
	PhysicJointDesc desc;
	desc.body1 = first->dwNumber;
	CHECK_FALSE(Build(desc)); // no type
	desc.type = PJT_BALL;
	desc.body1 = MAX_ENTITIES - 1;
	CHECK_FALSE(Build(desc)); // no such entity
	desc.body2 = second->dwNumber;
	const dxJoint* toWorld = Build(desc);
	REQUIRE(toWorld);
	CHECK(dJointGetBody(toWorld, 0) == second->m_pBody);
	CHECK_FALSE(dJointGetBody(toWorld, 1));

	// Open stops of a slider are a number like any other.
	desc.type = PJT_SLIDER;
	desc.lostop1 = 0.5f;
	dxJoint* slider = Build(desc);
	CHECK(dJointGetSliderParam(slider, dParamLoStop) == -0.5f);
	CHECK(dJointGetSliderParam(slider, dParamHiStop) == NO_STOP);
}

TEST_CASE("a ball joint with stops gives its axes the stops 1, 3 and 2") {
	PhysicGame game;
	const CSimplePhysic* first = MakeBox({0, 3000, 0}, {500, 500, 500});
	const CSimplePhysic* second = MakeBox({1000, 3000, 0}, {500, 500, 500});
	PhysicJointDesc desc;
	desc.type = PJT_BALL_STOPS;
	desc.axis2 = {0, 90, 0};
	desc.histop1 = 10, desc.histop2 = 20, desc.histop3 = 30;
	desc.lostop2 = 40;
	desc.body1 = first->dwNumber;
	desc.body2 = second->dwNumber;
	REQUIRE(Build(desc));
	dxJoint* motor = nullptr;
	for (i32 i = 0; i < dBodyGetNumJoints(first->m_pBody); i++) {
		dxJoint* joint = dBodyGetJoint(first->m_pBody, i);
		motor = dJointGetType(joint) == dJointTypeAMotor ? joint : motor;
	}
	REQUIRE(motor);
	const f32 degree = f32(RADIANS_PER_DEGREE);
	CHECK(dJointGetAMotorParam(motor, dParamHiStop) == doctest::Approx(10 * degree));
	CHECK(dJointGetAMotorParam(motor, dParamHiStop + dParamGroup) == doctest::Approx(30 * degree));
	CHECK(dJointGetAMotorParam(motor, dParamHiStop + 2 * dParamGroup) == doctest::Approx(20 * degree));
	CHECK(dJointGetAMotorParam(motor, dParamLoStop + 2 * dParamGroup) == doctest::Approx(-40 * degree));
	CHECK(dJointGetAMotorParam(motor, dParamLoStop) == doctest::Approx(-NO_STOP * degree));
}

TEST_CASE("descriptions carried into the world") {
	const QMatrix4 frame = [] {
		QMatrix4 turned = Matrix4FromMatrix3(AxesFromAngles({0, 90, 0}));
		MatrixSetTranslation(turned, {0, 100, 0});
		return turned;
	}();
	PhysicJointDesc desc;
	desc.anchor = {10, 0, 0};
	PhysicJointBuild build;
	desc.type = PJT_HINGE;
	CPhysicSystem::TransformJointDesc(build, desc, frame);
	CHECK(Distance(build.desc.anchor, {0, 100, -10}) < 0.001f);
	CHECK(Distance(build.direction1, {0, 0, -1}) < 0.001f);
	CHECK(VectorLength(build.direction2) == 0);
	desc.type = PJT_SLIDER; // goes by its axis alone
	CPhysicSystem::TransformJointDesc(build, desc, frame);
	CHECK(build.desc.anchor == desc.anchor);
	desc.axis2 = desc.axis1 = {30, 0, 0};
	for (const i32 type : {PJT_UNIVERSAL, PJT_HINGE2, PJT_BALL_STOPS}) {
		CAPTURE(type);
		desc.type = type;
		CPhysicSystem::TransformJointDesc(build, desc, frame);
		CHECK(VectorLength(build.direction2) == doctest::Approx(1));
		CHECK(std::abs(Dot(build.direction1, build.direction2)) < 0.001f); // else the joint would throw its objects about
	}
}

// --- Joint entities

// A hook that can move two metres in a second, by itself or with its crane, a crate under it and, on request, another one above.
struct HookGame : PhysicGame {
	static std::string MakeLevel(const std::string& joint, bool twoCrates, bool onCrane) {
		const std::string moves = "animation default\nanimation move frames 31 rate 30\nkey 0  0 0 0\nkey last  2000 0 0\n";
		std::string level = "object hook 200\nat 0 3000 0\n" + (onCrane ? "parent 203\n" : moves) +
		                    "properties\nentity_type physicjoint\n" + joint + "\nend\n" + Crate("low", 201, 2500, 1);
		if (onCrane) {
			level += "object crane 203\nat 0 5000 0\n" + moves + "properties\nentity_type custom\nend\n";
		}
		return twoCrates ? level + Crate("high", 202, 3500, 2) : level;
	}
	static std::string Crate(const std::string& name, i32 id, i32 height, i32 side) {
		return "object " + name + " " + std::to_string(id) + "\nat 0 " + std::to_string(height) +
		       " 0\nproperties\nentity_type simplephysic\nmodel 'crate'\nname '" + name + "'\njointedby 200 " + std::to_string(side) +
		       "\nend\n";
	}

	explicit HookGame(const std::string& joint, bool twoCrates = false, bool onCrane = false)
		: PhysicGame(
			  SURFACES, MakeLevel(joint, twoCrates, onCrane),
			  {{"models/crate", "bounds -250 -250 -250  250 250 250\ninitserver loadphysicfile crate\ninitserver jointoverforce 50\n"},
	           {"crate.cph", ShapesText(20, BoxText({0, 0, 0}, {500, 500, 500}))}}) {}

	template <class T>
	T* Find(const char* name) {
		const i32 index = g_pEM->FindEntityIndexByName(name);
		return static_cast<T*>(g_pEM->GetEntityAt(index));
	}
	CPhysicJoint* Hook() { return Find<CPhysicJoint>("hook"); }
	void Switch(bool on) {
		EventPtr event = NewEvent(ET_Active);
		event->args.AddInt(on);
		Hook()->Send(std::move(event));
	}
	// The whole way, and a little longer.
	void MoveHook(i32 milliseconds, const char* mover = "hook") {
		Frame(20);
		Find<CEntity>(mover)->SetAnim("move", 0);
		for (i32 time = 0; time < milliseconds; time += 20) {
			Frame(20);
		}
	}
};

TEST_CASE("a hook takes a crate along") {
	bool onCrane = false;
	SUBCASE("") {}
	SUBCASE("as its crane moves") {
		onCrane = true;
	}
	HookGame game("jointtype ball", false, onCrane);
	CPhysicJoint* hook = game.Hook();
	REQUIRE(hook);
	CHECK(hook->m_Desc.type == PJT_POINT);
	REQUIRE(hook->m_pJoint);
	const CSimplePhysic* crate = game.Find<CSimplePhysic>("low");
	REQUIRE(crate);
	game.MoveHook(1100, onCrane ? "crane" : "hook");
	CHECK(Distance(hook->origin, {2000, 3000, 0}) < 1);
	dVector3 held;
	dPointToWorld(crate->m_pBody, static_cast<dxJointPoint*>(hook->m_pJoint)->anchor, held);
	CHECK(Distance(ToGame({held[0], held[1], held[2]}), hook->origin) < 5);
}

TEST_CASE("a crate that sleeps on its hook falls when that lets go") {
	HookGame game("jointtype hinge");
	const CSimplePhysic* crate = game.Find<CSimplePhysic>("low");
	for (i32 frame = 0; frame < 500 && dBodyIsEnabled(crate->m_pBody); frame++) {
		game.Frame(20);
	}
	CHECK_FALSE(dBodyIsEnabled(crate->m_pBody));
	game.Switch(false);
	for (i32 frame = 0; frame < 75; frame++) {
		game.Frame(20);
	}
	CHECK(crate->origin.y < 500);
}

static void Push(CPhysic& crate, f32 strength) {
	EventPtr event = NewEvent(ET_PushPhysics);
	event->args.AddInt(0);
	event->args.AddFloat(strength);
	event->args.AddVector(crate.origin);
	event->args.AddVector(crate.origin - QVec3{1000, 0, 0});
	crate.Send(std::move(event));
}

TEST_CASE("a crate that is torn off ends its joint") {
	HookGame game("jointtype ball", true);
	const TEntityRef hook = game.Hook()->GetRef();
	CSimplePhysic *low = game.Find<CSimplePhysic>("low"), *high = game.Find<CSimplePhysic>("high");
	CHECK(game.Hook()->m_Desc.type == PJT_BALL); // two objects have nothing to follow
	CHECK(dBodyGetNumJoints(low->m_pBody) == 1);
	CHECK(dBodyGetNumJoints(high->m_pBody) == 1);

	REQUIRE(g_pLuaScript->DoBuffer("calls = ''\nfunction OnJointDetached_high(entity, other) calls = calls .. 'high' end\n"
	                               "function OnJointDetached_low(entity, other) calls = calls .. 'low' end",
	                               "test") == LS_DONE);
	high->Send(NewEvent(ET_EnableLuaCallback)); // the other one doesn't ask for it
	game.Frame(20);
	Push(*low, 40);
	CHECK(dBodyGetNumJoints(low->m_pBody) == 1);
	Push(*low, 60);
	CHECK(std::string(g_pLuaScript->GetGlobal("calls").ToString()) == "high");
	CHECK(dBodyGetNumJoints(low->m_pBody) == 0);
	CHECK(dBodyGetNumJoints(high->m_pBody) == 0);
	for (i32 frame = 0; frame < 80; frame++) {
		game.Frame(20);
	}
	CHECK_FALSE(hook.Get());
	CHECK(high->m_pJointHandlers != nullptr); // names an entity that is gone,
	Push(*high, 60);                          // which does no harm
}

TEST_CASE("the library's end of a joint is that of its entity") {
	HookGame game("jointtype fixed");
	CPhysicJoint* hook = game.Hook();
	CHECK(hook->m_Desc.type == PJT_MOTION);
	REQUIRE(hook->m_pJoint);
	REQUIRE(hook->m_pSecondJoint);
	dJointDestroy(hook->m_pSecondJoint);
	CHECK_FALSE(hook->m_pSecondJoint);
	CHECK((hook->m_dwState & ESB_DELETED) == 0);
	dJointDestroy(hook->m_pJoint);
	CHECK_FALSE(hook->m_pJoint);
	CHECK((hook->m_dwState & ESB_DELETED) != 0);
}

TEST_CASE("a fixed crate keeps its place beside the model") {
	HookGame game("jointtype fixed hardfix");
	const CSimplePhysic* crate = game.Find<CSimplePhysic>("low");
	game.Frame(20);
	CHECK(Distance(crate->origin, {0, 2500, 0}) < 0.1f);
	game.MoveHook(1500);
	CHECK(Distance(ToGame({crate->m_pBody->pos[0], crate->m_pBody->pos[1], crate->m_pBody->pos[2]}), {2000, 2500, 0}) < 5);
	// Held fast, it is shown right where the model has it.
	CHECK(Distance(crate->origin, {2000, 2500, 0}) < 0.1f);

	game.Switch(false);
	for (i32 frame = 0; frame < 75; frame++) {
		game.Frame(20);
	}
	CHECK(crate->origin.y < 500);
}

TEST_CASE("a saved hook takes its crate along") {
	HookGame game("jointtype fixed ragdollbody1 'any'");
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.MoveHook(500);
	REQUIRE(game.host.Save("hook") == "");
	game.Hook()->Delete();
	REQUIRE(game.host.Load("hook") == "");
	const CPhysicJoint* hook = game.Hook();
	REQUIRE(hook);
	CHECK(hook->m_Desc.type == PJT_MOTION);
	CHECK(std::string(hook->m_pszPart1) == "any");
	CHECK_FALSE(IsSet(hook->m_Desc.cfm));
	REQUIRE(hook->m_pJoint);
	const CSimplePhysic* crate = game.Find<CSimplePhysic>("low");
	CHECK(dJointGetBody(hook->m_pJoint, 0) == crate->m_pBody);
	for (i32 frame = 0; frame < 60; frame++) {
		game.Frame(20);
	}
	CHECK(Distance(crate->origin, {2000, 2500, 0}) < 5);
}

TEST_CASE("settings and links of joint entities") {
	SUBCASE("parameters, whatever their order") {
		HookGame game("stop_cfm 0.5\ncfm 0.25\nswitched off\nlow 30\nfriction 7\njointtype hinge");
		CPhysicJoint* hook = game.Hook();
		CHECK(hook->m_Desc.cfm == 0.25f);
		CHECK(hook->m_Desc.stop_cfm == 0.5f);
		CHECK(hook->m_Desc.lostop1 == 30);
		CHECK(hook->m_Desc.histop1 == NO_STOP);
		CHECK_FALSE(IsSet(hook->m_Desc.erp));
		REQUIRE(hook->m_pJoint);
		REQUIRE(hook->m_pSecondJoint);
		CHECK_FALSE(dJointIsEnabled(hook->m_pJoint));
		CHECK_FALSE(dJointIsEnabled(hook->m_pSecondJoint));
		game.Switch(true);
		CHECK(dJointIsEnabled(hook->m_pJoint));
		CHECK(dJointIsEnabled(hook->m_pSecondJoint));
	}
	SUBCASE("the second axis turns with the joint") {
		PhysicGame game;
		auto* joint = static_cast<CPhysicJoint*>(g_pEM->Create(ET_PHYSICJOINT));
		REQUIRE(joint);
		joint->angles = {0, 45, 0};
		for (const std::string text : {"jointtype universal\naxis_aux 0 0 1", "jointtype universal"}) {
			joint->m_Desc.axis2 = {};
			CScript settings;
			settings.LoadMemory(text.data(), i32(text.size()));
			joint->ReadPropertiesFromScript(&settings, nullptr);
			CHECK(Distance(AngleForward(joint->m_Desc.axis2), AngleSideVector(joint->angles)) < 0.001f);
		}
	}
	SUBCASE("an unknown type makes no joint") {
		HookGame game("jointtype glue");
		CHECK(game.game.Printed("Invalid joint type glue"));
		CHECK((game.Hook()->m_dwState & ESB_DELETED) != 0);
	}
	SUBCASE("a wheel needs two objects, but holds to the world") {
		HookGame game("jointtype hinge2");
		CHECK(game.game.Printed("Error. Hinge2 connected to one body."));
		CHECK(game.Hook()->m_pJoint);
	}
	SUBCASE("a part without an object") {
		HookGame game("jointtype ball ragdollbody2 'lid'");
		CHECK(game.game.Printed("has body part name 2 'lid', but has no jointed body"));
		CHECK((game.Hook()->m_dwState & ESB_DELETED) != 0);
	}
	SUBCASE("one object for each side") {
		HookGame game("jointtype ball");
		CPhysicJoint* hook = game.Hook();
		const auto link = [hook](i32 entity, i32 side) {
			EventPtr event = NewEvent(ET_AddToTriggerList);
			event->args.AddInt(entity);
			event->args.AddInt(side);
			hook->Send(std::move(event));
		};
		const i32 crate = hook->m_Desc.body1;
		link(crate, 1);
		CHECK(game.game.Printed("Error: Greater two objects is linked to joint"));
		link(crate, 3);
		CHECK(game.game.Printed("Error: bad link mode for joint"));
		link(hook->dwNumber, 2);
		CHECK(game.game.Printed("Error: Non-physic"));
		CHECK(hook->m_Desc.body2 == -1);
	}
}
