#include "game/entities/event_arguments.h"

#include "engine/game_import.h"
#include "game/core/events/event.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

bool HasArguments(const CEntity& entity, const CEvent& event, i32 count, const char* eventName) {
	if (event.args.count == count) {
		return true;
	}
	gm->Warning(0x10, "%s: incorrect number of parameters in %s", entity.GetPrintName(), eventName);
	return false;
}

bool HasLeastArguments(const CEvent& event, i32 count, i32 errorLevel, const char* owner, const char* setting) {
	if (event.args.count >= count) {
		return true;
	}
	gm->Error(errorLevel, "There is incorrect argument's count in %s setting '%s'", owner, setting);
	return false;
}
