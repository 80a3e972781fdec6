// The contents of a brain file: plans for squads, and when to follow which.
//
// A squad has a monster type, which refers to a template group. Each entry of the group combines a template, which is a
// plan, with a condition that rates how suitable the plan is at the moment. The plan gives each friend a role, and in each
// step of the plan every role has a behaviour. Steps, variants of behaviours and signals depend on tests. A test is a
// series of test terms and is referred to by its first term; -1 means no test, which is always true.
#pragma once

#include "game/ai/brain/tai_expression.h"
#include "game/core/alarm_types.h"
#include "game/core/tagged_array.h"

class CTAIBrain;

inline constexpr i32 MAX_TEMPLATE_ROLES = 6; // the same as the number of friends in a squad

// --- Conditions ---

struct TAIConditionCase {
	CTAIExprComposite condition{EXPR_BOOLEAN};
	CTAIExprComposite weight{EXPR_NUMERIC};
};

// Rates a template of a group.
struct TAICondition {
	enum Flags : u32 { Disabled = 0x1 };

	bool Load(CBrainReader& reader);

	// The value of the first case that is true, or otherwise the default. The precondition isn't used here.
	f32 GetValue(CTAIMaster& master) const;
	// Whether it can be rated in this context.
	bool IsApplicable(u32 context) const;
	bool FitsBudget(i32& nodesLeft) const; // like that of CTAIExpression

	COwnedText name;
	u32 flags = 0;
	f32 threshold = 0;  // the weight must be greater
	f32 keepMargin = 0; // the running template stays while the best weight is no more than this above its own
	CTAIExprComposite precondition{EXPR_BOOLEAN};
	CTAIExprComposite weight{EXPR_NUMERIC};
	TTaggedArray<TAIConditionCase> cases;
};

// --- Templates. In the file these four records have the same form ---

struct TAITestTerm {
	enum Kind : u8 {
		RoleSignal, // the role's signal word has bits of the argument
		Expression, // the expression test with that number
		SubTest,    // the test that starts at that term
		Behavior,   // the role's friend has that behaviour and variant
		Step,       // the squad is in that step
		RoleFilled
	};
	enum Flags : u8 {
		Last = 0x1,       // last term of its test
		Negate = 0x2,     // the term itself
		NegateAll = 0x4,  // inverts the result of the test up to and including this term
		WithRole = 0x10,  // the expression is about the role's friend
		WithEnemy = 0x20, // and about that friend's enemy
	};
	enum Combine : u8 { First, And, Or, Xor }; // any other value: this term replaces the previous result

	u8 kind;
	u8 flags;
	i8 role; // -1 none
	u8 combine;
	union {
		i32 argument;
		struct {
			i16 behavior;
			i16 variant;
		};
	};
};
static_assert(sizeof(TAITestTerm) == 8);

// Changes the signal words of roles.
struct TAISignalOp {
	enum Flags : i16 { InvertBefore = 0x1, InvertAfter = 0x2, InvertMask = 0x4 };
	enum Operation : i16 { Invert, And, Or, Xor };

	u32 mask;
	u32 spare;
	i16 test;
	i16 flags;
	i16 role; // -1: that of every friend
	i16 operation;
};
static_assert(sizeof(TAISignalOp) == 16);

// An instruction of a step's program, or of a variant's. The last one of a program has no test.
struct TAIProgramOp {
	enum StepCode : i16 { GotoStep, Jump, EndTemplate, Rechoose, SetMonsterType, ReassignRoles, SetMetaMonsterType, ForgetEnemies };
	enum VariantCode : i16 {
		SwitchVariant,
		JumpInVariant,
		RequestMonsterType,
		RequestMetaMonsterType,
		LeaveSquad,
		RestartVariantTime,
		MarkTime
	};

	i16 code;
	i16 test;
	i32 argument;
};
static_assert(sizeof(TAIProgramOp) == 8);

// What a role does in a step.
struct TAIRoleSlot {
	i16 behavior = -1; // of the role; -1 none
	i16 variant = 0;
};
static_assert(sizeof(TAIRoleSlot) == 4);

struct TAITemplateStep {
	// What other squads may learn about the step.
	enum Involvement : u32 { InvolvedForParty = 0x1, InvolvedForNeighbours = 0x2 };

