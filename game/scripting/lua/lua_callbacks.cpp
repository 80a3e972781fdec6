// What the game tells the level's scripts.
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/lua_machines/lua_event_info.h"

static bool IsEditing() {
	return g_pEntityEditor != nullptr;
}

static bool IsMultiplayer() {
	return g_gamemode.Int() != 0;
}

static bool IsPlayer(const CEntity& entity) {
	return entity.m_dwType == ET_PLAYER;
}

static LuaCall CallScript(const char* function, std::initializer_list<LuaArgument> arguments, CLuaValue* result = nullptr) {
	return g_pLuaScript ? g_pLuaScript->Call(function, arguments, result) : LuaCall::MISSING;
}

static TText JoinName(const char* function, const char* name) {
	return MakeText("%s_%s", function, name);
}

static TText NameFor(const char* function, const CEntity& entity) {
	return JoinName(function, entity.GetPrintName());
}

// Some functions for players end with "client0", whatever the player's name is.
static TText NameForPlayerOr(const char* function, const CEntity& entity) {
	return IsPlayer(entity) ? JoinName(function, "client0") : NameFor(function, entity);
}

// The entity that a callback is about. Null when the callback must not run: while the level is being edited, or when the
// entity hasn't asked for it.
static const CEntity* FindListener(i32 index, u32 wanted = 0) {
	const CEntity* entity = !g_pLuaScript || IsEditing() ? nullptr : g_pEM->GetEntityAt(index);
	return entity && (wanted == 0 || (entity->m_dwScriptCallbacks & wanted)) ? entity : nullptr;
}

// --- Level and clients

// The flag is saved: a loaded level has started already.
void CLuaScript::OnLevelStart() {
	if (!m_bLevelStarted) {
		m_bLevelStarted = true;
		CallScript("OnLevelStart", {});
	}
}

void CLuaScript::OnLevelEnd() {
	CallScript("OnLevelEnd", {});
}

void CLuaScript::OnFinishVideo() {
	if (!IsEditing()) {
		CallScript("OnFinishVideo", {});
	}
}

void CLuaScript::OnGameTimerEnd() {
	if (!IsEditing()) {
		CallScript("OnGameTimerEnd", {});
	}
}

bool CLuaScript::IsSavingAllowed() {
	CLuaValue allowed;
	return CallScript("IsSavingAllowed", {}, &allowed) != LuaCall::DONE || allowed.ToBoolean();
}

bool CLuaScript::IsCanAcceptItem(i32 first, i32 second, const char* item) {
	CLuaValue accepted;
	return CallScript("IsCanAcceptItem", {first, second, item}, &accepted) != LuaCall::DONE || accepted.ToBoolean();
}

void CLuaScript::OnCreateEntity(i32 entity, u32 type) {
	if (!IsEditing()) {
		CallScript("OnCreateEntity", {entity, type});
	}
}

void CLuaScript::OnPlayerConnect(CEntity* player) {
	if (player) {
		CallScript("OnPlayerConnect", {player->dwNumber});
	}
}

void CLuaScript::OnPlayerDisconnect(CEntity* player) {
	if (player) {
		CallScript("OnPlayerDisconnect", {player->dwNumber});
	}
}

void CLuaScript::OnPlayerRespawnCommand(i32 player, u32 request) {
	const bool hasPressed = request != 0; // otherwise the game itself asks, in each frame
	if (CallScript("OnPlayerRespawnCommand", {player, request}) == LuaCall::MISSING && hasPressed) {
		gm->Warning(0, "Nobody can play: the level's scripts have no function 'OnPlayerRespawnCommand'");
	}
}

void CLuaScript::OnClientCommand(i32 client, const char* command) {
	CallScript("OnClientCommand", {client, command});
}

void CLuaScript::OnChangeClientConfigVar(i32 client, const char* name, const char* oldValue, const char* newValue) {
	CallScript("OnChangeClientConfigVar", {client, name, oldValue, newValue});
}

TText CLuaScript::GetSpawnPosition(CEntity* player) {
	CLuaValue name;
	if (!player || CallScript("GetSpawnPosition", {player->dwNumber}, &name) != LuaCall::DONE) {
		return {};
	}
	return name.ToString();
}

void CLuaScript::OnChangeSMVar(const char* name, f32 oldValue, f32 newValue) {
	if (!IsEditing()) {
		CallScript(JoinName("OnChangeSMVar", name).text, {name, oldValue, newValue});
	}
}

