// Watches people on their ways as a player would: who falls, stands, turns back, stands in others. Watching doesn't change the game.
#pragma once

#include "bench/journeys_counts.h"
#include "bench/people.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"

#include <cstdio>
#include <deque>
#include <utility>

namespace journeys {

// What the play knows of somebody.
struct Purpose {
	bool isOnWay = false; // he is to go on
	QVec3 goal;
	bool isFollowing = false; // the player, who is at the goal
};

class Watch {
public:
	// With "tells" it prints where everybody is twice a second, and each moment at once.
	explicit Watch(bool tells) : m_bTells(tells) {}

	struct Turn {
		QVec3 place;
		f32 time;
	};
	struct Person {
		CMonster* body = nullptr;
		Purpose purpose;

		QVec3 ground;                // where he last stood or walked
		f32 height = 0;              // above the ground, since then
		QVec3 stay;                  // where he has stood lately, except for small steps
		QVec3 turn, farthest;        // where he last turned back, and how far he has come since
		std::vector<Turn> turns;     // where he has turned back lately
		f32 since[COUNT_TOTAL] = {}; // beginning of what is wrong with him now; 0 if nothing is
		std::string texts[COUNT_TOTAL];
	};

	Person& Add(CMonster& body) {
		Person& person = m_People.emplace_back();
		person.body = &body;
		Place(person);
		return person;
	}
	// He begins anew where he is: after he has been put there, or has got another order.
	void Place(Person& person) {
		person.ground = person.stay = person.turn = person.farthest = person.body->origin;
		Judge(person, ON_THE_SPOT, false);
		ForgetTurns(person);
	}
	static void ForgetTurns(Person& person) {
		person.turn = person.farthest = person.body->origin;
		person.turns.clear();
	}

	void ForgetAllTurns() { std::ranges::for_each(m_People, ForgetTurns); }

	void SeeFrame(f32 passed) {
		static constexpr f32 INTERVAL = 0.1f, TOLD = 0.5f;
		m_fTime += passed;
		for (Person& person : m_People) {
			person.body->m_dwType == ET_ACTOR ? SeeFall(person) : void();
		}
		if (m_fTime < m_fNextLook) {
			return;
		}
		m_fNextLook += INTERVAL;
		std::vector<CMonster*> others; // so that two who stand in each other count once
		for (Person& person : m_People) {
			const bool hasTurned = SeeTurn(person);
			if (person.body->m_dwType == ET_PLAYER) {
				hasTurned ? ForgetAllTurns() : void(); // his companions turn back with him
			} else {
				SeeStanding(person);
				JudgeTurns(person);
				CMonster* other = FindWhoStandsInside(*person.body, others);
				Judge(person, INSIDE, other != nullptr, other ? other->GetPrintName() : "");
			}
			others.push_back(person.body);
		}
		if (m_bTells && m_fTime >= m_fNextTold) {
			m_fNextTold += TOLD;
			Tell();
		}
	}

	void Judge(Person& person, Count count, bool isWrong, const std::string& detail = "") {
		f32& since = person.since[count];
		if (!isWrong) {
			End(person, count);
			return;
		}
		since = since == 0 ? m_fTime : since;
		if (m_fTime - since <= COUNTS[count].patience) { // the text tells what he does when a player begins to notice it
			person.texts[count] = Describe(person) + (detail.empty() ? "" : ", " + detail);
		}
	}
	void Note(Count count, f32 time, f32 size, const std::string& text) {
		plays::Moment moment{count, time, size, {}};
		std::snprintf(moment.text, sizeof moment.text, "%s", text.c_str());
		report.moments.push_back(moment);
		if (m_bTells) {
			std::printf("%6.1f s <-- %s since %.1f s: %s; %.1f %s\n", m_fTime, COUNTS[count].what, time, moment.text, size,
			            COUNTS[count].unit);
		}
	}

	static std::string Describe(const Person& person) {
		CMonster& body = *person.body;
		char text[200];
		const QVec3& at = body.origin;
		std::snprintf(text, sizeof text, "%s at %.0f %.0f %.0f", body.GetPrintName(), at.x, at.y, at.z);
		std::string result = text;
		if (body.m_dwType != ET_ACTOR) {
			return result;
		}
		CActor& actor = static_cast<CActor&>(body);
		result += " does " + DescribeBehaviours(actor) + " (" + actor.GetLowAnimationName() + ")";
		if (person.purpose.isOnWay) {
			std::snprintf(text, sizeof text, " to %.0f %.0f %.0f", person.purpose.goal.x, person.purpose.goal.y, person.purpose.goal.z);
			result += text;
		}
		return result;
	}

	Report Finish() {
		for (Person& person : m_People) {
			for (i32 count = 0; count < COUNT_TOTAL; count++) {
				End(person, Count(count));
			}
		}
		report.plays = 1;
		report.seconds = m_fTime;
		return report;
	}

