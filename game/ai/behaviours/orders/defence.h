// "defence NAME [PLACE]": holds a place of that group, see ai_defence.h.
//
// He takes a free place, goes there and runs the behaviour of its line. When the place doesn't protect against the enemy,
// or when he has been there too long, he changes to a better one. All defenders of a group share what one of them sees.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

struct CAIDefence;
struct TAIDefencePoint;

class CTAIBDefence : public CTAIBaseBehavior {
public:
	~CTAIBDefence() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override { return m_eDefenceState == MOVES; }
	void RestoreAfterSubBehavior() override;
	void FillEventInfo() override;
	TText GetDebugInfo() override { return ""; }

private:
	// Files hold the numbers.
	enum State : u32 { MOVES, STANDS_THERE };

	static TText GetWay(CBehavior& behavior);
	TAIDefencePoint* GetPoint() const;
	void TakePoint(i32 point);
	void UpdatePoint(CAIDefence& defence);

	State m_eDefenceState = MOVES;
	TShortString m_szDefenceName;
	i32 m_nPoint = -1;
	bool m_bPointNamed = false;
	bool m_bDefenceValid = true;
	bool m_bPointBehaviorPending = false;
	QVec3 m_vSpare; // unused, but saved
	i32 m_nDefence = -1;
	f32 m_fTimeOnPoint = 0; // while he knows an enemy
};
