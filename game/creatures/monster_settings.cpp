// The settings of a creature, line by line from its spawn script and its templates. Argument 0 is the keyword.
#include <algorithm>
#include <cstring>
#include <strings.h>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/core/ai_timer.h"
#include "game/core/level_state.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/monster.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_groups.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"

// --- Box and offsets

void CMonster::EH_DuckedBoundBox(CEvent* event) {
	if (HasArguments(*this, *event, 3, "ET_DuckedBoundBox")) {
		m_DuckedBox = {event->args.GetVector(1), event->args.GetVector(2)};
		DropWorldBox();
	}
}

static void ReadOffset(const CMonster& monster, const CEvent& event, const char* eventName, QVec3& offset) {
	if (HasArguments(monster, event, 2, eventName)) {
		offset = event.args.GetVector(1);
	}
}

void CMonster::EH_ViewOffset(CEvent* event) {
	ReadOffset(*this, *event, "ET_ViewOffset", m_vViewOffset);
}

void CMonster::EH_DuckedViewOffset(CEvent* event) {
	ReadOffset(*this, *event, "ET_DuckedViewOffset", m_vDuckedViewOffset);
}

void CMonster::EH_WeaponOffset(CEvent* event) {
	ReadOffset(*this, *event, "ET_WeaponOffset", m_vWeaponOffset);
}

void CMonster::EH_DuckedWeaponOffset(CEvent* event) {
	ReadOffset(*this, *event, "ET_DuckedWeaponOffset", m_vDuckedWeaponOffset);
}

void CMonster::EH_PhysicShadowTemplate(CEvent* event) {
	if (!HasLeastArguments(*event, 2, 0, "Monster", "PhysicShadowTemplate")) {
		return;
	}
	if (m_pShadow) {
		m_pShadow->SetTemplate(event->args.GetString(1));
	} else {
		gm->Warning(0, "There is not physic's shadow in monster");
	}
}

void CMonster::EH_VisibilityDistance(CEvent* event) {
	static constexpr f32 SMALLEST_BAND = 10;
	if (!HasLeastArguments(*event, 3, 1, "Monster", "VisibilityDistance")) {
		return;
	}
	m_fVisibilityDistance1 = event->args.GetFloat(1);
	if (m_fVisibilityDistance1 < 0) {
		gm->Error(1, "Incorrect argument value1 %f in Monster setting 'VisibilityDistance'", m_fVisibilityDistance1);
	}
	m_fVisibilityDistance2 = event->args.GetFloat(2);
	if (m_fVisibilityDistance2 < 0) {
		gm->Error(1, "Incorrect argument value2 %f in Monster setting 'VisibilityDistance'", m_fVisibilityDistance2);
	}
	if (m_fVisibilityDistance2 + SMALLEST_BAND >= m_fVisibilityDistance1) {
		m_fVisibilityDistance1 = m_fVisibilityDistance2 + SMALLEST_BAND;
	}
}

// --- Ragdoll and splinters

void CMonster::EH_LoadPhysicFile(CEvent* event) {
	if (!HasLeastArguments(*event, 2, 1, "Monster", "LoadPhysicFile") || m_pRagdoll || m_pRagdollForBackUp) {
		return;
	}
	m_pRagdoll = new CRagdollPhysic;
	if (m_pRagdoll) {
		m_pRagdoll->Init(event->args.GetString(1), this);
	}
}

static CRagdollPhysic* MakeSplinter() {
	return static_cast<CRagdollPhysic*>(g_pEM->Create(ET_RAGDOLL));
}

// Each line adds a piece to the chain. The first one also fills the rest of the record.
void CMonster::EH_Splinter(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasLeastArguments(*event, 2, 1, "Monster", "Splinter")) {
		return;
	}
	if (CRagdollPhysic* first = GetSplinterRagdoll()) {
		if (CRagdollPhysic* piece = first->AppendToChain(0)) {
			piece->LoadModel(args.GetString(1));
		}
		return;
	}
	DeleteObject(m_pSplinter);
	m_pSplinter = MakeObject<TSplinter>(TAG_LEVEL);
	if (!m_pSplinter) {
		return;
	}
	if (args.count > 2) {
		m_pSplinter->vUnused = args.GetVector(2);
	}
	if (args.count > 3) {
		m_pSplinter->fUnused = args.GetFloat(3);
	}
	if (args.count > 4 && std::strcmp(args.GetString(4), "none")) {
		gm->Error(2, "Bad effect type for splinters %s; model name %s", args.GetString(4), GetModelName());
	}
	if (CRagdollPhysic* piece = MakeSplinter()) {
		m_pSplinter->Ragdoll = piece->GetRef();
		piece->LoadModel(args.GetString(1));
	}
}

// --- Weapons and items

void CMonster::EH_Weapon(CEvent* event) {
	if (!HasArguments(*this, *event, 2, "ET_Weapon")) {
		return;
	}
	const i32 slot = event->args.GetInt(1);
	if (slot >= 0 && slot < EWS_NONE) {
		SelectWeapon(slot);
	} else {
		gm->Printf("Can't select weapon slot #%d", slot);
	}
}

