// The base of the behaviours that move an actor over the navigation graph, look around or aim.
//
// It is an engine that derived behaviours drive. One that follows a path does in each frame, in this order:
//
//   UpdateSubBehavior        nothing else happens while one runs
//   InvalidateNodeDistance
//   PassNode                 behind the last node there is no m_pCurrent
//   PathNotActual            then ChangeGoal and FindNewPath
//   UpdateMovement           what the actor faces
//   WalkAndShoot             the step itself; false ends the behaviour
//
// Without a path SteerToPoint takes him to a point. The parts of the engine, each in a file that begins with its idea:
//
//   path_following.cpp       from node to node, and the step towards the next one
//   steering.cpp             in which direction that leads, past what stands in his way
//   path_stops.cpp           why he stands for a moment: doors, others, turns
//   path_renewal.cpp         when he looks for another way, and what helps who can't get on
//   path_jumps.cpp, path_lifts.cpp
//   walls_and_ledges.cpp     whether he could go straight to a place
//   looking.cpp, glancing.cpp, questions.cpp
//
// start_rules.cpp holds the sub-behaviours that all of them start, and move/way_round_people.h how he passes others.
#pragma once

#include <limits>

#include "game/ai/behaviours/behavior.h"
#include "game/core/bits.h"

class CNodePath;
class CTAIEnemy;
class TPositionMovement;
struct TNavLink;
template <class TCriterion>
class TNodeSearch;

// Bits of m_dwState. Files hold them: the gaps stay.
enum TacticalStateBits : u32 {
	AIBS_LOOKPOINT = 0x1,     // m_vLookPoint means something
	AIBS_FACELOOKPOINT = 0x2, // the actor faces it while he moves; otherwise he faces his way
	AIBS_SMOOTHDIR = 0x4,     // the move direction doesn't change for small reasons
	AIBS_GLANCEDUCK = 0x8,    // a glance ends ducked
	AIBS_GLANCESIDE = 0x10,   // and goes to the other side
	AIBS_GLANCECROUCH = 0x20, // and ducks at each step
	AIBS_OBSTACLE = 0x40,     // something stood in the way in this frame
	AIBS_REPATH = 0x80,       // search again, see TakeRepathRequest
	AIBS_JUMPALLOWED = 0x100, // see UpdateJumpAllowed
	AIBS_NEWPATH = 0x200,     // its beginning is still to be tested, see BeginsBehindWall
	AIBS_WENTROUND = 0x400,   // GoRound helps him once
	AIBS_GLANCECROUCHOK = 0x800,
	AIBS_PATHNOTACTUAL = 0x1000,   // the path is out of date; PathNotActual takes this
	AIBS_GUESSPHASE = 0x2000,      // looks at the enemy's real position in this phase
	AIBS_PASSESBY = 0x4000,        // goes round somebody on the line to his node, see IsHeldOnLink
	AIBS_CHECKTARGETMOVE = 0x8000, // a target that moves away makes the path out of date
	AIBS_ONFIRELINE = 0x20000,
	AIBS_SQUEEZES = 0x80000,            // walks through furniture, see RestsBeforeObstacle
	AIBS_STOPTIMER = 0x100000,          // m_flStopDeadline runs
	AIBS_OCCUPIEDWAIT = 0x200000,       // m_flOccupiedWaitUntil runs, or has run for this occupation
	AIBS_ALARMLOOK = 0x400000,          // the look point is an alarm
	AIBS_CHECKDISTTOCURNODE = 0x800000, // for long links: an actor who is farther from a node than the link's length has strayed
	AIBS_CHECKDISTTOPRVNODE = 0x1000000,
	AIBS_DONTCHECKOBSTACLE = 0x2000000, // on this link
	AIBS_DOORWAITTIMER = 0x4000000,     // m_flDoorWait runs
	AIBS_DOORCHECKOBSTACLE = 0x8000000, // no obstacles while he waits at a door
	AIBS_CLIMBLINK = 0x10000000         // m_nClimbFrom and m_nClimbTo name a climb ahead
};

