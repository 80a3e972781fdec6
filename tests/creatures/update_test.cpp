// A creature's frame, and hits by physics objects.
#include "game/core/ai_timer.h"
#include "game/core/means_of_death.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic.h"
#include "tests/physics/shadows/walkers.h"

// Notes the damage that it would get.
class Victim : public Walker<CActor> {
public:
	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id != ET_InflictDamage) {
			return Walker<CActor>::ProcessEvent(event, keep);
		}
		damage.push_back(event->args.GetFloat(2));
		mod = event->args.GetInt(3);
		if (!keep) {
			event->Delete();
		}
		return true;
	}
	i32 Update() override { return CMonster::Update(); }

	std::vector<f32> damage;
	i32 mod = 0;
};

TEST_CASE("an object that falls on a creature hurts it for two frames") {
	WalkGame game;
	auto* victim = game.Adopt(new Victim, {});
	CEntity* car = game.AddBlock(ET_CUSTOM, {-5000, 0, 0}, {{-1000, 0, -1000}, {1000, 1000, 1000}}, EF_HIDDEN);
	car->m_dwType = ET_TECHNICS; // as far as hits are concerned
	CPhysicGeom contact(POK_CUSTOM, car);
	car->m_fMass = 1000;
	car->m_vVelocity = {20000, 0, 0};
	const i32 frame = i32(g_pEM->m_nFrameCounter);
	const f32 place[4] = {}, towardsCar[4] = {-1, 0, 0, 0}, away[4] = {1, 0, 0, 0};
	// The normal leads from the second object to the first.
	victim->m_Contact.ApplyHit(0, frame, 0.1f, &contact, place, towardsCar, 0, 0, nullptr);
	CHECK(victim->m_fContactStrength == 0);
	victim->m_Contact.ApplyHit(0, frame, 0.1f, &contact, place, away, 0, 0, nullptr);
	CHECK(victim->m_fContactStrength == doctest::Approx(100000));
	victim->m_fContactStrength = 0;
	victim->m_Contact.ApplyHit(PHF_SECOND, frame, 0.1f, &contact, place, towardsCar, 0, 0, nullptr);
	CHECK(victim->m_fContactStrength == doctest::Approx(100000));
	car->m_dwType = ET_CUSTOM;
	for (const i32 length : {16, 50}) { // a slow server doesn't make it worse
		CAPTURE(length);
		victim->damage.clear();
		victim->m_nContactFrame = i32(g_pEM->m_nFrameCounter);
		game.Frame(length);
		game.Frame(length);
		CHECK(victim->damage.size() == 1);
		CHECK(victim->damage[0] == doctest::Approx(1600).epsilon(0.1));
		CHECK(victim->mod == (i32(MOD_CLAMP) | i32(MODF_NOKNOCKBACK)));
	}
}

TEST_CASE("a crate hurts who is above it as it rises, but not who rises with it") {
	WalkGame game;
	auto* victim = game.Adopt(new Victim, {});
	CPhysic* crate = static_cast<CPhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
	crate->m_fMass = 100;
	crate->m_vVelocity = {0, 3000, 0};
	physics::dxBody* body = victim->m_pShadow->m_pBody;
	const f32 place[4] = {}, up[4] = {0, 1, 0, 0};
	for (const f32 speed : {3.0f, 0.0f}) {
		physics::dBodySetLinearVel(body, 0, speed, 0);
		victim->m_Contact.ApplyHit(0, i32(g_pEM->m_nFrameCounter), 0.1f, crate, place, up, 0, 0, body);
		CHECK(victim->m_fContactStrength == doctest::Approx((3 - speed) * 500));
	}
}

TEST_CASE("a fall hurts by its speed") {
	WalkGame game;
	auto* victim = game.Adopt(new Victim, {});
	victim->ApplyFallDamage(12200);
	CHECK(victim->damage.empty());
	victim->ApplyFallDamage(17000);
	REQUIRE(victim->damage.size() == 1);
	CHECK(victim->damage[0] == doctest::Approx(27.8).epsilon(0.01));
	CHECK(victim->mod == MOD_FALL);
	gm->pConsole->SetVariableString("game_falldamage_maxspeed", "12000");
	victim->ApplyFallDamage(12001);
	CHECK(victim->damage.back() == 100);
}

TEST_CASE("a creature's state follows its body and its vehicle") {
	WalkGame game;
	auto* victim = game.Adopt(new Victim, {0, 300, 0});
	game.Run(16);
	CHECK_FALSE(bool(victim->m_dwMonsterFlags & MNF_ON_GROUND));
	game.Run(800);
	CHECK(bool(victim->m_dwMonsterFlags & MNF_ON_GROUND));
	victim->ducks = true;
	game.Run(48);
	CHECK(bool(victim->m_dwMonsterFlags & MNF_DUCKED));
	CHECK(victim->m_fDuckChangeTime == doctest::Approx(g_fAITime + 0.6f).epsilon(0.1));

	// He rides something that is deleted.
	CEntity* cart = game.AddBlock(ET_CUSTOM, {0, 500, 0}, {{-100, 0, -100}, {100, 100, 100}}, EF_HIDDEN);
	victim->MountVehicle(cart->dwNumber);
	CHECK(victim->IsPassenger(cart->dwNumber));
	game.Run(32);
	CHECK(victim->IsPassenger(cart->dwNumber));
	cart->Delete();
	game.Run(32);
	CHECK(victim->m_nVehicle.IsEmpty());
	CHECK(bool(victim->dwFlags & EF_TELEPORTED));

	TTimedEffect& boost = victim->m_TimedEffects[PUT_SPEED_BOOST];
	boost.bActive = true;
	boost.fTimeLeft = 0.1f;
	game.Run(64);
	CHECK(boost.bActive);
	game.Run(64);
	CHECK_FALSE(boost.bActive);
}
