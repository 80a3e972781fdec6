// How actors sleep and wake, their frame, and their orders to move.
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/way_distance.h"
#include "game/creatures/hit_zones.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/ai/actor/actor_game.h"

static bool IsAwake(const CActor& actor) {
	return actor.m_nAIIndex != -1;
}

// A player nearby does this once a second.
static void Wake(CActor& actor, const CEntity& source) {
	EventPtr event = NewEvent(ET_WakeUpActors);
	event->args.AddInt(source.dwNumber);
	actor.Send(std::move(event));
}

TEST_CASE("Only somebody nearby wakes an actor, unless the actor waits for a trigger") {
	ActorGame game;
	CActor& actor = *game.actor;
	CEntity* source = g_pEM->Create(ET_DUMMY);
	source->room = 0;
	source->origin = {1000, 20, 0};
	actor.m_dwActorSettings |= AIAP_MANUALWAKEUP;
	Wake(actor, *source);
	CHECK(!IsAwake(actor));
	actor.SetTriggered(source, true);
	CHECK(IsAwake(actor));
	CHECK(!(actor.dwFlags & EF_NOT_COUNTED));
	game.host.RunFrames(3);

	actor.AIC_Sleep();
	CHECK(!IsAwake(actor));
	CHECK((actor.dwFlags & EF_NOT_COUNTED) == EF_NOT_COUNTED);
	game.host.RunFrames(1);
	Wake(actor, *source);
	CHECK(IsAwake(actor));
}

TEST_CASE("A large body that wakes removes the things that have come to lie in it") {
	static constexpr const char* CRATES = "object crate1 8\nat 100 260 0\nproperties\nentity_type simplephysic\nname 'near'\n"
										  "model 'models/mifs/physic/shared/crate.mif'\nend\n"
										  "object crate2 9\nat 5000 260 0\nproperties\nentity_type simplephysic\nname 'far'\n"
										  "model 'models/mifs/physic/shared/crate.mif'\nend\n";
	ActorGame game("", "side nazi\nmonstertype soldier", CRATES);
	CEntity *inside = g_pEM->FindEntityByName("near"), *outside = g_pEM->FindEntityByName("far");
	REQUIRE(inside);
	REQUIRE(outside);
	game.actor->m_pShadow->m_dwState |= SHS_ENLARGED;
	game.actor->AIC_WakeUp();
	game.host.RunFrames(2);
	CHECK(bool(inside->m_dwState & ESB_DELETED));
	CHECK(!(outside->m_dwState & ESB_DELETED));
}

TEST_CASE("An actor in another room wakes by the length of the way, and may sleep when it is long again") {
	SampleCopy copy;
	TestGame game;
	REQUIRE(game.host.StartLevel("sample") == "");
	CActor& actor = static_cast<CActor&>(*g_pEM->FindEntityByName("guard1"));
	CEntity* source = g_pEM->Create(ET_DUMMY); // in the hall
	source->room = 0;
	source->origin = {3000, 20, 5000};
	const f32 way = GetWayDistance(source->origin, source->room, actor.origin, actor.room);
	const auto wakeWithin = [&](f32 reach) {
		game.host.console.SetVariableFloat("ai_wakeupdist", reach);
		Wake(actor, *source);
	};
	wakeWithin(way - 1100);
	CHECK(!IsAwake(actor));
	wakeWithin(way - 900);
	CHECK(IsAwake(actor));

	// Not in its first ten seconds, and the time counts from the first far noise on.
	const auto isCandidate = [&] { return bool(actor.m_dwActorState & AISS_SLEEPCANDIDATE); };
	wakeWithin(way - 900);
	CHECK(!isCandidate());
	g_fAITime = actor.m_fWakeUpStart + 11;
	wakeWithin(way - 900);
	CHECK(isCandidate());
	const f32 sleepTime = actor.m_fSleepCandidateTime;
	CHECK(sleepTime == g_fAITime + 2);
	g_fAITime += 1;
	wakeWithin(way - 900);
	CHECK(actor.m_fSleepCandidateTime == sleepTime);
	wakeWithin(way + 1);
	CHECK(!isCandidate());

	// A script that keeps him awake, or wakes him, is in time until he sleeps.
	for (const u32 id : {ET_ManualSleep, ET_ForceWakeUp}) {
		g_fAITime = actor.m_fWakeUpStart + 11;
		wakeWithin(way - 900);
		REQUIRE(isCandidate());
		actor.m_pMaster->m_dwMasterFlags |= MSF_SLEEPOK;
		actor.Send(NewEvent(id));
		CHECK(!isCandidate());
		CHECK(!(actor.m_pMaster->m_dwMasterFlags & MSF_SLEEPOK));
		actor.Send(MakeEvent(ET_ManualSleep, "off"));
	}
}

