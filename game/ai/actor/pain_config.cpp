#include "game/ai/actor/pain_config.h"

#include <algorithm>

#include "engine/memory_manager.h"
#include "game/core/random.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/hit_zones.h"

static constexpr i32 PARTS = HZT_TORSO + 1;
static constexpr const char* PART_NAMES[PARTS] = {"", "head", "righthand", "lefthand", "rightleg", "leftleg", "chest", "stomach"};

namespace {

struct Animations {
	char name[32];
	i32 count;
};

struct TimeRange {
	f32 min, max;

	f32 Draw() const { return min + (max - min) * RandomShare(); }
};

} // namespace

static Animations g_Flinches[PARTS];
static Animations g_SignificantPains[PARTS];
static TimeRange g_SignificantPainTime;
static TimeRange g_ShellShockTime;

static const Animations& GetRow(const Animations (&table)[PARTS], i32 part) {
	return table[part >= 0 && part < PARTS ? part : 0];
}

const char* GetPainAnimName(i32 part) {
	return GetRow(g_Flinches, part).name;
}

i32 GetPainAnimCount(i32 part) {
	return GetRow(g_Flinches, part).count;
}

const char* GetPainTableRow(i32 part) {
	return GetRow(g_SignificantPains, part).name;
}

i32 GetSignificantPainAnimCount(i32 part) {
	return GetRow(g_SignificantPains, part).count;
}

f32 GetRandomSignificantPainTime() {
	return g_SignificantPainTime.Draw();
}

f32 GetRandomShellShockTime() {
	return g_ShellShockTime.Draw();
}

// --- Reading; every keyword may stand anywhere

// The kind is "" or "sign", and follows the part's name in the keywords.
static void ReadAnimations(CScript& file, const char* part, const char* kind, Animations& out) {
	FormatText(out.name, sizeof out.name, "%spain_%s", kind, part);
	out.count = 2;
	char keyword[64];
	FormatText(keyword, sizeof keyword, "%s_%sanim", part, kind);
	if (file.FindKeyword(keyword, true)) {
		TShortString name;
		CopyText(out.name, file.ReadQuoted(name, '"').text);
	}
	FormatText(keyword, sizeof keyword, "%s_%sanimcount", part, kind);
	file.ReadSetting(keyword, out.count);
}

static void ReadRange(CScript& file, const char* minKeyword, const char* maxKeyword, TimeRange& out) {
	static constexpr f32 NARROWEST = 0.01f;
	file.ReadSetting(minKeyword, out.min);
	file.ReadSetting(maxKeyword, out.max);
	out.max = std::max(out.max, out.min + NARROWEST);
}

void ReadActorPainConfig() {
	CScript file;
	file.LoadFile("scripts\\actorpain.cfg", TAG_LOADING); // without the file the defaults stay
	for (i32 part = HZT_HEAD; part < PARTS; part++) {
		ReadAnimations(file, PART_NAMES[part], "", g_Flinches[part]);
		ReadAnimations(file, PART_NAMES[part], "sign", g_SignificantPains[part]);
	}
	g_SignificantPainTime = {3, 5};
	g_ShellShockTime = {3, 9};
	ReadRange(file, "significant_pain_time_min", "significant_pain_time_max", g_SignificantPainTime);
	ReadRange(file, "shellshock_time_min", "shellshock_time_max", g_ShellShockTime);
}
