// What a squad knows about its enemies: a record for each of up to eight enemies that its friends have seen or heard of.
#include <algorithm>
#include <cmath>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon_ids.h"

CMonster* CTAIEnemy::GetCreature() const {
	CEntity* entity = g_pEM->GetEntityOfType(m_Entity, ET_MONSTER);
	return entity ? entity->GetMonster() : nullptr;
}

i32 CTAIMaster::FindEnemyByUID(EntityUid uid) const {
	for (i32 slot : m_Enemies) {
		if (m_Enemies[slot].m_Entity.uid == uid) {
			return slot;
		}
	}
	return -1;
}

// Most news is of the same enemy as the last.
i32 CTAIMaster::FindKnownEnemy(EntityUid uid) const {
	const bool isLast = m_Enemies.IsUsed(m_nLastEnemy) && m_Enemies[m_nLastEnemy].m_Entity.uid == uid;
	return isLast ? m_nLastEnemy : FindEnemyByUID(uid);
}

// --- Who comes and goes

bool CTAIMaster::MakeRoomForEnemy() {
	if (m_Enemies.GetCount() < MAX_SQUAD_ENEMIES) {
		return true;
	}
	for (i32 slot : m_Enemies) {
		const CMonster* creature = m_Enemies[slot].GetCreature();
		if (!creature || (creature->m_dwState & ESB_DELETED)) {
			DeleteEnemy(slot);
			return true;
		}
	}
	return false;
}

i32 CTAIMaster::NewEnemy(CMonster& enemy) {
	static constexpr f32 FRIGHT = -30, FRIGHT_TIME = 10;
	const i32 slot = MakeRoomForEnemy() ? m_Enemies.Take() : -1;
	if (slot == -1) {
		return -1;
	}
	m_dwMasterFlags |= MSF_REFRESHSTATS;
	ForgetParam(*this, param_CountOfEnemy);
	ChangeMorale(FRIGHT, FRIGHT_TIME);
	OnEnemiesChanged();
	m_Enemies[slot].m_Entity = TEntityRef(&enemy);
	InitEnemyParamBlock(slot);
	return slot;
}

i32 CTAIMaster::AddEnemy(i32 friendSlot, CMonster* enemy, i32 value) {
	i32 slot = FindKnownEnemy(enemy->m_nUID);
	if (enemy->m_dwState & ESB_DYING) {
		if (slot != -1) {
			DeleteEnemy(slot);
		}
		return -1;
	}
	if (slot == -1) {
		slot = NewEnemy(*enemy);
		if (slot == -1) {
			return -1;
		}
		m_Friends[friendSlot].m_pActor->NotifyEnemyAdded();
		SignalRole(friendSlot, ebrEnemyDetected);
	}
	m_Enemies[slot].m_nState = AES_TRUE;
	UpdateEnemy(friendSlot, slot, value);
	m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	return slot;
}

i32 CTAIMaster::AddEnemyIndirect(i32 friendSlot, CMonster* enemy, i32 value) {
	const i32 known = FindKnownEnemy(enemy->m_nUID);
	if (known != -1 && !m_Enemies[known].m_bIndirect && m_Enemies[known].m_nState == AES_TRUE) {
		return -1; // it is being seen
	}
	const i32 slot = AddEnemy(friendSlot, enemy, value);
	if (slot != -1) {
		m_Enemies[slot].m_bIndirect = true;
		m_Enemies[slot].m_nState = AES_ACTUAL;
	}
	return slot;
}

void CTAIMaster::DeleteEnemy(i32 slot) {
	if (m_nForcedTarget == m_Enemies[slot].m_Entity.uid) {
		m_nForcedTarget = EntityUid::None;
	}
	for (i32 friendSlot : m_Friends) {
		CTAIFriend& member = m_Friends[friendSlot];
		member.m_FVis[slot] = {};
		if (member.m_pActor->m_nEnemyRecord == slot) {
			member.m_pActor->ResetEnemy();
		}
	}
	OnEnemiesChanged();
	ForgetParam(*this, param_CountOfEnemy);
	for (i32 criterion = 0; criterion < LEADER_CRITERIA; criterion++) {
		if (!PicksFriend(criterion) && m_LeaderCaches[criterion].slot == slot) {
			m_LeaderCaches[criterion] = {};
		}
	}
	m_Enemies.Release(slot);
	m_dwMasterFlags |= MSF_CHOOSEENEMIES | MSF_REFRESHSTATS | MSF_DECIDE;
}

