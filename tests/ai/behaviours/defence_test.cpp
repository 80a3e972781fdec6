#include "game/ai/behaviours/ai_defence.h"

#include "engine/stream/media.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/scripting/lua/script_game.h"

struct DefenceGame : ScriptGame {
	DefenceGame() { MakeAIDefences(); }
	~DefenceGame() { DeleteAIDefences(); }

	CEntity& AddMarker(const char* name, const QVec3& at, f32 heading = 0) {
		CEntity* marker = g_pEM->Create(ET_CUSTOM);
		REQUIRE(marker);
		marker->SetName(name, false);
		marker->origin = at;
		marker->angles.heading = heading;
		return *marker;
	}
};

TEST_CASE_FIXTURE(DefenceGame, "A script describes the places that a squad defends") {
	AddMarker("m1", {0, 0, 0});
	Run("d = {distance = 3000.9, m1 = {angle = '30', behavior = 'checkalarm', mindist = 9, maxdist = 5}, m2 = {}}");
	RegisterAIDefence("d");
	CHECK(Printed("Point 'm2' for defence 'd' not exist"));
	CHECK(Printed("m_iMinDistance > m_iMaxDistance in defence d point m1"));
	RegisterAIDefence("d");
	CHECK(Printed("Defence 'd' already exist"));
	CHECK(FindAIDefence("D") == -1);
	CAIDefence& defence = *GetAIDefence(FindAIDefence("d"));
	CHECK(defence.m_iDistance == 3000);
	REQUIRE(defence.m_Points.size() == 1);
	CHECK(defence.FindPointByName("M1") == 0);
	CHECK(defence.m_Points[0].m_iAngle == 30);
	CHECK(defence.m_Points[0].m_szBehavior.text == std::string("checkalarm"));

	const auto archive = [](bool saving) {
		CMedia media(true);
		REQUIRE((saving ? media.OpenForWrite("def", "sav") : media.OpenForRead("def", "sav")));
		ArchiveAIDefences(media);
		ArchiveAIOffences(media);
		media.Close();
		return !media.failed;
	};
	defence.OccupyPoint(7, 0);
	REQUIRE(archive(true));
	DeleteAIDefences();
	REQUIRE(archive(false));
	REQUIRE(GetAIDefence(0));
	CHECK(GetAIDefence(0)->m_Points[0].m_nOccupant == 7);
	CHECK(!GetAIDefence(0)->m_Points[0].IsFreeFor(8));
}

TEST_CASE_FIXTURE(DefenceGame, "A place covers what comes from the front, unless the threat stands on the way there") {
	static constexpr struct {
		f32 heading, threatYaw, distance;
		bool accepted;
	} CASES[] = {
		{10, 325.5f, 3000, true}, {10, 54, 3000, true}, {10, 60, 3000, false}, {10, 320, 3000, false},
		{0, 0, 1999, false},      {0, 0, 2001, true},   {0, 0, 400000, true},  {0, 180, 3000, false},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.threatYaw);
		CAPTURE(row.distance);
		TAIDefencePoint point;
		point.m_vAngles.heading = row.heading;
		const f64 yaw = f64(row.threatYaw) * 3.14159265358979 / 180;
		const QVec3 threat = {f32(std::cos(yaw)) * row.distance, 0, -f32(std::sin(yaw)) * row.distance};
		CHECK(point.AcceptsThreat(NO_ENTITY, threat) == row.accepted);
	}
	TAIDefencePoint point;
	point.m_vAngles.heading = 180; // faces the defender, with the threat between them
	const QVec3 threat = {-2500, 0, 0};
	CHECK(point.AcceptsThreat(AddMarker("far", {-9000, 0, 0}).dwNumber, threat) == false);
	CHECK(point.AcceptsThreat(AddMarker("near", {1000, 0, 0}).dwNumber, threat));
}

TEST_CASE("Free places") {
	CAIDefence defence;
	defence.m_Points.resize(3);
	defence.m_Points[0].m_vOrigin = {100, 0, 0};
	defence.m_Points[1].m_vOrigin = {100, 0, 0};
	defence.m_Points[2].m_vOrigin = {50, 0, 0};
	CHECK(defence.FindNearestFreePoint(1, {}) == 2);
	defence.OccupyPoint(1, 2);
	CHECK(defence.FindNearestFreePoint(1, {}) == 2); // his own
	CHECK(defence.FindNearestFreePoint(2, {}) == 0);
	defence.ReleasePoint(2, 2);
	CHECK(defence.FindNearestFreePoint(2, {}) == 0); // only its occupant gives it back
	defence.ReleasePoint(1, 2);
	CHECK(defence.FindNearestFreePoint(2, {}) == 2);

	CAIOffence offence;
	offence.m_Points.resize(2);
	offence.m_Points[1].m_bAuxiliary = true;
	CHECK(offence.FindFreePoint() == 0);
	offence.OccupyPoint(1, 0);
	CHECK(offence.FindFreePoint() == -1);
	CHECK(offence.FindNearestFreePoint({}) == 1);
	offence.OccupyPoint(1, 1);
	CHECK(offence.FindNearestFreePoint({}) == -1);
}