enum EDirMode : u32 {
	eDirToAlarm,
	eDirToEnemy,
	eDirToMove // faces the way that he goes
};

// Relative to the direction of the legs.
enum EMoveDir : u32 { emdDirNone, emdForward, emdBackward, emdLeft, emdRight };

const char* GetDirectionName(u32 direction);

// Reasons for an actor on a path not to walk on.
enum EStopKind : i32 { ESK_GO, ESK_STOP, ESK_STOP_AND_HOLD };

// The horizontal distance.
f32 LevelDistance(const QVec3& a, const QVec3& b);

class CTAIBaseBehavior : public CBehavior {
public:
	CTAIBaseBehavior();
	~CTAIBaseBehavior() override;

	// Finds a goal and a way to it.
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override;
	bool SubCondition_CTAIBReloading(u32 permission) override;
	bool SubCondition_CTAIBFiring(u32 permission) override;
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	bool SubCondition_CTAIBThrowGrenade(u32 permission) override;
	bool SubCondition_CTAIBContactMain(u32 permission) override;
	bool SubCondition_CTAIBClimb(u32 permission) override;
	bool SubCondition_CTAIBDeathShock(u32 permission) override;
	bool SubCondition_CTAIBPistolUse(u32 permission) override;
	void OnSubBehaviorEnd() override;
	void SignalEnemyChanged() override;
	void SignalMasterDisconnected(CTAIMaster* master) override;
	void DelayReloading() override;
	bool IsAtOrHeadingToNode(const TNavNode* node, bool includeGoal) override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;

	// --- To be overridden: where the actor goes ---
	// Chooses m_pMoveGoal: here the enemy's node. False without one.
	virtual bool ChangeGoal();
	// Searches a way to the goal, stores it in m_pPath and calls InitializePath with that argument.
	virtual bool FindNewPath(bool skipPassedNode);
	virtual void InitializePath(bool skipPassedNode, const QVec3& target);
	// Whether the way must be searched again, for the target's present place.
	virtual bool PathNotActual(const QVec3& target);
	virtual bool NeedStopForAngle();
	// Pins the body to its way to a point; StopPointApproach frees it. False when he has arrived.
	virtual bool ApplyMoveDirection(const QVec3& point, bool stopAtArrival);
	virtual bool IsAlarmPointVisible(QVec3* point, i32* alarmKind);
	// Turns him there when he can see the point. Some kinds use the flag.
	virtual bool TurnToPoint(const QVec3& point, bool flag);

	// --- The path, see path_following.cpp ---
	void ReleasePath();
	void InvalidateNodeDistance() { m_flLinkDistance = -1; }
	bool IsNodeReached(const TNavNode& node);
	bool PassNode(); // goes on to the next node if he has reached the present one, and tells that
	void ApplyPathStep();
	bool PathFinished() const;
	void UpdateNodeTime();
	// With the flag he also turns his body and his aim, towards the enemy if he sees him.
	bool MoveAlongPath(bool face);
	// MoveAlongPath while there is a node to go to, and CheckStuckTimeout. False ends the behaviour.
	bool WalkOn();
	bool WalkAndShoot(); // the same, with a frame of the attack brain
	bool UpdateDuckForPassage();

