// Squads and their actors in saved games.
#include <fstream>
#include <random>
#include <sstream>

#include "engine/stream/media.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "tests/ai/squads/squad_game.h"
#include "tests/support/saved_level.h"

namespace {

// The actions and knowledge of a squad, and the actions of its friends.
std::string Describe(const CTAIMaster& master) {
	std::ostringstream text;
	text << master.m_nPoolIndex << " id " << master.m_nId << " active " << master.m_nActiveIndex << " plan " << master.m_nTemplate << '/'
		 << master.m_nStep << " morale " << master.m_fMorale << " type " << master.m_szTypeName;
	for (i32 slot : master.m_Enemies) {
		const CTAIEnemy& enemy = master.m_Enemies[slot];
		text << " enemy " << slot << ':' << enemy.m_Entity.GetIndex() << " state " << enemy.m_nState;
	}
	for (i32 slot : master.m_Friends) {
		const CActor& actor = *master.m_Friends[slot].m_pActor;
		CHECK(actor.m_pMaster == &master);
		CHECK(actor.m_nMasterSlot == slot);
		text << " friend " << slot << ':' << actor.dwNumber << " enemy " << actor.m_nEnemyIndex << " settings " << actor.m_dwActorSettings
			 << " gait " << actor.m_nMoveType << " mark " << master.m_Friends[slot].m_fVariantMark;
		const CAttackBrain& brain = *actor.m_pAttackBrain;
		text << " aims at " << brain.m_LastTarget.GetIndex() << " ahead " << brain.m_vLeadOffset.x;
		for (CBehavior* behavior = actor.m_pRootBehavior; behavior; behavior = behavior->m_pSubBehavior) {
			text << ' ' << behavior->GetName();
		}
	}
	return text.str();
}

std::string DescribeSquads() {
	std::string squads;
	g_MasterPool.ForEach([&](const CTAIMaster& master) { squads += Describe(master) + '\n'; });
	return squads;
}

// A guard has discovered the visitor.
struct Fight : SavedLevel {
	Fight() {
		const auto send = [](const char* name, i32 id, std::initializer_list<const char*> values) {
			EventPtr event = NewEvent(id);
			for (const char* value : values) {
				event->args.AddString(value);
			}
			g_pEM->FindEntityByName(name)->Send(std::move(event));
		};
		CMonster* visitor = g_pEM->FindEntityByName("Visitor")->GetMonster();
		visitor->m_fHealth = visitor->m_fMaxHealth = 1000000;
		send("Visitor", ET_Teleport, {"", "ammo_crate"});
		host.RunFrames(60);
		send("guard1", ET_SetBehavior, {"movetopointexact walk forward walk (68000 0 12000) 1"});
		host.RunFrames(260);
		send("guard2", ET_ScriptedDamage, {"0", "101", "", "0"});
		host.RunFrames(200);
		CAPTURE(DescribeSquads());
		REQUIRE(IsFighting());
	}
	static bool IsFighting() {
		bool isFighting = false;
		g_MasterPool.ForEach([&](const CTAIMaster& master) { isFighting |= master.m_Enemies.GetCount() > 0 && master.m_pTemplate; });
		return isFighting;
	}
};

} // namespace

TEST_CASE("A fight that was saved in its middle goes on in a new process") {
	Fight test;
	g_MasterPool.ForEach([](CTAIMaster& master) { master.m_Friends[master.m_nSeniorFriend].m_fVariantMark = g_fAITime; });
	const std::string marked = DescribeSquads();
	test.Save("a"); // afterwards there is nothing more to forget
	const std::string save = test.Save("a");
	CHECK(DescribeSquads() == marked);
	CHECK((test.Save("b") == save)); // these are thousands of bytes, which shouldn't be printed
	const std::string squads = DescribeSquads();
	const f32 time = g_fAITime;
	const i32 frame = g_nAIFrame;

	StartNewProcess(test.host);
	REQUIRE(test.host.Load("a") == "");
	CHECK(test.recorder.Texts(LogKind::Error) == std::vector<std::string>{});
	CHECK(DescribeSquads() == squads);
	CHECK(g_fAITime == time);
	CHECK(g_nAIFrame == frame);

	const f32 health = g_pEM->GetLocalPlayer()->m_fHealth;
	test.host.RunFrames(600);
	CHECK(g_fAITime > time + 3);
	CHECK(Fight::IsFighting());
	CHECK(g_pEM->GetLocalPlayer()->m_fHealth < health);
}

