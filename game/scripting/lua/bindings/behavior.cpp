// Running behaviours, and the records that tell scripts about them.
#include "game/ai/behaviours/behavior.h"

#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/scripting/lua_machines/lua_event_info.h"
#include "game/scripting/lua_machines/lua_sm_event.h"

// An empty text reads as nil.
template <auto member>
static i32 TextGetter(CLuaState& state) {
	const auto* owner = state.stack.GetObject<typename LuaMemberType<decltype(member)>::OwnerType>(1);
	if (!owner) {
		return 0;
	}
	const std::string_view text = owner->*member;
	state.stack.Push(text.empty() ? LuaArgument() : LuaArgument(text));
	return 1;
}

static CBehavior* GetBehavior(CLuaEventInfo& info) {
	return dynamic_cast<CBehavior*>(info.pBehavior.Get());
}

static void AddScriptState(CBehavior& self, const char* kind, const char* animation, std::optional<f32> value,
                           std::optional<LuaText> hudText, std::optional<i32> entity) {
	self.AddScriptState(kind, animation, value.value_or(1), hudText ? hudText->text : nullptr, entity.value_or(NO_ENTITY));
}

static void AddCompositeState(CBehavior& self, const char* state, std::optional<f32> value) {
	self.AddCompositeState(state, value.value_or(0));
}

void RegisterBehaviorClasses(CLuaState& state) {
	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"self_ID", Getter<&CLuaEventInfo::self_ID>},
		{"beh_name", Getter<&CLuaEventInfo::beh_name>},
		{"beh_res", Getter<&CLuaEventInfo::beh_res>},
		{"lastWP", Getter<&CLuaEventInfo::lastWP>},
		{"pBehavior", Bind<GetBehavior>},
		{"scr_name", TextGetter<&CLuaEventInfo::scr_name>},
	};
	static constexpr LuaProperty EVENT_PROPERTIES[] = {
		{"type", TextGetter<&CLuaSMEvent::type>},
		{"ent_id", Getter<&CLuaSMEvent::ent_id>},
		{"string", TextGetter<&CLuaSMEvent::string>},
		{"number", Getter<&CLuaSMEvent::number>},
	};
	static constexpr LuaMethod METHODS[] = {
		{"AddScriptState", Bind<AddScriptState>},
		{"AddCompositeState", Bind<AddCompositeState>},
	};
	const CLuaValue info = state.RegisterClass(LuaClassId<CLuaEventInfo>, "CLuaEventInfo");
	AddProperties(info, INFO_PROPERTIES);
	info.AddMethod("new", Bind<[] { return CLuaEventInfo(); }>);
	const CLuaValue event = state.RegisterClass(LuaClassId<CLuaSMEvent>, "CLuaSMEvent");
	AddProperties(event, EVENT_PROPERTIES);
	event.AddMethod("new", Bind<[] { return CLuaSMEvent(); }>);
	AddMethods(state.RegisterClass(LuaClassId<CBehavior>, "CBehavior"), METHODS);
}
