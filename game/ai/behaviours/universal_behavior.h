// A behaviour that scripts describe.
#pragma once

#include <optional>

#include "game/ai/behaviours/behavior.h"
#include "game/scripting/lua_machines/lua_event_info.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/scripting/lua_machines/lua_sm_runner.h"

class CTAIBUniversal : public CBehavior, public CLuaSMRunner {
public:
	// A behaviour command, such as handlers give: it becomes the sub-behaviour.
	void SetBehavior(const char* command) {
		m_PendingCommand.Set(command);
		m_bCommandPending = true;
	}

	TShortString m_PendingCommand;
	bool m_bCommandPending = false;
	bool m_bMayStop = true;
};

// What a handler is told.
struct CLuaUBInfo {
	TScriptObjectRef pBeh;
	CLuaEventInfo beh_info;
	i32 alarm = 0;            // EAIAlarmType
	i32 dist = 0;             // to the enemy
	i32 enemy_id = NO_ENTITY; // or what raised the alarm
	i32 self_id = NO_ENTITY;
	std::optional<CLuaSMEvent> ev;
	i32 beh_res = 0; // of the sub-behaviour that has ended
};
