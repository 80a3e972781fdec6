// The AI system of the running level.
#pragma once

#include "game/ai/ai_difficulty.h"
#include "game/ai/brain/tai_brain.h"
#include "game/ai/parties.h"

class CAIProjectileInfo;
class CEntity;
class CEvent;
class CLuaValue;
class CMedia;
class CMonster;

// The objects that take part in the AI. Each keeps its entry's number; -1 means that it isn't listed.
template <class Object>
struct TAIIndexList {
	struct Entry {
		Object* object;
		i32 nextFree;
		i32 next;
		i32 previous;
	};

	i32 head = -1; // -1 when empty
	i32 tail = -1;
	i32 freeHead = 0;
	i32 capacity = 0;
	i32 count = 0;
	Entry* entries = nullptr;
};

// There is one, g_pAIManager, while a level with a brain file runs.
class CAIManager {
public:
	CAIManager();
	virtual ~CAIManager();

	// Gives the level's actors to squad masters.
	void InitializeLevel();
	// Ends the AI of the level and clears g_pAIManager; works without one too.
	static void Shutdown();
	// Ends the behaviours of the actors and makes actors and squads forget all nodes, links and tactics: a
	// navigation graph is about to go.
	static void ForgetNodes();
	// The AI frame: clock, node occupation, squads, perception.
	void Update();
	void Render();

	void RegisterMonster(CMonster* monster);
	void UnregisterMonster(CMonster* monster);
	void RegisterProjectile(CAIProjectileInfo* projectile);
	void UnregisterProjectile(CAIProjectileInfo* projectile);
	i32 RegisterItem(CEntity* item);
	void UnregisterItem(CEntity* item);

	// A behaviour that scripts describe, as CLuaSMStorage::RegisterSM does with state machines.
	void RegisterUBehaviorDesc(const CLuaValue& table, const char* name, const char* baseName);

	// Posts a copy to every registered monster of those types that lives; takes the event.
	void BroadcastEvent(CEvent* event, u32 typeMask);

	// A save holds the brain's header before the entities, and the lists behind the rooms.
	static void LoadFromSave(CMedia& media);
	static void ArchiveStorages(CMedia& media);

	// Wishes for a track when things are calm, after so many seconds; without one, or switched off, it ends.
	void SetRelaxMusic(bool on, const char* name, f32 delay);

	i32 m_hMarkerNull = -1; // the texture of plain markers in debug drawings
	TAIIndexList<CMonster> m_Monsters;
	TAIIndexList<class CTAIMaster> m_Masters;
	CTAIBrain m_Brain;
	TAIDifficulty m_Difficulty[EAP_COUNT];
	bool m_bRelaxMusic = false;
	f32 m_fRelaxMusicTime = 0; // AI time
	TShortString m_RelaxMusicName;
};

extern CAIManager* g_pAIManager;

// Once for each run, and at each level start.
void InitializeAI();
void ShutdownAI();
void Create_AI();
