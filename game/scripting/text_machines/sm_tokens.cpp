#include "game/scripting/text_machines/sm_tokens.h"

#include <algorithm>
#include <array>

#define SM_ROW(code, name, arguments) {code, #name, arguments},
constexpr SMToken SMTokenTable[SM_TOKEN_COUNT] = {FOR_EACH_SM_CONDITION(SM_ROW) FOR_EACH_SM_COMMAND(SM_ROW)};
#undef SM_ROW

// The rows in the order of their names, and the row of each code.
static constexpr auto BY_NAME = [] {
	std::array<u8, SM_TOKEN_COUNT> rows{};
	for (i32 i = 0; i < SM_TOKEN_COUNT; i++) {
		rows[i] = static_cast<u8>(i);
	}
	std::sort(rows.begin(), rows.end(), [](u8 a, u8 b) { return std::string_view(SMTokenTable[a].name) < SMTokenTable[b].name; });
	return rows;
}();

static constexpr i32 HIGHEST_CODE = SM_END_OF_COMMANDS - 1;
static constexpr u8 NO_ROW = 255;
static constexpr auto BY_CODE = [] {
	std::array<u8, HIGHEST_CODE + 1> rows{};
	rows.fill(NO_ROW);
	for (i32 i = 0; i < SM_TOKEN_COUNT; i++) {
		rows[SMTokenTable[i].code] = static_cast<u8>(i);
	}
	return rows;
}();

const SMToken* FindSMToken(std::string_view name) {
	const auto row =
		std::lower_bound(BY_NAME.begin(), BY_NAME.end(), name, [](u8 a, std::string_view wanted) { return SMTokenTable[a].name < wanted; });
	return row != BY_NAME.end() && SMTokenTable[*row].name == name ? &SMTokenTable[*row] : nullptr;
}

const SMToken* FindSMToken(i32 code) {
	if (code >= 0 && code <= SM_LAST_CONDITION + 1) {
		code &= ~1;
	}
	return code >= 0 && code <= HIGHEST_CODE && BY_CODE[code] != NO_ROW ? &SMTokenTable[BY_CODE[code]] : nullptr;
}
