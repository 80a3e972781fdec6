// The brain of a squad: the common knowledge of its actors, the template that they follow, and their morale.
//
// The values that the squad's decisions use (see game/ai/brain/params) are stored in blocks of handles: one block for the
// squad, one for each friend and one for each enemy.
#pragma once

#include "game/ai/brain/params/tai_params.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/squads/squad_records.h"
#include "game/core/index_list.h"
#include "game/core/parties.h"
#include "game/core/tagged_array.h"

class CMonster;
struct TAITemplate;

enum MasterFlags : u32 {
	MSF_CHOOSEENEMIES = 0x1, // at the next update instead of at the regular time; the same applies to the statistics
	MSF_REASSIGNROLES = 0x2, // even when the template stays
	MSF_REFRESHSTATS = 0x4,
	MSF_DECIDE = 0x8,
	MSF_NOKEEP = 0x10,      // the template has ended: any that is chosen counts as new
	MSF_NEARESTSET = 0x100, // another squad told its distance since this one looked
	MSF_SLEEPOK = 0x200,    // every friend is idle
	MSF_UPDATING = 0x400,
	MSF_CHANGETYPE = 0x800, // the squad takes m_nRequestedType
	MSF_ROLESCHANGED = 0x1000,
	MSF_FRIENDTYPE = 0x2000, // a friend asks for another monster type
	MSF_FORGETENEMIES = 0x4000,
	MSF_RECHOOSE = 0x8000,    // the template may not stay
	MSF_SUSPENDED = 0x10000,  // no decisions
	MSF_SLEEPFORCED = 0x20000 // like MSF_SLEEPOK, even if the template forbids it
};

inline constexpr i32 MAX_TEMPLATE_CANDIDATES = 32; // for one squad; further templates of its group are never chosen
inline constexpr i32 LEADER_CRITERIA = 25;
inline constexpr i32 FRIENDS_LEADER_CRITERION = 22; // picks the senior friend

// How the squad fared with an entry of its template group.
struct TTemplateCandidateState {
	i32 useCount = 0;
	i32 successCount = 0;
	f32 blockedUntil = 0;  // until then the weight of the entry is multiplied
	f32 blockedFactor = 0; // by this factor
};

// The friend or enemy that a criterion picked last, such as the weakest enemy; see leader_criteria.h.
struct TLeaderCriterionCache {
	i32 slot = -1;
	f32 until = 0; // stale later
};

class CTAIMaster {
public:
	CTAIMaster();
	~CTAIMaster();
	CTAIMaster(const CTAIMaster&) = delete;
	CTAIMaster& operator=(const CTAIMaster&) = delete;

	// --- Friends ---
	// Takes up to six actors into a new squad; the first one's monster type becomes the squad's.
	void AddFriends(CActor* const* actors, i32 count, i32 party);
	// The actor leaves the squad.
	void ForgetActor(CActor* actor);
	void SelectSeniorFriend();
	// The monster type of the senior friend, or -1.
	i32 GetMonsterType() const;
	// The neighbours in the ring of friends; null in a squad of one.
	CActor* GetPrevFriendActor(i32 slot) const;
	CActor* GetNextFriendActor(i32 slot) const;
	i32 FindFriendByUID(EntityUid uid) const;
	// The friend asks for another monster type; the next update sees to it.
	void RequestFriendType(i32 slot, i32 type);
	// Looks at all friends but the one in the slot; 0 without another one.
	f32 AvgDistToFriends(const QVec3& pos, i32 slot) const;
	f32 MaxDistToFriends(const QVec3& pos, i32 slot) const;
	f32 MinDistToFriends(const QVec3& pos, i32 slot) const;
	// The average place of the others; false in a squad of one.
	bool CalcGCWithoutFriend(QVec3* center, i32 slot) const;
	// How many of the others stand at the node or head for it, and are close to this one.
	i32 CountFriendsNearNode(i32 friendSlot, const TNavNode& node) const;
	void WakeFriends();
	// All take m_nRequestedType, when the brain has it and they don't.
	void TakeRequestedType();

