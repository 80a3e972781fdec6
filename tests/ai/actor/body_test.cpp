// How actors turn, walk, play their animations and die.
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/ai/actor/idle_mind.h"

TEST_CASE("A running actor turns more slowly, and stops at exactly the right angle") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.m_nMoveType = EMT_MOVE_RUN;
	actor.m_dwActorControl = AICS_FORWARD;
	actor.m_LegsYaw = {90, 0, 270, 0};
	const auto turn = [&](i32 frames) {
		for (i32 i = 0; i < frames; i++) {
			actor.UpdateTurns(0.02f);
		}
		return actor.m_LegsYaw.current;
	};
	CHECK(turn(1) == doctest::Approx(4.32));
	CHECK(turn(19) == doctest::Approx(86.4));
	CHECK(turn(1) == 90);
	// The body follows within its limits, and the aim stays within its own.
	actor.m_BodyYaw.target = 90;
	actor.m_AimPitch.target = 250;
	turn(100);
	CHECK(actor.m_BodyYaw.current == 90);
	CHECK(actor.m_AimPitch.current == 300);
}

TEST_CASE_FIXTURE(IdleMindGame, "An actor goes as fast as its animation, and stands without one") {
	CHECK(Playing() == "stay");
	const auto walk = [&] {
		Play(30, AICS_FORWARD); // until the gait plays, and the body has its speed
		const f32 start = actor->origin.x, time = g_fAITime;
		Play(60, AICS_FORWARD);
		return (actor->origin.x - start) / (g_fAITime - time);
	};
	CHECK(walk() == doctest::Approx(1400).epsilon(0.02));
	CHECK(Playing() == "wlk_forward");
	CHECK(actor->channels[0].blendAnimation == u32(actor->m_pModel->FindAnimation("stay"))); // clients let him start softly
	actor->m_fSpeedFactor = 1.5f;
	CHECK(walk() == doctest::Approx(2100).epsilon(0.02));

	// There is no animation for walking backwards.
	actor->m_dwActorControl &= ~AICS_MOVE;
	Play(60, AICS_BACKWARD);
	CHECK(Playing() == "stay");
	const f32 place = actor->origin.x;
	Play(30, AICS_BACKWARD);
	CHECK(std::fabs(actor->origin.x - place) < 50);
}

TEST_CASE("An actor without a weapon stands and walks as one, if he has animations for it") {
	IdleMindGame game("bodytype humanlike withoutweapon");
	CHECK(game.Count("animation is not exist") == 0);
	CHECK(game.Playing() == "ww_stay");
	game.Play(60, AICS_FORWARD);
	CHECK(game.Playing() == "ww_wlk_forward");
	game.Set("addweapon mp40");
	game.actor->AIC_SelectWeaponById(EWI_MP40);
	game.Play(60, AICS_FORWARD);
	CHECK(game.Playing() == "wlk_forward");
}

TEST_CASE_FIXTURE(IdleMindGame, "The body of a standing actor sleeps until something moves nearby") {
	physics::dxBody* body = actor->m_pShadow->m_pBody;
	CHECK(!physics::dBodyIsEnabled(body));
	actor->Post(NewEvent(ET_EnablePhysic));
	host.RunFrames(1);
	CHECK(physics::dBodyIsEnabled(body));
	host.RunFrames(90);
	CHECK(!physics::dBodyIsEnabled(body));
}

TEST_CASE("An actor inside another one, or with his legs in the other one's chest, is solid for a moment") {
	ActorGame game;
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	CMonster* player = static_cast<CMonster*>(g_pEM->m_pTypeHead[LowestSetBit(ET_PLAYER)]);
	REQUIRE(player);
	static constexpr struct {
		QVec3 way;
		bool isInside;
	} CASES[] = {{{300, 0, 300}, true}, {{300, 950, 300}, true}, {{300, -950, 300}, true}, {{500, 0, 0}, false}, {{0, 1800, 0}, false}};
	for (const auto& [way, isInside] : CASES) {
		CAPTURE(way.x);
		CAPTURE(way.y);
		game.actor->ClearDelay3();
		player->origin = game.actor->origin + way;
		game.actor->ComeOutOf(*player);
		CHECK(game.actor->IsDelay3Running() == isInside);
	}
	// A player who presses against a door there would be thrown to and fro.
	game.actor->ClearDelay3();
	player->origin = game.actor->origin;
	player->m_pShadow->m_nInputUntil = GetGameTime() + 100;
	game.actor->ComeOutOf(*player);
	CHECK(!game.actor->IsDelay3Running());
	// While he walks he would push the player ahead of him.
	player->m_pShadow->m_nInputUntil = {};
	game.actor->m_vVelocity = {1000, 0, 0};
	game.actor->ComeOutOf(*player);
	CHECK(!game.actor->IsDelay3Running());
}

