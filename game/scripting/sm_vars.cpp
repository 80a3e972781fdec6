#include "game/scripting/sm_vars.h"

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "game/ai/tai_debugger.h"
#include "game/core/events/event.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

CSMVars* g_pSMVars = nullptr;

static constexpr char TABLE[] = "SMVarsTable";

// Loading a game replaces this table, so it is looked up every time.
static CLuaValue GetTable() {
	return g_pLuaScript ? g_pLuaScript->GetGlobal(TABLE) : CLuaValue();
}

static CLuaValue GetValue(const char* name) {
	return name ? GetTable().GetField(name) : CLuaValue();
}

// Empty for a variable that doesn't exist.
static const char* TextOf(const CLuaValue& value) {
	return value.IsNil() ? "" : value.ToString();
}

static void ReportChange(const char* name, f64 old, f64 value) {
	CLuaScript::OnChangeSMVar(name, f32(old), f32(value));
}

CSMVars::CSMVars() {
	if (g_pLuaScript) {
		g_pLuaScript->globals.CreateTable(TABLE);
	}
}

CSMVars::~CSMVars() {
	ForEachSubscriber([](const char*, Subscriber* subscriber) { DeleteObject(subscriber); });
}

// Calls visit(name of the variable, subscriber). The call may delete the subscriber.
template <class Visit>
void CSMVars::ForEachSubscriber(Visit visit) {
	const char** names;
	intptr_t* lists;
	const u32 count = m_Subscribers.GetAll(names, lists);
	for (u32 i = 0; i < count; i++) {
		for (auto* subscriber = reinterpret_cast<Subscriber*>(lists[i]); subscriber;) {
			Subscriber* next = subscriber->next;
			visit(names[i], subscriber);
			subscriber = next;
		}
	}
	CHashTable::FreeAll(names, lists);
}

// --- Reading

static void WarnMissing(const char* name) {
	gm->Printf("Warning: smvar '%s' does not exist", name ? name : "");
}

bool CSMVars::VarExists(const char* name) {
	const CLuaValue value = GetValue(name);
	return value.IsNumber() || value.IsString();
}

bool CSMVars::HasNumber(const char* name) {
	return GetValue(name).IsNumber();
}

static i32 ToInteger(const char* name, const CLuaValue& value) {
	if (!value.IsNumber()) {
		WarnMissing(name);
		return 0;
	}
	return value.ToInteger();
}

i32 CSMVars::GetVarN(const char* name) {
	return ToInteger(name, GetValue(name));
}

bool CSMVars::FindVarN(const char* name, i32& out) {
	const CLuaValue value = GetValue(name);
	if (!value.IsNumber() && !value.IsString()) {
		return false;
	}
	out = ToInteger(name, value);
	return true;
}

f32 CSMVars::GetVarF(const char* name) {
	const CLuaValue value = GetValue(name);
	if (!value.IsNumber()) {
		WarnMissing(name);
		return 0;
	}
	return f32(value.ToNumber());
}

void CSMVars::GetVarS(const char* name, const char** out) {
	const CLuaValue value = GetValue(name);
	if (value.IsString()) {
		*out = value.ToString();
	} else {
		WarnMissing(name);
	}
}

void CSMVars::ListVars() {
	gm->Printf("************************ %s List ************************", TABLE);
	const CLuaValue table = GetTable();
	CLuaValue name, value;
	while (g_pLuaScript && g_pLuaScript->Next(table, name, value)) {
		gm->Printf("%s:  %s = %s", TABLE, name.ToString(), value.IsString() ? value.ToString() : "unknown");
	}
	gm->Printf("*********************************************************");
}

// --- Writing

void CSMVars::SetNumber(const char* name, f64 value) {
	if (!name) {
		return;
	}
	const f64 old = GetValue(name).ToNumber();
	GetTable().SetField(name, value);
	if (old != value) {
		ReportChange(name, old, value);
		NotifySubscribers(name);
	}
}

void CSMVars::SetVar(const char* name, i32 value) {
	SetNumber(name, value);
}

void CSMVars::SetVar(const char* name, f32 value) {
	SetNumber(name, value);
}

void CSMVars::SetVar(const char* name, const char* value) {
	if (!name || !value) {
		return;
	}
	const CLuaValue old = GetValue(name);
	const f64 oldNumber = ParseDouble(TextOf(old)), number = ParseDouble(value);
	GetTable().SetField(name, value);
	if (oldNumber == number) {
		return;
	}
	ReportChange(name, oldNumber, number);
	if (g_pTAIDebugger) {
		CLuaScript::OnChangeSMVarValue(name, TextOf(old), value);
	}
	NotifySubscribers(name);
}

// --- Who hears of changes

void CSMVars::AddVar(const char* name, i32 entity) {
	if (!name) {
		return;
	}
	if (!HasNumber(name)) {
		SetVar(name, 0);
	}
	CEntity* subscriber = g_pEM->GetEntityAt(entity);
	if (!subscriber) {
		return;
	}
	Subscribe(name, entity);
	// The level's first script may have set the variable before the entity was made.
	if (GetVarN(name)) {
		subscriber->Post(MakeEvent(ET_SMVarChangeNotification, name));
	}
}

void CSMVars::Subscribe(const char* name, i32 index) {
	const CEntity* entity = g_pEM->GetEntityAt(index);
	auto* subscriber = entity ? MakeObject<Subscriber>(TAG_LEVEL) : nullptr;
	if (!subscriber) {
		return;
	}
	subscriber->entity = entity->GetRef();
	if (auto* first = reinterpret_cast<Subscriber*>(m_Subscribers.Find(name, 0))) {
		subscriber->next = first->next;
		first->next = subscriber;
	} else {
		m_Subscribers.Insert(name, reinterpret_cast<intptr_t>(subscriber));
	}
}

void CSMVars::NotifySubscribers(const char* name) {
	for (auto* subscriber = reinterpret_cast<Subscriber*>(m_Subscribers.Find(name, 0)); subscriber; subscriber = subscriber->next) {
		if (CEntity* entity = subscriber->entity.Get()) {
			entity->Send(MakeEvent(ET_SMVarChangeNotification, name));
		}
	}
}

// --- Saving

void CSMVars::Archive(CMedia& media) {
	media.Mark("CSMVars");
	u32 count = 0;
	if (media.saving) {
		ForEachSubscriber([&count](const char*, Subscriber*) { count++; });
	}
	media.Archive(count);
	if (media.saving) {
		ForEachSubscriber([&media](const char* name, Subscriber* subscriber) {
			char* text = const_cast<char*>(name);
			i32 entity = subscriber->entity.GetIndex();
			media.ArchiveString(text);
			media.Archive(entity);
		});
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		char* name = nullptr;
		i32 entity = NO_ENTITY;
		media.ArchiveString(name);
		media.Archive(entity);
		if (name && !media.failed) {
			Subscribe(name, entity);
		}
		im->Free(name);
	}
}
