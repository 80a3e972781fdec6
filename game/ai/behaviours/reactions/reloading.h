// "reloading [DISTANCE] [SECONDS] [PLACE]": reloads the weapon in the safest way for which there is time.
//
// He reloads in cover within the distance, at a wall, or where he stands. With an empty weapon and an enemy close by, he
// first strikes or takes his pistol.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

struct TNavTactic;

class CTAIBReloading : public CTAIBaseBehavior {
public:
	CTAIBReloading();
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBMoveToSaferExact(u32 permission) override { return m_nState == ersMoveToSafer; }
	bool SubCondition_CTAIBContactMain(u32 permission) override;
	bool SubCondition_CTAIBPistolUse(u32 permission) override;
	void OnSubBehaviorStart() override;
	void OnSubBehaviorFailed(u32 result) override;
	void RestoreAfterSubBehavior() override;
	TText GetDebugInfo() override;
	bool ChangeGoal() override;

private:
	// Files hold the numbers.
	enum State : u32 {
		ersNone,
		ersMoveToSafer,
		ersReload,
		ersWaitWeapon,            // waits until the weapon can be loaded
		ersWaitWeaponOnAnimSafer, // the same at a wall
		ersReloadOnAnimSafer,
		ersMelee,
		ersPistol
	};

	bool IsAtWall() const { return m_nState == ersWaitWeaponOnAnimSafer || m_nState == ersReloadOnAnimSafer; }
	bool CanGoToCover() const;
	bool HasWallPoses() const;
	bool CanSwitchToPistol() const;
	bool CanMelee(bool isStraight);
	void ChooseStateWithoutCover();
	void GoToCover();
	void StayHere(); // at a wall if there is one
	void EnterWallCover();
	void PlayWallAnimation();
	i32 FindCoverTactic(const TNavNode& node);
	void TakeCover();
	void GoOnAfterMelee(u32 result);

	bool WatchSubBehavior();
	void WatchPistol();
	void WatchMelee();
	bool HasMovedTooLong() const;
	bool HasNothingToLoad() const;
	void StartReload();
	void FaceWhileReloading();
	void TurnToWall();
	const TNavTactic* GetTactic() const;
	void EndPosture();

	State m_nState = ersNone;
	f32 m_fReserved = 0; // unused, but saved
	bool m_bMayDuck = true;
	bool m_bAbort = false;
	bool m_bWasEmpty = false;
	bool m_bCheckMelee = true;
	f32 m_fTimeLimit = 60; // for the way to cover
	f32 m_fStateTime = 0;
	f32 m_fCoverDistance = -1; // below 0 the actor's own
	QVec3 m_vPlace;
	f32 m_fMeleeReturnTime = 0;
	f32 m_fMeleeFactor = 1;
	f32 m_fNextCoverSearch = 0;
	TNavNode* m_pCoverNode = nullptr;
	i32 m_nTactic = -1;
	bool m_bHasPistol = false;
	u32 m_nWeaponId = 0;
};
