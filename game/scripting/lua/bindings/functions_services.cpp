// Functions for messages, for descriptions of machines and behaviours, and for what creatures carry.
#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_cvars.h"
#include "game/objects/items/item_groups.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"
#include "game/weapons/weapon_manager.h"

// --- Messages, which are printed only when script logging is on

static std::string JoinArguments(const CLuaStack& stack) {
	std::string text;
	for (i32 i = 1; i <= stack.GetTop(); i++) {
		const char* argument = stack.GetText(i);
		text += argument ? argument : "nil";
		text += '\t';
	}
	return text;
}

static i32 con_print(CLuaState& state) {
	if (lua_script_log) {
		gm->Printf("LUA Message: %s", JoinArguments(state.stack).c_str());
	}
	return 0;
}

static i32 popup(CLuaState& state) {
	if (lua_script_log) {
		gm->Warning(0, "LUA Popup: %s %s", state.Where(1), JoinArguments(state.stack).c_str());
	}
	return 0;
}

// --- Descriptions

struct DescriptionArguments {
	CLuaValue table;
	const char* name;
	const char* baseName; // or null
};

// Empty, after printing one of the messages, when argument 1 or 2 is of the wrong kind.
static std::optional<DescriptionArguments> TakeDescription(CLuaState& state, const char* noTable, const char* noName) {
	const CLuaStack& stack = state.stack;
	if (stack.GetType(1) != LT_TABLE) {
		state.Error(noTable);
		return {};
	}
	if (stack.GetType(2) != LT_STRING) {
		state.Error(noName);
		return {};
	}
	return DescriptionArguments{stack.GetArg(1), stack.GetText(2), stack.GetType(3) == LT_STRING ? stack.GetText(3) : nullptr};
}

static i32 RegisterUBehavior(CLuaState& state) {
	const auto description = TakeDescription(state, "RegisterUBehavior: First parameter must be Lua table",
	                                         "RegisterUBehavior: Second parameter must be string - behavior name");
	if (description && g_pAIManager) {
		g_pAIManager->RegisterUBehaviorDesc(description->table, description->name, description->baseName);
	}
	return 0;
}

static i32 RegisterSM(CLuaState& state) {
	const auto description =
		TakeDescription(state, "RegisterSM: First parameter must be Lua table", "RegisterSM: Second parameter must be string - SM name");
	if (description && g_pLuaSMStorage) {
		g_pLuaSMStorage->RegisterSM(description->table, description->name, description->baseName);
	}
	return 0;
}

// --- Weapons and items

static void PrecacheWeapon(CLuaState& state, std::optional<LuaText> name) {
	const i32 weapon = name ? FindWeaponId(name->text) : EWI_TOTAL;
	if (weapon == EWI_TOTAL) {
		state.Error("PrecacheWeapon: invalid argument passed");
	} else if (g_pWeaponMgr) {
		g_pWeaponMgr->PrecacheWeaponModels(weapon);
	}
}

static void SetWeaponHitChance(CLuaState& state, std::optional<LuaText> party, std::optional<LuaText> name, std::optional<f32> chance) {
	const i32 weapon = name ? FindWeaponId(name->text) : EWI_TOTAL;
	if (!party || weapon == EWI_TOTAL) {
		state.Error("SetWeaponHitChance needs the names of a party and a weapon");
	} else if (g_pWeaponMgr) {
		g_pWeaponMgr->m_HitChances[GetPartyByName(party->text)][weapon] = chance.value_or(100);
	}
}

static TShortString ToName(std::optional<LuaText> text) {
	TShortString name;
	name.Set(text ? text->text : "");
	return name;
}

static void CreateItemGroupe(std::optional<LuaText> name, std::optional<LuaText> items) {
	CVarsContainer words;
	if (items) {
		words.Tokenize(items->text);
	}
	if (g_pItemGroupeStorage) {
		g_pItemGroupeStorage->CreateGroupe(ToName(name).text, words);
	}
}

static void ApplyGroupeToMonster(std::optional<LuaText> groupe, std::optional<LuaText> monster) {
	if (g_pItemGroupeStorage) {
		g_pItemGroupeStorage->ApplyGroupeToMonster(ToName(groupe).text, ToName(monster).text);
	}
}

void RegisterServiceFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"con_print", con_print},
		{"popup", popup},
		{"free", Bind<[] {}>}, // scripts release their tables with it; here it does nothing
		{"RegisterUBehavior", RegisterUBehavior},
		{"RegisterSM", RegisterSM},
		{"PrecacheWeapon", Bind<PrecacheWeapon>},
		{"CreateItemGroupe", Bind<CreateItemGroupe>},
		{"ApplyGroupeToMonster", Bind<ApplyGroupeToMonster>},
		{"SetWeaponHitChance", Bind<SetWeaponHitChance>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
