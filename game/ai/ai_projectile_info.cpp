#include "game/ai/ai_projectile_info.h"

void CAIProjectileInfo::UpdateOwner(CEntity* projectile) {}
void CAIProjectileInfo::Unregister() {}
void CAIProjectileInfo::Archive(CMedia& media) {}
CAIProjectileInfo::~CAIProjectileInfo() {}
