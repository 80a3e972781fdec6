// An item that can be picked up, or a crate of items.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"
#include "game/weapons/ai_item_info.h"

enum ItemBoxState : i32 { IBS_CLOSED, IBS_OPENING, IBS_OPEN, IBS_CLOSING };

// An available item is offered to everybody who touches its pick-up box. The creature's own pick-up code decides what it
// gains, and asks the item as a CAIItemInfo. A taken item is hidden. It returns after its interval, or never (0), or is
// deleted (below 0).
//
// Crates of weapons or ammunition open for a player who comes near. Their entries hang in the model's item slots with the
// same numbers, and are taken one by one. At most 251 items exist at a time.
class CItem : public CEntity, public CAIItemInfo {
public:
	static constexpr i32 MOST_ENTRIES = 15;

	CItem();
	~CItem() override;

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// Frees the whole pool, after a flush has destroyed its entities.
	static void InitPool();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void RunInitServer(const TShortString& modelName) override;
	void SetOrigin(const QVec3& position) override;
	i32 Update() override;
	void DebugDraw() override;
	BBox* GetWorldBox() override;
	void OnEnter(CEntity* other) override;
	void OnLeave(CEntity* other) override;
	void OnPickedUp(CEntity* by) override;
	const TEntityRef* GetLastActivator() override { return &m_nLastActivator; }
	void Respawn() override;
	// Whether all entries of a crate are the same weapon.
	virtual bool HasSingleWeapon();

	// --- Its description (CAIItemInfo). An item without entries has itself as its only part ---
	CAIItemInfo* GetItemInfo() override { return this; }
	i32 GetValue(i32 part) override { return m_nEntryCount ? m_aEntryAmount[part] : m_nValue; }
	bool IsPartFlagged(i32 part) override { return m_aEntryUnlimited[part]; }
	i32 GetSubType(i32 part) override { return m_nEntryCount ? m_aEntrySubType[part] : m_nSubType; }
	void SetValue(i32 value) override;
	void RemovePart(i32 part) override;
	void ClearPartBit(i32 part) override;
	u32 GetPartMask() override { return m_dwAvailableMask; }
	// Whether the crate is open for that entity.
	bool MatchesGroup(i32 index, i32 uid) override;
	i32 GetPartCount() override { return m_nEntryCount; }
	i32 GetPartSubType(i32 part) override { return GetSubType(part); }
	bool IsAvailable() override { return m_nRespawnInterval > 0; }
	const char* GetName() override { return m_PowerUpName.text; }

	CPhysicGeom m_Contact{POK_ITEM, this, PBF_STATIC};
	TMoment m_nPickedTime;       // or when the crate was closed
	TMoment m_nActivationTime;   // when it last became available
	i32 m_nRespawnInterval = -1; // milliseconds
	TMoment m_nRemovalTime;
	TEntityRef m_User;         // the player at the crate
	u32 m_dwAvailableMask = 0; // slots of a crate with entries that can still be taken
	u32 m_dwFullMask = 0;      // slots in which the model has something
	i32 m_aEntrySubType[MOST_ENTRIES] = {};
	i32 m_aEntryAmount[MOST_ENTRIES] = {};
	bool m_aEntryUnlimited[MOST_ENTRIES] = {};
	i32 m_nEntryCount = 0;
	i32 m_nBoxState = IBS_CLOSED;
	i32 m_nSingleWeaponId;
	i32 m_nPickupSound = -1;
	TEntityRef m_nLastActivator;
	TShortString m_PowerUpName;  // used for special items as well
	bool m_bPickBoxMode = false; // solid, and surrounded by a separate pick-up box
	BBox m_WorldPickBox;
	BBox m_LocalPickBox;
	bool m_bPendingPlacement = false;

private:
	static const EventTable<CItem> s_Events;

	void EH_ItemParms(CEvent* event);
	void EH_PickupSound(CEvent* event);
	void EH_StopAction(CEvent* event);
	void EH_Respawn(CEvent* event) { Respawn(); }
	void EH_Blink(CEvent* event);
	void EH_Place(CEvent* event);
	void EH_BoundBox(CEvent* event);

	bool IsCrate() const { return m_nItemType == AIT_INFINITY_WEAPON || m_nItemType == AIT_INFINITY_AMMO; }
	bool HasAnimations() const;
	bool IsIntervalOver() const { return GetGameTime() - m_nPickedTime >= u32(m_nRespawnInterval); }
	void Show(bool show);
	void MakeAvailable();
	void Offer();
	void RegisterAtAI();
	void ReadInterval(CScript& settings);
	void BecomeSolid();
	void PlaceModel();
	void ParseAttachedItems();
	bool HasAttachment(i32 slot);

	// --- Crates (item_crate.cpp) ---
	void AddEntry(CEvent* event);
	void CallNextUser();
	void Serve();
	void Refill() { m_dwAvailableMask = dwAttachedItems = m_dwFullMask; }
	void UpdateCrate();
	void FinishOpening();
	void FinishClosing();
};
