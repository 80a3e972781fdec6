#include <doctest/doctest.h>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <random>

#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/level_state.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_list_check.h"
#include "game/entities/script_vars.h"
#include "game/entities/tag_array.h"
#include "game/objects/items/items_table.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/world/stepper.h"
#include "game/weapons/weapon.h"
#include "tests/entities/entity_game.h"
#include "tests/support/saved_level.h"

namespace {

// Entities without a level, and a save of them alone.
struct ArchiveGameTest : TestFolder, EntityGame {
	bool Run(bool saving) {
		CMedia media(false);
		std::filesystem::create_directories("saves");
		REQUIRE((saving ? media.OpenForWrite("test", "sav") : media.OpenForRead("test", "sav", true)));
		em.External(media);
		media.Close();
		return !media.failed;
	}
	void SaveAndLoad() {
		REQUIRE(Run(true));
		FlushEntities();
		const bool loaded = Run(false);
		CAPTURE(Lines());
		REQUIRE(loaded);
	}
};

// With the ragdolls that creatures keep for their death.
std::vector<CEntity*> AllEntities() {
	std::vector<CEntity*> entities;
	for (CEntity* entity : g_pEM->m_Entities) {
		entities.push_back(entity);
		CMonster* creature = entities.back()->GetMonster();
		if (creature && creature != entities.back()) {
			entities.push_back(creature); // dead, and owned by its body
		}
		for (CRagdollPhysic* ragdoll : {creature ? creature->m_pRagdoll : nullptr, creature ? creature->m_pRagdollForBackUp : nullptr}) {
			if (ragdoll) {
				entities.push_back(ragdoll);
			}
		}
	}
	return entities;
}

// The values of an entity that a load may change.
struct Changing {
	TAnimChannelState channels[2], pushed[2];
	TMoment deleteTime;
	u32 state, flags;
	u32 wokenBits = 0; // of a physics object; irrelevant in a new process
	std::vector<TAnimChannelState> inHands;

	explicit Changing(const CEntity& entity) : deleteTime(entity.m_dwDeleteTime), state(entity.m_dwState), flags(entity.dwFlags) {
		std::copy_n(entity.channels, 2, channels);
		std::copy_n(entity.m_PushedChannels, 2, pushed);
		if (const CPhysic* physic = CPhysic::From(const_cast<CEntity*>(&entity))) {
			wokenBits = physic->m_dwPhysicFlags2 & EPHF2_ACTIVATED;
		}
		for (const TAnimChannelState* animation : InHandsOf(entity)) {
			inHands.push_back(*animation);
		}
	}
	static std::vector<TAnimChannelState*> InHandsOf(const CEntity& entity) {
		std::vector<TAnimChannelState*> animations;
		if (entity.m_dwType & ET_MONSTER) {
			for (CWeapon* weapon : static_cast<const CMonster&>(entity).m_pWeapons) {
				if (weapon) {
					animations.insert(animations.end(), {&weapon->m_Animation, &weapon->m_PreviousAnimation});
				}
			}
		}
		if (entity.m_dwType == ET_PLAYER) {
			auto& player = static_cast<CPlayer&>(const_cast<CEntity&>(entity));
			animations.push_back(&player.m_QuickKnife.m_Animation);
			for (QuickGrenadeAction& grenade : player.m_QuickGrenades.m_Grenades) {
				animations.push_back(&grenade.m_Animation);
			}
		}
		return animations;
	}
	void PutBack(CEntity& entity) const {
		std::copy_n(channels, 2, entity.channels);
		std::copy_n(pushed, 2, entity.m_PushedChannels);
		entity.m_dwDeleteTime = deleteTime;
		entity.m_dwState = state;
		if (CPhysic* physic = CPhysic::From(&entity)) {
			physic->m_dwPhysicFlags2 |= wokenBits;
		}
		if (entity.m_dwType == ET_PLAYER) { // his client sees him as if he had been teleported
			CPlayer& player = static_cast<CPlayer&>(entity);
			player.dwFlags = flags;
			player.m_dwState2 &= ~ESB2_JUMP_SHOWN;
			player.m_nTeleportFrames = 0;
		}
		const std::vector<TAnimChannelState*> animations = InHandsOf(entity);
		REQUIRE(animations.size() == inHands.size());
		for (size_t i = 0; i < inHands.size(); i++) {
			*animations[i] = inHands[i];
		}
	}
	// Beside the times and the mark of a change.
	bool HasSameAnimation(const CEntity& entity) const {
		for (i32 i = 0; i < 2; i++) {
			TAnimChannelState now = entity.channels[i];
			now.changed = channels[i].changed;
			now.startTime = channels[i].startTime;
			now.blendStart = channels[i].blendStart;
			static constexpr size_t SAVED = 84;
			if (std::memcmp(&now, &channels[i], SAVED) != 0) {
				return false;
			}
		}
		return true;
	}
};

} // namespace

