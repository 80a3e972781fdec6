// How actors die.
//
// Actors of the level die for good (UpdateDying). They are replaced by a ragdoll, or lie there in their last animation, and
// remain in their rooms like any other object. Actors that were spawned during the game (UpdateDeath) leave a body behind
// and return. Both kinds end as corpses, which only run UpdateCorpse.
#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/weapons/shots/radius_damage.h"
#include "game/weapons/weapon.h"

static constexpr u32 DIED = 0x40;         // sent to the squad
static constexpr i32 NEXT_STEP = 1000;    // milliseconds for which the dead go on, wherever they are
static constexpr f32 EXPLOSION_DELAY = 5; // seconds before a corpse explodes

void CActor::Die() {
	m_dwActorState |= AISS_ORDEREDDEATH;
	if (!(m_dwState & ESB_DYING)) {
		Post(NewDamage(NO_ENTITY, dwNumber, -1, i32(MOD_QUIT) | MODF_NOKNOCKBACK));
	}
}

static void Explode(CEntity& body) {
	static constexpr f32 RADIUS = 9000, DAMAGE = 100, FORCE = 4500, BY_RULES = -1;
	RadiusDamageAtEntity(RADIUS, DAMAGE, FORCE, MOD_HAZARDOUS_ENVIRONMENT, &body, NO_ENTITY, BY_RULES, BY_RULES, BY_RULES);
}

void CActor::AIC_Kamikadze() {
	if (!(m_dwState & ESB_DYING)) {
		m_dwActorControl |= AICS_KAMIKADZE;
		Post(NewDamage(NO_ENTITY, dwNumber, -1, i32(MOD_SUICIDE) | MODF_DISMEMBER | MODF_NOKNOCKBACK));
		Explode(*this);
	}
}

// --- Steps that both ways to die share

// Whether something carries it.
bool CActor::IsResting() {
	static constexpr f32 DEPTH = 50;
	if (m_dwMonsterFlags & MNF_ON_GROUND) {
		return true;
	}
	const TraceResult ground = TraceLevel(origin, origin - QVec3{0, DEPTH, 0}, 0, *GetLocalBox());
	return ground.startSolid || ground.fraction < 1;
}

// A falling body still turns.
void CActor::TurnDeadBody(bool rests) {
	if (rests) {
		m_LegsYaw.target = m_LegsYaw.current;
	} else {
		m_LegsYaw.Step(g_fAIFrameTime, 1);
	}
	m_BodyYaw.target = m_BodyYaw.current = m_LegsYaw.current;
}

void CActor::BeginDeath() {
	m_dwActorState |= AISS_DEAD;
	ForgetBehaviors(); // he may come back
	AIC_StopMove();
	m_AimPitch.target = m_AimPitch.current = m_AimPitch.velocity = 0;
	m_fCorpseTimer = g_fAITime + std::max(ai_corpsetimer.Float(), 0.0f);
}

// --- Those that come back

void CActor::UpdateDeath() {
	const bool isWhole = !(m_dwMonsterFlags & MNF_DISMEMBERED), rests = IsResting();
	TurnDeadBody(rests);
	g_pEM->WakeEntity(this, NEXT_STEP);
	if (!(m_dwActorState & AISS_DEAD)) {
		m_dwMonsterFlags |= MNF_BUILT_IN_WEAPON;
		if (m_pRagdollForBackUp) {
			EndGetUp(); // he needs his own body to come back
		}
		BeginDeath();
		if (m_pMaster) {
			m_pMaster->SignalRole(m_nMasterSlot, DIED);
			m_pMaster->Suspend();
		}
		if (isWhole) {
			SetFlags(true, EF_NOT_SOLID);
		}
	} else if (g_fAITime >= m_fCorpseTimer && (rests || !isWhole)) {
		RescanTriggers();
		m_dwActorState |= AISS_CORPSE;
		if (isWhole) {
			DropWeaponsOnDeath();
			SpawnCorpse();
		}
	}
}

// --- Those of the level

// Usually the weapon in the hand falls; with empty hands, or if that is wished, the heaviest that it carries.
void CActor::ChooseWeaponToLose() {
	if (game_dropitemonhand && GetCurrentWeapon()) {
		return;
	}
	for (i32 slot : {EWS_HEAVY, EWS_MGUN, EWS_RIFLE, EWS_PISTOL}) {
		const i32 weapon = GetWeaponInSlot(slot);
		if (weapon != EWI_TOTAL && m_pWeapons[weapon]) {
			m_nWantedWeaponSlot = slot;
			m_nCurrentWeapon = weapon;
			ShowCarriedWeapons(); // otherwise it would fall from its back, too
			return;
		}
	}
}

