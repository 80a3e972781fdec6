#include "game/clients/config_vars.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/level_info.h"
#include "engine/memory_manager.h"
#include "engine/text.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

TConfigVarTable::TConfigVarTable(i32 capacity) {
	if (capacity <= 0) {
		return;
	}
	m_pVars = static_cast<TConfigVar*>(im->Alloc(sizeof(TConfigVar) * size_t(capacity), TAG_LEVEL));
	m_nCapacity = m_pVars ? capacity : 0;
}

TConfigVarTable::~TConfigVarTable() {
	im->Free(m_pVars);
}

TConfigVar* TConfigVarTable::Find(const char* name) {
	for (i32 i = 0; i < m_nCount; i++) {
		if (!strcmp(m_pVars[i].name.text, name)) {
			return &m_pVars[i];
		}
	}
	return nullptr;
}

TConfigVar* TConfigVarTable::Add(const char* name, const char* value) {
	if (m_nCount == m_nCapacity) {
		return nullptr;
	}
	TConfigVar& var = m_pVars[m_nCount++];
	var.name.Set(name);
	var.value.Set(value);
	return &var;
}

void CEntityManager::InitClientConfigVars(i32 client, i32 capacity) {
	if (TClientRecord* record = m_pClients->Find(client)) {
		record->configVars.reset();
		record->configVars = std::make_unique<TConfigVarTable>(capacity);
	}
}

void CEntityManager::SetClientConfigVar(i32 client, const char* name, const char* value) {
	TClientRecord* record = m_pClients->Find(client);
	if (!record || !record->configVars) {
		return;
	}
	// Cut like stored values, so that a long name is found again and a long value doesn't count as a change.
	TConfigVar wanted;
	wanted.name.Set(name);
	wanted.value.Set(value);
	for (TShortString* text : {&wanted.name, &wanted.value}) {
		MakePrintable({text->text, size_t(text->length)});
	}
	TConfigVar* var = record->configVars->Find(wanted.name.text);
	if (!var) {
		if (!record->configVars->Add(wanted.name.text, wanted.value.text)) {
			gm->Warning(0, "Invalid config variable %s passed to server", wanted.name.text);
		}
		return;
	}
	if (strcmp(var->value.text, wanted.value.text) != 0) {
		CLuaScript::OnChangeClientConfigVar(record->entityIndex, wanted.name.text, var->value.text, wanted.value.text);
		var->value = wanted.value;
	}
}

static const char* GetValue(TConfigVarTable* table, const char* name) {
	const TConfigVar* var = table && name ? table->Find(name) : nullptr;
	return var ? var->value.text : "";
}

const char* CEntityManager::GetClientConfigVar(i32 entityIndex, const char* name) {
	const CEntity* entity = GetEntityAt(entityIndex);
	const TClientRecord* record = entity ? m_pClients->Find(entity->nClient) : nullptr;
	return GetValue(record ? record->configVars.get() : nullptr, name);
}

const char* CEntityManager::GetServerConfigVar(const char* name) {
	return GetValue(m_pServerConfig.get(), name);
}

void CEntityManager::SetServerConfigVar(const char* name, const char* value) {
	TConfigVar* var = m_pServerConfig ? m_pServerConfig->Find(name) : nullptr;
	if (!var) {
		gm->Printf("No level is running whose file has a line \"setting %s\"", name);
		return;
	}
	var->value.Set(value);
	ILevelStrings* strings = gm->GetHostServices()->pLevelStrings;
	if (!strings) {
		return;
	}
	strings->SetEntry(name, value);
	const char* rules = gm->GetLevelInfo()->rulesText;
	if (*rules) {
		strings->ApplyRules(rules);
	}
}

void CEntityManager::ReadServerConfig() {
	static constexpr i32 SERVER_SETTINGS = 1;
	m_pServerConfig.reset();
	ILevelStrings* strings = gm->GetHostServices()->pLevelStrings;
	const i32 count = strings ? strings->GetCount(SERVER_SETTINGS) : 0;
	m_pServerConfig = std::make_unique<TConfigVarTable>(count);
	for (i32 i = 0; i < count; i++) {
		const char* name = nullptr;
		const char* value = nullptr;
		if (strings->GetEntry(SERVER_SETTINGS, i, &name, &value)) {
			m_pServerConfig->Add(name, value);
		}
	}
}
