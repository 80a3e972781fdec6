// A figure that scripts control with events: it plays animations, aims, fires and bleeds.
#pragma once

#include "game/core/events/event_table.h"
#include "game/entities/entity.h"

class CWeaponScripted;

// It doesn't think or walk, and can't be killed: damage is only reported to the script.
class CScriptedActor : public CEntity {
public:
	CScriptedActor();
	~CScriptedActor() override;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	i32 Update() override;
	bool IsCreature() override { return m_bAlive; }
	i32 GetHitZoneModFlags(const QVec3& point, i32 zone) override;
	void GetAimDirection(QVec3& out) override;
	void GetAttackStartPosition(QVec3& out) override;
	i32 GetAmmo(i32 type) override { return 300; } // never runs out

private:
	void Fire();
	void Aim();
	void FindMuzzle();
	bool GetMuzzle(QMatrix4& out);

	void EH_SetAnim(CEvent* event);
	void EH_TakeWeapon(CEvent* event);
	void EH_ActorShoot(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_AttachItem(CEvent* event);
	void EH_DetachItem(CEvent* event);
	void EH_AimAt(CEvent* event);

	static const EventTable<CScriptedActor> s_Events;

	CWeaponScripted* m_pWeapon; // null only without memory
	f64 m_fShootUntil = 0;      // game seconds
	f64 m_fNextShotTime = 0;
	f32 m_fShotInterval;
	bool m_bAlive = false;
	TEntityRef m_AimTarget;
	bool m_bFireTagValid = false; // these two belong to the present frame
	QVec3 m_vFirePos;
	QVec3 m_vFireDir;
};