TEST_CASE_FIXTURE(IdleMindGame, "An enemy pushes a player ahead of him, others go through him") {
	REQUIRE(host.ConnectClient(0, "Visitor") == "");
	CMonster* player = static_cast<CMonster*>(g_pEM->m_pTypeHead[LowestSetBit(ET_PLAYER)]);
	REQUIRE(player);
	for (const EAIParty party : {EAP_NAZI, EAP_NEUTRAL, EAP_REBEL}) {
		const bool yields = party != EAP_NAZI;
		CAPTURE(party);
		actor->m_nParty = party;
		const QVec3 start = actor->origin + QVec3{1500, 0, 0}, goal = start + QVec3{3000, 0, 0};
		player->SetOrigin(start);
		host.RunFrames(30);
		for (i32 i = 0; i < 120; i++) {
			actor->m_pShadow->SetMoveModeToPoint(MSJM_EXACT, goal, 3000);
			actor->m_pShadow->m_dwState |= SHS_KEEP_AWAKE;
			actor->YieldToPlayers();
			host.RunFrames(1);
		}
		const f32 pushed = player->origin.x - start.x;
		CHECK(yields == (pushed < 100));
		CHECK(yields == (actor->origin.x > player->origin.x));
	}
	// Who stops inside him moves him aside, but doesn't throw him.
	static constexpr f32 RUNNER = 70; // in a frame
	actor->m_pShadow->m_dwState &= ~SHS_YIELDS;
	player->SetOrigin(actor->origin + QVec3{50, 0, 0});
	f32 fastest = 0;
	for (i32 i = 0; i < 60; i++) {
		const QVec3 before = player->origin;
		host.RunFrames(1);
		fastest = std::max(fastest, Distance(player->origin, before));
	}
	CHECK(fastest < RUNNER);
	CHECK(Distance(player->origin, actor->origin) > 500);
	// He also walks through furniture then. But crates that are pushed against him while he stands don't go through him.
	for (const u32 control : {0u, u32(AICS_FORWARD)}) {
		Play(1, control);
		actor->m_pShadow->m_dwState |= SHS_YIELDS;
		Play(1, control);
		CHECK(bool(physics::dGeomGetCollideBits(actor->m_pShadow->m_pGeom) & ECLB_GEOM_PHYSIC) == !control);
	}
}

TEST_CASE_FIXTURE(IdleMindGame, "While all soldiers are paused, also he who goes straight to his marker stands still") {
	g_bAIPaused = true;
	const QVec3 start = actor->origin;
	actor->m_pShadow->SetMoveModeToPoint(MSJM_EXACT, start + QVec3{3000, 0, 0}, 3000);
	host.RunFrames(60);
	CHECK(Distance(actor->origin, start) < 10);
	g_bAIPaused = false;
}

