// Events that behaviours report to an actor's current behaviour, by type. Scripts use the same names.
#pragma once

#include "game/core/events/event.h"

// The words of a "stopaction" signal. The line of an animation frame also has the keyword, a script's event begins with them.
inline const CEventVar& GetSignalWord(const CEvent& event, i32 index) {
	return event.args.Get(event.source == EVS_CODE ? index : index + 1);
}

inline constexpr char LUA_SCR_EV_START_RELOADING[] = "src_start_reload";
inline constexpr char LUA_SCR_EV_SUPPORT_FRIEND[] = "src_support_friend";
inline constexpr char LUA_SCR_EV_MOVE_TO_SAFER[] = "src_move_to_safer";
