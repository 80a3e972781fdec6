// "wallsafer [wait|noexit] [MARKER]": hides behind the edge of a wall, looks round it, and shoots and throws from there.
//
// With "wait" he expects an enemy from the direction of the marker (an entity's index). With "noexit" he stays even when
// the place is no longer any use. wall_safer.cpp contains his place and his frame, wall_safer_states.cpp what he does in
// each state, and wall_safer_dangers.cpp the events that make him change it.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

struct TNavTactic;

class CTAIBWallSafer : public CTAIBaseBehavior {
public:
	CTAIBWallSafer();
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override { return false; }
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override { return m_eState == FLIGHT; }
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override;
	bool SubCondition_CTAIBMoveToSaferExact(u32 permission) override { return m_eState == MOVE_TO_WALL_BY_BEHAVIOR && !m_bApproachFailed; }
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override; // may change his state: never ask only to know
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	f32* GetTimeToSave() override { return &m_fExposedSince; }
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void OnSubBehaviorStart() override;
	void SignalAttemptToForceEndBehavior(i32 reason) override;
	bool ProcessScriptEvent(const CLuaSMEvent& event) override;
	// The tactic of the node behind which he would hide; -1 without one.
	virtual i32 FindSaferTactic(const TNavNode& node);

private:
	// Files hold the numbers of all three.
	enum State : i32 {
		STAY_FROM_WALL, // hidden
		SEE_FROM_WALL,
		THROW_GRENADE,
		ATTACK_FROM_WALL,
		ATTACK_ARM_FROM_WALL, // only his arm leaves the cover
		RETURN_TO_WALL,
		RETURN_ARM_TO_WALL,
		MOVE_FROM_WALL,
		MOVE_TO_WALL,
		MOVE_TO_WALL_BY_BEHAVIOR,
		ATTACK_ON_POSITION, // in the open
		HIDE,
		SEE_TO_EXPANSE, // towards open ground
		EXIT,
		FINISHED,
		CONTACT, // an enemy is close
		FLIGHT,  // from a projectile
		STATE_COUNT
	};
	enum Side : u32 { LEFT, RIGHT };
	static constexpr i32 SURELY_SEEN = 3; // told to the squad
	enum Mode : i32 {
		MAY_DUCK = 0x1,
		STANDS = 0x2,
		RANDOM_DUCK = MAY_DUCK | STANDS,
		MAY_SHOOT = 0x4,
		MAY_THROW = 0x8,
		SIDE_RIGHT = 0x10,
		SIDE_LEFT = 0x20,
		BOTH_SIDES = SIDE_RIGHT | SIDE_LEFT,
		WALL_ATTACK = 0x40, // these three: his model can show it
		WALL_ARM_ATTACK = 0x80,
		WALL_THROW = 0x100,
		TACTIC_READ = 0x200,
		WAIT = 0x400, // until he is certain of an enemy
		NO_EXIT = 0x800
	};
	// Animations of the model for each posture and side. They follow those of the states, which have the same numbers as
	// the states.
	enum Animation : i32 { WALL_ATTACKS = RETURN_ARM_TO_WALL + 1, WALL_AIMS, WALL_ARM_ATTACKS, WALL_ARM_AIMS, ANIMATION_COUNT };
	// One for each state before FINISHED. Later states use the record of EXIT.
	struct StateRecord {
		f32 duration = 0;
		f32 entered = 0;
		u32 count = 0;
	};
	// How clear the line of fire is.
	enum LineOfFire : i32 { LINE_CLEAR, LINE_FRIEND, LINE_BLOCKED };

	enum class Threat { NONE, STAY, FLEE };
	enum class Reaction { NONE, ATTACK, LEAVE };

