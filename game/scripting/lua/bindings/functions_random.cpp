// Functions that return random numbers.
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static i32 RandomBits() {
	return Random() & 4095;
}

static bool RandBool() {
	return Random() > RANDOM_MAX / 2;
}

static QVec3 GetUnitVector() {
	QVec3 direction;
	RandomUnitVector(&direction);
	return direction;
}

static f64 NoiseFloat(f64 centre, f64 spread) {
	return centre + spread * Random() / RANDOM_MAX - spread / 2;
}

void RegisterRandomFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"RandInt", Bind<RandomBetween>},
		{"RandDouble", Bind<RandomFloat>},
		{"frand", Bind<[] { return RandomBits() / 4096.0; }>},
		{"sfrand", Bind<[] { return (2047 - RandomBits()) / 2048.0; }>},
		{"randnorm", Bind<GetUnitVector>},
		{"RandFloat", Bind<RandomFloat>},
		{"NoiseFloat", Bind<NoiseFloat>},
		{"RandPercent", Bind<[] { return RandomBelow(101); }>},
		{"RandBool", Bind<RandBool>},
		{"BitNumber", Bind<LowestSetBit>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
