#include "game/ai/brain/params/tai_params.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/behavior_command.h"
#include "game/ai/brain/params/measures.h"
#include "game/ai/brain/params/tai_param_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"

#define PARAM_ROW(name, slots, period, scope, ...) \
	{#name, [](CTAIMaster& master, u32 argument) { return f32(__VA_ARGS__); }, slots, period, TAIParamScope::scope, 0},
static constexpr std::array<TAIParamInfo, TAI_PARAM_COUNT> BuildParamTable() {
	std::array<TAIParamInfo, TAI_PARAM_COUNT> table = {{FOR_EACH_TAI_PARAM(PARAM_ROW)}};
	i32 counts[3] = {};
	for (TAIParamInfo& param : table) {
		param.scopeIndex = counts[i32(param.scope)]++;
	}
	return table;
}
constexpr std::array<TAIParamInfo, TAI_PARAM_COUNT> TAIParamTable = BuildParamTable();

static_assert(param_CTFRolePathLengthToEnemyFlagCarrier == 255, "brain files know facts by number: a new one goes to the end of the list");
static_assert(std::all_of(TAIParamTable.begin(), TAIParamTable.end(),
                          [](const TAIParamInfo& param) { return param.slots >= 0 && param.period >= 0; }));

static CTAIParamPool pools[TAI_PARAM_COUNT];
static bool readByBrain[TAI_PARAM_COUNT];

// --- Reading ---

// The block for the friend, enemy or squad that the fact refers to now; null when there is none.
static const TAIParamBlockRef* FindBlock(const CTAIMaster& master, TAIParamScope scope) {
	switch (scope) {
	case TAIParamScope::Role: return master.m_nCurrentFriend < 0 ? nullptr : &master.m_RoleParamBlocks[master.m_nCurrentFriend];
	case TAIParamScope::Enemy: return master.m_nCurrentEnemy < 0 ? nullptr : &master.m_EnemyParamBlocks[master.m_nCurrentEnemy];
	default: return &master.m_GlobalParamBlock;
	}
}

f32 ReadParam(CTAIMaster& master, i32 row, u32 argument) {
	const TAIParamInfo& param = TAIParamTable[size_t(row)];
	const TAIParamBlockRef* block = FindBlock(master, param.scope);
	if (!block) {
		return 0;
	}
	TAIParamValue* values = block->handles ? block->handles[param.scopeIndex].values : nullptr;
	if (!values) {
		return param.handler(master, argument);
	}
	TAIParamValue& kept = values[argument];
	if (g_fAITime >= kept.expiry) {
		kept.expiry = g_fAITime + param.period;
		kept.value = param.handler(master, argument);
	}
	return kept.value;
}

f32 EvaluateTerm(const TAITerm& term, CTAIMaster& master) {
	return ReadParam(master, i32(term.row), term.argument) * term.scale + term.offset;
}

void ForgetParam(CTAIMaster& master, i32 row) {
	const TAIParamInfo& param = TAIParamTable[size_t(row)];
	const TAIParamBlockRef* block = FindBlock(master, param.scope);
	TAIParamValue* values = block && block->handles ? block->handles[param.scopeIndex].values : nullptr;
	if (values) {
		std::fill_n(values, param.slots, TAIParamValue{});
	}
}

// --- Handles and pools ---

void InitParamHandle(TAIParamHandle& handle, i32 row) {
	if (!handle.IsClear()) {
		gm->Error(2, "Attempt to initialize not clear TAI parametr %s", TAIParamTable[size_t(row)].name);
	}
	handle.row = u16(row);
	if (readByBrain[row] && TAIParamTable[size_t(row)].slots > 0) {
		pools[row].Alloc(handle);
	}
}

void ReleaseParamHandle(TAIParamHandle& handle) {
	if (handle.values) {
		pools[handle.row].Free(handle.element);
	}
	handle = TAIParamHandle();
}

bool TakesArgument(u32 row, u32 argument, i32 variableCount, i32 monsterTypeCount) {
	if (row >= TAI_PARAM_COUNT || i32(argument) < 0) {
		return false;
	}
	switch (row) {
	case param_Variable:
	case param_NormalVariable:
		if (i32(argument) >= variableCount) {
			return false;
		}
		break;
	case param_IsCurrentMonsterType:
		if (i32(argument) >= monsterTypeCount) {
			return false;
		}
		break;
	}
	const i32 slots = TAIParamTable[row].slots;
	return slots == 0 || i32(argument) < slots;
}

bool ValidateTerm(u32 row, u32 argument, i32 variableCount, i32 monsterTypeCount) {
	if (!TakesArgument(row, argument, variableCount, monsterTypeCount)) {
		return false;
	}
	readByBrain[row] = true;
	return true;
}

// How many blocks of that scope one squad can need.
static i32 GetBlocksOfSquad(TAIParamScope scope) {
	return scope == TAIParamScope::Enemy ? MAX_SQUAD_ENEMIES : scope == TAIParamScope::Role ? MAX_SQUAD_FRIENDS : 1;
}

void InitParamValuePools() {
	for (i32 row = 0; row < TAI_PARAM_COUNT; row++) {
		const TAIParamInfo& param = TAIParamTable[size_t(row)];
		if (readByBrain[row] && param.slots > 0) {
			pools[row].Init(param.slots, GetAICapacity() * GetBlocksOfSquad(param.scope));
		}
	}
}

void TermParamValuePools() {
	std::fill(std::begin(readByBrain), std::end(readByBrain), false);
	for (CTAIParamPool& pool : pools) {
		pool.Term();
	}
}

i32 GetParamPoolsTotalBytes() {
	i32 bytes = 0;
	for (const CTAIParamPool& pool : pools) {
		bytes += pool.GetTotalBytes();
	}
	return bytes;
}

i32 GetParamPoolsUsedBytes() {
	i32 bytes = 0;
	for (const CTAIParamPool& pool : pools) {
		bytes += pool.GetUsedBytes();
	}
	return bytes;
}
