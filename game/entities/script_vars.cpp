#include "game/entities/script_vars.h"

#include "engine/globals.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"

CScriptVars::~CScriptVars() {
	for (Record& record : m_Records) {
		TaggedDelete(record.name);
		TaggedDelete(record.text);
	}
}

CScriptVars::Record* CScriptVars::Find(const char* name) {
	for (Record& record : m_Records) {
		if (record.name && EqualNoCase(record.name, name)) {
			return &record;
		}
	}
	return nullptr;
}

CScriptVars::Record* CScriptVars::FindOrAdd(const char* name) {
	if (Record* known = Find(name)) {
		return known;
	}
	Record* record = FindFree();
	if (record) {
		AssignOwnedText(record->name, name, TAG_LEVEL);
	}
	return record && record->name ? record : nullptr;
}

CScriptVars::Record* CScriptVars::FindFree() {
	for (Record& record : m_Records) {
		if (!record.name) {
			return &record;
		}
	}
	return nullptr;
}

void CScriptVars::SetInteger(const char* name, i32 value) {
	if (Record* record = FindOrAdd(name)) {
		record->integer = value;
	}
}

void CScriptVars::SetText(const char* name, const char* value) {
	if (Record* record = FindOrAdd(name)) {
		AssignOwnedText(record->text, value, TAG_LEVEL);
	}
}

i32 CScriptVars::GetInteger(CScriptVars* vars, const char* name) {
	const Record* found = vars ? vars->Find(name) : nullptr;
	return found ? found->integer : 0;
}

const char* CScriptVars::GetText(CScriptVars* vars, const char* name) {
	const Record* found = vars ? vars->Find(name) : nullptr;
	return found ? found->text : nullptr;
}

static CScriptVars* Provide(CScriptVars*& vars) {
	if (!vars) {
		vars = MakeObject<CScriptVars>(TAG_LEVEL);
	}
	return vars;
}

void CScriptVars::SetInteger(CScriptVars*& vars, const char* name, i32 value) {
	if (Provide(vars)) {
		vars->SetInteger(name, value);
	}
}

void CScriptVars::SetText(CScriptVars*& vars, const char* name, const char* value) {
	if (Provide(vars)) {
		vars->SetText(name, value);
	}
}

// A loaded record takes its old place, or any free one when that number doesn't exist.
void CScriptVars::Take(i32 slot, Record& loaded) {
	const bool hasPlace = m_Records.Has(slot) && !m_Records[slot].name;
	if (Record* place = hasPlace ? &m_Records[slot] : FindFree()) {
		std::swap(*place, loaded);
	}
}

// --- Saving

void ArchiveOwnedText(CMedia& media, char*& owned) {
	bool exists = media.saving && owned;
	media.Archive(exists);
	if (!exists || media.failed) {
		return;
	}
	if (media.saving) {
		media.ArchiveString(owned);
		return;
	}
	char* loaded = nullptr;
	media.ArchiveString(loaded);
	AssignOwnedText(owned, loaded, TAG_LEVEL);
	im->Free(loaded);
}

static void ArchiveRecord(CMedia& media, u32& slot, CScriptVars::Record& record) {
	media.Archive(slot);
	media.ArchiveUnsigned(record.integer);
	ArchiveOwnedText(media, record.name);
	ArchiveOwnedText(media, record.text);
}

void CScriptVars::Archive(CMedia& media, CScriptVars*& vars) {
	static constexpr u32 SENSIBLE = 4096;
	media.Mark("CScriptVars");
	u32 count = 0;
	if (media.saving) {
		for (i32 i = 0; vars && i < vars->m_Records.GetCount(); i++) {
			count += vars->IsSlotUsed(i);
		}
		media.Archive(count);
		for (u32 slot = 0; count > 0 && slot < u32(vars->m_Records.GetCount()); slot++) {
			if (vars->IsSlotUsed(i32(slot))) {
				ArchiveRecord(media, slot, vars->m_Records[i32(slot)]);
			}
		}
		return;
	}
	DeleteObject(vars);
	media.Archive(count);
	if (!media.Require(count <= SENSIBLE, "number of script variables") || count == 0) {
		return;
	}
	vars = MakeObject<CScriptVars>(TAG_LEVEL);
	if (vars && count > CAPACITY) {
		vars->m_Records.Allocate(i32(count), TAG_LEVEL);
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 slot = 0;
		Record loaded;
		ArchiveRecord(media, slot, loaded);
		if (vars && loaded.name) {
			vars->Take(i32(slot), loaded);
		}
		TaggedDelete(loaded.name);
		TaggedDelete(loaded.text);
	}
}
