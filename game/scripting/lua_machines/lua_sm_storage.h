// The state machines that level scripts have registered, and those that run.
#pragma once

#include "game/core/index_list.h"
#include "game/scripting/lua_machines/lua_sm_descs.h"
#include "game/scripting/lua_machines/lua_sm_event.h"

class CEntity;
class CLuaStateMachine;
class CMedia;

// There is one, g_pLuaSMStorage, beside the script state of a level.
class CLuaSMStorage {
public:
	static constexpr i32 MAX_MACHINES = 1024;

	CLuaSMStorage() = default;
	virtual ~CLuaSMStorage();
	CLuaSMStorage(const CLuaSMStorage&) = delete;
	CLuaSMStorage& operator=(const CLuaSMStorage&) = delete;

	// Sets the script state that the machines belong to.
	virtual void BindToState(CLuaState& state);
	virtual CLuaState* Unbind();

	void RegisterSM(const CLuaValue& table, const char* name, const char* baseName);
	const CLuaSMDesc* FindDesc(const char* name) const { return m_Descs.Find(name); } // or null
	// The scripts' table of that description.
	CLuaValue GetTable(const char* name) const { return m_pState ? m_Descs.GetTable(*m_pState, name) : CLuaValue(); }

	// Starts the machine that the first word of the text names; the other words are its arguments. Returns its slot, or -1
	// when there is no machine with that name.
	i32 CreateMachine(CEntity* entity, const char* text);
	CLuaStateMachine* GetMachine(i32 slot) const { return m_Machines.IsUsed(slot) ? m_Machines[slot] : nullptr; }
	// Offers the event to every machine that drives the entity.
	void PostScriptEvent(CEntity* entity, const CLuaSMEvent& event);
	// Runs every machine, and deletes those that have ended.
	void Update();
	void Archive(CMedia& media);

private:
	void LoadMachines(CMedia& media, u32 count);

	CLuaState* m_pState = nullptr;
	CLuaSMDescs m_Descs{"lua_sm_storage", false};
	TIndexList<CLuaStateMachine*> m_Machines{MAX_MACHINES};
};

extern CLuaSMStorage* g_pLuaSMStorage;
