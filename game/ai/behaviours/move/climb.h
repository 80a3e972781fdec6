// "climb TO FROM": climbs over one link of the navigation graph, from node to node.
//
// Only one actor climbs at a time. The next one waits, and fights in the meantime. The animation does the climbing. Its
// events tell when the actor is at the top, and when he has arrived.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBClimb : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override { return false; }
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers.
	enum ClimbState : u32 {
		eWaitOccupied,
		eExact,
		eAiming,
		eClimbing,
		eBeginStand,
		eStanding,
		eEnd,
		eWaiting // for an attack or a reload to end
	};
	struct ClimbAnimations;

	bool FindLink();
	const ClimbAnimations& GetAnimations() const;
	bool IsFromNodeHeldByClimber();
	void ClaimFromNode();
	void WaitForClimber();
	void GoToFromNode();
	void TurnToFarNode();
	void PlaceAtFootsteps();
	bool WalkToFarNode(); // false when he is there

	TNavNode* m_pFromNode = nullptr;
	i32 m_nToNode = -1;
	TNavLink* m_pClimbLink = nullptr;
	ClimbState m_eClimbState = eExact;
	QVec3 m_vClimbPoint;
	TKept<bool> m_IgnorePhysic;
};
