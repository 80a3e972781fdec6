#include "game/world/sound.h"

CSound::CSound() {
	m_dwType = ET_SOUND;
}

void CSound::SetSoundHandle(i32 sound) {
	m_nSound = sound;
}

const char* CSound::GetWaveName() {
	return "";
}
