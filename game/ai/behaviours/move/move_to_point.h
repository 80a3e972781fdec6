// "movetopoint GAIT FACING TARGET [NAME]": walks there along the nodes, and fights on the way if he can.
//
// The target is the centre of his group ("center"), its "base", a friend ("movetoprevfriend", "movetonextfriend"), an
// entity ("movetomarker"), the node chosen in the console ("movetonavnode") or the goal of the parent behaviour
// ("movetoparentgoal"). He faces the direction of his way ("move"), his enemy ("enemy"), or either of them as needed
// ("auto").
#pragma once

#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBMoveToPoint : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void FillEventInfo() override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

protected:
	enum class Way {
		GOES_ON,
		ARRIVED,
		FAILED // the result is set
	};

	bool TakeMarker(const CEntity* marker);
	bool FollowMarker(); // false when it is gone
	// A precise walker has arrived as soon as he stands at the last node.
	bool IsGoalTaken() const;
	Way FollowPath(bool isPrecise);
	bool WalkAndFight();
	void FightOn();

	TEntityRef m_Marker;
	QVec3 m_vTarget;
	ETravelGait m_eMoveMode = TG_AUTO;

private:
	// Files hold the numbers of both.
	enum Target : u32 {
		NOWHERE = 0,
		CENTER = 1,
		BASE = 4,
		PREV_FRIEND = 5,
		NEXT_FRIEND = 6,
		MARKER = 7,
		FLAG_CARRIER = 8, // there are no flags, so nobody carries one
		ENEMY_FLAG_CARRIER = 9,
		NAVIGATOR_NODE = 11,
		PARENT_GOAL = 12
	};
	enum Facing : u32 { FACE_WAY, FACE_ENEMY, FACE_AUTO };

	bool FindTarget();
	bool FollowTarget();
	CActor* GetFriend() const;
	i32 GetAutomaticGait() const;
	void UpdateFacing();
	bool MeetsOthersAt(const QVec3& place) const;
	bool GatherAt(const QVec3& place);

	Target m_eTarget = NOWHERE;
	Facing m_eFacing = FACE_AUTO;
};
