#include "game/ai/ai_difficulty.h"

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "game/core/level_state.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"

struct DifficultyKeyword {
	const char* name;
	f32 TAIDifficulty::*value;
};

static constexpr DifficultyKeyword KEYWORDS[] = {{"AimingPoint_NoiseAngle", &TAIDifficulty::fNoiseAngle},
                                                 {"AimingPoint_NoiseMinTime", &TAIDifficulty::fNoiseMinTime},
                                                 {"AimingPoint_NoiseMaxTime", &TAIDifficulty::fNoiseMaxTime},
                                                 {"Aiming_ConvergenceMax", &TAIDifficulty::fConvergenceMax},
                                                 {"Aiming_ConvergenceMin", &TAIDifficulty::fConvergenceMin},
                                                 {"Aiming_FailAngleMin", &TAIDifficulty::fFailAngleMin},
                                                 {"Aiming_FailAngleMax", &TAIDifficulty::fFailAngleMax},
                                                 {"Aiming_FailTime", &TAIDifficulty::fFailTime},
                                                 {"Aiming_FailTimeNoise", &TAIDifficulty::fFailTimeNoise},
                                                 {"EstimateAiming_Noise", &TAIDifficulty::fEstimateNoise},
                                                 {"EstimateAiming_Imprecision", &TAIDifficulty::fEstimateImprecision},
                                                 {"EstimateAiming_NoiseLimit", &TAIDifficulty::fEstimateNoiseLimit},
                                                 {"DamageRatio", &TAIDifficulty::fDamageRatio}};

// Reports contradictions, but doesn't change the values.
static void Check(const TAIDifficulty& values, const char* party, const char* level) {
	const struct {
		bool isBroken;
		const char* rule;
	} checks[] = {{values.fConvergenceMax < values.fConvergenceMin, "Aiming_ConvergenceMax < Aiming_ConvergenceMin"},
	              {values.fFailAngleMax < values.fFailAngleMin, "Aiming_FailAngleMax < Aiming_FailAngleMin"},
	              {values.fNoiseMaxTime < values.fNoiseMinTime, "AimingPoint_NoiseMaxTime < AimingPoint_NoiseMinTime"},
	              {values.fEstimateImprecision < 0, "EstimateAiming_Imprecision < 0.f"},
	              {values.fEstimateNoise < 0, "EstimateAiming_Noise < 0.f"},
	              {values.fEstimateNoiseLimit < 0, "EstimateAiming_NoiseLimit < 0.f"},
	              {values.fEstimateNoiseLimit > 100, "EstimateAiming_NoiseLimit > 100.f"}};
	for (const auto& check : checks) {
		if (check.isBroken) {
			gm->Error(1, "Error '%s' in level file %s/%s", check.rule, party, level);
		}
	}
}

static void Read(CScript& file, TAIDifficulty& values, const char* party, const char* level) {
	for (const DifficultyKeyword& keyword : KEYWORDS) {
		file.ReadSetting(keyword.name, values.*keyword.value);
	}
	Check(values, party, level);
	for (i32 mod = 0; mod < MOD_TOTAL; mod++) {
		if (file.FindKeyword(GetModName(mod), true)) {
			values.fDamageTaken[mod] = file.ReadFloat();
			values.fDamageDealt[mod] = file.ReadFloat();
		}
	}
}

void LoadDifficulty(TAIDifficulty (&parties)[EAP_COUNT]) {
	const char* level = GetDifficultyName();
	for (i32 party = 0; party < EAP_COUNT; party++) {
		parties[party] = TAIDifficulty();
		CScript file;
		if (file.LoadFile(MakeText("scripts\\%s\\%s.dfl", GetPartyName(party), level).text, TAG_LOADING)) {
			Read(file, parties[party], GetPartyName(party), level);
		}
	}
}
