#include "game/ai/ai_manager.h"

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/stream/media.h"
#include "game/ai/ai_cvars.h"
#include "game/ai/ai_timer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/events/event.h"

CAIManager* g_pAIManager = nullptr;

static constexpr i32 USUAL_PATHS = 128;

CAIManager::CAIManager() {
	InitPathCache(ai_pathcache.Int() > 0 ? ai_pathcache.Int() : USUAL_PATHS);
}

CAIManager::~CAIManager() {
	FreePathCache();
}

void CAIManager::InitializeLevel() {}
void CAIManager::Shutdown() {}
void CAIManager::ForgetNodes() {}
void CAIManager::Update() {}
void CAIManager::Render() {}
void CAIManager::RegisterMonster(CMonster* monster) {}
void CAIManager::UnregisterMonster(CMonster* monster) {}
void CAIManager::RegisterProjectile(CAIProjectileInfo* projectile) {}
void CAIManager::UnregisterProjectile(CAIProjectileInfo* projectile) {}

i32 CAIManager::RegisterItem(CEntity* item) {
	return -1;
}

void CAIManager::UnregisterItem(CEntity* item) {}

void CAIManager::RegisterUBehaviorDesc(const CLuaValue& table, const char* name, const char* baseName) {}

void CAIManager::BroadcastEvent(CEvent* event, u32 typeMask) {
	event->Delete();
}

void CAIManager::SetRelaxMusic(bool on, const char* name, f32 delay) {
	static constexpr i32 END_RELAX_MUSIC = 3;
	if (on && name) {
		m_bRelaxMusic = true;
		m_fRelaxMusicTime = g_fAITime + delay;
		m_RelaxMusicName.Set(name);
	} else if (m_bRelaxMusic) {
		m_bRelaxMusic = false;
		ClientFXRecord fx;
		fx.originator = END_RELAX_MUSIC;
		fx.type = EFX_AUDIOCTRL;
		gm->SendClientFX(&fx);
	}
}

void CAIManager::LoadFromSave(CMedia& media) {
	for (CNodeStorage* nodes : {g_pGroundNodes, g_pFlyNodes}) {
		if (!nodes) {
			continue;
		}
		if (!media.saving) {
			nodes->LoadLevelGraph();
		}
		nodes->Archive(media);
	}
}

void CAIManager::ArchiveStorages(CMedia& media) {}

void InitializeAI() {
	Create_Nodes();
	im->Checkpoint("   after Create_Nodes");
}

void ShutdownAI() {
	ShutdownNodes();
}

void Create_AI() {}
