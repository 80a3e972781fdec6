// What behaviours tell an actor's current behaviour, by the type of the event; scripts know them by the same
// names.
#pragma once

inline constexpr char LUA_SCR_EV_START_RELOADING[] = "src_start_reload";
inline constexpr char LUA_SCR_EV_SUPPORT_FRIEND[] = "src_support_friend";
inline constexpr char LUA_SCR_EV_MOVE_TO_SAFER[] = "src_move_to_safer";
