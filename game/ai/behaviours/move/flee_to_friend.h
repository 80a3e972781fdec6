// "fleetofriend [DISTANCE]": runs along a safe way to the nearest friend of another squad, and tells him about his enemies.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBFleeToFriend : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	bool FindFriend();
	bool IsOtherSquadsFriend(CEntity& entity) const;
	void RememberFriend(const CEntity& other);
	f32 GetFriendDistance() const; // to where he was last
	void StepAlongPath();
	void LookAhead();
	void PauseLookAhead();
	bool Arrive();

	f32 m_fSearchDistance = 250000; // half of it to each side; also the longest way
	f32 m_fArriveDistance = 10000;
	f32 m_fCheckTime = 0;
	TEntityRef m_Friend;
	i32 m_nFriendRoom = -1;
	QVec3 m_vFriendPos;
	f32 m_fStraightMin = 5000;
	i32 m_nRunToNode = -1; // the end of a long straight part of the path, or of the whole path; -1 for none
	f32 m_fLookAheadTime = 0;
	bool m_bIsProtected = false;
};