TEST_CASE("A lift carries an actor up, aside, and back again") {
	IdleMindGame game("", R"(object lift 8
at 0 -120 0
bounds -1500 -120 -1500  1500 120 1500
animation default frames 2
animation ride frames 61 rate 30
key 0  0 0 0
key 30  0 3000 0
key 60  0 0 0
animation rise frames 61 rate 30
key 0  0 0 0
key 60  0 1500 0
animation aside frames 121 rate 30
key 0  0 0 0
key 10  0 500 0
key 60  6000 500 3000
key 110  0 500 0
key 120  0 0 0
animation glide frames 121 rate 30
key 0  0 300 0
key 120  6000 300 0
animation rush frames 31 rate 30
key 0  0 300 0
key 30  6000 300 0
animation turn frames 61 rate 30
key 0  0 300 0
key 60  0 300 0  0 90 0
animation low frames 2
key 0  0 300 0
key last  0 300 0
animation sink frames 61 rate 30
key 0  0 300 0
key 60  0 0 0
animation high frames 2
key 0  0 3000 0
key last  0 3000 0
properties
	entity_type custom
	name 'lift'
	physicshadow 'common'
end
object friend 9
at 20000 20 0
properties
	entity_type monster
	name 'friend'
	model 'models/mifs/characters/soldier.mif'
end
box -1500 0 -2500  6000 200 -1600
)");
	CEntity* lift = g_pEM->FindEntityByName("lift");
	REQUIRE(lift);
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	CMonster* player = static_cast<CMonster*>(g_pEM->FindEntityByName("Visitor"));
	REQUIRE(player);
	player->SetOrigin({1800, 20, 0}); // beside the lift, whose edge he touches
	game.host.RunFrames(60);
	lift->SetAnim("ride", 0);
	f32 highest = 0;
	for (i32 i = 0; i < 150; i++) {
		game.host.RunFrames(1);
		highest = std::max(highest, game.actor->origin.y);
		CHECK(std::fabs(game.actor->origin.y - (lift->origin.y + 120)) < 200);
		CHECK(player->origin.y < 100);
	}
	CHECK(highest > 2900);
	CHECK(game.actor->origin.y < 30);
	player->SetOrigin({9000, 20, 0});
	lift->SetAnim("aside", 0);
	f32 farthest = 0;
	for (i32 i = 0; i < 250; i++) {
		CHECK((i % 10 != 0 || game.host.Save("ride") == "")); // he doesn't slip
		game.host.RunFrames(1);
		farthest = std::max(farthest, game.actor->origin.x);
		CHECK(std::fabs(game.actor->origin.x - lift->origin.x) < 400);
		CHECK(std::fabs(game.actor->origin.z - lift->origin.z) < 400);
	}
	CHECK(farthest > 5600);
	// It can also jump with him.
	lift->SetAnim("low", 0);
	game.host.RunFrames(10);
	game.actor->SetOrigin(lift->origin + QVec3{0, 130, 0});
	game.host.RunFrames(60);
	for (const char* place : {"high", "low", "high"}) {
		lift->SetAnim(place, 0);
		game.host.RunFrames(60);
		CHECK(std::fabs(game.actor->origin.y - (lift->origin.y + 120)) < 200);
	}
	lift->SetAnim("default", 0);
	game.host.RunFrames(60);
	lift->SetAnim("low", 0);
	game.host.RunFrames(10);
	// As it turns, he goes round with it.
	game.actor->SetOrigin(lift->origin + QVec3{1000, 130, 0});
	game.host.RunFrames(60);
	lift->SetAnim("turn", 0);
	game.host.RunFrames(150);
	CHECK(Distance(game.actor->origin, lift->origin + QVec3{0, 120, -1000}) < 250);
	lift->SetAnim("low", 0);
	game.actor->SetOrigin(lift->origin + QVec3{0, 130, 0});
	game.host.RunFrames(60);
	// Who only taps the key jumps, too.
	player->SetOrigin(lift->origin + QVec3{1000, 130, 0});
	game.host.RunFrames(60);
	game.host.GetClient(0).input.up = 3500;
	game.host.RunFrames(1);
	game.host.GetClient(0).input.up = 0;
	game.host.RunFrames(15);
	CHECK(player->origin.y > lift->origin.y + 500);
	game.host.RunFrames(60);
	player->AddVelocity({0, 6000, 0}); // nor does it hold whom a blast throws up
	game.host.RunFrames(15);
	CHECK(player->origin.y > lift->origin.y + 500);
	// Who jumps while it moves aside lands on the same place of it.
	game.host.RunFrames(60);
	const f32 place = player->origin.x - lift->origin.x;
	lift->SetAnim("glide", 0);
	game.host.RunFrames(30);
	const f32 ridden = player->origin.x - lift->origin.x, apart = player->origin.x - game.actor->origin.x;
	game.host.RunFrames(60);
	CHECK(std::fabs(player->origin.x - lift->origin.x - ridden) < 2); // he doesn't slip
	CHECK(std::fabs(player->origin.x - game.actor->origin.x - apart) < 2);
	game.host.GetClient(0).input.up = 3500;
	game.host.RunFrames(1);
	game.host.GetClient(0).input.up = 0;
	game.host.RunFrames(60);
	CHECK(player->origin.x - lift->origin.x > place - 300);
	// Nor does a long frame leave him behind.
	const f32 landed = player->origin.x - lift->origin.x;
	game.host.frameMilliseconds = 400;
	game.host.RunFrames(1);
	game.host.frameMilliseconds = 16;
	game.host.RunFrames(30);
	CHECK(player->origin.x - lift->origin.x > landed - 100);
	lift->SetAnim("low", 0);
	game.host.RunFrames(10);
	// It starts at full speed, and who stands close to its rear end stays on it. But it doesn't drag along who only touches it from a quay.
	player->SetOrigin(lift->origin + QVec3{-1400, 130, 0});
	game.actor->SetOrigin({1000, 210, -1620});
	game.host.RunFrames(60);
	lift->SetAnim("rush", 0);
	game.host.frameMilliseconds = 50;
	game.host.RunFrames(16);
	game.host.frameMilliseconds = 16;
	CHECK(player->origin.y > lift->origin.y);
	CHECK(game.actor->origin.x < 1200);
	lift->SetAnim("low", 0);
	game.host.RunFrames(10);
	// Who stands on it close to the quay goes down with it, instead of hanging there.
	game.actor->SetOrigin(lift->origin + QVec3{0, 130, -1400});
	game.host.RunFrames(60);
	lift->SetAnim("sink", 0);
	game.host.RunFrames(120);
	CHECK(game.actor->origin.y < 50);
	lift->SetAnim("low", 0);
	player->SetOrigin({1000, 430, 0});
	game.host.RunFrames(10);
	// He stays on a crate that rides there, and so does who walks on it.
	CSimplePhysic* crate = static_cast<CSimplePhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
	crate->origin = lift->origin + QVec3{0, 370, 0};
	crate->room = 0;
	crate->m_nGeomType = PSH_BOX;
	crate->MakeGeom({1500, 500, 1500});
	crate->BuildBody(true);
	g_pEM->LinkToRooms(crate);
	game.actor->SetOrigin(crate->origin + QVec3{0, 260, -600});
	player->SetOrigin(crate->origin + QVec3{0, 260, 600});
	game.host.RunFrames(60);
	lift->SetAnim("glide", 0);
	game.host.RunFrames(60);
	game.host.GetClient(0).input.yaw = -90;
	game.host.GetClient(0).input.forward = 400;
	game.host.RunFrames(60);
	game.host.GetClient(0).input.forward = 0;
	game.host.RunFrames(180);
	CHECK(std::fabs(player->origin.x - crate->origin.x) < 400);
	CHECK(player->origin.y > 550);
	CHECK(std::fabs(game.actor->origin.x - crate->origin.x) < 400);
	CHECK(game.actor->origin.x > 5000);
	CHECK(game.actor->origin.y > 550);
	crate->Delete();
	player->SetOrigin({9000, 20, 0});
	// On the way up he also steps out of somebody.
	CActor* other = static_cast<CActor*>(g_pEM->FindEntityByName("friend"));
	REQUIRE(other);
	other->AIC_WakeUp();
	lift->SetAnim("rise", 0);
	game.host.RunFrames(2);
	other->SetOrigin(lift->origin + QVec3{-50, 130, 0});
	game.actor->SetOrigin(lift->origin + QVec3{50, 130, 0});
	for (i32 i = 0; i < 50; i++) {
		other->SeparateFrom(*game.actor);
		game.actor->SeparateFrom(*other);
		game.host.RunFrames(1);
	}
	CHECK(game.actor->origin.x - other->origin.x > 600);
	// While it moves, they don't push one another off its edge.
	lift->SetAnim("aside", 0);
	game.host.RunFrames(25);
	other->SetOrigin(lift->origin + QVec3{-1000, 130, 0});
	game.actor->SetOrigin(lift->origin + QVec3{-1200, 130, 0});
	for (i32 i = 0; i < 50; i++) {
		other->SeparateFrom(*game.actor);
		game.actor->SeparateFrom(*other);
		game.host.RunFrames(1);
	}
	CHECK(game.actor->origin.y > lift->origin.y);
	other->Delete();
	lift->SetAnim("default", 0);
	game.actor->SetOrigin(QVec3{0, 130, 0});
	game.host.RunFrames(60);
	// A script takes him off it.
	game.actor->SetOrigin({lift->origin.x, 1500, lift->origin.z});
	game.host.RunFrames(2);
	CHECK(game.actor->origin.y > 1400);
}

