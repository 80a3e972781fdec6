// Reads scripts/effects.mesf. A mistake in that file doesn't affect the built-in effects.
#include "engine/game_import.h"
#include "game/core/text/text_file.h"
#include "game/effects/effect_classes.h"
#include "game/effects/effects_manager.h"

static constexpr char FILE_NAME[] = "scripts/effects.mesf";

namespace {

// The whole file: effects { std { ... } single { ... } ... }
struct EffectsScript final : CStructParser {
	~EffectsScript() override {
		for (i32 i = 0; i < count; i++) {
			DeleteObject(effects[i]);
		}
		TaggedDelete(effects);
	}

	std::vector<TStructField> GetTemplate() override {
		std::vector<TStructField> fields = {MakeVariantArrayField("effects", effects, count, TAG_LEVEL)};
		for (const EffectClassInfo& info : EFFECT_CLASSES) {
			// Lights can only be parts of explosions.
			if (&info != &EFFECT_CLASSES[EFC_DYNAMIC_LIGHT]) {
				fields.push_back(MakeVariant("effects", info.name, info.factory));
			}
		}
		return fields;
	}
	CStructParser* ElementAt(i32 index) override { return this + index; }

	CStdEffect** effects = nullptr;
	i32 count = 0;
};

} // namespace

void CEffectsManager::LoadEffectsScript() {
	i32 length = 0;
	const TextPtr text = LoadTextFile(FILE_NAME, TAG_LEVEL, &length);
	if (!text) {
		gm->Error(0, "ERROR !!! Failure to open file \"%s\".", FILE_NAME);
		return;
	}
	gm->DPrintf("Effects script file loaded \"%s\", size %d", FILE_NAME, length);
	if (length == 0) {
		gm->Printf("ERROR !!! Zero File Size \"%s\".", FILE_NAME);
		return;
	}
	EffectsScript script;
	try {
		script.Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->Warning(0x10, "Parse effects script error, type %s; keyword %s", error.GetName(), error.GetDetail());
		return;
	}
	for (i32 i = 0; i < script.count; i++) {
		TakeFromScript(script.effects[i]);
	}
}

// Clears the pointer when the manager has taken over the effect.
void CEffectsManager::TakeFromScript(CStdEffect*& effect) {
	effect->Validate(nullptr);
	const char* name = effect->GetName();
	const i32 classId = effect->GetClassId();
	const i32 id = effect->m_nId;
	const CStdEffect* present = GetEffect(id);
	if (!present) {
		if (RegisterEffect(effect, name, ANY_ID, false) != -1) {
			effect = nullptr;
			gm->DPrintf("Registred soft effect \"%s\", class id %d", name, classId);
		}
	} else if (present->GetClassId() != classId) {
		gm->Error(0, "Load Effects script error.\nEffects classes missmatch (%d != %d )", classId, present->GetClassId());
	} else if (id >= MOST_EFFECTS) {
		gm->Error(0, "Effect ID invalid, %d", id);
	} else {
		gm->DPrintf("Old Effect Overwritten, id %d", id);
		RegisterEffect(effect, name, id, true);
		effect = nullptr;
		gm->DPrintf("Loaded hard-coded effect \"%s\", class id %d", name, classId);
	}
}
