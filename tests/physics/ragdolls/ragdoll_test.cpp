#include "tests/physics/ragdolls/ragdoll_game.h"

#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/hit_zones.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/objects/base/physic_link_pool.h"

using namespace physics;

static CRagdollPhysic* Kill(CActor* soldier) {
	REQUIRE(soldier->m_pRagdoll);
	CRagdollPhysic* body = soldier->m_pRagdoll;
	REQUIRE(soldier->ReplaceWithRagdoll());
	g_pEM->UnlinkFromRoomLists(soldier);
	return body;
}

static QVec3 GetForce(dxBody* body) {
	return VectorToGame(dBodyGetForce(body));
}

// --- Falling

TEST_CASE("a soldier who dies falls down, and his body keeps his place in the table") {
	RagdollGame game;
	CActor* soldier = game.AddSoldier();
	const TEntityRef name = soldier->GetRef();
	CRagdollPhysic* body = Kill(soldier);
	CHECK(name.Get() == body);
	CHECK(body->GetMonster() == soldier);
	CHECK(body->m_nLimbs == 16);

	// His limbs begin where his bones were.
	QVec3 head;
	body->GetLimbPosition(head);
	CHECK(Distance(head, RagdollGame::PLACE + QVec3{20, 1680, 0}) < 100);
	game.Run(8000);
	body->GetLimbPosition(head);
	CHECK_FALSE(body->IsEnabled());
	CHECK(body->origin.y < 300);
	CHECK(head.y < 400);
	CHECK(Distance(head, body->origin) == doctest::Approx(700).epsilon(0.2)); // he is still whole
	CHECK(Distance(soldier->origin, body->origin) < 1);

	// Bones and tags of the model lie with him.
	QVec3 eye;
	body->GetTagPos(eye, "eye", false);
	CHECK(Distance(eye, head) < 250);
	body->Delete();
	game.Run(4000);
	CHECK(name.Get() == nullptr);
}

TEST_CASE("a soldier who is knocked down keeps his place, lies like his ragdoll, and gets up again") {
	RagdollGame game;
	CActor* soldier = game.AddSoldier();
	CRagdollPhysic* body = soldier->m_pRagdoll;
	RagdollGame::KnockDown(soldier);
	CHECK(soldier->m_pRagdollForBackUp == body);
	CHECK(soldier->GetRef().Get() == soldier);
	game.Run(1200);
	CHECK(body->origin.y < 500);
	soldier->m_nRagdollPoseMode = RPM_RAGDOLL;
	soldier->PreUpdate();
	QVec3 head, eye;
	body->GetLimbPosition(head);
	soldier->GetTagPos(eye, "eye", false);
	CHECK(Distance(eye, head) < 250);

	// The clients hear of his limbs first, then of his animations.
	u8* data = nullptr;
	const i32 length = soldier->GetExtraClientData(reinterpret_cast<void**>(&data), false);
	CHECK(length > 36);
	CHECK(data[0] == PRK_BONES);

	SUBCASE("he gets up") {
		REQUIRE(soldier->ReleaseLinkedObject());
		CHECK(soldier->m_pRagdoll == body);
		CHECK(body->IsParked());
		CHECK_FALSE(body->IsEnabled());
		CHECK_FALSE(soldier->ReleaseLinkedObject());
		CHECK(soldier->StartKnockDown());
	}
	SUBCASE("he dies as he lies") {
		REQUIRE(soldier->ReplaceWithRagdoll());
		g_pEM->UnlinkFromRoomLists(soldier);
		CHECK(g_pEM->GetEntityAt(soldier->dwNumber) == body);
		game.Run(2000);
		CHECK(body->origin.y < 300);
	}
	SUBCASE("he is deleted") {
		soldier->Delete();
		game.Run(100);
	}
}

TEST_CASE("a body of many limbs freezes as it lies, and falls again the next time") {
	RagdollGame game;
	game_physic_autofake_body_limit.Record()->SetInt(5);
	CActor* soldier = game.AddSoldier();
	CRagdollPhysic* body = RagdollGame::KnockDown(soldier);
	game.Run(1200);
	REQUIRE(soldier->ReleaseLinkedObject());
	RagdollGame::KnockDown(soldier);
	CHECK(body->origin.y > 700);
	game.Run(1200);
	CHECK(body->origin.y < 500);
}

