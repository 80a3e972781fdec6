// The two kinds of plays: soldiers whom a script sends from place to place, and a player who walks about with companions.
#pragma once

#include "bench/journeys_watch.h"
#include "bench/journeys_ways.h"
#include "engine/math/angles.h"
#include "tests/support/test_host.h"

#include <filesystem>

namespace journeys {

inline constexpr const char* NAMES[] = {"max", "ben", "tom"};

// A place with its graph, a player and some soldiers of his party.
class Stage {
public:
	Stage(i32 seed, i32 soldiers, bool tells) : dice(seed + 1000000), watch(tells), host(game.host) {
		static constexpr i32 FRAMES[] = {16, 33, 50}; // milliseconds
		host.renders = false;
		BuildPlace(place, seed);
		if (tells) {
			std::printf("%s; a frame takes %d ms\n", place.about.c_str(), FRAMES[seed % 3]);
		}
		place.map << "object start 100\nat " << SEAT.x << " " << SEAT.y << " " << SEAT.z
				  << "\nproperties\nentity_type spawn_position\nend\n";
		for (i32 i = 0; i < soldiers; i++) {
			AddSoldier(i);
		}
		std::filesystem::create_directories("scripts/rebel");
		std::filesystem::copy("scripts/nazi", "scripts/rebel",
		                      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
		sample.folder.Write("levels/place/place.map", place.map.str());
		host.SetSeed(seed);
		Run("level place");
		Run("connect 0 Visitor");
		Run("frames 3");
		DrawWays(host, place, [this](const std::string& line) { Run(line); });
		host.frameMilliseconds = FRAMES[seed % 3];
		Run("level place");
		Run("lua EntityPtr('Visitor', 'CEntity'):SetMaxHitPoints(1000000) ProcessQEvent('Visitor', ET_Healths, '', 1000000)");
		for (i32 i = 0; i < soldiers; i++) {
			Run(std::string("lua for _, event in ipairs({ ET_ForceWakeUp, ET_ManualSleep }) do ProcessQEvent('") + NAMES[i] +
			    "', event, 'on') end ProcessQEvent('" + NAMES[i] + "', ET_SetMonsterType, '<scripted>')");
		}
		Run("frames 3");
	}

	void Frame() {
		host.recorder.Clear();
		host.RunFrame();
		watch.SeeFrame(f32(host.frameMilliseconds) / 1000);
	}
	void Run(const std::string& line) {
		if (const std::string error = m_Steps.RunLine(line); !error.empty()) {
			std::printf("%s: %s\n", line.c_str(), error.c_str());
			std::_Exit(1);
		}
	}
	static CMonster& Find(const char* name) { return *g_pEM->FindEntityByName(name)->GetMonster(); }
	void Put(const char* name, const QVec3& at) {
		char line[200];
		std::snprintf(line, sizeof line, "lua ProcessQEvent('%s', ET_SetPosition, %.0f, %.0f, %.0f)", name, at.x, at.y + 20, at.z);
		Run(line);
	}
	void Order(const char* name, const std::string& order) {
		Run(std::string("lua PostQEvent('") + name + "', ET_SetBehavior, '" + order + "')");
	}

	Dice dice;
	Place place;
	Watch watch;

private:
	void AddSoldier(i32 number) {
		place.map << "object " << NAMES[number] << " " << 200 + number << "\nat " << SEAT.x << " 20 " << SEAT.z + f32(number + 1) * 1500
				  << "\nproperties\nentity_type monster\nname '" << NAMES[number]
				  << "'\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside rebel\nactorscript soldier\nhealths 1500\n"
				  << "behaviorsettings disablepain disableloseweapon noshellshock nofiring\nbodytype humanlike ignoreheadshot\n"
				  << "criticaldamage 1 0\naddweapon mp40\n}\nend\n";
	}

	SampleCopy sample;
	TestGame game;

public:
	Host& host;

private:
	ScriptRunner m_Steps{host, [](const std::string&) {}};
};

inline f32 LevelDistanceTo(const QVec3& a, const QVec3& b) {
	return std::hypot(a.x - b.x, a.z - b.z);
}

// --- Orders

struct OrderKind {
	const char* line; // before the marker's name
	const char* ending;
	f32 speed;
	f32 reach; // how far from the marker he may end; "movetopoint" ends at a node
};
inline constexpr OrderKind ORDERS[] = {{"attacktoposition run movetomarker ", "", 4200, 1500},
                                       {"attacktoposition rerun movetomarker ", " 500000 exact", 4000, 1000},
                                       {"attacktoposition walk movetomarker ", "", 1400, 1500},
                                       {"movetopoint run move movetomarker ", "", 4200, 3000},
                                       {"movetopointexact run forward walk ", "", 4200, 1000}};

class Orders {
public:
	Orders(i32 seed, bool tells) : m_Stage(seed, Dice(seed).Chance(50) ? 1 : 2 + seed % 2, tells) {
		for (const char* name : NAMES) {
			if (g_pEM->FindEntityByName(name)) {
				const size_t start = ChooseGoal();
				m_Stage.Put(name, m_Stage.place.goals[start]);
				m_Walkers.push_back({name, &m_Stage.watch.Add(Stage::Find(name)), start});
			}
		}
	}

