#include "game/effects/std_effect.h"

CStdEffect::CStdEffect() {}
CStdEffect::~CStdEffect() {}
void CStdEffect::Precache(const char* mapName, const TClientRecord* client) {}
void CStdEffect::Stop(CEntity* entity) {}
