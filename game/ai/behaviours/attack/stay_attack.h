// The base of the behaviours that fight from where they are: they stand and shoot for a while, go to another place at about the same
// distance, stand again, and so on. A bad place is left at once. Where there is no other place, "attacktoposition" goes to the enemy.
//
// All of them take the same parameters: "[STAY] [TRAVEL] [DISTANCE] [SECONDS] [ITEM DISTANCE]", of which the first two are weights.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CMonster;

class CTAIBStayAttack : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	TText GetDebugInfo() override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override { return m_nState == APPROACH; }
	void OnSubBehaviorStart() override;
	void RestoreAfterSubBehavior() override;
	bool FindNewPath(bool skipPassedNode) override;

protected:
	// Files hold the numbers.
	enum State : u32 {
		CHOOSE,
		STAY,
		TRAVEL,
		APPROACH // the place is bad, there is no other one, but the enemy can be reached
	};

	// --- Overridden by the different kinds ---
	virtual void ProcessStay();
	virtual bool SuppressAutoReload() { return true; }
	virtual void SetMoveType(i32 type);
	virtual bool CanHitEnemyFromHere() { return m_bFireLineBlocked && CanReachEnemy(); } // by walking to him
	virtual bool IsLookingToWall();                                                      // while in cover

	void SelectState(State forced = CHOOSE);
	bool LeaveBadPlace();
	void FaceEnemyOrLookPoint();
	bool CurrentPositionIsBad();

	State m_nState = CHOOSE;
	f32 m_flNextAction = 0; // AI time at which the state ends
	f32 m_fLastShotTime = -1e20f;
	f32 m_fItemCheckTime = 0;
	f32 m_fItemDistance = 20000;
	bool m_bItemSearchFailed = false;
	bool m_bNoMove = false;

private:
	struct PlaceTrace {
		QVec3 end, offset;
		BBox box;
		bool isExact = false;
	};

	static f32 Between(f32 low, f32 high); // at random
	bool IsTravelOver();
	void ProcessTravel();
	void CheckPosition(); // while he approaches
	void StayFor(f32 seconds);
	void TravelAlongPath();
	bool CanShootDucked();
	void StepOutOfFriend();
	bool StepOutOf(const CMonster& other);
	void StepToParapet();
	bool CanStepTo(const QVec3& place);
	bool IsFriendInLine() const;
	bool IsPersonInLine() const;
	bool IsFireLineBlocked();
	bool IsPitchPossible();
	bool GetPlaceTrace(PlaceTrace& trace) const;
	PlaceTrace GetExactTrace(CEntity& enemy) const;
	bool SearchPlace(f32 distance, bool roams, const PlaceTrace* trace, f32 mostAside = 3000);
	bool FindLineOfFire();
	bool IsBesieging();
	bool CanReachEnemy();
	bool FindWallStepAwayPath();
	void Fail();

	f32 m_fFindFailTime = 0; // he stays until this time
	QVec3 m_vStart;          // where he last set off
	f32 m_fTravelDistance = 10000;
	f32 m_fWatchTime = 0; // how long a besieger watches the house from the place to which he goes
	f32 m_fStateDuration = 0;
	f32 m_fEndTime = 1e30f;
	i32 m_nStayWeight = 5;
	i32 m_nTravelWeight = 5;
	f32 m_fBadPositionForceTime = -1e20f; // every place counts as bad until this time
	f32 m_fWallTraceTime = 0;
	f32 m_fFriendInLineTime = -1e20f; // when a friend last kept him from shooting
	bool m_bFireLineBlocked = false;  // result of the last test
	TKept<bool> m_NoClimb;            // while he approaches he doesn't climb
};