void CMonster::EH_DropMode(CEvent* event) {
	if (!HasArguments(*this, *event, 2, "ET_DropMode")) {
		return;
	}
	const char* mode = event->args.GetString(1);
	m_nDropMode = 0;
	if (!std::strcmp(mode, "weapon_used")) {
		m_nDropMode = 1;
	} else if (std::strcmp(mode, "none")) {
		gm->Warning(0x10, "Invalid dropmode '%s' specified for monster '%s'", mode, GetPrintName());
	}
}

void CMonster::EH_BuiltInWeapon(CEvent* event) {
	if (HasArguments(*this, *event, 2, "ET_BuiltInWeapon")) {
		SetMonsterFlag(MNF_BUILT_IN_WEAPON, event->args.GetInt(1) != 0);
	}
}

// A bit for each weapon that the text names.
static u32 ReadWeapons(const char* list) {
	CVarsContainer names;
	names.Tokenize(list);
	u32 weapons = 0;
	for (i32 i = 0; i < names.count; i++) {
		const i32 weapon = FindWeaponId(names.GetString(i));
		weapons |= weapon < EWI_TOTAL ? 1u << weapon : 0;
	}
	return weapons;
}

void CMonster::EH_VisibleWeapons(CEvent* event) {
	if (HasArguments(*this, *event, 2, "ET_VisibleWeapons")) {
		m_dwHiddenWeapons = ~ReadWeapons(event->args.GetString(1));
	}
}

void CMonster::EH_HiddenWeapons(CEvent* event) {
	if (HasArguments(*this, *event, 2, "ET_HiddenWeapons")) {
		m_dwHiddenWeapons = ReadWeapons(event->args.GetString(1));
	}
}

// Chooses one of the groups at random.
void CMonster::EH_AllowedItemGroups(CEvent* event) {
	const i32 groups = event->args.count - 1;
	if (groups < 1) {
		return;
	}
	const i32 chosen = 1 + Random() % groups;
	if (g_pItemGroupeStorage) {
		g_pItemGroupeStorage->ApplyGroupe(event->args.GetString(chosen), this);
	}
	m_bKeepItemSlotMask = true;
}

// --- Sounds

// Does nothing, because sounds now belong to profiles.
void CMonster::EH_AddSound(CEvent* event) {
	gm->Warning(0x10, "Event 'AddSound' for monster '%s', sound type '%s'", GetModelName(), event->args.GetString(1));
}

void CMonster::EH_AddSoundProfile(CEvent* event) {
	if (HasLeastArguments(*event, 2, 2, "Monster", "AddSoundProfile") && g_pMonsterSoundProfiles) {
		m_pSoundProfile = g_pMonsterSoundProfiles->LoadProfile(event->args.GetString(1));
	}
}

void CMonster::EH_FleshHitSound(CEvent* event) {
	PlayBodySound(MST_HIT_FLESH, 237);
}

// --- Health and damage

// A creature with that much health can't die.
void CMonster::EH_Healths(CEvent* event) {
	CEntity::EH_Healths(event);
	if (event->args.count >= 2) {
		const f32 undead = std::strcmp(GetMapName(), "hq_2") ? 20000 : 50000;
		SetMonsterFlag(MNF_UNDEAD, event->args.GetFloat(1) > undead);
		if (m_dwType == ET_ACTOR && !(m_dwState & ESB_DYING)) {
			m_fHealth = std::max(m_fHealth, 1.0f); // nobody could kill a soldier without any
		}
	}
}

void CMonster::EH_Undead(CEvent* event) {
	SetMonsterFlag(MNF_UNDEAD, event->args.count < 2 || event->args.GetInt(1) != 0);
}

void CMonster::EH_SetDamageMult(CEvent* event) {
	SetDamageMult(f32(event->args.GetInt(0)));
}

// The factor, its change in a second, and its duration; without a duration it lasts for ever.
void CMonster::EH_SetDamageFactor(CEvent* event) {
	const CVarsContainer& args = event->args;
	m_fScriptDamageFactor = args.count > 0 ? args.GetFloat(0) : 1;
	m_fScriptDamageFactorRate = args.GetFloat(1);
	m_fScriptDamageFactorEnd = args.count > 2 ? g_fAITime + args.GetFloat(2) : -1;
}

static i32 ReadDamageFlags(const char* words) {
	static constexpr struct {
		const char* word;
		i32 flag;
	} FLAGS[] = {{"headshot", MODF_HEADSHOT},
	             {"legsshot", MODF_LEGSSHOT},
	             {"dismember", MODF_DISMEMBER},
	             {"noprotect", MODF_NOPROTECT},
	             {"nodismember", MODF_NODISMEMBER}};
	CVarsContainer given;
	given.Tokenize(words);
	i32 flags = 0;
	for (i32 i = 0; i < given.count; i++) {
		for (const auto& row : FLAGS) {
			flags |= !strcasecmp(row.word, given.GetString(i)) ? row.flag : 0;
		}
	}
	return flags;
}

// Arguments: attacker, damage, words, push. The damage takes effect at once, and pushes away from the attacker.
void CMonster::EH_ScriptedDamage(CEvent* event) {
	const CVarsContainer& args = event->args;
	const CEntity* attacker = g_pEM->GetEntityAt(args.GetInt(0));
	const QVec3 push = attacker ? Normalized(origin - attacker->origin) * args.GetFloat(3) : QVec3{};
	Send(NewDamage(NO_ENTITY, args.GetInt(0), args.GetFloat(1), MOD_NONE | ReadDamageFlags(args.GetString(2)), push));
}
