// How a squad follows its template.
//
// A step gives each role a behaviour in one of its variants. Signals collect in the role's word. When something has happened, the squad
// decides: the step's program says whether to stay or where to go on, and each friend's variant may change by a program of its
// own. Then the friends get the commands that are new to them.
#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/brain/behavior_command.h"
#include "game/ai/brain/brain_records.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/work_counts.h"

// A role's word while it has a friend. Other bits ask for a decision.
static constexpr u32 WORD_CALM = ebrProcessing, WORD_NEW_TEMPLATE = ebrProcessing | ebrTemplateStarted;

CTAIFriend* CTAIMaster::GetRoleFriend(i32 role) {
	return role >= 0 && m_Friends.IsUsed(m_nRoleFriend[role]) ? &m_Friends[m_nRoleFriend[role]] : nullptr;
}

void CTAIMaster::ResetRoleWords(u32 word) {
	std::fill(std::begin(m_dwRoleWords), std::end(m_dwRoleWords), 0u);
	for (i32 slot : m_Friends) {
		if (const i32 role = m_Friends[slot].m_nRole; role != -1) {
			m_dwRoleWords[role] = word;
		}
	}
}

// --- Tests

bool CTAIMaster::EvalTest(i32 firstTerm) {
	if (firstTerm == -1) {
		return true;
	}
	bool result = false;
	for (i32 i = firstTerm;; i++) {
		const TAITestTerm& term = m_pTemplate->testTerms[i];
		const bool value = EvalTestTerm(term) != bool(term.flags & TAITestTerm::Negate);
		switch (i == firstTerm ? u8(TAITestTerm::First) : term.combine) {
		case TAITestTerm::And: result = result && value; break;
		case TAITestTerm::Or: result = result || value; break;
		case TAITestTerm::Xor: result = result != value; break;
		default: result = value;
		}
		if (i != firstTerm && (term.flags & TAITestTerm::NegateAll)) {
			result = !result;
		}
		if (term.flags & TAITestTerm::Last) {
			return result;
		}
	}
}

bool CTAIMaster::EvalTestTerm(const TAITestTerm& term) {
	switch (term.kind) {
	case TAITestTerm::RoleSignal: return m_dwRoleWords[term.role] & u32(term.argument);
	case TAITestTerm::Expression: return EvalExpressionTerm(term);
	case TAITestTerm::SubTest: return EvalTest(term.argument);
	case TAITestTerm::Behavior: {
		const CTAIFriend* member = GetRoleFriend(term.role);
		return member && member->m_nBehavior == term.behavior && member->m_nVariant == term.variant;
	}
	case TAITestTerm::Step: return m_nStep == term.argument;
	case TAITestTerm::RoleFilled: return GetRoleFriend(term.role) != nullptr;
	default: return false;
	}
}

bool CTAIMaster::EvalExpressionTerm(const TAITestTerm& term) {
	const CTAIFriend* member = nullptr;
	if (term.flags & TAITestTerm::WithRole) {
		member = GetRoleFriend(term.role);
		if (!member) {
			return false;
		}
	}
	if (term.flags & TAITestTerm::WithEnemy) {
		const i32 enemy = member ? member->m_pActor->m_nEnemyRecord : -1;
		if (!m_Enemies.IsUsed(enemy)) {
			return false;
		}
		m_nCurrentEnemy = enemy;
	}
	m_nCurrentFriend = member ? m_nRoleFriend[term.role] : -1;
	const bool result = m_pTemplate->expressionTests[term.argument].Test(*this);
	m_nCurrentFriend = m_nCurrentEnemy = -1;
	return result;
}

// --- Signals

static void Apply(const TAISignalOp& op, u32& word) {
	const u32 mask = op.flags & TAISignalOp::InvertMask ? ~op.mask : op.mask;
	if (op.flags & TAISignalOp::InvertBefore) {
		word = ~word;
	}
	switch (op.operation) {
	case TAISignalOp::Invert: word = ~word; break;
	case TAISignalOp::And: word &= mask; break;
	case TAISignalOp::Or: word |= mask; break;
	case TAISignalOp::Xor: word ^= mask; break;
	}
	if (op.flags & TAISignalOp::InvertAfter) {
		word = ~word;
	}
}

void CTAIMaster::ApplySignalOps(const TTaggedArray<TAISignalOp>& ops) {
	for (const TAISignalOp& op : ops) {
		if (!EvalTest(op.test)) {
			continue;
		}
		if (op.role != -1) {
			if (GetRoleFriend(op.role)) {
				Apply(op, m_dwRoleWords[op.role]);
			}
			continue;
		}
		for (i32 slot : m_Friends) {
			if (const i32 role = m_Friends[slot].m_nRole; role != -1) {
				Apply(op, m_dwRoleWords[role]);
			}
		}
	}
}

