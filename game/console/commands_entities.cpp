// Events for entities, and what moves and removes them.
#include "game/console/command_tools.h"
#include "game/core/events/event.h"

void Cmd_dumpevents(CVarsContainer& words) {
	g_EventPool.DumpStatistics();
}

COMMAND_NOT_AVAILABLE(player_teleport_to_entity)
COMMAND_NOT_AVAILABLE(player_teleport_to_room)
COMMAND_NOT_AVAILABLE(send_event_to_entity)
COMMAND_NOT_AVAILABLE(send_event_to_entity_by_id)
COMMAND_NOT_AVAILABLE(send_event_to_entity_by_uid)
COMMAND_NOT_AVAILABLE(setbehavior)
COMMAND_NOT_AVAILABLE(killentities)
COMMAND_NOT_AVAILABLE(setitemflag)
COMMAND_NOT_AVAILABLE(set_debug_glance)
COMMAND_NOT_AVAILABLE(start_animation)
