#include "game/core/text/script_cache.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "game/core/game_cvars.h"
#include "game/core/text/tokenizer.h"

CScriptCache g_ScriptCache;

CScriptCache::CScriptCache() = default;
CScriptCache::~CScriptCache() = default;

static std::string MakeKey(const char* fileName) {
	std::string key = fileName;
	std::replace(key.begin(), key.end(), '\\', '/');
	return key;
}

bool CScriptCache::Get(const char* fileName, CScript& out) {
	const std::string key = MakeKey(fileName);
	const auto [entry, isNew] = m_Files.try_emplace(key);
	std::unique_ptr<CScript>& file = entry->second;
	if (isNew || (file && game_disable_scriptcache)) {
		// Not in the level's memory, as a reader may outlive the level.
		file = std::make_unique<CScript>();
		if (!file->LoadFile(key.c_str(), TAG_PERMANENT)) {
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
	m_Files.erase(MakeKey(fileName));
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
