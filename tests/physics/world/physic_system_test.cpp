#include <doctest/doctest.h>

#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/objects/composite_physic.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/systems/physic_system.h"
#include "tests/physics/world/physic_files.h"
#include "tests/physics/world/physic_game.h"

using namespace physics;

static std::vector<CPhysic*> FindPhysics() {
	std::vector<CPhysic*> found;
	for (CEntity* entity : g_pEM->m_Entities) {
		if ((entity->m_dwType & (ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) && !(entity->m_dwState & ESB_DELETED)) {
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

// A body of two shapes, one of a lone sphere, and one of none.
static std::string MakeMixedSystem() {
	const std::string pair = ShapesText(4, BoxText({-100, 0, 0}, {100, 100, 100}) + BoxText({100, 0, 0}, {100, 100, 100}));
	return SystemText(BodyText(0, "pair", {0, 0, 0}, "contents { " + pair + " }") +
	                      BodyText(1, "single", {400, 0, 0}, "contents { " + ShapesText(12, SphereText(50)) + " }") +
	                      BodyText(2, "none", {800, 0, 0}, "contents { }"),
	                  JointText(0, 1) + JointText(1, 2));
}

TEST_CASE("one file as a construction and as a jointed system") {
	PhysicGame game;
	game.folder.Write("mixed.psy", MakeMixedSystem());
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

	// A sphere can't stand alone.
	game.host.recorder.Clear();
	CPhysicSystem::Spawn("mixed", 0, {5000, 2000, 0}, {}, nullptr);
	parts = FindPhysics();
	REQUIRE(parts.size() == 3);
	CHECK(parts[2]->m_dwType == ET_COMPOSITEPHYSIC);
	CHECK(parts[2]->m_pBody != body);
	CHECK(CountLines(game.game, "Warning: JOINT 0 - body2 not exist") == 1);
	CHECK(CountLines(game.game, "Warning: JOINT 1 - body1 not exist") == 1);
}

// Three boards, one on the other; the lowest is fixed to the ground. The level may place joints at them.
struct FenceGame : PhysicGame {
	static constexpr f32 STRENGTH = 100;

	explicit FenceGame(const std::string& objects = "", const std::string& settings = "")
		: PhysicGame(SURFACES,
	                 objects +
	                     "object fence 210\nat 0 0 0\nproperties\nentity_type construction\n"
	                     "psy_filename 'd:\\game\\models\\fence.psy'\n" +
	                     settings + "\nend\n",
	                 {{"models/fence.psy", MakeFence()}}) {}

	static std::string MakeFence() {
		const std::string whole = BoxText({0, 0, 0}, {1000, 500, 100});
		const std::string halves = BoxText({-250, 0, 0}, {500, 500, 100}) + BoxText({250, 0, 0}, {500, 500, 100});
		const auto board = [](i32 number, const char* name, const std::string& shapes, const char* more = "") {
			return BodyText(number, name, {0, 250.0f + 500.0f * f32(number), 0},
			                more + ("overforce 100 gradualcollapse false contents { " + ShapesText(9, shapes) + " }"));
		};
		return SystemText(board(0, "foot", whole, "ground true ") + board(1, "middle", whole) + board(2, "top", halves),
		                  JointText(0, 1) + JointText(1, 2));
	}

	template <class T = CPhysic>
	T* Find(const std::string& name) {
		return static_cast<T*>(g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(name.c_str())));
	}
	void Hit(CPhysic& board, f32 strength) {
		EventPtr event = NewEvent(ET_PushPhysics);
		event->args.AddInt(0);
		event->args.AddFloat(strength);
		event->args.AddVector(board.origin);
		event->args.AddVector(board.origin - QVec3{0, 0, 1000});
		board.Send(std::move(event));
	}
	void Frames(i32 count) {
		for (i32 i = 0; i < count; i++) {
			Frame(20);
		}
	}
};

// The foot still stands, and the other parts are on the ground as separate objects.
static void CheckBroken(FenceGame& game) {
	CPhysic *foot = game.Find("fence_foot"), *middle = game.Find("fence_middle"), *top = game.Find("fence_top");
	CHECK_FALSE(foot->IsDetached());
	CHECK(Distance(foot->origin, {0, 250, 0}) < 1);
	for (CPhysic* board : {middle, top}) {
		CHECK(board->IsDetached());
		CHECK(board->m_pBody != foot->m_pBody);
		CHECK(board->dwSelfNumber == board->dwNumber);
		CHECK(board->origin.y > 40);
	}
	CHECK(top->m_pBody != middle->m_pBody);
	CHECK(middle->origin.y < 200);
	CHECK(top->origin.y < 600); // it may lean on the others
}

TEST_CASE("a fence breaks in the middle") {
	FenceGame game;
	CPhysic *foot = game.Find("fence_foot"), *middle = game.Find("fence_middle");
	REQUIRE(foot);
	game.Hit(*middle, 2 * FenceGame::STRENGTH);
	game.Frames(10);
	CHECK(middle->m_pBody == foot->m_pBody);
	CHECK(middle->dwSelfNumber == foot->dwNumber);

	game.Hit(*middle, 4 * FenceGame::STRENGTH);
	game.Frames(200);
	CheckBroken(game);
}

TEST_CASE("a joint entity goes with the part that it names") {
	FenceGame game("object hook 200\nat 0 1500 0\nproperties\nentity_type physicjoint\njointtype ball\nragdollbody1 'top'\nend\n"
	               "object weight 201\nat 0 2000 0\nproperties\nentity_type simplephysic\nname 'weight'\njointedby 200 2\nend\n",
	               "jointedby 200 1");
	CPhysic *top = game.Find("fence_top"), *weight = game.Find("weight");
	const CPhysicJoint* hook = game.Find<CPhysicJoint>("hook");
	REQUIRE(hook->m_pJoint);
	CHECK(hook->m_Desc.body1 == top->dwNumber);
	CHECK(hook->GetLinkSide(*top) == 1);
	const dxJoint* joint = hook->m_pJoint;
	game.Hit(*game.Find("fence_middle"), 4 * FenceGame::STRENGTH);
	game.Frames(5);
	CHECK(top->IsDetached());
	CHECK(hook->m_pJoint == joint);
	CHECK(dJointGetBody(joint, 0) == top->m_pBody);
	CHECK(dJointGetBody(joint, 1) == weight->m_pBody);
}

TEST_CASE("a fence that comes later, or is only for show") {
	for (const char* option : {"hide", "fake"}) {
		CAPTURE(std::string(option));
		FenceGame game("", option);
		CPhysic *foot = game.Find("fence_foot"), *top = game.Find("fence_top");
		REQUIRE(foot);
		const bool hidden = option[0] == 'h';
		dxSpace* construction = dBodyGetConstructionParams(foot->m_pBody);
		CHECK(dBodyIsFrozen(foot->m_pBody));
		CHECK(bool(dGeomGetSpace(construction)) != hidden);
		CHECK(bool(top->dwFlags & EF_HIDDEN) == hidden);
		game.Hit(*top, 9 * FenceGame::STRENGTH);
		game.Frames(5);
		CHECK_FALSE(top->IsDetached());

		EventPtr show = NewEvent(ET_Hide);
		show->args.AddInt(-1);
		show->args.AddInt(0);
		foot->Send(std::move(show));
		CHECK(dGeomGetSpace(construction) == g_pEM->m_Rooms[0].m_pSpace);
		CHECK((top->dwFlags & EF_HIDDEN) == 0);
		game.Hit(*top, 9 * FenceGame::STRENGTH);
		game.Frames(5);
		CHECK(top->IsDetached());
	}
}

TEST_CASE("a fence that is saved in its fall goes on falling") {
	FenceGame game;
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.Hit(*game.Find("fence_middle"), 4 * FenceGame::STRENGTH);
	game.Frames(20);
	const QVec3 top = game.Find("fence_top")->origin;
	CHECK(top.y < 1230);
	CHECK(top.y > 700);
	REQUIRE(game.host.Save("fall") == "");
	game.Frames(200);
	CheckBroken(game);
	REQUIRE(game.host.Load("fall") == "");
	CHECK(Distance(game.Find("fence_top")->origin, top) < 50);
	game.Frames(200);
	CheckBroken(game);
}