void CTAIMaster::InvalidateEnemy(EntityUid uid) {
	if (uid == EntityUid::None) {
		m_dwMasterFlags |= MSF_FORGETENEMIES | MSF_REFRESHSTATS;
	} else if (const i32 slot = FindEnemyByUID(uid); slot != -1) {
		m_Enemies[slot].m_nState = AES_NOT_VALID;
		m_dwMasterFlags |= MSF_REFRESHSTATS;
	}
}

void CTAIMaster::OnMonsterUnregistered(CMonster* monster) {
	for (i32 slot : m_Enemies) {
		if (m_Enemies[slot].GetCreature() != monster) {
			continue;
		}
		for (i32 friendSlot : m_Friends) {
			CActor& actor = *m_Friends[friendSlot].m_pActor;
			if (actor.m_nEnemyRecord == slot) {
				actor.m_nEnemyIndex = -1;
			}
		}
		return;
	}
}

// --- News

// Estimates its health from what a friend sees. A frightened squad overestimates its enemies.
static void EstimateHealth(CTAIEnemy& enemy, CMonster& creature, f32 morale) {
	static constexpr f32 MORALE_SHARE = 0.25f;
	static constexpr i32 ERROR = 20;
	const f32 exact = creature.GetHealth();
	const i32 health = exact > 100 ? 100 : !(exact >= 1) ? 0 : i32(exact);
	if (health != enemy.m_nHealthSeen) {
		enemy.m_nHealthSeen = health;
		enemy.m_nHealthEstimate = health + i32(-morale * MORALE_SHARE) - ERROR + Random() % (2 * ERROR);
	}
	enemy.m_nHealthEstimate = std::clamp(enemy.m_nHealthEstimate, 0, 100);
}

// A weapon is remembered for some time, or until one of a higher type appears. For an enemy who seemed unarmed, any weapon
// is news.
static void RememberWeapon(CTAIEnemy& enemy, i32 type) {
	static constexpr f32 MELEE_MEMORY = 10, WEAPON_MEMORY = 60;
	if (type >= enemy.m_nWeaponType || enemy.m_nWeaponType == EWT_NONE || g_fAITime > enemy.m_fWeaponTime) {
		enemy.m_nWeaponType = type;
		enemy.m_fWeaponTime = g_fAITime + (type == EWT_MELEE ? MELEE_MEMORY : WEAPON_MEMORY);
	}
}

void CTAIMaster::UpdateEnemy(i32 friendSlot, i32 enemySlot, i32 value) {
	static constexpr f32 VIEW_PERIOD = 1;
	m_nLastEnemy = enemySlot;
	CTAIEnemy& enemy = m_Enemies[enemySlot];
	CMonster* creature = enemy.m_nState == AES_NOT_VALID ? nullptr : enemy.GetCreature();
	if (!creature) {
		return;
	}
	enemy.m_vPos = creature->origin;
	enemy.m_pNode = creature->GetFrameNode();
	enemy.m_ViewAngles = creature->angles;
	enemy.m_nRoom = creature->room;
	RememberWeapon(enemy, creature->GetCurrentWeaponType());
	enemy.m_nSeenBy = m_Friends[friendSlot].m_pActor->m_nUID;
	enemy.m_bIndirect = false;
	EstimateHealth(enemy, *creature, m_fMorale);
	if (enemy.m_nState != AES_TRUE) {
		enemy.m_nState = AES_TRUE;
		OnEnemyStateChanged(friendSlot, enemySlot);
	}
	enemy.m_nLastSeenFrame = g_nAIFrame;
	enemy.m_fLastSeen = g_fAITime;
	creature->GetMoveVelocity(enemy.m_vVelocity);
	m_Friends[friendSlot].m_FVis[enemySlot] = {g_fAITime + m_fFVisHoldTime, value};
	if (g_fAITime > enemy.m_fEVisTime) {
		enemy.m_fEVisTime = g_fAITime + VIEW_PERIOD + RandomShare();
		for (i32 slot : m_Friends) {
			enemy.m_EVis[slot] = u8(creature->AIT_EvalVisibility(m_Friends[slot].m_pActor));
		}
	}
}

