// "universal NAME [ARGUMENTS]": a state machine of the level's scripts that drives an actor.
//
// RegisterUBehavior describes it, see lua_sm_desc.h. The behaviour itself does nothing: in every frame it asks the handlers of
// its state, and those answer with the next state, or start other behaviours under it:
//
//     RegisterUBehavior({
//         init = { on_entry = function(info) info.pBeh:SetBehavior("movetopoint run auto movetomarker post") end,
//                  behavior_end = function() return "end" end }
//     }, "guard")
//
// A state is entered once in a frame at most, and not before the behaviour below agrees to end. Until then it is deferred.
#pragma once

#include <optional>
#include <string>

#include "game/ai/behaviours/behavior.h"
#include "game/scripting/lua_machines/lua_event_info.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/scripting/lua_machines/lua_sm_runner.h"

// The record that a handler gets.
struct CLuaUBInfo {
	TScriptObjectRef pBeh;
	CLuaEventInfo beh_info;
	i32 alarm = 0;            // EAIAlarmType
	i32 dist = 0;             // to the enemy
	i32 enemy_id = NO_ENTITY; // or the entity that caused the alarm
	i32 self_id = NO_ENTITY;
	std::optional<CLuaSMEvent> ev;
	i32 beh_res = 0; // result of the sub-behaviour that has ended
};

class CTAIBUniversal : public CBehavior, public CLuaSMRunner {
public:
	// --- As a behaviour ---
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return m_bMayStop; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void OnSubBehaviorStart() override { m_pSubBehavior->LeavePose(); }
	void RestoreAfterSubBehavior() override;
	bool ProcessScriptEvent(const CLuaSMEvent& event) override;
	const char* GetName() override;
	void FillEventInfo() override;
	TText GetDebugInfo() override;

	// --- As a state machine ---
	bool SetState(i32 index) override;
	bool SetState(const char* name) override;
	std::string CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event) override;
	void SetDescription(const char* name) override;

	// A behaviour command, such as handlers give: it becomes the sub-behaviour.
	void SetBehavior(const char* command);

	TShortString m_PendingCommand;
	std::string m_DebugName; // lasts until it is asked for again
	bool m_bCommandPending = false;
	bool m_bMayStop = true;

private:
	CLuaUBInfo MakeInfo();
	std::string Ask(const CLuaHandlers& handlers, SMHandler handler, const CLuaUBInfo& info);
	bool Follow(const std::string& answer);
	bool HasHandler(SMHandler handler) const;
	void RunHandlers();
	bool NoticeAlarm();
	void NoticeEnemy();
	void TellBehaviorEnd();

	bool m_bEnemySeen = false;
	bool m_bSubBehaviorEnded = false; // it has ended by itself, and no handler has been told yet
	i32 m_nDeferredState = -1;
	u32 m_dwEndedResult = 0;
	bool m_bStopping = false;
	bool m_bInsideChain = false; // the behaviour below may be waiting for this call's return
};
