/*
 * Owns one interpreter from Open to Close and lets module code use it without script errors
 * escaping. Work is handed to RunProtected, which calls it through CallProtectedWork under
 * lua_pcall, with AddPosition completing the messages; table creation, iteration and calls of
 * script functions all take this path. Values held by the module sit in registry slots, each
 * described by a LuaAnchor in a list that Close walks to cut them off. Open must come first,
 * because it fills the registry slots that protection relies on.
 */
#include "game/scripting/lua/lua_state.h"

#include <langinfo.h>

#include <cstring>
#include <optional>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/scripting/lua/lua_internals.h"
#include "game/scripting/lua/lua_serializer.h"

CLuaState::CLuaState() = default;

CLuaState::~CLuaState() {
	// Named with its class because the derived part is already destroyed here, so an override of
	// Close can't run.
	CLuaState::Close();
}

// --- Opening and closing

// Only a lack of memory gets here. The interpreter then ends the process.
static int Panic(lua_State* L) {
	const char* message = lua_tostring(L, -1);
	lua_getowner(L)->Message(message ? message : "unknown error");
	lua_pop(L, 1);
	return 0;
}

static int CallProtectedWork(lua_State* L);
static int AddPosition(lua_State* L);

void CLuaState::Open() {
	if (m_pMain) {
		return;
	}
	// A lambda without captures converts to the plain function pointer that lua_newstate wants;
	// "memory" is the &m_Memory given below.
	const lua_Alloc resize = [](void* memory, void* value, size_t oldSize, size_t newSize) {
		return static_cast<CLuaMemory*>(memory)->Resize(value, oldSize, newSize);
	};
	m_pMain = m_pThread = lua_newstate(resize, &m_Memory);
	if (!m_pMain) {
		Message("no memory for the scripts");
		return;
	}
	lua_State* L = m_pMain;
	lua_pushlightuserdata(L, this);
	lua_rawseti(L, LUA_REGISTRYINDEX, SLOT_OWNER);
	lua_atpanic(L, Panic);
	// Both functions are stored ready-made, as pushing a C function allocates and could fail
	// outside protection. They must be in place before OpenLibraries, the first to run guarded
	// work.
	lua_pushcfunction(L, CallProtectedWork);
	lua_rawseti(L, LUA_REGISTRYINDEX, SLOT_PROTECTED_CALL);
	lua_pushcfunction(L, AddPosition);
	lua_rawseti(L, LUA_REGISTRYINDEX, SLOT_ERROR_HANDLER);
	m_nNextSlot = SLOT_FIRST_VALUE;
	m_nNextRound = 0;
	StartWatch(L);
	OpenLibraries();
	RunGuarded(*this, [&](lua_State* L) {
		lua_pushvalue(L, LUA_GLOBALSINDEX);
		globals = CLuaValue(*this, L, -1);
		lua_newtable(L);
		SetFieldHandlers(L, *this, -1);
		// The global table still lies below the new one, since making the held value above didn't
		// pop it.
		lua_setmetatable(L, -2);
	});
	user_type_storage = globals.CreateTable("user_type_storage");
	user_type_storage.SetField("__index", user_type_storage);
	user_type_gc = globals.CreateTable("user_type_gc");
}

void CLuaState::Close() {
	if (!m_pMain) {
		return;
	}
	// Releases the objects that no script ever got, and then all others together with their values.
	const std::unordered_map<void*, i32> collected = m_Collected;
	// Walks the copy, so a collector's run may change m_Collected without upsetting the loop.
	for (const auto& [object, values] : collected) {
		if (values == 0) {
			RunCollector(object);
		}
	}
	// Closing runs the remaining collect handlers, so the state's pointers and memory must last
	// until it returns.
	lua_close(m_pMain);
	m_Memory.Release();
	// Held values may outlive the interpreter and still point to their anchors. The anchors
	// therefore aren't deleted here but lose their state, which marks them as cut off.
	for (LuaAnchor* anchor = m_pAnchors; anchor; anchor = anchor->next) {
		anchor->state = nullptr;
	}
	m_pAnchors = nullptr;
	while (m_pSpareAnchors) {
		// std::exchange moves the head on before the old one is deleted, so no freed anchor is
		// read.
		delete std::exchange(m_pSpareAnchors, m_pSpareAnchors->next);
	}
	// The next Open counts slots from SLOT_FIRST_VALUE again, and a number left here could then be
	// handed out twice.
	m_FreeSlots.clear();
	m_pMain = m_pThread = nullptr;
	globals = user_type_storage = user_type_gc = CLuaValue();
}

