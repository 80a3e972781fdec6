// A solid object that blocks the way until it is destroyed.
#pragma once

#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

// It bursts when 1 hit point is left: it shows a damaged model, hurts everything around it, and no longer blocks the way.
class CDestructible : public CEntity {
public:
	static constexpr i32 MOST_DAMAGE_MODELS = 4;

	CDestructible();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void SetOrigin(const QVec3& position) override;
	i32 Update() override;

	CPhysicGeom m_Contact{POK_DESTRUCTIBLE, this, PBF_STATIC};
	i32 m_aDamageModels[MOST_DAMAGE_MODELS] = {};
	i32 m_nDamageModels = 0;
	i32 m_nIntactModel = -1;
	CLinkLocker m_LinkLocker;
	f32 m_fExplosionRadius = 10000;
	f32 m_fExplosionDamage = 100;
	f32 m_fExplosionPush = 10000;
	i32 m_nHitEffectId = -1;
	TMoment m_nLastHitEffectTime;
	i32 m_nDestroyEffectId = -1;

private:
	static const EventTable<CDestructible> s_Events;

	void EH_InflictDamage(CEvent* event);
	void EH_DamageModel(CEvent* event);
	void EH_DamageParms(CEvent* event);
	void EH_SetExplosionType(CEvent* event) {} // levels still set one, but it has no effect

	void LockLinks();
	void ShowDamage();
	void Destroy();
};
