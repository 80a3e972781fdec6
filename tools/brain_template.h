// A template of a brain, as its lines describe it, until all of it is known and can be written.
#pragma once

#include "tools/brain_bytes.h"
#include "tools/brain_names.h"

// A program ends with an instruction that has no test; without one of its own, it ends by staying where it is.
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

// Finds what only the whole template shows.
void CheckTemplate(const BrainTemplate& plan, const BrainLines& lines);
Bytes WriteTemplate(const BrainTemplate& plan);
