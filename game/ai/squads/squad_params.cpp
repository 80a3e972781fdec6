// The values that a squad keeps for its decisions.
#include <algorithm>

#include "game/ai/ai_manager.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"

// --- Reading and forgetting

static f32 ReadForFriend(CTAIMaster& squad, i32 slot, ETAIParam param) {
	squad.m_nCurrentFriend = slot;
	const f32 value = ReadParam(squad, param, 0);
	squad.m_nCurrentFriend = -1;
	return value;
}

f32 CTAIMaster::GetRoleParam(i32 slot) {
	return ReadForFriend(*this, slot, param_RoleMinDistToFriend);
}

f32 CTAIMaster::GetRoleAvgDistToFriend(i32 slot) {
	return ReadForFriend(*this, slot, param_RoleAvgDistToFriend);
}

f32 CTAIMaster::GetRoleMaxDistToFriend(i32 slot) {
	return ReadForFriend(*this, slot, param_RoleMaxDistToFriend);
}

void CTAIMaster::ForgetVariables() {
	ForgetParam(*this, param_NormalVariable);
	ForgetParam(*this, param_Variable);
}

void CTAIMaster::InvalidateRoleAmmo(i32 slot) {
	static constexpr ETAIParam ABOUT_AMMO[] = {param_AvgAmmoFilling,
	                                           param_MaxAmmoFilling,
	                                           param_MinAmmoFilling,
	                                           param_AvgClipAmmoFilling,
	                                           param_MaxClipAmmoFilling,
	                                           param_MinClipAmmoFilling,
	                                           param_AvgAmmo,
	                                           param_MaxAmmo,
	                                           param_MinAmmo,
	                                           param_RoleAmmo,
	                                           param_RoleAmmoFilling,
	                                           param_RoleClipAmmo,
	                                           param_RoleClipAmmoFilling,
	                                           param_RoleCurrentAmmo,
	                                           param_RoleCurrentAmmoFilling,
	                                           param_RoleCurrentClipAmmo,
	                                           param_RoleCurrentClipAmmoFilling};
	m_nCurrentFriend = slot;
	for (ETAIParam param : ABOUT_AMMO) {
		ForgetParam(*this, param);
	}
	m_nCurrentFriend = -1;
}

// --- Handles

static void BindBlock(TAIParamBlockRef& block, TAIParamScope scope) {
	for (i32 row = 0; block.handles && row < TAI_PARAM_COUNT; row++) {
		const TAIParamInfo& param = TAIParamTable[size_t(row)];
		if (param.scope == scope) {
			InitParamHandle(block.handles[param.scopeIndex], row);
		}
	}
}

// A member takes the slot: it begins without values.
static void InitBlock(TAIParamBlockRef& block, CParamBlockPool& pool, TAIParamScope scope, i32 handles) {
	if (!block.handles) {
		block = pool.Alloc();
		BindBlock(block, scope);
		return;
	}
	for (i32 i = 0; i < handles; i++) {
		const TAIParamHandle& handle = block.handles[i];
		if (handle.values) {
			std::fill_n(handle.values, TAIParamTable[handle.row].slots, TAIParamValue{});
		}
	}
}

void CTAIMaster::InitEnemyParamBlock(i32 slot) {
	InitBlock(m_EnemyParamBlocks[slot], g_MasterPool.m_EnemyBlocks, TAIParamScope::Enemy, ENEMY_PARAM_COUNT);
}

void CTAIMaster::InitRoleParamBlock(i32 slot) {
	InitBlock(m_RoleParamBlocks[slot], g_MasterPool.m_FriendBlocks, TAIParamScope::Role, ROLE_PARAM_COUNT);
}

void CTAIMaster::BindAllParamHandles() {
	BindBlock(m_GlobalParamBlock, TAIParamScope::Squad);
	for (TAIParamBlockRef& block : m_RoleParamBlocks) {
		BindBlock(block, TAIParamScope::Role);
	}
	for (TAIParamBlockRef& block : m_EnemyParamBlocks) {
		BindBlock(block, TAIParamScope::Enemy);
	}
}

static void ReleaseHandles(TAIParamBlockRef& block, i32 handles) {
	for (i32 i = 0; block.handles && i < handles; i++) {
		ReleaseParamHandle(block.handles[i]);
	}
}

void CTAIMaster::ReleaseAllParamHandles() {
	ReleaseHandles(m_GlobalParamBlock, SQUAD_PARAM_COUNT);
	for (TAIParamBlockRef& block : m_RoleParamBlocks) {
		ReleaseHandles(block, ROLE_PARAM_COUNT);
	}
	for (TAIParamBlockRef& block : m_EnemyParamBlocks) {
		ReleaseHandles(block, ENEMY_PARAM_COUNT);
	}
}

// --- Another brain

void CTAIMaster::RebindBrain() {
	DropTemplate();
	m_nStep = -1;
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_nIssuedCommand = -1;
	}
	BindAllParamHandles();
	m_nRequestedType = std::max(g_pAIManager->m_Brain.FindMonsterType(m_szTypeName), 0);
	TakeRequestedType();
	m_dwMasterFlags |= MSF_DECIDE;
}

// Squads that sleep hold values, too.
void ReleaseMasterHandles() {
	g_MasterPool.ForEach([](CTAIMaster& master) { master.ReleaseAllParamHandles(); });
}

void RebindMasters() {
	g_MasterPool.ForEach([](CTAIMaster& master) { master.RebindBrain(); });
}
