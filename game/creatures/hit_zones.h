// The parts of a creature that shots distinguish.
#pragma once

#include "game/entities/entity_ref.h"

class CEntity;
class CEvent;
class CMedia;
class CPhysic;
class CRagdollPhysic;
struct CVarsContainer;
class PhysicCompositeScript;
class PhysicSystemScript;
struct TraceRequest;

enum HitZoneType : i32 {
	HZT_EMPTY,
	HZT_HEAD,
	HZT_RIGHT_ARM,
	HZT_LEFT_ARM,
	HZT_RIGHT_LEG,
	HZT_LEFT_LEG,
	HZT_NECK, // and upper torso
	HZT_TORSO,
	HZT_PHYSIC_ITEM, // a worn item that is also a physics object
	HZT_ITEM         // any other worn item
};

// One box of a zone, which turns with the model.
struct THitZoneGeom {
	QMatrix4 mOffset; // relative to the zone's tag
	QVec3 mRotation[3];
	QVec3 vPosition;
	BBox LocalBox;
};

struct THitZoneItem {
	f32 fStrength = 0; // -1 once destroyed
	i32 nSurface = 0;  // material id in bits 8 and up
	i32 nEffect = -1;
	i32 nGuardSlot = 32; // slot of the item that protects this one
};

struct THitZone {
	THitZoneGeom* pGeoms = nullptr;
	i32 nGeoms = 0;
	i32 nTag = -1;
	i32 nType = HZT_EMPTY;
	QVec3 vCentre;
	BBox Bounds;
	u32 dwItemFlags = 0;
	THitZoneItem* pItem = nullptr;
	i32 nSlot = 32;    // a worn item counts only while its owner shows this slot
	TEntityRef Physic; // the physics object that shows the item

	// Whether the item that is worn here keeps a hit of that kind from the body.
	bool Shelters(i32 mod) const;
};

// Boxes that follow the tags of the owner's model. Players, actors and their ragdolls have one set each.
class CHitZoneSet {
public:
	CHitZoneSet();
	~CHitZoneSet();

	// Makes the zones from the description of a body and the ragdoll that was made from it.
	void Build(const PhysicSystemScript& description, CRagdollPhysic* ragdoll);
	// Assigns the object to the zone of the slot that it hangs in.
	void AttachItemToZone(CPhysic* item);
	// Clips a trace against the zones. For ragdolls only worn items can be hit here.
	void TraceAgainst(TraceRequest& request, bool wornOnly);
	// Moves the boxes to the model's present pose. False when this frame has done so already.
	bool UpdateBounds();
	bool IsStale();
	bool IsZoneDamageable(i32 zone);
	// The MODF_ flag for a hit in that zone.
	u32 GetZoneMask(i32 zone);
	i32 GetZoneBodyRegion(i32 zone);
	// Wears down the worn items that a damage event has hit. Returns the zone that was hit, or null.
	const THitZone* ResolveHit(CEvent* damage);
	void SetZoneItemGuard(i32 zone, i32 slot);
	void DebugDraw();
	// Makes DebugDraw show this zone in white. Only the last marked zone of all creatures is shown.
	void MarkZone(i32 zone) const;
	void Archive(CMedia& media);
	// Saves the owner's set, or that he has none.
	static void ArchiveOwned(CMedia& media, CHitZoneSet*& zones, CEntity& owner);

	i32 m_nFrame = -1;
	THitZone* m_pZones = nullptr; // the first one stays empty
	i32 m_nZones = 0;
	CEntity* m_pOwner = nullptr;
	BBox m_Bounds;
	i32 m_nHatZone = -1;                                         // of the last thin hat
	i32 m_aNamedZones[9] = {-1, -1, -1, -1, -1, -1, -1, -1, -1}; // of the bones that are asked for by name

private:
	i32 BuildBones(const PhysicSystemScript& description, const CRagdollPhysic* ragdoll);
	i32 BuildItems(i32 firstZone, i32 capacity);
	bool IsShown(const THitZone& zone) const;
	void UpdateZone(THitZone& zone);
	void WearDownItems(const CVarsContainer& damage);
	bool KnockOffHeadgear(i32 zone, const CVarsContainer& damage);
	void WearDown(i32 zone, const CVarsContainer& damage, bool isBlast);
	void DetachZoneItem(i32 zone, const CVarsContainer& damage);
	void DeleteZones();
};