void CLuaScript::OnChangeSMVarValue(const char* name, const char* oldText, const char* newText) {
	if (!IsEditing()) {
		CallScript("OnChangeSMVarValue", {name, oldText, newText});
	}
}

// --- Entities

void CLuaScript::OnDamage(i32 entity, i32 attacker, i32 reserved, u32 kind, f32 damage) {
	if (const CEntity* listener = FindListener(entity, SCB_DAMAGE)) {
		const bool isForAll = IsMultiplayer() && IsPlayer(*listener);
		CallScript(isForAll ? "OnDamage" : NameForPlayerOr("OnDamage", *listener).text, {entity, attacker, reserved, kind, damage});
	}
}

// In multiplayer games, players have a function of their own. The general function is called only if that one exists.
void CLuaScript::OnDead(i32 entity, i32 killer, i32 kind) {
	const CEntity* listener = FindListener(entity);
	if (!listener) {
		return;
	}
	if (IsMultiplayer() && IsPlayer(*listener)) {
		if (CallScript("OnDead", {entity, killer, kind}) != LuaCall::MISSING) {
			CallScript("OnDeadCommon", {entity, killer, kind});
		}
		return;
	}
	const TText own = NameForPlayerOr("OnDead", *listener); // before a script can delete the entity
	CallScript("OnDeadCommon", {entity, killer, kind});
	CallScript(own.text, {entity, killer, kind});
}

void CLuaScript::OnDestroy(i32 entity, i32 attacker, u32 kind) {
	if (const CEntity* listener = FindListener(entity, SCB_DESTROY)) {
		CallScript(NameFor("OnDestroy", *listener).text, {entity, attacker, kind});
	}
}

void CLuaScript::OnShoting(i32 entity, i32 number, f32 value) {
	if (const CEntity* listener = FindListener(entity, SCB_SHOT)) {
		CallScript(NameForPlayerOr("OnShoting", *listener).text, {entity, number, value});
	}
}

void CLuaScript::OnPickup(i32 entity, i32 picker, const char* item) {
	const CEntity* listener = FindListener(entity, SCB_PICKUP);
	if (!listener) {
		return;
	}
	const TText own = NameFor("OnPickup", *listener);
	if (!IsMultiplayer() || CallScript("OnPickup", {entity, picker, item}) != LuaCall::MISSING) {
		CallScript(own.text, {entity, picker});
	}
}

void CLuaScript::OnActivate(i32 trigger, i32 activator, bool active) {
	if (const CEntity* listener = FindListener(trigger)) {
		CallScript(NameFor("OnActivate", *listener).text, {trigger, activator, i32(active)});
	}
}

void CLuaScript::OnCrossWater(i32 entity) {
	if (const CEntity* listener = FindListener(entity)) {
		CallScript(NameFor("OnCrossWater", *listener).text, {entity});
	}
}

void CLuaScript::OnPhysicDetached(i32 entity) {
	if (const CEntity* listener = FindListener(entity)) {
		CallScript(NameFor("OnPhysicDetached", *listener).text, {entity});
	}
}

void CLuaScript::OnJointDetached(i32 entity, i32 joint) {
	if (const CEntity* listener = FindListener(entity)) {
		CallScript(NameFor("OnJointDetached", *listener).text, {entity, joint});
	}
}

void CLuaScript::OnLocalTimerEnd(i32 entity, i32 timer) {
	if (const CEntity* listener = FindListener(entity)) {
		CallScript(NameForPlayerOr("OnLocalTimerEnd", *listener).text, {entity, timer});
	}
}

void CLuaScript::OnWeaponDropped(i32 first, i32 second) {
	CallScript("OnWeaponDropped", {first, second});
}

void CLuaScript::MountCheck(i32 entity, i32 number, bool mounted) {
	if (const CEntity* listener = FindListener(entity, SCB_MOUNTCHECK)) {
		CallScript(NameFor("MountCheck", *listener).text, {entity, number, mounted});
	}
}

void CLuaScript::CustomEvent(i32 entity, const char* text) {
	if (const CEntity* listener = FindListener(entity)) {
		CallScript(NameFor("CustomEvent", *listener).text, {entity, text});
	}
}

void CLuaScript::DoorAutoOpen(const char* name, i32 number) {
	if (!IsEditing()) {
		CallScript(JoinName("DoorAutoOpen", name).text, {number});
	}
}

// --- Actors

