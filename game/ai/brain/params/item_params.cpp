// Items around the squad's current friend.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/ai/squads/tai_master.h"
#include "game/weapons/ai_item_info.h"

// The kinds of items that brains ask for.
static constexpr struct {
	i32 type;
	bool needsZeroValue; // the value of flags and bases is their team
} ITEM_KINDS[] = {
	{AIT_HEALTH, false}, {AIT_ARMOR, false}, {AIT_WEAPON, false}, {AIT_AMMO, false}, {AIT_POWERUP, false},
	{AIT_FLAG, true},    {AIT_BASE, true},   {AIT_FLAG, true},    {AIT_BASE, true},
};

template <class Choose>
static f32 CountItems(CTAIMaster& master, f32 radius, Choose choose) {
	const CActor& actor = *master.m_Friends[master.m_nCurrentFriend].m_pActor;
	i32 count = 0;
	for (i32 entry : g_pAIManager->m_Items) {
		CEntity& item = *g_pAIManager->m_Items[entry];
		count += item.IsActive() && VectorLength(item.origin - actor.origin) <= radius && choose(item);
	}
	return f32(count);
}

namespace TAIParams {
// Those within the distance class, as the crow flies.
f32 RoleDetectItemsAroundCount(CTAIMaster& master, u32 radiusClass) {
	return CountItems(master, TNodeStats::BAND_RADIUS[radiusClass], [](CEntity&) { return true; });
}

// Those of the kind that the friend can also walk to: kind + 9 x distance class.
f32 RoleItemsCountAround(CTAIMaster& master, u32 argument) {
	const auto& kind = ITEM_KINDS[argument % std::size(ITEM_KINDS)];
	const f32 radius = TNodeStats::BAND_RADIUS[argument / std::size(ITEM_KINDS)];
	return CountItems(master, radius, [&](CEntity& item) {
		const CAIItemInfo* info = item.GetItemInfo();
		return info && info->m_nItemType == kind.type && (!kind.needsZeroValue || info->m_nValue == 0) &&
		       PathLengthLimited(master.m_Friends[master.m_nCurrentFriend].m_pActor->GetNearestNodeCached(), item.GetNearestNodeCached(),
		                         radius, false) >= 0;
	});
}
} // namespace TAIParams
