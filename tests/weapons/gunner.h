// A creature with one weapon in its hand, which a test works frame by frame.
#pragma once

#include <string>
#include <vector>

#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/weapons/shots/lead_shots.h"
#include "game/weapons/standard_weapon.h"
#include "game/weapons/weapon_manager.h"
#include "tests/entities/level_game.h"

// Aims along +x, and hears everything.
struct CGunner : CMonster {
	explicit CGunner(u32 type) {
		m_dwType = type;
		m_nParty = EAP_NAZI;
		m_fFov = 90;
	}
	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id == ET_AISound) {
			noises.push_back(event->args.GetInt(1));
		}
		if (event->id == ET_InflictDamage) {
			damages.push_back(event->args.GetFloat(2));
		}
		return CMonster::ProcessEvent(event, keep);
	}
	void GetAttackStartPosition(QVec3& out) override { out = origin + QVec3{0, 1500, 0}; }
	void GetAimDirection(QVec3& out) override { out = {1, 0, 0}; }
	i32 GetMovementFlags() override { return movement; }
	TMoment GetEnemyIndex() override { return noticed; }
	i32 GetAmmo(i32 type) override { return type < AMMO_TOTAL ? m_nAmmo[type] : 0; }
	void AddAmmo(i32 type, i32 count) override { m_nAmmo[type] += count; }

	CEntity* AIR_GetEnemyPtr() override { return enemy; }

	CEntity* enemy = nullptr;
	i32 movement = 0;
	TMoment noticed = NEVER;
	std::vector<i32> noises;
	std::vector<f32> damages;
};

struct GunnerGame : LevelGame {
	static constexpr i32 FRAME = 30; // milliseconds

	std::string level; // lines for Start
	CGunner* gunner = nullptr;
	CWeaponStd* weapon = nullptr;
	u32 buttons = 0;

	void Place(CEntity* entity, const QVec3& at) {
		const i32 index = em.m_Entities.Take();
		em.m_Entities[index] = entity;
		entity->dwNumber = entity->dwSelfNumber = index;
		entity->m_nUID = EntityUid(1000 + index);
		entity->SetLocalBox({{-200, 0, -200}, {200, 1800, 200}});
		entity->SetOrigin(at);
		entity->room = 0;
		em.LinkToRooms(entity);
	}
	CGunner* AddGunner(u32 type, const QVec3& at = {}) {
		auto* creature = new CGunner(type);
		Place(creature, at);
		g_pAIManager->RegisterMonster(creature);
		return creature;
	}
	template <class Kind = CWeaponStd>
	Kind& Arm(i32 id, i32 stock, u32 type = ET_TECHNICS) {
		Start(level);
		gunner = AddGunner(type);
		gunner->m_nCurrentWeapon = id;
		gunner->m_pWeapons[id] = g_pWeaponMgr->CreateWeapon(id, gunner, false, nullptr);
		weapon = dynamic_cast<CWeaponStd*>(gunner->m_pWeapons[id]);
		REQUIRE(weapon);
		gunner->m_nAmmo[weapon->GetAmmoType(EWM_PRIMARY)] = stock;
		Advance(FRAME);
		g_pSysTimer->Update(0);
		return dynamic_cast<Kind&>(*weapon);
	}
	// One frame; the shots of it are those in g_pLeadShots.
	void Frame(u32 pressed, i32 milliseconds = FRAME) {
		CWeapon::ClearFireLead();
		Advance(milliseconds);
		g_pSysTimer->Update(0);
		em.m_nFrameCounter++;
		weapon->OnInput(buttons, pressed);
		buttons = pressed;
	}
	void Frames(i32 count, u32 pressed) {
		for (i32 i = 0; i < count; i++) {
			Frame(pressed);
		}
	}
	// Frames until the state has changed; -1 when it doesn't within a minute.
	i32 FramesIn(u32 pressed) {
		const u32 state = weapon->m_dwState;
		for (i32 i = 1; i <= 2000; i++) {
			Frame(pressed);
			if (weapon->m_dwState != state) {
				return i;
			}
		}
		return -1;
	}
	static i32 CountShots() { return g_pLeadShots->GetCount(); }
	static const TLeadShot& GetShot() { return (*g_pLeadShots)[g_pLeadShots->GetFirst()]; }
};
