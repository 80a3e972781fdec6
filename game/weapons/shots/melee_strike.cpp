// Strikes with a fist, knife or club.
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon.h"

// Sweeps a tall box first, which finds creatures that lie on the ground, and then a cube.
static void SweepMeleeBox(TraceResult& result, const CEntity* attacker, const QVec3& start, const QVec3& end) {
	static constexpr BBox TALL = {{-100, -500, -100}, {100, 100, 100}};
	static constexpr BBox CUBE = {{-100, -100, -100}, {100, 100, 100}};
	for (const BBox* box : {&TALL, &CUBE}) {
		TraceRequest request{&result, &start, &end, box, LETS_SHOTS_PASS, TRK_PIERCING_SHOT};
		request.filter.ignored = attacker;
		SweepTraceOverlap(request);
		if (result.entity != NO_ENTITY) {
			return;
		}
	}
}

static void SendImpact(i32 attacker, const TMeleeStrike& strike, const TraceResult& hit, CEntity* struck) {
	const i32 surface = (struck && (struck->m_dwType & ET_MONSTER) ? struck->m_nSurface : hit.surface) >> 8;
	const QVec3 normal = hit.startSolid ? Normalized(-strike.direction) : hit.normal;
	gm->SendClientFX(ClientFXRecord(strike.effect, attacker).SetInfo(surface).SetOrigin(hit.end).SetExtra(normal.x, normal.y, normal.z));
}

static void HurtStruck(i32 attacker, const TMeleeStrike& strike, const TraceResult& hit, CEntity& struck, const CEvent* damage) {
	if (struck.m_dwType & ET_ODEPHYSIC) {
		const i32 kind = PPK_SHOT + (strike.meansOfDeath == MOD_KNIFE ? PPK_KNIFE : 0);
		PostPhysicPush(struck, attacker, strike.kickForce, hit.end, strike.start, hit.part, kind);
	}
	if (damage && (struck.m_dwType & ET_VULNERABLE)) {
		struck.Post(damage->Clone());
	}
	if (strike.electroshock) {
		gm->SendClientFX(ClientFXRecord(EFX_ELECTRO_SHOCK, attacker).SetEntity(struck.dwNumber, FXF_ENTITY));
	}
}

static void ShakeStruck(const TMeleeStrike& strike, const QVec3& end, const QVec3& push, CEntity& struck) {
	const bool isShockWave = strike.flags & MLF_SHOCK_WAVE;
	if (isShockWave) {
		struck.Post(MakeEvent(ET_InflictShockWave, push));
	}
	if (!strike.kick || !RollCameraKick(*strike.kick)) {
		return;
	}
	PostCameraKick(struck, end - strike.start, strike.kick->m_fKickDistance, *strike.kick);
	const CMonster* monster = struck.GetMonster();
	if (!isShockWave && monster && (struck.m_dwType & ET_PLAYER) && !(monster->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE) &&
	    !(struck.m_dwState & ESB_INVULNERABLE)) {
		gm->SendClientFX(ClientFXRecord(EFX_MELEEDAMAGE, struck.dwNumber));
	}
}

void CWeapon::FireMeleeTrace(CEntity* attacker, const TMeleeStrike& strike) {
	static constexpr QVec3 NEAR = {10, 10, 10};
	const i32 index = attacker->dwNumber;
	const QVec3 end = strike.start + strike.direction * strike.reach;
	TraceResult hit = {};
	SweepMeleeBox(hit, attacker, strike.start, end);
	CEntity* struck = hit.startSolid || hit.fraction < 1 ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	if (hit.startSolid) {
		hit.end = end;
	}
	const f32 power = strike.damage * GetShooterDamageFactor(attacker);
	const QVec3 push = strike.direction * strike.kickForce;
	EventPtr damage = NewDamage(NO_ENTITY, index, power, strike.meansOfDeath, push, strike.start, hit.end);
	if (damage) {
		damage->args.AddInt(hit.zone);
	}
	if (struck) {
		HurtStruck(index, strike, hit, *struck, damage.get());
	}
	if (hit.startSolid ? !(strike.flags & MLF_NO_SOLID_EFFECT) : hit.fraction < 1) {
		SendImpact(index, strike, hit, struck);
	}
	if (struck) {
		ShakeStruck(strike, hit.end, push, *struck);
	}
	g_pEM->PostEventInBoxFlags({hit.end - NEAR, hit.end + NEAR}, ET_TRIGGER, std::move(damage), EF_HIDDEN, 0);
	CLuaScript::OnShoting(index, EWI_MELEE, power);
}