// The interpreter remembers the table of a library that was opened before. The library must go into the global table with
// its name instead, which scripts or a save may have replaced since.
static void ForgetLibrary(lua_State* L, const char* name) {
	GetRawField(L, LUA_REGISTRYINDEX, "_LOADED");
	if (lua_istable(L, -1)) {
		lua_pushnil(L);
		SetRawField(L, -2, name);
	}
	// A table under this name stays and receives the library's functions. Any other value is
	// cleared, because registering over it would be an error.
	GetRawField(L, LUA_GLOBALSINDEX, name);
	if (!lua_istable(L, -1)) {
		lua_pushnil(L);
		SetRawField(L, LUA_GLOBALSINDEX, name);
	}
	lua_pop(L, 2);
}

void CLuaState::OpenLibraries() {
	static constexpr struct {
		const char* name;
		lua_CFunction open;
	} LIBRARIES[] = {
		{LUA_COLIBNAME, nullptr}, // comes with the base library
		{"_G", luaopen_base},           {LUA_STRLIBNAME, luaopen_string}, {LUA_MATHLIBNAME, luaopen_math}, {LUA_TABLIBNAME, luaopen_table},
		{LUA_DBLIBNAME, luaopen_debug},
	};
	RunGuarded(*this, [&](lua_State* L) {
		// The order matters: luaopen_base fills the coroutine library too, so that one must be
		// forgotten before the base library opens.
		for (const auto& library : LIBRARIES) {
			ForgetLibrary(L, library.name);
			if (library.open) {
				lua_pushcfunction(L, library.open);
				lua_pushstring(L, library.name);
				lua_call(L, 1, 0);
			}
		}
		AddOldLibrary(L, *this);
	});
}

// One step is enough for a few thousand new objects in a frame. With more, the interpreter collects by itself.
void CLuaState::CollectGarbage() {
	static constexpr int STEP_KILOBYTES = 16, NEW_KILOBYTES = 64;
	RunGuarded(*this, [this](lua_State* L) {
		// A round over all values takes many steps. The next round waits until there are enough new ones.
		if (lua_gc(L, LUA_GCCOUNT, 0) >= m_nNextRound && lua_gc(L, LUA_GCSTEP, STEP_KILOBYTES)) {
			// A step returns 1 only when it completes a round. If 500 kilobytes are in use then,
			// steps resume at 564. The initial 0 lets the first round begin at once.
			m_nNextRound = lua_gc(L, LUA_GCCOUNT, 0) + NEW_KILOBYTES;
		}
	});
}

// --- Protection

namespace {

// Lives in RunProtected's frame and is passed as a bare address, which is enough because lua_pcall
// returns before that frame ends.
struct ProtectedWork {
	void (*run)(void* context, lua_State* L);
	void* context;
};

} // namespace

static int CallProtectedWork(lua_State* L) {
	const auto* work = static_cast<const ProtectedWork*>(lua_touserdata(L, 1));
	// The work starts on an empty stack, so its first pushed value has index 1; Next relies on
	// this.
	lua_settop(L, 0);
	work->run(work->context, L);
	return 0;
}

// Most errors begin with the script's name and line. Others, such as that of a "yield" in a handler, get them here.
static int AddPosition(lua_State* L) {
	const char* text = lua_type(L, 1) == LUA_TSTRING ? lua_tostring(L, 1) : "an error without a text";
	// In "door.lua:12: text" the first colon is followed by two digits and another colon, so the
	// message already has its place and is returned as it is.
	const char* line = std::strchr(text, ':');
	const size_t digits = line ? std::strspn(line + 1, "0123456789") : 0;
	if (digits > 0 && line[1 + digits] == ':') {
		return 1;
	}
	lua_Debug place;
	// Level 0 is this handler. Native functions have no current line, so the search climbs to the
	// nearest script function.
	for (i32 level = 1; lua_getstack(L, level, &place); level++) {
		if (lua_getinfo(L, "Sl", &place) && place.currentline > 0) {
			lua_pushfstring(L, "%s:%d: %s", place.short_src, place.currentline, text);
			return 1;
		}
	}
	lua_pushstring(L, text);
	return 1;
}

