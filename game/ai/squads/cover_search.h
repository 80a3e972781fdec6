// Which tactics of nodes cover a squad against the enemies that it knows.
//
// A squad that looks around asks about the same nodes again and again, for each friend and each enemy. So the answers are
// kept until the frame is over or somebody asks with other enemies.
#pragma once

#include "engine/math/vector.h"
#include "game/ai/squads/squad_records.h"

class CCoverSearch {
public:
	CCoverSearch(const CTAIMaster& master, u32 tacticMask);

	// Without any, nothing covers.
	bool HasThreats() const { return m_Threats.count > 0; }
	// The one that covers best, or -1, and its score from 0 to 100.
	i32 FindTactic(const TNavNode& node, i32& bestScore) const;

private:
	// The enemies against whom a cover must help.
	struct Threats {
		QVec3 places[MAX_SQUAD_ENEMIES];
		i32 count = 0;
		f32 share = 0; // of each enemy that the squad knows, also of those that don't count
		u32 tacticMask = 0;
		i32 frame = 0;
	};
	static bool AreSame(const Threats& a, const Threats& b);
	i32 SearchTactic(const TNavNode& node, i32& bestScore) const;

	Threats m_Threats;
	u32 m_nStamp = 0; // of the answers that hold for it
	static Threats s_KeptFor;
};

// Another graph comes.
void ForgetCovers();