	COwnedText name;
	TTaggedArray<TAISignalOp> signals;
	TAIRoleSlot roles[MAX_TEMPLATE_ROLES];
	TTaggedArray<TAIProgramOp> program;
	f32 time = 120;        // seconds until the squad decides again
	f32 blockTime = 1;     // after it failed, the template counts for less, in seconds
	f32 blockedFactor = 0; // factor from 0 to 1
	u32 involvement = 0;
};

struct TAIBehaviorVariant {
	enum Mode : u16 { IssueWhenChanged = 0x2 }; // the command is given again when the variant changes

	COwnedText name;
	TTaggedArray<TAISignalOp> signals;
	i16 command = 0; // number within the template
	u16 mode = 0;
	TTaggedArray<TAIProgramOp> program;
	f32 time = 0; // seconds until the friend's role is signalled
};

struct TAIRoleBehavior {
	COwnedText name;
	TTaggedArray<TAISignalOp> signals;
	TTaggedArray<TAIBehaviorVariant> variants;
};

struct TAITemplateRole {
	COwnedText name;
	CTAIExprComposite suitability{EXPR_NUMERIC | EXPR_ROLE};
	CTAIExprComposite enemyPreference{EXPR_NUMERIC | EXPR_ROLE | EXPR_ENEMY};
	bool isMandatory = false;
	TTaggedArray<TAIRoleBehavior> behaviors;
};

// A line that starts a behaviour. Its first word names the behaviour.
struct TAIBehaviorCommand {
	i32 behavior = -1; // EBehaviorType
	COwnedText text;
};

// A question of the template itself. The file tells whether it refers to a role's friend, or to that friend's enemy.
struct TAIExpressionTest : CTAIExprComposite {
	TAIExpressionTest() : CTAIExprComposite(EXPR_BOOLEAN | EXPR_TOLD_BY_FILE) {}
};

struct TAITemplate {
	enum Flags : u32 {
		Disabled = 0x1,
		MaySleep = 0x2,        // the squad, while it follows the template
		StrictRoleCheck = 0x4, // a friend that gets its first role counts as a change of roles
		RolesPickFriends = 0x10
	};

	bool Load(CBrainReader& reader);
	// For when the whole brain is read: whether all that the template refers to is there.
	bool Check(const CTAIBrain& brain) const;
	// Whether a test begins at that term.
	bool IsTestStart(i32 term) const;

	COwnedText name;
	u32 flags = 0;
	TTaggedArray<TAIExpressionTest> expressionTests;
	TTaggedArray<TAITestTerm> testTerms;
	TTaggedArray<TAITemplateStep> steps;
	TTaggedArray<TAITemplateRole> roles; // as many as the largest possible squad has friends
	TTaggedArray<TAIBehaviorCommand> commands;
	i32 mandatoryRoleCount = 0;                  // as many as the smallest possible squad has friends
	f32 enemyMemoryFactors[4] = {1, 1, 1, 0.5f}; // for enemies in the states 4, 3, 2 and 1
	f32 leastSuitability = 0;                    // minimum average rating of the roles
	f32 moraleChange = 0;                        // every three seconds, -100 to 100
};

// --- Groups, types and variables ---

struct TAITemplateGroup {
	struct Entry {
		u16 templateIndex = 0xFFFF;
		u16 conditionIndex = 0xFFFF;
	};

	bool Load(CBrainReader& reader);

	COwnedText name;
	TTaggedArray<Entry> entries;
};

struct TAIMonsterType {
	bool Load(CBrainReader& reader);
	void MakeScripted(); // the type of actors that only scripts command

	COwnedText name;
	i32 squadSize = 1; // files contain other values, but the game is balanced for squads of one
	i16 templateGroup = -1;
	f32 memoryTime = 30; // enemies are forgotten after this many seconds
	f32 alarmDistances[eatAlarmCount] = {-1, -1, -1, -1, -1, -1, -1, -1, -1};
};

// A number that actors may set, each for itself. Commands and expressions read it.
struct TAIVariable {
	enum Flags : u32 {
		Clamp = 0x1,      // a value out of bounds counts as the nearest bound, otherwise as the default
		Percentage = 0x2, // the bounds are within 0 and 100
	};

	bool Load(CBrainReader& reader);

	COwnedText name;
	f32 value = 0; // the default
	f32 highest = 0;
	f32 lowest = 0;
	u32 flags = 0;
};