	Report Play(f32 seconds) {
		while (m_Stage.watch.GetTime() < seconds) {
			for (Walker& walker : m_Walkers) {
				Guide(walker);
			}
			m_Stage.Frame();
		}
		for (Walker& walker : m_Walkers) {
			if (walker.person->purpose.isOnWay) {
				SeeTime(walker);
			}
		}
		return m_Stage.watch.Finish();
	}

private:
	struct Walker {
		const char* name;
		Watch::Person* person;
		size_t goal;      // he is there, or on his way
		f32 begin = 0;    // of his order, or of the next one
		f32 expected = 0; // seconds that he needs if nobody is in his way
		const OrderKind* kind = nullptr;
		std::string order;
	};

	// Where nobody else is or goes.
	size_t ChooseGoal() {
		const auto isTaken = [&](size_t goal) {
			return std::ranges::any_of(m_Walkers, [&](const Walker& walker) { return walker.goal == goal; });
		};
		for (;;) {
			if (const size_t goal = size_t(m_Stage.dice.Below(i32(m_Stage.place.goals.size()))); !isTaken(goal)) {
				return goal;
			}
		}
	}

	void Guide(Walker& walker) {
		static constexpr f32 START = 0.5f;
		const f32 time = m_Stage.watch.GetTime();
		const CActor& actor = static_cast<const CActor&>(*walker.person->body);
		if (!walker.person->purpose.isOnWay && time >= walker.begin) {
			Send(walker);
		} else if (walker.person->purpose.isOnWay && time > walker.begin + START && !actor.GetRunningBehavior()) {
			SeeEnd(walker);
		}
	}
	void Send(Walker& walker) {
		static constexpr i32 TOGETHER = 25; // per cent: to the same marker
		static constexpr f32 NEAR = 3000;
		const size_t marker = m_Walkers.size() > 1 && m_Stage.dice.Chance(TOGETHER) ? m_Walkers.front().goal : ChooseGoal();
		const QVec3 &here = walker.person->body->origin, goal = m_Stage.place.goals[marker];
		const std::vector<const TNavNode*> way = FindWay(here, goal, walker.person->body);
		if (way.empty() || LevelDistanceTo(here, goal) < NEAR) {
			return; // the next frame chooses another one
		}
		const OrderKind& kind = m_Stage.dice.Choose(ORDERS);
		walker.goal = marker;
		walker.kind = &kind;
		walker.begin = m_Stage.watch.GetTime();
		walker.expected = (GetLength(way) + Distance(here, way.front()->pos) + Distance(goal, way.back()->pos)) / kind.speed;
		walker.order = kind.line + ("goal" + std::to_string(marker)) + kind.ending;
		walker.person->purpose = {true, goal};
		m_Stage.watch.Place(*walker.person);
		m_Stage.Order(walker.name, walker.order);
	}
	void SeeEnd(Walker& walker) {
		static constexpr f32 CROWD = 1500, STOREY = 1000;
		const QVec3 &here = walker.person->body->origin, goal = walker.person->purpose.goal;
		const bool isCrowded = std::ranges::any_of(
			m_Walkers, [&](const Walker& other) { return &other != &walker && Distance(other.person->body->origin, goal) < CROWD; });
		const f32 distance = LevelDistanceTo(here, goal);
		if (distance > walker.kind->reach + (isCrowded ? CROWD : 0) || std::fabs(here.y - goal.y) > STOREY) {
			m_Stage.watch.Note(LOST, walker.begin, Distance(here, goal) / 1000, Watch::Describe(*walker.person) + ", " + walker.order);
		} else {
			m_Stage.watch.report.arrivals++;
		}
		SeeTime(walker);
		walker.person->purpose.isOnWay = false;
		walker.begin = m_Stage.watch.GetTime() + m_Stage.dice.Between(0.2f, 2);
	}
	void SeeTime(Walker& walker) {
		static constexpr f32 FACTOR = 2, MORE = 5;
		const f32 needed = m_Stage.watch.GetTime() - walker.begin;
		if (needed > FACTOR * walker.expected + MORE) {
			m_Stage.watch.Note(LATE, walker.begin, needed - walker.expected, Watch::Describe(*walker.person) + ", " + walker.order);
		}
	}

