// The library's two exports are defined in game/entry/module.cpp. This file exists only because the library needs a source
// of its own: all its code comes from the static library "game".
