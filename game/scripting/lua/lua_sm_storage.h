// State machines that level scripts describe in tables.
#pragma once

#include "engine/types.h"

class CEntity;
class CLuaState;
class CMedia;

// What one part of the game tells the scripts of another.
struct CLuaSMEvent {
	const char* type = nullptr;
	i32 entity = NO_ENTITY;
	const char* text = nullptr;
	i32 number = 0;
};

// There is one, g_pLuaSMStorage, beside the script state of a level.
class CLuaSMStorage {
public:
	CLuaSMStorage();
	virtual ~CLuaSMStorage();

	// The state whose global table "lua_sm_storage" holds the descriptions.
	virtual void BindToState(CLuaState& state);

	// Starts the machine that the text's first word names; the others are its arguments. -1 when there
	// is none of that name.
	i32 CreateMachine(CEntity* entity, const char* text);
	// Offers the event to every machine that drives the entity.
	void PostScriptEvent(CEntity* entity, const CLuaSMEvent& event);
	void Update();
	void Archive(CMedia& media);

private:
	CLuaState* m_pState = nullptr;
};

extern CLuaSMStorage* g_pLuaSMStorage;
