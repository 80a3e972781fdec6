#include "game/level/objectives.h"

#include <algorithm>

#include "game/core/game_cvars.h"

TObjectives::TObjectives() : done(u32(game_objectives_acmpl.Int())) {
	static constexpr const char* SEPARATORS = "\t\n ,";
	std::string_view text = game_objectives.Text();
	while (count < CAPACITY) {
		text.remove_prefix(std::min(text.find_first_not_of(SEPARATORS), text.size()));
		if (text.empty()) {
			break;
		}
		names[count] = text.substr(0, text.find_first_of(SEPARATORS));
		text.remove_prefix(names[count++].size());
	}
}

i32 TObjectives::Find(std::string_view name) const {
	const auto* found = std::find(names, names + count, name);
	return found == names + count ? -1 : i32(found - names);
}

bool TObjectives::AreAllDone() const {
	const u32 all = count == CAPACITY ? ~0u : (1u << count) - 1;
	return (done & all) == all;
}
