// Which sub-behaviours a behaviour starts by itself.
#pragma once

#include <initializer_list>

#include "game/ai/behaviours/behavior_types.h"
#include "game/core/text/text_tools.h"

class CBehavior;

// One kind that may start, when the behaviour's SubCondition of that kind agrees.
struct TStartRule {
	using Line = TText (*)(CBehavior& behavior);
	TStartRule(EBehaviorType type, const char* words = nullptr) : type(type), words(words) {}
	TStartRule(EBehaviorType type, Line line) : type(type), line(line) {}

	EBehaviorType type;
	const char* words = nullptr; // its parameters; null for none
	Line line = nullptr;         // tells them instead, when they aren't always the same
};

// Starts the first kind whose condition is met; false when there is none. A behaviour never starts its own kind, nor one that
// is forbidden to the actor or has no class.
bool StartByRules(CBehavior& behavior, std::initializer_list<TStartRule> rules);

// --- Lines that several behaviours use
TText ClimbLine(CBehavior& behavior);    // for the link ahead of him
TText ExitDistLine(CBehavior& behavior); // how far the enemy may go away from a fight hand to hand
TText RunToLine(const QVec3& point);     // for "movetopointexact"
inline constexpr const char* LOSE_WEAPON = "loseweapon";
inline constexpr const char* RUN_TO_ENEMY = "rerun movetoenemy ? 1000000000"; // for "attacktoposition"
