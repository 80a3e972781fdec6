// A door that is opened and closed by animations.
//
// One more setting of doors takes:
// - a line in ReadPropertiesFromScript: in CDoor for all doors, in CDoorEx for doors that move by themselves
// - for a setting in a member of its own, a line in Archive, after which older saves no longer load
//   (engine/stream/media.h); flags in m_dwState are saved already
// - its row in data/ENTITIES.md
//
// One more kind of door is a class of entities (see entities/entity.h) that derives from CDoor. Its type must also be added
// beside ET_DOOREX: in the masks of entity_types.h, and in door_sounds.cpp, physic_geom.cpp, nav_trace.cpp, hearing.cpp and
// line_of_fire.cpp.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CCommonShadow;

// Scripts play its animations with ET_SetAnim, and announce with ET_OpenDoor that it is open. While it is open or hidden,
// it keeps its portals to other rooms open. The portals' counters decide which rooms are active, and the entity manager
// saves them.
class CDoor : public CEntity {
public:
	static constexpr i32 MOST_PORTALS = 4;

	CDoor();
	~CDoor() override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void DebugDraw() override;
	BBox* GetWorldBox() override;
	CPhysicShadow* GetMover() override;
	void OnPendingAction() override;
	// Called when something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	// --- For the AI's movers ---
	// Whether somebody can go through now.
	virtual bool IsPassable() { return (IsOpened() && IsAnimDone()) || (dwFlags & EF_NOT_COUNTED); }
	void FollowWithGeom(u32 milliseconds);
	// Only one mover may pass at a time. A mover near the door that gets false must wait. Ask in each frame. Who has waited
	// long comes before those who are nearer.
	bool RequestPassage(const CEntity* mover, bool hasWaited = false);

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_pModel ? GetModelReach() : m_WorldBox; }

	CPhysicGeom m_Contact{POK_DOOR, this, PBF_STATIC};
	i32 m_nOpenSound = -1;
	i32 m_nCloseSound = -1;
	i32 m_aPortals[MOST_PORTALS] = {-1, -1, -1, -1};
	i32 m_nPortals = 0;
	TMoment m_dwGeomSyncUntil; // its geom follows it until then
	TMoment m_dwTouchedUntil;
	i32 m_nForcedTriggeredTimeDelta = 1000; // for how many milliseconds a touch counts
	TEntityRef m_nPasser;                   // the mover that may pass
	f32 m_fPassGrantEnd = 0;                // AI time
	f32 m_fPassRadius = 0;                  // around the centre; movers within it must ask
	QVec3 m_vCentre;

protected:
	static constexpr f32 PASS_RADIUS = 2500;

	// Opens or closes each portal.
	void ChangePortals(bool open);
	// Lets soldiers hear that it has opened.
	void RaiseAlarm();
	void PlayDoorSound(i32 sound);
	void FollowModel();

private:
	static const EventTable<CDoor> s_Events;

	void EH_OpenDoor(CEvent* event);
	void EH_LockDoor(CEvent* event);
	void EH_ForceUpdateGeom(CEvent* event) { FollowWithGeom(100); }
	void EH_Hide(CEvent* event);
	void EH_Delete(CEvent* event);
	void EH_SetAnim(CEvent* event);

	void ReadPortals(CScript& settings);

	CCommonShadow* m_pShadow = nullptr;
	bool m_bAnimating = false; // an event has started an animation that hasn't ended
};
