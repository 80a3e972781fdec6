// "tracedoor [hand|leg] MARKER DOOR [DOOR]": opens a door, or the two wings of one, with his hand or with a kick.
//
// He goes to the marker, faces as it does and plays the animation. At the animation's mark "trace" his limb
// begins to look for the doors. When it has touched them, the level's script opens them (DoorAutoOpen), in every frame until the
// mark "end". Nothing interrupts him.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBTraceDoor : public CTAIBaseBehavior {
public:
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool CanStop(i32 reason) override { return false; }
	bool Evaluate() override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;

private:
	// Files hold the numbers of both.
	enum Stage : u32 { APPROACH, TURN, ANIMATE, OPEN, END };
	enum Limb : u32 { HAND, LEG };

	void ReadDoor(const CVarsContainer& words, i32 index, TEntityRef& door);
	void KeepQuiet();
	void Approach();
	void Turn();
	void Animate();
	void TouchDoors(CEntity* first, CEntity* second);
	bool IsDoorHit(const CEntity& door, const CEntity* passed);
	void CallScript();

	Stage m_nStage = APPROACH;
	Limb m_nLimb = HAND;
	TEntityRef m_FirstDoor;
	TEntityRef m_SecondDoor;
	u32 m_nHits = 0;                // doors that he has touched
	bool m_bFirstHitFirst = true;   // which one that was, of two
	bool m_bTraceRequested = false; // the animation has reached the kick
	TEntityRef m_Marker;
};
