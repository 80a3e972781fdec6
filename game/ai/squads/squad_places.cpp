// The places of a squad.
#include <cstdio>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/way_distance.h"

// --- How far it is to where the squad began

f32 TAIMemberStats::CalcDistToBase(CEntity* entity, const CTAIMaster& master) {
	static constexpr f32 PERIOD = 0.5f;
	if (entity && m_fDistToBaseTime <= g_fAITime) {
		m_fDistToBaseTime = g_fAITime + PERIOD;
		m_fDistToBase = GetWayDistance(master.m_vBase, master.m_nBaseRoom, entity->origin, entity->room);
	}
	return m_fDistToBase;
}

f32 CTAIFriend::GetDistToBase(const CTAIMaster& master) {
	return CalcDistToBase(m_pActor, master);
}

f32 CTAIEnemy::GetDistToBase(const CTAIMaster& master) {
	return CalcDistToBase(GetCreature(), master);
}

// --- Centres

template <class List, class GetPosition>
static void UpdateCenter(TGroupCenter& center, const List& members, GetPosition getPosition) {
	static constexpr f32 PERIOD = 0.5f;
	center = {};
	center.refreshTime = g_fAITime + PERIOD;
	if (members.GetCount() == 0) {
		return;
	}
	for (i32 slot : members) {
		center.pos += getPosition(members[slot]);
	}
	center.pos *= 1.0f / f32(members.GetCount());
	for (i32 slot : members) {
		center.radius = std::max(center.radius, Distance(center.pos, getPosition(members[slot])));
	}
}

void CTAIMaster::UpdateFriendGroupCenter() {
	UpdateCenter(m_FriendCenter, m_Friends, [](const CTAIFriend& member) { return member.m_pActor->origin; });
}

void CTAIMaster::UpdateEnemyGroupCenter() {
	UpdateCenter(m_EnemyCenter, m_Enemies, [](const CTAIEnemy& enemy) { return enemy.m_vPos; });
}

TNavNode* CTAIMaster::GetGroupCenterNode() {
	if (m_FriendCenter.refreshTime < g_fAITime) {
		UpdateFriendGroupCenter();
	}
	return g_pGroundNodes ? g_pGroundNodes->FindNode(m_FriendCenter.pos) : nullptr;
}

void CTAIMaster::SetBasePoint() {
	if (m_nSeniorFriend != -1) {
		const CActor& senior = *m_Friends[m_nSeniorFriend].m_pActor;
		m_vBase = senior.origin;
		m_nBaseRoom = senior.room;
	}
}

void CTAIMaster::ForgetNodes() {
	m_pGroupNode = nullptr;
	m_GroupNodeStats = {};
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_NodeStats = {};
	}
	for (i32 slot : m_Enemies) {
		m_Enemies[slot].m_pNode = nullptr;
		m_Enemies[slot].m_NodeStats = {};
	}
	std::fill(std::begin(m_NodeUse), std::end(m_NodeUse), u8(0));
}

// --- Where the squad's paths lead

void CTAIMaster::DrawNodeUse() {
	static constexpr u32 COLOUR = 0xFFFFFF00;
	static constexpr f32 RAISE = 800;
	IScreenText* text = gm->GetHostServices()->pScreenText;
	if (!text || !g_pGroundNodes || !g_pGroundNodes->loaded) {
		return;
	}
	text->SetColor(COLOUR);
	for (i32 node = 0; node < g_pGroundNodes->nodeCount; node++) {
		if (m_NodeUse[node]) {
			const QVec3& at = g_pGroundNodes->nodes[node].pos;
			text->PrintAt3D(at.x, at.y + RAISE, at.z, "%d", m_NodeUse[node]);
		}
	}
}

const char* CTAIMaster::DumpNodeUse() {
	static char text[8192];
	size_t length = 0;
	text[0] = 0;
	for (i32 node = 0; node <= MAX_NODES && length < sizeof(text); node++) {
		if (m_NodeUse[node]) {
			length += size_t(std::snprintf(text + length, sizeof(text) - length, "%d:%d ", node, m_NodeUse[node]));
		}
	}
	return text;
}
