#include <cstring>
#include <map>

#include "engine/stream/media.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/objects/base/physic_pool.h"
#include "tests/physics/world/crate.h"

using namespace physics;

namespace {

struct Fate {
	bool gone;
	bool holds; // still a part of its construction
	QVec3 place;
};

struct SavedGame : CrateGame {
	SavedGame() {
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		Run(32);
	}
	CPhysic* Find(const TEntityRef& ref) const { return static_cast<CPhysic*>(g_pEM->GetEntityOfType(ref, ET_ODEPHYSIC)); }
	void Load() {
		const std::string error = host.Load("test");
		CAPTURE(game.Lines());
		REQUIRE(error == "");
	}
	// Ten seconds in which somebody rattles at everything.
	std::map<i32, Fate> Play(const std::vector<TEntityRef>& objects) {
		SeedRandom(7);
		for (i32 second = 0; second < 10; second++) {
			for (const TEntityRef& ref : objects) {
				if (CPhysic* physic = Find(ref); physic && !physic->IsDetached()) {
					Push(physic, 5000, 0);
				}
			}
			Run(1000, 20);
		}
		std::map<i32, Fate> fates;
		for (const TEntityRef& ref : objects) {
			CPhysic* physic = Find(ref);
			fates[i32(ref.uid)] = physic ? Fate{false, !physic->IsDetached(), physic->origin} : Fate{true, false, {}};
		}
		return fates;
	}
};

} // namespace

TEST_CASE("a loaded game destroys, holds and moves the same things") {
	SavedGame game;
	game.folder.Write("areas/yard/forcefield.cfg", "forcey 9.9 forcex 0.2");
	CForceField::ReadScript();

	CPhysic* burning = game.Add({-8000, 250, 0});
	game.Set(burning, "physichealths 10");
	game.Set(burning, "physicflamesettings 4000");
	CPhysic* blown = game.Add({4000, 250, 4000});
	std::vector<CPhysic*> objects = game.AddRow({0, 260, 0}, 3, 50);
	objects.push_back(burning);
	objects.push_back(blown);
	std::vector<TEntityRef> refs;
	for (CPhysic* physic : objects) {
		refs.push_back(physic->GetRef());
	}
	game.Run(200);
	game.Damage(burning, 20, MOD_ACTIVE_FLAME);
	game.Control(objects[1]);
	game.Run(100);
	REQUIRE(game.host.Save("test") == "");

	const std::map<i32, Fate> first = game.Play(refs);
	game.Load();
	const std::map<i32, Fate> second = game.Play(refs);
	for (const auto& [uid, fate] : first) {
		CAPTURE(uid);
		const Fate& again = second.at(uid);
		CHECK(again.gone == fate.gone);
		CHECK(again.holds == fate.holds);
		CHECK(Distance(again.place, fate.place) < 20);
	}
	CHECK(first.at(i32(refs[3].uid)).gone);
	CHECK(first.at(i32(refs[0].uid)).holds);
	CHECK(first.at(i32(refs[4].uid)).place.y > 2000);
}

