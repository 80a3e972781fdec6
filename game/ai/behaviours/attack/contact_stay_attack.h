// "contactstayattack": strikes from where he stands. To kick an enemy who lies or ducks, he first walks to his side.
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
	void GoToKick();
	bool FindMeleePosition(CEntity& enemy);
	bool IsKickPositionFree(const QVec3& place);
	void Face(const QVec3& point);

	QVec3 m_vEnemyBody; // the point that he strikes
	QVec3 m_vKickPlace; // where he stands for this
};
