// The keywords that name events in settings texts.
#pragma once

#include "engine/game_export.h"
#include "game/core/events/event.h"
#include "game/core/hash_table.h"

// There is one, g_pEventNames, from InitGame to ShutdownGame.
class EventNameRegistry final : public IEventNames {
public:
	// Matches exactly. An unknown keyword gives ET_Null and a warning.
	i32 GetEventId(const char* keyword) override;
	// The keyword, or "<noname event #N>" for an id without one.
	const char* GetEventName(i32 id) override;

private:
	friend void RegisterEventKeywords(EventNameRegistry* registry);

	CHashTable m_Ids;
};

extern EventNameRegistry* g_pEventNames;

// Fills the registry. Called once, right after it has been made.
void RegisterEventKeywords(EventNameRegistry* registry);

// Null when the pool is empty.
EventPtr NewEventByName(const char* keyword, i32 source = EVS_CODE);
// The event that a line of text names by its first word. The whole line becomes its arguments, so that
// argument 0 is the keyword.
EventPtr NewEventFromLine(const char* line, i32 source = EVS_CODE);
