// Represents an entity while the entity editor is open.
#pragma once

#include "game/entities/entity.h"

// Keeps the settings that the editor writes back into the level's script. Saved games don't include it.
class CFakeObject : public CEntity {
public:
	CFakeObject();

	void Archive(CMedia&) override {}
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void InitFromScriptTable(const CLuaValue& table) override;
	i32 Update() override;
	void DebugDraw() override;

	const char* GetEffectName() const;      // "none" without one
	const char* GetTriggerTypeName() const; // empty for no type

	u32 m_dwRealType = ET_INVALID_TYPE;
	i32 m_nEffectId = -1;
	u32 m_dwObjectMask = 0; // activators of a trigger
	i32 m_nTriggerType = -1;
	f32 m_fForce = 0; // of a charge
	f32 m_fDamage = 0;
	bool m_bSelected = false;
	bool m_bCurrent = false;

private:
	static const EventTable<CFakeObject> s_Events;

	void EH_SetAnim(CEvent* event);
	void TakeEffect(const CLuaValue& table);
};
