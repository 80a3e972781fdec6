// The library's two exports are defined in game/entry/module.cpp; this file only gives the library
// a source of its own, while all code comes from the static library "game".
