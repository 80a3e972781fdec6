// How a squad chooses and follows its template.
#include "game/ai/squads/tai_master.h"

void CTAIMaster::Update() {}
