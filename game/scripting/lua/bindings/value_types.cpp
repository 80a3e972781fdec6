// Points, angles and lists of values, which scripts can make themselves.
#include "engine/event_args.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// Missing components repeat the first one.
static QVec3 NewVector(LuaClass<QVec3>, f32 a, f32 b, f32 c) {
	return {a, b, c};
}

static QVec3 NewVectorOfTwo(LuaClass<QVec3>, f32 a, f32 b) {
	return {a, b, a};
}

static QVec3 NewVectorOfOne(LuaClass<QVec3>, f32 a) {
	return {a, a, a};
}

static QVec3 NewZeroVector() {
	return {};
}

static QEuler NewAngles(LuaClass<QEuler>, f32 a, f32 b, f32 c) {
	return {a, b, c};
}

static QEuler NewZeroAngles() {
	return {};
}

static CVarsContainer NewContainer() {
	return {};
}

void RegisterValueClasses(CLuaState& state) {
	// The names follow the order of the components, not what they turn.
	static constexpr LuaProperty ANGLES[] = {
		Member<&QEuler::elevation>("yaw"),
		Member<&QEuler::heading>("pitch"),
		Member<&QEuler::roll>("roll"),
	};
	static constexpr LuaProperty COMPONENTS[] = {
		Member<&QVec3::x>("x"),
		Member<&QVec3::y>("y"),
		Member<&QVec3::z>("z"),
	};
	const CLuaValue angles = state.RegisterClass(LuaClassId<QEuler>, "QEuler");
	AddProperties(angles, ANGLES);
	angles.AddMethod("new", BindOverloads<NewAngles, NewZeroAngles>);

	const CLuaValue vector = state.RegisterClass(LuaClassId<QVec3>, "QVec3");
	AddProperties(vector, COMPONENTS);
	vector.AddMethod("new", BindOverloads<NewVector, NewVectorOfTwo, NewVectorOfOne, NewZeroVector>);
	// Each reading gives a new one, because scripts may write to it.
	state.globals.AddProperty("g_vNull", Bind<NewZeroVector>);

	static constexpr LuaMethod CONTAINER[] = {
		{"new", Bind<NewContainer>},
		{"Tokenize", Bind<&CVarsContainer::Tokenize>},
		{"NumArgs", Bind<[](CVarsContainer& self) { return self.count; }>},
		{"GetVector", Bind<[](CVarsContainer& self, i32 index) { return self.GetVector(index); }>},
		{"GetString", Bind<&CVarsContainer::GetString>},
		{"GetInteger", Bind<&CVarsContainer::GetInt>},
		{"GetFloat", Bind<&CVarsContainer::GetFloat>},
		{"GetBoolean", Bind<[](CVarsContainer& self, i32 index) { return self.GetInt(index) != 0; }>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CVarsContainer>, "CVarsContainer"), CONTAINER);
}
