// "bypass [DISTANCE] [head|back|left|right] [DEGREES]": goes round the enemy to a side of him, and shoots on the way.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBBypass : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers.
	enum Side : u32 {
		HEAD, // before his face
		BACK,
		LEFT,
		RIGHT,
		SIDE_COUNT
	};

	// The point on that side of the enemy's last known place, at the desired distance. False without a side.
	bool GetBypassPoint(QVec3* point) const;
	TNavNode* FindGoal();

	Side m_eSide = HEAD;
	f32 m_fDistance = 5000;
	f32 m_fConeAngle = 30; // round the direction to the bypass point, for the goal: degrees until he begins, then radians
	QVec3 m_vBypassPoint;
};
