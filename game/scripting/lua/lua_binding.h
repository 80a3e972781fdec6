// Makes functions that scripts can call from ordinary ones. They stand in bindings/, one file for each class or subject, and
// data/SCRIPTS.md lists them for level makers. An example, with everything that it takes:
//
//     static f32 GetDistance(CEntity& self, CEntity& other) { ... }
//     static f32 GetDistanceToPoint(CEntity& self, QVec3 point) { ... }
//     static void SetDummy(CActor& self, bool on, std::optional<f64> seconds) { ... seconds.value_or(1) ... }
//     static LuaView<QVec3> GetOrigin(CEntity& self) { return ViewOf<&CEntity::origin>(self); }
//
//     static constexpr LuaMethod METHODS[] = {
//         {"GetName", Bind<&CEntity::GetPrintName>},
//         {"GetOrigin", Bind<GetOrigin>},
//         {"GetDistanceTo", BindOverloads<GetDistanceToPoint, GetDistance>},   // the first that fits
//     };
//     static constexpr LuaProperty PROPERTIES[] = {
//         Member<&QVec3::x>("x"),                                              // read and written
//         {"self_id", Getter<&CLuaSMInfo::self_id>},                           // only read
//     };
//
//     const CLuaValue entity = state.RegisterClass(LuaClassId<CEntity>, "CEntity");
//     AddMethods(entity, METHODS);
//     AddProperties(vector, PROPERTIES);
//     AddMethods(state.globals, FUNCTIONS);                                    // global functions
//     state.globals.AddProperty("g_pEM", Bind<GetEntityManager>);              // a global property
//     AddConstants(state.globals, WEAPON_CONSTANTS);
//
// What a parameter's type means:
//     T&                     the module's object itself. When it is gone or another one, the function isn't
//                            called and the script gets no value.
//     T*                     the same, or null for anything else; an object that is gone still ends the call
//     QVec3, QEuler ...      a copy of the object's value; also needed, as T&
//     numbers, enumerations  0 for anything else; integers as LuaNumberToInteger makes them
//     bool                   false only for nil and false
//     const char*            numbers and booleans as their text, nil as an empty one. Only for the call's length.
//     LuaText                the same, with null for nil
//     std::optional<X>       only a value of exactly that kind (a number's text counts as a number)
//     CLuaValue              whatever it is
//     LuaClass<T>            argument 1 of a method of the class itself, such as QVec3:new(1, 2, 3)
//     CLuaState&             as the first parameter, beside the arguments: for functions that look at the stack
// Whatever LuaArgument can be made from is a result, and so is an empty std::optional: no value.
#pragma once

#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>

#include "engine/named_value.h"
#include "game/scripting/lua/lua_state.h"

struct LuaMethod {
	const char* name;
	LuaBinding function;
};

struct LuaProperty {
	const char* name;
	LuaBinding getter;
	LuaBinding setter = nullptr;
};

struct LuaText {
	const char* text; // null for nil
};

template <class T>
struct LuaClass {};

// --- Parameters: how each type is read from the stack. Only overloaded functions ask Fits.

template <class T>
struct LuaParameter;

template <class T>
requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) struct LuaParameter<T> {
	T value;

	LuaParameter(const CLuaStack& stack, i32 index) {
		if constexpr (std::is_floating_point_v<T>) {
			value = T(stack.GetNumber(index));
		} else {
			value = T(stack.GetInteger(index));
		}
	}
	bool IsThere() const { return true; }
	T Get() const { return value; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return stack.IsNumber(index, error); }
};

template <>
struct LuaParameter<bool> {
	bool value;

	LuaParameter(const CLuaStack& stack, i32 index) : value(stack.GetBoolean(index)) {}
	bool IsThere() const { return true; }
	bool Get() const { return value; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return stack.IsBoolean(index, error); }
};

template <>
struct LuaParameter<LuaText> {
	const char* value;

	LuaParameter(const CLuaStack& stack, i32 index) : value(stack.GetText(index)) {}
	bool IsThere() const { return true; }
	LuaText Get() const { return {value}; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return stack.IsString(index, error); }
};

