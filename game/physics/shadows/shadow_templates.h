// Named tuning of physics shadows, as the surfaces file gives it.
#pragma once

#include "game/core/text/struct_parser.h"
#include "game/physics/shadows/shadow_values.h"

struct MonsterShadowTemplate final : CStructParser {
	void OnParsed() override;
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	MonsterShadowValues values;
	TShortString name;
};

struct CommonShadowTemplate final : CStructParser {
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	CommonShadowValues values;
	TShortString name;
};