void CLuaScript::OnCheckEnemy(i32 actor, i32 enemy, i32 number, f32 distance) {
	if (const CEntity* listener = FindListener(actor, SCB_CHECKENEMY)) {
		CallScript(NameFor("OnCheckEnemy", *listener).text, {actor, enemy, number, distance});
	}
}

void CLuaScript::OnLostEnemy(i32 actor) {
	if (const CEntity* listener = FindListener(actor, SCB_LOSTENEMY)) {
		CallScript(NameFor("OnLostEnemy", *listener).text, {actor});
	}
}

void CLuaScript::OnAlarm(i32 actor, i32 source, i32 kind, f32 value) {
	if (const CEntity* listener = FindListener(actor, SCB_ALARM)) {
		CallScript(NameFor("OnAlarm", *listener).text, {actor, source, kind, value});
	}
}

void CLuaScript::ReloadCheck(i32 actor, bool flag, const char* text) {
	if (const CEntity* listener = FindListener(actor, SCB_RELOADCHECK)) {
		CallScript(NameFor("ReloadCheck", *listener).text, {actor, flag, text});
	}
}

void CLuaScript::OnSubBStart(i32 actor, const char* started, const char* ended) {
	if (const CEntity* listener = FindListener(actor, SCB_SUBBSTART)) {
		CallScript(NameFor("OnSubBStart", *listener).text, {actor, started, ended});
	}
}

void CLuaScript::OnBehaviorEnd(const CLuaEventInfo& info) {
	if (const CEntity* listener = FindListener(info.self_ID)) {
		CallScript(NameFor("OnBehaviorEnd", *listener).text, {info});
	}
}

// Without its function the behaviour ends at once, as if it had been done, so the warning is all that a level's author notices.
static bool DescribeBehavior(const char* function, const CLuaEventInfo& info) {
	if (IsEditing()) {
		return false;
	}
	const TText name = JoinName(function, info.scr_name.c_str());
	const bool isFound = CallScript(name.text, {info}) != LuaCall::MISSING;
	if (!isFound) {
		gm->Warning(0, "The level's scripts have no function '%s'", name.text);
	}
	return isFound;
}

bool CLuaScript::ScriptBehavior(const CLuaEventInfo& info) {
	return DescribeBehavior("ScriptBehavior", info);
}

bool CLuaScript::CompositeBehavior(const CLuaEventInfo& info) {
	return DescribeBehavior("CompositeBehavior", info);
}

void CLuaScript::TelekinetikAgonia(const char* name, i32 number) {
	if (!IsEditing()) {
		CallScript(JoinName("TelekinetikAgonia", name).text, {number});
	}
}

// --- Players

static LuaView<TEmotionStatus> GetStatus(CPlayer& player) {
	return ViewOf<&CPlayer::m_EmotionStatus>(player);
}

static LuaView<CEmotionSystem> GetSystem(CPlayer& player) {
	return ViewOf<&CPlayer::m_EmotionSystem>(player);
}

void CLuaScript::OnPlayerBirth(CPlayer& player) {
	CallScript("OnPlayerBirth", {GetStatus(player), GetSystem(player)});
}

void CLuaScript::OnStartEmotionSystem(CPlayer& player) {
	CallScript("OnStartEmotionSystem", {GetStatus(player), GetSystem(player)});
}

void CLuaScript::OnProcessEmotionEvent(i32 event, CPlayer& player) {
	if (!IsEditing()) {
		CallScript("OnProcessEmotionEvent", {event, GetStatus(player), GetSystem(player)});
	}
}

void CLuaScript::OnEmotionEnd(i32 emotion, CPlayer& player) {
	if (!IsEditing()) {
		CallScript("OnEmotionEnd", {emotion, GetSystem(player)});
	}
}

void CLuaScript::UpdateStatisParameters() {
	CallScript("UpdateStatisParameters", {ViewOfModule<[] { return g_pStatisManager ? &g_pStatisManager->m_Parameters : nullptr; }>()});
}

bool CLuaScript::ApplySkill(const char* skill, f32 value, f32* result) {
	CLuaValue applied;
	if (CallScript(JoinName("ApplySkill", skill).text, {value}, &applied) != LuaCall::DONE) {
		return false;
	}
	*result = f32(applied.ToNumber());
	return true;
}

void CLuaScript::AcceptDialog(const char* name, i32 number) {
	CallScript(JoinName("AcceptDialog", name).text, {number});
}