TEST_CASE("A sleeping actor only handles its events") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.m_fPainLevel = 50;
	actor.Post(NewEventFromLine("allowjump on"));
	g_pEM->WakeEntity(&actor, 1000);
	game.host.RunFrames(3);
	CHECK(bool(actor.m_dwActorSettings & AIAP_ALLOWJUMP));
	CHECK(bool(actor.m_dwActorState & AISS_WASASLEEP));
	CHECK(actor.m_fPainLevel == 50);
	actor.AIC_WakeUp();
	game.host.RunFrames(3);
	CHECK(!(actor.m_dwActorState & AISS_WASASLEEP));
	CHECK(actor.m_fPainLevel < 50);

	// What a script has sent just before he falls asleep isn't lost, but the marks of his animations are.
	actor.Post(NewEventFromLine("allowjump off"));
	actor.Post(NewEventFromLine("manualsleep on", EVS_CHANNEL_TWO));
	actor.AIC_Sleep();
	game.host.RunFrames(2);
	CHECK(!(actor.m_dwActorSettings & AIAP_ALLOWJUMP));
	CHECK(!(actor.m_dwActorSettings & AIAP_MANUALSLEEP));
	CHECK(!IsAwake(actor));
}

TEST_CASE("Who has slept on his way doesn't make up for it in one step") {
	SampleCopy copy;
	TestGame game;
	REQUIRE(game.host.StartLevel("sample") == "");
	CActor& actor = static_cast<CActor&>(*g_pEM->FindEntityByName("guard1"));
	actor.AIC_WakeUp();
	game.host.RunFrames(10);
	REQUIRE(actor.AIT_SetBehavior(-1, "movetopointexact walk forward walk (66000 0 12000) 1"));
	game.host.RunFrames(60);
	const f32 pace = actor.m_flVelocity;
	REQUIRE(pace > 0);
	actor.AIC_Sleep();
	game.host.RunFrames(60);
	actor.m_dwActorState &= ~AISS_WASASLEEP; // as if nobody had been near enough to update him
	actor.AIC_WakeUp();
	for (i32 frame = 0; frame < 5; frame++) {
		game.host.RunFrames(1);
		CHECK(actor.m_flVelocity <= pace + 1);
	}
}

TEST_CASE("Others see and aim at an actor's limbs where its animation holds them") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.AIC_WakeUp();
	game.host.RunFrames(3);
	REQUIRE(actor.m_pHitZones);
	for (i32 point : {BP_HEAD, BP_LEFT_HAND, BP_RIGHT_HAND, BP_TORSO, BP_LEFT_LEG, BP_RIGHT_LEG}) {
		CAPTURE(point);
		QVec3 place;
		actor.GetOrigin(place, point);
		const i32 zone = actor.m_pHitZones->m_aNamedZones[point];
		REQUIRE(zone != -1);
		CHECK(BBoxContainsPoint(actor.m_pHitZones->m_pZones[zone].Bounds, place));
	}
}

TEST_CASE("A helmet that is a thing of its own belongs to the part of the actor that wears it") {
	ActorGame game;
	game.folder.Write("models/itemstable", "items\n{\nhelmet \"models/mifs/objects/helmet.mif\" simple { }\n}\nitem_groups\n{\n}\n");
	REQUIRE(game.host.StartLevel("post") == "");
	const CEntity* helmet = nullptr;
	const CActor* actor = nullptr;
	for (CEntity* entity : g_pEM->m_Entities) {
		helmet = entity->m_dwType == ET_SIMPLEPHYSIC ? entity : helmet;
		actor = entity->m_dwType == ET_ACTOR ? static_cast<CActor*>(entity) : actor;
	}
	REQUIRE(helmet);
	REQUIRE(actor);
	i32 zones = 0;
	for (i32 i = 0; i < actor->m_pHitZones->m_nZones; i++) {
		zones += actor->m_pHitZones->m_pZones[i].Physic.Get() == helmet;
	}
	CHECK(zones == 1);
}

