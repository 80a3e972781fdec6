// The AI of the running level: its members, the brain with which squads decide, and its frame.
#pragma once

#include "game/ai/ai_difficulty.h"
#include "game/ai/brain/tai_brain.h"
#include "game/core/events/event.h"
#include "game/core/index_list.h"
#include "game/core/parties.h"
#include "game/scripting/lua_machines/lua_sm_descs.h"

class CAIProjectileInfo;
class CEntity;
class CMedia;
class CMonster;
class CTAIMaster;

// There is one, g_pAIManager, while a level with a brain file runs.
class CAIManager {
public:
	CAIManager();
	virtual ~CAIManager();

	// Gives the level's actors to squad masters.
	void InitializeLevel();
	// Gives a squad to actors that have none. Call this after making actors in a running level.
	void AssignMasters();
	// Ends the AI of the level and clears g_pAIManager; works without one too.
	static void Shutdown();
	// Ends the behaviours of the actors and makes actors and squads forget all nodes, links and tactics: a
	// navigation graph is about to go.
	static void ForgetNodes();
	// The AI frame: clock, node occupation, squads, perception.
	void Update();
	void Render();

	// --- Members. Each keeps its number in the list, or gets -1 when the list is full ---
	void RegisterMonster(CMonster* monster);
	void UnregisterMonster(CMonster* monster);
	void RegisterMaster(CTAIMaster* master);
	void UnregisterMaster(CTAIMaster* master);
	void RegisterProjectile(CAIProjectileInfo* projectile);
	void UnregisterProjectile(CAIProjectileInfo* projectile);
	// Also returns -1 for items that no actor looks for.
	i32 RegisterItem(CEntity* item);
	void UnregisterItem(CEntity* item);

	// --- Events: a copy for each that wouldn't surely ignore it ---
	// To every registered monster of those types that lives.
	void BroadcastEvent(EventPtr event, u32 typeMask);
	// Sends the event only to the sender's friends, and not to himself.
	void BroadcastEventToFriends(EventPtr event, u32 typeMask, const CMonster& sender);
	void SendEventToProjectiles(EventPtr event, i32 kind);

	i32 CountProjectiles(i32 kind) const;
	// The first within the radius, however high or low it stands, but for those of the array; null without one.
	CMonster* FindMonsterNear(const CMonster* const* exclude, i32 count, const QVec3& position, f32 radius) const;
	CMonster* FindMonsterNearExcept(const CMonster* exclude, const QVec3& position, f32 radius) const {
		return FindMonsterNear(&exclude, 1, position, radius);
	}
	void SignalAllMasters(u32 bits);

	// A behaviour that scripts describe, as CLuaSMStorage::RegisterSM does with state machines.
	void RegisterUBehaviorDesc(const CLuaValue& table, const char* name, const char* baseName);

	// A save holds the brain's header before the entities, and the lists behind the rooms.
	static void LoadFromSave(CMedia& media);
	static void ArchiveStorages(CMedia& media);
	// Values that saves have gained since the first version; older saves end before them.
	static void ArchiveLater(CMedia& media);
	static void ArchiveOrders(CMedia& media); // their places, and the moments that the variants of plans have marked
	static void ArchiveTimes(CMedia& media);  // of the behaviours
	// Called when all entities of a save have been read. Squads that were saved with a different brain choose new plans.
	void FinishLoading();

	// Plays a track when it has been quiet for that many seconds. Without a name, or when switched off, the track ends.
	void SetRelaxMusic(bool on, const char* name, f32 delay);

	const CLuaSMDesc* FindUBehavior(const char* name) const { return m_UBehaviors.Find(name); }
	// A save names a description by its number.
	void ArchiveUBehaviorRef(CMedia& media, const CLuaSMDesc*& desc) const;

	void LoadDebugMarkers();
	i32 GetMemoryUsage() const;

	TIndexList<CMonster*> m_Monsters;
	TIndexList<CTAIMaster*> m_Masters; // squads that are awake
	TIndexList<CAIProjectileInfo*> m_Projectiles;
	TIndexList<CEntity*> m_Items;
	i32 m_nMonsterCursor = -1; // the creature that looks around next; -1 for the first in the list
	i32 m_nMasterCursor = -1;  // which squad looks for others next
	i32 m_nMasterWork = 0;     // enemies that all squads together know in this frame
	CLuaSMDescs m_UBehaviors{"lua_universal_beh_storage", true};
	CTAIBrain m_Brain;
	TAIDifficulty m_Difficulty[EAP_COUNT];
	BBox m_WorldBounds; // creatures that leave it are lost
	bool m_bRelaxMusic = false;
	f32 m_fRelaxMusicTime = 0; // AI time
	TShortString m_RelaxMusicName;
	bool m_bOtherBrain = false; // than the game that is being loaded was saved with

	// --- Textures of the markers in debug drawings ---
	i32 m_hMarkerAlarm = -1;
	i32 m_hMarkerQuestion = -1;
	i32 m_hMarkerCurActor = -1;
	i32 m_hMarkerMemory = -1;
	i32 m_hMarkerSafer = -1;
	i32 m_hMarkerMasterActor = -1;
	i32 m_hMarkerGroupCenter = -1;
	i32 m_hMarkerCurEnemy = -1;
	i32 m_hMarkerNull = -1;
	i32 m_hMarkerMoveGoal = -1;

private:
	void MeasureWorld();
	void ScanMonsters();
	void LookAround(CMonster& monster);
	void UpdateNextMasterGroup();
	void UpdateMasterGroup(CTAIMaster& master); // squads that are close may merge
	void UpdateRelaxMusic();
};

extern CAIManager* g_pAIManager;

// Once for each run.
void InitializeAI();
void ShutdownAI();
// Called at each level start. Without the name of a brain file, the level has no AI.
void Create_AI();
// Replaces what the last level has left. Creatures can fight even without AI.
void MakeAI(bool isWanted, bool isLoadedGame);
