// Who takes part in the AI, who looks around in a frame, and who gets its events.
#include "game/ai/actor/actor.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/ai_projectile_info.h"
#include "tests/ai/ai_level.h"

namespace {

// A creature in the entity table that records what the AI tells it.
class Watcher : public CMonster {
public:
	Watcher(u32 type, i32 party, f32 x) {
		m_dwType = type;
		m_nParty = u32(party);
		origin = {x, 0, 0};
		dwNumber = g_pEM->m_Entities.Take();
		g_pEM->m_Entities[dwNumber] = this;
		m_nUID = EntityUid(1000 + dwNumber);
		g_pAIManager->RegisterMonster(this);
	}
	~Watcher() override {
		g_pAIManager->UnregisterMonster(this);
		if (g_pEM->GetEntityAt(dwNumber) == this) {
			g_pEM->m_Entities.Release(dwNumber);
		}
	}

	void DetectEnemy(CMonster* other) override { seen.push_back(other); }
	void NoticeProjectile(CAIProjectileInfo*) override { dangers++; }
	bool IgnoresEvent(const CEvent&) override { return isDeaf; }
	f32 GetCorpseTimer() override { return corpseTime; }
	void DetachFromRagdoll() override { isDetached = true; }

	std::vector<CMonster*> seen;
	i32 dangers = 0;
	bool isDeaf = false;
	bool isDetached = false;
	f32 corpseTime = 0;
};

struct Danger final : CAIProjectileInfo {
	explicit Danger(CEntity* entity) : entity(entity) {}
	f32 GetParam(i32) override { return 0; }
	CEntity* GetEntity() override { return entity; }

	CEntity* entity;
};

// The visitor and the guns of the sample level leave the AI, so that only the test's creatures take part.
class EmptyAI : public AILevel {
public:
	EmptyAI() {
		for (i32 slot : ai.m_Monsters) {
			ai.UnregisterMonster(ai.m_Monsters[slot]);
		}
		ai.m_Monsters.SortFree();
		g_pEM->GetLocalPlayer()->ClearQueue(); // otherwise he would come back
	}

	CAIManager& ai = *g_pAIManager;
};

} // namespace

TEST_CASE("One actor looks around in a frame, and so do the vehicles before it") {
	EmptyAI level;
	Watcher player(ET_PLAYER, EAP_PLAYER, 0), gun(ET_TECHNICS, EAP_NAZI, 1000), first(ET_ACTOR, EAP_NAZI, 2000),
		second(ET_ACTOR, EAP_REBEL, 3000), spy(ET_PLAYER, EAP_PLAYER, 4000), dead(ET_ACTOR, EAP_REBEL, 5000);
	spy.m_dwMonsterFlags |= MNF_SPY;
	dead.m_dwState |= ESB_DYING;
	dead.corpseTime = 1e9f;
	Danger danger(&player);
	danger.UpdateOwner(&player);
	danger.UpdateOwner(&player);
	CHECK(level.ai.m_Projectiles.GetCount() == 1);
	gun.m_fVisibilityDistance1 = 2000;

	level.ai.Update();
	CHECK(gun.seen == std::vector<CMonster*>{&player, &second}); // at its distance exactly
	CHECK(gun.dangers == 0);
	CHECK(first.seen == std::vector<CMonster*>{&player, &second, &dead});
	CHECK(first.dangers == 1);
	CHECK(second.seen.empty());
	level.ai.Update();
	CHECK(second.seen == std::vector<CMonster*>{&gun, &first});
	CHECK(first.dangers == 1);
	level.ai.Update(); // past the dead one, and round
	CHECK(first.dangers == 2);
	CHECK(player.seen.empty());
	CHECK(dead.seen.empty());

	PauseAI();
	level.ai.Update();
	CHECK(second.dangers == 1);
	ContinueAI();
}

TEST_CASE("The AI deletes a dead creature only when a ragdoll has taken its place") {
	EmptyAI level;
	Watcher* corpse = new Watcher(ET_ACTOR, EAP_NAZI, 0);
	Watcher living(ET_ACTOR, EAP_NAZI, 0), danger(ET_ACTOR, EAP_REBEL, 0);
	const i32 place = corpse->dwNumber;
	corpse->m_dwState |= ESB_DYING;
	level.ai.Update();
	CHECK(level.ai.m_Monsters.GetCount() == 3);
	CHECK(living.seen.size() == 1);

	g_pEM->m_Entities[place] = &danger;
	corpse->corpseTime = g_fAITime + 1;
	level.ai.Update();
	level.ai.Update();
	CHECK(level.ai.m_Monsters.GetCount() == 3);
	corpse->corpseTime = g_fAITime;
	level.RunFrames(1);
	level.ai.Update();
	CHECK(level.ai.m_Monsters.GetCount() == 2);
	CHECK(level.ai.m_Monsters.GetFirst() == living.m_nAIIndex);
	g_pEM->m_Entities.Release(place);
}

