// The scenes that the umpire watches: the sample level, with soldiers and a player at the places that the scene sets, and the battle on the
// large level.
#pragma once

#include "bench/battle.h"
#include "bench/umpire_watch.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace umpire {

struct Place {
	f32 x, z;
};

// A soldier's place, from which he looks at another one. Every second soldier carries grenades.
struct Post {
	const char* party;
	const char* weapon;
	Place at, to;
};

// The player runs from stop to stop. There he stands in the open, or he ducks and rises to shoot.
struct Stop {
	Place at;
	f32 seconds;
	bool fights;
};

struct Scene {
	const char* name;
	const char* about;
	i32 seconds;
	i32 seeds;
	bool isDuel; // only one post has a soldier, and after a while the player appears in front of him
	std::vector<Post> posts;
	std::vector<Stop> stops;
};

inline const std::vector<Scene>& GetScenes() {
	static const std::vector<Scene> scenes = {
		{"open",
	     "a calm soldier, and a player who then stands ten metres before him",
	     30,
	     20,
	     true,
	     {{"nazi", "k98", {66000, 18000}, {56000, 18000}},
	      {"nazi", "k98", {61000, 16000}, {61000, 6000}},
	      {"nazi", "mp40", {62000, 6500}, {52000, 6500}},
	      {"nazi", "k98", {66000, 20000}, {66000, 10000}},
	      {"nazi", "mp40", {70000, 19000}, {60000, 19000}}},
	     {{{3000, 9000}, 1000, false}}},
		{"three",
	     "three soldiers against a player who runs from cover to cover",
	     40,
	     20,
	     false,
	     {{"nazi", "k98", {66000, 14000}, {46000, 2000}},
	      {"nazi", "mp40", {70000, 8000}, {46000, 2000}},
	      {"nazi", "mp40", {66000, 2000}, {46000, 2000}}},
	     {{{45000, 2000}, 6, true},
	      {{45000, 5500}, 0, false},
	      {{53000, 7500}, 0, false},
	      {{56000, 8200}, 8, true},
	      {{59000, 7500}, 0, false},
	      {{59200, -4000}, 8, true},
	      {{52000, 6000}, 0, false},
	      {{45000, 5500}, 0, false}}},
		{"field",
	     "four soldiers against four",
	     40,
	     20,
	     false,
	     {{"nazi", "k98", {70000, 14000}, {45000, 10000}},
	      {"nazi", "mp40", {71000, 10000}, {45000, 8000}},
	      {"nazi", "mp40", {69000, 6000}, {45000, 6000}},
	      {"nazi", "k98", {68000, 0}, {45000, 3000}},
	      {"rebel", "k98", {44000, 12000}, {70000, 10000}},
	      {"rebel", "mp40", {43500, 8500}, {70000, 8000}},
	      {"rebel", "mp40", {44000, 5500}, {70000, 6000}},
	      {"rebel", "k98", {44500, 1500}, {70000, 3000}}},
	     {{{3000, 9000}, 1000, false}}},
		{"house",
	     "a player in the house, and soldiers who come for him",
	     40,
	     20,
	     false,
	     {{"nazi", "mp40", {14000, 5000}, {6000, 5000}},
	      {"nazi", "k98", {20000, 6000}, {12000, 5000}},
	      {"nazi", "mp40", {25000, 5000}, {12000, 5000}}},
	     {{{8000, 5600}, 2, true}, {{10700, 5000}, 5, true}, {{3000, 5600}, 8, true}}},
		{"battle", "the large level's battle", 20, 5, false, {}, {}},
	};
	return scenes;
}

