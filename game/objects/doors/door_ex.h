// A door that moves by itself.
#pragma once

#include "game/objects/doors/door.h"
#include "game/objects/visitors.h"

enum TDoorFlags : u32 {
	DXF_AREA = 0x1,        // opens for entities in its trigger area
	DXF_SLIDES = 0x2,      // moves along the first axis of its closed frame
	DXF_TURNS = 0x4,       // turns around the third axis
	DXF_AWAY = 0x8,        // opens away from the entity that comes
	DXF_NEGATIVE = 0x10,   // opens towards negative offsets
	DXF_REVERSED = 0x40,   // has turned back on the way
	DXF_MAY_CHOOSE = 0x80, // the next opening may go in the other direction
	DXF_OPENED = 0x100,    // from the end of the opening until it is closed
	DXF_CLOSING = 0x200,
	DXF_OPENING = 0x400,
	DXF_MOVING = DXF_CLOSING | DXF_OPENING,
	DXF_MANUAL = 0x4000 // only events open and close it
};

// The direction of the closed door, which determines the shape of its trigger area.
enum TDoorStand : u8 { DST_ALONG_Z = 1, DST_ALONG_X, DST_OBLIQUE, DST_FLAT };

// Turns around its hinge, or slides. It opens for an entity that enters its trigger area, for a trigger, or for
// ET_OpenDoor. Some time after the last one has left the area, it closes. Its portals are open from the first movement
// until it is closed.
//
// closed --StartOpening--> opening --FinishMove--> opened --StartClosing--> closing --FinishMove--> closed
//                          opening <-------------Reverse------------------> closing
//
// Its times are milliseconds of its own clock. It stays awake while it moves or waits to close.
class CDoorEx : public CDoor, public CVisitedArea {
public:
	CDoorEx();

	void Archive(CMedia& media) override;
	// How slowly scripts let the doors open.
	static void ArchivePaces(CMedia& media);
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CDoor>(this, event, keep); }
	bool IsTriggered() override { return !m_aActivators.IsEmpty(); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void DebugDraw() override;
	void OnEnter(CEntity* other) override;
	void OnLeave(CEntity* other) override;
	void SetTriggered(CEntity* by, bool triggered) override;
	void OnPendingAction() override { CEntity::OnPendingAction(); }
	bool IsPassable() override { return (m_dwDoorFlags & DXF_OPENED) && !IsMoving(); }
	virtual void OnOpened() { RaiseAlarm(); }
	virtual void OnClosed() { ChangePortals(false); }
	bool IsMoving() const { return m_dwDoorFlags & DXF_MOVING; }

	u32 m_dwDoorFlags = DXF_AREA | DXF_AWAY | DXF_MAY_CHOOSE;
	u8 m_nAxisKind = 0; // a TDoorStand
	f32 m_fActionTime = 250;
	f32 m_fTimeBeforeClose = 1000; // counted from when the last entity has left
	f32 m_fMaxOpen = 90;           // degrees, or units if it slides
	TMoment m_dwActionStart;
	TMoment m_dwLastTrigger; // when it was last triggered, after which it closes by itself; long ago for never
	f32 m_fTriggerAreaWidth = 500;
	f32 m_fTriggerAreaLength = 300;
	QVec3 m_vInitialOrigin; // of the closed door
	QEuler m_aInitialAngles;
	u32 m_dwActivatorTypes = ET_ACTOR | ET_PLAYER | ET_RAGDOLL;
	f32 m_fSpare = -1; // unused, but saves must keep it
	BBox m_bbTriggerArea = {};
	f32 m_fOffset = 0; // how far it is open, between -m_fMaxOpen and m_fMaxOpen
	f32 m_fReverseFraction = 0;
	f32 m_fReverseOffset = 0;
	TMoment m_dwReverseTime;
	u32 m_nReverseCount = 0;
	u32 m_nReverseFrame = u32(-1);
	f32 m_fDurationFactor = 1; // for this opening

private:
	static const EventTable<CDoorEx> s_Events;

	void EH_OpenDoor(CEvent* event);
	void EH_RescanActivators(CEvent* event);
	void EH_SMVarChangeNotification(CEvent* event);
	void EH_RemovingFromWorld(CEvent* event) { RemoveOne(*event); }
	void EH_Hide(CEvent* event);
	void EH_ManualDoor(CEvent* event);
	void EH_TriggerParms(CEvent* event);
	void EH_FreeDoor(CEvent* event);

	// --- Settings ---
	void ReadTimesAndArea(CScript& settings);
	void ReadDirection(CScript& settings);
	void ReadOwnSounds(CScript& settings);
	void FindTriggerArea();

	// --- Who stands there ---
	bool Counts(const CEntity& entity) const override;
	void OnAppear(CEntity& newcomer) override { OnEnter(&newcomer); }
	void OnGone(const TEntityRef& entity) override;
	void SetTriggeredFlag(bool triggered) { SetBits(m_dwState, ESB_TRIGGERED, triggered); }
	void UpdateCrewed() { SetBits(m_dwState, ESB_CREWED, HasPlayerActivator()); }
	void ScanActivators();
	void OpenForArea();
	CEntity* FindInArea();
	void OnEnterClosing(const CEntity& other);

	// --- Motion (door_motion.cpp) ---
	void StartOpening(const CEntity* from);
	void StartClosing();
	void Step();
	f32 GetOpenOffset() const { return m_dwDoorFlags & DXF_NEGATIVE ? -m_fMaxOpen : m_fMaxOpen; }
	void PutAtOffset();
	void FinishMove();
	void Reverse();
	void ChooseDirection(const CEntity* from);
	f32 LocalSide(const CEntity& entity) const;
	bool SwingsToward(const CEntity& entity) const { return (LocalSide(entity) > 0) == !(m_dwDoorFlags & DXF_NEGATIVE); }
	bool IsInTheWay(const CEntity& entity) const;
	void PutDoor(const QVec3& place, const QEuler& turn);
	bool IsDueToClose() const;
	void StayAwake();
};