	// --- Enemies. The value is how well the friend sees the enemy, 0 to 100 ---
	i32 FindEnemyByUID(EntityUid uid) const;
	// The friend sees the enemy, or has only heard of it: the slot, or -1 when nothing was noted.
	i32 AddEnemy(i32 friendSlot, CMonster* enemy, i32 value);
	i32 AddEnemyIndirect(i32 friendSlot, CMonster* enemy, i32 value);
	void UpdateEnemy(i32 friendSlot, i32 enemySlot, i32 value);
	// News of that AI time about how sure the friend is.
	void SetEnemyState(i32 friendSlot, i32 enemySlot, i32 state, f32 time);
	// An enemy who has hurt a friend is more important for a while.
	void MarkAttacker(i32 friendSlot, CEntity* attacker);
	// Forgets that enemy, or with EntityUid::None all.
	void InvalidateEnemy(EntityUid uid);
	void DeleteEnemy(i32 slot);
	// False when the squad knows eight enemies already. One who has been deleted gives way to a new one.
	bool MakeRoomForEnemy();
	// The creature no longer takes part in the AI.
	void OnMonsterUnregistered(CMonster* monster);
	// The squad's enemies are others than before: alarms no longer matter.
	void OnEnemiesChanged();
	// Takes over the knowledge of another squad.
	void ShareEnemies(const CTAIMaster& source);
	// How important the current enemy is for the current friend, 0 to 99.9, when no template says so.
	f32 RateEnemyDefault();

	// --- Alarms ---
	bool AddAlarm(const QVec3& pos, i32 type, f32 value, EntityUid source, i32 friendSlot);
	// The end of the alarm that lasts longest; -1, with nothing told, without any.
	f32 GetTopAlarm(QVec3* pos, i32* type, f32* value) const;

	// --- Decisions ---
	void Update();
	// Whether the test that begins at that term of the template holds; -1 is no test.
	bool EvalTest(i32 firstTerm);
	// Something happened to the friend's role: the squad decides at its next update.
	void SignalRole(i32 friendSlot, u32 bits);
	void SignalAllRoles(u32 bits);
	// Makes no decisions from now on, until the templates are started again.
	void Suspend() { m_dwMasterFlags |= MSF_SUSPENDED; }
	void RestartTemplates();
	void DropTemplate();
	// Changes morale by half of the difference, and only slightly against the present mood. The duration applies to the
	// next change.
	void ChangeMorale(f32 delta, f32 duration);

	// --- Squads among each other ---
	// The squad that this one split from; null when it is gone.
	void SetParentMaster(const CTAIMaster* parent);
	CTAIMaster* GetParentMaster();
	bool CanMergeWith(CTAIMaster& other, f32 distance);
	bool Merge(CTAIMaster& other); // takes over the other's actors
	void ScheduleGroupCheck();

	// --- Places ---
	void SetBasePoint(); // the senior friend's place
	// Callers ask for a refresh when the centre's time is over.
	void UpdateFriendGroupCenter();
	void UpdateEnemyGroupCenter();
	virtual TNavNode* GetGroupCenterNode();
	void ForgetNodes(); // the navigation graph is about to go
	// The tactic that covers best against the enemies that the squad knows; -1 without one. The score goes from 0 to
	// 100 and may be null.
	i32 FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const;
	static i32 FindNodeTacticToward(const TNavNode& node, u32 tacticMask, const QVec3& point);
	void DrawNodeUse();
	const char* DumpNodeUse(); // the next call overwrites the text

