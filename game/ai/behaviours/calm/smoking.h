// "smoking MARKER [stay|move] [RADIUS] [noalarm]": idles at a marker with empty hands until something happens.
//
// The marker is an entity's index. He returns to it when he is farther away than the radius, unless he has to stay. When he
// notices an alarm or an enemy, he takes his weapon and is ready to fight.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBSmoking : public CTAIBaseBehavior {
public:
	CTAIBSmoking();
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override { return m_eState == MOVE; }
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return !IsTakingWeapon(); }
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	f32* GetTimeToSave() override { return &m_fPrepareTime; }
	void ArchiveLater(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;

private:
	// Files hold the numbers of both.
	enum State : u32 {
		STAY,
		GET_WEAPON,
		BREECHBLOCK, // works the breech of the weapon in his hands
		PREPARE_WEAPON,
		MOVE,
		HIDE_WEAPON
	};
	enum Flags : i32 { NO_ALARM = 0x1, STAYS = 0x2 };
	enum Animation : i32 {
		IDLE_FUN_1,
		IDLE_FUN_2,
		IDLE,
		BREECH_1,
		BREECH_2,
		CHANGE_TO_PISTOL, // unused, but saved
		TAKE_FROM_BACK,
		ANIMATION_COUNT
	};

	bool IsTakingWeapon() const { return m_eState == GET_WEAPON || m_eState == BREECHBLOCK; }
	bool HasForcedAnimation() const { return IsTakingWeapon() || m_eState == STAY || m_eState == HIDE_WEAPON; }
	void TakeGun();
	void ChangeState(State state);
	bool IsFar() const;
	bool ReactToAlarm();
	bool ReactToNoise(const QVec3& alarm);
	void PrepareAttack(i32 moveType, u32 aimMode);
	void WalkOrReturn();
	void Idle();
	void IdleAtMarker();
	void TurnToThreat();
	bool TakeWeapon();

	State m_eState = STAY;
	TEntityRef m_Marker;
	f32 m_fRadius = 1000;
	i32 m_dwFlags = 0;
	f32 m_fPrepareTime = -1; // when he reacts to the enemy
	i32 m_nAnimations[ANIMATION_COUNT];
};
