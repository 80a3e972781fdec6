// A place that makes a sound.
#pragma once

#include "game/entities/entity.h"

// While it is active, clients play its wave there again and again.
class CSound : public CEntity {
public:
	CSound();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;

	i32 GetSoundHandle() const { return m_nSound; }
	void SetSoundHandle(i32 sound);
	// Clients are told at the next SetActive or Refresh.
	void SetWave(const char* name);
	void SetActive(bool on);
	// The sound's file; empty when it has none.
	const char* GetWaveName();
	void Refresh();

	i32 m_nSound = -1;

private:
	static const EventTable<CSound> s_Events;

	void EH_Active(CEvent* event);
	void ReadWave(CScript& settings);
};