	// --- Values that decisions read ---
	f32 GetRoleParam(i32 slot); // the distance to the nearest other friend
	f32 GetRoleAvgDistToFriend(i32 slot);
	f32 GetRoleMaxDistToFriend(i32 slot);
	// The brain's variables are those of the senior friend. He is another one, or his have changed.
	void ForgetVariables();
	// The friend's ammunition has changed.
	void InvalidateRoleAmmo(i32 slot);
	void BindAllParamHandles();
	void InitEnemyParamBlock(i32 slot);
	void InitRoleParamBlock(i32 slot);
	void ReleaseAllParamHandles();
	// Another brain was loaded: looks for the squad's type in it.
	void RebindBrain();

	void Archive(CMedia& media);

	TLeaderCriterionCache m_LeaderCaches[LEADER_CRITERIA];
	u8 m_NodeUse[MAX_NODES + 1] = {}; // how many of the squad's paths still pass each node of the ground graph
	TNodeStats m_GroupNodeStats;

	// --- Between each friend and each enemy: [friend slot][enemy slot] ---
	u8 m_PairDir[MAX_SQUAD_FRIENDS][MAX_SQUAD_ENEMIES];              // how the enemy moves: 100 away, 50 sideways, 0 straight at the friend
	u8 m_PairOrientation[MAX_SQUAD_FRIENDS][MAX_SQUAD_ENEMIES] = {}; // how much the enemy faces the friend: 0 to 100
	f32 m_PairDist[MAX_SQUAD_FRIENDS][MAX_SQUAD_ENEMIES] = {};       // through the rooms
	f32 m_fAvgPairDist = 0;

	TFixedIndexList<CTAIFriend, MAX_SQUAD_FRIENDS> m_Friends;
	TFixedIndexList<CTAIEnemy, MAX_SQUAD_ENEMIES> m_Enemies;
	TFixedIndexList<TAIAlarm, MAX_SQUAD_ALARMS> m_Alarms;
	i32 m_nSeniorFriend = -1; // the one with the highest boss priority
	i32 m_nLastEnemy = -1;    // there was news of it last
	EntityUid m_nForcedTarget = EntityUid::None;

	// --- The members to whom values refer at present; -1 outside an evaluation ---
	i32 m_nCurrentEnemy = -1;
	i32 m_nCurrentFriend = -1;

	// --- Template ---
	i16 m_nTemplate = -1;
	i16 m_nCondition = -1; // that chose it
	const TAITemplate* m_pTemplate = nullptr;
	i32 m_nCandidate = -1; // the template's place in the squad's template group
	i32 m_nStep = -1;
	u32 m_dwRoleWords[MAX_SQUAD_FRIENDS] = {}; // signals of each role: 0 without a friend, 1 when nothing is pending
	i32 m_nRoleFriend[MAX_SQUAD_FRIENDS];
	TTemplateCandidateState m_Candidates[MAX_TEMPLATE_CANDIDATES];
	i32 m_nTotalUses = 0;
	i32 m_nTotalSuccesses = 0;
	char m_szTypeName[32] = {}; // name of the squad's monster type
	i32 m_nRequestedType = -1;

	// --- Blocks of handles ---
	TAIParamBlockRef m_GlobalParamBlock;
	TAIParamBlockRef m_RoleParamBlocks[MAX_SQUAD_FRIENDS];
	TAIParamBlockRef m_EnemyParamBlocks[MAX_SQUAD_ENEMIES];

	// --- Places ---
	TNavNode* m_pGroupNode = nullptr; // nearest to the friends' centre, in that AI frame
	i32 m_nGroupNodeFrame = 0;
	TGroupCenter m_EnemyCenter;
	TGroupCenter m_FriendCenter;
	QVec3 m_vBase;
	i32 m_nBaseRoom = -1;

	f32 m_fMorale = 100; // -100 to 100
	u32 m_dwMasterFlags = 0;
	i32 m_nParty = EAP_UNKNOWN;
	f32 m_fMemoryTime = 30;  // enemies are forgotten after this many seconds without news
	f32 m_fFVisHoldTime = 1; // how long a friend's report of what he sees stays valid