	Stage m_Stage;
	std::vector<Walker> m_Walkers;
};

// --- Companions

class Companions {
public:
	Companions(i32 seed, bool tells) : m_Stage(seed, 1 + seed % 3, tells) {
		static constexpr const char* SIDES[] = {"followbehind", "followleftside", "followrightside"};
		const QVec3 start = m_Stage.place.goals[0];
		m_Stage.Put("Visitor", start);
		m_pPlayer = &m_Stage.watch.Add(Stage::Find("Visitor"));
		for (i32 i = 0; i < 3 && g_pEM->FindEntityByName(NAMES[i]); i++) {
			m_Stage.Put(NAMES[i], start + QVec3{f32(i - 1) * 1000, 0, 1000});
			m_Stage.Order(NAMES[i], std::string("follow ") + SIDES[i] + " rerun $client0 1500");
			m_Companions.push_back(&m_Stage.watch.Add(Stage::Find(NAMES[i])));
		}
	}

	Report Play(f32 seconds) {
		while (m_Stage.watch.GetTime() < seconds) {
			Walk();
			for (Watch::Person* companion : m_Companions) {
				SeeCompanion(*companion);
			}
			m_Stage.Frame();
		}
		return m_Stage.watch.Finish();
	}

private:
	void SeeCompanion(Watch::Person& companion) {
		static constexpr f32 NEAR = 4500, FAR = 15000;
		const QVec3& leader = m_pPlayer->body->origin;
		const f32 distance = Distance(companion.body->origin, leader);
		companion.purpose = {distance > NEAR || companion.body->IsMoving(), leader, true};
		m_Stage.watch.Judge(companion, LATE, distance > FAR);
	}

	// --- The player's tour

	void PlanWay(const QVec3& goal) {
		static constexpr f32 GAITS[] = {2500, 4000, 4800};
		m_vStart = m_pPlayer->body->origin;
		m_Way.clear();
		for (const TNavNode* node : FindWay(m_vStart, goal, m_pPlayer->body)) {
			m_Way.push_back(node->pos);
		}
		if (!m_Way.empty()) {
			m_Way.push_back(goal);
		}
		m_nNext = 0;
		m_fSpeed = m_Stage.dice.Choose(GAITS);
		m_fNearest = INFINITY;
	}
	// Something that the graph doesn't know is in his way, such as an open door's leaf.
	void GoRound() {
		static constexpr f32 ASIDE = 1500, PAST = 2500;
		const QVec3& here = m_pPlayer->body->origin;
		PlanWay(m_Way.back());
		std::erase_if(m_Way, [&](const QVec3& point) { return &point != &m_Way.back() && Distance(point, here) < PAST; });
		m_Way.insert(m_Way.begin(), here + AngleForward({0, m_Stage.dice.Between(0, 360), 0}) * ASIDE);
	}

