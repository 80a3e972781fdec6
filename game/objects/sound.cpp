#include "game/objects/sound.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/resources.h"
#include "engine/stream/media.h"
#include "game/core/bits.h"
#include "game/core/resource_handles.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/sound_cache.h"
#include "game/entities/manager/entity_manager.h"

const EventTable<CSound> CSound::s_Events = {{ET_Active, &CSound::EH_Active}};

CSound::CSound() {
	m_dwType = ET_SOUND;
	dwFlags |= EF_NOT_SOLID;
	m_dwState |= ESB_ACTIVE;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

void CSound::EH_Active(CEvent* event) {
	SetActive(event->args.GetInt(0) != 0);
}

// --- Settings

void CSound::ReadWave(CScript& settings) {
	static constexpr char FOLDER[] = "waves";
	TShortString text;
	settings.ReadQuoted(text, '\'');
	const char* wave = std::strstr(text.text, FOLDER);
	m_nSound = g_CommonSoundCache.Precache(wave);
	if (!wave && !text.IsEmpty()) {
		gm->Warning(0x10, "Wave '%s' from '%s' is not located in /waves directory", text.text, GetPrintName());
	}
}

// The level object itself is the model.
void CSound::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	if (settings->FindKeyword("switched", true)) {
		char word[128];
		settings->GetToken(word);
		SetBits(m_dwState, ESB_ACTIVE, std::strcmp(word, "off"));
	}
	if (settings->FindKeyword("wave", true)) {
		ReadWave(*settings);
	}
	Refresh();
}

void CSound::Archive(CMedia& media) {
	MarkClass(media, "CSound");
	CEntity::Archive(media);
	media.ArchiveUnsigned(m_nSound);
}

// --- What the clients hear

void CSound::SetSoundHandle(i32 sound) {
	m_nSound = sound;
	Refresh();
}

void CSound::SetWave(const char* name) {
	m_nSound = RegisterSound(name);
}

void CSound::SetActive(bool on) {
	SetBits(m_dwState, ESB_ACTIVE, on);
	Refresh();
}

// Clients play the sound only while the entity is active.
void CSound::Refresh() {
	nLoopSound = IsActive() ? m_nSound : -1;
}

const char* CSound::GetWaveName() {
	ISoundObject* sound = m_nSound != -1 && gm->pSound->IsValidSound(m_nSound) ? gm->pSound->GetSound(m_nSound) : nullptr;
	return sound ? sound->GetName() : "";
}