TEST_CASE("entities come back to their places, and free places stay free") {
	ArchiveGameTest test;
	for (i32 i = 0; i <= 12; i++) {
		test.Add(ET_DUMMY);
	}
	for (i32 i = 0; i < 12; i++) {
		if (i != 3 && i != 7) {
			test.Remove(i);
		}
	}
	CEntity* first = test.em.GetEntityAt(3);
	first->nModel = LEVEL_MODEL_BIT | 5;
	test.em.GetEntityAt(7)->m_Owner = first->GetRef();
	test.em.GetEntityAt(7)->m_Link = test.em.GetEntityAt(12)->GetRef();
	test.em.WakeEntity(test.em.GetEntityAt(12), 500);
	test.SaveAndLoad();

	CHECK(test.Walk() == std::vector<i32>{3, 7, 12});
	CEntity* second = test.em.GetEntityAt(7);
	CHECK(second->m_Owner.Get() == test.em.GetEntityAt(3));
	CHECK(second->m_Link.Get() == test.em.GetEntityAt(12));
	CHECK(test.em.m_Rooms[0].m_pFirstEntity == test.em.GetEntityAt(3));
	const i32 wake = test.em.GetEntityAt(12)->m_nWakeRecord;
	REQUIRE(test.em.IsWakeSlotInUse(wake));
	CHECK(test.em.m_WakeList[wake].wakeTime == GetGameTime() + 500);
	CEntity* next = test.Add(ET_DUMMY);
	CHECK(next->dwNumber == 11);
	CHECK(next->m_nUID == EntityUid(14));
	CHECK(test.Add(ET_DUMMY)->dwNumber == 10);
}

