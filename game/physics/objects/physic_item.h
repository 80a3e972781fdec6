// A dropped weapon, a medikit or another thing to pick up that rolls and falls.
#pragma once

#include "game/ai/ai_item_info.h"
#include "game/physics/objects/physic_item_base.h"

class CPhysicItem : public CPhysicItemBase {
public:
	CPhysicItem();

	void TraceAgainst(TraceRequest& request) override;
	CAIItemInfo* GetItemInfo() override { return &m_ItemInfo; }

	struct ItemInfo final : CAIItemInfo {};
	ItemInfo m_ItemInfo;
};
