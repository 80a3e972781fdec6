// A door that its animations open and close.
//
// One more setting of doors takes:
// - a line in ReadPropertiesFromScript: that of CDoor for every door, that of CDoorEx for those that move themselves
// - if the door remembers it in a member of its own, a line in Archive, which ends older saves (engine/stream/media.h);
//   flags in m_dwState are saved already
// - its row in data/ENTITIES.md
//
// One more kind of door is a class of entities (entities/entity.h tells what that takes) that derives from CDoor. Its type
// also joins ET_DOOREX wherever doors are asked for: the masks in entity_types.h, and the door types in door_sounds.cpp,
// physic_geom.cpp, nav_trace.cpp, hearing.cpp and line_of_fire.cpp.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CCommonShadow;

// Scripts play its animations with ET_SetAnim, and tell with ET_OpenDoor that it is open. As long as it is open or hidden
// it holds its portals open, which join rooms: their counters decide which rooms live, and the entity manager saves them.
class CDoor : public CEntity {
public:
	static constexpr i32 MOST_PORTALS = 4;

	CDoor();
	~CDoor() override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void DebugDraw() override;
	BBox* GetWorldBox() override;
	CPhysicShadow* GetMover() override;
	void OnPendingAction() override;
	// Something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	// --- For the AI's movers ---
	// Whether one can go through now.
	virtual bool IsPassable();
	// Lets one pass at a time: who is near and gets false has to wait. To be asked in each frame.
	bool RequestPassage(const CEntity* mover);

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_pModel ? GetModelReach() : m_WorldBox; }

	CPhysicGeom m_Contact{POK_DOOR, this, PBF_STATIC};
	i32 m_nOpenSound = -1;
	i32 m_nCloseSound = -1;
	i32 m_aPortals[MOST_PORTALS] = {-1, -1, -1, -1};
	i32 m_nPortals = 0;
	u32 m_dwGeomSyncUntil = 0; // game milliseconds; its geom follows it until then
	u32 m_dwTouchedUntil = 0;
	i32 m_nForcedTriggeredTimeDelta = 1000; // milliseconds that a touch counts
	i32 m_nPasser = NO_ENTITY;              // who may pass
	f32 m_fPassGrantEnd = 0;                // AI time
	f32 m_fPassRadius = 0;                  // round the centre: who is there asks
	QVec3 m_vCentre;

protected:
	static constexpr f32 PASS_RADIUS = 2500;

	// Once for each portal.
	void ChangePortals(bool open);
	// The soldiers hear that it has opened.
	void RaiseAlarm();
	void PlayDoorSound(i32 sound);
	void FollowWithGeom(u32 milliseconds);

private:
	static const EventTable<CDoor> s_Events;

	void EH_OpenDoor(CEvent* event);
	void EH_LockDoor(CEvent* event);
	void EH_ForceUpdateGeom(CEvent* event);
	void EH_Hide(CEvent* event);
	void EH_SetAnim(CEvent* event);

	void ReadPortals(CScript& settings);

	CCommonShadow* m_pShadow = nullptr;
	bool m_bAnimating = false; // an event has started an animation that isn't done
};
