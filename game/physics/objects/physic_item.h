// A dropped weapon, a medikit or another thing to pick up that rolls and falls.
#pragma once

#include "game/physics/objects/physic_item_base.h"
#include "game/weapons/ai_item_info.h"

// The creature's own pick-up code decides what it gains, and reads m_ItemInfo for this.
class CPhysicItem : public CPhysicItemBase {
public:
	CPhysicItem();
	~CPhysicItem() override;

	void Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom) override;
	void ReturnToPool() override;
	void LoadModel(const char* path) override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CPhysicItemBase>(this, event, keep); }
	i32 Update() override;
	void DebugDraw() override;
	void SetMaxHitPoints(f32 points) override { m_fMaxHitPoints = points; }
	bool IsAlwaysBlinking() override { return m_ItemInfo.m_bSecondFlag; }
	BBox* GetWorldBox() override;
	void TraceAgainst(TraceRequest& request) override;
	CAIItemInfo* GetItemInfo() override { return &m_ItemInfo; }
	void OnPickedUp(CEntity* by) override;

	struct ItemInfo final : CAIItemInfo {};
	ItemInfo m_ItemInfo;
	i32 m_nPickupSound = -1;
	TMoment m_dwPlaceTime; // own time
	BBox m_WorldPickupBox; // a creature that touches it may take the item
	BBox m_LocalPickupBox = {{-500, -500, -500}, {500, 500, 500}};
	f32 m_fMaxHitPoints;

private:
	static const EventTable<CPhysicItem> s_Events;

	void EH_ItemParms(CEvent* event) { m_ItemInfo.ReadType(event); }
	void EH_PickupSound(CEvent* event);
	void EH_BoundBox(CEvent* event);
	void EH_AlwaysBlink(CEvent* event);

	void LeaveAI();
	void ShowInCompas(i32 kind);
};