TEST_CASE("Events reach living creatures that can hear them, and never use up the pool") {
	EmptyAI level;
	Watcher sender(ET_ACTOR, EAP_NAZI, 0), comrade(ET_ACTOR, EAP_NAZI, 0), enemy(ET_ACTOR, EAP_PLAYER, 0), player(ET_PLAYER, EAP_NAZI, 0),
		deaf(ET_ACTOR, EAP_NAZI, 0), dead(ET_ACTOR, EAP_NAZI, 0), gone(ET_ACTOR, EAP_NAZI, 0);
	deaf.isDeaf = true;
	dead.m_dwState |= ESB_DELETED;
	const i32 place = gone.dwNumber;
	g_pEM->m_Entities[place] = &player;
	const auto count = [&] {
		std::vector<i32> queued;
		for (Watcher* watcher : {&sender, &comrade, &enemy, &player, &deaf, &dead, &gone}) {
			queued.push_back(watcher->GetQueuedCount());
			watcher->ClearQueue();
		}
		return queued;
	};
	const i32 used = g_EventPool.GetUsedCount();
	level.ai.BroadcastEvent(NewEvent(ET_AISound), ET_ACTOR);
	CHECK(count() == std::vector<i32>{1, 1, 1, 0, 0, 0, 0});
	level.ai.BroadcastEventToFriends(NewEvent(ET_AISound), ET_ACTOR | ET_PLAYER, sender);
	CHECK(count() == std::vector<i32>{0, 1, 0, 1, 0, 0, 0});
	level.ai.BroadcastEvent(NewEvent(ET_AISound), ET_DOOR);
	CHECK(count() == std::vector<i32>(7));
	CHECK(g_EventPool.GetUsedCount() == used);
	g_pEM->m_Entities[place] = &gone;
}

TEST_CASE("Each keeps its number in the list, and the last number that became free is given first") {
	EmptyAI level;
	Watcher first(ET_PLAYER, EAP_PLAYER, 0), second(ET_PLAYER, EAP_PLAYER, 0), third(ET_PLAYER, EAP_PLAYER, 500);
	level.ai.m_nMonsterCursor = second.m_nAIIndex;
	const i32 place = second.m_nAIIndex;
	level.ai.UnregisterMonster(&second);
	level.ai.UnregisterMonster(&second);
	CHECK(level.ai.m_nMonsterCursor == third.m_nAIIndex);
	CHECK(second.m_nAIIndex == -1);
	CHECK(level.ai.FindMonsterNearExcept(&first, {0, 9000, 0}, 499) == nullptr);
	CHECK(level.ai.FindMonsterNearExcept(&first, {0, 9000, 0}, 500) == &third);
	level.ai.RegisterMonster(&second);
	CHECK(second.m_nAIIndex == place);
}

TEST_CASE("Without a brain file's name a level runs without the AI") {
	SampleCopy copy;
	TestGame game;
	game.host.console.SetVariableString("ai_taibrainfile", "");
	CHECK(game.host.StartLevel("sample") == "");
	CHECK(!g_pAIManager);
	game.host.ConnectClient(0, "Visitor");
	game.host.RunFrames(30);
	CHECK(game.host.Save("mute") == "");
	CHECK(game.host.Load("mute") == "");
	game.host.RunFrames(3);
	game.host.EndLevel();
	CHECK(game.recorder.Texts(LogKind::Error).empty());
}

TEST_CASE("A loaded game has everybody at his old number, and the lowest free one comes next") {
	AILevel level;
	std::vector<CMonster*> actors;
	for (i32 i = 0; i < 6; i++) {
		actors.push_back(g_pEM->Create(ET_ACTOR)->GetMonster());
		g_pAIManager->RegisterMonster(actors.back());
	}
	const i32 first = actors[0]->m_nAIIndex, place = actors[2]->dwNumber;
	for (i32 i : {4, 1, 3}) {
		g_pAIManager->UnregisterMonster(actors[size_t(i)]);
	}
	g_pAIManager->SetRelaxMusic(true, "calm", 500);
	const f32 time = g_fAITime;
	REQUIRE(level.host.Save("lists") == "");
	level.RunFrames(20);
	REQUIRE(level.host.Load("lists") == "");

	CHECK(g_fAITime == time);
	CHECK(g_pAIManager->m_RelaxMusicName.text == std::string("calm"));
	std::vector<i32> numbers;
	for (i32 slot : g_pAIManager->m_Monsters) {
		if (slot >= first) { // the player came before them
			numbers.push_back(slot - first);
		}
	}
	CHECK(numbers == std::vector<i32>{0, 2, 5});
	CHECK(g_pAIManager->m_Monsters[first + 2] == g_pEM->GetEntityAt(place));
	CMonster* next = g_pEM->Create(ET_ACTOR)->GetMonster();
	g_pAIManager->RegisterMonster(next);
	CHECK(next->m_nAIIndex == first + 1);
	level.RunFrames(3);
	CHECK(g_fAITime == doctest::Approx(time + 0.06f).epsilon(1e-4));
}

TEST_CASE("A soldier whom a script makes during play has his squad at once, also after a save or a load") {
	AILevel level;
	level.RunFrames(2);
	SUBCASE("") {}
	SUBCASE("saved") {
		REQUIRE(level.host.Save("squads") == "");
	}
	SUBCASE("loaded") {
		REQUIRE(level.host.Save("squads") == "");
		REQUIRE(level.host.Load("squads") == "");
	}
	REQUIRE(
		g_pLuaScript->DoBuffer("fresh = {entity_type = 'monster', name = 'fresh', origin = QVec3:new(24000, 200, 4000), room = 'yard', "
	                           "udp = \"model 'models/mifs/characters/soldier.mif' initserver {\\nside nazi\\nactorscript soldier\\n}\"} "
	                           "SpawnEntity('fresh')",
	                           "test") == LS_DONE);
	const CEntity* fresh = g_pEM->FindEntityByName("fresh");
	REQUIRE(fresh);
	CHECK(static_cast<const CActor*>(fresh)->m_pMaster);
}
