// "tankmover TANK MARKER": drives a vehicle along wide ways to an entity, and follows it. Without his vehicle the driver goes, too.
#pragma once

#include "game/ai/behaviours/move/move_to_point.h"

class CTAIBTankMover : public CTAIBMoveToPoint {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool NeedStopForAngle() override;
	bool PathNotActual(const QVec3& target) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	bool MustWait() const;
	bool HasWideLinkAhead() const;
	CEntity* FindVehicleAhead(CEntity& tank) const;
	bool IsGoalOccupied(CEntity& tank, const CEntity& other) const;
	void WaitForWay(const CEntity* other);

	TEntityRef m_Tank;
	f32 m_fClearance = 1000; // that links must have
};