TEST_CASE("a body that is flung onto a thin floor comes to rest on it in one piece") {
	static constexpr f32 FLOOR = 3000;
	RagdollGame game("", "box -9000 2940 -9000  9000 3000 9000 surface 3\n");
	for (f32 along : {-8.0f, 0.0f, 8.0f}) { // metres in a second
		CAPTURE(along);
		CRagdollPhysic* body = Kill(game.AddSoldier({0, FLOOR + 10, 0}));
		for (i32 i = 0; i < body->m_nLimbs; i++) {
			dBodySetLinearVel(body->m_pLimbs[i].pBody, along, -15, 0);
		}
		game.Run(7000);
		CHECK_FALSE(body->IsEnabled());
		for (i32 i = 0; i < body->m_nLimbs; i++) {
			CHECK(ToGame(dBodyGetPosition(body->m_pLimbs[i].pBody)[1]) > FLOOR);
		}
		body->Delete();
		game.Run(100);
	}
}

TEST_CASE("the arms of a soldier who dies at a thin wall don't stay behind it") {
	RagdollGame game("", "box 0 0 -9000  100 4000 9000 surface 3\n");
	for (f32 heading = 0; heading < 360; heading += 90) {
		CAPTURE(heading);
		CActor* soldier = game.AddSoldier({-450, 10, 0});
		soldier->angles.heading = heading;
		soldier->SetAnim("stay_war", 0);
		soldier->PreUpdate();
		CRagdollPhysic* body = Kill(soldier);
		for (i32 i = 0; i < body->m_nLimbs; i++) {
			CHECK(dBodyGetPosition(body->m_pLimbs[i].pBody)[0] < 0);
		}
		body->Delete();
		game.Run(100);
	}
}

TEST_CASE("corpses of the level lie there, hang there until they are set free, or come later") {
	const struct {
		const char* settings;
		bool waits;
	} cases[] = {{"", false}, {" fake", true}, {" hide", true}};
	for (const auto& c : cases) {
		CAPTURE(std::string(c.settings));
		RagdollGame game;
		auto* corpse = static_cast<CRagdollPhysic*>(g_pEM->Create(ET_RAGDOLL));
		corpse->room = 0;
		corpse->SetOrigin(RagdollGame::PLACE);
		corpse->MarkFromMap();
		const std::string text = std::string("model 'models/mifs/characters/soldier.mif'") + c.settings;
		CScript settings;
		settings.LoadMemory(text.c_str(), i32(text.size()));
		corpse->ReadPropertiesFromScript(&settings, nullptr);
		g_pEM->LinkToRooms(corpse);
		game.Run(3000);
		CHECK((corpse->origin.y > 700) == c.waits);
		const auto show = [&](i32 hides) {
			EventPtr event = NewEvent(ET_Hide);
			event->args.AddInt(-1);
			event->args.AddInt(hides);
			corpse->Send(std::move(event));
			game.Run(3000);
			CHECK(corpse->origin.y > 0);
			CHECK(corpse->origin.y < 300);
		};
		show(0);
		show(1);
		show(0);
	}
}

TEST_CASE("a body that hangs by its hand comes to rest, however far from the hand the joint is, and falls when that lets it go") {
	for (const i32 offset : {0, 300, 900}) {
		CAPTURE(offset);
		RagdollGame game(
			"", "object hook 8\nat 0 " + std::to_string(4930 + offset) +
					" 180\nproperties\nentity_type physicjoint\nname 'hook'\njointtype ball\nhardfix\nragdollbody1 'Bip01_L_Hand'\nend\n"
					"object corpse 9\nat 0 4000 0\nproperties\nentity_type ragdoll\nname 'corpse'\n"
					"model 'models/mifs/characters/soldier.mif'\njointedby 8 1\nend\n");
		auto* corpse = static_cast<CRagdollPhysic*>(g_pEM->FindEntityByName("corpse"));
		REQUIRE(corpse);
		game.Run(20000);
		CHECK_FALSE(corpse->IsEnabled());
		CHECK(std::hypot(corpse->origin.x, corpse->origin.z - 180) < 700);
		CHECK(corpse->origin.y > 3000);
		EventPtr event = NewEvent(offset ? ET_Delete : ET_Active);
		event->args.AddInt(0);
		g_pEM->FindEntityByName("hook")->Send(std::move(event));
		game.Run(4000);
		CHECK(corpse->origin.y < 300);
	}
}

// --- Pushes of the last moment

