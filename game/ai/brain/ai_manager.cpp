#include "game/ai/brain/ai_manager.h"

#include "engine/globals.h"
#include "engine/memory_manager.h"
#include "game/ai/brain/ai_cvars.h"
#include "game/ai/navigation/node_path.h"
#include "game/ai/navigation/node_storage.h"
#include "game/core/event.h"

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

void CAIManager::LoadFromSave(CMedia& media) {}
void CAIManager::ArchiveStorages(CMedia& media) {}

void InitializeAI() {
	Create_Nodes();
	im->Checkpoint("   after Create_Nodes");
}

void ShutdownAI() {
	ShutdownNodes();
}

void Create_AI() {}
