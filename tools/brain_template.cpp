#include "tools/brain_template.h"

#include <algorithm>

#include "tools/brain_expressions.h"

// --- Checks

static void CheckProgram(const BrainProgram& program, size_t variants, const BrainLines& lines) {
	const i32 count = program.operations.count + !program.isEnded;
	for (const BrainProgram::Target& jump : program.jumps) {
		lines.RequireAt(jump.line, jump.number < count, "there is no instruction " + std::to_string(jump.number));
	}
	for (const BrainProgram::Target& change : program.switches) {
		lines.RequireAt(change.line, change.number < i32(variants), "there is no variant " + std::to_string(change.number));
	}
}

void CheckTemplate(const BrainTemplate& plan, const BrainLines& lines) {
	const auto quote = [](const std::string& name) { return "\"" + name + "\""; };
	lines.RequireAt(plan.line, !plan.roles.empty(), "template " + quote(plan.name) + " has no role");
	lines.RequireAt(plan.line, !plan.steps.empty(), "template " + quote(plan.name) + " has no step");
	for (const BrainRole& role : plan.roles) {
		lines.RequireAt(role.line, !role.behaviors.empty(), "role " + quote(role.name) + " has no behavior");
		for (const BrainBehavior& behavior : role.behaviors) {
			lines.RequireAt(behavior.line, !behavior.variants.empty(), "behavior " + quote(behavior.name) + " has no variant");
			for (const BrainVariant& variant : behavior.variants) {
				CheckProgram(variant.program, behavior.variants.size(), lines);
			}
		}
		for (const BrainStep& step : plan.steps) {
			const bool plays = std::find(step.players.begin(), step.players.end(), role.name) != step.players.end();
			lines.RequireAt(step.line, plays, "role " + quote(role.name) + " plays nothing in step " + quote(step.name));
		}
	}
	for (const BrainStep& step : plan.steps) {
		CheckProgram(step.program, 0, lines);
	}
}

// --- The bytes

static Bytes WriteSignals(const Records& signals) {
	return Bytes().AddTag("SHD").Add(u8(signals.count)).AddBytes(signals.bytes);
}

// Adds the instruction to stay, if necessary: it goes to the running step, or switches to the running variant.
static Records EndProgram(const BrainProgram& program, size_t running) {
	Records operations = program.operations;
	if (!program.isEnded) {
		operations.Next().Add(i16(0), i16(-1), i32(running));
	}
	return operations;
}

static Bytes WriteRole(const BrainRole& role) {
	Bytes bytes = Bytes()
	                  .AddText(role.name)
	                  .Add(u32(role.isMandatory))
	                  .AddBytes(OrFull(role.suits))
	                  .AddBytes(OrFull(role.prefers))
	                  .Add(i32(role.behaviors.size()));
	for (const BrainBehavior& behavior : role.behaviors) {
		bytes.AddTag("RLST").Add(0).AddText(behavior.name).Add(i32(behavior.variants.size()));
		for (const BrainVariant& variant : behavior.variants) {
			const Records program = EndProgram(variant.program, size_t(&variant - behavior.variants.data()));
			bytes.AddTag("RLSS")
				.Add(i16(variant.command), variant.mode)
				.AddText(variant.name)
				.Add(variant.time, program.count)
				.AddBytes(program.bytes)
				.AddBytes(WriteSignals(variant.signals));
		}
		bytes += WriteSignals(behavior.signals);
	}
	return bytes;
}

static Bytes WriteStep(const BrainStep& step, size_t number) {
	const Records program = EndProgram(step.program, number);
	return Bytes()
	    .AddTag("SKOVRANDEL$$")
	    .Add(program.count, step.slots.count, i32(step.name.size()), step.time, step.blockTime, step.blockedFactor, step.involvement)
	    .AddBytes(step.name)
	    .AddBytes(step.slots.bytes)
	    .AddBytes(program.bytes)
	    .AddBytes(WriteSignals(step.signals));
}

Bytes WriteTemplate(const BrainTemplate& plan) {
	Bytes bytes;
	bytes.AddTag("TEMPLATE")
		.Add(plan.suitability, i32(plan.steps.size()), i32(plan.roles.size()), i32(plan.name.size()), plan.morale, plan.commands.count,
	         plan.flags, plan.terms.count, plan.questions.count, plan.memory, 0.0f);
	bytes.AddBytes(plan.name).AddBytes(plan.commands.bytes).AddBytes(plan.questions.bytes).AddBytes(plan.terms.bytes);
	for (const BrainRole& role : plan.roles) {
		bytes += WriteRole(role);
	}
	for (const BrainStep& step : plan.steps) {
		bytes += WriteStep(step, size_t(&step - plan.steps.data()));
	}
	return bytes;
}
