#include "game/core/events/event_ids.h"

const EventInfo g_EventInfo[ET_NumberOfEvents + 1] = {
#define EVENT_ROW(id, keyword) {#id, keyword},
	FOR_EACH_EVENT(EVENT_ROW)
#undef EVENT_ROW
		{"ET_NumberOfEvents", nullptr},
};