// A plain cast would be wrong: LUA_ERRRUN is 2, which is LS_FILE_ERROR here.
static LuaStatus ToStatus(int status) {
	switch (status) {
	case 0: return LS_DONE;
	case LUA_ERRSYNTAX: return LS_SYNTAX_ERROR;
	case LUA_ERRMEM: return LS_MEMORY_ERROR;
	case LUA_ERRERR: return LS_HANDLER_ERROR;
	default: return LS_RUN_ERROR;
	}
}

LuaStatus CLuaState::RunProtected(void (*work)(void* context, lua_State* L), void* context, std::string* error) {
	if (!m_pMain) {
		return LS_RUN_ERROR;
	}
	// Scripts write and read numbers too, so they need the neutral locale.
	std::optional<CLocaleScope> locale;
	// Only the outermost call switches, and the optional restores the locale on every way out.
	// With a decimal comma, 0.5 would be written as "0,5".
	if (m_nProtected == 0 && *nl_langinfo(RADIXCHAR) != '.') {
		locale.emplace();
	}
	lua_State* L = m_pThread;
	ProtectedWork call = {work, context};
	if (!lua_checkstack(L, 4)) {
		gm->DPrintf("The scripts' stack is full");
		return LS_RUN_ERROR;
	}
	lua_rawgeti(L, LUA_REGISTRYINDEX, SLOT_ERROR_HANDLER);
	lua_rawgeti(L, LUA_REGISTRYINDEX, SLOT_PROTECTED_CALL);
	lua_pushlightuserdata(L, &call);
	// Nested calls don't restart the watch, so they use up the time of the run that they belong
	// to.
	if (m_nProtected++ == 0) {
		StartWatch(m_pMain);
	}
	// -3 is the error handler, below the function at -2 and its argument at -1. Success leaves
	// only the handler to pop; failure leaves the message as well.
	const int status = lua_pcall(L, 1, 0, -3);
	m_nProtected--;
	if (status == 0) {
		lua_pop(L, 1);
		return LS_DONE;
	}
	// The text belongs to the interpreter, so it is copied or printed before the pop below.
	const char* text = lua_type(L, -1) == LUA_TSTRING ? lua_tostring(L, -1) : "an error without a text";
	if (error) {
		*error = text;
	} else {
		gm->DPrintf("%s", text);
		TellError(text);
	}
	lua_pop(L, 2);
	return ToStatus(status);
}

// --- Held values

LuaAnchor* CLuaState::TakeAnchor() {
	if (m_FreeSlots.empty()) {
		m_FreeSlots.push_back(m_nNextSlot++);
	}
	// The slot leaves the free list only after lua_rawseti has succeeded; if that raises an error
	// for lack of memory, the slot isn't lost.
	const i32 slot = m_FreeSlots.back();
	lua_rawseti(m_pThread, LUA_REGISTRYINDEX, slot);
	m_FreeSlots.pop_back();
	LuaAnchor* anchor = m_pSpareAnchors ? std::exchange(m_pSpareAnchors, m_pSpareAnchors->next) : new LuaAnchor;
	*anchor = {this, slot, 1, nullptr, m_pAnchors};
	if (m_pAnchors) {
		m_pAnchors->previous = anchor;
	}
	m_pAnchors = anchor;
	return anchor;
}

// Clears the slot so that the value can be collected, unlinks the anchor and keeps it for reuse.
// TakeAnchor later sets all its fields anew, so old links do no harm.
void CLuaState::ReleaseAnchor(LuaAnchor* anchor) {
	lua_pushnil(m_pThread);
	lua_rawseti(m_pThread, LUA_REGISTRYINDEX, anchor->slot);
	m_FreeSlots.push_back(anchor->slot);
	(anchor->previous ? anchor->previous->next : m_pAnchors) = anchor->next;
	if (anchor->next) {
		anchor->next->previous = anchor->previous;
	}
	anchor->next = std::exchange(m_pSpareAnchors, anchor);
}

CLuaValue CLuaState::NewTable(i32 arraySize, i32 hashSize) {
	CLuaValue table;
	RunGuarded(*this, [&](lua_State* L) {
		lua_createtable(L, arraySize, hashSize);
		table = CLuaValue(*this, L, -1);
	});
	return table;
}

CLuaValue CLuaState::NewValue(const LuaArgument& source) {
	CLuaValue value;
	RunGuarded(*this, [&](lua_State* L) {
		PushArgument(L, *this, source);
		value = CLuaValue(*this, L, -1);
	});
	return value;
}