	// --- AI times ---
	f32 m_fMoraleTime = 0;
	f32 m_fTemplateStartTime = 0;
	f32 m_fStepEndTime = 0;
	f32 m_fEnemyChoiceTime = 0;
	f32 m_fStatsTime = 0;
	f32 m_fGroupCheckTime = 0;
	f32 m_fAlarmSignalTime = 0;

	// --- Its place among the squads ---
	i32 m_nId = 0; // never given again
	i32 m_nPoolIndex = -1;
	i32 m_nActiveIndex = -1; // index in the AI's list of squads; -1 while it sleeps
	i32 m_nParentActive = -1;
	i32 m_nParentPoolIndex = -1;
	f32 m_fNearestMasterDist = 0;
	i32 m_nNearestMaster = -1; // index in the AI's list

private:
	// --- Saved games (squad_archive.cpp) ---
	void ArchiveTemplateRef(CMedia& media);
	void ArchiveMembers(CMedia& media);
	void TakeLoadedFriends();
	bool IsPlanWhole() const;
	void CheckLoaded();
	void ForgetMeasured();

	// --- Members ---
	void TakeFriend(CActor& actor);
	void GrantFriendTypes();

	// --- Enemies ---
	i32 FindKnownEnemy(EntityUid uid) const;
	i32 NewEnemy(CMonster& enemy);
	void OnEnemyStateChanged(i32 friendSlot, i32 enemySlot);
	bool IsEnemyForgotten(const CTAIEnemy& enemy) const;
	void RefreshEnemyViews(CTAIEnemy& enemy);
	void UpdateEnemyStats();
	void UpdateFriendStats();
	void ChooseEnemies();
	f32 RateEnemy(const CTAIFriend& member);

	// --- The steps of an update ---
	bool TrySleep();
	void UpdateAwake();
	void RefreshStats();
	void SignalTimesOver();
	void ApplyAllSignalOps();

	// --- Template choice ---
	bool ChooseTemplate();
	void TakeCandidate(const struct TAITemplateGroup& group, i32 candidate);
	void BlockCandidate(const struct TAITemplateStep& step);
	// Returns the sum of the roles' ratings.
	f32 AssignRoles(bool isNewTemplate, const i32 (&oldRoles)[MAX_SQUAD_FRIENDS]);
	f32 LetFriendsPickRoles(i32 (&roleFriends)[MAX_SQUAD_FRIENDS]);
	f32 LetRolesPickFriends(i32 (&roleFriends)[MAX_SQUAD_FRIENDS]);

	// --- Following the template ---
	enum class StepResult {
		Hold, // no behaviour changes in this decision
		Restart,
		Stay
	};
	void Decide();
	void DecideWithoutTemplate();
	void BeginTemplate();
	StepResult RunStepProgram();
	bool RequestSquadType(i32 type); // false when it has that type
	// False when a friend refused his behaviour.
	bool ApplyStep(bool isNewTemplate, bool isRestart);
	bool ApplyVariant(CTAIFriend& member, bool isNewTemplate, bool isNewSlot);
	void RunVariantProgram(CTAIFriend& member);
	void RequestVariantType(CTAIFriend& member, i32 type);
	void ApplySignalOps(const TTaggedArray<struct TAISignalOp>& ops);
	bool EvalTestTerm(const struct TAITestTerm& term);
	bool EvalExpressionTerm(const struct TAITestTerm& term);
	CTAIFriend* GetRoleFriend(i32 role);
	void ResetRoleWords(u32 word);
};

// Runs every squad once in an AI frame, and releases those without friends.
void UpdateAllMasters();
// A way to an enemy was searched for a squad: many of them make the other squads wait.
void CountSquadSearch();

// The master with that number in the pool, while it is in use.
CTAIMaster* GetPooledMaster(i32 index);

// For the loading of a brain: all squads let go of the values that they keep, and take places for new ones.
void ReleaseMasterHandles();
void RebindMasters();
