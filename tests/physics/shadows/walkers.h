// Creatures that walk as a test wishes.
#pragma once

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/physics/world/physic_game.h"

// Does the creature's side of the exchange with its shadow, and no more.
template <class Creature>
class Walker : public Creature {
public:
	bool Move() override {
		CMonsterShadow& shadow = *this->m_pShadow;
		shadow.FetchMove();
		this->origin = shadow.m_vOrigin;
		impact = std::max(impact, shadow.m_fLandingImpact);
		shadow.m_vMoveDir = AngleForward(this->angles);
		shadow.m_vSideDir = AngleSideVector(this->angles);
		shadow.m_fMoveSpeed = speed;
		shadow.m_fJump = jumps ? 1.0f : 0.0f;
		shadow.SetMoveFlag(ducks);
		if (speed != 0 || jumps) {
			shadow.m_dwState |= SHS_KEEP_AWAKE;
		}
		shadow.OnMove(this, this->origin, shadow.m_vVelocity);
		return true;
	}
	i32 Update() override { return CMonster::Update(); }
	void PostMove() override { this->m_vVelocity = this->m_pShadow->m_vVelocity; }
	void GetForward(QVec3& out) override { out = look; }

	bool Has(ShadowContacts contact) const { return this->m_pShadow->m_dwContacts & contact; }

	f32 speed = 0;
	bool jumps = false, ducks = false;
	QVec3 look{1, 0, 0};
	f32 impact = 0; // the hardest landing
};

struct WalkGame : PhysicGame {
	static constexpr const char* PEOPLE =
		"surfaces { { name \"own\" hiteffectname \"beton\" } }\n"
		"contact_types { { name \"firm\" mu 0.8 soft_erp 0.3 soft_cfm 0.001 } { name \"people\" mu 0 soft_cfm 0.001 soft_erp 0.3 } }\n"
		"pairs { { type \"people\" s1 \"player monster\" s2 \"#all\" } }\n"
		"monstershadows { { name \"common\" } { name \"heavy\" mass 16 }\n"
		"{ name \"soft\" jointvelcfm 0.0032 jointvelfmax 300 jointvelexacterp 0.12 } }\n";

	explicit WalkGame(const std::string& objects = "") : PhysicGame(PEOPLE, objects) {}

	template <class Creature>
	Walker<Creature>* Add(const QVec3& at, f32 heading = 0) {
		return Adopt(new Walker<Creature>, at, heading);
	}
	// Gives a new creature its place in the table, a body and a box of 1.8 metres.
	template <class Creature>
	Creature* Adopt(Creature* walker, const QVec3& at, f32 heading = 0) {
		TIndexList<CEntity*>& entities = g_pEM->m_Entities;
		const i32 index = entities.Take();
		entities[index] = walker;
		walker->dwNumber = walker->dwSelfNumber = index;
		walker->m_nUID = EntityUid(g_pEM->m_nNextUID++);
		walker->m_nLocalClockBase = GetGameTime();
		walker->origin = at;
		walker->angles.heading = heading;
		walker->room = 0;
		walker->dwFlags = (walker->dwFlags & ~EF_NOT_COUNTED) | EF_NO_MODEL_BOX; // awake
		walker->localBox = {{-300, 0, -300}, {300, 1800, 300}};
		walker->m_DuckedBox = {{-300, 0, -300}, {300, 1100, 300}};
		g_pEM->LinkToRooms(walker);
		if (!walker->m_pShadow) {
			walker->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		}
		walker->m_pShadow->CreatePhysic(walker);
		walker->m_pShadow->EnablePhysic();
		return walker;
	}
	// A box that moves by no physics; hidden ones stop nobody, but can be ladders.
	CEntity* AddBlock(u32 type, const QVec3& at, const BBox& box, u32 flags = 0, u32 lists = 0) {
		CEntity* block = g_pEM->Create(type);
		block->room = 0;
		block->dwFlags |= EF_NO_MODEL_BOX | flags;
		block->m_dwListMask |= lists;
		block->localBox = box;
		block->SetOrigin(at);
		g_pEM->LinkToRooms(block);
		return block;
	}
	void Run(i32 milliseconds, i32 frame = 16) {
		for (i32 i = 0; i < milliseconds; i += frame) {
			Frame(frame);
		}
	}
};
