#include <doctest/doctest.h>

#include "game/core/tagged_memory.h"
#include "game/entities/tag_array.h"
#include "tests/entities/probe_entity.h"

static bool IsNear(const QVec3& a, const QVec3& b) {
	return Distance(a, b) < 0.1f;
}

static QVec3 HandOf(CEntity& entity, bool fromModel = false) {
	QVec3 hand;
	entity.GetTagPos(hand, "hand", fromModel);
	return hand;
}

TEST_CASE("entities with the same model have their own tags") {
	ProbeGame test;
	CProbe* first = test.Add(ET_DUMMY, {1000, 0, 1000});
	CProbe* second = test.Add(ET_DUMMY, {5000, 0, 1000});
	test.SetModel(*first, "probe.mif");
	test.SetModel(*second, "probe.mif");
	second->SetEuler({0, 90, 0});
	first->SetControllerTag(0, first->m_pModel->FindTag("arm"));
	first->SetControllerAngles(0, 0, 90, 0);
	SUBCASE("") {}
	SUBCASE("with arrays of their own") {
		first->InitTagArray();
		second->InitTagArray();
	}
	for (i32 i = 0; i < 3; i++) {
		CHECK(IsNear(HandOf(*first), {1000, 600, 700}));
		CHECK(IsNear(HandOf(*second), {5000, 600, 700}));
		CHECK(IsNear(HandOf(*first, true), {0, 600, -300}));
		CHECK(IsNear(HandOf(*second, true), {300, 600, 0}));
		test.Run(1);
	}

	// An animation turns the arm of one of them.
	test.Start(*second, "bow");
	test.Run(2);
	CHECK(IsNear(HandOf(*second, true), {0, 600, -300}));
	CHECK(IsNear(HandOf(*first, true), {0, 600, -300}));
	first->SetControllerAngles(0, 0, 0, 0);
	CHECK(IsNear(HandOf(*first, true), {300, 600, 0}));

	// The model knows nothing of an entity that is gone.
	IModel* model = second->m_pModel;
	HandOf(*second, true);
	test.game.Remove(second->dwNumber);
	CHECK(model->GetAnimState(0) == nullptr);
}

TEST_CASE("tags are posed once a frame") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	test.SetModel(*probe, "probe.mif");
	test.Run(1);
	test.game.recorder.recordCalls = true;
	test.game.recorder.Clear();
	for (i32 i = 0; i < 5; i++) {
		HandOf(*probe);
	}
	test.game.recorder.recordCalls = false;
	i32 poses = 0;
	for (const LogEntry& entry : test.game.recorder.log) {
		poses += entry.text.starts_with("IModel::Update(");
	}
	CHECK(poses == 1);
}

TEST_CASE("a tag array follows a change of the model") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	test.SetModel(*probe, "stick.mif");
	probe->InitTagArray();
	CHECK(probe->m_pTags->m_nFirstCount == 1);
	test.SetModel(*probe, "probe.mif");
	test.Run(1);
	REQUIRE(probe->m_pTags);
	CHECK(probe->m_pTags->m_nFirstCount == 2);
	CHECK(probe->m_pTags->m_nSecondCount == 2);
	CHECK(IsNear(HandOf(*probe), {300, 600, 0}));

	QMatrix4 matrix;
	CHECK(!probe->GetTagMatrix(2, matrix, false));
	CHECK(!probe->GetTagMatrix(TAG_INDEX_BIT | 2, matrix, false));
	CHECK(!probe->GetTagMatrix(-1, matrix, false));
	CHECK(!probe->GetTagMatrixByName("tail", matrix, false));
	QVec3 shot = {1, 1, 1};
	probe->GetAttackStartPosition(shot);
	CHECK(shot == QVec3{});
}

TEST_CASE("a linked entity goes where the other one goes") {
	ProbeGame test;
	CProbe* leader = test.Add(ET_DUMMY, {1000, 0, 1000}, 0);
	CProbe* follower = test.Add(ET_DUMMY, {}, 0);
	test.SetModel(*leader, "probe.mif");
	leader->SetEuler({0, 90, 0});
	follower->m_Link = leader->GetRef();
	SUBCASE("to its place") {
		follower->FollowLink();
		CHECK(IsNear(follower->origin, {1000, 0, 1000}));
		CHECK(follower->angles.heading == 90);
		leader->room = 1;
		test.em.LinkToRooms(leader);
		follower->FollowLink();
		CHECK(follower->room == 1);
		CHECK(follower->m_nListRoom == 1);
	}
	SUBCASE("to its hand") {
		follower->m_LinkTag.Set("hand");
		follower->FollowLink();
		CHECK(IsNear(follower->origin, {1000, 600, 700}));
		CHECK(follower->angles.heading == doctest::Approx(90));
	}
	SUBCASE("to its place, for want of a tail") {
		follower->m_LinkTag.Set("tail");
		follower->FollowLink();
		CHECK(IsNear(follower->origin, {1000, 0, 1000}));
	}
	SUBCASE("but not to a later entity in the same slot") {
		follower->m_Link.uid = EntityUid(5);
		follower->FollowLink();
		CHECK(follower->origin == QVec3{});
	}
}

TEST_CASE("an item that drops leaves its slot") {
	ProbeGame test;
	CProbe* probe = test.Add(ET_DUMMY);
	test.SetModel(*probe, "probe.mif");
	probe->dwAttachedItems = 0x80000018;
	CHECK(probe->DropAttachedItem(2) == nullptr);
	CHECK(probe->DropAttachedItem(32) == nullptr);
	CHECK(probe->dwAttachedItems == 0x80000018);
	// No item of that name is known, so nothing lies on the floor.
	CHECK(probe->DropAttachedItem(3) == nullptr);
	CHECK(probe->dwAttachedItems == 0x80000010);
}

TEST_CASE("level models know their owners and the sounds of their animations") {
	ProbeGame test;
	const auto add = [&](u32 type, i32 id) {
		CProbe* probe = test.Add(type);
		probe->m_pModel = test.game.host.world->FindLevelModel(id);
		probe->nModel = probe->m_pModel->GetId();
		return probe;
	};
	CProbe* lamp = add(ET_CUSTOM, 81);
	CProbe* carrier = add(ET_CUSTOM, 80);
	lamp->PostInitialize();
	carrier->PostInitialize();
	CHECK(lamp->m_Owner.Get() == carrier);
	CHECK(carrier->m_Owner.Get() == nullptr);
	carrier->m_dwType = ET_PHYSICJOINT;
	lamp->PostInitialize();
	CHECK(lamp->m_Owner.Get() == nullptr);

	SoundTable& sounds = test.game.host.sounds;
	carrier->ReadModelParts();
	CHECK(sounds.FindSound("waves/creak.wav") != -1);
	CHECK(sounds.FindSound("waves/hum.wav") != -1);
	CHECK(sounds.FindSound("none") == -1);
}
