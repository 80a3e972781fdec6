// A template of a brain while it is being read. It is written when all of its lines are known.
#pragma once

#include "tools/brain_bytes.h"
#include "tools/brain_names.h"

// In a file, a program ends with an instruction that has no test. If the text has no such line, the writer adds an instruction
// to stay in the present step or variant.
struct BrainProgram {
	struct Target {
		i32 line, number;
	};

	Records operations;
	std::vector<Target> jumps, switches; // to instructions, and to variants
	bool isEnded = false;
};

struct BrainVariant {
	std::string name;
	i32 command = 0;
	u16 mode = 0;
	f32 time = 0;
	BrainProgram program;
	Records signals;
};

struct BrainBehavior {
	std::string name;
	i32 line = 0;
	std::vector<BrainVariant> variants;
	Records signals;
};

struct BrainRole {
	std::string name;
	i32 line = 0;
	bool isMandatory = false;
	Bytes suits, prefers;
	std::vector<BrainBehavior> behaviors;
};

struct BrainStep {
	std::string name;
	i32 line = 0;
	std::vector<std::string> players; // roles that have something to do
	f32 time = 120, blockTime = 1, blockedFactor = 0;
	u32 involvement = 0;
	Records slots;
	BrainProgram program;
	Records signals;
};

struct BrainTemplate {
	std::string name;
	i32 line = 0;
	f32 suitability = 0, morale = 0;
	u32 flags = 0;
	f32 memory[4] = {1, 1, 1, 0.5f};
	Records commands, questions, terms;
	std::vector<BrainRole> roles;
	std::vector<BrainStep> steps;
};

// Finds the mistakes that only the whole template shows.
void CheckTemplate(const BrainTemplate& plan, const BrainLines& lines);
Bytes WriteTemplate(const BrainTemplate& plan);
