// One effect of the effects manager.
#pragma once

#include "engine/types.h"

class CEntity;
struct TClientRecord;

// The plain kind, which plays a sound; the others derive from it.
class CStdEffect {
public:
	CStdEffect();
	virtual ~CStdEffect();

	// Registers what the effect needs. An effect that is made for other maps does nothing.
	virtual void Precache(const char* mapName, const TClientRecord* client);
	virtual void Stop(CEntity* entity);

	bool m_bPrecached = false;
	TShortString m_MapName; // the map that the effect is for; empty for all
};
