// Functions for fights and everything around them.
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/skip_bits.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/core/events/event.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/scripting/lua/bindings/designation.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

CActor* GetActor(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	return entity && entity->m_dwType == ET_ACTOR ? static_cast<CActor*>(entity) : nullptr;
}

// --- What actors see and do

// Whether the viewer looks straight at the target's box with nothing in between. A viewer inside the box doesn't count.
static bool IsEntityBoxOnView(i32 viewerIndex, i32 targetIndex) {
	static constexpr f32 BEYOND = 1000;
	CEntity* viewer = g_pEM->GetEntityAt(viewerIndex);
	CEntity* target = g_pEM->GetEntityAt(targetIndex);
	if (!viewer || !target) {
		return false;
	}
	QVec3 start, centre, forward;
	viewer->GetCenter(start);
	viewer->GetForward(forward);
	target->GetCenter(centre);
	const QVec3 end = start + forward * (Distance(start, centre) + BEYOND);
	const BBox box = BBoxMoved(*target->GetLocalBox(), target->origin);
	if (BBoxIntersectsSegment(box, start, start) || !BBoxIntersectsSegment(box, start, end)) {
		return false;
	}
	TraceResult result{};
	g_pEM->TraceEx(&result, viewer, start, end, {}, LETS_SIGHT_PASS, 1, true);
	return result.fraction == 1.0f || result.entity == target->dwNumber;
}

static bool CheckFriendsAround(i32 index, f32 radius) {
	const CActor* actor = GetActor(index);
	if (!actor || !g_pAIManager) {
		return false;
	}
	for (i32 i : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[i];
		if (other.dwNumber != actor->dwNumber && IsFriendParty(i32(other.m_nParty), i32(actor->m_nParty)) &&
		    VectorLengthSquared(other.origin - actor->origin) < radius * radius) {
			return true;
		}
	}
	return false;
}

static bool IsProcessAttacking(i32 index) {
	CActor* actor = GetActor(index);
	return actor && (actor->AIR_ProcessAttacking() || actor->AIR_ProcessReloading());
}

static void TurnToTagPos(i32 index, i32 targetIndex, const char* tagName) {
	CActor* actor = GetActor(index);
	CEntity* target = g_pEM->GetEntityAt(targetIndex);
	QMatrix4 tag;
	if (actor && target && target->GetTagMatrixByName(tagName, tag, false)) {
		actor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(MatrixGetTranslation(tag) - actor->origin)), 0);
	}
}

// Whether an actor's strike in the target's direction would meet an enemy.
static bool TraceMelee(i32 attackerIndex, i32 targetIndex, f32 distance) {
	static constexpr BBox FIST = {{-10, -10, -10}, {10, 10, 10}};
	CActor* attacker = GetActor(attackerIndex);
	CEntity* target = g_pEM->GetEntityAt(targetIndex);
	if (!attacker || !target) {
		return false;
	}
	QVec3 start, centre;
	attacker->GetMeleeOrigin(start);
	target->GetCenter(centre);
	const QVec3 end = start + Normalized(centre - start) * distance;
	TraceResult result{};
	TraceRequest request{&result, &start, &end, &FIST, LETS_PHYSICS_PASS, TRK_LOW_CREATURES};
	request.filter.ignored = attacker;
	SweepTraceOverlap(request);
	CEntity* hit = IsTraceHit(result) ? g_pEM->GetEntityAt(result.entity) : nullptr;
	const CMonster* monster = hit && (hit->m_dwType & ET_MONSTER) ? hit->GetMonster() : nullptr;
	return monster && !IsFriendParty(i32(monster->m_nParty), i32(attacker->m_nParty));
}

// --- Over the edge

// Whether a body could move there without being stopped.
static bool IsWayFree(const CEntity* ignored, const QVec3& from, const QVec3& to) {
	static constexpr BBox BODY = {{-150, -150, -150}, {150, 150, 150}};
	TraceResult result{};
	g_pEM->TraceEx(&result, ignored, from, to, BODY, LETS_PHYSICS_PASS, 1, true);
	return result.fraction == 1.0f && result.entity == NO_ENTITY;
}

