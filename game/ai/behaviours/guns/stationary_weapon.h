// "stationaryweapon GUN ANIMATION [ducked|standed] [nodismount|dismount]": mans a gun.
//
// He runs there and takes his place in the animation; from then on the gun shoots at his enemy by itself. When it can't turn to
// an enemy or an alarm he gets off to fight on foot, and comes back when it can, or when nobody has been there for a while.
// With "nodismount" only fire drives him away.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTechnics;

class CTAIBStationaryWeapon : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override { return m_nState == STAY_ATTACK; }
	bool SubCondition_CTAIBMoveToPointExact(u32 permission) override { return m_nState == MOVE_TO_WEAPON; }
	bool SubCondition_CTAIBFiring(u32 permission) override;
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	TText GetDebugInfo() override { return ""; }
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;

private:
	// Files hold the numbers.
	enum State : u32 {
		NONE,
		MOVE_TO_WEAPON,
		IN_WEAPON,
		STAY_ATTACK // on foot
	};

	void ReadPose(const char* word);
	void ReadDismount(const char* word);
	void ReadAnimation();
	void FindPlaces(CTechnics& gun);

	CTechnics* GetGun(); // null when it is gone or destroyed
	bool IsTaken(CTechnics& gun) const;
	bool IsOutOfReach(CTechnics& gun) const; // whether he sees the enemy but can't reach him with the gun
	bool CanComeBack(CTechnics& gun) const;
	bool IsDrawnAway(CTechnics& gun);
	bool HasRunInto(CTechnics& gun);
	void ChangeState(State state);
	void TakeGun(CTechnics& gun);
	void LeaveGun();
	void FightOnFoot(CTechnics& gun);
	void ServeGun(CTechnics& gun);

	State m_nState = NONE;
	bool m_bDucked = false;
	bool m_bDismount = true;
	TEntityRef m_Gun;
	QVec3 m_vStandPoint;  // his place at the gun
	QVec3 m_vMountPoint;  // where he runs before he takes the gun
	QVec3 m_vDuckOffset;  // how much lower he holds his own weapon when he ducks
	f32 m_fLeaveTime = 0; // AI time when he left it, or saw an enemy last
	TShortString m_Animation;
	f32 m_fNextTryTime = 0;   // AI time until which he fights on foot, because he found no way to the gun
	bool m_bReserved = false; // files hold it, and nothing uses it
};
