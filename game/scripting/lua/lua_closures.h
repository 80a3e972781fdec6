// Compiles code that makes script functions together with their captured variables.
#pragma once

#include <string>
#include <vector>

#include "engine/types.h"

// The interpreter lets functions share a variable only when they are made in the same place. The code is therefore a
// function whose local variables they capture. One function has room for about 200 variables. When there are more, the
// variables that most functions share come first, and functions that have no other variables in common are made in inner
// functions.
class LuaClosures {
public:
	struct Function {
		std::string code;           // as the interpreter writes it
		std::vector<i32> variables; // in the order in which it captures them
	};
	struct Variable {
		i32 function; // a function that captures the variable, and the variable's number there
		i32 place;
	};

	std::vector<Function> functions;
	std::vector<Variable> variables;

	// A compiled function that puts function number n into field n + 1 of its argument. Empty when a function would have to
	// capture too many variables at once.
	std::string Compile() const;
};
