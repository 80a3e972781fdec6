#include "game/core/text/script_cache.h"

#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/tokenizer.h"

CScriptCache g_ScriptCache;

CScriptCache::CScriptCache() = default;
CScriptCache::~CScriptCache() = default;

CScriptCache::Key::Key(const char* fileName) {
	CopyText(text, fileName);
	std::replace(text, text + strlen(text), '\\', '/');
}

bool CScriptCache::Get(const char* fileName, CScript& out) {
	const Key key(fileName);
	auto entry = m_Files.find(key.text);
	const bool isNew = entry == m_Files.end();
	if (isNew) {
		entry = m_Files.try_emplace(key.text).first;
	}
	std::unique_ptr<CScript>& file = entry->second;
	if (isNew || (file && game_disable_scriptcache)) {
		// This isn't in the level's memory, because a reader may outlive the level.
		file = std::make_unique<CScript>();
		if (!file->LoadFile(key.text, TAG_PERMANENT)) {
			file.reset();
		}
	}
	if (!file) {
		return false;
	}
	out.LoadSame(*file);
	return true;
}

void CScriptCache::Forget(const char* fileName) {
	if (const auto entry = m_Files.find(Key(fileName).text); entry != m_Files.end()) {
		m_Files.erase(entry);
	}
}

void CScriptCache::Clear() {
	m_Files.clear();
}

void CScriptCache::Dump() {
	gm->Printf("%s", "");
	gm->Printf("%s", "");
	gm->Printf("CScriptCache content");
	i32 number = 0;
	for (const auto& [name, file] : m_Files) {
		gm->Printf("%d '%s'", number++, name.c_str());
	}
	gm->Printf("%s", "");
}