	// --- Plans, see path_renewal.cpp ---
	// False for null, which changes nothing.
	bool TakeGoal(TNavNode* goal) {
		m_pMoveGoal = goal ? goal : m_pMoveGoal;
		return goal;
	}
	// What he does with a path of a single node, because he is there already: he goes to it, drops it, or keeps it as it is.
	enum class OneNode { WALK, DROP, KEEP };
	// Takes the path that a search has found; false for null. The old one must have been released before the search.
	bool TakePath(CNodePath* path, bool skipPassedNode, const QVec3& target, OneNode oneNode = OneNode::WALK);
	// Searches the way from m_pCurrent to m_pMoveGoal, and takes it.
	template <class TCriterion>
	bool SearchPath(TNodeSearch<TCriterion>& search, bool skipPassedNode, const QVec3& target, OneNode oneNode = OneNode::WALK) {
		ReleasePath();
		return TakePath(SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal), skipPassedNode, target, oneNode);
	}
	// The same for who carries out an order. He makes no detour that leads past as many people as the short way.
	bool SearchOrderedPath(TNodeSearch<TPositionMovement>& search, bool skipPassedNode, const QVec3& target);
	// Chooses the goal and finds a way to it. False ends the behaviour, also when he is there already.
	bool PlanToNewGoal();
	// Searches the way from his present place. If he is at the goal, m_pCurrent is null afterwards. False ends the
	// behaviour.
	bool PlanFromHere();
	// The same for a search that finds the goal itself, which needs a node to start from.
	bool PlanFromNode();
	// Upright, and with a battle cry unless he is wounded.
	void StartCharge();

	// --- Why he looks for another way, and what helps who can't get on, see path_renewal.cpp ---
	bool TakeRepathRequest();
	bool HasTargetMoved(const QVec3& target); // since the path was planned, too far for it
	bool IsNodeOverdue();                     // and locks the node then
	bool IsBeyondLink() const;
	bool IsOnOtherLevel() const; // than his link
	bool FindWayOut();
	// For who is held up on his last, straight steps: takes the path again, once.
	bool GoRound();
	bool GoRoundIfHeldUp(const QVec3& target);   // asks for each of those steps whether he is, after IsHeldUp
	bool GoRoundWallBefore(const QVec3& target); // the same for who is to begin them
	bool IsBlocked() const;
	// Has he got nowhere for some seconds? Ask in each frame in which he walks.
	bool IsHeldUp(const QVec3* goal = nullptr); // whoever goes straight to a goal must come nearer to it
	bool CheckStuckTimeout();
	void UpdateStopTimeout(bool stopped);
	bool HasWaitedLong(bool stopped);

	// --- What stops him, or takes him over a gap, see path_stops.cpp, path_jumps.cpp and path_lifts.cpp ---
	EStopKind NeedStop();
	CEntity* GetOccupant(const TNavNode& node) const; // who else has taken it; null for his enemy
	void UpdateJumps();
	void DoJump();
	void UpdateJumpAllowed();                          // call it after a change of that setting
	bool IsCarriedByLift() const;                      // up or down
	bool LeadsOffMovingDeck(const QVec3& place) const; // over the side of a boat that drives

	// --- What lies between him and a place, see walls_and_ledges.cpp ---
	static bool IsBehindWall(const QVec3& here, const TNavNode& node, f32 room = 0);
	bool IsWallBefore(const QVec3& target) const;                   // on the straight way there
	static bool LeadsOverEdge(const QVec3& here, const QVec3& way); // no ground where he will be in a moment
	// Whether his body passes there in a straight line; the enemy counts as free. The types are those of entities in the way.
	bool CanWalkStraight(const QVec3& to, u32 types, f32 leastFraction) const;
	// Asked on the last link by who has a place to go to. Behind a wall it can be nearer than the end of the path.
	bool CanLeavePath(const QVec3& target) const;
	static bool IsOnPlatform(const QVec3& place, const CEntity& platform); // stands on it there
	bool IsOnSamePlatform(const QVec3& place) const;                       // he can go there straight
	TNavNode* FindNodeAt(const QVec3& place, CEntity* walker) const;       // to which the path to that place leads

	// --- His body ---
	bool IsPointApproached() const; // whether ApplyMoveDirection holds the body
	f32 GetWayOfBody(const QVec3& point) const;
	f32 GetGaitSpeed() const; // that of his animation: he may stand still
	void StopPointApproach();
	void ReleaseBody();              // that, and he looks straight and may fire
	void Halt();                     // at once, though the animation of his gait plays on for a while
	void TurnTo(const QVec3& point); // legs and body
	void TurnToYaw(f32 yaw);
	void FaceLike(const QEuler& angles); // also turns the aim
	void FaceEnemy();                    // the same
	void LookStraight();                 // where his legs point
	void HoldAt(const QVec3& point);     // his body is drawn there, and stays
	// A frame of the attack brain. Whether he has fired.
	bool UpdateAttack(u32 aimMode);
	bool AttackWith(u32 attackTypes);            // with the present aim mode, and no other types
	void FightHere();                            // a frame in which he stands and fights
	static constexpr f32 MOST_TURN_TO_LEAP = 60; // he leaps to where he looks
	f32 GetTurnLeft() const;                     // how far the legs still have to turn, 0 to 180

	// --- Steering; yaws in degrees ---
	void UpdateMovement();
	void UpdateMovementOfGait(); // the same, but with some gaits he can only look ahead
	bool SteerToNode(const TNavNode& node);
	bool SteerToPoint(const QVec3& point); // false without a direction
	void SelectDirection(f32 moveYaw);
	bool GaitLeadsThere() const; // in the direction of movement
	EMoveDir CrabDirection(f32 delta);
	void ApplyMoveDirectionBits();

	// --- Looking ---
	void UpdateLookPoint();
	void LookAtPointOrEnemy(const QVec3& point);
	bool IsAlarmGlanceDue(f32* weight);
	void LookAround(QVec3* alarmPoint, i32* alarmKind);
	bool GlanceAround();
	// Runs a frame of the present glance. Meanwhile he neither runs nor shoots.
	bool GlanceOn();
	void ResetMoveState(); // prepares a glance
	void SetGlancePause(f32 seconds);
	void TurnToVisibleAlarm(); // to steps, shots and harm

	// --- Questions that several behaviours ask ---
	bool IsOnEnemyFireLine();
	bool CanReachEnemyDirectly();
	bool AreActorAndEnemyOnNodes();
	bool IsLongRun(); // needs a path
	bool IsAttackBlockedTooLong();
	bool HasDamageAlarm();
	// The squad's record of the actor's enemy; null when he has none.
	const CTAIEnemy* GetEnemyRecord() const;
	// The place that he keeps away from: the centre of his squad's enemies. It moves, so ask again for each plan.
	QVec3 GetDangerPoint() const;
	i32 GetVisibilityToEnemy() const; // how well the enemy sees him, as the squad believes
	bool KnowsEnemyPlace() const;     // and not only from his squad
	// Whether the enemy is near a node, and not above or below it, so that he can be struck down there.
	bool IsEnemyAtNode() const;
	bool SeesEnemy() const;
	bool IsAttackBusy();
	bool IsEnemyPlayer() const;
	bool IsEnemyLow() const; // he ducks or lies, so only kicks reach him
	// Whether he has the weapon, with something to fire in any of its modes.
	bool CanUseWeapon(i32 weapon) const;
	// The place from which he should step away: of a projectile, on its line, nearest to him.
	bool FleeStep(QVec3* dangerPoint);
	void SetMovePoint(const QVec3& point);
	bool MovePointApproached(f32 radius);
	bool CanUseGunAttack();
	bool CanUseGrenadeAttack();

	// Times are AI time in seconds, and distances are game units. The reserved fields are unused, but saved.
	f32 m_flNextJumpTime = 0;
	f32 m_flStopDeadline = -1;
	f32 m_flOccupiedWaitUntil = 0; // for a node that somebody else occupies
	f32 m_flFullTurnTime = 0;      // of his legs; measured once
	f32 m_flNoNodeSince = -1;
	f32 m_flWrongEnemyNodeSince = -1; // since when the enemy's node has been far away from the enemy
	f32 m_flPathSearchTime = 0;
	u32 m_nGlanceCount = 0; // number of glances without seeing the enemy
	f32 m_flGlanceInterval = 7;
	CNodePath* m_pPath = nullptr;
	TNavNode* m_pCurrent = nullptr;   // to which he walks
	TNavNode* m_pTimedNode = nullptr; // the node that m_flNodeTime belongs to; files hold it, and nothing uses it
	TNavNode* m_pPrevious = nullptr;  // the node from which he comes
	i32 m_nGoalRetries = 1;           // how often the goal may still fail
	f32 m_flReserved1 = 0;
	f32 m_flAlarmGlanceTime = 0;
	f32 m_flTurnProcessingTime = -1; // the direction mode stays until this time
	f32 m_flDirModeTime = -1;        // when it was chosen
	EDirMode m_eDirMode = eDirToMove;
	u32 m_eLookMode = 0; // 0 to 2, for derived behaviours
	u32 m_nLookAroundState = 2;
	f32 m_flLookAroundTime = 0;
	QVec3 m_vPathTarget; // place of the path's target when the path began
	f32 m_flReloadDelayUntil = 0;
	f32 m_flFireLineCosine = std::numeric_limits<f32>::max(); // beyond 1 it is measured
	QVec3 m_vObstacleForce;
	QVec3 m_vTargetForce;
	QVec3 m_vResultForce; // the sum of the two: where he goes
	QVec3 m_vTargetPoint; // to which he steers
	QVec3 m_vWantedTargetPoint;
	f32 m_flTargetPointSpeed = 10;                                // speed at which one approaches the other, a second
	TNavNode* m_pTrackedNode = nullptr;                           // whose target point that is
	QVec3 m_vStayCentre;                                          // the place near which he has been all the time
	f32 m_flAttackBlockedSince = std::numeric_limits<f32>::max(); // while the enemy is in sight
	f32 m_flFarDistance = 150;                                    // from this distance on ApplyMoveDirection lets him run
	f32 m_flArriveRadius = 40;
	f32 m_flNodeTime = 0; // when he must have reached m_pCurrent
	QVec3 m_vMovePoint;
	f32 m_flMovePointDistance = -1;
	u32 m_nReserved10 = 1;
	f32 m_flStayTime = 0;     // how long he has been steering near m_vStayCentre
	f32 m_flHeldUpFor = 0;    // how long he has been walking without getting on
	QVec3 m_vLastPlace;       // where that began
	i32 m_nWayOut = -1;       // after he was stuck, the node to which he must come before he goes on; -2 when he has been there
	QVec3 m_vCorner;          // round which he goes to it
	f32 m_flWaitsSince = 0;   // since when he has been waiting on his way for somebody else; 0 if he isn't
	f32 m_flBlockedSince = 0; // since when he has been walking against something; 0 if he isn't
	i32 m_nReserved16 = 0;    // "follow" keeps here the side on which he follows, plus 1
	f32 m_flDoorWait = 0;
	f32 m_flLiftWait = 0;      // how long he has waited for a lift or boat that doesn't move
	f32 m_flLeaderCourse = 0;  // "follow" keeps here the heading by which his place goes
	i32 m_dwFireLineFrame = 0; // the AI frame of the last test
	f32 m_flFireLineUntil = 0;
	f32 m_flReserved20 = 0;
	u32 m_eGlanceState = 0;
	f32 m_flGlanceBaseYaw = 0;
	f32 m_flGlanceYaw = 0;
	f32 m_flGlanceTime = 0;
	f32 m_flSmoothingCallTime = 0;
	f32 m_flSmoothingDeadline = 0;
	EMoveDir m_eSmoothRawDir = emdForward;
	EMoveDir m_eSmoothHeldDir = emdForward;
	QVec3 m_vLookPoint;
	u32 m_dwState = AIBS_SMOOTHDIR | AIBS_CHECKTARGETMOVE;
	f32 m_flGuessPhaseTime = 0;
	f32 m_flGuessFactor = 1;
	EMoveDir m_eMoveDir = emdForward;
	f32 m_flLinkDistance = -1; // from the actor to his present link
	f32 m_flPrevNodeDistance = 0;
	f32 m_flLinkFactorA = 0;
	f32 m_flLinkFactorB = 0;
	TNavLink* m_pLink = nullptr; // from m_pPrevious to m_pCurrent
	i32 m_nJumpRun = 0;          // jumps still to come, one a frame
	i32 m_nClimbTo = -1;         // node ids
	i32 m_nClimbFrom = -1;