	// --- His place and his frame (wall_safer.cpp) ---
	void FindAnimations();
	void TakePlace(f32 seconds);
	bool GiveUpPlace(u32 result, f32 seconds);
	const TNavTactic& GetTactic() const;
	void ReadTactic();
	void ChooseSide(const QVec3& point);
	void SetSide(Side side);
	void Leave();
	bool ExpectsEnemy();
	bool PrepareAttack();
	void RunAttack();
	void ThrowFromWall();
	void ShootFromWall();
	bool HasPoseOf(f32 distance, f32 cosine);
	bool HasLeftWallPose() { return HasPoseOf(50, 0.97f); }
	void GoOnAfterApproach();

	// --- The states (wall_safer_states.cpp) ---
	f32 GetStateTime() const;
	bool IsBusy() const;
	i32 GetAnimation(i32 number) const { return m_nAnimations[m_nPosture][m_nSide][number]; }
	void PlayWallAnimation(State state);
	void FaceTactic(bool isOn);
	void StandAtWall();
	bool ChangeState(State state);
	void LeaveState();
	State GetWayBack(State state) const;
	bool TakePosition(State state);
	void EnterState(State state);
	void EnterHiding(State state);
	void EnterAttack(State state);
	bool UpdateState();
	bool RunState();
	bool StayFromWall();
	void WaitAtWall();
	bool ReloadInTime();
	void FightFromHiding();
	void Hide();
	bool SeeFromWall();
	bool SeeToExpanse();
	bool AimFromWall();
	bool AttackFromWall();
	void AttackArmFromWall();
	bool StepTo(const QVec3& point);
	void AttackOnPosition();
	bool MayThrow() const;
	void ThrowAt(const CEntity& enemy);
	void ChooseAttack();

	// --- Dangers (wall_safer_dangers.cpp) ---
	f32 GetSideOf(const QVec3& point) const;
	bool IsFarSide(const QVec3& point) const;
	bool IsInCone(const QVec3& point) const;
	bool IsInThrowSector(const QVec3& point) const;
	bool IsEnemyAround();
	Threat GetThreat();
	bool ReactToProjectile();
	bool IsTacticLost();
	bool CheckExposure();
	bool CheckOpenSide(bool isOpen, bool isLost);
	bool IsEnemyNoise();
	Reaction HearFromHiding();
	bool ReactToAlarm();
	bool ReactWhileWaiting(const QVec3& alarm, i32 type);
	bool HideFromAlarm();
	bool LookAtNoise(const QVec3& alarm);
	bool IsContactNear();
	LineOfFire TestLineOfFire();
	LineOfFire TraceLineOfFire();
	bool IsLineBlocked(LineOfFire line, i32 most);

	TNavNode* m_pSaferNode = nullptr;
	i32 m_nTactic = 0; // tactic of the node
	QVec3 m_vStepOutPoint;
	Side m_nSide = LEFT;
	f32 m_fNextGrenadeTime = 0;
	State m_ePreviousState = STAY_FROM_WALL;
	State m_eState = STAY_FROM_WALL;
	u32 m_nPosture = 0; // 1 ducked
	StateRecord m_States[FINISHED];
	f32 m_fCampStart = 0;
	f32 m_fExposedSince = -1; // since when an enemy has been on the open side; used in CONTACT when that ends
	bool m_bApproachFailed = false;
	bool m_bThrowStarted = false;
	f32 m_fNextLineTest = 0;
	LineOfFire m_nLineOfFire = LINE_CLEAR; // result of the last test
	i32 m_nBlockedCount = 0;
	f32 m_fCautionTime = 0; // until this time he ignores other alarms, and prefers to show only his arm
	i32 m_dwMode = 0;
	bool m_bAttackReady = false; // he has taken the pose of the attack
	f32 m_fNextContactTest = 0;
	bool m_bContactPending = false;
	TEntityRef m_Marker;
	i32 m_nAnimations[2][2][ANIMATION_COUNT];
	static constexpr i32 UNKNOWN = -2;
	i32 m_nFacedTactic = UNKNOWN; // for which the actor keeps his distance from the wall; -1 for none
};