void CTAIMaster::ApplyAllSignalOps() {
	if (!m_pTemplate) {
		return;
	}
	ApplySignalOps(m_pTemplate->steps[m_nStep].signals);
	for (i32 slot : m_Friends) {
		const CTAIFriend& member = m_Friends[slot];
		if (member.m_nBehavior == -1 || !m_pTemplate->roles.Has(member.m_nRole)) {
			continue;
		}
		const TAIRoleBehavior& behavior = m_pTemplate->roles[member.m_nRole].behaviors[member.m_nBehavior];
		ApplySignalOps(behavior.signals);
		ApplySignalOps(behavior.variants[member.m_nVariant].signals);
		if (m_dwRoleWords[member.m_nRole] & ~WORD_CALM) {
			m_dwMasterFlags |= MSF_DECIDE;
		}
	}
}

// --- Decisions

void CTAIMaster::Decide() {
	g_WorkCounts.decisions++;
	m_dwMasterFlags &= ~MSF_DECIDE;
	const bool isNew = ChooseTemplate();
	bool isRestart = m_dwMasterFlags & MSF_ROLESCHANGED;
	m_dwMasterFlags &= ~MSF_ROLESCHANGED;
	if (!m_pTemplate) {
		DecideWithoutTemplate();
		return;
	}
	if (isNew) {
		BeginTemplate();
	} else if (isRestart) {
		m_nStep = 0;
	} else {
		const StepResult result = RunStepProgram();
		if (result == StepResult::Hold) {
			ResetRoleWords(WORD_CALM);
			return;
		}
		isRestart = result == StepResult::Restart;
	}
	const bool isAccepted = ApplyStep(isNew, isRestart);
	if (m_pTemplate) { // a script that a behaviour has called may have loaded another brain
		const TAITemplateStep& step = m_pTemplate->steps[m_nStep];
		if (isAccepted) {
			m_fStepEndTime = g_fAITime + step.time;
		} else {
			BlockCandidate(step);
			m_dwMasterFlags |= MSF_DECIDE | MSF_NOKEEP;
		}
	}
	ResetRoleWords(WORD_CALM);
}

void CTAIMaster::DecideWithoutTemplate() {
	static constexpr f32 PERIOD = 1, SPREAD = 0.5f;
	ResetRoleWords(WORD_CALM);
	m_fStepEndTime = g_fAITime + PERIOD + SPREAD * RandomShare();
}

void CTAIMaster::BeginTemplate() {
	m_Candidates[m_nCandidate].blockedUntil = 0;
	m_fTemplateStartTime = g_fAITime;
	ResetRoleWords(WORD_NEW_TEMPLATE);
	m_nStep = 0;
	ChooseEnemies();
}

// False when it has that type.
bool CTAIMaster::RequestSquadType(i32 type) {
	if (GetMonsterType() == type) {
		return false;
	}
	m_nRequestedType = type;
	m_dwMasterFlags |= MSF_CHANGETYPE;
	return true;
}

// -1 when the actor has none for it.
static i32 GetMetaMonsterType(const CActor& actor, i32 metaType) {
	return actor.m_pMetaTypeMonsterTypes && metaType < actor.m_nMetaTypes ? actor.m_pMetaTypeMonsterTypes[metaType] : -1;
}

// Programs may jump in circles. None needs more instructions than it has; running off its end means to stay.
CTAIMaster::StepResult CTAIMaster::RunStepProgram() {
	const TAITemplateStep& step = m_pTemplate->steps[m_nStep];
	const i32 count = step.program.GetCount();
	i32 place = 0;
	for (i32 left = count; left > 0 && place < count; left--) {
		const TAIProgramOp& op = step.program[place++];
		if (!EvalTest(op.test)) {
			continue;
		}
		switch (op.code) {
		case TAIProgramOp::GotoStep: {
			const bool isAnother = m_nStep != op.argument;
			m_nStep = op.argument;
			return isAnother ? StepResult::Restart : StepResult::Stay;
		}
		case TAIProgramOp::Jump: place = op.argument; break;
		case TAIProgramOp::EndTemplate:
			BlockCandidate(step);
			m_dwMasterFlags |= MSF_DECIDE | MSF_NOKEEP;
			return StepResult::Hold;
		case TAIProgramOp::Rechoose: m_dwMasterFlags |= MSF_DECIDE | MSF_RECHOOSE; return StepResult::Stay;
		case TAIProgramOp::SetMonsterType:
			if (RequestSquadType(op.argument)) {
				return StepResult::Hold;
			}
			break;
		case TAIProgramOp::ReassignRoles: m_dwMasterFlags |= MSF_DECIDE | MSF_REASSIGNROLES; break;
		case TAIProgramOp::SetMetaMonsterType:
			if (m_nSeniorFriend != -1 && RequestSquadType(GetMetaMonsterType(*m_Friends[m_nSeniorFriend].m_pActor, op.argument))) {
				return StepResult::Hold;
			}
			break;
		case TAIProgramOp::ForgetEnemies: m_dwMasterFlags |= MSF_FORGETENEMIES; break;
		}
	}
	return StepResult::Stay;
}

