// "follow SIDE GAIT ENTITY [DISTANCE]": stays beside an entity ("followleftside", "followrightside") or behind it ("followbehind").
#pragma once

#include <cfloat>

#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CMonster;
class CMonsterShadow;
struct TraceResult;

class CTAIBFollow : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	TText GetDebugInfo() override;
	bool ApplyMoveDirection(const QVec3& point, bool stopAtArrival) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;
	const CEntity* GetLeader() const { return m_Leader.Get(); }
	static TraceResult TraceDown(const QVec3& above, f32 depth, u32 types);

private:
	// Files hold the numbers of both; that of the side in m_nReserved16, which has 0 for none.
	enum Side : i32 { LEFT = 1, RIGHT, BEHIND, BEHIND_LEFT, BEHIND_RIGHT };
	static constexpr QVec3 CHEST = {0, 1200, 0}; // from an enemy's feet
	enum State : u32 { MOVE_TO_POINT, EXACT_MOVE, WAIT };

	static constexpr f32 FAR = 2500;    // from his place: he needs a path
	static constexpr f32 NEAR = 500;    // almost there
	static constexpr f32 STOREY = 1900; // on stairs two places are nearer in height
	static constexpr f32 CLOSEST = 900; // to a leader with a body: closer he would push him ahead for ever

	static bool IsStanding(const CEntity& leader);
	static bool IsWalking(const CEntity& leader);
	static QVec3 GetFeet(CEntity& leader);
	static bool HasBody(const CEntity& leader);
	static bool IsPerson(const CEntity& leader);
	static const CMonsterShadow* GetBody(const CEntity& who); // null for a marker
	static QVec3 GetDeckSpeed(const CEntity& who);
	static bool IsUnderWay(const CEntity& who); // on a boat or wagon
	static CEntity* FindVehicle(CEntity* leader);
	void FindSpot(const CEntity& leader);
	void TakeGait();
	void SetState(State state);
	bool IsNearSpot() const;
	void NoteLeader(const CEntity& leader);
	bool GivesUp(const CEntity& leader);
	void Rest();
	void ChooseState(const CEntity& leader);
	void Wait(const CEntity& leader);

	// follow_place.cpp
	bool IsBeside() const { return m_nReserved16 == LEFT || m_nReserved16 == RIGHT; }
	f32 GetDistance() const; // from his place
	static bool IsCutOff(const QVec3& from, const QVec3& to);
	static f32 GetGirth(const CEntity& leader);
	f32 GetDistanceFrom(const CEntity& leader) const; // of his place
	void NotePlaceOf(const CEntity& leader);
	void NoteCourseOf(const CEntity& leader);
	bool IsLookedAt(const CEntity& leader) const;
	QVec3 GetSpot(const CEntity& leader) const;
	bool IsAnothers(const QVec3& place) const;
	void ChooseSideBehind(const CEntity& leader);
	bool IsBarred(const QVec3& place, const CEntity& leader) const;
	static bool IsBeyondDoorway(const QVec3& from, const QVec3& to);
	static const CEntity* FindPlatform(const CEntity& leader);
	bool IsAboard(const QVec3& place, const CEntity& platform) const;
	void ChoosePlace(const CEntity& leader);
	bool IsFree(const QVec3& place, const QVec3& centre, const CEntity& leader, const CEntity* platform, bool aboard) const;
	QVec3 FindPlaceInLine(const CEntity& leader) const;
	QVec3 FindPlaceBeside(const CEntity& leader, const CEntity* platform, bool aboard) const;

	// follow_in_fight.cpp
	bool IsStaying(const CEntity& leader) const;
	bool HelpsLeader(const CEntity& leader);
	bool FindTargetOf(CMonster& player);
	static const CTAIBFollow* GetFollowing(const CEntity& other);
	bool HasCompanion(const CMonster& other) const; // who follows the same leader
	bool IsTaken(const QVec3& place) const;

	// follow_posts.cpp
	static bool CanShoot(const QVec3& from, const QVec3& enemy);
	const QVec3& GetPlace() const;
	bool IsComrade(const CMonster& other) const;
	bool Serves(const CEntity& leader, const QVec3& place, const QVec3& enemy, f32 margin) const;
	bool IsAshore(const CEntity& leader, const QVec3& place) const;
	bool IsNear(const CEntity& leader, const QVec3& place) const;
	bool IsBeside(const CEntity& leader, const QVec3& place, const QVec3& enemy, f32 sidestep) const;
	bool IsInTheWay(const QVec3& place, const QVec3& enemy) const;
	bool FindPost(const CEntity& leader, const QVec3& enemy);
	void ChoosePost(const CEntity& leader, const QVec3& enemy);

	// follow_way.cpp
	QVec3 GetStepPast(const CEntity& other, const QVec3& place) const;
	QVec3 GetNextStep(const CEntity& leader) const;
	f32 GetLedge(const QVec3& place) const;
	bool IsBeyondEdge(const QVec3& place) const;
	const TNavNode* FindNodeUpHere() const;
	bool IsLadderUp(const TNavNode& here) const;
	bool IsInHollow(CEntity& leader) const;
	TNavNode* FindEdge() const;
	bool IsAtEdge() const;
	bool HasLostBoat(const CEntity& leader, const QVec3& next) const;
	void StepOntoSpot(const CEntity& leader);
	f32 GetHaste() const;
	bool LeadsAway() const;
	bool LeadsDownSoon() const;
	bool MoveToSpot();
	bool PlanWay();

	TEntityRef m_Leader;
	QVec3 m_vLeader; // where he stands
	f32 m_fFollowDistance = 1000;
	f32 m_fStillTimer = -1;     // until this time he approaches a standing leader
	QVec3 m_vPlace;             // his place, except for small steps
	f32 m_fNearSince = -1;      // the AI time at which he came near it
	bool m_bCutOff = false;     // he can't go straight to his leader
	bool m_bBeyondEdge = false; // because the straight way leads down an edge
	bool m_bInHollow = false;   // his leader is, and only a ladder leads back up
	bool m_bPosted = false;     // he has a place to fight from
	bool m_bServed = false;     // and he can shoot from there
	QVec3 m_vPost;
	f32 m_fServedTime = -1;    // when he last had a place to shoot from
	f32 m_fLeaderStood = -1;   // when his leader last did
	QVec3 m_vLeaderPlace;      // where his leader has lately been, on average
	f32 m_fFloor = FLT_MAX;    // the height from which he stepped onto a boat or lift
	f32 m_fLeaderWalked = -1;  // when his leader last did
	f32 m_fLeaderLook = 0;     // the heading in which his leader looks
	f32 m_fLooksSince = 0;     // and since when
	bool m_bCameRound = false; // since his leader stands he has gone to another side of him
	QVec3 m_vFight;            // before his shooting leader
	f32 m_fHelpsUntil = -1;    // when his leader's fight counts as over
	f32 m_fAfloat = -1;        // when a boat or wagon last carried him along
	bool m_bHolding = false;
	f32 m_fHoldDistance = 0; // distance at which he has stopped approaching
	bool m_bChosen = false;  // he has chosen a place beside a standing leader
	QVec3 m_vUsual;          // and his usual one was then there
	QVec3 m_vSpot;
	TKept<bool> m_NoEscape;
	ETravelGait m_eMoveMode = TG_AUTO;
	State m_eState = WAIT;
};
