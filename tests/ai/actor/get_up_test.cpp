// Actors that are knocked down, and their ragdolls.
#include "engine/math/vector.h"
#include "game/core/ai_timer.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/ai/actor/idle_mind.h"

TEST_CASE("An actor who is knocked down gets up as soon as his body lies still, in the place where it fell") {
	static constexpr const char* ALLEY = "box 350 0 -3000  1500 3000 3000\nbox -1500 0 -3000  -350 3000 3000\n";
	static constexpr const char* TURNTABLE = "object turntable 8\nat 300 -100 0\nbounds -2500 -100 -2500  2500 108 2500\n"
											 "animation default frames 121 rate 30 loop\nkey 0  0 0 0\nkey 60  0 0 0  0 180 0\n"
											 "key last  0 0 0  0 360 0\nproperties\n\tentity_type custom\n\tphysicshadow 'common'\nend\n";
	for (const char* solids : {"", ALLEY, TURNTABLE}) {
		CAPTURE(solids);
		IdleMindGame game("", solids);
		CActor* actor = game.actor;
		REQUIRE(actor->StartKnockDown());
		actor->m_fShellShockStart = g_fAITime;
		actor->m_dwActorState |= AISS_SHELLSHOCKED;
		game.Play(5);
		CHECK(actor->IsBodyLow());
		CHECK(actor->m_pShadow->m_nMoveMode == MSJM_FREEZE);
		const QVec3 place = actor->origin;
		bool hasRisen = false;
		for (i32 i = 0; i < 900 && actor->m_pRagdollForBackUp; i++) {
			game.Play(1);
			hasRisen |= game.Playing().starts_with("downup_face");
		}
		CHECK(hasRisen);
		CHECK(!actor->m_pRagdollForBackUp);
		CHECK(actor->m_pShadow->m_nMoveMode == MSJM_GROUND_MOVING);
		CHECK(Distance(actor->origin, place) < 2500); // the turntable takes him along
		CHECK(std::fabs(actor->origin.y) < 10);
		game.Play(60);
		CHECK(game.Playing() == "stay");
		CHECK(!actor->IsDying());
	}
}

TEST_CASE_FIXTURE(IdleMindGame, "Whom a script moves while he lies stands there at once") {
	REQUIRE(actor->StartKnockDown());
	Play(5);
	EventPtr event = NewEvent(ET_SetPosition);
	for (const f32 value : {2000.0f, 200.0f, 1000.0f}) {
		event->args.AddFloat(value);
	}
	actor->Send(std::move(event));
	Play(60);
	CHECK(!actor->m_pRagdollForBackUp);
	CHECK(Distance(actor->origin, {2000, 0, 1000}) < 10);
}

TEST_CASE_FIXTURE(IdleMindGame, "Nobody gets up behind the backs of all players") {
	REQUIRE(host.ConnectClient(0, "Visitor") == "");
	host.console.SetVariableInt("sv_maxclients", 2);
	REQUIRE(host.ConnectClient(1, "Other") == "");
	host.RunFrames(20);
	for (f32 distance : {2000.0f, 9000.0f}) { // of the second player
		for (i32 client : {0, 1}) {
			CEntity* player = g_pEM->m_pClients->Find(client)->entity;
			player->SetPosition(actor->origin + QVec3{client ? distance : 9000.0f, 0, 2000.0f * f32(client)}, {},
			                    actor->room); // looks away
		}
		REQUIRE(actor->StartKnockDown());
		actor->m_fShellShockStart = g_fAITime;
		for (i32 i = 0; i < 900 && !actor->IsDying() && actor->m_pRagdollForBackUp; i++) {
			Play(1);
		}
		CHECK(actor->IsDying() == (distance > 5000));
	}
}

TEST_CASE_FIXTURE(IdleMindGame, "A ragdoll takes the place of a dead actor, who is gone a second later") {
	host.console.SetVariableFloat("ai_disable", 0); // the AI's frame removes the dead
	const i32 place = actor->dwNumber;
	actor->Die();
	host.RunFrames(3);
	CEntity* body = g_pEM->GetEntityAt(place);
	REQUIRE(body);
	CHECK(body->m_dwType == ET_RAGDOLL);
	CHECK(body->GetMonster() == actor);
	CHECK(body->room == 0);
	host.RunFrames(90);
	CHECK(g_pEM->GetEntityAt(place) == body);
	CHECK(!body->GetMonster());
	CHECK(g_pAIManager->m_Monsters.GetCount() == 0);
	actor = nullptr;
}

TEST_CASE("Some actors leave no body, and the bodies of others explode") {
	static constexpr struct {
		const char* kind;
		i32 frames; // until the body is gone
	} CASES[] = {{"removeondie", 10}, {"autoexplodecorpse", 400}};
	for (const auto& row : CASES) {
		CAPTURE(row.kind);
		IdleMindGame game(std::string("bodytype humanlike ") + row.kind);
		game.host.console.SetVariableFloat("ai_disable", 0);
		REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
		game.host.RunFrames(20);
		CEntity* player = g_pEM->GetLocalPlayer();
		REQUIRE(player);
		player->SetPosition(game.actor->origin + QVec3{2000, 0, 0}, {}, game.actor->room);
		const i32 place = game.actor->dwNumber;
		const f32 health = player->m_fHealth;
		std::exchange(game.actor, nullptr)->Die();
		game.host.RunFrames(row.frames);
		const CEntity* body = g_pEM->GetEntityAt(place);
		CHECK((!body || (body->m_dwState & ESB_DELETED)));
		CHECK((player->m_fHealth < health) == (row.frames > 100));
	}
}

TEST_CASE_FIXTURE(IdleMindGame, "An actor who joined the running game falls where he dies, and comes back") {
	actor->Revive();
	Play(60, AICS_FORWARD);
	CHECK(Playing() == "wlk_forward");
	const f32 turnSpeed = actor->m_LegsYaw.speed;
	actor->Send(NewDamage(NO_ENTITY, NO_ENTITY, 0.8f * actor->m_fHealth, MOD_MP40));
	CHECK(actor->m_LegsYaw.speed < turnSpeed);
	actor->AIT_SetBehavior(-1, "firing");
	CHECK(!actor->AIT_SetBehavior(-1, "checkalarm"));
	REQUIRE(actor->m_pPostponedBehavior);
	actor->Send(NewDamage(NO_ENTITY, NO_ENTITY, 1000, MOD_FORCED_DEATH));
	REQUIRE(actor->IsDying());
	const QVec3 place = actor->origin;
	host.RunFrames(40);
	CHECK(Playing().starts_with("dth_"));
	CHECK(Distance(actor->origin, place) < 100);
	host.RunFrames(90);
	CHECK(!actor->IsDying());
	CHECK(actor->m_fHealth > 0);
	CHECK(!actor->m_pPostponedBehavior); // orders from his former life don't count
	host.console.SetVariableFloat("ai_disable", 0);
	host.RunFrames(2);
	CHECK(actor->m_LegsYaw.speed == turnSpeed); // nor do wounds
	actor->AIC_SetMoveType(EMT_MOVE_WOUNDED);
	host.RunFrames(2);
	CHECK(actor->m_LegsYaw.speed == turnSpeed);
}
