#include "game/ai/behaviours/move/traveling.h"

#include <algorithm>

#include "engine/event_args.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/attack_types.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/text/text_tools.h"
#include "game/core/way_distance.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/weapon.h"

static constexpr const char* MODES[] = {"any", "normal", "enemyflag", "ownflag", "ownbase"};

void CTAIBTraveling::SetParametrs(const CVarsContainer& words) {
	ReadWord(words.GetString(1), MODES, m_eMode);
	ReadNumber(words, 2, m_fMaxDistance, 1);
}

bool CTAIBTraveling::Begin() {
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent || !SelectTarget()) {
		return End(ebrResultError);
	}
	m_dwState &= ~AIBS_FACELOOKPOINT;
	m_pActor->AIC_StandUp();
	return true;
}

// --- The item

bool CTAIBTraveling::SelectTarget() {
	static constexpr f32 LITTLE = 30, WOUNDED = 0.5f; // per cent of the stock, share of the health
	const i32 weapon = m_pActor->SelectBestWeapon(true);
	CWeapon* object = weapon == EWI_TOTAL ? nullptr : m_pActor->GetWeapon(weapon);
	if (m_eMode != ANY && m_eMode != NORMAL) {
		return false;
	}
	Need need = Need::ANYTHING;
	if (m_eMode == ANY) {
	} else if (!object || !IsWeaponPreferred(weapon, EWI_COLT)) {
		need = Need::BETTER_WEAPON;
	} else if (m_pActor->AIR_WeaponClipFilling(object->GetWeaponType()) < LITTLE) {
		need = Need::AMMUNITION;
	} else if (m_pActor->GetHealth() < WOUNDED * m_pActor->GetMaxHealth()) {
		need = Need::CARE;
	}
	return FindItem(need, weapon);
}

bool CTAIBTraveling::IsUseful(CEntity& item, Need need, i32 weapon) {
	const CAIItemInfo* info = item.IsActive() ? item.GetItemInfo() : nullptr;
	if (!info) {
		return false;
	}
	const i32 type = info->m_nItemType;
	if (type == AIT_WEAPON && need != Need::THAT_WEAPON && (m_pActor->m_dwWeaponMask & (1u << info->m_nSubType))) {
		return false; // soldiers get no ammunition from a gun that they have already
	}
	switch (need) {
	case Need::CARE: return type == AIT_HEALTH || type == AIT_ARMOR;
	case Need::BETTER_WEAPON: return type == AIT_WEAPON && (weapon == EWI_TOTAL || IsWeaponPreferred(info->m_nSubType, weapon));
	case Need::AMMUNITION: return type == AIT_WEAPON || type == AIT_AMMO;
	case Need::ANYTHING: return type != AIT_FLAG && type != AIT_BASE;
	case Need::THAT_WEAPON: return type == AIT_WEAPON && info->m_nSubType == weapon;
	}
	return false;
}

// The nearest items, in the order of their distances.
struct NearestItems {
	static constexpr i32 MOST = 7;
	struct Entry {
		f32 distance;
		CEntity* item;
	};
	Entry entries[MOST + 1];
	i32 count = 0;

	void Add(f32 distance, CEntity* item) {
		i32 place = count;
		for (; place > 0 && distance < entries[place - 1].distance; place--) {
			entries[place] = entries[place - 1];
		}
		entries[place] = {distance, item};
		count = std::min(count + 1, MOST);
	}
	const Entry* begin() const { return entries; }
	const Entry* end() const { return entries + count; }
};

// Among the items that are nearest through the rooms, chooses the one with the shortest way.
bool CTAIBTraveling::FindItem(Need need, i32 weapon) {
	NearestItems near, reachable;
	m_Target = {};
	for (i32 entry : g_pAIManager->m_Items) {
		CEntity& item = *g_pAIManager->m_Items[entry];
		if (!IsUseful(item, need, weapon) || !m_pActor->CanPickUpItem(&item, true)) {
			continue;
		}
		const f32 distance = GetWayDistance(m_pActor->origin, m_pActor->room, item.origin, item.room);
		if (distance <= m_fMaxDistance) {
			near.Add(distance, &item);
		}
	}
	for (const auto& [distance, item] : near) {
		const f32 length = PathLength(m_pActor->GetFrameNode(), item->GetFrameNode(), true);
		if (length >= 0) {
			reachable.Add(length, item);
		}
	}
	for (const auto& [length, item] : reachable) {
		m_Target = TEntityRef(item);
		if (FindNewPath(true)) {
			return true;
		}
	}
	return false;
}

