// Finds tactics of nodes that protect a squad against the enemies it knows.
//
// A squad that looks around asks about the same nodes again and again, for each friend and each enemy. So the results are
// kept until the frame ends or somebody asks with other enemies.
#pragma once

#include "engine/math/vector.h"
#include "game/ai/squads/squad_records.h"

class CCoverSearch {
public:
	CCoverSearch(const CTAIMaster& master, u32 tacticMask);

	// Without threats nothing counts as cover.
	bool HasThreats() const { return m_Threats.count > 0; }
	// The one that covers best, or -1, and its score from 0 to 100.
	i32 FindTactic(const TNavNode& node, i32& bestScore) const;

private:
	// The enemies against whom cover is needed.
	struct Threats {
		QVec3 places[MAX_SQUAD_ENEMIES];
		i32 count = 0;
		f32 share = 0; // for each known enemy, including those that don't count
		u32 tacticMask = 0;
		i32 frame = 0;
	};
	static bool AreSame(const Threats& a, const Threats& b);
	i32 SearchTactic(const TNavNode& node, i32& bestScore) const;

	Threats m_Threats;
	u32 m_nStamp = 0; // stamp of the valid results
	static Threats s_KeptFor;
};

// Another graph comes.
void ForgetCovers();
