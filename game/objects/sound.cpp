#include "game/objects/sound.h"

#include "engine/game_import.h"
#include "engine/resources.h"

CSound::CSound() {
	m_dwType = ET_SOUND;
}

// The level object is the model.
void CSound::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CSound::SetSoundHandle(i32 sound) {
	m_nSound = sound;
	Refresh();
}

void CSound::SetWave(const char* name) {
	m_nSound = -1;
	if (name && *name) {
		ResName file;
		file.Set(name);
		m_nSound = gm->pCM->RegisterSound(&file);
	}
}

void CSound::SetActive(bool on) {
	m_dwState = on ? m_dwState | ESB_ACTIVE : m_dwState & ~ESB_ACTIVE;
	Refresh();
}

// Clients play the sound of an active entity.
void CSound::Refresh() {
	nLoopSound = IsActive() ? m_nSound : -1;
}

const char* CSound::GetWaveName() {
	ISoundObject* sound = m_nSound != -1 && gm->pSound->IsValidSound(m_nSound) ? gm->pSound->GetSound(m_nSound) : nullptr;
	return sound ? sound->GetName() : "";
}
