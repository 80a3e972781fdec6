// A solid part of the level that scripts animate and move.
#pragma once

#include "game/entities/entity.h"
#include "game/objects/node_lock.h"
#include "game/physics/world/physic_geom.h"

class CCommonShadow;

// People walk on it, or climb it if it is a ladder. It can also close ways of the AI and lead a scene's camera. What hurts it
// only tells the level's script.
class CCustom : public CEntity {
public:
	CCustom();
	~CCustom() override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	bool IsPhysicTouched() override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	i32 Update() override;
	void DebugDraw() override;
	BBox* GetWorldBox() override;
	CPhysicShadow* GetMover() override;
	// Something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	CPhysicGeom m_Contact{POK_CUSTOM, this, PBF_STATIC};
	BBox m_bbLastBox = {};     // where it was in the update before
	u32 m_nWalkers = 0;        // who stand on it
	u32 m_dwGeomSyncUntil = 0; // game milliseconds; its geom follows it until then
	u32 m_dwTouchedUntil = 0;
	i32 m_nTouchDuration = 1000;   // milliseconds that a touch counts
	i32 m_nScriptCamRequest = -1;  // 0 ends the scene, others begin it
	bool m_bFlyNodeLocker = false; // closes the ways of those who fly

private:
	static const EventTable<CCustom> s_Events;

	void EH_Active(CEvent* event);
	void EH_WalkingOn(CEvent* event);
	void EH_WalkingOff(CEvent* event);
	void EH_SetScriptCam(CEvent* event);
	void EH_LockUnlockNodes(CEvent* event) { m_NodeLock.Answer(*this, *event); }
	void EH_ForceUpdateGeom(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_Delete(CEvent*) {} // it stays for the whole level

	bool HasMoved(const BBox& box, const QVec3& place, const QEuler& before);
	void CheckSize();

	CNodeLock m_NodeLock;
	CCommonShadow* m_pShadow = nullptr;
};