protected:
	void SetMoveBit();                                             // that of m_eMoveDir
	QVec3 GetPlaceOnLink(const QVec3& place, f32 ahead = 0) const; // the nearest one, or that far from it
	// Only the values of this class.
	void ArchiveMovement(CMedia& media);

private:
	void SetState(u32 bits, bool on) { SetBits(m_dwState, bits, on); }

	// --- Following the path ---
	const TNavNode* GetNextNode() const; // the one after m_pCurrent
	void EnterLink();
	void MarkClimbLink();
	bool SkipPassedNode();
	void ShortenWayOut();
	bool IsHeldOnLink() const; // comes to m_pCurrent itself, straight along the link
	bool LeadsToSteps(const TNavNode& node) const;
	bool LeadsRoundCorner(const TNavNode& node) const;
	bool PassesSomebody();
	bool SteerAlongPath();
	void FaceEnemyOrWay();
	void FaceWhileRushing(f32 straight);

	// --- Steering ---
	static constexpr f32 BACK_TO_LINK = 600; // how far ahead he comes back to it
	bool SteerBackToLink();
	bool WillLeap() const;
	bool IsEnemyRecent() const;
	bool WantsOtherDirMode(bool glances);
	void ChooseDirMode(bool seesAlarm);
	EMoveDir BipedDirection(f32 delta, f32 margin);
	EMoveDir HumanDirection(f32 delta);
	void SmoothingControl(EMoveDir raw, EMoveDir* direction);
	void TurnLegsToMove(f32 moveYaw);
	bool IsDirectionAllowed() const; // depends on the kind of his body

	// --- Stops ---
	bool NeedStopForDirection() const;
	bool NeedStopForDoorWait();
	EStopKind NeedStopForOccupied(CEntity** occupant);
	EStopKind WaitForOccupant();

	// --- Another way ---
	bool HasGoneAstray();
	bool IsPushedRoundCorner() const;
	bool BeginsBehindWall();
	bool IsHeldUpByCorner();
	void NoteProgress(bool walks);
	bool StepsToAndFro(); // like IsHeldUp, for who does get on, but back again
	bool MeetsFurniture() const;
	bool RestsBeforeObstacle();
	f32 GetFullTurnTime() const; // in seconds, for his legs

	// --- Walls and ledges ---
	static bool IsBelowLedge(const QVec3& here, const TNavNode& node);
	bool IsOnLedge(const QVec3& place) const;
	bool IsBeyondPit(const QVec3& place) const;

	// --- Jumps ---
	bool WantsToJump();
	void BeginJumpRun();

	// --- Lifts and boats ---
	static bool LeadsUpByLift(const TNavNode& from, const TNavNode& to);
	static bool IsShunned(const TNavLink& link);
	const TNavNode* GetLiftNode() const;
	void WaitForLift();
	bool StaysOnMovingLift();
	bool IsLiftComingDown(const TNavNode*& wayOut) const;
	bool IsPlatformAway() const;
	void ShunLift();

	// --- Looking ---
	bool IsPointSeen(const QVec3& point); // a trace from the actor's eye
	void SetLookPoint(const QVec3& point);
	void LookAtKnownEnemy();
	void LookAtVisibleAlarm();
	void GuessEnemyPoint();
	QVec3 GetRealEnemyPoint() const;
	bool DoesEnemyAimAtMe() const;
	bool GlanceAtEnemy(bool seesEnemy);
	bool GlanceAtMemory(bool seesEnemy);
	bool ChooseGlance();
	bool TurnToCoverSide(bool seesEnemy);
	bool SweepGlance(bool seesEnemy);
	bool EndGlance(bool seesEnemy, f32 leastPause);
	void TakeGlancePosture();
	void Face(const QVec3& point);

	void ArchivePath(CMedia& media);
	void DrawPath();
};
