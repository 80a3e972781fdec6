/*
 * Translates event keywords to ids through the registry's hash table, and ids back to names
 * through a static array. RegisterEventKeywords fills both from g_EventInfo; until it has run, the
 * array holds empty strings. The NewEvent functions take an event first, then look up its id
 * through g_pEventNames.
 */
#include "game/core/events/event_names.h"

#include <cstdio>

#include "engine/game_import.h"
#include "engine/text.h"

EventNameRegistry* g_pEventNames = nullptr;

static char s_Names[ET_NumberOfEvents][64];

static void WriteNoName(char (&out)[64], i32 id) {
	std::snprintf(out, sizeof out, "<noname event #%d>", id);
}

i32 EventNameRegistry::GetEventId(const char* keyword) {
	const intptr_t id = m_Ids.Find(keyword, -1);
	if (id < 0) {
		gm->Warning(0, "Unknown event '%s'", keyword);
		return ET_Null;
	}
	return static_cast<i32>(id);
}

const char* EventNameRegistry::GetEventName(i32 id) {
	if (id >= 0 && id < ET_NumberOfEvents) {
		return s_Names[id];
	}
	// Ids out of range share this buffer, so the next such call overwrites the text returned
	// before.
	static char s_OutOfRange[64];
	WriteNoName(s_OutOfRange, id);
	return s_OutOfRange;
}

void RegisterEventKeywords(EventNameRegistry* registry) {
	// Placeholders go in first, so that an id without a keyword, say 7, reads "<noname event #7>".
	for (i32 id = 0; id < ET_NumberOfEvents; id++) {
		WriteNoName(s_Names[id], id);
	}
	for (i32 id = 0; id < ET_NumberOfEvents; id++) {
		const char* keyword = g_EventInfo[id].keyword;
		if (!keyword) {
			continue;
		}
		const intptr_t registered = registry->m_Ids.Find(keyword, -1);
		if (registered == id) {
			gm->Printf("WARNING: event %d(%s) is already registered", id, keyword);
		} else if (registered >= 0) {
			gm->Error(2, "Duplicate event %s ( %d vs %d )", keyword, id, static_cast<i32>(registered));
		} else {
			CopyText(s_Names[id], keyword);
			registry->m_Ids.Insert(keyword, id);
		}
	}
}

static i32 FindEventId(const char* keyword) {
	return g_pEventNames ? g_pEventNames->GetEventId(keyword) : ET_Null;
}

EventPtr NewEventByName(const char* keyword, i32 source) {
	EventPtr event = NewEvent(ET_Null, source);
	if (event) {
		// An unknown keyword still yields an event, with id ET_Null.
		event->id = FindEventId(keyword);
	}
	return event;
}

EventPtr NewEventFromLine(const char* line, i32 source) {
	EventPtr event = NewEvent(ET_Null, source);
	if (event) {
		event->args.Tokenize(line);
		event->id = FindEventId(event->args.GetString(0));
	}
	return event;
}
