// "camp [RADIUS] [LEAST_WAY] [ENEMY_WAY] [WAIT] [ATTACK] [REPEAT] [LOOK] [four weights] [DEGREES]": waits at a camper point
// for an enemy who has to pass it, and fights him when he comes. Reports what happens, and ends only when it fails.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBCamp : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	TText GetDebugInfo() override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers.
	enum State : u32 { MOVE, WAIT, ATTACK };
	static constexpr i32 MOST_CANDIDATES = 64;
	struct Candidate {
		TNavNode* node = nullptr;
		i32 tactics = 0; // that count, of the node's
		f32 way = 0;     // to it, along the graph
		f32 away = 0;    // cosine between the direction to it and that away from the enemy
	};
	struct Choice;

	void NormalizeWeights();
	bool IsFree(const TNavNode& node) const;
	i32 CollectCandidates(Candidate* candidates) const;
	void ScoreCamperPoints(Choice& best, const Candidate& candidate) const;
	bool FindEnemyApproach(const TNavNode& node, f32 walked, QVec3* comesFrom) const;

	bool MoveStep();
	void EnterWait();
	bool WaitStep();
	void LookOut();
	void AttackStep();
	bool TellWhenOver(f32& end);

	State m_eCampState = MOVE;
	i32 m_nTactic = -1;   // tactic of m_pMoveGoal
	f32 m_fWaitTime = 15; // seconds until he waits, then AI time
	f32 m_fAttackTime = 5;
	f32 m_fAttackEnd = 0; // AI time
	f32 m_fConeCos = 180; // round the direction away from the enemy: degrees until he begins, then their cosine
	f32 m_fSearchRadius = 50000;
	f32 m_fMinDistance = 5000;
	f32 m_fMinEnemyPath = 10000;
	f32 m_fRepeatTime = 1; // between two reports that the time is over

	// --- What counts against a point ---
	f32 m_fWeightDistance = 0.2f; // the way to it
	f32 m_fWeightFacing = 0.2f;   // looking elsewhere than where the enemy comes from
	f32 m_fWeightLead = 0.3f;     // how much of his way the enemy goes meanwhile
	f32 m_fWeightAway = 0.3f;     // lying away from the enemy
};
