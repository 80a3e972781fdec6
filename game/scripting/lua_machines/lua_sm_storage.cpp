#include "game/scripting/lua_machines/lua_sm_storage.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/scripting/lua/lua_state.h"
#include "game/scripting/lua_machines/lua_state_machine.h"

CLuaSMStorage* g_pLuaSMStorage = nullptr;

static constexpr char PROFILE_SECTION[] = "CLuaStateMachine";

CLuaSMStorage::~CLuaSMStorage() {
	for (i32 slot = m_Machines.GetFirst(); slot != -1; slot = m_Machines.GetNext(slot)) {
		DeleteObject(m_Machines[slot]);
	}
}

void CLuaSMStorage::BindToState(CLuaState& state) {
	m_pState = &state;
	m_Descs.CreateTable(state);
}

CLuaState* CLuaSMStorage::Unbind() {
	return std::exchange(m_pState, nullptr);
}

// --- Descriptions

void CLuaSMStorage::RegisterSM(const CLuaValue& table, const char* name, const char* baseName) {
	if (m_pState) {
		m_Descs.Register(*m_pState, table, name, baseName);
	}
}

// --- Machines

i32 CLuaSMStorage::CreateMachine(CEntity* entity, const char* text) {
	if (!entity || !text || !*text || m_Machines.GetCount() == m_Machines.GetCapacity()) {
		return -1;
	}
	CVarsContainer words;
	words.Tokenize(text);
	const CLuaSMDesc* desc = FindDesc(words.GetString(0));
	if (!desc) {
		gm->Warning(0, "Lua State machine '%s' not found", words.GetString(0));
		return -1;
	}
	CLuaStateMachine* machine = MakeObject<CLuaStateMachine>(TAG_LEVEL);
	if (!machine) {
		return -1;
	}
	const i32 slot = m_Machines.Take();
	m_Machines[slot] = machine;
	machine->m_nSlot = slot;
	machine->m_pDesc = desc;
	for (i32 i = 1; i < words.count; i++) {
		machine->m_Arguments.Add(words.Get(i));
	}
	machine->SetEntity(entity);
	machine->Start();
	return slot;
}

void CLuaSMStorage::PostScriptEvent(CEntity* entity, const CLuaSMEvent& event) {
	gm->ProfileBegin(PROFILE_SECTION);
	for (i32 slot = m_Machines.GetFirst(); entity && slot != -1; slot = m_Machines.GetNext(slot)) {
		if (m_Machines[slot]->GetEntity() == entity) {
			m_Machines[slot]->OnScriptEvent(event);
		}
	}
	gm->ProfileEnd();
}

// Handlers may start machines, so the next slot is looked up after each one.
void CLuaSMStorage::Update() {
	gm->ProfileBegin(PROFILE_SECTION);
	for (i32 slot = m_Machines.GetFirst(); slot != -1;) {
		m_Machines[slot]->Update();
		const i32 next = m_Machines.GetNext(slot);
		if (m_Machines[slot]->m_bFinished) {
			DeleteObject(m_Machines[slot]);
			m_Machines.Release(slot);
		}
		slot = next;
	}
	gm->ProfileEnd();
}

// --- Saving. The tables of the descriptions are saved with the script state.

void CLuaSMStorage::Archive(CMedia& media) {
	m_Descs.Archive(media, m_pState);
	u32 count = u32(m_Machines.GetCount());
	media.Archive(count);
	if (!media.saving) {
		LoadMachines(media, count);
		return;
	}
	for (i32 slot = m_Machines.GetFirst(); slot != -1; slot = m_Machines.GetNext(slot)) {
		media.ArchiveUnsigned(slot);
		m_Machines[slot]->Archive(media);
	}
}

void CLuaSMStorage::LoadMachines(CMedia& media, u32 count) {
	if (!media.Require(count <= MAX_MACHINES, "number of state machines")) {
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		i32 slot = -1;
		media.ArchiveUnsigned(slot);
		CLuaStateMachine* machine = MakeObject<CLuaStateMachine>(TAG_LEVEL);
		if (!media.Require(machine, "memory for state machines")) {
			return;
		}
		machine->Archive(media);
		machine->m_nSlot = slot;
		if (!media.failed && m_Machines.TakeAt(slot)) {
			m_Machines[slot] = machine;
			continue;
		}
		if (!media.failed) {
			gm->Warning(0, "The saved game has a state machine in the wrong place (%d); it is left out", slot);
		}
		DeleteObject(machine);
	}
}
