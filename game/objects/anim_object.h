// An object that only plays animations.
#pragma once

#include "game/entities/entity.h"

// Both of its animation channels play the same animation. It neither moves nor collides.
class CAnimObject : public CEntity {
public:
	CAnimObject();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;

private:
	static const EventTable<CAnimObject> s_Events;

	void EH_SetAnim(CEvent* event);
};

// --- Shared with the editor's placeholders ---

// Replaces CEntity::Update: handles events and the animation, nothing else.
void UpdateAnimatedOnly(CEntity& entity);
// Handles ET_SetAnim for both channels. The name must match exactly.
void SetBothAnimations(CEntity& entity, const CEvent& event);
