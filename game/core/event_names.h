// The keywords by which settings texts name events.
#pragma once

#include <memory>

#include "engine/game_export.h"
#include "game/core/event_ids.h"

class CHashTable;

// There is one, g_pEventNames, from InitGame to ShutdownGame.
class EventNameRegistry final : public IEventNames {
public:
	EventNameRegistry();
	~EventNameRegistry();

	// Exact match. An unknown keyword is warned about and gives ET_Null.
	i32 GetEventId(const char* keyword) override;
	// The keyword, or "<noname event #N>" for an id without one.
	const char* GetEventName(i32 id) override;

private:
	friend void RegisterEventKeywords(EventNameRegistry* registry);

	std::unique_ptr<CHashTable> m_pIds;
};

extern EventNameRegistry* g_pEventNames;

// Fills the registry; called once, when it has been made.
void RegisterEventKeywords(EventNameRegistry* registry);
