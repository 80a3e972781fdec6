// "fleefromprojectile": gets out of the way of a grenade or shell.
//
// He runs to cover, or throws himself down with his back to it until the danger is over. If he has run and found no cover,
// he ducks for a while. Nothing can interrupt him.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBFleeFromProjectile : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	bool CanStop(i32 reason) override { return false; }
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	// Looks for cover. Even without it m_pMoveGoal may name a place that is far enough.
	bool ChangeGoal() override;
	// A way that only leads away.
	bool FindNewPath(bool skipPassedNode) override;
	bool PathNotActual(const QVec3& target) override;

private:
	// Files hold the numbers.
	enum State : u32 {
		RUN, // simply runs away
		DONE,
		FALL,
		GET_UP,
		GETS_UP,
		TURN, // before he falls
		SETTLE,
		TO_COVER,
		WAIT, // ducked
		FAILED,
		END
	};

	bool Track(i32 record);
	bool IsTracked() const;
	bool CanDive();
	bool PrepareGoal();
	bool PlanToGoal();
	bool StartRun();
	bool IsOver();
	bool Dive();
	void TurnBack();
	void BeginSettling();
	bool RunToCover();
	bool PlanAgain();
	bool SettleInCover();
	void RunAway();
	bool FollowWayOut();
	void ShootOn();

	TNavNode* m_pSearchStart = nullptr; // the end of the way out
	f32 m_fDangerRadius = 5000;
	QVec3 m_vDangerPoint;
	i32 m_nProjectile = -1; // the actor's record of it
	EntityUid m_nProjectileUid = EntityUid::None;
	f32 m_fTimer = 0;
	f32 m_fFallYaw = 0;
	f32 m_fSettleStart = 0;
	State m_eState = RUN;
};
