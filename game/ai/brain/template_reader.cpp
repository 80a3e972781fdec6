// Templates are read in one go, from commands to steps: later records refer to earlier ones by index.
#include <algorithm>

#include "engine/text.h"
#include "game/ai/behaviours/behavior_types.h"
#include "game/ai/brain/brain_reader.h"
#include "game/ai/brain/tai_brain.h"

// A test is a run of terms from one marked First to one marked Last, and others refer to it by the
// index of its start. If term 4 is First and term 6 is Last, 4 is a start but 5 is not. A test of
// one term has both marks. A second First before the Last means that the run was never closed, so
// it is refused.
bool TAITemplate::IsTestStart(i32 term) const {
	if (!testTerms.Has(term) || testTerms[term].combine != TAITestTerm::First || testTerms[term].flags & TAITestTerm::NegateAll) {
		return false;
	}
	while (!(testTerms[term].flags & TAITestTerm::Last)) {
		term++;
		if (!testTerms.Has(term) || testTerms[term].combine == TAITestTerm::First) {
			return false;
		}
	}
	return true;
}

namespace {
// Fills one plan and checks each part against those already in it: variants against commands,
// programs and signals against test terms, steps against roles. Reading the parts in another order
// would break these checks.
class CTemplateReader {
public:
	CTemplateReader(CBrainReader& reader, TAITemplate& plan) : m_Reader(reader), m_Plan(plan) {}

	bool Read();

private:
	bool ReadCommand(TAIBehaviorCommand& command);
	bool ReadRole(TAITemplateRole& role);
	bool ReadBehavior(TAIRoleBehavior& behavior);
	bool ReadVariant(TAIBehaviorVariant& variant, i32 variantCount);
	bool ReadStep(TAITemplateStep& step);
	bool ReadRoleSlots(TAITemplateStep& step, i32 count);
	bool ReadSignals(TTaggedArray<TAISignalOp>& signals);
	bool ReadProgram(TTaggedArray<TAIProgramOp>& program, i32 count);
	bool IsVariantOpSound(const TAIProgramOp& op, i32 variantCount, i32 instructionCount) const;
	// An index of -1 stands for no test.
	bool IsTest(i32 test) const { return test == -1 || m_Plan.IsTestStart(test); }

	CBrainReader& m_Reader;
	TAITemplate& m_Plan;
};
} // namespace

bool TAITemplate::Load(CBrainReader& reader) {
	return CTemplateReader(reader, *this).Read();
}

// Makes the records and reads each. The size is that of the smallest one.
template <class Record, class ReadRecord>
static bool ReadEach(CBrainReader& reader, TTaggedArray<Record>& records, i32 count, i32 leastSize, ReadRecord readRecord) {
	// The records are read in the order of the array, and the first that fails ends the reading.
	return reader.Allocate(records, count, leastSize) && std::all_of(records.begin(), records.end(), readRecord);
}

bool CTemplateReader::Read() {
	static constexpr f32 LEAST_MORALE = -100, HIGHEST_MORALE = 100;
	static constexpr i32 MOST_TERMS = 0x7FFE;
	TAITemplate& plan = m_Plan;
	i32 stepCount, roleCount, nameLength, commandCount, termCount, expressionCount;
	f32 spare;
	if (!m_Reader.ReadTag("TEMPLATE") || !m_Reader.Read(plan.leastSuitability, stepCount, roleCount, nameLength, plan.moraleChange,
	                                                    commandCount, plan.flags, termCount, expressionCount)) {
		return false;
	}
	for (f32& factor : plan.enemyMemoryFactors) {
		if (!m_Reader.Read(factor) || factor < 0) {
			return false;
		}
	}
	// The spare number isn't kept, but must be read so that the next read starts at the right
	// place.
	if (!m_Reader.Read(spare) || spare < 0 || plan.leastSuitability < 0 || stepCount < 1 || roleCount < 1 ||
	    roleCount > MAX_TEMPLATE_ROLES || plan.moraleChange < LEAST_MORALE || plan.moraleChange > HIGHEST_MORALE || commandCount < 1 ||
	    termCount > MOST_TERMS) {
		return false;
	}
	// The conditions are complete by now, so the bounds check on an expression can follow its
	// references into them.
	return m_Reader.ReadText(plan.name, nameLength) &&
	       ReadEach(m_Reader, plan.commands, commandCount, 5, [&](auto& command) { return ReadCommand(command); }) &&
	       ReadEach(m_Reader, plan.expressionTests, expressionCount, 21,
	                [&](auto& test) { return test.Load(m_Reader) && IsBounded(test); }) &&
	       m_Reader.ReadArray(plan.testTerms, termCount) &&
	       ReadEach(m_Reader, plan.roles, roleCount, 70, [&](auto& role) { return ReadRole(role); }) &&
	       ReadEach(m_Reader, plan.steps, stepCount, 60, [&](auto& step) { return ReadStep(step); });
}

