#include "game/entities/config_vars.h"

#include <cstring>

#include "engine/globals.h"
#include "engine/memory_manager.h"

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
