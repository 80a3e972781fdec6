// Functions that send events, and functions that find the object for an entity's name or index.
#include <cmath>
#include <cstdint>

#include "engine/game_import.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/bindings/designation.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

CEntity* GetDesignatedEntity(const CLuaStack& stack, i32 index) {
	LuaArgError error;
	if (stack.IsNumber(index, error)) {
		return g_pEM->GetEntityAt(stack.GetInteger(index));
	}
	return stack.IsString(index, error) ? g_pEM->FindEntityByName(stack.GetText(index)) : stack.GetObject<CEntity>(index);
}

// Numbers travel as floats, and so do texts that read as a number. Only a large whole number that no float can hold, such as a
// kind of death with its flags, travels as an integer. A value that no event can carry becomes empty.
static void SetNumber(CEventVar& argument, f64 number) {
	const bool isWhole = number == std::trunc(number) && std::fabs(number) <= INT32_MAX;
	if (isWhole && f64(f32(number)) != number) {
		argument.SetInt(i32(number));
	} else {
		argument.SetFloat(f32(number));
	}
}

static CEventVar ToEventArgument(const CLuaStack& stack, i32 index) {
	LuaArgError error;
	CEventVar argument;
	if (stack.IsNumber(index, error)) {
		SetNumber(argument, stack.GetNumber(index));
	} else if (stack.IsString(index, error)) {
		argument.SetString(stack.GetText(index));
	} else if (const QVec3* vector = stack.GetObject<QVec3>(index)) {
		argument.SetVector(*vector);
	}
	return argument;
}

// Makes the event from argument 2 on. Null, usually with a report, when there is nothing to send.
static EventPtr ScriptArgsToEvent(CLuaState& state, EventSource source, CEntity*& entity) {
	const CLuaStack& stack = state.stack;
	const i32 count = stack.GetTop();
	if (count < 2) {
		state.Error("`PostQEvent' must have more than one parameters");
		return nullptr;
	}
	entity = GetDesignatedEntity(stack, 1);
	if (!entity) {
		return nullptr;
	}
	if (LuaArgError error; !stack.IsNumber(2, error)) {
		gm->Warning(0, "Unknown event type %s", state.Where(1));
		return nullptr;
	}
	const i32 id = stack.GetInteger(2);
	if (id < 0 || id >= ET_Null) {
		state.Error(MakeText("event %s does not exist", stack.GetText(2)).text);
		return nullptr;
	}
	EventPtr event = NewEvent(id, source);
	if (!event) {
		state.Error(MakeText("event %d is lost: %d others wait already", id, EventPool::CAPACITY).text);
	}
	for (i32 i = 3; event && i <= count && event->args.count < CVarsContainer::MAX_VALUES; i++) {
		event->args.Add(ToEventArgument(stack, i));
	}
	return event;
}

template <EventSource source>
static i32 PostQEvent(CLuaState& state) {
	CEntity* entity = nullptr;
	if (EventPtr event = ScriptArgsToEvent(state, source, entity)) {
		entity->Post(std::move(event));
	}
	return 0;
}

static i32 ProcessQEvent(CLuaState& state) {
	CEntity* entity = nullptr;
	if (EventPtr event = ScriptArgsToEvent(state, EVS_CODE, entity)) {
		entity->Send(std::move(event));
	}
	return 0;
}

// Pushes the object as one of the named class; pushes nothing when it isn't one.
static i32 PushAs(CLuaState& state, const LuaArgument& object, const char* className) {
	state.stack.PushUserObject(object, className);
	return state.stack.GetType(-1) == LT_NIL ? 0 : 1;
}

static i32 EntityPtr(CLuaState& state) {
	if (state.stack.GetTop() < 2) {
		state.Error("`EntityPtr' must have more than one parameters");
		return 0;
	}
	CEntity* entity = GetDesignatedEntity(state.stack, 1);
	LuaArgError error;
	const char* className = state.stack.IsString(2, error) ? state.stack.GetText(2) : "CEntity";
	return entity ? PushAs(state, entity, className) : 0;
}

static i32 cast_type(CLuaState& state) {
	const LuaObject* object = state.stack.GetLuaObject(1);
	const char* className = state.stack.GetText(2);
	if (!object || !className) {
		return 0;
	}
	if (object->owner != LuaObject::RECORD && object->owner != LuaObject::COLLECTED) {
		return PushAs(state, LuaArgument(*object), className);
	}
	// A value of the scripts' own can't be converted, only checked.
	LuaArgError error;
	if (!state.stack.IsUserType(1, className, error)) {
		return 0;
	}
	state.stack.Push(state.stack.GetArg(1));
	return 1;
}

void RegisterEventFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"PostQEvent", PostQEvent<EVS_CODE>},
		{"PostQEventWithFlag", PostQEvent<EVS_CHANNEL_TWO>},
		{"ProcessQEvent", ProcessQEvent},
		{"cast_type", cast_type},
		{"EntityPtr", EntityPtr},
	};
	AddMethods(state.globals, FUNCTIONS);
}
