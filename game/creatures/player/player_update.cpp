// The parts of a player's frame that other creatures don't have: health, messages to his client, fire, and the sway of his
// hands. His commands are handled in the middle, when he moves.
#include <cmath>

#include "engine/client_effects.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/profile_section.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/weapons/weapon.h"

i32 CPlayer::Update() {
	static constexpr f32 STAYS = 2000;
	const ProfileSection section("CPlayer::Update");
	m_fHealth = std::min(m_fHealth, m_fMaxHealth);
	if (g_gamemode) {
		FollowBody();
	}
	if (!m_pClientRecord && m_nTeleportFrames > 0) {
		m_nTeleportFrames--; // otherwise the client's reports count
	}
	CountTimers();
	UpdateBlockedAim();
	UpdateMountHint();
	UpdateItemScan();
	TellAlarms();
	if (!m_nVehicle.IsEmpty()) {
		const CEntity* vehicle = m_nVehicle.Get();
		if (!vehicle || (vehicle->m_dwState & ESB_DELETED)) {
			Dismount();
		}
	}
	CMonster::SelectWeapon(m_nPlayerSlot);
	TellEntityInfo();
	if (VectorLength(m_vVelocity) < STAYS) {
		OccupyNodes();
	}
	if (!HasPlayerFlag(PLF_ABILITIES_BLOCKED) && !(m_dwState & ESB_DYING)) {
		m_EmotionSystem.Update();
	}
	UpdateLocalTimers();

	const i32 weapon = m_nCurrentWeapon;
	const i32 result = CMonster::Update();
	if (m_nCurrentWeapon != weapon) {
		SendCrosshair(m_nCurrentWeapon);
	}
	ClearRagdollImpulses();
	AdvanceModel();
	UpdateWeaponSway();
	if (m_pStorm) {
		m_pStorm->Update();
	}
	UpdateBurning();
	UpdateQuickGrenade();
	TestLevelBounds();
	if (g_gamemode) {
		g_pEM->AddAlwaysSentEntity(this);
	}
	return result;
}

CRagdollPhysic* CPlayer::GetCurrentRagdoll() const {
	if (m_nLastRagdoll >= m_nRagdolls) {
		return nullptr;
	}
	CRagdollPhysic* ragdoll = static_cast<CRagdollPhysic*>(m_pRagdolls[m_nLastRagdoll].Get());
	return ragdoll && !ragdoll->IsParked() ? ragdoll : nullptr;
}

// The client of a dead player looks at his body.
void CPlayer::FollowBody() {
	const CRagdollPhysic* body = m_fHealth <= 0 ? GetCurrentRagdoll() : nullptr;
	dwSelfNumber = body ? body->dwNumber : dwNumber;
}

// Hits with the knife and to the head are counted together as long as their timers run.
void CPlayer::CountTimers() {
	const auto count = [this](f32& timer, i32& counter) {
		if (timer > 0 && (timer -= m_fFrameTime) < 0) {
			counter = 0;
		}
	};
	count(m_EmotionStatus.m_fKnifeHitTimer, m_EmotionStatus.m_nKnifeHitCounter);
	count(m_EmotionStatus.m_fHeadshotTimer, m_EmotionStatus.m_nHeadshotCounter);
}

// --- Fire

void CPlayer::UpdateBurning() {
	static constexpr i32 FIRE = i32(MOD_PASSIVE_FLAME) | MODF_NOKNOCKBACK;
	const bool isBurning = IsOnFire();
	if (GetGameTime() > m_nBurnCheckTime && !isBurning) {
		gm->SendClientFX(ClientFXRecord(EFX_STOP_ENTITY_EFFECT, dwNumber).SetEntity(ENTITY_FX_BURNS));
		m_nBurnCheckTime = NEVER;
		m_fFlameDamageLimit = game_cfg_player_fire_absorbed_damage.Float();
	}
	if (!isBurning || (m_dwState & ESB_DYING)) {
		return;
	}
	Send(NewDamage(NO_ENTITY, m_nFireAttacker.GetIndex(), game_cfg_fire_damage_per_second.Float() * m_fFrameTime, FIRE));
}

// --- Death by the level or by wish

void CPlayer::DieAtOnce(i32 mod, bool later) {
	EventPtr event = NewDamage(NO_ENTITY, dwNumber, -1, mod);
	if (later) {
		Post(std::move(event));
	} else {
		Send(std::move(event));
	}
}

void CPlayer::TestLevelBounds() {
	if (!g_pAIManager || (m_dwState & ESB_DYING)) {
		return;
	}
	if (!BBoxInsideWithMargin(*GetWorldBoxCached(), g_pAIManager->m_WorldBounds, {})) {
		DieAtOnce(MOD_SUICIDE, true);
	}
}

// --- Weapons

// When he has thrown his last grenade of a kind, the next kind is selected.
void CPlayer::UpdateQuickGrenade() {
	static constexpr i32 QUICK_GRENADE = 4;
	CWeapon* grenade = GetQuickGrenadeWeapon();
	if (grenade && grenade->GetAmmo() == 0) {
		Post(MakeEvent(ET_ChangeWeaponType, -1, QUICK_GRENADE));
	}
}

// The curve through two points with given tangents, for t from 0 to 1.
static f32 Hermite(f32 from, f32 fromTangent, f32 to, f32 toTangent, f32 t) {
	const f32 t2 = t * t, t3 = t2 * t;
	return (2 * t3 - 3 * t2 + 1) * from + (t3 - 2 * t2 + t) * fromTangent + (3 * t2 - 2 * t3) * to + (t3 - t2) * toTangent;
}

static f32 RandomSide() {
	return -1 + 2 * f32(Random() & 0xFFF) / 4096;
}

void CPlayer::UpdateWeaponSway() {
	static constexpr f32 LEAST = 0.001f;
	CWeapon* weapon = GetCurrentWeapon();
	const f32 period = weapon ? weapon->GetSwayTime() : 1, force = weapon ? weapon->GetSwayForce() : 0;
	const f64 now = GetGameMoment();
	TWeaponSway& sway = m_Sway;
	if (period < LEAST) {
		sway.m_Offset = sway.m_Previous = sway.m_Next;
		sway.m_PreviousTangent = sway.m_NextTangent;
		sway.m_Next = sway.m_NextTangent = {};
		sway.m_fStart = now;
		return;
	}
	// A view that is forced on the client takes effect first.
	if (weapon && !m_SpectatorCamera.m_bValid && m_nViewOffsetMode != VOM_FORCED) {
		m_nViewOffsetMode = VOM_KICK;
	}
	const f32 t = f32(now - sway.m_fStart) / period;
	if (t <= 1) {
		sway.m_Offset.x = Hermite(sway.m_Previous.x, sway.m_PreviousTangent.x, sway.m_Next.x, sway.m_NextTangent.x, t);
		sway.m_Offset.y = Hermite(sway.m_Previous.y, sway.m_PreviousTangent.y, sway.m_Next.y, sway.m_NextTangent.y, t);
		return;
	}
	sway.m_Previous = sway.m_Next;
	sway.m_PreviousTangent = sway.m_NextTangent;
	sway.m_Next = sway.m_NextTangent = {};
	if (force > LEAST) {
		sway.m_Next = {force * RandomSide(), force * RandomSide()};
		const TSwayPoint tangent = {RandomSide(), RandomSide()};
		const f32 length = std::hypot(tangent.x, tangent.y);
		sway.m_NextTangent = length > 0 ? TSwayPoint{tangent.x / length, tangent.y / length} : TSwayPoint{};
	}
	sway.m_fStart = now;
}
