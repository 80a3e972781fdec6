/*
 * Writes bytecode by hand for a tree of maker functions. Compile starts Make with all the
 * functions and nothing captured. Make gives variables registers, makes each function whose
 * variables all have a place, and passes the rest, split by FindGroups, to MakeGroup, which calls
 * Make again for a nested maker. A place is the instruction that must follow OP_CLOSURE to capture
 * the variable, so registers and outer variables are handled alike. A variable gets a register in
 * just one maker, because a second register would split it into two variables.
 */
#include "game/scripting/lua/lua_closures.h"

#include <algorithm>
#include <map>
#include <numeric>

// --- Compiled code of version 5.1

static constexpr size_t HEADER_SIZE = 12;
static constexpr size_t MAX_LOCALS = 200;
static constexpr size_t MAX_CAPTURED = 255;
// OP_CLOSURE names its function in an 18-bit field, so the highest index is 262143. A maker never
// has more constants than inner functions, so this limit covers OP_LOADK too.
static constexpr i32 MAX_INNER = 1 << 18;

namespace {

enum Operation : u32 { OP_MOVE = 0, OP_LOADK = 1, OP_GETUPVAL = 4, OP_SETTABLE = 9, OP_CALL = 28, OP_RETURN = 30, OP_CLOSURE = 36 };

// From the lowest bit: 6 bits for the operation, 8 for a, 9 for c and 9 for b. Note that c lies
// below b.
u32 MakeABC(Operation operation, size_t a, size_t b, size_t c) {
	return operation | u32(a) << 6 | u32(c) << 14 | u32(b) << 23;
}

u32 MakeABx(Operation operation, size_t a, size_t b) {
	return operation | u32(a) << 6 | u32(b) << 14;
}

template <class T>
void Append(std::string& out, T value) {
	out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// The length includes the closing zero: "abc" is written as 4, then four bytes.
void AppendText(std::string& out, const std::string& text) {
	Append(out, text.size() + 1);
	out.append(text.c_str(), text.size() + 1);
}

// A function that makes other functions. Its argument, the list for them, is in register 0, followed by the variables.
struct Maker {
	size_t captured;
	size_t locals;
	std::vector<u32> code = {};
	std::vector<f64> constants = {};
	std::string inner = {};
	i32 innerCount = 0;

	size_t Free() const { return locals + 1; } // the first register behind the variables

	void Write(std::string& out, const char* source) {
		code.push_back(MakeABC(OP_RETURN, 0, 1, 0));
		// A length of zero makes the interpreter use the source of the enclosing function.
		source ? AppendText(out, source) : Append(out, size_t(0));
		Append(out, i32(0)); // lines
		Append(out, i32(0));
		// The last byte is the stack size: the list, the variables and two working registers. For
		// 200 variables that is 203, which still fits.
		out += {char(captured), 1, 0, char(Free() + 2)};
		Append(out, i32(code.size()));
		for (u32 instruction : code) {
			Append(out, instruction);
		}
		Append(out, i32(constants.size()));
		for (f64 constant : constants) {
			out += char(3); // a number
			Append(out, constant);
		}
		Append(out, innerCount);
		out += inner;
		for (i32 i = 0; i < 3; i++) {
			Append(out, i32(0)); // lines and names for debugging
		}
	}
};

// --- Where variables are made

class Compiler {
public:
	explicit Compiler(const LuaClosures& closures) : closures(closures), leaders(closures.variables.size()) {}

	// Makes those functions whose outer variables are already captured.
	bool Make(const std::vector<i32>& functions, const std::vector<i32>& outer, const char* source, std::string& out);

private:
	using Places = std::map<i32, u32>; // variable -> the instruction that captures it

	const std::vector<i32>& VariablesOf(i32 function) const { return closures.functions[size_t(function)].variables; }
	std::vector<i32> ChooseLocals(const std::vector<i32>& functions, const Places& places) const;
	std::vector<std::vector<i32>> FindGroups(const std::vector<i32>& functions, const Places& places);
	i32 FindLeader(i32 variable);
	bool MakeGroup(const std::vector<i32>& group, const Places& places, Maker& maker);

	const LuaClosures& closures;
	std::vector<i32> leaders; // one for each group of variables that functions have in common
};

std::vector<i32> Compiler::ChooseLocals(const std::vector<i32>& functions, const Places& places) const {
	std::map<i32, i32> uses;
	for (i32 function : functions) {
		for (i32 variable : VariablesOf(function)) {
			if (!places.count(variable)) {
				uses[variable]++;
			}
		}
	}
	std::vector<i32> locals;
	for (const auto& [variable, count] : uses) {
		locals.push_back(variable);
	}
	if (locals.size() > MAX_LOCALS) {
		// Among equally used variables the lower number wins, because the map yields them in order
		// and the sort is stable.
		std::stable_sort(locals.begin(), locals.end(), [&](i32 a, i32 b) { return uses[a] > uses[b]; });
		locals.resize(MAX_LOCALS);
	}
	return locals;
}

// Follows the chain to its end and shortens it on the way, which keeps later searches fast.
i32 Compiler::FindLeader(i32 variable) {
	while (leaders[size_t(variable)] != variable) {
		variable = leaders[size_t(variable)] = leaders[size_t(leaders[size_t(variable)])];
	}
	return variable;
}

// Groups the functions that share a variable which has no place yet.
std::vector<std::vector<i32>> Compiler::FindGroups(const std::vector<i32>& functions, const Places& places) {
	if (functions.empty()) {
		return {};
	}
	std::iota(leaders.begin(), leaders.end(), 0);
	std::map<i32, i32> firstOf; // function -> its first variable without a place
	for (i32 function : functions) {
		for (i32 variable : VariablesOf(function)) {
			if (!places.count(variable)) {
				const i32 first = firstOf.try_emplace(function, variable).first->second;
				// Functions with variables {5, 6} and {6, 7} end in one group: 6 gets leader 5,
				// then 7 gets the leader of 6, which is 5.
				leaders[size_t(FindLeader(variable))] = FindLeader(first);
			}
		}
	}
	std::map<i32, std::vector<i32>> groups;
	for (const auto& [function, variable] : firstOf) {
		groups[FindLeader(variable)].push_back(function);
	}
	std::vector<std::vector<i32>> result;
	for (auto& [leader, group] : groups) {
		result.push_back(std::move(group));
	}
	return result;
}

bool Compiler::MakeGroup(const std::vector<i32>& group, const Places& places, Maker& maker) {
	// Sorted by variable, so the capture instructions and the list for Make have the same order.
	// The nested maker relies on this to number what it captured.
	std::map<i32, u32> shared;
	for (i32 function : group) {
		for (i32 variable : VariablesOf(function)) {
			if (const auto place = places.find(variable); place != places.end()) {
				shared.insert(*place);
			}
		}
	}
	maker.code.push_back(MakeABx(OP_CLOSURE, maker.Free(), size_t(maker.innerCount++)));
	std::vector<i32> outer;
	for (const auto& [variable, capture] : shared) {
		outer.push_back(variable);
		maker.code.push_back(capture);
	}
	maker.code.push_back(MakeABC(OP_MOVE, maker.Free() + 1, 0, 0));
	maker.code.push_back(MakeABC(OP_CALL, maker.Free(), 2, 1));
	return Make(group, outer, nullptr, maker.inner);
}

bool Compiler::Make(const std::vector<i32>& functions, const std::vector<i32>& outer, const char* source, std::string& out) {
	if (outer.size() > MAX_CAPTURED) {
		return false;
	}
	Places places;
	for (size_t i = 0; i < outer.size(); i++) {
		places[outer[i]] = MakeABC(OP_GETUPVAL, 0, i, 0);
	}
	const std::vector<i32> locals = ChooseLocals(functions, places);
	for (size_t i = 0; i < locals.size(); i++) {
		// Register 0 holds the list, so the first local is in register 1.
		places[locals[i]] = MakeABC(OP_MOVE, 0, i + 1, 0);
	}
	Maker maker = {outer.size(), locals.size()};
	std::vector<i32> others;
	for (i32 function : functions) {
		const std::vector<i32>& variables = VariablesOf(function);
		// A function without variables passes too and is made at once. One left over lacks a place
		// for at least one variable, so each nested maker has new locals to assign.
		if (!std::all_of(variables.begin(), variables.end(), [&](i32 variable) { return places.count(variable); })) {
			others.push_back(function);
			continue;
		}
		maker.code.push_back(MakeABx(OP_CLOSURE, maker.Free(), size_t(maker.innerCount++)));
		for (i32 variable : variables) {
			maker.code.push_back(places[variable]);
		}
		// The key goes through a register because OP_SETTABLE can address only the first 256
		// constants directly.
		maker.code.push_back(MakeABx(OP_LOADK, maker.Free() + 1, maker.constants.size()));
		maker.code.push_back(MakeABC(OP_SETTABLE, 0, maker.Free() + 1, maker.Free()));
		maker.constants.push_back(function + 1);
		// Inner functions follow each other without headers, in the order of their OP_CLOSURE
		// indexes.
		maker.inner.append(closures.functions[size_t(function)].code, HEADER_SIZE);
	}
	for (const std::vector<i32>& group : FindGroups(others, places)) {
		if (!MakeGroup(group, places, maker)) {
			return false;
		}
	}
	if (maker.innerCount > MAX_INNER) {
		return false;
	}
	maker.Write(out, source);
	return true;
}

} // namespace

std::string LuaClosures::Compile() const {
	if (functions.empty()) {
		return "";
	}
	std::vector<i32> all(functions.size());
	std::iota(all.begin(), all.end(), 0);
	// The header describes the interpreter's number sizes and byte order, so it is taken from code
	// that the interpreter wrote.
	std::string out = functions[0].code.substr(0, HEADER_SIZE);
	return Compiler(*this).Make(all, {}, "=saved functions", out) ? out : "";
}