TEST_CASE_FIXTURE(IdleMindGame, "A channel keeps an animation for 0.6 seconds; only strikes cut into a gait") {
	CActor& body = *actor;
	const f32 start = g_fAITime + 1;
	const auto play = [&](f32 after, const char* name) {
		g_fAITime = start + after;
		return body.PlayAnimation(name, 1, true);
	};
	CHECK(play(0, "run_forward"));
	CHECK(!play(0.4f, "attack_butt_kick1")); // the gait is too young
	CHECK(play(0.5f, "run_forward"));
	CHECK(play(0.7f, "stay_war"));
	CHECK(!play(1, "attack_throw"));
	CHECK(play(1, "attack_butt_kick1"));
	CHECK(!play(1.1f, "no_such"));
}

TEST_CASE_FIXTURE(IdleMindGame, "A jump is shown even when he has just begun to walk, and he goes on as soon as he has landed") {
	Play(30, AICS_FORWARD);
	actor->AIC_Jump();
	std::string steps;
	i32 frames = 0, landed = 0;
	for (; frames < 200 && actor->m_nJumpState != AJS_NONE; frames++) {
		Play(1, AICS_FORWARD);
		steps += steps.ends_with(Playing()) ? "" : " " + Playing();
		landed += actor->m_nJumpState == AJS_LANDING;
	}
	CHECK(steps == " jmp_start jmp_fly jmp_end wlk_forward");
	CHECK(landed < 25); // the ten pictures of jmp_end

	actor->AIC_Jump();
	while (Playing() != "jmp_fly") {
		Play(1, AICS_FORWARD);
	}
	actor->AIC_ForcePlayAnimationLO("humor1", true);
	Play(100, AICS_FORWARD);
	CHECK(Playing() == "humor1");
	actor->AIC_ForcePlayAnimationLO("", true);
	Play(5, AICS_FORWARD);
	CHECK(Playing() == "wlk_forward"); // he doesn't land again
}

