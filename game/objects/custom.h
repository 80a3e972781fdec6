// A solid part of the level that scripts animate and move.
#pragma once

#include "game/entities/entity.h"
#include "game/objects/node_lock.h"
#include "game/physics/world/physic_geom.h"

class CCommonShadow;

// People walk on it, or climb it if it is a ladder. It can also block ways of the AI, and hold the camera of a scene.
// Damage has no effect except that the level's script is told.
class CCustom : public CEntity {
public:
	CCustom();
	~CCustom() override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	bool IsPhysicTouched() override { return GetGameTime() < m_dwTouchedUntil; }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	i32 Update() override;
	void DebugDraw() override;
	BBox* GetWorldBox() override;
	CPhysicShadow* GetMover() override;
	// Called when something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	CPhysicGeom m_Contact{POK_CUSTOM, this, PBF_STATIC};
	BBox m_bbLastBox = {};     // its place in the last update
	u32 m_nWalkers = 0;        // number of creatures on it
	TMoment m_dwGeomSyncUntil; // its geom follows it until then
	TMoment m_dwTouchedUntil;
	i32 m_nTouchDuration = 1000;   // for how many milliseconds a touch counts
	i32 m_nScriptCamRequest = -1;  // 0 ends the scene, other values begin it
	bool m_bFlyNodeLocker = false; // blocks the ways of flying creatures

private:
	static const EventTable<CCustom> s_Events;

	void EH_Active(CEvent* event);
	void EH_WalkingOn(CEvent* event);
	void EH_WalkingOff(CEvent* event);
	void EH_SetScriptCam(CEvent* event);
	void EH_LockUnlockNodes(CEvent* event) { m_NodeLock.Answer(*this, *event); }
	void EH_ForceUpdateGeom(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_Delete(CEvent*) {} // it exists as long as the level

	bool HasMoved(const BBox& box, const QVec3& place, const QEuler& before);
	void CheckSize();

	CNodeLock m_NodeLock;
	CCommonShadow* m_pShadow = nullptr;
};