TEST_CASE("Squads that load with a different brain choose new plans, and fight on") {
	Fight test;
	test.Save("a");
	std::ifstream source("brain.txt");
	std::string text{std::istreambuf_iterator<char>(source), {}};
	text.replace(text.find("template guard"), 14, "template guarf");
	for (size_t use; (use = text.find("choice guard")) != text.npos;) {
		text.replace(use, 12, "choice guarf");
	}
	test.folder.Write("tai.brn", WriteBrain("test", text));
	test.recorder.Clear();
	REQUIRE(test.host.Load("a") == "");
	CHECK(test.recorder.Texts(LogKind::Error) ==
	      std::vector<std::string>{"AI system: tai file tai.brn CRC does not match CRC in saved file"});
	g_MasterPool.ForEach([](const CTAIMaster& master) { CHECK(!master.m_pTemplate); });
	test.host.RunFrames(100);
	CHECK(Fight::IsFighting());
}

TEST_CASE("A creature keeps its number in the AI, and a new one takes the first free number") {
	SquadGame test({{0}, {3000}, {6000}, {9000}, {12000}, {15000}, {18000}});
	REQUIRE(test.host.ConnectClient(0, "Visitor") == "");
	g_pAIManager->UnregisterMonster(g_pEM->GetLocalPlayer()->GetMonster());
	g_pEM->GetLocalPlayer()->ClearQueue(); // otherwise he would come back
	for (CActor* actor : test.actors) {
		actor->AIC_Sleep();
	}
	for (size_t i = 0; i < 6; i++) {
		test.actors[i]->AIC_WakeUp();
		REQUIRE(test.actors[i]->m_nAIIndex == i32(i));
	}
	for (size_t i : {1, 3, 4}) {
		test.actors[i]->AIC_Sleep();
	}
	const std::vector<i32> numbers{test.actors[0]->dwNumber, test.actors[2]->dwNumber, test.actors[5]->dwNumber};
	const i32 next = test.actors[6]->dwNumber;
	REQUIRE(test.host.Save("a") == "");
	StartNewProcess(test.host);
	REQUIRE(test.host.Load("a") == "");
	std::vector<i32> slots, found;
	for (i32 slot : g_pAIManager->m_Monsters) {
		slots.push_back(slot);
		found.push_back(g_pAIManager->m_Monsters[slot]->dwNumber);
	}
	CHECK(slots == std::vector<i32>{0, 2, 5});
	CHECK(found == numbers);
	CActor* actor = static_cast<CActor*>(g_pEM->GetEntityAt(next));
	actor->AIC_WakeUp();
	CHECK(actor->m_nAIIndex == 1);
}

TEST_CASE("A damaged save of a fight fails, or continues without the broken parts") {
	Fight test;
	const std::string good = test.Save("a");
	test.folder.Write("saves/bad.kls", test.folder.Read("saves/a.kls"));
	const size_t squads = good.find("taimaster"), actors = good.find("<begin_actor>");
	REQUIRE(squads != good.npos);
	REQUIRE(actors != good.npos);
	test.host.EndLevel();
	REQUIRE(test.host.Load("a") == "");
	std::mt19937 random(1);
	i32 loaded = 0;
	for (i32 i = 0; i < 120; i++) {
		std::string bad = good;
		// Behind the large tables at a squad's beginning, or in an actor.
		const size_t place = i % 2 ? good.find("friend", squads) + random() % 3000 : good.rfind("<end_actor>") - random() % 2500;
		CAPTURE(place);
		bad[place] = char(random());
		test.folder.Write("saves/bad.sav", bad);
		CMedia media(false);
		test.recorder.Clear();
		REQUIRE(media.OpenForRead("bad", "sav", true));
		test.host.exports.ArchiveGame(&media);
		media.Close();
		if (!media.failed) {
			loaded++;
			test.host.exports.SetPhysicThreadRunning(true);
			test.host.exports.ResumeGame();
			test.host.RunFrames(5);
		}
		test.host.exports.LevelEnd();
	}
	CHECK(loaded > 10);
	CHECK(test.host.Load("a") == "");
}
