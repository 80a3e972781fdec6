// How decisions read the facts about a squad.
//
// A fact is measured by its handler, which may cost much: it sweeps, searches ways and floods the graph. So a
// squad keeps each value for a while. It holds a handle for each fact, in a block of its own for the squad, for
// each friend and for each enemy, and the handle leads to the values of all the fact's arguments.
#pragma once

#include <array>

#include "game/ai/brain/params/tai_param_list.h"

class CTAIMaster;

// Measures a fact. If it refers to a friend or an enemy, that is the squad's current one. 0 when it can't be measured.
using TAIParamHandler = f32 (*)(CTAIMaster& master, u32 argument);

struct TAIParamInfo {
	const char* name;
	TAIParamHandler handler;
	i32 slots;  // arguments whose values are kept: 0 to slots - 1
	f32 period; // seconds
	TAIParamScope scope;
	i32 scopeIndex; // the place of its handle in the blocks of that scope
};
extern const std::array<TAIParamInfo, TAI_PARAM_COUNT> TAIParamTable;

#define COUNT_IF_SQUAD(name, slots, period, scope, ...) +(TAIParamScope::scope == TAIParamScope::Squad)
#define COUNT_IF_ROLE(name, slots, period, scope, ...) +(TAIParamScope::scope == TAIParamScope::Role)
#define COUNT_IF_ENEMY(name, slots, period, scope, ...) +(TAIParamScope::scope == TAIParamScope::Enemy)
inline constexpr i32 SQUAD_PARAM_COUNT = FOR_EACH_TAI_PARAM(COUNT_IF_SQUAD);
inline constexpr i32 ROLE_PARAM_COUNT = FOR_EACH_TAI_PARAM(COUNT_IF_ROLE);
inline constexpr i32 ENEMY_PARAM_COUNT = FOR_EACH_TAI_PARAM(COUNT_IF_ENEMY);
#undef COUNT_IF_SQUAD
#undef COUNT_IF_ROLE
#undef COUNT_IF_ENEMY

// Brain files hold terms in this form. A term is worth the fact times the scale plus the offset.
struct TAITerm {
	u32 row = ~0u; // ETAIParam
	u32 argument = 0;
	f32 scale = 1;
	f32 offset = 0;
};
static_assert(sizeof(TAITerm) == 16);

// A kept value is stale from its expiry on, in AI time; 0 for none.
struct TAIParamValue {
	f32 value;
	f32 expiry;
};

// A squad's hold on the values of one fact.
struct TAIParamHandle {
	static constexpr u16 None = 0xFFFF;

	TAIParamValue* values = nullptr; // for each argument; null: nothing is kept
	u16 row = None;
	u16 element = None; // index in the pool of the fact

	bool IsClear() const { return !values && row == None && element == None; }
};

// One handle for each fact of a scope, in the order of their scope indices; null without a block.
struct TAIParamBlockRef {
	TAIParamHandle* handles = nullptr;
	i32 index = -1; // index in the pool of such blocks
};

f32 EvaluateTerm(const TAITerm& term, CTAIMaster& master);
// The fact itself. Without a current friend or enemy, where it is about one, it is 0.
f32 ReadParam(CTAIMaster& master, i32 row, u32 argument);
// The next reading measures again, for every argument.
void ForgetParam(CTAIMaster& master, i32 row);

// The first reports a handle that is not clear. Only facts that the brain's terms name have values to keep.
void InitParamHandle(TAIParamHandle& handle, i32 row);
void ReleaseParamHandle(TAIParamHandle& handle);

// Whether that fact exists and accepts the argument. The tables of the brain limit the numbers of variables and monster
// types.
bool TakesArgument(u32 row, u32 argument, i32 variableCount, i32 monsterTypeCount);

// --- For loading a brain. All handles are released before its pools are deleted ---
// Registers that the brain reads this fact with that argument. False when the fact doesn't accept it.
bool ValidateTerm(u32 row, u32 argument, i32 variableCount, i32 monsterTypeCount);
void InitParamValuePools(); // for the facts that the brain reads
void TermParamValuePools();

// Bytes of memory in all pools.
i32 GetParamPoolsTotalBytes();
i32 GetParamPoolsUsedBytes();
