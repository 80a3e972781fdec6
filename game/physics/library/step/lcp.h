// Bounded linear systems of a single joint: at most six rows, each with a lower and an upper limit for its force.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

inline constexpr int MAX_JOINT_ROWS = 6;
// A pivot below this share of its diagonal is only rounding: the row says the same as the rows before it.
inline constexpr dReal DEPENDENT_PIVOT = 1e-6f;

// The limits of the rows of one system. A row with a friction index is limited by its upper bound times the force of
// the row that the index names; the others have an index of -1.
struct dRowLimits {
	const dReal* lo;
	const dReal* hi;
	const int* findex;
};

// Solves A lambda = rhs for m rows, clamping the rows that leave their limits and solving again for the others until
// none is clamped any more. A is symmetric and holds a row every `rowskip` floats; rhs is changed. Rows that depend on
// one another get no force of their own. Systems with friction are solved row by row, which comes close.
void dSolveLCPStepFast(const dReal* A, dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits);

// Solves the same system exactly as a complementarity problem: each row either holds its right side or stands at a
// limit and gives way in that direction. Slower than the clamping solver. The friction limits are taken from the
// forces that the rows before the first friction row have reached.
void dSolveLCP(const dReal* A, const dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits);

} // namespace physics
