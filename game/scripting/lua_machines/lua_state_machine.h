// The state machine of an entity.
#pragma once

#include <optional>

#include "game/entities/entity_ref.h"
#include "game/scripting/lua/script_object.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/scripting/lua_machines/lua_sm_runner.h"

class CLuaStateMachine final : public CLuaSMRunner, public CScriptObject {
public:
	std::string CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event) override;
	void SetDescription(const char* name) override;

	void SetEntity(CEntity* entity);
	// Also null once the entity is dying.
	CEntity* GetEntity() const;
	void Start();
	void Update();
	void Archive(CMedia& media);

private:
	bool EvaluateStates();

	TEntityRef m_Entity;
	bool m_bReserved = false; // unused, but saves must keep it
	// Passed to handlers while there is no event; made only once.
	CLuaValue m_Info;
	CLuaValue m_ArgumentsForScript;
};

// The record that a handler gets.
struct CLuaSMInfo {
	TScriptObjectRef pSM;
	i32 self_id = NO_ENTITY;
	std::optional<CLuaSMEvent> ev;
};