TEST_CASE("the state of entities and of the manager is restored") {
	ArchiveGameTest test;
	CEntity* entity = test.Add(ET_DUMMY);
	entity->m_pVars = MakeObject<CScriptVars>(TAG_LEVEL);
	entity->m_pVars->SetInteger("a", 1);
	entity->m_pVars->SetText("b", "text");
	entity->m_pVars->SetInteger("c", -3);
	AssignOwnedText(entity->m_pVars->m_Records[1].name, nullptr, TAG_LEVEL);
	entity->m_pTags = MakeObject<CTagArray>(TAG_LEVEL);
	entity->m_pTags->Init(1, 2);
	std::fill_n(&entity->m_pTags->m_pFirst[0].m[0][0], 48, 0.5f);
	EventPtr event = NewEvent(ET_SetAnim, 7);
	event->args.AddString("walk");
	entity->Post(std::move(event));
	entity->SetClientStamp(1, 44);
	entity->SetClientStamp(0, 33);
	entity->m_dwDeleteTime = {5000};
	entity->m_dwState |= ESB_DELETED;
	entity->channels[0].played = 1.5f;
	entity->channels[0].startTime = 1000;
	entity->channels[0].blendStart = 999;
	CEntity* unnamed = test.Add(ET_DUMMY);
	unnamed->SetName("name", false);
	unnamed->m_dwState |= ESB_DELETED;

	CEntityManager& em = test.em;
	em.ResetLogicGroups();
	em.SetLogicGroupMember(9, 1);
	em.BroadcastEvent(NewEvent(ET_Test), ET_DUMMY);
	em.m_SpawnPositions[0] = {{1, 2, 3}, {}, 5, 6};
	em.m_nSpawnPositions = 1;
	em.m_fMissionTimeLeft = 12;
	em.m_nReserved = 17;
	test.SaveAndLoad();

	entity = em.GetEntityAt(0);
	CHECK(entity->m_pszName == nullptr);
	REQUIRE(entity->m_pVars);
	CHECK(entity->m_pVars->m_Records[0].integer == 1);
	CHECK_FALSE(entity->m_pVars->IsSlotUsed(1));
	CHECK(entity->m_pVars->m_Records[2].integer == -3);
	REQUIRE(entity->m_pTags);
	CHECK(entity->m_pTags->m_nSecondCount == 2);
	CHECK(entity->m_pTags->m_pSecond[1].m[3][3] == 0.5f);
	CHECK(entity->GetQueuedCount() == 1);
	CHECK(entity->GetClientStamp(0) == 33);
	CHECK(entity->GetClientStamp(1) == -1);
	CHECK(entity->m_dwDeleteTime == TMoment{25000});
	const f32 now = gm->pClock->f;
	CHECK(entity->channels[0].startTime == now - 1.5f);
	CHECK(entity->channels[0].blendStart == doctest::Approx(now - 1));
	CHECK((entity->m_dwState & ESB_PENDING_ACTION));
	unnamed = em.GetEntityAt(1);
	CHECK(unnamed->GetPrintName() == std::string("name"));
	CHECK(unnamed->m_pVars == nullptr);
	CHECK(unnamed->m_dwDeleteTime == NEVER);

	CHECK(em.FindLogicGroup(9) == 0);
	CHECK(em.m_LogicGroups.members[em.m_LogicGroups.groups[0].firstMember].entity == 1);
	CHECK(em.m_Broadcasts.tail - em.m_Broadcasts.head == 1);
	CHECK(em.m_Broadcasts.entries[em.m_Broadcasts.head].event->id == ET_Test);
	CHECK(em.m_nSpawnPositions == 1);
	CHECK(em.m_SpawnPositions[0].flags == 6);
	CHECK(em.m_fMissionTimeLeft == 12);
	CHECK(em.m_nReserved == 17);
}

TEST_CASE("a body that has left its place to another one doesn't spoil the lists of a save") {
	ArchiveGameTest test;
	CEntity* dead = test.Add(ET_CUSTOM);
	CEntity* other = test.Add(ET_CUSTOM);
	CHECK(AreEntityListsWhole(test.em));
	CEntity* ragdoll = CreateEntity(ET_CUSTOM);
	ragdoll->dwNumber = dead->dwNumber;
	test.em.ReplaceEntity(dead->dwNumber, ragdoll);
	test.Place(*ragdoll, {}, 0);
	CHECK_FALSE(AreEntityListsWhole(test.em));
	test.SaveAndLoad();
	delete dead;
	CHECK(AreEntityListsWhole(test.em));
	other = test.em.GetEntityAt(1);
	CHECK(test.em.m_Rooms[0].m_pFirstEntity == test.em.GetEntityAt(0));
	CHECK(test.em.m_Rooms[0].m_pLastEntity == other);
	CHECK(test.em.m_Rooms[0].m_nCountedEntities == 2);
	CHECK(test.em.m_pTypeTail[15] == other);
}

