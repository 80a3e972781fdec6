// How the AI starts and ends, with the game and with each level.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/pain_config.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/cover_search.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/node_surroundings.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"

// --- Once for each run

static constexpr i32 SMALLEST_TAG = 1024;

static void AllocateTag(MemoryTag tag, i32 size, i32 kind, const char* name, const char* complaint) {
	if (size < SMALLEST_TAG) {
		gm->Error(2, "%s", complaint);
	} else {
		im->AllocateTag(tag, size_t(size), kind, name);
	}
}

// Each kind of behaviour has a limited number of places. When these are taken, a soldier's behaviour uses this memory;
// without memory he would just stand there. So there must be enough for as many soldiers as the AI can hold.
static i32 GetBehaviourMemory() {
	static constexpr i32 CHAIN = 2048; // a root behaviour and the two or three that run below it
	const i32 wanted = ai_membehaviortemp.Int();
	return wanted < SMALLEST_TAG ? wanted : std::max(wanted, GetAICapacity() * CHAIN);
}

void InitializeAI() {
	static constexpr i32 NORMAL = 1, WRAPPED = 2; // kinds of memory
	im->Checkpoint("BEGIN InitializeAI");
	AllocateTag(TAG_BEHAVIOUR_TEMP, GetBehaviourMemory(), WRAPPED, "behavior temp tag",
	            "Full pipiska: bad behavior temporary memory tag size");
	im->Checkpoint("   after im->AllocateTag( CMM_SV_BEHAVIORTEMP_TAG, memsize, etagWrapped");
	AllocateTag(TAG_AI, ai_memai.Int(), NORMAL, "AI tag", "Can`t init ai memory - bad cvar ai_memai value");
	im->Checkpoint("   after im->AllocateTag( CMM_SV_AI_TAG, memsize, etagNormal");
	Create_Nodes();
	im->Checkpoint("   after Create_Nodes");
	RegisterEntityEditorVars();
	im->Checkpoint("   after RegisterEntityEditorVars");
	im->Checkpoint("   after RegisterParameters"); // their table and the kinds of expressions need no start
	im->Checkpoint("   after CTAIExpression::Initialize");
	if (g_developer) {
		PrintPartyRelations();
	}
	ReadActorPainConfig();
	im->Checkpoint("END InitializeAI");
}

void ShutdownAI() {
	im->FreeTag(TAG_AI);
	im->FreeTag(TAG_BEHAVIOUR_TEMP);
	ShutdownNodes();
}

// --- For each level

// Reports mistakes in the brain file. The level then runs without templates.
static void LoadBrain(bool isLoadedGame) {
	static constexpr char FAILED[] = "AI system: can`t load TAI brain file %s";
	const char* file = ai_taibrainfile.Text();
	if (g_pAIManager->m_Brain.Load(file)) {
		return;
	}
	if (isLoadedGame) {
		gm->Error(1, FAILED, file);
	} else {
		gm->Warning(0, FAILED, file);
	}
}

void MakeAI(bool isWanted, bool isLoadedGame) {
	CAIManager::Shutdown(); // a start that broke off may have left one
	ForgetNodeSurroundings();
	ForgetCovers();
	im->ClearTag(TAG_BEHAVIOUR_TEMP);
	im->ClearTag(TAG_AI);
	ReadAttackBrainConfig();
	if (!isWanted) {
		return;
	}
	gm->DPrintf("Initialize AI system...");
	g_pAIManager = MakeObject<CAIManager>(TAG_LEVEL);
	MakeAIDefences();
	if (!g_pAIManager) {
		return;
	}
	LoadBrain(isLoadedGame);
	InitBehaviorPools();
	gm->DPrintf("AI memory allocated %d", g_pAIManager->GetMemoryUsage());
}

void Create_AI() {
	MakeAI(*ai_taibrainfile.Text(), false);
}

void CAIManager::Shutdown() {
	DeleteAIDefences();
	DeleteObject(g_pAIManager);
}

void CAIManager::InitializeLevel() {
	m_nMasterWork = 0;
	AssignMasters();
	MeasureWorld();
}

// Three times as wide as the world in every direction.
void CAIManager::MeasureWorld() {
	gm->pWorld->GetWorldBounds(&m_WorldBounds);
	const QVec3 size = m_WorldBounds.max - m_WorldBounds.min;
	m_WorldBounds.min -= size;
	m_WorldBounds.max += size;
}

// --- Another navigation graph

void CAIManager::ForgetNodes() {
	ForgetNodeSurroundings();
	ForgetCovers();
	if (!g_pEM) {
		return;
	}
	for (CEntity* entity : g_pEM->m_Entities) {
		entity->m_pNearestNode = nullptr;
		if (CMonster* monster = entity->GetMonster(); monster && monster->m_pAttackBrain) {
			monster->m_pAttackBrain->ForgetNodes();
		}
		if (entity->m_dwType == ET_ACTOR) {
			CActor* actor = static_cast<CActor*>(entity);
			actor->ForgetBehaviors();
			actor->ForgetNodes();
		}
	}
	g_MasterPool.ForEach([](CTAIMaster& master) { master.ForgetNodes(); });
}