// The weapon is on the ground at once, with its present ammunition.
void CActor::LoseWeaponInHand() {
	if (CWeapon* weapon = GetCurrentWeapon()) {
		ThrowWeaponItem(m_nCurrentWeapon, weapon->GetAmmo());
		m_dwWeaponMask &= ~(1u << m_nCurrentWeapon);
	}
}

void CActor::LeaveSquad() {
	static constexpr f32 MORALE_LOSS = -100, MORALE_TIME = 10;
	if (CTAIMaster* squad = m_pMaster) {
		squad->SignalRole(m_nMasterSlot, DIED);
		squad->ChangeMorale(MORALE_LOSS, MORALE_TIME);
		squad->ForgetActor(this);
	}
}

void CActor::BeginDying() {
	static constexpr f32 BODY_HEALTH = 100;
	BeginDeath();
	LeaveSquad();
	m_fHealth = BODY_HEALTH;
	ChooseWeaponToLose();
	gm->SendClientFX(ClientFXRecord(EFX_STOP_ENTITY_EFFECT, dwNumber).SetEntity(ENTITY_FX_BURNS));
	dwFlags &= ~EF_FX_CODE_MASK;
	if (m_dwMonsterFlags & MNF_DISMEMBERED) {
		return;
	}
	RescanTriggers();
	if (g_gamemode) {
		DropWeaponsOnDeath();
		m_nCurrentWeapon = EWI_TOTAL; // otherwise it would fall a second time
	}
	// Some leave no body. A ragdoll lets the weapon fall by itself.
	if (!(m_dwActorSettings & AIAP_REMOVEONDIE) && ReplaceWithRagdoll()) {
		g_pEM->UnlinkFromRoomLists(this);
		if (m_dwActorSettings & AIAP_AUTOEXPLODECORPSE) {
			m_fCorpseTimer += EXPLOSION_DELAY; // DetachFromRagdoll does it
		}
	} else {
		LoseWeaponInHand();
	}
}

void CActor::BecomeCorpse() {
	UnregisterFromAI();
	if (m_dwMonsterFlags & MNF_DISMEMBERED) {
		Delete();
		return;
	}
	RescanTriggers();
	m_dwActorState |= AISS_CORPSE;
	DropWeaponsOnDeath();
	m_DuckedBox = DefaultBodyBox;
	SetLocalBox(DefaultBodyBox);
	if (m_dwActorSettings & AIAP_AUTOEXPLODECORPSE) {
		m_fCorpseTimer = g_fAITime + EXPLOSION_DELAY;
	}
}

void CActor::UpdateDying() {
	static constexpr f32 STILL = 300000; // square of a speed
	const bool rests = IsResting();
	TurnDeadBody(rests);
	g_pEM->WakeEntity(this, NEXT_STEP);
	if (!(m_dwActorState & AISS_DEAD)) {
		BeginDying();
	} else if (m_dwActorSettings & AIAP_REMOVEONDIE) {
		DropWeaponsOnDeath();
		UnregisterFromAI();
		SetFlags(true, EF_HIDDEN);
		Delete();
	} else if (g_fAITime >= m_fCorpseTimer &&
	           ((m_dwMonsterFlags & MNF_DISMEMBERED) || (rests && VectorLengthSquared(m_vVelocity) < STILL))) {
		BecomeCorpse();
	}
}

// --- Corpses

static void ExplodeCorpse(CEntity& body) {
	Explode(body);
	body.Delete();
}

// Also handles the corpse's events, because nothing else does.
void CActor::UpdateCorpse() {
	ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this);
	if (m_dwState & ESB_DELETED) {
		return;
	}
	AIU_UpdateAttack(false);
	const bool isOver = g_fAITime >= m_fCorpseTimer;
	if (m_dwActorState & AISS_REVIVED) {
		if (m_dwActorState & AISS_ORDEREDDEATH) {
			Delete();
		} else if (isOver) {
			SetFlags(false, EF_NOT_COUNTED);
			g_pEM->SpawnMonster(this);
		}
		return;
	}
	if (GetCurrentWeapon()) {
		SyncWeaponState();
	} else {
		m_dwMonsterFlags |= MNF_BUILT_IN_WEAPON;
		dwFlags &= ~EF_SHOWN_WEAPON_MASK;
	}
	if ((m_dwActorSettings & AIAP_AUTOEXPLODECORPSE) && isOver) {
		ExplodeCorpse(*this);
	}
}

// The ragdoll in its place in the table goes on without it.
void CActor::DetachFromRagdoll() {
	CEntity* body = g_pEM->GetEntityAt(dwNumber);
	if (body && body->m_dwType == ET_RAGDOLL) {
		static_cast<CRagdollPhysic*>(body)->ClearLink(this);
		if (m_dwActorSettings & AIAP_AUTOEXPLODECORPSE) {
			ExplodeCorpse(*body);
		}
	}
}