// --- What the friends do

bool CTAIMaster::ApplyStep(bool isNewTemplate, bool isRestart) {
	bool isAccepted = true;
	for (i32 slot : m_Friends) {
		if (!m_pTemplate) {
			return false;
		}
		CTAIFriend& member = m_Friends[slot];
		bool isNewSlot = isNewTemplate;
		if (isNewTemplate || isRestart || member.m_nBehavior == -1) {
			const bool hasRole = m_pTemplate->roles.Has(member.m_nRole);
			const TAIRoleSlot order = hasRole ? m_pTemplate->steps[m_nStep].roles[member.m_nRole] : TAIRoleSlot();
			isNewSlot |= order.behavior != member.m_nBehavior || order.variant != member.m_nVariant;
			member.m_nBehavior = order.behavior;
			member.m_nVariant = order.variant;
		}
		isAccepted &= ApplyVariant(member, isNewTemplate, isNewSlot);
	}
	return isAccepted;
}

void CTAIMaster::RequestVariantType(CTAIFriend& member, i32 type) {
	const bool isAnother = type != member.m_pActor->m_nMonsterType;
	member.m_nRequestedType = isAnother ? type : -1;
	m_dwMasterFlags |= isAnother ? u32(MSF_FRIENDTYPE) : 0u;
}

void CTAIMaster::RunVariantProgram(CTAIFriend& member) {
	const TAIBehaviorVariant& variant = m_pTemplate->roles[member.m_nRole].behaviors[member.m_nBehavior].variants[member.m_nVariant];
	const i32 count = variant.program.GetCount();
	i32 place = 0;
	for (i32 left = count; left > 0 && place < count; left--) {
		const TAIProgramOp& op = variant.program[place++];
		if (!EvalTest(op.test)) {
			continue;
		}
		switch (op.code) {
		case TAIProgramOp::SwitchVariant: member.m_nVariant = i16(op.argument); return;
		case TAIProgramOp::JumpInVariant: place = op.argument; break;
		case TAIProgramOp::RequestMonsterType: RequestVariantType(member, op.argument); break;
		case TAIProgramOp::RequestMetaMonsterType: RequestVariantType(member, GetMetaMonsterType(*member.m_pActor, op.argument)); break;
		case TAIProgramOp::LeaveSquad:
			member.m_nRequestedType = member.m_pActor->m_nMonsterType;
			m_dwMasterFlags |= MSF_FRIENDTYPE;
			break;
		case TAIProgramOp::RestartVariantTime: member.m_fVariantTime = g_fAITime + variant.time; break;
		case TAIProgramOp::MarkTime: member.m_fVariantMark = g_fAITime; break;
		}
	}
}

// False when the friend has no role, or didn't take the command.
bool CTAIMaster::ApplyVariant(CTAIFriend& member, bool isNewTemplate, bool isNewSlot) {
	if (!m_pTemplate->roles.Has(member.m_nRole) || member.m_nBehavior == -1) {
		return false;
	}
	const i16 before = member.m_nVariant;
	RunVariantProgram(member);
	const TAIBehaviorVariant& variant = m_pTemplate->roles[member.m_nRole].behaviors[member.m_nBehavior].variants[member.m_nVariant];
	isNewSlot |= member.m_nVariant != before;
	if (isNewSlot || isNewTemplate) {
		member.m_fVariantTime = g_fAITime + variant.time;
	}
	const bool mustIssue = isNewTemplate || (isNewSlot && (variant.mode & TAIBehaviorVariant::IssueWhenChanged));
	if (!mustIssue && variant.command == member.m_nIssuedCommand && member.m_pActor->m_pRootBehavior) {
		return true;
	}
	const TAIBehaviorCommand& command = m_pTemplate->commands[variant.command];
	member.m_nIssuedCommand = variant.command;
	return member.m_pActor->AIT_SetBehavior(command.behavior, ParseBehaviorCommand(command, *this));
}