void CTAIMaster::OnEnemyStateChanged(i32 friendSlot, i32 enemySlot) {
	static constexpr ETAIParam ABOUT_STATES[] = {param_EnemyTime,    param_EnemyState,   param_RelativeEnemyState, param_AbsoluteEnemyState,
	                                             param_AvgEnemyTime, param_MaxEnemyTime, param_MinEnemyTime};
	m_nCurrentEnemy = enemySlot;
	for (ETAIParam param : ABOUT_STATES) {
		ForgetParam(*this, param);
	}
	m_nCurrentEnemy = -1;
	m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	SignalRole(friendSlot, ebrEnemyMemoryChanged);
}

// An actor's doubts only count when nothing better is known.
static bool IsStateTaken(const CTAIEnemy& enemy, i32 state, f32 time) {
	switch (enemy.m_nState) {
	case AES_TRUE: return enemy.m_nLastSeenFrame != g_nAIFrame;
	case AES_ACTUAL: return state != AES_DOUBT || time >= enemy.m_fLastSeen;
	case AES_DOUBT: return state == AES_NOT_VALID || state == AES_NOT_ACTUAL;
	case AES_NOT_ACTUAL: return state == AES_NOT_VALID;
	default: return false;
	}
}

void CTAIMaster::SetEnemyState(i32 friendSlot, i32 enemySlot, i32 state, f32 time) {
	CTAIEnemy& enemy = m_Enemies[enemySlot];
	if (state != enemy.m_nState && IsStateTaken(enemy, state, time)) {
		enemy.m_nState = state;
		OnEnemyStateChanged(friendSlot, enemySlot);
	}
}

void CTAIMaster::MarkAttacker(i32 friendSlot, CEntity* attacker) {
	static constexpr f32 RECENT = 5;
	if (attacker->m_dwType & ET_TECHNICS) {
		attacker = static_cast<CTechnics*>(attacker)->m_iDriverEnt.Get();
		if (!attacker || !(attacker->m_dwType & ET_MONSTER)) {
			return;
		}
	}
	if (const i32 slot = FindEnemyByUID(attacker->m_nUID); slot != -1) {
		m_Enemies[slot].m_fRecentTime = g_fAITime + RECENT;
	}
}

// --- Other squads

void CTAIMaster::ShareEnemies(const CTAIMaster& source) {
	for (i32 sourceSlot : source.m_Enemies) {
		const CTAIEnemy& news = source.m_Enemies[sourceSlot];
		i32 slot = FindEnemyByUID(news.m_Entity.uid);
		if (slot == -1) {
			CMonster* creature = news.GetCreature();
			slot = creature ? NewEnemy(*creature) : -1;
		} else if (m_Enemies[slot].m_fLastSeen >= news.m_fLastSeen) {
			continue;
		}
		if (slot != -1) {
			static_cast<TEnemyNews&>(m_Enemies[slot]) = news;
		}
	}
}

// --- Whom to fight

// From 0 to 1. Without a highest value the result is "unknown".
static f32 GetShareOf(f32 value, f32 highest, f32 unknown) {
	static constexpr f32 NOTHING = 0.0001f;
	return std::fabs(highest) <= NOTHING ? unknown : std::max(std::min(value, highest), 0.0f) / highest;
}

// Prefers enemies who were seen recently, who are well visible, and who are near.
f32 CTAIMaster::RateEnemyDefault() {
	static constexpr f32 TIME_WEIGHT = 35, VIEW_WEIGHT = 35, DISTANCE_WEIGHT = 30, HIGHEST = 99.9f;
	static constexpr f32 VIEW_UNKNOWN = 100 / VIEW_WEIGHT;
	const auto read = [this](ETAIParam param) { return ReadParam(*this, param, 0); };
	f32 rating = TIME_WEIGHT * (1 - GetShareOf(read(param_EnemyTime), read(param_MaxEnemyTime), 1)) +
	             VIEW_WEIGHT * GetShareOf(read(param_EnemyRoleFVis), read(param_RoleMaxFVis), VIEW_UNKNOWN) +
	             DISTANCE_WEIGHT * (1 - GetShareOf(read(param_EnemyRoleDist), read(param_RoleMaxDist), 1));
	const CTAIEnemy& enemy = m_Enemies[m_nCurrentEnemy];
	CMonster* creature = enemy.GetCreature();
	if (creature && !(creature->m_dwState & ESB_DYING) && enemy.m_fRecentTime > g_fAITime) {
		rating *= 2;
	}
	if (!(rating > 0)) {
		return 0;
	}
	rating = std::min(rating, HIGHEST);
	if (!creature || creature->IsStandingTall()) {
		rating = std::max(std::trunc(rating * 0.5f), 1.0f);
	}
	return rating;
}