// The sample level with other soldiers.
class Stage {
public:
	Stage(const Scene& scene, i32 seed) : m_Scene(scene), m_fAppears(scene.isDuel ? 4 + f32(seed) / 2 : -1), host(game.host) {
		host.renders = false;
		std::filesystem::create_directories("scripts/rebel");
		std::filesystem::copy("scripts/nazi", "scripts/rebel",
		                      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
		sample.folder.Write("levels/sample/sample.map", MakeLevel(seed));
		host.SetSeed(seed);
		Must(host.StartLevel("sample"));
		Must(host.ConnectClient(0, "Visitor"));
		Run("lua EntityPtr('Visitor', 'CEntity'):SetMaxHitPoints(1000000) ProcessQEvent('Visitor', ET_Healths, '', 1000000)");
		Run("lua PostQEvent('Visitor', ET_AddWeapon, 'mp40') PostQEvent('Visitor', ET_SetAmmo, 'setammo', '<all>', 1000)");
		Run("lua for i = 0, 7 do PostQEvent('soldier' .. i, ET_ForceWakeUp) end");
	}

	void Frame() {
		Play();
		host.recorder.Clear();
		host.RunFrame();
		m_fTime += f32(host.frameMilliseconds) / 1000;
	}

private:
	static void Must(const std::string& error) {
		if (!error.empty()) {
			std::puts(error.c_str());
			std::_Exit(1);
		}
	}
	void Run(const std::string& line) { Must(m_Steps.RunLine(line)); }

	// Each seed moves everybody a little.
	std::string MakeLevel(i32 seed) const {
		std::mt19937 random(u32(seed) + 1);
		const auto nearby = [&](f32 value) { return value + f32(random() % 1000) - 500; };
		std::ostringstream out;
		out << WithoutObjects("levels/sample/sample.map", {"guard1", "guard2", "recruit1", "start1", "start2", "start3"});
		const Place& start = m_Scene.stops.front().at;
		out << "object start 100\nat " << nearby(start.x) << " 100 " << nearby(start.z)
			<< "\nproperties\nentity_type spawn_position\nend\n";
		for (size_t i = 0; i < m_Scene.posts.size(); i++) {
			if (m_Scene.isDuel && i != size_t(seed) % m_Scene.posts.size()) {
				continue;
			}
			const Post& post = m_Scene.posts[i];
			const f32 x = nearby(post.at.x), z = nearby(post.at.z), yaw = VectorYaw({post.to.x - x, 0, post.to.z - z});
			out << "object soldier" << i << " " << 300 + i << "\nat " << x << " 20 " << z << "  0 " << yaw
				<< " 0\nproperties\nentity_type monster\nname 'soldier" << i
				<< "'\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside " << post.party
				<< "\nactorscript soldier\naddweapon " << post.weapon << (i % 2 ? "\naddweapon grenade" : "") << "\n}\nend\n";
		}
		return out.str();
	}
	static std::string WithoutObjects(const char* map, const std::vector<std::string>& names) {
		std::ifstream file(map);
		std::string text;
		bool isLeftOut = false;
		for (std::string line; std::getline(file, line);) {
			std::istringstream words(line);
			std::string first, name;
			words >> first >> name;
			isLeftOut = isLeftOut || (first == "object" && std::find(names.begin(), names.end(), name) != names.end());
			text += isLeftOut ? "" : line + "\n";
			isLeftOut = isLeftOut && first != "end";
		}
		return text;
	}

	// --- The player

	void Play() {
		const std::vector<CMonster*> players = FindCreatures(ET_PLAYER);
		if (players.empty()) {
			return;
		}
		static constexpr f32 SPEED = 4800, ARRIVED = 300;
		CMonster& player = *players.front();
		if (m_fAppears >= 0) {
			Appear();
			return;
		}
		UserCmd& input = host.GetClient(0).input;
		const Stop& stop = m_Scene.stops[m_nStop];
		const QVec3 way = {stop.at.x - player.origin.x, 0, stop.at.z - player.origin.z};
		input = {};
		if (m_fArrival < 0 && VectorLength(way) > ARRIVED && m_Scene.stops.size() > 1) {
			input.yaw = -VectorYaw(way);
			input.forward = SPEED;
			return;
		}
		m_fArrival = m_fArrival < 0 ? m_fTime : m_fArrival;
		if (m_fTime - m_fArrival >= stop.seconds) {
			m_nStop = (m_nStop + 1) % m_Scene.stops.size();
			m_fArrival = -1;
			return;
		}
		if (stop.fights) {
			Fight(player, input);
		}
	}
	// In the open, and as close as possible to the direction in which the soldier looks.
	void Appear() {
		static constexpr f32 DISTANCE = 10000;
		const std::vector<CMonster*> soldiers = FindCreatures(ET_ACTOR);
		if (m_fTime < m_fAppears || soldiers.empty()) {
			return;
		}
		m_fAppears = -1;
		CActor& soldier = static_cast<CActor&>(*soldiers.front());
		QVec3 place;
		for (f32 aside : {0, 15, -15, 30, -30, 45, -45, 90, -90, 180}) {
			place = soldier.origin + AngleForward({0, soldier.m_BodyYaw.current + aside, 0}) * DISTANCE;
			if (HasSightOfPoint(soldier, place + QVec3{0, 1500, 0}) && HasSightOfPoint(soldier, place + QVec3{0, 300, 0})) {
				break;
			}
		}
		char line[300];
		std::snprintf(
			line, sizeof line,
			"lua spot = { entity_type = 'dummy', name = 'ahead', origin = QVec3:new(%.0f, 20, %.0f), euler = QEuler:new(0, 0, 0), "
			"room = 'field' } SpawnEntity('spot') ProcessQEvent('Visitor', ET_Teleport, '', 'ahead')",
			place.x, place.z);
		Run(line);
	}
	// He stands for two seconds, firing short bursts that sway around the nearest soldier, and ducks for one.
	void Fight(CMonster& player, UserCmd& input) const {
		static constexpr f32 ROUND = 3, UP = 2, BURST = 0.5f, SWAY = 2;
		const f32 phase = std::fmod(m_fTime - m_fArrival, ROUND);
		CMonster* target = nullptr;
		for (CMonster* soldier : FindCreatures(ET_ACTOR)) {
			const bool isNearer = !target || Distance(soldier->origin, player.origin) < Distance(target->origin, player.origin);
			target = isNearer && HasSightOf(player, *soldier, BP_TORSO) ? soldier : target;
		}
		input.buttons = phase < UP ? 0 : u32(UB_DUCK);
		if (target) {
			QVec3 chest;
			target->GetOrigin(chest, BP_TORSO);
			const QEuler angles = VectorToAngles(chest - player.GetEyePosition());
			input.yaw = -angles.heading + SWAY * std::sin(m_fTime * 7);
			input.pitch = -angles.elevation + SWAY * std::sin(m_fTime * 5);
			input.buttons |= phase < UP && std::fmod(phase, 2 * BURST) < BURST ? u32(UB_FIRE) : 0;
		}
	}

	const Scene& m_Scene;
	f32 m_fAppears; // when the player appears; negative when he is there already, or never appears
	SampleCopy sample;
	TestGame game;
	f32 m_fTime = 0, m_fArrival = -1;
	size_t m_nStop = 0;

public:
	Host& host;

private:
	ScriptRunner m_Steps{host, [](const std::string&) {}};
};

template <class Play>
Report WatchPlay(Play& play, i32 seconds) {
	Watch watch(play.host);
	for (i32 time = 0; time < seconds * 1000; time += play.host.frameMilliseconds) {
		play.Frame();
		watch.SeeFrame();
	}
	return watch.Finish();
}

inline Report PlayScene(const Scene& scene, i32 seed) {
	if (scene.posts.empty()) {
		battle::Battle battle;
		battle.host.SetSeed(seed);
		battle.JoinAll();
		return WatchPlay(battle, scene.seconds);
	}
	Stage stage(scene, seed);
	return WatchPlay(stage, scene.seconds);
}

} // namespace umpire
