// Calculations over several friends, enemies or alarms: many facts about a squad are the sum, the average, the highest or
// the lowest of their values. Without any members the result is 0.
//
// The measured value is a field or a function of the records in the list, or a function of their slots.
#pragma once

#include <functional>
#include <type_traits>

#include "engine/types.h"

class CEntity;

// In whole per cent, at most 100.
f32 GetHealthPercent(CEntity& entity);

template <class List, class Measure>
f32 MeasureSlot(List& list, i32 slot, Measure& measure) {
	if constexpr (std::is_invocable_v<Measure&, i32>) {
		return f32(measure(slot));
	} else {
		return f32(std::invoke(measure, list[slot]));
	}
}

template <class List, class Measure>
f32 GetSum(List& list, Measure measure) {
	f32 sum = 0;
	for (i32 slot : list) {
		sum += MeasureSlot(list, slot, measure);
	}
	return sum;
}

template <class List, class Measure>
f32 GetAverage(List& list, Measure measure) {
	return list.GetCount() > 0 ? GetSum(list, measure) * (1.0f / f32(list.GetCount())) : 0;
}

// The same for a selection of the members.
template <class List, class Measure, class Choose>
f32 GetAverageOf(List& list, Measure measure, Choose choose) {
	f32 sum = 0;
	i32 count = 0;
	for (i32 slot : list) {
		if (MeasureSlot(list, slot, choose)) {
			sum += MeasureSlot(list, slot, measure);
			count++;
		}
	}
	return count > 0 ? sum * (1.0f / f32(count)) : 0;
}

template <class List, class Measure, class Choose, class IsBetter>
f32 GetBestOf(List& list, Measure measure, Choose choose, IsBetter isBetter) {
	f32 best = 0;
	bool isFirst = true;
	for (i32 slot : list) {
		if (MeasureSlot(list, slot, choose)) {
			const f32 value = MeasureSlot(list, slot, measure);
			if (isFirst || isBetter(value, best)) {
				best = value;
				isFirst = false;
			}
		}
	}
	return best;
}

inline constexpr auto EVERY_SLOT = [](i32) { return true; };

template <class List, class Measure>
f32 GetHighest(List& list, Measure measure) {
	return GetBestOf(list, measure, EVERY_SLOT, std::greater<>());
}
template <class List, class Measure>
f32 GetLowest(List& list, Measure measure) {
	return GetBestOf(list, measure, EVERY_SLOT, std::less<>());
}
template <class List, class Measure, class Choose>
f32 GetHighestOf(List& list, Measure measure, Choose choose) {
	return GetBestOf(list, measure, choose, std::greater<>());
}
template <class List, class Measure, class Choose>
f32 GetLowestOf(List& list, Measure measure, Choose choose) {
	return GetBestOf(list, measure, choose, std::less<>());
}
