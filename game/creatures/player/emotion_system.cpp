#include "game/creatures/player/emotion_system.h"

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "game/clients/client_table.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"

static constexpr i32 EMOTION_TEXT_SLOT = 4;

void CEmotionSystem::SetEmotionText(const char* text) {
	if (text) {
		g_pEM->SendHudMessage(text, EMOTION_TEXT_SLOT, NO_ENTITY, nullptr);
	}
}

void CEmotionSystem::ClearEmotionTextSlot() {
	g_pEM->SendHudClearQueue(EMOTION_TEXT_SLOT, NO_ENTITY);
}

void CEmotionSystem::PrintExpirienceMessage(i32 points) {
	static constexpr i32 SHOW_POINTS = 14;
	if (g_gamemode.Int() != 0 || !m_pPlayer || !m_pPlayer->m_pClientRecord) {
		return;
	}
	ClientFXRecord fx;
	fx.type = EFX_EMOTION_COMMAND;
	fx.flags = FXF_INFO | FXF_ENTITY | FXF_CLIENT;
	fx.info = points;
	fx.entity = SHOW_POINTS;
	gm->SendUniClientFX(m_pPlayer->GetClientNum(), &fx);
}