TEST_CASE("a level goes on in a new process as it was saved") {
	SavedLevel test;
	// Places that are free again, and somebody on his way out.
	g_pEM->Create(ET_DUMMY)->Delete();
	g_pEM->Create(ET_DUMMY)->SetName("last", false);
	// One lies dead, and one knocked down.
	std::vector<CActor*> soldiers;
	for (CEntity* entity : g_pEM->m_Entities) {
		if (entity->m_dwType == ET_ACTOR) {
			soldiers.push_back(static_cast<CActor*>(entity));
		}
	}
	REQUIRE(soldiers.size() >= 2);
	REQUIRE(soldiers[0]->ReplaceWithRagdoll());
	g_pEM->UnlinkFromRoomLists(soldiers[0]);
	REQUIRE(soldiers[1]->StartKnockDown());
	soldiers[1]->m_fShellShockStart = g_fAITime;
	soldiers[1]->m_fShellShockMinTime = 1000;
	test.host.RunFrames(80);
	test.Save("a"); // afterwards there is nothing more to forget
	const std::string before = test.Save("a");
	const u32 time = g_pSysTimer->t;
	const std::string map = GetMapName();
	std::vector<Changing> changing;
	for (CEntity* entity : AllEntities()) {
		changing.emplace_back(*entity);
	}
	test.host.RunFrames(10);

	StartNewProcess(test.host);
	const std::string error = test.host.Load("a");
	CAPTURE(test.Lines());
	REQUIRE(error == "");
	CHECK(g_pSysTimer->t == time);
	CHECK(GetMapName() == map);
	CHECK(g_pItemstableMgr->Find("weapon$mp40")); // which soldiers carry on their backs
	const std::vector<CEntity*> entities = AllEntities();
	REQUIRE(entities.size() == changing.size());
	for (size_t i = 0; i < entities.size(); i++) {
		CAPTURE(i);
		CHECK(changing[i].HasSameAnimation(*entities[i]));
		CHECK(((entities[i]->m_dwState ^ changing[i].state) & ~(ESB_PENDING_ACTION | ESB_CHANNELS_PUSHED)) == 0);
		changing[i].PutBack(*entities[i]);
	}
	// Beside these few values a second save has the same entities, rooms and lists, byte for byte.
	const std::string after = test.Save("b");
	REQUIRE(after.size() == before.size());
	CHECK(EntitiesOf(after) == EntitiesOf(before));

	// The autosave is asked for once, a second after the load.
	const auto isAsked = [] { return gm->pConsole->GetVariableInt("g_need2autosave") == 1; };
	test.host.RunFrames(60);
	CHECK_FALSE(isAsked());
	test.host.RunFrames(5);
	CHECK(isAsked());
	gm->pConsole->SetVariableInt("g_need2autosave", 0);
	test.host.RunFrames(100);
	CHECK_FALSE(isAsked());
	CHECK(test.host.GetClient(0).entity != NO_ENTITY);
}

TEST_CASE("damaged saves fail, and leave the game fit for the next level") {
	SavedLevel test;
	const std::string good = test.Save("a");
	test.host.EndLevel();
	REQUIRE(test.host.Load("a") == "");
	test.folder.Write("saves/bad.kls", test.folder.Read("saves/a.kls"));

	f64 longest = 0;
	const auto load = [&](const std::string& content) {
		test.folder.Write("saves/bad.sav", content);
		test.recorder.Clear();
		CMedia media(false);
		REQUIRE(media.OpenForRead("bad", "sav", true));
		const std::clock_t start = std::clock(); // measures this program only, because others may be busy
		test.host.exports.ArchiveGame(&media);
		longest = std::max(longest, f64(std::clock() - start) / CLOCKS_PER_SEC);
		return !media.failed;
	};
	std::mt19937 random(1);
	const i32 rounds = 200;
	for (i32 i = 0; i < rounds; i++) {
		const size_t length = good.size() * size_t(i) / size_t(rounds);
		CAPTURE(length);
		CHECK_FALSE(load(good.substr(0, length)));
		test.host.exports.LevelEnd();
	}
	for (i32 i = 0; i < rounds; i++) {
		std::string bad = good;
		const size_t place = random() % good.size();
		CAPTURE(place);
		bad[place] = char(bad[place] ^ (1 << random() % 8));
		if (load(bad)) {
			test.host.exports.SetPhysicThreadRunning(true);
			test.host.exports.ResumeGame();
			test.host.RunFrames(2);
		}
		test.host.exports.LevelEnd();
	}
	CHECK(longest < 5);
	CHECK(test.host.Load("a") == "");
}