bool CTAIBTraveling::IsTargetThere() const {
	const CEntity* item = m_Target.Get();
	return item && (item->m_dwState & (ESB_ACTIVE | ESB_DYING)) == ESB_ACTIVE;
}

bool CTAIBTraveling::PathNotActual(const QVec3& target) {
	return !IsTargetThere() || CTAIBaseBehavior::PathNotActual({});
}

bool CTAIBTraveling::FindNewPath(bool skipPassedNode) {
	static constexpr f32 FAR_FROM_ENEMIES = 20000;
	ReleasePath();
	CEntity* item = m_Target.Get();
	if (!item) {
		return false;
	}
	m_pMoveGoal = item->GetFrameNode();
	const CTAIMaster* squad = m_pActor->GetMaster();
	if (squad && squad->m_Enemies.GetCount() > 0) {
		TNodeSearch<TFleeToFriendMovement> search;
		search.ForbidClimbs();
		search.m_vDanger = GetDangerPoint();
		search.SetDangerCurve(50, 1);
		search.m_fNearRadius = std::min(Distance(m_pActor->origin, search.m_vDanger), FAR_FROM_ENEMIES) / 2;
		search.m_fNearWeight = 2;
		search.m_fMaxTravel = m_fMaxDistance;
		return SearchPath(search, skipPassedNode, {});
	}
	TNodeSearch<TTravelingMovement> search;
	search.ForbidClimbs();
	search.m_fMaxTravel = m_fMaxDistance;
	return SearchPath(search, skipPassedNode, {});
}

// --- Going there

bool CTAIBTraveling::Evaluate() {
	if (m_eMode == OBTAINED) {
		return End(ebrGoalReached);
	}
	ChooseGait();
	InvalidateNodeDistance();
	if (m_pPath) {
		PassNode();
	}
	if (HasArrived() && !m_pActor->AIR_ProcessAttacking() && !m_pActor->AIR_ProcessReloading()) {
		return OnTargetReached();
	}
	if (PathNotActual({})) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (m_pCurrent == m_pMoveGoal && IsTargetThere()) {
			m_pCurrent = nullptr;
		}
		if (m_pCurrent && !SelectTarget()) {
			return End(ebrPathNotFound);
		}
	}
	UpdateMovement();
	return WalkAndShoot();
}

void CTAIBTraveling::ChooseGait() {
	if (m_pActor->CalcMoveType() != EMT_MOVE_ALTERNATIVE) {
		m_pActor->AIC_MoveType(!m_pActor->AIR_LastEnemyTrue() && IsLongRun() ? EMT_MOVE_RUSH : EMT_MOVE_RERUN);
	}
}

// The path has ended. If he is busy now, he takes the item afterwards.
bool CTAIBTraveling::HasArrived() const {
	return m_pPath && !m_pCurrent && (m_pPrevious == m_pMoveGoal || m_pActor->GetFrameNode() == m_pMoveGoal);
}

bool CTAIBTraveling::CanTakeTarget() {
	static constexpr f32 REACH = 1000;
	CEntity* item = m_Target.Get();
	return item && (item->m_dwType & (ET_ITEM | ET_PHYSICITEM)) && !(item->m_dwState & ESB_DYING) &&
	       VectorLength(BBoxDistanceVector(*m_pActor->GetWorldBoxCached(), *item->GetWorldBoxCached())) <= REACH &&
	       m_pActor->CanPickUpItem(item, false);
}

bool CTAIBTraveling::TakeTarget() {
	CEntity* item = CanTakeTarget() ? m_Target.Get() : nullptr;
	if (!item) {
		return End(ebrResultError);
	}
	m_eMode = OBTAINED;
	if (!m_pActor->PickUpItem(item, false)) {
		return End(ebrResultError);
	}
	item->OnPickedUp(m_pActor);
	return End(ebrGoalReached);
}

void CTAIBTraveling::SignalObtainItem(CEntity* item) {
	if (TEntityRef(item) == m_Target) {
		m_eMode = OBTAINED;
	}
	CTAIBaseBehavior::SignalObtainItem(item);
}

// --- Debugging and saving

TText CTAIBTraveling::GetDebugInfo() {
	return MakeText("%s\n%s\n%s", CTAIBaseBehavior::GetDebugInfo().text, GetDirectionName(m_eMoveDir),
	                m_eMode < std::size(MODES) ? MODES[m_eMode] : "<unknowmode>");
}

void CTAIBTraveling::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fMaxDistance);
	media.Archive(m_fReserved);
	ArchiveUidFirst(m_Target, media);
	media.Archive(m_eMode);
}