	f32 GetTime() const { return m_fTime; }

	Report report;

private:
	void End(Person& person, Count count) {
		const f32 since = std::exchange(person.since[count], 0), lasted = m_fTime - since;
		if (since != 0 && lasted > COUNTS[count].patience) {
			Note(count, since, lasted, person.texts[count]);
		}
	}

	// The places have neither links for jumps nor for climbing, so nobody's way leads over an edge. Who runs down stairs leaves the ground,
	// too, but he is never high above it; and who cuts the corner of a trench lands as high as he was.
	void SeeFall(Person& person) {
		static constexpr f32 DEEP = 900;
		const QVec3& here = person.body->origin;
		if (!(person.body->m_dwMonsterFlags & MNF_ON_GROUND)) {
			person.height = std::max(person.height, here.y - TraceGround(here, {}).end.y);
			return;
		}
		const f32 depth = std::min(std::exchange(person.height, 0), person.ground.y - here.y);
		if (depth > DEEP) {
			char edge[100];
			std::snprintf(edge, sizeof edge, ", from %.0f %.0f %.0f", person.ground.x, person.ground.y, person.ground.z);
			const bool hopsAfterHim = person.purpose.isFollowing && person.ground.y - person.purpose.goal.y > DEEP;
			Note(hopsAfterHim ? HOPS : FALLS, m_fTime, depth / 1000, Describe(person) + edge);
		}
		person.ground = here;
	}

	void SeeStanding(Person& person) {
		static constexpr f32 SMALL = 500;
		const QVec3& here = person.body->origin;
		if (!person.purpose.isOnWay) {
			ForgetTurns(person); // after a rest he may well go back
		}
		if (Distance(here, person.stay) > SMALL || !person.purpose.isOnWay) {
			Judge(person, ON_THE_SPOT, false);
			person.stay = here;
		} else {
			Judge(person, ON_THE_SPOT, true);
		}
	}

	// Whether he has just turned back, after he had gone some steps.
	bool SeeTurn(Person& person) {
		static constexpr f32 STEPS = 1000;
		const QVec3& here = person.body->origin;
		if (Distance(here, person.turn) > Distance(person.farthest, person.turn)) {
			person.farthest = here;
		}
		if (Distance(here, person.farthest) < STEPS || Distance(here, person.turn) > Distance(person.farthest, person.turn) - STEPS / 2) {
			return false;
		}
		person.turns.push_back({person.farthest, m_fTime});
		person.turn = person.farthest;
		person.farthest = here;
		return true;
	}
	void JudgeTurns(Person& person) {
		static constexpr f32 NEAR = 4000, LATELY = 15, NOTICED = 2;
		static constexpr size_t MANY = 3;
		std::vector<Turn>& turns = person.turns;
		const QVec3 last = turns.empty() ? QVec3{} : turns.back().place;
		std::erase_if(turns, [&](const Turn& turn) { return m_fTime - turn.time > LATELY || Distance(turn.place, last) > NEAR; });
		if (turns.size() >= MANY && m_fTime - turns.front().time > NOTICED) {
			Note(TO_AND_FRO, turns.front().time, m_fTime - turns.front().time, Describe(person));
			ForgetTurns(person);
		}
	}

	void Tell() {
		for (const Person& person : m_People) {
			CMonster& body = *person.body;
			const f32 speed = std::hypot(body.m_vVelocity.x, body.m_vVelocity.z) / 1000;
			std::printf("%6.1f s %s, %.1f m/s%s%s\n", m_fTime, Describe(person).c_str(), speed, DescribeNode(body).c_str(),
			            body.m_dwMonsterFlags & MNF_ON_GROUND ? "" : ", in the air");
		}
	}
	// The node to which he walks, and the one from which he comes.
	static std::string DescribeNode(CMonster& body) {
		CBehavior* behaviour = body.m_dwType == ET_ACTOR ? static_cast<CActor&>(body).m_pRootBehavior : nullptr;
		std::string text;
		for (; behaviour; behaviour = behaviour->m_pSubBehavior) {
			if (auto* walker = dynamic_cast<CTAIBaseBehavior*>(behaviour); walker && walker->m_pCurrent) {
				const TNavNode &to = *walker->m_pCurrent, *from = walker->m_pPrevious;
				char line[120];
				std::snprintf(line, sizeof line, ", node %d > %d at %.0f %.0f %.0f", from ? from->id : -1, to.id, to.pos.x, to.pos.y,
				              to.pos.z);
				text = line;
			}
		}
		return text;
	}

	std::deque<Person> m_People;
	bool m_bTells;
	f32 m_fTime = 0.01f, m_fNextLook = 0, m_fNextTold = 0;
};

} // namespace journeys
