// The game's script state, and its callbacks to the level's scripts.
#pragma once

#include "engine/file_writer.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/lua_state.h"

class CMedia;

// The callbacks that an entity's script has asked for (CEntity::m_dwScriptCallbacks).
enum ScriptCallbackBits : u32 {
	SCB_ALARM = 0x1,
	SCB_CHECKENEMY = 0x2,
	SCB_LOSTENEMY = 0x4,
	SCB_DAMAGE = 0x8,
	SCB_TIMER = 0x10,
	SCB_COMMONALARM = 0x20,
	SCB_SHOT = 0x40,
	SCB_PICKUP = 0x80,
	SCB_SUBBSTART = 0x100,
	SCB_RELOADCHECK = 0x200,
	SCB_DESTROY = 0x400,
	SCB_MOUNTCHECK = 0x800
};

// There is one, g_pLuaScript, for each level. It also makes the scripts' state machines and the debugger.
class CLuaScript : public CLuaState {
public:
	CLuaScript();
	~CLuaScript() override;

	void Init();
	void RegFuncInLua() {}
	LuaStatus RunFile(const char* fileName) override;
	i32 Message(const char* text) override;
	i32 Error(const char* text) override;
	void Close() override;
	void RegisterFunctions() override;
	bool OpenFile(const char* fileName) override { return m_File.Open(fileName); }
	bool WriteFile(const void* data, size_t size) override { return m_File.Write(data, size); }
	bool CloseFile(bool isWhole) override;

	// The scripts' table from entity names to indices.
	void CreateNameTable();
	// Runs once in a frame. Scripts stand still while the entity editor is open.
	void Update();
	void Archive(CMedia& media);

	// --- Callbacks: each calls the global script function with its name, if there are scripts and they define one. Entities are
	// passed by index. The name of a function for one entity ends with an underscore and the entity's name; most of these are
	// called only for entities that have asked for them. The result of a function that fails is that of a missing one.

	// --- Level and clients ---
	void OnLevelStart(); // only the first call for a level counts
	static void OnLevelEnd();
	static void OnFinishVideo();
	static void OnGameTimerEnd();
	static bool IsSavingAllowed();                                        // also true without such a function
	static bool IsCanAcceptItem(i32 first, i32 second, const char* item); // the same
	static void OnCreateEntity(i32 entity, u32 type);
	static void OnPlayerConnect(CEntity* player);
	static void OnPlayerDisconnect(CEntity* player);
	static void OnPlayerRespawnCommand(i32 player, u32 request);
	static void OnClientCommand(i32 client, const char* command);
	static void OnChangeClientConfigVar(i32 client, const char* name, const char* oldValue, const char* newValue);
	// The name of an entity to spawn at, or nothing.
	static TText GetSpawnPosition(CEntity* player);
	static void OnChangeSMVar(const char* name, f32 oldValue, f32 newValue);
	static void OnChangeSMVarValue(const char* name, const char* oldText, const char* newText);

	// --- Entities ---
	static void OnDamage(i32 entity, i32 attacker, i32 reserved, u32 kind, f32 damage);
	static void OnDead(i32 entity, i32 killer, i32 kind);
	static void OnDestroy(i32 entity, i32 attacker, u32 kind);
	static void OnShoting(i32 entity, i32 number, f32 value);
	static void OnPickup(i32 entity, i32 picker, const char* item);
	static void OnActivate(i32 trigger, i32 activator, bool active);
	static void OnCrossWater(i32 entity);
	static void OnPhysicDetached(i32 entity);
	static void OnJointDetached(i32 entity, i32 joint);
	static void OnLocalTimerEnd(i32 entity, i32 timer);
	static void OnWeaponDropped(i32 first, i32 second);
	static void MountCheck(i32 entity, i32 number, bool mounted);
	static void CustomEvent(i32 entity, const char* text);
	static void DoorAutoOpen(const char* name, i32 number);

	// --- Actors ---
	static void OnCheckEnemy(i32 actor, i32 enemy, i32 number, f32 distance);
	static void OnLostEnemy(i32 actor);
	static void OnAlarm(i32 actor, i32 source, i32 kind, f32 value);
	static void ReloadCheck(i32 actor, bool flag, const char* text);
	static void OnSubBStart(i32 actor, const char* started, const char* ended);
	static void OnBehaviorEnd(const CLuaEventInfo& info);
	// These return whether the scripts define a behaviour with that name.
	static bool ScriptBehavior(const CLuaEventInfo& info);
	static bool CompositeBehavior(const CLuaEventInfo& info);
	static void TelekinetikAgonia(const char* name, i32 number);

	// --- Players ---
	static void OnPlayerBirth(CPlayer& player);
	static void OnStartEmotionSystem(CPlayer& player);
	static void OnProcessEmotionEvent(i32 event, CPlayer& player);
	static void OnEmotionEnd(i32 emotion, CPlayer& player);
	// Called while the statis field is on. Scripts may change its parameters.
	static void UpdateStatisParameters();
	// Without such a function false, and the result is unchanged.
	static bool ApplySkill(const char* skill, f32 value, f32* result);
	static void AcceptDialog(const char* name, i32 number);

private:
	bool m_bLevelStarted = false;
	CFileWriter m_File;
};

extern CLuaScript* g_pLuaScript;