TEST_CASE("a deadly shot pushes the limb that it hits, or otherwise one at the height of its end") {
	static constexpr f32 STRENGTH = 1000;
	struct {
		f32 height;
		i32 CRagdollPhysic::*limb;
	} cases[] = {{0.9f, &CRagdollPhysic::m_nHeadLimb}, {0.5f, &CRagdollPhysic::m_nSpineLimb}, {0.2f, nullptr}};
	for (const auto& row : cases) {
		CAPTURE(row.height);
		RagdollGame game;
		CActor* soldier = game.AddSoldier();
		CRagdollPhysic* body = soldier->m_pRagdoll;
		const BBox box = *soldier->GetWorldBoxCached();
		const QVec3 beside = {box.max.x + 2000, box.min.y + row.height * (box.max.y - box.min.y), box.max.z + 2000};
		body->AddImpulse(beside + QVec3{0, 0, 1000}, beside, 1000, STRENGTH, true);
		Kill(soldier);
		CHECK(body->m_pImpulses == nullptr);
		for (i32 i = 0; i < body->m_nLimbs; i++) {
			const bool isPushed = row.limb && i == body->*row.limb;
			CHECK(VectorLength(GetForce(body->m_pLimbs[i].pBody)) == doctest::Approx(isPushed ? STRENGTH : 0));
		}
	}
	RagdollGame game;
	CActor* soldier = game.AddSoldier();
	CRagdollPhysic* body = soldier->m_pRagdoll;
	body->AddImpulse({}, {}, 0, STRENGTH, false);
	soldier->ClearRagdollImpulses();
	CHECK(body->m_pImpulses == nullptr);
	const QVec3 chest = soldier->origin + QVec3{0, 1390, 0};
	body->AddImpulse(chest + QVec3{2000, 0, 0}, chest, 4000, STRENGTH, true);
	Kill(soldier);
	CHECK(GetForce(body->GetLimbBone(body->m_nSpineLimb)).x == doctest::Approx(-STRENGTH));
}

// --- What the clients get

TEST_CASE("the pose of a ragdoll has few bytes in multiplayer games") {
	RagdollGame game;
	CRagdollPhysic* body = Kill(game.AddSoldier());
	game.Run(20);
	void* data;
	CHECK(body->GetExtraClientData(&data, true) == 232);
	g_gamemode.Record()->SetInt(1);
	g_pEM->m_nFrameCounter += 2;
	CHECK(body->GetExtraClientData(&data, true) == 92); // both halves of the limbs
	game.Run(1100);
	REQUIRE(body->IsEnabled());
	for (i32 i = 0; i < 4; i++) {
		game.Run(20);
		CHECK(body->GetExtraClientData(&data, false) == 28);
		CHECK(*static_cast<u16*>(data) == (g_pEM->m_nFrameCounter & 1 ? PRK_ODD_ANGLES : PRK_EVEN_ANGLES));
	}
	g_gamemode.Record()->SetInt(0);
}

// --- Descriptions

TEST_CASE("limbs share the root of the mass, and a faulty description is reported") {
	RagdollGame game;
	const std::string box =
		" px 0 py 0 pz 0 ay 0 ap 0 ar 0 contents { mass %M objects { box { mass 1 px 0 py 0 pz 0 ay 0 ap 0 ar 0 length 100 height 100 width 100 } } } }\n";
	const auto body = [&](i32 number, const char* parent, const char* name, const char* mass) {
		std::string shape = box;
		shape.replace(shape.find("%M"), 2, mass);
		return "{ number " + std::to_string(number) + " parent " + parent + " name \"" + name + "\" filename \"" + name + "\"" + shape;
	};
	const auto load = [&](const char* name, const std::string& text) {
		game.files.folder.Write(std::string("scripts/_ragdolls/") + name + ".psy", text);
		auto* ragdoll = static_cast<CRagdollPhysic*>(g_pEM->Create(ET_RAGDOLL));
		ragdoll->LoadRagdollInfo(name, false, true, nullptr);
		return ragdoll;
	};
	const auto joint = [](const char* bodies) {
		return std::string("joints\n{\n{ type 1 anchorx 0 anchory 0 anchorz 0 axis1y 0 axis1p 0 axis1r 0 ") + bodies + " }\n}\n";
	};
	const std::string two = "mass 100\nbodys\n{\n" + body(0, "-1", "Bip01", "2") + body(1, "0", "Bip01_Head", "3") + "}\n";
	CRagdollPhysic* ragdoll = load("two", two + joint("body1 1 body2 0"));
	REQUIRE(ragdoll->m_nLimbs == 2);
	CHECK(dBodyGetMassValue(ragdoll->GetLimbBone(0)) == doctest::Approx(4));
	CHECK(dBodyGetMassValue(ragdoll->GetLimbBone(1)) == doctest::Approx(6));
	ragdoll->LoadRagdollInfo("two", false, true, nullptr);
	CHECK(game.game.Printed("Attempt to double load ragdoll info two"));

	load("joint", two + joint("body1 1 body2 7"));
	CHECK(game.game.Printed("Unknow body2 index 7"));
	CRagdollPhysic* ring =
		load("ring", "bodys\n{\n" + body(0, "1", "Bip01", "2") + body(1, "0", "Bip01_Head", "3") + "}\n" + joint("body1 1 body2 0"));
	CHECK(game.game.Printed("bad parent 1 of bone Bip01"));
	CHECK(ring->m_pLimbs[0].nParent == -1);
	CHECK(ring->m_pLimbs[1].nParent == 0);
}