// Pushes an actor towards the first side where the ground ends. This moves actors who lie knocked down or die in the same
// frame.
static void KickMonsterToDownfall(i32 index, std::optional<f32> force) {
	static constexpr f32 YAWS[2][8] = {{0, 90, 180, 270, 45, 135, 225, 315}, {180, 270, 0, 90, 225, 315, 45, 135}};
	static constexpr f32 ASIDE = 1200, BEHIND = 500, DEPTH = 2500;
	CActor* actor = GetActor(index);
	if (!actor) {
		return;
	}
	BBox upperHalf = *actor->GetLocalBox();
	upperHalf.min.y += std::fabs(upperHalf.max.y - upperHalf.min.y) / 2;
	const QVec3 centre = actor->origin + BBoxCenter(upperHalf);
	for (const f32 yaw : YAWS[Random() > RANDOM_MAX / 2 ? 0 : 1]) {
		const QVec3 direction = AngleForward({0, yaw, 0});
		const QVec3 side = centre + direction * ASIDE;
		if (!IsWayFree(actor, centre, side) || !IsWayFree(nullptr, side, side - QVec3{0, DEPTH, 0})) {
			continue;
		}
		actor->Send(MakeEvent(ET_PushPhysics, index, force.value_or(400), side, centre - direction * BEHIND));
		return;
	}
}

// --- Emotions of the local player

static void StopAllEmotions() {
	if (CPlayer* player = GetPlayer()) {
		player->m_EmotionSystem.EndAllEmotions();
	}
}

// Every second kill counts as a shot to the head.
static void ProcessEmotionOnKilled(u32 meansOfDeath) {
	CPlayer* player = GetPlayer();
	if (!player) {
		return;
	}
	const bool isHeadshot = Random() % 2 == 0 || (meansOfDeath & MODF_HEADSHOT);
	const bool isKnife = (meansOfDeath & ~MODF_MASK) == MOD_KNIFE;
	player->m_EmotionSystem.ProcessEmotionEvent(isHeadshot ? ESE_MONSTER_KILLED_HEADSHOT
	                                            : isKnife  ? ESE_MONSTER_KILLED_KNIFE
	                                                       : ESE_MONSTER_KILLED);
}

// --- Sounds and music

static void PlayFXSound(i32 index, const char* wave) {
	static constexpr i32 EVERYBODY = 255;
	const CEntity* entity = g_pEM->GetEntityAt(index);
	const i32 sound = entity ? g_CommonSoundCache.Precache(wave) : -1;
	if (sound == -1) {
		return;
	}
	gm->SendClientFX(ClientFXRecord(EFX_SOUND, EVERYBODY).SetInfo(entity->room).SetOrigin(entity->origin).SetEntity(sound));
}

static void SetRoomAmbient(const char* roomName, const char* ambient) {
	const i32 room = g_pEM->FindRoomByName(roomName);
	if (room == -1) {
		gm->Warning(0, "SPT_SetRoomAmbient:: room '%s' not exist!", roomName);
		return;
	}
	const ClientFXRecord fx = ClientFXRecord(EFX_SET_ROOM_AMBIENT).SetInfo(room).SetText(ambient);
	g_pEM->SendLasting({LFX_ROOM_AMBIENT, {}, room, fx});
}

static void PlayRelaxMusic(LuaText name, std::optional<f32> delay) {
	if (g_pAIManager) {
		g_pAIManager->SetRelaxMusic(true, name.text, delay.value_or(0));
	}
}

static void PlayDangerousMusic(bool on, std::optional<LuaText> track, std::optional<bool> flag) {
	if (on) {
		g_pEM->SetTrackOnClient(track ? track->text : nullptr, flag.value_or(false));
		return;
	}
	if (g_pAIManager) {
		g_pAIManager->SetRelaxMusic(false, nullptr, 0);
	}
	g_pEM->EndTrackOnClient();
}

void RegisterTacticalFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SPT_ProcessEmotionOnKilled", Bind<ProcessEmotionOnKilled>},
		{"SPT_IsEntityBoxOnView", Bind<IsEntityBoxOnView>},
		{"SPT_TraceMelee", Bind<TraceMelee>},
		{"SPT_CheckFriendsAround", Bind<CheckFriendsAround>},
		{"SPT_KickMonsterToDownfall", Bind<KickMonsterToDownfall>},
		{"SPT_PlayFXSound", Bind<PlayFXSound>},
		{"SPT_IsProcessAttacking", Bind<IsProcessAttacking>},
		{"SPT_TurnToTagPos", Bind<TurnToTagPos>},
		{"SPT_SetRoomAmbient", Bind<SetRoomAmbient>},
		{"SPT_PlayDangerousMusic", Bind<PlayDangerousMusic>},
		{"SPT_PlayRelaxMusic", Bind<PlayRelaxMusic>},
		{"SPT_StopAllSounds", Bind<[] { gm->pSound->StopAllSounds(); }>},
		{"SPT_StopAllEmotions", Bind<StopAllEmotions>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