template <>
struct LuaParameter<const char*> : LuaParameter<LuaText> {
	using LuaParameter<LuaText>::LuaParameter;
	const char* Get() const { return value ? value : ""; }
};

template <>
struct LuaParameter<CLuaValue> {
	CLuaValue value;

	LuaParameter(const CLuaStack& stack, i32 index) : value(stack.GetArg(index)) {}
	bool IsThere() const { return true; }
	CLuaValue Get() const { return value; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return true; }
};

template <class T>
struct LuaParameter<T*> {
	T* value;
	bool isGone;

	LuaParameter(const CLuaStack& stack, i32 index) : value(stack.GetObject<std::remove_const_t<T>>(index)) {
		LuaArgError error;
		isGone = !value && Fits(stack, index, error);
	}
	bool IsThere() const { return !isGone; }
	T* Get() const { return value; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) {
		return stack.IsUserTypeId(index, LuaClassId<std::remove_const_t<T>>, error);
	}
};

template <class T>
struct LuaParameter<T&> : LuaParameter<T*> {
	using LuaParameter<T*>::LuaParameter;
	bool IsThere() const { return this->value != nullptr; }
	T& Get() const { return *this->value; }
};

// Records, passed by value.
template <class T>
requires(LuaClassId<T> != 0) struct LuaParameter<T> : LuaParameter<T&> {
	using LuaParameter<T&>::LuaParameter;
	T Get() const { return *this->value; }
};

template <class T>
struct LuaParameter<LuaClass<T>> {
	LuaParameter(const CLuaStack& stack, i32 index) {}
	bool IsThere() const { return true; }
	LuaClass<T> Get() const { return {}; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return stack.IsClassTableId(index, LuaClassId<T>, error); }
};

template <class T>
struct LuaParameter<std::optional<T>> {
	std::optional<T> value;

	LuaParameter(const CLuaStack& stack, i32 index) {
		if (LuaArgError error; LuaParameter<T>::Fits(stack, index, error)) {
			if (const LuaParameter<T> found(stack, index); found.IsThere()) {
				value = found.Get();
			}
		}
	}
	bool IsThere() const { return true; }
	std::optional<T> Get() const { return value; }
	static bool Fits(const CLuaStack& stack, i32 index, LuaArgError& error) { return true; }
};

// --- Calls

template <class T>
i32 PushResult(const CLuaStack& stack, const T& result) {
	stack.Push(result);
	return 1;
}

template <class T>
i32 PushResult(const CLuaStack& stack, const std::optional<T>& result) {
	return result ? PushResult(stack, *result) : 0;
}

template <class Result, class... Parameters>
struct LuaSignature {
	template <class Function>
	static i32 Call(CLuaState& state, Function&& function) {
		return CallWith(state.stack, function, std::index_sequence_for<Parameters...>());
	}
	static bool Fits(CLuaState& state) { return FitsWith(state.stack, std::index_sequence_for<Parameters...>()); }

private:
	template <class Function, size_t... place>
	static i32 CallWith(const CLuaStack& stack, Function& function, std::index_sequence<place...>) {
		[[maybe_unused]] const std::tuple<LuaParameter<Parameters>...> found{LuaParameter<Parameters>(stack, i32(place) + 1)...};
		if (!(std::get<place>(found).IsThere() && ...)) {
			return 0;
		}
		if constexpr (std::is_void_v<Result>) {
			function(std::get<place>(found).Get()...);
			return 0;
		} else {
			return PushResult(stack, function(std::get<place>(found).Get()...));
		}
	}
	// Nothing may follow the last argument.
	template <size_t... place>
	static bool FitsWith(const CLuaStack& stack, std::index_sequence<place...>) {
		LuaArgError error;
		return (LuaParameter<Parameters>::Fits(stack, i32(place) + 1, error) && ...) &&
		       stack.IsNoObject(i32(sizeof...(Parameters)) + 1, error);
	}
};

template <class Function>
struct LuaFunction;

