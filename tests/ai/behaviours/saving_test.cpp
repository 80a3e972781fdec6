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
};

struct SavedSoldiers : SampleCopy, TestGame {
	static constexpr size_t COUNT = std::size(ORDERS);

	SavedSoldiers() {
		std::string level = folder.Read("levels/sample/sample.map");
		for (size_t i = 0; i < COUNT; i++) {
			const QVec3 beside = {60000 + f32(i % 10) * 2500, 20, 7000 + f32(i / 10) * 2500};
			const QVec3 place = ORDERS[i].place.x > 0 ? ORDERS[i].place : beside;
			level += "\nobject " + NameOf(i) + " " + std::to_string(500 + i) + "\nat " + std::to_string(place.x) + " 20 " +
			         std::to_string(place.z) + "  0 180 0\nproperties\nentity_type monster\nname '" + NameOf(i) +
			         "'\nmodel 'models/mifs/characters/soldier.mif'\n" +
			         "initserver\n{\nside nazi\nactorscript soldier\naddweapon mp40\naddweapon p38\naddweapon k98\n}\nend\n";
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
			Find(i)->AIT_SetBehavior(-1, ORDERS[i].line);
		}
	}
	~SavedSoldiers() { host.frameMilliseconds = 16; }

	static std::string NameOf(size_t i) { return "soldier" + std::to_string(i); }
	static CActor* Find(size_t i) { return static_cast<CActor*>(g_pEM->FindEntityByName(NameOf(i).c_str())); }
	static void MakeHardy(CEntity& entity) {
		entity.SetMaxHitPoints(1'000'000);
		entity.m_fHealth = 1'000'000;
	}
	static void Run(const char* text) { REQUIRE(g_pLuaScript->DoBuffer(text, "test") == LS_DONE); }
	// His behaviours, each with the information that scripts get about it.
	static std::string GetDoing(size_t i) {
		std::string all;
		for (CBehavior* behavior = Find(i)->m_pRootBehavior; behavior; behavior = behavior->m_pSubBehavior) {
			const CLuaEventInfo& info = behavior->m_EventInfo;
			all += std::string(behavior->GetName()) + " '" + info.scr_name + "' " + std::to_string(info.lastWP) + "; ";
		}
		return all + Find(i)->GetLowAnimationName();
	}
	std::string Save(const char* name) {
		REQUIRE(host.Save(name) == "");
		return folder.Read("saves/" + std::string(name) + ".sav");
	}
};

} // namespace

TEST_CASE_FIXTURE(SavedSoldiers, "Whatever soldiers do, they go on with it in a loaded game") {
	for (i32 frames : {3, 60}) {
		host.RunFrames(frames);
		std::vector<std::string> before;
		for (size_t i = 0; i < COUNT; i++) {
			before.push_back(GetDoing(i));
			CHECK_MESSAGE((Find(i)->m_pRootBehavior || frames > 3), std::string(ORDERS[i].line)); // some end early
		}
		CHECK((Save("first") == Save("second")));
		Restart();
		REQUIRE(host.Load("first") == "");
		for (size_t i = 0; i < COUNT; i++) {
			CHECK_MESSAGE(GetDoing(i) == before[i], std::string(ORDERS[i].line));
		}
		CHECK((Save("first") == Save("second")));
	}
	host.RunFrames(200);
}
