#include "game/effects/std_effect.h"

#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/core/game_cvars.h"
#include "game/core/resource_handles.h"
#include "game/effects/effect_classes.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"

static constexpr QVec3 NOWHERE;

bool AreEffectsSilenced() {
	return game_debug_disable_effectmanager.Int() != 0;
}

// --- The script

std::vector<TStructField> CStdEffect::GetNameFields(Naming naming) {
	return {
		MakeField("name", m_Name, naming == Naming::Required),
		MakeField("comment", m_Comment),
		MakeField("levels", m_Levels),
	};
}

std::vector<TStructField> CStdEffect::GetSoundFields(Naming naming) {
	std::vector<TStructField> fields = GetNameFields(naming);
	fields.push_back(MakeField("sound", m_Sound));
	fields.push_back(MakeField("loopsound", m_LoopSound));
	return fields;
}

void CStdEffect::Validate(const CStdEffect* parent) {
	m_nId = g_pEffMgr->GetEffectId(m_Name.text);
}

// --- The level

bool CStdEffect::NeedsPrecache(const char* mapName, const TClientRecord* client) const {
	return (!m_bPrecached || client) && (m_Levels.IsEmpty() || std::strstr(m_Levels.text, mapName));
}

void CStdEffect::Precache(const char* mapName, const TClientRecord* client) {
	if (!NeedsPrecache(mapName, client)) {
		return;
	}
	if (!m_Name.IsEmpty()) {
		gm->DPrintf("Precaching effect '%s' for %s client", m_Name.text, client ? client->name.text : "<local>");
	}
	m_bPrecached = true;
	m_nSound = RegisterSound(m_Sound.text);
	m_nLoopSound = RegisterSound(m_LoopSound.text);
}

i32 CStdEffect::RegisterOwnModel(const TShortString& model) {
	const i32 index = RegisterModel(model.text);
	if (index == -1 && !model.IsEmpty()) {
		gm->Warning(0x10, "Effects script: there is no model \"%s\"", model.text);
	}
	return index;
}

// --- Casting

void CStdEffect::Execute(const EffectCast& cast) {
	if (!m_Sound.IsEmpty() && m_nSound == -1) {
		gm->Error(0, "CStdEffect::Execute(), sound file \"%s\" not precached", m_Sound.text);
	}
	if (cast.entity && !m_LoopSound.IsEmpty() && m_nLoopSound != -1) {
		cast.entity->Post(MakeEvent(ET_Loopsound, 0, m_LoopSound.text));
	}
	if (!AreEffectsSilenced() && m_nSound != -1) {
		static constexpr i32 ORIGINATOR = 255;
		gm->SendClientFX(ClientFXRecord(EFX_SOUND, ORIGINATOR)
		                     .SetInfo(cast.room)
		                     .SetOrigin(cast.entity ? cast.entity->origin : cast.origin.value_or(NOWHERE))
		                     .SetEntity(m_nSound));
	}
}

std::optional<QVec3> CStdEffect::GetOrigin(const EffectCast& cast) const {
	if (cast.origin) {
		return cast.origin;
	}
	if (cast.entity) {
		return cast.entity->origin;
	}
	ReportError("An attemp to get origin\nCan not be done, because no Origin, nor Entity passed\nto CreateEffect function");
	return {};
}

// --- Reports

void CStdEffect::ReportError(const char* text) const {
	gm->Error(0, "%s", text);
}

void CStdEffect::ReportMissingArgument(const char* argument) const {
	gm->Error(0, "An Attempt to call effect \"%s\"\nto cast this effectan argument \"%s\" reqwied to perform next actions\n", m_Name.text,
	          argument);
}

void CStdEffect::Dump() const {
	gm->DPrintf("EffectId %d", m_nId);
	if (const char* type = EFFECT_CLASSES[GetClassId()].typeName) {
		gm->DPrintf("%s \"%s\"", type, m_Name.text);
	}
}
