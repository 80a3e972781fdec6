// Saves a soldier of each kind that can begin in the field in the middle of his behaviour.
#include <iterator>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/events/event_names.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/support/test_host.h"

namespace {

const struct {
	const char* line;
	QVec3 place = {0, 0, 0}; // in rows beside the others by default
} ORDERS[] = {
	{"walktoclosetp"},
	{"skulk 3000"},
	{"directattack head 3000"},
	{"idle 1 10 80 10 5000"},
	{"distancestayattack 50 50 3000"},
	{"backmove 20000 10000"},
	{"movetopoint walk move movetomarker goal"},
	{"rush"},
	{"contactattack"},
	{"contactstayattack"},
	{"simpleattack enemyattack ducked"},
	{"simpleattack forwardattack standed (3000 0 3000)"},
	{"simplemove"},
	{"kamikadzing"},
	{"sleep"},
	{"none"},
	{"movetopointexact walk forward walk goal"},
	{"looktomark goal ducked"},
	{"attacktoposition run movetomarker goal 3000"},
	{"holdposition"},
	{"waitonposition standed goal move"},
	{"stationaryweapon machine_gun stay standed dismount", {40000, 20, 8000}},
	{"script show goal loop turntomark"},
	{"shotingfromcover goal"},
	{"firing"},
	{"shellshock anim"},
	{"shellshock ragdoll"},
	{"composite patrol loop"},
	{"defence bridge"},
	{"offence assault"},
	{"mechanic goal plen"},
	{"universal host 1 two"},
	{"crazy"},
	{"telekineticmain"},
	{"ducksafer noexit", {66000, 20, 17000}},
	{"altstayattack"},
	{"pistoluse"},
	{"tracedoor leg before_gate door_gate", {32000, 20, 2250}},
	{"follow followbehind auto Visitor"},
	{"windowsniper window hiding 700", {73500, 20, 4800}},
	{"tankmover car goal", {50000, 20, 23000}},
	{"smoking MARKER move 500"},
	{"firefromtp 0 40000 0 goal", {45000, 20, 2000}},
};

struct SavedSoldiers : SampleCopy, TestGame {
	static constexpr size_t COUNT = std::size(ORDERS);

	SavedSoldiers() {
		std::string level = folder.Read("levels/sample/sample.map");
		for (size_t i = 0; i < COUNT; i++) {
			const QVec3 beside = {60000 + f32(i % 10) * 2500, 20, 7000 + f32(i / 10) * 2500};
			const QVec3 place = ORDERS[i].place.x > 0 ? ORDERS[i].place : beside;
			level +=
				"\nobject " + NameOf(i) + " " + std::to_string(500 + i) + "\nat " + std::to_string(place.x) + " 20 " +
				std::to_string(place.z) + "  0 180 0\nproperties\nentity_type monster\nname '" + NameOf(i) +
				"'\nmodel 'models/mifs/characters/soldier.mif'\n" +
				"initserver\n{\nside nazi\nactorscript soldier\naddweapon mp40\naddweapon p38\naddweapon k98\naddweapon grenade\n}\nend\n";
		}
		std::filesystem::remove("levels/sample/sample.map"); // it may be a link
		folder.Write("levels/sample/sample.map", level);
		REQUIRE(host.StartLevel("sample") == "");
		REQUIRE(host.ConnectClient(0, "Visitor") == "");
		host.frameMilliseconds = 20;
		Run(R"(
			for _, other in pairs({"guard1", "guard2", "recruit1"}) do ProcessQEvent(other, ET_Delete) end
			local function mark(name, x, z, yaw)
				spot = { entity_type = "dummy", name = name, origin = QVec3:new(x, 20, z), euler = QEuler:new(0, yaw, 0), room = "field" }
				SpawnEntity("spot")
			end
			mark("goal", 58000, 12000, 180) mark("before_gate", 30600, 2250, 180) mark("window", 75500, 4000, 0) mark("hiding", 73500, 4800, 0)
			mark("ahead", 52000, 12000, 0)
			function CompositeBehavior_patrol(info) info.pBehavior:AddCompositeState("script show", 5) end
			function ScriptBehavior_show(info) info.pBehavior:AddScriptState("time", "stay", 9) end
			RegisterUBehavior({ init = { on_entry = function(info) info.pBeh:SetBehavior("script show") end } }, "host")
			bridge = { distance = 7000, goal = { angle = 45, mindist = 2000, maxdist = 500000, time = 30, behavior = "checkalarm" } }
			assault = { goal = { behavior = "checkalarm", delay = 5 } }
			RegisterAIDefence("bridge") RegisterAIOffence("assault")
			ProcessQEvent("Visitor", ET_Teleport, "", "ahead"))");
		MakeHardy(*g_pEM->GetEntityAt(host.GetClient(0).entity));
		for (size_t i = 0; i < COUNT; i++) {
			CActor& soldier = *Find(i);
			MakeHardy(soldier);
			soldier.Send(NewEventFromLine("monstertype <scripted>"));
			soldier.Post(NewEvent(ET_ForceWakeUp));
		}
		host.RunFrames(60);
		for (size_t i = 0; i < COUNT; i++) {
			std::string line = ORDERS[i].line;
			if (const size_t place = line.find("MARKER"); place != line.npos) {
				line.replace(place, 6, std::to_string(g_pEM->FindEntityByName("goal")->dwNumber));
			}
			Find(i)->AIT_SetBehavior(-1, line.c_str());
		}
	}
	~SavedSoldiers() { host.frameMilliseconds = 16; }

