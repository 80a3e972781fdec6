#include "game/physics/joints/physic_joint.h"
#include "tests/physics/world/crate.h"

using namespace physics;

namespace {

struct Shelf : CrateGame {
	Shelf() {
		dWorldSetGravity(Thread().m_pWorld, 0, 0, 0);
		parts = AddRow({-750, 5000, 0}, 4, 100);
		Frame(16);
	}
	// The parts in the order of the chain.
	static std::vector<CPhysic*> Chain(CPhysic* master) {
		std::vector<CPhysic*> chain;
		for (CPhysic* part = master; part; part = part->GetLinkedPhysic()) {
			chain.push_back(part);
		}
		return chain;
	}
	static void Hide(CPhysic* part, bool hide) {
		EventPtr event = NewEvent(ET_Hide);
		event->args.AddInt(-1);
		event->args.AddInt(hide);
		CHECK(part->Send(std::move(event)));
	}

	std::vector<CPhysic*> parts;
};

} // namespace

TEST_CASE("clients see a construction as its master") {
	Shelf game;
	auto& parts = game.parts;
	CHECK(game.Chain(parts[0]) == std::vector<CPhysic*>{parts[0], parts[1], parts[2], parts[3]});
	for (CPhysic* part : parts) {
		CHECK(part->dwSelfNumber == parts[0]->dwNumber);
		CHECK(part->IsMaster() == (part == parts[0]));
	}
	CHECK(parts[2]->origin.x == doctest::Approx(250));
	CHECK(parts[2]->origin.y == doctest::Approx(5000));

	SUBCASE("a part that breaks off stands for itself, and what hung on it makes another one") {
		// The limit is three times that strength, and the kick factor of the push doesn't count.
		parts[1]->m_fBulletKickMass = 0.001f;
		parts[1]->m_nDetachSpread = 4000;
		game.Push(parts[1], 290, PPF_BULLET);
		game.Run(64);
		CHECK_FALSE(parts[1]->IsDetached());
		game.Push(parts[1], 310, PPF_BULLET);
		game.Run(64);
		CHECK(parts[1]->IsDetached());
		CHECK(parts[1]->dwSelfNumber == parts[1]->dwNumber);
		CHECK(parts[1]->GetLinkedPhysic() == nullptr);
		const u32 left = parts[1]->m_dwDetachTime - parts[1]->m_nLocalClockBase;
		CHECK(left >= 2000);
		CHECK(left <= 5999);
		// The first one is alone now.
		CHECK(parts[0]->IsDetached());
		CHECK(parts[2]->dwSelfNumber == parts[3]->dwSelfNumber);
		CHECK(parts[2]->IsMaster() != parts[3]->IsMaster());
		CPhysic* master = parts[2]->IsMaster() ? parts[2] : parts[3];
		CHECK(game.Chain(master).size() == 2);
		CHECK(master->m_pBody != parts[1]->m_pBody);
		for (CPhysic* part : parts) {
			CHECK(static_cast<CPhysicBase*>(dBodyGetData(part->m_pBody))->m_nKind == POK_PHYSIC);
		}
	}
	SUBCASE("under control it holds") {
		game.Control(parts[2]);
		for (CPhysic* part : parts) {
			CHECK((part->m_dwPhysicFlags & EPHF_CONTROLLED));
		}
		game.Push(parts[1], 10000, 0);
		dGeomConstructionHit(parts[1]->GetGeom(), nullptr);
		game.Run(64);
		CHECK_FALSE(parts[1]->IsDetached());
	}
	SUBCASE("it goes as a whole") {
		parts[2]->Destroy();
		for (CPhysic* part : parts) {
			CHECK(part->IsRemoved());
			CHECK(part->dwSelfNumber == part->dwNumber);
		}
	}
	SUBCASE("its parts don't outlive a master that goes without them, as an editor lets it") {
		std::vector<TEntityRef> refs;
		for (const CPhysic* part : parts) {
			refs.push_back(part->GetRef());
		}
		static_cast<CEntity*>(parts[0])->Delete();
		game.Run(2500);
		for (const TEntityRef& ref : refs) {
			CHECK(game.IsGone(ref));
		}
	}
	SUBCASE("it hides as a whole, through its master") {
		game.Hide(parts[2], true);
		CHECK_FALSE((parts[0]->dwFlags & EF_HIDDEN));
		game.Run(32);
		for (CPhysic* part : parts) {
			CHECK((part->dwFlags & EF_HIDDEN));
			CHECK_FALSE(dGeomIsEnabled(part->GetGeom()));
		}
		game.Hide(parts[0], false);
		game.Run(48);
		for (CPhysic* part : parts) {
			CHECK_FALSE((part->dwFlags & EF_HIDDEN));
			CHECK(dGeomIsEnabled(part->GetGeom()));
		}
		// While it looks for a new master the event waits.
		dGeomConstructionHit(parts[3]->GetGeom(), nullptr);
		game.Frame(16);
		game.Hide(parts[0], true);
		CHECK(game.host.recorder.Has(LogKind::Developer, "Attempt to unhide unstable construction pospond to next frame"));
		CHECK_FALSE((parts[0]->dwFlags & EF_HIDDEN));
		game.Run(48);
		for (CPhysic* part : {parts[0], parts[1], parts[2]}) {
			CHECK((part->dwFlags & EF_HIDDEN));
		}
	}
}

