// Actors who hold places and attack from them. Nobody walks in these tests.
#include "game/ai/behaviours/ai_defence.h"
#include "tests/ai/behaviours/behavior_game.h"

struct PlacesGame : BehaviorGame {
	static constexpr i32 OTHER = 7;

	PlacesGame() {
		MakeAIDefences();
		for (const auto& [name, x] : {std::pair("west", -9000.0f), std::pair("east", 6000.0f)}) {
			CEntity* marker = g_pEM->Create(ET_CUSTOM);
			marker->SetName(name, false);
			marker->origin = {x, 0, 0};
			marker->angles.heading = x < 0 ? 180.0f : 0.0f;
		}
		actor.m_pSubBehaviorEnabled[behavior_attacktoposition] = 0;
		Run("d = {west = {}, east = {}} o = {west = {type = 'aux'}, east = {behavior = 'sleep'}}");
		RegisterAIDefence("d");
		RegisterAIOffence("o");
	}
	~PlacesGame() {
		EndRoot();
		DeleteAIDefences();
	}
	template <class Group>
	static i32 GetOccupant(Group* group, const char* place) {
		return group->m_Points[size_t(group->FindPointByName(place))].m_nOccupant;
	}
};

TEST_CASE_FIXTURE(PlacesGame, "A defender takes the nearest free place, and changes to one that covers the enemy") {
	CAIDefence* defence = GetAIDefence(0);
	Start("defence nothing");
	CHECK(!isRunning);
	CHECK(Printed("Defence 'nothing' not exist"));

	Start("defence d");
	CHECK(Play(3) == 3);
	CHECK(GetOccupant(defence, "east") == actor.dwNumber);
	actor.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
	actor.m_EnemyMemory.vPosition = {-20000, 0, 0};
	Play(1);
	CHECK(GetOccupant(defence, "east") == NO_ENTITY);
	CHECK(GetOccupant(defence, "west") == actor.dwNumber);
	EndRoot();
	CHECK(GetOccupant(defence, "west") == NO_ENTITY);

	actor.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	defence->OccupyPoint(OTHER, defence->FindPointByName("east"));
	Start("defence d null");
	CHECK(GetOccupant(defence, "west") == actor.dwNumber);
	CBehavior& defender = Start("defence d");
	defender.RestoreAfterSubBehavior(); // he has arrived, and his place has no line
	Play(1);
	CHECK(Printed("Attempt to create behavior with empty input string"));
	Start("defence d nowhere");
	CHECK(Printed("Not found point 'nowhere' in defence 'd'"));
	CHECK(Play(3) == 3);
}

TEST_CASE_FIXTURE(PlacesGame, "An attacker leaves an auxiliary place as soon as another is free") {
	CAIOffence* offence = GetAIOffence(0);
	const i32 east = offence->FindPointByName("east");
	offence->OccupyPoint(OTHER, east);
	CBehavior& attacker = Start("offence o");
	CHECK(Play(3) == 3);
	CHECK(GetOccupant(offence, "west") == actor.dwNumber);
	attacker.SetSubBehaviorByString("firing");
	offence->ReleasePoint(OTHER, east);
	Play(1);
	CHECK(GetOccupant(offence, "east") == NO_ENTITY); // while he can't go there, others may
	attacker.EndSubBehavior(STOP_NOW, true);
	Play(1);
	CHECK(GetOccupant(offence, "west") == NO_ENTITY);
	CHECK(GetOccupant(offence, "east") == actor.dwNumber);
	Start("offence o nowhere");
	CHECK(!isRunning);
	CHECK(Printed("Point 'nowhere' in offence 'o' not exist!"));
}
