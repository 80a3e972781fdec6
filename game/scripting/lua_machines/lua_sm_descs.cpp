#include "game/scripting/lua_machines/lua_sm_descs.h"

#include <cstring>

#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"

CLuaSMDescs::~CLuaSMDescs() {
	for (CLuaSMDesc*& desc : m_pDescs) {
		DeleteObject(desc);
	}
}

void CLuaSMDescs::Register(CLuaState& state, const CLuaValue& table, const char* name, const char* baseName) {
	TShortString key;
	key.Set(name);
	const CLuaValue tables = state.GetGlobal(m_pszTableName);
	if (!tables.IsTable() || !table.IsTable() || key.IsEmpty() || m_nDescs == CAPACITY || Find(key.text)) {
		return;
	}
	CLuaSMDesc* desc = MakeObject<CLuaSMDesc>(TAG_LEVEL, state, key.text);
	if (!desc) {
		return;
	}
	const CLuaSMDesc* base = Find(baseName);
	tables.SetField(key.text, table.Clone());
	m_pDescs[m_nDescs++] = desc;
	desc->Build(GetTable(state, key.text), base);
}

i32 CLuaSMDescs::FindIndex(const char* name) const {
	for (i32 i = 0; name && *name && i < m_nDescs; i++) {
		const char* known = m_pDescs[i]->m_Name.text;
		if (m_bIgnoresCase ? EqualNoCase(known, name) : !std::strcmp(known, name)) {
			return i;
		}
	}
	return -1;
}

void CLuaSMDescs::Archive(CMedia& media, CLuaState* state) {
	u32 count = u32(m_nDescs);
	media.Archive(count);
	if (!media.Require(count <= CAPACITY, "number of state machine descriptions")) {
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 number = i;
		TShortString name, base;
		if (media.saving) {
			name = m_pDescs[i]->m_Name;
			base.Set(m_pDescs[i]->m_pBase ? m_pDescs[i]->m_pBase->m_Name.text : "null");
		}
		media.Archive(number);
		media.Archive(name);
		media.Archive(base);
		if (!media.saving && !media.failed && state) {
			Register(*state, GetTable(*state, name.text), name.text, base.text);
		}
	}
}
