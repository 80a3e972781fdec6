// The base of what actors do.
#pragma once

#include "game/scripting/lua/script_object.h"

class CBehavior : public CScriptObject {
public:
	// The key by which scripts and brains name it.
	virtual const char* GetName() { return ""; }

	// --- For behaviours that scripts put together; others take no notice ---
	virtual void AddScriptState(const char* kind, const char* animation, f32 value, const char* hudText, i32 entity) {}
	virtual void AddCompositeState(const char* state, f32 value) {}
};