TEST_CASE("a save whose objects hold each other's shapes and bodies, or lack their own, fails") {
	SavedGame game;
	game.Add({-4000, 250, 0});
	game.Add({4000, 250, 0});
	game.AddRow({0, 260, 0}, 2, 50);
	game.Run(100);
	REQUIRE(game.host.Save("test") == "");
	const std::string good = game.folder.Read("saves/test.sav");

	for (const char* mark : {"<GEOM>", "<BODY>"}) {
		static constexpr i32 NOTHING = -1;
		std::map<size_t, i32> references;
		for (size_t at = good.find(mark); at != good.npos; at = good.find(mark, at + 1)) {
			const size_t place = good.find(std::string("\6\0\0\0", 4), at) + 4; // behind its type tag
			i32 index;
			std::memcpy(&index, &good[place], sizeof index);
			if (index != NOTHING) {
				references[place] = index;
			}
		}
		REQUIRE(references.size() >= 4);
		i32 other = references.rbegin()->second;
		for (const auto& [place, index] : references) {
			CAPTURE(place);
			for (i32 wrong : {other, NOTHING}) {
				if (wrong == index) {
					continue;
				}
				std::string bad = good;
				std::memcpy(&bad[place], &wrong, sizeof wrong);
				game.folder.Write("saves/test.sav", bad);
				game.host.recorder.Clear();
				// Not through the host, which would notice that the file was changed.
				CMedia media(false);
				REQUIRE(media.OpenForRead("test", "sav"));
				game.host.exports.ArchiveGame(&media);
				CHECK(media.failed);
				CHECK((game.game.Printed("loading error") || game.game.Printed("corrupted file")));
				game.host.exports.LevelEnd();
			}
			other = index;
		}
	}
	game.folder.Write("saves/test.sav", good);
	game.Load();
	game.Run(100);
}

TEST_CASE("the state of an object is restored, except for what a save can't contain") {
	SavedGame game;
	CPhysic *crate = game.Add({0, 250, 0}), *other = game.Add({2000, 250, 0});
	crate->SetName("table", "leg");
	game.Set(crate, "kickmass 2 3");
	game.Set(crate, "jointoverforce 77");
	game.Set(crate, "extinguisher 50 3000 2000 100 25");
	game.Set(crate, "contactdamage");
	crate->m_dwPhysicFlags |= EPHF_IMPACTSENT;
	crate->m_dwPhysicFlags2 |= EPHF2_IMPACTPENDING | EPHF2_ACTIVATED;
	crate->m_fHitStrength = 5;
	crate->m_dwBurnEnd = {123456};
	std::vector<TEntityRef> joints;
	for (i32 i = 0; i < 3; i++) {
		CPhysicJoint* joint = static_cast<CPhysicJoint*>(g_pEM->Create(ET_PHYSICJOINT));
		joint->room = 0;
		crate->AddJointHandler(joint, i == 1);
		joints.push_back(joint->GetRef());
	}
	// Not a joint any more.
	crate->m_pJointHandlers->joint = other->GetRef();
	const TEntityRef ref = crate->GetRef();
	CPhysicPool& pool = *GetPhysicPool();
	pool.GetInstance(35);
	pool.GetInstance(35);
	const i32 third = pool.GetInstance(35)->dwNumber;
	pool.GiveBack(35, 1);
	REQUIRE(game.host.Save("test") == "");

	game.Load();
	crate = game.Find(ref);
	REQUIRE(crate);
	CHECK(crate->GetPartName() == std::string("leg"));
	CHECK(crate->m_fSplashKickMass == 2);
	CHECK(crate->m_fBulletKickMass == 3);
	CHECK(crate->m_fOverForce == 77);
	CHECK(crate->m_dwBurnEnd == TMoment{123456});
	REQUIRE(crate->m_pExtinguisher);
	CHECK(crate->m_pExtinguisher->shortestTime == 2000);
	CHECK(crate->m_pContactDamage);
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_IMPACTSENT));
	CHECK_FALSE((crate->m_dwPhysicFlags2 & EPHF2_IMPACTPENDING));
	CHECK(crate->m_fHitStrength == -1);
	// The list is the other way round.
	CHECK(game.game.Printed("Cant load joint handler"));
	REQUIRE(crate->m_pJointHandlers);
	CHECK(crate->m_pJointHandlers->joint == joints[0]);
	CHECK(crate->m_pJointHandlers->next->joint == joints[1]);
	CHECK(crate->m_pJointHandlers->next->next == nullptr);
	CHECK(crate->m_pLockingJoint == crate->m_pJointHandlers->next);

	CPhysicPool& loaded = *GetPhysicPool();
	CHECK(loaded.GetUsedCount(35) == 2);
	CHECK(loaded.GetInstance(35)->dwNumber != third);
	CHECK(loaded.GetUsedCount(35) == 3);
}
