// How physics objects take damage, burn and end. One that burns to death goes when its fire is out.
#include <utility>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/effects/effects_manager.h"
#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/scripting/lua/lua_script.h"

// --- Damage

bool CPhysic::PostDamage(f32 damage, i32 mod) {
	EventPtr event = NewDamage(NO_ENTITY, dwNumber, damage, mod);
	if (!event) {
		return false;
	}
	Post(std::move(event));
	return true;
}

void CPhysic::EH_InflictDamage(CEvent* event) {
	if (m_dwPhysicFlags & (EPHF_CONTROLLED | EPHF_HIDDEN | EPHF_DESTROYED)) {
		return;
	}
	const i32 modWithFlags = event->args.GetInt(3);
	const i32 mod = modWithFlags & ~MODF_MASK;
	if (m_pExtinguisher && !IsBurningMod(mod) && !IsExplosionMod(mod) && mod != MOD_CLAMP) {
		return;
	}
	const f32 damage = event->args.GetFloat(2);
	const CEntity* attacker = g_pEM->GetEntityAt(event->args.GetInt(1));
	const i32 attackerIndex = attacker ? attacker->dwNumber : NO_ENTITY;
	CLuaScript::OnDamage(dwNumber, attackerIndex, -1, u32(modWithFlags), damage);

	const bool inflames = (m_dwPhysicFlags & EPHF_FLAMINGALWAYS) || IsBurningMod(mod);
	if (!(m_dwPhysicFlags & EPHF_DESTRUCTIBLE)) {
		if (inflames && m_nFlameDuration != 0) {
			SetOnFire(SpreadTime(m_nFlameDuration), true);
		}
		return;
	}
	if (m_fHealth < 0) {
		// Dead, and burning down: everything but more fire breaks it at once.
		if (!(m_dwPhysicFlags & EPHF_FLAMINGALWAYS) && !IsFlameMod(mod) && m_dwBurnEnd != NEVER) {
			DestroyByDamage();
		}
		return;
	}
	m_fHealth = damage >= 0 ? m_fHealth - damage : -1;
	if (m_fHealth >= 0) {
		return;
	}
	CLuaScript::OnDestroy(dwNumber, attackerIndex, u32(mod));
	if (!inflames || m_nFlameDuration == 0) {
		DestroyByDamage();
	} else if (m_dwBurnEnd == NEVER) {
		const i32 time = SpreadTime(m_nFlameDuration);
		SetBurnTime(time);
		Ignite(time);
	}
}

// --- Fire

i32 CPhysic::SpreadTime(i32 time) {
	return time - time / 2 + RandomBelow(time);
}

void CPhysic::SetBurnTime(i32 time) {
	m_dwBurnEnd = GetLocalTime() + time;
	g_pEM->WakeEntity(this, i32(u32(time) + 1000));
}

void CPhysic::Ignite(i32 time) {
	SendEffect(ENTITY_FX_BURNS, -1);
	CFlame::Ignite(this, time, game_cfg_fire_physic_flame_damage.Float());
}

void CPhysic::SetOnFire(i32 time, bool ignites) {
	const bool wasBurning = m_dwBurnEnd != NEVER;
	SetBurnTime(time);
	if (!wasBurning) {
		SendEffect(ENTITY_FX_BURNS, -1);
	}
	if (!ignites) {
		return;
	}
	if (CFlame* flame = FindFlameOnEntity(this)) {
		flame->Prolong(time);
	} else {
		CFlame::Ignite(this, time, game_cfg_fire_physic_flame_damage.Float());
	}
}

void CPhysic::StopEffect(i32 effect) {
	gm->SendClientFX(ClientFXRecord(EFX_STOP_ENTITY_EFFECT, dwNumber).SetEntity(effect));
}

void CPhysic::UpdateBurning() {
	if (m_dwBurnEnd < GetLocalTime()) {
		if (!(m_dwPhysicFlags & EPHF_DESTRUCTIBLE)) {
			StopEffect(ENTITY_FX_BURNS);
			m_dwBurnEnd = NEVER;
		} else if (DestroyByDamage()) {
			m_dwBurnEnd = NEVER;
		}
	}
	if (m_dwBurnEnd != NEVER) {
		g_pEM->WakeEntity(this, 100);
	}
}

// --- The end

static void CreateEffectOn(CEntity* entity, i32 effect) {
	if (effect != -1 && g_pEffMgr) {
		g_pEffMgr->CreateEffect(effect, entity);
	}
}

bool CPhysic::DestroyByDamage() {
	if (m_dwPhysicFlags & EPHF_DESTROYED) {
		return true; // it only waits to go
	}
	if (m_nFirstEffect != -1) {
		if (CFlame* flame = FindFlameOnEntity(this)) {
			flame->Prolong(m_nFirstBurnTime);
		} else {
			Ignite(m_nFirstBurnTime);
		}
		CreateEffectOn(this, std::exchange(m_nFirstEffect, -1));
		SetBurnTime(m_nFirstBurnTime);
		return false;
	}
	if (GetGeom()) {
		physics::dGeomConstructionHit(GetGeom(), nullptr);
	}
	CreateEffectOn(this, m_nDestructionEffect);
	DeleteJointHandlers();
	if (m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) {
		m_dwPhysicFlags |= EPHF_DELETEONDETACH;
	} else if (!PostToSelf(ET_Delete)) {
		Destroy();
	}
	m_dwPhysicFlags |= EPHF_DESTROYED;
	return true;
}

void CPhysic::Destroy() {
	m_dwPhysicFlags |= EPHF_DESTROYED;
	if (!(m_dwPhysicFlags & EPHF_CONSTRUCTIONPART)) {
		CEntity::Delete();
		return;
	}
	if (GetGeom()) {
		physics::dGeomSetConstructionGround(GetGeom(), 1);
	}
	// Until the construction has a new master, it can't be deleted as a whole.
	CPhysic* owner = GetOwner(m_pBody);
	if (!owner) {
		PostToSelf(ET_Delete);
		return;
	}
	CPhysic* master = IsMaster() ? this : owner;
	master->CEntity::Delete();
	master->ForEachLinked([](CPhysic& part) {
		part.dwSelfNumber = part.dwNumber;
		part.CEntity::Delete();
	});
}

// --- The extinguisher

static QVec3 ToLocal(const QVec3& vector, const QEuler& angles) {
	QMatrix3 axes = AxesFromAngles(angles);
	Matrix3Transpose(axes);
	return RotateVector(vector, axes);
}

// The jet leaves the hole that the shot has made, at right angles to the object's surface.
void CPhysic::StartExtinguisher(const QVec3& hit, const QVec3& source) {
	const QVec3 end = hit * 2 - source;
	const BBox point;
	TraceResult result{};
	TraceRequest request{&result, &source, &end, &point};
	request.filter.only = this;
	NavTraceBox(request);
	const bool isFound = !result.startSolid && result.fraction < 1;
	const QVec3 direction = isFound ? result.normal : Normalized(source - hit);

	PhysicExtinguisher& thruster = *m_pExtinguisher;
	thruster.state = PhysicExtinguisher::THRUSTING;
	thruster.localPoint = ToLocal(hit - origin, angles);
	thruster.localDirection = -ToLocal(direction, angles);
	thruster.endTime = GetGameTime() + RandomBetween(thruster.shortestTime, thruster.longestTime);

	gm->SendClientFX(ClientFXRecord(EFX_STEAM, dwNumber).SetOrigin(thruster.localPoint).SetAuxpos(-thruster.localDirection));
}
