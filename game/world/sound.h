// A place that sounds.
#pragma once

#include "game/entities/entity.h"

class CSound : public CEntity {
public:
	CSound();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;

	i32 GetSoundHandle() const { return m_nSound; }
	void SetSoundHandle(i32 sound);
	// The sound's file; empty without one.
	const char* GetWaveName();
	void Refresh();

	i32 m_nSound = -1;
};
