#include "game/ai/navigation/search/tactic_angle.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>

#include "game/ai/navigation/graph/node_records.h"

static constexpr f32 RADIANS = 0.0055555557f * 3.1415927f; // radians of one degree
static constexpr f64 DEGREES = 57.2957763671875;           // degrees of one radian

struct SafeAngle {
	f32 degrees;
	f32 cosine = std::cos(degrees * RADIANS);
};

// Indexed by the position of the angle's flag. The first array is for normal tactics, the second for animated ones.
static SafeAngle g_SafeAngles[] = {{15}, {25}, {35}, {45}, {60}, {75}, {90}};
static_assert(std::ssize(g_SafeAngles) == std::popcount(u32(NTF_ANGLES)));

static const SafeAngle& GetSafeAngle(u32 tacticFlags) {
	if (const u32 angles = tacticFlags & NTF_ANGLES) {
		return g_SafeAngles[std::countr_zero(angles) - std::countr_zero(u32(NTF_ANGLES))];
	}
	return g_SafeAngles[tacticFlags & NTF_WALL_SAFER ? 1 : 3];
}

void SetSafeAngleLimit(f32 commonAngle, f32 animatedAngle) {
	g_SafeAngles[0] = {commonAngle};
	g_SafeAngles[1] = {animatedAngle};
}

f32 GetTacticEdge(u32 tacticFlags) {
	return GetSafeAngle(tacticFlags).cosine;
}

i32 IsInTacticAngle(f32 cosine, u32 tacticFlags) {
	const SafeAngle& safe = GetSafeAngle(tacticFlags);
	if (!(cosine > safe.cosine)) {
		return 0;
	}
	const f64 angle = std::acos(f64(std::clamp(cosine, -0.9999f, 0.9999f))) * DEGREES;
	return 100 - i32(angle * 99 / safe.degrees);
}
