// Script functions with their captured variables, as compiled code that makes them.
#pragma once

#include <string>
#include <vector>

#include "engine/types.h"

// The interpreter lets functions share variables only when they are made in the same place. So the code
// is a function whose local variables they capture. One function has room for some 200 variables: when
// there are more, those that most functions share come first, and what has no other variables in common
// is made in inner functions.
class LuaClosures {
public:
	struct Function {
		std::string code;           // as the interpreter writes it
		std::vector<i32> variables; // in the order in which it captures them
	};
	struct Variable {
		i32 function; // one that captures it, and as which
		i32 place;
	};

	std::vector<Function> functions;
	std::vector<Variable> variables;

	// A compiled function that puts function number n into field n + 1 of its argument. Empty when a function
	// would have to capture too many variables at once.
	std::string Compile() const;
};