TEST_CASE("An actor's answers to scripts stay the same for one frame of the AI") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.m_dwActorState |= AISS_DAMAGED | AISS_ENEMYDETECTED;
	actor.UpdateStateFlags();
	CHECK(actor.Damaged());
	CHECK(actor.IsEnemyDetected());
	actor.UpdateStateFlags();
	CHECK(!actor.Damaged());
	CHECK(!actor.IsEnemyDetected());
}

TEST_CASE("An actor that leaves the world is deleted") {
	ActorGame game;
	game.actor->AIC_WakeUp();
	const TEntityRef actor = game.actor->GetRef();
	game.actor->SetPosition({1e6f, 0, 0}, {}, 0);
	game.host.RunFrames(3);
	CHECK((!actor.Get() || actor.Get()->IsDead()));
}

TEST_CASE("The model's animations limit the gaits, and some gaits can't be requested") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.m_dwAnimAvailability = 0;
	actor.AIC_SetMoveType(EMT_MOVE_RUNCROOKED);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_RUN);
	actor.AIC_SetMoveType(EMT_MOVE_PANZER);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_RUN);
	CHECK(game.Count("Can't set new mode 'panzer' - not alowed for set") == 1);
	actor.m_nMoveType = EMT_MOVE_ALTERNATIVE;
	actor.AIC_MoveType(EMT_MOVE_WALK);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_RUN);

	actor.m_fMoveDirTimeout = 5;
	actor.AIC_MoveForward();
	actor.AIC_MoveLeft();
	CHECK((actor.m_dwActorControl & AICS_MOVE) == AICS_LEFT);
	CHECK(actor.m_fMoveDirTimeout == -1);
	actor.m_nMoveType = EMT_MOVE_RUN;
	actor.AIC_MoveForward();
	actor.m_dwActorControl |= AICS_ATTACK1 | AICS_ATTACKING1;
	CHECK(std::string(actor.GetActionFlagsText()) == "[run] forward attack1 attacking1");
}

TEST_CASE("A standing actor doesn't run on, whatever his gait was") {
	ActorGame game;
	for (i32 gait = 0; gait < EMT_MOVE_COUNT; gait++) {
		CHECK(std::string(game.actor->GetMoveAnimationName(gait, MAC_STAY)).find("forward") == std::string::npos);
	}
}

TEST_CASE("The sector of a move changes at once only to the opposite one") {
	ActorGame game;
	CActor& actor = *game.actor;
	static constexpr f32 AHEAD = 0, BACK = 180, LEFT = 270, GAP = 50;
	g_fAITime = 10;
	actor.UpdateMoveSector(AHEAD);
	actor.UpdateMoveSector(LEFT);
	CHECK(actor.m_nMoveSector == 1);
	actor.UpdateMoveSector(BACK);
	CHECK(actor.m_nMoveSector == 2);
	actor.UpdateMoveSector(GAP);
	CHECK(actor.m_nMoveSector == 0);
	g_fAITime = 11.1f;
	actor.UpdateMoveSector(LEFT);
	CHECK(actor.m_nMoveSector == 3);
	g_fAITime = 11.7f;
	actor.UpdateStateFlags();
	CHECK(actor.m_nMoveSector == 0);
}

TEST_CASE("Developers walk a chosen actor with the arrow keys") {
	static constexpr i32 KEY_UP = 0xC8;
	ActorGame game;
	CActor& actor = *game.actor;
	game.host.commands.Run(-1, "startdebug");
	g_pTAIDebugger->m_nSelectedActor = actor.m_nUID;
	game.host.console.SetVariableFloat("ai_manualcontrol", 1);
	actor.AIC_WakeUp();
	game.host.RunFrames(60);
	const QVec3 start = actor.origin;
	const f32 yaw = actor.m_LegsYaw.current;
	game.host.input.Press(KEY_UP);
	game.host.RunFrames(60);
	const QVec3 way = actor.origin - start;
	CHECK(Dot(way, AngleForward({0, yaw, 0})) > 1000);
	CHECK(std::fabs(way.y) < 50); // on the ground
}

TEST_CASE("There is memory for the behaviours of all creatures that the AI can hold") {
	ActorGame game;
	std::vector<CBehavior*> behaviors;
	for (i32 i = 0; i < GetAICapacity(); i++) {
		behaviors.push_back(CreateBehavior(behavior_idle, game.actor));
	}
	CHECK(std::ranges::count(behaviors, nullptr) == 0);
	std::ranges::for_each(behaviors, DeleteBehavior);
}
