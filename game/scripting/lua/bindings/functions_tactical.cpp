// Functions for fights and for what accompanies them.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/resources.h"
#include "game/creatures/player.h"
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"
#include "game/entities/trace_request.h"
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// Whether an actor's strike in the target's direction would meet an enemy.
static bool TraceMelee(i32 attackerIndex, i32 targetIndex, f32 distance) {
	static constexpr BBox FIST = {{-10, -10, -10}, {10, 10, 10}};
	static constexpr i32 PHYSICS = 8;
	CEntity* attacker = g_pEM->GetEntityAt(attackerIndex);
	CEntity* target = g_pEM->GetEntityAt(targetIndex);
	if (!attacker || attacker->m_dwType != ET_ACTOR || !target) {
		return false;
	}
	QVec3 start, centre;
	attacker->GetMeleeOrigin(start);
	target->GetCenterOffset(centre);
	const QVec3 end = start + Normalized(target->origin + centre - start) * distance;
	TraceResult result{};
	TraceRequest request;
	request.result = &result;
	request.start = &start;
	request.end = &end;
	request.box = &FIST;
	request.contentMask = PHYSICS;
	request.kind = TRK_LOW_CREATURES;
	request.filter.ignored = attacker;
	SweepTraceOverlap(request);
	CEntity* hit = IsTraceHit(result) ? g_pEM->GetEntityAt(result.entity) : nullptr;
	const CMonster* monster = hit && (hit->m_dwType & ET_MONSTER) ? hit->GetMonster() : nullptr;
	return monster && !IsFriendParty(i32(monster->m_nParty), i32(attacker->GetMonster()->m_nParty));
}

static void StopAllEmotions() {
	CEntity* player = g_pEM->GetLocalPlayer();
	if (player && player->m_dwType == ET_PLAYER) {
		static_cast<CPlayer*>(player)->m_EmotionSystem.EndAllEmotions();
	}
}

void RegisterTacticalFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SPT_ProcessEmotionOnKilled", Unbuilt},
		{"SPT_IsEntityBoxOnView", Unbuilt},
		{"SPT_TraceMelee", Bind<TraceMelee>},
		{"SPT_CheckFriendsAround", Unbuilt},
		{"SPT_PlayFXSound", Unbuilt},
		{"SPT_IsProcessAttacking", Unbuilt},
		{"SPT_TurnToTagPos", Unbuilt},
		{"SPT_SetRoomAmbient", Unbuilt},
		{"SPT_PlayDangerousMusic", Unbuilt},
		{"SPT_PlayRelaxMusic", Unbuilt},
		{"SPT_StopAllSounds", Bind<[] { gm->pSound->StopAllSounds(); }>},
		{"SPT_StopAllEmotions", Bind<StopAllEmotions>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
