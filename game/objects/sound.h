// A place that sounds.
#pragma once

#include "game/entities/entity.h"

class CSound : public CEntity {
public:
	CSound();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;

	i32 GetSoundHandle() const { return m_nSound; }
	void SetSoundHandle(i32 sound);
	// The clients hear of it with the next SetActive or Refresh.
	void SetWave(const char* name);
	void SetActive(bool on);
	// The sound's file; empty without one.
	const char* GetWaveName();
	void Refresh();

	i32 m_nSound = -1;
};