bool CLuaState::Next(const CLuaValue& table, CLuaValue& key, CLuaValue& value) {
	bool found = false;
	if (table.IsTable()) {
		// The key may have left the table in the meantime, which is an error.
		::RunProtected(*this, [&](lua_State* L) {
			table.PushTo(L, *this);
			key.PushTo(L, *this);
			// lua_next takes the key off and pushes the following pair, key below value, or pushes
			// nothing at the end.
			if (lua_next(L, 1)) {
				key = CLuaValue(*this, L, -2);
				value = CLuaValue(*this, L, -1);
				found = true;
			}
		});
	}
	// An error also ends the iteration. As the key is nil then, another call would start from the
	// beginning.
	if (!found) {
		key = value = CLuaValue();
	}
	return found;
}

// --- Calls

// The callback "find" must push the function; anything else counts as a missing function.
template <class Find>
LuaCall CLuaState::CallFunction(Find find, std::initializer_list<LuaArgument> arguments, CLuaValue* result) {
	// Separates the two failures: a function that was found but raised an error gives FAILED,
	// while one never found, or a closed state, gives MISSING.
	bool exists = false;
	const LuaStatus status = ::RunProtected(*this, [&](lua_State* L) {
		find(L);
		exists = lua_isfunction(L, -1);
		if (!exists) {
			return;
		}
		// The interpreter guarantees LUA_MINSTACK free slots to a native function, so only long
		// argument lists need the check.
		if (arguments.size() + PUSH_ROOM > LUA_MINSTACK) {
			luaL_checkstack(L, int(arguments.size()) + PUSH_ROOM, "too many arguments");
		}
		for (const LuaArgument& argument : arguments) {
			PushArgument(L, *this, argument);
		}
		// An unprotected call is enough, as errors travel up to the lua_pcall in RunProtected.
		lua_call(L, int(arguments.size()), result ? 1 : 0);
		if (result) {
			*result = CLuaValue(*this, L, -1);
		}
	});
	if (exists && status == LS_DONE) {
		return LuaCall::DONE;
	}
	if (result) {
		*result = CLuaValue();
	}
	return exists ? LuaCall::FAILED : LuaCall::MISSING;
}

LuaCall CLuaState::Call(std::string_view function, std::initializer_list<LuaArgument> arguments, CLuaValue* result) {
	return CallFunction([&](lua_State* L) { GetRawField(L, LUA_GLOBALSINDEX, function); }, arguments, result);
}

LuaCall CLuaState::Call(const CLuaValue& function, std::initializer_list<LuaArgument> arguments, CLuaValue* result) {
	return CallFunction([&](lua_State* L) { function.PushTo(L, *this); }, arguments, result);
}

// --- Reports

const char* CLuaState::Where(i32 level) {
	// With the usual LUA_IDSIZE of 60 the longest result fits: 59 characters of name, a colon, ten
	// digits, ": " and the final zero make 73 of 76.
	static char buffer[LUA_IDSIZE + 16];
	buffer[0] = 0;
	lua_Debug place;
	if (m_pMain && lua_getstack(m_pThread, level, &place) && lua_getinfo(m_pThread, "Sl", &place) && place.currentline > 0) {
		FormatText(buffer, sizeof buffer, "%s:%d: ", place.short_src, place.currentline);
	}
	return buffer;
}

void CLuaState::ReportError(const char* message, const LuaArgError& error) {
	const bool isFunction = message[0] == '#' && message[1] == 'f';
	if (!isFunction && !(message[0] == '#' && message[1] == 'v')) {
		Error(message);
		return;
	}
	const char* expected = error.expected ? error.expected : GetClassName(error.classId);
	const char* list = error.isArray ? "array of " : "";
	const char* actual = lua_typename(m_pThread, lua_type(m_pThread, error.index));
	const std::string subject = isFunction ? "argument #" + std::to_string(error.index) : "value";
	// "#fSetSpeed" with index 2, a string given and a number expected yields "SetSpeed", then on
	// the next line "argument #2 is 'string'; 'number' expected."
	std::string text = std::string(message + 2) + "\n     " + subject + " is " + list + "'" + actual + "'; " + list + "'" +
	                   (expected ? expected : "") + "' expected.\n";
	Error(text.c_str());
}

bool CLuaState::SaveState(const char* fileName) {
	// Once the file is open, CloseFile runs whether or not Save succeeds, and Save's result tells
	// it if the file is whole.
	return m_pMain && OpenFile(fileName) && CloseFile(LuaStateSerializer(*this).Save(fileName));
}
