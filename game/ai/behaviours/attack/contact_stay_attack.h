// "contactstayattack": strikes from where he stands. To kick somebody who lies or ducks he goes to his side first.
#pragma once

#include "game/ai/behaviours/attack/stay_attack.h"

class CTAIBContactStayAttack : public CTAIBStayAttack {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void DebugDraw(bool drawPath) override;

protected:
	void ProcessStay() override;
	bool SuppressAutoReload() override;
	void SetMoveType(i32 type) override;
	bool CanHitEnemyFromHere() override { return false; }
	bool IsLookingToWall() override { return false; }

private:
	void GoToKick(f32 yaw);
	bool FindMeleePosition(CEntity& enemy);
	bool IsKickPositionFree(const QVec3& place);
	void Face(f32 yaw);

	QVec3 m_vEnemyBody; // where he strikes
	QVec3 m_vKickPlace; // from where
};
