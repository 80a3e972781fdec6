// Loads and runs scripts from files and texts.
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include "engine/file_system.h"
#include "engine/game_import.h"
#include "game/scripting/lua/lua_internals.h"
#include "game/scripting/lua/old_syntax.h"

// False when the file can't be opened or can't be read to its end.
static bool ReadFile(const char* name, std::string& text) {
	errno = 0;
	FileHandle file = name ? gm->pFS->Open(name, "rb") : 0;
	if (!file) {
		return false;
	}
	char block[8192];
	for (i32 got; (got = gm->pFS->Read(block, sizeof block, file)) > 0;) {
		text.append(block, size_t(got));
	}
	const bool good = !gm->pFS->HasError(file);
	gm->pFS->Close(&file);
	return good;
}

LuaStatus CLuaState::LoadText(std::string_view text, const char* chunkName) {
	const std::string converted = ConvertScriptText(text);
	if (converted.starts_with(LUA_SIGNATURE)) {
		// A compiled text contains the lengths of its lists. If it is damaged, they may be huge. So no list gets more memory
		// than a text of this size could fill.
		static constexpr size_t FEW = 16 << 20, LARGEST_VALUE = 32;
		m_Memory.m_nMost = std::max(FEW, converted.size() * LARGEST_VALUE);
	}
	const int result = luaL_loadbuffer(m_pThread, converted.data(), converted.size(), chunkName);
	m_Memory.m_nMost = SIZE_MAX;
	switch (result) {
	case 0: return LS_DONE;
	case LUA_ERRMEM: return LS_MEMORY_ERROR;
	default: return LS_SYNTAX_ERROR;
	}
}

LuaStatus CLuaState::LoadFileText(const char* fileName) {
	std::string text;
	if (!ReadFile(fileName, text)) {
		lua_pushfstring(m_pThread, "cannot read %s: %s", fileName ? fileName : "stdin", std::strerror(errno ? errno : ENOENT));
		return LS_FILE_ERROR;
	}
	static constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";
	const size_t start = text.starts_with(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK.size() : 0;
	return LoadText(std::string_view(text).substr(start), (std::string("@") + fileName).c_str());
}

// "load" leaves a function on the stack, or the text of an error.
template <class Load>
LuaStatus CLuaState::LoadAndRun(Load load) {
	LuaStatus loaded = LS_DONE;
	std::string error;
	const LuaStatus run = ::RunProtected(
		*this,
		[&](lua_State* L) {
			loaded = load();
			if (loaded) {
				lua_error(L);
			}
			lua_call(L, 0, 0);
		},
		&error);
	if (run) {
		Alert(error);
	}
	return loaded ? loaded : run;
}

LuaStatus CLuaState::RunFile(const char* fileName) {
	return LoadAndRun([&] { return LoadFileText(fileName); });
}

LuaStatus CLuaState::DoBuffer(std::string_view text, const char* chunkName) {
	return LoadAndRun([&] { return LoadText(text, chunkName); });
}

// A running script may make the same mistake in every frame, or a new one each time.
void CLuaState::TellError(const char* message) {
	static constexpr size_t MOST_ERRORS = 200;
	if (m_bMessages && m_ToldErrors.size() < MOST_ERRORS && m_ToldErrors.insert(message).second) {
		std::fprintf(stderr, "%s\n", message);
	}
}

// A script may handle its errors itself.
void CLuaState::Alert(const std::string& message) {
	if (Call("_ALERT", {message}) != LuaCall::DONE) {
		std::fprintf(stderr, "%s\n", message.c_str());
		if (m_bMessages) {
			gm->DPrintf("%s", message.c_str());
		}
	}
}