template <class Result, class... Parameters>
struct LuaFunction<Result (*)(Parameters...)> : LuaSignature<Result, Parameters...> {
	static i32 Run(CLuaState& state, Result (*function)(Parameters...)) {
		return LuaFunction::Call(state, [&](auto&&... values) { return function(std::forward<decltype(values)>(values)...); });
	}
};

template <class Result, class... Parameters>
struct LuaFunction<Result (*)(CLuaState&, Parameters...)> : LuaSignature<Result, Parameters...> {
	static i32 Run(CLuaState& state, Result (*function)(CLuaState&, Parameters...)) {
		return LuaFunction::Call(state, [&](auto&&... values) { return function(state, std::forward<decltype(values)>(values)...); });
	}
};

template <class Result, class Owner, class... Parameters>
struct LuaFunction<Result (Owner::*)(Parameters...)> : LuaSignature<Result, Owner&, Parameters...> {
	static i32 Run(CLuaState& state, Result (Owner::*function)(Parameters...)) {
		return LuaFunction::Call(
			state, [&](Owner& owner, auto&&... values) { return (owner.*function)(std::forward<decltype(values)>(values)...); });
	}
};

template <class Result, class Owner, class... Parameters>
struct LuaFunction<Result (Owner::*)(Parameters...) const> : LuaSignature<Result, Owner&, Parameters...> {
	static i32 Run(CLuaState& state, Result (Owner::*function)(Parameters...) const) {
		return LuaFunction::Call(
			state, [&](Owner& owner, auto&&... values) { return (owner.*function)(std::forward<decltype(values)>(values)...); });
	}
};

template <auto function>
constexpr auto AsPointer() {
	if constexpr (std::is_class_v<decltype(function)>) {
		return +function;
	} else {
		return function;
	}
}

// Accepts a function, a member function or a lambda without captures.
template <auto function>
i32 Bind(CLuaState& state) {
	constexpr auto pointer = AsPointer<function>();
	return LuaFunction<std::remove_const_t<decltype(pointer)>>::Run(state, pointer);
}

// Several functions under one name. The first one whose parameters fit the arguments is called, or the last one when none
// fits.
template <auto first, auto... others>
i32 BindOverloads(CLuaState& state) {
	if constexpr (sizeof...(others) == 0) {
		return Bind<first>(state);
	} else {
		const bool fits = LuaFunction<decltype(AsPointer<first>())>::Fits(state);
		return fits ? Bind<first>(state) : BindOverloads<others...>(state);
	}
}

// --- Data members as properties

template <class Member>
struct LuaMemberType;

template <class Value, class Owner>
struct LuaMemberType<Value Owner::*> {
	using Type = Value;
	using OwnerType = Owner;
};

template <auto member>
i32 Getter(CLuaState& state) {
	using Owner = typename LuaMemberType<decltype(member)>::OwnerType;
	const Owner* owner = state.stack.GetObject<Owner>(1);
	return owner ? PushResult(state.stack, owner->*member) : 0;
}

template <auto member>
i32 Setter(CLuaState& state) {
	using Types = LuaMemberType<decltype(member)>;
	if (auto* owner = state.stack.GetObject<typename Types::OwnerType>(1)) {
		owner->*member = LuaParameter<typename Types::Type>(state.stack, 2).Get();
	}
	return 0;
}

template <auto member>
constexpr LuaProperty Member(const char* name) {
	return {name, Getter<member>, Setter<member>};
}

template <size_t count>
void AddMethods(const CLuaValue& table, const LuaMethod (&methods)[count]) {
	for (const LuaMethod& method : methods) {
		table.AddMethod(method.name, method.function);
	}
}

template <size_t count>
void AddProperties(const CLuaValue& table, const LuaProperty (&properties)[count]) {
	for (const LuaProperty& property : properties) {
		table.AddProperty(property.name, property.getter, property.setter);
	}
}

template <size_t count>
void AddConstants(const CLuaValue& table, const NamedValue (&constants)[count]) {
	for (const NamedValue& constant : constants) {
		table.SetField(constant.name, constant.value);
	}
}
