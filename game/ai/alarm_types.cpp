#include "game/ai/alarm_types.h"

#include "game/ai/ai_cvars.h"

f32 GetDefaultAlarmDistance(i32 type) {
	static constexpr f32 DISTANCES[] = {0, 0, 9000, 100000, 100000, 15000, 150000, 15000, 50000};
	static_assert(std::size(DISTANCES) == eatAlarmCount);
	if (type < 0 || type >= eatAlarmCount) {
		return 0;
	}
	const f32 factor = ai_alarmdistancefactor.Float();
	return factor > 0 ? DISTANCES[type] * factor : DISTANCES[type];
}