// --- Crowded rooms

TEST_CASE("of six bodies far behind the player the farthest goes after some seconds") {
	RagdollGame game;
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.Run(500);
	CEntity* player = g_pEM->GetLocalPlayer();
	REQUIRE(player);
	std::vector<TEntityRef> bodies;
	for (i32 i = 0; i < 6; i++) {
		CActor* soldier = game.AddSoldier({f32(i) * -1500, 10, 0});
		bodies.push_back(Kill(soldier)->GetRef());
	}
	game.Run(12000);
	for (const TEntityRef& name : bodies) {
		auto* body = static_cast<CRagdollPhysic*>(name.Get());
		REQUIRE(body);
		REQUIRE_FALSE(body->IsEnabled());
		CMonster* soldier = body->GetMonster();
		body->ClearLink(soldier);
		delete soldier;
	}
	const auto isThere = [&](size_t i) { return bodies[i].Get() != nullptr; };
	i32 waited = 0;
	for (; isThere(5) && waited < 20000; waited += 100) {
		game.Run(100);
	}
	CHECK(waited > 5000);
	CHECK(waited < 7000);
	game.Run(10000);
	for (size_t i = 0; i < 5; i++) {
		CHECK(isThere(i));
	}
}

// --- Saves

TEST_CASE("a dead or knocked down soldier lies in the same place after a load") {
	RagdollGame game;
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	CActor* dead = game.AddSoldier();
	const TEntityRef deadName = Kill(dead)->GetRef();
	CActor* down = game.AddSoldier(RagdollGame::PLACE + QVec3{0, 0, 3000});
	const TEntityRef downName = down->GetRef();
	RagdollGame::KnockDown(down);
	game.Run(1000);
	QVec3 heads[2];
	static_cast<CRagdollPhysic*>(deadName.Get())->GetLimbPosition(heads[0]);
	down->m_pRagdollForBackUp->GetLimbPosition(heads[1]);
	REQUIRE(game.host.Save("first") == "");
	REQUIRE(game.host.Load("first") == "");

	auto* body = static_cast<CRagdollPhysic*>(deadName.Get());
	REQUIRE(body);
	REQUIRE(body->m_dwType == ET_RAGDOLL);
	REQUIRE(body->GetMonster());
	CHECK(body->GetMonster()->m_dwType == ET_ACTOR);
	CMonster* creature = downName.Get()->GetMonster();
	REQUIRE(creature->m_pRagdollForBackUp);
	CHECK(creature->m_pRagdollForBackUp->GetMonster() == creature);
	QVec3 head;
	body->GetLimbPosition(head);
	CHECK(Distance(head, heads[0]) < 1);
	creature->m_pRagdollForBackUp->GetLimbPosition(head);
	CHECK(Distance(head, heads[1]) < 1);
	game.Run(6000);
	CHECK_FALSE(body->IsEnabled());
	CHECK(body->origin.y < 300);
	REQUIRE(game.host.Save("second") == "");
	REQUIRE(game.host.Load("second") == "");
}

TEST_CASE("a damaged save in which two bodies share a joint is refused, whether the soldiers are dead, knocked down or alive") {
	for (i32 state = 0; state < 3; state++) {
		CAPTURE(state);
		RagdollGame game;
		REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
		const CRagdollPhysic* other = Kill(game.AddSoldier());
		CActor* soldier = game.AddSoldier(RagdollGame::PLACE + QVec3{0, 0, 3000});
		CRagdollPhysic* body = soldier->m_pRagdoll;
		if (state == 0) {
			Kill(soldier);
		} else if (state == 1) {
			RagdollGame::KnockDown(soldier);
		}
		game.Run(100);
		REQUIRE(body->m_pLibraryJoints);
		REQUIRE(other->m_pLibraryJoints);
		dxJoint* own = std::exchange(body->m_pLibraryJoints->joint, other->m_pLibraryJoints->joint);
		REQUIRE(game.host.Save("shared") == "");
		body->m_pLibraryJoints->joint = own;
		CHECK(game.host.Load("shared") != "");
	}
}
