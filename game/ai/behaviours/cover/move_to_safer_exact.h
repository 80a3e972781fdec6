// "movetosaferexact 1 PLACE|0 NAME [LEAST DISTANCE] [RESERVED] [MODE] [SEARCH]": runs to the next cover near a place, and
// exactly onto it.
//
// The mode tells the purpose: "movetowallsafer", "movetoducksafer", "movetolowsafer", "reload" or "movetowaiting". If
// somebody else takes the cover, he chooses another one.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class TNearTPMovement;

class CTAIBMoveToSaferExact : public CTAIBaseBehavior {
public:
	CTAIBMoveToSaferExact();
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBThrowGrenade(u32 permission) override { return false; }
	TText GetDebugInfo() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers of both.
	enum State : u32 { MOVE_TO_SAFER, EXACT_MOVE };
	enum Mode : u32 { WALL, DUCK, LOW, RELOAD, WAITING };

	void ChooseWantedTactics();
	i32 FindCoverTactic(const TNavNode& node);
	bool IsFreeCover(const TNavNode& node);
	bool SearchCover(bool isFirst);
	TNavNode* SearchNear();
	TNavNode* SearchOnward();
	void SetBounds(TNearTPMovement& search, f32 factor);
	void TakeModeOf(const TNavNode& node);
	bool ReachCover();
	bool KeepCover();
	bool MoveToCoverStep();
	bool PlanAgain();
	void ChooseMoveType();
	bool StepOntoCover();
	void TakePosture();

	QVec3 m_vPlace;
	State m_nState = MOVE_TO_SAFER;
	f32 m_fReserved = 40000;     // unused, but saved
	bool m_bSearchAtOnce = true; // otherwise he first tries the node at the place
	f32 m_fStateTime = 0;
	f32 m_fMinDistance = 0;
	Mode m_nMode = WALL;
	u32 m_nWantedTactics = 0;
	u32 m_nRefusedTactics = 0;
	f32 m_fGiveUpTime = -1;
};
