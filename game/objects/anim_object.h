// An object that only plays animations.
#pragma once

#include "game/entities/entity.h"

// Both its animation channels play the same. It neither moves nor collides.
class CAnimObject : public CEntity {
public:
	CAnimObject();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;

private:
	static const EventTable<CAnimObject> s_Events;

	void EH_SetAnim(CEvent* event);
};

// --- What the editor's placeholders do likewise ---

// In place of CEntity::Update: events and animation, nothing else.
void UpdateAnimatedOnly(CEntity& entity);
// ET_SetAnim on both channels; it needs exactly the name.
void SetBothAnimations(CEntity& entity, const CEvent& event);
