// Functions for the players' screens and for the preparation of a level.
#include "engine/game_import.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/clients/hud_constants.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/bindings/designation.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

CPlayer* GetPlayer() {
	return dynamic_cast<CPlayer*>(g_pEM->GetLocalPlayer());
}

template <ScreenFade fade>
static void Fade(i32 milliseconds) {
	g_pEM->SendFade(fade, milliseconds);
}

static void SetAllMonstersItem(i32 slot) {
	for (i32 i = g_pEM->GetFirstEntity(); i != -1; i = g_pEM->GetNextEntity(i)) {
		if (CEntity* entity = g_pEM->GetEntityAt(i); entity->m_dwType == ET_ACTOR) {
			entity->GetMonster()->SetItemFlag(slot, true);
		}
	}
}

// Any other word removes the mark.
static CompasTarget FindCompasTarget(const char* word) {
	static constexpr NamedValue WORDS[] = {
		{"enemy", ECT_ENEMY},
		{"ally", ECT_ALLY},
		{"civilian", ECT_CIVILIAN},
		{"primary_target", ECT_PRIMARY_TARGET},
		{"secondary_target", ECT_SECONDARY_TARGET},
		{"medikit", ECT_MEDIKIT},
		{"plane", ECT_PLANE},
		{"torpedo", ECT_TORPEDO},
	};
	for (const NamedValue& row : WORDS) {
		if (EqualNoCase(row.name, word)) {
			return CompasTarget(row.value);
		}
	}
	return ECT_REMOVE;
}

static void SetCompasTarget(i32 index, const char* kind) {
	if (const CEntity* entity = g_pEM->GetEntityAt(index)) {
		const QVec3& place = entity->origin;
		g_pEM->UpdateCompasData(place.x, place.y, place.z, entity->m_nUID, index, FindCompasTarget(kind));
	}
}

static i32 PrecacheSound(const char* name) {
	ResName file;
	file.Set(name);
	return gm->pCM->RegisterSound(&file);
}

void RegisterLevelFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"GetPlayer", Bind<GetPlayer>},
		{"FadeIn", Bind<Fade<FADE_IN>>},
		{"FadeOut", Bind<Fade<FADE_OUT>>},
		{"SetAllMonstersItem", Bind<SetAllMonstersItem>},
		{"SetCompasTarget", Bind<SetCompasTarget>},
		{"DeleteCompasTarget", Bind<[](i32 index) { SetCompasTarget(index, ""); }>},
		{"Break", Bind<[] {}>}, // a place for a breakpoint while a script is being debugged
		{"PrecacheSound", Bind<PrecacheSound>},
		{"QTable", Bind<[] {}>},
		{"RegisterAIDefence", Bind<RegisterAIDefence>},
		{"RegisterAIOffence", Bind<RegisterAIOffence>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
