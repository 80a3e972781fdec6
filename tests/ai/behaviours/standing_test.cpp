// What actors do on the spot.
#include "tests/ai/behaviours/behavior_game.h"
#include "tests/ai/behaviours/hunt_game.h"

TEST_CASE_FIXTURE(BehaviorGame, "A standing attack needs something to attack") {
	Start("simpleattack");
	CHECK(!isRunning);
	CHECK(actor.m_pRootBehavior->TakeResult() == ebrResultError);
	Start("simpleattack Markattack");
	CHECK(Printed("SimpleAttack error: mode unknow"));
	Start("simpleattack markattack standed nobody");
	CHECK(!isRunning);
	Start("simpleattack forwardattack wallattack");
	CHECK(!isRunning); // without a marker there is no wall

	CEntity* flag = g_pEM->Create(ET_CUSTOM);
	flag->SetName("flag", false);
	flag->origin = {0, 0, 8000};
	actor.m_dwActorSettings &= ~AIAP_NOMOVEFORRELOAD;
	Start("simpleattack markattack ducked flag");
	REQUIRE(isRunning);
	CHECK((actor.m_dwActorSettings & AIAP_NOMOVEFORRELOAD) != 0);
	CHECK(Play(3) == 3);
	CHECK(actor.m_pAttackBrain->m_vAimPoint.z == 8000);
	flag->m_nUID = EntityUid(int(flag->m_nUID) + 1000); // somebody else has its place now
	CHECK(Play(3) == 1);
	CHECK(actor.m_pRootBehavior->TakeResult() == ebrResultError);
	EndRoot();
	CHECK(!(actor.m_dwActorSettings & AIAP_NOMOVEFORRELOAD));
}

TEST_CASE_FIXTURE(BehaviorGame, "A point aside of an actor stays where it is while he turns to it") {
	actor.m_BodyYaw.current = 90; // against z
	Start("simpleattack forwardattack standed (3000 900 600)");
	for (const f32 yaw : {90.0f, 70.0f}) {
		actor.m_BodyYaw.current = yaw;
		REQUIRE(Play(1) == 1);
		const QVec3 way = actor.m_pAttackBrain->m_vAimPoint - actor.GetAttackOrigin();
		CHECK(way.z == doctest::Approx(-3000));
		CHECK(way.y == doctest::Approx(900));
		CHECK(way.x == doctest::Approx(600));
	}
}

TEST_CASE_FIXTURE(BehaviorGame, "An actor who is thrown down gets up, and feels pain again") {
	actor.m_dwAnimAvailability |= AIAA_HASDOWNUP | AIAA_HASSHELLSHOCK;
	Start("shellshock");
	CHECK(!isRunning);
	CHECK(actor.m_pRootBehavior->TakeResult() == ebrReady);

	CBehavior& fall = Start("shellshock RagDoll");
	REQUIRE(isRunning);
	CHECK(!fall.CanStop(STOP_NOW));
	CHECK((actor.m_dwActorSettings & AIAP_DISABLEPAIN) != 0);
	fall.SignalGetUpComplete(); // he lies still
	CHECK(Play(20) == 20);
	fall.SignalGetUpStart();
	CHECK(Play(5) == 5);
	fall.SignalGetUpComplete();
	CHECK(Play(5) == 1);
	CHECK(fall.TakeResult() == ebrReady);
	EndRoot();
	CHECK(!(actor.m_dwActorSettings & AIAP_DISABLEPAIN));

	Start("shellshock anim");
	CHECK(Play(200) < 200); // staggers for some seconds
	CHECK(!isRunning);
}

TEST_CASE_FIXTURE(HuntGame, "Idlers stroll along the ways, or stay when nothing pleases them") {
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(Run("idle 0.01 0 0 0", 10) == 0);
	CHECK(Walked() == 0);
	DeleteBehavior(attack);
	CHECK(Run("idle 1 0 100 0 5000", 20) == 0);
	CHECK(Walked() > 0);
}