	void Walk() {
		static constexpr f32 ARRIVED = 300;
		const f32 time = m_Stage.watch.GetTime();
		UserCmd& input = m_Stage.host.GetClient(0).input;
		input.forward = 0;
		if (time >= m_fWaitsUntil && m_nNext >= m_Way.size()) {
			PlanWay(m_Stage.dice.Choose(m_Stage.place.goals));
		}
		if (time < m_fWaitsUntil || m_Way.empty()) {
			m_Stage.watch.Judge(*m_pPlayer, HOLDS_UP, false);
			return;
		}
		const QVec3 &here = m_pPlayer->body->origin, way = m_Way[m_nNext] - here;
		const f32 left = std::hypot(way.x, way.z);
		if (left < ARRIVED) {
			Arrive();
			return;
		}
		input.forward = m_fSpeed;
		input.yaw = -VectorYaw(Horizontal(way));
		SeeProgress(left, way);
	}

	// He likes to stop in doorways and where he wanted to go, and sometimes he turns back.
	void Arrive() {
		static constexpr i32 DOORWAY = 25, GOAL = 70, BACK = 3; // per cent
		static constexpr f32 NEAR = 600;
		const QVec3& here = m_pPlayer->body->origin;
		Dice& dice = m_Stage.dice;
		const bool isDoorway = std::ranges::any_of(m_Stage.place.doorways, [&](const QVec3& at) { return Distance(at, here) < NEAR; });
		m_nNext++;
		m_fNearest = INFINITY;
		const bool isGoal = m_nNext >= m_Way.size();
		m_Stage.watch.report.arrivals += isGoal;
		if (dice.Chance(isGoal ? GOAL : isDoorway ? DOORWAY : 0)) {
			m_fWaitsUntil = m_Stage.watch.GetTime() + dice.Between(1, 5);
		} else if (!isGoal && dice.Chance(BACK)) {
			PlanWay(m_vStart);
		}
	}

	void SeeProgress(f32 left, const QVec3& way) {
		static constexpr f32 LEAST_WAY = 100, SLOW = 600, BEFORE_HIM = 1100, PATIENCE = 2;
		const f32 time = m_Stage.watch.GetTime();
		const CMonster& player = *m_pPlayer->body;
		const Watch::Person* blocker = nullptr;
		for (const Watch::Person* companion : m_Companions) {
			const QVec3 toHim = companion->body->origin - player.origin;
			if (VectorLength(toHim) < BEFORE_HIM && toHim.x * way.x + toHim.z * way.z > 0) {
				blocker = companion;
			}
		}
		const bool isSlow = std::hypot(player.m_vVelocity.x, player.m_vVelocity.z) < SLOW;
		m_Stage.watch.Judge(*m_pPlayer, HOLDS_UP, blocker && isSlow, blocker ? Watch::Describe(*blocker) : "");
		if (left < m_fNearest - LEAST_WAY) {
			m_fNearest = left;
			m_fNearestTime = time;
		} else if (time - m_fNearestTime > PATIENCE) {
			if (!blocker) {
				const QVec3& next = m_Way[m_nNext];
				m_Stage.watch.Note(PLAYER_STUCK, time, left / 1000,
				                   Watch::Describe(*m_pPlayer) + ", before " + std::to_string(i32(next.x)) + " " +
				                       std::to_string(i32(next.z)));
			}
			GoRound();
			m_fNearestTime = time;
		}
	}

	Stage m_Stage;
	Watch::Person* m_pPlayer;
	std::vector<Watch::Person*> m_Companions;
	std::vector<QVec3> m_Way;
	size_t m_nNext = 0;
	QVec3 m_vStart; // of his way
	f32 m_fSpeed = 0, m_fWaitsUntil = 1, m_fNearest = INFINITY, m_fNearestTime = 0;
};

// --- The list

template <class Kind>
Report PlayKind(i32 seed, f32 seconds, bool tells) {
	return Kind(seed, tells).Play(seconds);
}

struct PlayKindRow {
	const char* name;
	const char* about;
	f32 seconds;
	i32 seeds;
	Report (*play)(i32 seed, f32 seconds, bool tells);
};
inline constexpr PlayKindRow KINDS[] = {
	{"orders", "soldiers go from place to place, alone or two or three at once", 60, 200, PlayKind<Orders>},
	{"companions", "a player walks about with one to three companions, stops and turns back", 60, 200, PlayKind<Companions>}};

} // namespace journeys
