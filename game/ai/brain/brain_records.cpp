#include "game/ai/brain/brain_records.h"

#include <algorithm>

#include "game/ai/brain/brain_reader.h"
#include "game/ai/brain/tai_brain.h"

// --- Conditions ---

bool TAICondition::Load(CBrainReader& reader) {
	static constexpr i32 SMALLEST_CASE = 42; // two expressions without children
	static constexpr f32 HIGHEST_MARGIN = 100;
	u32 unused[2];
	i32 nameLength, caseCount;
	return reader.Read(unused, threshold, nameLength, keepMargin, flags, caseCount) && threshold >= 0 && keepMargin <= HIGHEST_MARGIN &&
	       reader.ReadText(name, nameLength) && precondition.Load(reader) && weight.Load(reader) &&
	       reader.Allocate(cases, caseCount, SMALLEST_CASE) && std::all_of(cases.begin(), cases.end(), [&](TAIConditionCase& next) {
			   return next.condition.Load(reader) && next.weight.Load(reader);
		   });
}

f32 TAICondition::GetValue(CTAIMaster& master) const {
	for (const TAIConditionCase& next : cases) {
		if (next.condition.Test(master)) {
			return next.weight.GetValue(master);
		}
	}
	return weight.GetValue(master);
}

bool TAICondition::IsApplicable(u32 context) const {
	return weight.IsApplicable(context) && precondition.IsApplicable(context) &&
	       std::all_of(cases.begin(), cases.end(), [&](const TAIConditionCase& next) {
			   return next.condition.IsApplicable(context) && next.weight.IsApplicable(context);
		   });
}

bool TAICondition::FitsBudget(i32& nodesLeft) const {
	return weight.FitsBudget(nodesLeft) && precondition.FitsBudget(nodesLeft) &&
	       std::all_of(cases.begin(), cases.end(), [&](const TAIConditionCase& next) {
			   return next.condition.FitsBudget(nodesLeft) && next.weight.FitsBudget(nodesLeft);
		   });
}

// --- Groups, types and variables ---

bool TAITemplateGroup::Load(CBrainReader& reader) {
	u8 nameLength;
	i32 entryCount;
	if (!reader.ReadTag("GRP") || !reader.Read(nameLength) || !reader.ReadText(name, nameLength) || !reader.Read(entryCount) ||
	    entryCount < 1 || !reader.ReadArray(entries, entryCount)) {
		return false;
	}
	const CTAIBrain& brain = reader.GetBrain();
	return std::all_of(entries.begin(), entries.end(), [&](const Entry& entry) {
		// Squads choose a template before anybody has a role.
		return brain.m_Templates.Has(entry.templateIndex) && brain.m_Conditions.Has(entry.conditionIndex) &&
		       brain.m_Conditions[entry.conditionIndex].IsApplicable(0);
	});
}

static constexpr f32 DEFAULT_DISTANCE = -1;

bool TAIMonsterType::Load(CBrainReader& reader) {
	u8 nameLength;
	u16 wantedSquadSize; // see squadSize
	if (!reader.ReadTag("MST") || !reader.Read(nameLength) || nameLength == 0 || !reader.ReadText(name, nameLength) ||
	    !reader.Read(wantedSquadSize, templateGroup, memoryTime) || !reader.GetBrain().m_TemplateGroups.Has(templateGroup) ||
	    memoryTime < 0) {
		return false;
	}
	for (i32 type = 0; type < eatAlarmCount; type++) {
		f32& distance = alarmDistances[type];
		if (!reader.Read(distance) || (distance < 0 && distance != DEFAULT_DISTANCE)) {
			return false;
		}
		if (distance == DEFAULT_DISTANCE) {
			distance = GetDefaultAlarmDistance(type);
		}
	}
	return true;
}

void TAIMonsterType::MakeScripted() {
	name.Set("<scripted>", TAG_AI);
	for (i32 type = 0; type < eatAlarmCount; type++) {
		alarmDistances[type] = GetDefaultAlarmDistance(type);
	}
}

bool TAIVariable::Load(CBrainReader& reader) {
	static constexpr f32 LEAST_PERCENTAGE = 0, HIGHEST_PERCENTAGE = 100;
	u8 nameLength;
	if (!reader.ReadTag("VAR") || !reader.Read(nameLength) || nameLength == 0 || !reader.ReadText(name, nameLength) ||
	    !reader.Read(value, highest, lowest, flags)) {
		return false;
	}
	if (flags & Percentage) {
		highest = std::clamp(highest, LEAST_PERCENTAGE, HIGHEST_PERCENTAGE);
		lowest = std::clamp(lowest, LEAST_PERCENTAGE, HIGHEST_PERCENTAGE);
	}
	return lowest <= value && value <= highest;
}