TEST_CASE("a construction that falls apart completely can be saved or deleted before its parts are told") {
	CrateGame game;
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	const std::vector<CPhysic*> parts = game.AddRow({0, 3000, 0}, 2, 100);
	const TEntityRef first = parts[0]->GetRef(), second = parts[1]->GetRef();
	game.Run(32);
	for (CPhysic* part : parts) {
		dGeomConstructionHit(part->GetGeom(), nullptr);
	}
	game.Frame(35); // some steps before the entities' next frame
	CHECK_FALSE(parts[0]->IsDetached());
	SUBCASE("") {
		REQUIRE(game.host.Save("test") == "");
		REQUIRE(game.host.Load("test") == "");
		game.Run(64);
		for (const TEntityRef& ref : {first, second}) {
			CPhysic* part = static_cast<CPhysic*>(ref.Get());
			REQUIRE(part);
			CHECK(part->IsDetached());
			CHECK(dBodyGetData(part->m_pBody) == static_cast<CPhysicBase*>(part));
		}
	}
	SUBCASE("unless the save is damaged: a part would destroy the body of another one") {
		parts[0]->GetGeom()->construction_node->body = parts[1]->GetGeom()->construction_node->body;
		REQUIRE(game.host.Save("test") == "");
		CHECK(game.host.Load("test") != "");
	}
	SUBCASE("") {
		parts[0]->Destroy();
		game.Run(1200);
		CHECK(game.IsGone(first));
		CHECK(game.IsGone(second));
	}
}

TEST_CASE("a construction hides as a whole also before its first update") {
	CrateGame game;
	const std::vector<CPhysic*> parts = game.AddRow({0, 3000, 0}, 3, 100);
	Shelf::Hide(parts[1], true);
	game.Run(32);
	for (const CPhysic* part : parts) {
		CHECK((part->dwFlags & EF_HIDDEN));
	}
	Shelf::Hide(parts[1], false);
	game.Run(32);
	for (const CPhysic* part : parts) {
		CHECK_FALSE((part->dwFlags & EF_HIDDEN));
	}
	// Frozen from the start, it comes to life through any of its parts.
	for (CPhysic* part : parts) {
		part->Hide(true);
	}
	Shelf::Hide(parts[1], false);
	game.Run(32);
	for (const CPhysic* part : parts) {
		CHECK_FALSE((part->m_dwPhysicFlags & EPHF_FAKE));
	}
}

TEST_CASE("objects that were never shown come into the world as they are shown") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 5000, 0});
	// Before its first update it only remembers that it has to be hidden.
	Shelf::Hide(crate, true);
	CHECK((crate->m_dwPhysicFlags & EPHF_HIDDEN));
	CHECK(dGeomIsEnabled(crate->GetGeom()));
	const f32 height = crate->origin.y;
	game.Run(64);
	CHECK(crate->origin.y == height);
	Shelf::Hide(crate, false);
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_HIDDEN));
	CHECK_FALSE((crate->dwFlags & EF_HIDDEN));
	CHECK(dGeomGetSpace(crate->GetGeom()) == g_pEM->m_Rooms[0].m_pSpace);
	game.Run(64);
	CHECK(crate->origin.y < height);
}

TEST_CASE("a push that is too strong breaks the joints") {
	CrateGame game;
	CPhysic *crate = game.Add({0, 5000, 0}), *other = game.Add({2000, 5000, 0});
	CPhysicJoint* joint = static_cast<CPhysicJoint*>(g_pEM->Create(ET_PHYSICJOINT));
	joint->m_Desc.body1 = crate->dwNumber;
	joint->m_Desc.body2 = other->dwNumber;
	crate->AddJointHandler(joint, true);
	other->AddJointHandler(joint, false);
	CHECK(crate->GetLockerEntity() == joint);
	CHECK(other->GetLockerEntity() == nullptr);
	game.Set(crate, "jointoverforce 100");
	game.Push(crate, 100, 0);
	CHECK_FALSE((joint->m_dwState & ESB_DELETED));
	game.Push(crate, 101, 0);
	CHECK((joint->m_dwState & ESB_DELETED));
	CHECK(crate->m_pJointHandlers == nullptr);
}