bool CTemplateReader::ReadCommand(TAIBehaviorCommand& command) {
	static constexpr size_t LONGEST_NAME = 31;
	if (!m_Reader.ReadText(command.text)) {
		return false;
	}
	const std::string_view text = command.text.Text();
	char name[LONGEST_NAME + 1];
	// The command's first word names the behavior, and the rest stays in the text: "abc 1 2" gives
	// "abc". Without a blank or tab the whole text is the name.
	CopyText(name, text.substr(0, text.find_first_of(" \t")));
	command.behavior = FindBehaviorType(name);
	return command.behavior != -1;
}

// --- Roles ---

bool CTemplateReader::ReadRole(TAITemplateRole& role) {
	u32 isMandatory;
	i32 behaviorCount;
	// Suitability is rated with only EXPR_ROLE set, which by the rule in KnowsThem also admits
	// expressions about an enemy.
	if (!m_Reader.ReadText(role.name) || !m_Reader.Read(isMandatory) || isMandatory > 1 || !role.suitability.Load(m_Reader) ||
	    !IsBounded(role.suitability) || !role.suitability.IsApplicable(EXPR_ROLE) || !role.enemyPreference.Load(m_Reader) ||
	    !IsBounded(role.enemyPreference) || !role.enemyPreference.IsApplicable(EXPR_ROLE | EXPR_ENEMY) || !m_Reader.Read(behaviorCount) ||
	    behaviorCount < 1) {
		return false;
	}
	role.isMandatory = isMandatory;
	// This adds to a running count, so a plan must be read only once.
	m_Plan.mandatoryRoleCount += i32(isMandatory);
	return ReadEach(m_Reader, role.behaviors, behaviorCount, 20, [&](auto& behavior) { return ReadBehavior(behavior); });
}

bool CTemplateReader::ReadBehavior(TAIRoleBehavior& behavior) {
	u32 spare;
	i32 variantCount;
	// The variants get the full count, because a program may switch to a variant that is read
	// after it.
	return m_Reader.ReadTag("RLST") && m_Reader.Read(spare) && spare == 0 && m_Reader.ReadText(behavior.name) &&
	       m_Reader.Read(variantCount) && variantCount >= 1 &&
	       ReadEach(m_Reader, behavior.variants, variantCount, 28, [&](auto& variant) { return ReadVariant(variant, variantCount); }) &&
	       ReadSignals(behavior.signals);
}

bool CTemplateReader::ReadVariant(TAIBehaviorVariant& variant, i32 variantCount) {
	static constexpr u16 KNOWN_MODES = 0x3;
	i32 instructionCount;
	// The command must be one the template already has, and only the two lowest mode bits may be
	// set: 3 passes and 4 fails.
	return m_Reader.ReadTag("RLSS") && m_Reader.Read(variant.command, variant.mode) && m_Plan.commands.Has(variant.command) &&
	       !(variant.mode & ~KNOWN_MODES) && m_Reader.ReadText(variant.name) && m_Reader.Read(variant.time, instructionCount) &&
	       ReadProgram(variant.program, instructionCount) &&
	       std::all_of(variant.program.begin(), variant.program.end(),
	                   [&](const TAIProgramOp& op) { return IsVariantOpSound(op, variantCount, instructionCount); }) &&
	       ReadSignals(variant.signals);
}

