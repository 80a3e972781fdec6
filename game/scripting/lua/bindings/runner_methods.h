// What scripts can do with a running state machine, whether it belongs to an entity or is an actor's behaviour.
#pragma once

#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua_machines/lua_sm_runner.h"

template <class Runner>
struct RunnerMethods {
	static void SetTimer(Runner& self, f32 duration, std::optional<f32> passed) { self.SetTimer(duration, passed.value_or(0)); }
	static void StopTimer(Runner& self) { self.StopTimer(); }
	static i32 GetVar(Runner& self, const char* name) { return self.GetVar(name); }
	static const char* GetStringVar(Runner& self, const char* name) { return self.GetStringVar(name); }
	static void SetTextVar(Runner& self, LuaText name, LuaText value) { self.SetVar(name.text, value.text); }
	static void SetNumberVar(Runner& self, const char* name, i32 value) { self.SetVar(name, value); }

	// The tables that scripts have registered, either for the runner's own description or for the ancestor that argument 2
	// names.
	static i32 GetUserTable(CLuaState& state) {
		const Runner* self = TakeSelf(state);
		if (!self || !self->m_pDesc) {
			return 0;
		}
		const CLuaSMDesc* desc = ChooseDesc(state, *self->m_pDesc);
		state.stack.Push(desc ? desc->m_Table.GetField("user_data") : CLuaValue());
		return 1;
	}
	// An ancestor has the same numbers for its states, because a description begins with the states of its base.
	static i32 GetStateTable(CLuaState& state) {
		const Runner* self = TakeSelf(state);
		const CLuaSMDesc* desc = self && self->m_pDesc ? ChooseDesc(state, *self->m_pDesc) : nullptr;
		const CLuaScriptState* present = desc ? desc->GetState(self->m_nState) : nullptr;
		if (!present) {
			return 0;
		}
		state.stack.Push(present->m_Table);
		return 1;
	}

	static constexpr LuaMethod ROWS[] = {
		{"SetTimer", Bind<SetTimer>},
		{"StopTimer", Bind<StopTimer>},
		{"GetVar", Bind<GetVar>},
		{"GetStringVar", Bind<GetStringVar>},
		{"SetVar", BindOverloads<SetTextVar, SetNumberVar>},
		{"GetUserTable", GetUserTable},
		{"GetStateTable", GetStateTable},
	};

private:
	static const Runner* TakeSelf(CLuaState& state) {
		LuaArgError error;
		if (!state.stack.IsUserTypeId(1, LuaClassId<Runner>, error)) {
			state.ReportError("#ferror in function 'func'", error);
			return nullptr;
		}
		return state.stack.GetObject<Runner>(1);
	}
	static const CLuaSMDesc* ChooseDesc(CLuaState& state, const CLuaSMDesc& own) {
		const std::optional<LuaText> name = LuaParameter<std::optional<LuaText>>(state.stack, 2).Get();
		return name ? own.FindBase(name->text) : &own;
	}
};