	static std::string NameOf(size_t i) { return "soldier" + std::to_string(i); }
	// Null when he is no more.
	static CActor* Find(size_t i) {
		CActor* soldier = dynamic_cast<CActor*>(g_pEM->FindEntityByName(NameOf(i).c_str()));
		return soldier && !(soldier->m_dwState & ESB_DELETED) ? soldier : nullptr;
	}
	static void MakeHardy(CEntity& entity) {
		entity.SetMaxHitPoints(1'000'000);
		entity.m_fHealth = 1'000'000;
	}
	static void Run(const char* text) { REQUIRE(g_pLuaScript->DoBuffer(text, "test") == LS_DONE); }
	// His behaviours, each with the information that scripts get about it, and its place.
	static std::string GetDoing(size_t i) {
		const CActor* soldier = Find(i);
		std::string all;
		for (CBehavior* behavior = soldier ? soldier->m_pRootBehavior : nullptr; behavior; behavior = behavior->m_pSubBehavior) {
			const CLuaEventInfo& info = behavior->m_EventInfo;
			const QVec3* place = behavior->GetPlaceToSave();
			const f32* time = behavior->GetTimeToSave();
			all += std::string(behavior->GetName()) + " '" + info.scr_name + "' " + std::to_string(info.lastWP) + " " +
			       std::to_string(place ? place->x : 0) + " " + std::to_string(time ? *time : 0) + "; ";
		}
		return !soldier ? all
		                : all + Find(i)->GetLowAnimationName() + " " + std::to_string(soldier->origin.x) + " " +
		                      std::to_string(soldier->origin.z);
	}
	static std::vector<std::string> GetAllDoing() {
		std::vector<std::string> all;
		for (size_t i = 0; i < COUNT; i++) {
			all.push_back(GetDoing(i));
		}
		return all;
	}
	static void Compare(const std::vector<std::string>& expected) {
		for (size_t i = 0; i < COUNT; i++) {
			CHECK_MESSAGE(GetDoing(i) == expected[i], std::string(ORDERS[i].line));
		}
	}
	std::string Save(const char* name) {
		REQUIRE(host.Save(name) == "");
		return folder.Read("saves/" + std::string(name) + ".sav");
	}
};

} // namespace

TEST_CASE_FIXTURE(SavedSoldiers, "Whatever soldiers do, they go on with it in a loaded game as in the saved one") {
	static constexpr i32 AFTERWARDS = 200;
	for (i32 frames : {3, 60, 200}) {
		host.RunFrames(frames);
		const std::vector<std::string> before = GetAllDoing();
		for (size_t i = 0; i < COUNT; i++) {
			CHECK_MESSAGE((frames > 3 || Find(i)->m_pRootBehavior), std::string(ORDERS[i].line)); // some end early
		}
		Save("first"); // afterwards there is nothing more to forget
		CHECK((Save("first") == Save("second")));
		host.RunFrames(AFTERWARDS);
		const std::vector<std::string> after = GetAllDoing();
		Restart();
		REQUIRE(host.Load("first") == "");
		Compare(before);
		CHECK((Save("first") == Save("second")));
		host.RunFrames(AFTERWARDS);
		Compare(after);
	}
}