// A bad instruction here fails the whole brain, whereas one in a step only gets its template
// disabled by Check. The monster types have their places by now but aren't read yet, so only their
// count may be used. It includes the scripted one: 5 types in the file allow 0 to 5.
bool CTemplateReader::IsVariantOpSound(const TAIProgramOp& op, i32 variantCount, i32 instructionCount) const {
	const CTAIBrain& brain = m_Reader.GetBrain();
	const auto isBelow = [&](i32 count) { return op.argument >= 0 && op.argument < count; };
	switch (op.code) {
	case TAIProgramOp::SwitchVariant: return isBelow(variantCount);
	case TAIProgramOp::JumpInVariant: return isBelow(instructionCount);
	case TAIProgramOp::RequestMonsterType: return isBelow(brain.m_MonsterTypes.GetCount());
	case TAIProgramOp::RequestMetaMonsterType: return isBelow(brain.m_nMetaMonsterTypes);
	case TAIProgramOp::LeaveSquad:
	case TAIProgramOp::RestartVariantTime:
	case TAIProgramOp::MarkTime: return op.argument == -1;
	default: return false;
	}
}

// --- Steps ---

bool CTemplateReader::ReadStep(TAITemplateStep& step) {
	i32 instructionCount, slotCount, nameLength;
	// The length of the name stands before the times and factors, its text after them. A blocked
	// factor must lie between 0 and 1, both included.
	return m_Reader.ReadTag("SKOVRANDEL$$") &&
	       m_Reader.Read(instructionCount, slotCount, nameLength, step.time, step.blockTime, step.blockedFactor, step.involvement) &&
	       step.time >= 0 && step.blockTime >= 0 && step.blockedFactor >= 0 && step.blockedFactor <= 1 &&
	       m_Reader.ReadText(step.name, nameLength) && ReadRoleSlots(step, slotCount) && ReadProgram(step.program, instructionCount) &&
	       ReadSignals(step.signals);
}

// Every role has exactly one slot, in any order.
bool CTemplateReader::ReadRoleSlots(TAITemplateStep& step, i32 count) {
	// An equal count together with the refusal of repeated roles below ensures that none is left
	// out. With 3 roles, the order 2, 0, 1 passes, while 2, 0, 2 fails at the third slot.
	if (count != m_Plan.roles.GetCount()) {
		return false;
	}
	for (i32 i = 0; i < count; i++) {
		u8 index;
		TAIRoleSlot slot;
		if (!m_Reader.ReadTag("CMD") || !m_Reader.Read(index, slot) || !m_Plan.roles.Has(index)) {
			return false;
		}
		const TTaggedArray<TAIRoleBehavior>& behaviors = m_Plan.roles[index].behaviors;
		// A behavior of -1 marks a slot that isn't filled yet. A filled one can't look like that,
		// because its behavior must be a valid index.
		if (step.roles[index].behavior != -1 || !behaviors.Has(slot.behavior) || !behaviors[slot.behavior].variants.Has(slot.variant)) {
			return false;
		}
		step.roles[index] = slot;
	}
	return true;
}

// --- What steps and variants share ---

bool CTemplateReader::ReadProgram(TTaggedArray<TAIProgramOp>& program, i32 count) {
	// The test for an empty program must come first, since the last instruction is looked at next.
	// That one must have no test of its own.
	return count >= 1 && m_Reader.ReadArray(program, count) && program[count - 1].test == -1 &&
	       std::all_of(program.begin(), program.end(), [&](const TAIProgramOp& op) { return IsTest(op.test); });
}

bool CTemplateReader::ReadSignals(TTaggedArray<TAISignalOp>& signals) {
	// A single byte, so there are at most 255 signals; 0 is allowed.
	u8 count;
	return m_Reader.ReadTag("SHD") && m_Reader.Read(count) && m_Reader.ReadArray(signals, count) &&
	       std::all_of(signals.begin(), signals.end(), [&](const TAISignalOp& op) {
			   // A role of -1 is accepted as well as an existing one. Invert must come with a mask
			   // of 0, while the other operations may have any mask.
			   return IsTest(op.test) && (op.role == -1 || m_Plan.roles.Has(op.role)) && op.operation >= TAISignalOp::Invert &&
		              op.operation <= TAISignalOp::Xor && (op.operation != TAISignalOp::Invert || op.mask == 0);
		   });
}