TEST_CASE("What he is told while he leaps begins where he lands") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.AIC_WakeUp();
	game.host.RunFrames(60);
	actor.AIC_Jump();
	game.host.RunFrames(5);
	REQUIRE(actor.AIT_SetBehavior(-1, "checkalarm"));
	game.host.RunFrames(5);
	CHECK((actor.m_dwActorState & AISS_NEWBEHAVIOR));
	game.host.RunFrames(60);
	CHECK(!(actor.m_dwActorState & AISS_NEWBEHAVIOR));

	// Nor does it brake his run-up, which would show when frames are long.
	actor.SetPosition({42000, 20, 20000}, {}, actor.room);
	REQUIRE(actor.AIT_SetBehavior(-1, "attacktoposition run movetoposition \"61600 20 24600\""));
	game.host.frameMilliseconds = 50;
	game.host.RunFrames(30);
	actor.AIC_Jump();
	game.host.RunFrames(1);
	REQUIRE(actor.AIT_SetBehavior(-1, "checkalarm"));
	const QVec3 start = actor.origin;
	game.host.RunFrames(8);
	CHECK(Distance(actor.origin, start) > 1000);
	game.host.frameMilliseconds = 16;
	game.host.RunFrames(60);
}

TEST_CASE_FIXTURE(IdleMindGame, "Without a ragdoll the body of a dead actor stays where it fell, and its weapon beside it") {
	Set("addweapon mp40");
	Set("side player"); // which is spared from its own shots, but not from such an order
	delete std::exchange(actor->m_pRagdoll, nullptr);
	actor->Die();
	host.RunFrames(2);
	CHECK(actor->IsDying());
	CHECK(Playing().starts_with("dth_front"));
	CHECK(!actor->GetWeapon(EWI_MP40));
	i32 guns = 0;
	for (const CEntity* entity : g_pEM->m_Entities) {
		guns += entity->m_dwType == ET_PHYSICITEM && !(entity->dwFlags & EF_HIDDEN) && Distance(entity->origin, actor->origin) < 2000;
	}
	CHECK(guns == 1);
	CHECK((actor->dwFlags & EF_SHOWN_WEAPON_MASK) == 0);
	CHECK(actor->m_nAIIndex != -1);
	host.RunFrames(70);
	CHECK(actor->m_nAIIndex == -1);
	CHECK((actor->m_dwActorState & AISS_CORPSE));
	CHECK(actor->m_nListRoom == actor->room);
	CHECK(actor->room != -1);
	CHECK(actor->GetLocalBox()->max.y == 400);
}
