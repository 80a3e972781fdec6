#include "game/objects/hit_effect.h"

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/core/game_clock.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"

void ReadHitEffect(CEntity& entity, CScript& settings, i32& effect, const char* message) {
	if (!settings.FindKeyword("hit_effect_id", true)) {
		return;
	}
	TShortString name;
	settings.ReadQuoted(name, '\'');
	effect = g_pEffMgr ? g_pEffMgr->GetEffectId(name.text) : -1;
	if (effect == -1) {
		gm->Error(0, message, entity.GetPrintName(), name.text);
	}
}

void CastHitEffect(CEntity& entity, i32 effect, TMoment& lastTime, const QVec3& point, const QVec3& direction) {
	static constexpr u32 INTERVAL = 250;
	if (effect != -1 && g_pEffMgr && GetGameTime() - lastTime > INTERVAL) {
		lastTime = GetGameTime();
		g_pEffMgr->CreateEffect(effect, &entity, point == QVec3() ? entity.origin : point, direction, 0);
	}
}
