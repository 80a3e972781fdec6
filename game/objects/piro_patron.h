// An explosive charge that a trigger or an event sets off.
#pragma once

#include "game/entities/entity.h"

// It hurts everything that touches it, and pushes it in the charge's own direction. With "tnt" it hurts everything within
// the length of its box's longest side, and pushes it away. It can be set off any number of times.
class CPiroPatron : public CEntity {
public:
	CPiroPatron();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void InitFromScriptTable(const CLuaValue& table) override;
	i32 Update() override;
	void SetTriggered(CEntity* by, bool triggered) override;

	void SetEffect(const char* name);
	const char* GetEffectName() const;
	void Fire();

	f32 m_fDamage = 0;
	f32 m_fPushForce = 3000;
	i32 m_nEffect = -1;
	u32 m_dwFlags = 0; // PPF_TNT

private:
	enum Flags : u32 { PPF_TNT = 0x4 };

	static const EventTable<CPiroPatron> s_Events;

	void EH_Detonate(CEvent* event) { Fire(); }
	void EH_StopEffect(CEvent* event);

	void ShowEffect();
	void DamageTouching();
	void PushTouching();
	void Push(CEntity& target);
};
