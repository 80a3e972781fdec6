// Names whose functions are still to be written: they are there, do nothing and give no value.
#pragma once

class CLuaState;

inline int Unbuilt(CLuaState& state) {
	return 0;
}
