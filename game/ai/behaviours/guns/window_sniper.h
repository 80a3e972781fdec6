// "windowsniper MARKER HIDE_MARKER [WIDTH [OTHER_WIDTH]] ...": shoots from up to three windows, his bases.
//
// At a base he stands somewhere along the opening, within the widths to either side. When he can't shoot, he looks for a
// better place at this or another base, or otherwise goes to the hiding place for a while. He also reloads there. If the
// first marker is a switch it may move, and he moves with it.
//
// Inside the room he goes in straight lines. Where a wall is in between, as for who begins outside, "attacktoposition" takes him to
// the hiding place; where there is no way, he fights outside.
//
//     window_sniper.cpp          what he does, state by state
//     window_sniper_bases.cpp    the words of the line, and the size of a base
//     window_sniper_search.cpp   finding a free line of fire
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

struct TraceResult;

// Directions are level. The positive side is 90 degrees to the right of where the base faces.
struct TSniperBase {
	QVec3 GetSide() const { return {-direction.z, 0, direction.x}; }
	QVec3 GetWayBack() const; // points away from the opening
	// How far in front of the base's line.
	f32 GetAdvance(const QVec3& at) const;
	bool HidesAtWindow() const;

	QVec3 point;
	QVec3 farPoint; // end of the free view
	QVec3 direction;
	QVec3 hidePoint;
	f32 widthNegative = 2000;
	f32 widthPositive = 2000;
	QVec3 eyeOffset;
};

class CTAIBWindowSniper : public CTAIBaseBehavior {
public:
	CTAIBWindowSniper();
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void OnSubBehaviorStart() override;
	void RestoreAfterSubBehavior() override;

private:
	// Files hold the numbers.
	enum State : i32 {
		STAY,
		HIDE,
		MOVE_FOR_ATTACK,
		MOVE_FOR_HIDING,
		MOVE_TO_BASE_LINE, // away from the opening, before he goes on
		WAIT
	};

	// --- The bases (window_sniper_bases.cpp) ---
	i32 ReadGroup(const CVarsContainer& words, i32 index);
	void PrepareBases();
	void PrepareBase(TSniperBase& base);
	TraceResult TraceBody(const QVec3& from, const QVec3& to);
	void UpdateSwitchOffset();
	const TSniperBase& GetBase() const { return m_Bases[m_nCurBase]; }

	// --- The search (window_sniper_search.cpp) ---
	enum class SearchFor { SHOT, VIEW };
	struct Order; // order of the bases, best first

	bool IsShotClear(const TraceResult& hit, bool strict) const;
	bool CanHitEnemyFrom(const QVec3& place);
	TraceResult TraceView(const QVec3& from, const QVec3& to, const BBox& box) const;
	bool IsViewBlocked(const QVec3& place);
	bool IsBaseLineBlocked(const QVec3& place);
	Order OrderBases(const QVec3& target, bool currentFirst) const;
	template <class IsPositive>
	bool SearchBases(QVec3& out, const QVec3& target, SearchFor wanted, bool currentFirst, bool fromActor, IsPositive isPositive);
	bool SearchAlongBase(QVec3& out, const QVec3& start, const QVec3& target, f32 step, SearchFor wanted, const TSniperBase& base);
	bool FindAttackPosition(QVec3& out, bool fromBases);
	bool FindBaseForPoint(QVec3& out, QVec3 point);

	// --- States (window_sniper.cpp) ---
	bool ChooseGun();
	void SetState(State state);
	State Redirect(State state);
	State RedirectFromStay(State state);
	State RedirectToAttack();
	State GoBackFirst(const QVec3& from, State next);
	void TakeSettings(bool isFirst);
	void UpdateState();
	void Stay();
	void LookOut();
	void FightOn(bool mayFire);
	void Hide();
	void MoveForAttack();
	bool IsBesideOther(const QVec3& place) const;
	void MoveForHiding();
	void MoveToBaseLine();
	void Wait();
	bool IsSearchDue();
	bool HasWaitedFor(f32 least, f32 range); // seconds
	void FaceBase();
	void FaceWhileMovingTo(const QVec3& place);
	const QVec3& GetGoal() const;
	void StayHere();
	bool HasArrived(const QVec3& place);
	bool IsNear(const QVec3& place) const;
	bool IsBentDown() const;
	bool CanBendDown(const QVec3& place);
	void BendDown();
	void RiseNear(const QVec3& place);

	bool m_bCutOff = false; // no way has led to his goal
	State m_nState = MOVE_FOR_ATTACK;
	State m_nNextState = MOVE_FOR_ATTACK; // after MOVE_TO_BASE_LINE
	QVec3 m_vTarget;                      // target of his shots
	QVec3 m_vLinePoint;                   // point behind the opening
	f32 m_fNotShootTimer = -1;            // AI times: when he gives up waiting for a shot, -1 while he doesn't
	u32 m_nCurBase = 0;
	u32 m_nBaseCount = 0;
	f32 m_fStateTime = -1;
	TEntityRef m_Switch;
	QVec3 m_vSwitchOrigin;
	TKept<f32> m_ShadowSpeed;
	f32 m_fNextSearchTime = -1;
	TSniperBase m_Bases[3];
};
