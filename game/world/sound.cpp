#include "game/world/sound.h"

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
}

const char* CSound::GetWaveName() {
	return "";
}
