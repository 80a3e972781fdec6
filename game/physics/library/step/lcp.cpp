#include "game/physics/library/step/lcp.h"

#include <cmath>

namespace physics {

namespace {

// The rows that still take part, in order. They name rows of the full system, so that every bound and result is found
// by row number however many rows have left.
struct ActiveRows {
	int row[MAX_JOINT_ROWS];
	int count = 0;
};

// L D L' of N rows of A. The factor keeps 1 / D; a dependent row has 0 there. N is fixed so that the loops unroll: most
// joints are contacts with three rows, solved thousands of times in a step.
template <int N>
void SolveRows(const dReal* A, int rowskip, const int* row, dReal* x) {
	dReal L[N][N], scaled[N][N], inverse[N];
#pragma GCC unroll 6
	for (int i = 0; i < N; i++) {
		const dReal* source = A + row[i] * rowskip;
		dReal pivot = source[row[i]];
		const dReal smallest = pivot * DEPENDENT_PIVOT;
#pragma GCC unroll 6
		for (int j = 0; j < i; j++) {
			dReal sum = source[row[j]];
#pragma GCC unroll 6
			for (int k = 0; k < j; k++)
				sum -= scaled[i][k] * L[j][k];
			scaled[i][j] = sum;
			L[i][j] = sum * inverse[j];
			pivot -= sum * L[i][j];
			x[i] -= L[i][j] * x[j];
		}
		inverse[i] = pivot > smallest ? 1 / pivot : 0;
	}
#pragma GCC unroll 6
	for (int i = N - 1; i >= 0; i--) {
		x[i] *= inverse[i];
#pragma GCC unroll 6
		for (int j = i + 1; j < N; j++)
			x[i] -= L[j][i] * x[j];
	}
}

// x holds the right side and receives the solution.
void SolveActive(const dReal* A, int rowskip, const ActiveRows& rows, dReal* x) {
	switch (rows.count) {
	case 1: return SolveRows<1>(A, rowskip, rows.row, x);
	case 2: return SolveRows<2>(A, rowskip, rows.row, x);
	case 3: return SolveRows<3>(A, rowskip, rows.row, x);
	case 4: return SolveRows<4>(A, rowskip, rows.row, x);
	case 5: return SolveRows<5>(A, rowskip, rows.row, x);
	case 6: return SolveRows<6>(A, rowskip, rows.row, x);
	}
}

// Limits lambda[row] to its range, and returns whether it was outside.
bool ClampRow(dReal* lambda, int row, const dRowLimits& limits) {
	dReal lo = limits.lo[row], hi = limits.hi[row];
	if (limits.findex[row] >= 0) {
		hi = std::fabs(hi * lambda[limits.findex[row]]);
		lo = -hi;
	}
	if (lambda[row] > hi) {
		lambda[row] = hi;
		return true;
	}
	if (lambda[row] < lo) {
		lambda[row] = lo;
		return true;
	}
	return false;
}

// Friction changes the normal force that limits it. So each row is solved with the forces that the others have by then,
// and once more when all have one.
void SolveWithFriction(const dReal* A, const dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits) {
	for (int i = 0; i < m; i++)
		lambda[i] = 0;
	for (int pass = 0; pass < 2; pass++)
		for (int i = 0; i < m; i++) {
			const dReal* row = A + i * rowskip;
			dReal missing = rhs[i];
			for (int k = 0; k < m; k++)
				missing -= k == i ? 0 : row[k] * lambda[k];
			lambda[i] = row[i] > 0 ? missing / row[i] : 0;
			ClampRow(lambda, i, limits);
		}
}

} // namespace

void dSolveLCPStepFast(const dReal* A, dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits) {
	for (int i = 0; i < m; i++)
		if (limits.findex[i] >= 0)
			return SolveWithFriction(A, rhs, lambda, m, rowskip, limits);
	ActiveRows active;
	for (int i = 0; i < m; i++) {
		active.row[i] = i;
		lambda[i] = 0;
	}
	active.count = m;
	while (active.count > 0) {
		dReal x[MAX_JOINT_ROWS];
		for (int i = 0; i < active.count; i++)
			x[i] = rhs[active.row[i]];
		SolveActive(A, rowskip, active, x);
		for (int i = 0; i < active.count; i++)
			lambda[active.row[i]] = x[i];

		ActiveRows free;
		int clamped[MAX_JOINT_ROWS];
		int clampedCount = 0;
		for (int i = 0; i < active.count; i++) {
			const int row = active.row[i];
			if (ClampRow(lambda, row, limits))
				clamped[clampedCount++] = row;
			else
				free.row[free.count++] = row;
		}
		if (clampedCount == 0 || free.count == 0)
			return;
		// A clamped row keeps its force; the others are solved again against it.
		for (int i = 0; i < free.count; i++)
			for (int j = 0; j < clampedCount; j++)
				rhs[free.row[i]] -= lambda[clamped[j]] * A[free.row[i] * rowskip + clamped[j]];
		active = free;
	}
}

namespace {

// The exact solver adds one row after another. A row is held when its right side is met, or rests at a limit; while a
// new row is driven to its place, held rows follow so that they stay met, and rows change sides as they reach a limit
// or leave it.
class ExactSolver {
public:
	ExactSolver(const dReal* A, const dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits)
		: A(A), rhs(rhs), lambda(lambda), rowskip(rowskip) {
		for (int i = 0; i < m; i++) {
			lambda[i] = 0;
			lo[i] = limits.lo[i];
			hi[i] = limits.hi[i];
		}
		bool frictionReached = false;
		for (int i = 0; i < m; i++) {
			if (limits.findex[i] >= 0 && !frictionReached) {
				frictionReached = true;
				for (int k = i; k < m; k++) {
					if (limits.findex[k] < 0)
						continue;
					hi[k] = std::fabs(hi[k] * lambda[limits.findex[k]]);
					lo[k] = -hi[k];
				}
			}
			AddRow(i);
		}
	}

private:
	enum State { HELD, AT_LOW, AT_HIGH };

	// How far the row's left side is above its right side.
	dReal Excess(int row, int rows) const {
		dReal sum = -rhs[row];
		for (int k = 0; k < rows; k++)
			sum += A[row * rowskip + k] * lambda[k];
		return sum;
	}

	void AddRow(int row) {
		// Every pass moves one row to another side; the bound only ends a circle that rounding may cause.
		for (int pass = 0; pass < 8 * MAX_JOINT_ROWS; pass++) {
			const dReal excess = Excess(row, row + 1);
			if (excess >= 0 && lambda[row] <= lo[row]) {
				state[row] = AT_LOW;
				return;
			}
			if (excess <= 0 && lambda[row] >= hi[row]) {
				state[row] = AT_HIGH;
				return;
			}
			if (excess == 0 || Drive(row, excess)) {
				state[row] = HELD;
				return;
			}
		}
		state[row] = HELD;
	}

	// Changes the row's force to reduce its excess, as far as all rows allow. Returns true when the excess is gone.
	bool Drive(int row, dReal excess) {
		const dReal direction = excess > 0 ? -1.0f : 1.0f;
		ActiveRows held;
		for (int k = 0; k < row; k++)
			if (state[k] == HELD)
				held.row[held.count++] = k;
		dReal change[MAX_JOINT_ROWS] = {};
		if (held.count > 0) {
			dReal x[MAX_JOINT_ROWS];
			for (int k = 0; k < held.count; k++)
				x[k] = -direction * A[held.row[k] * rowskip + row];
			SolveActive(A, rowskip, held, x);
			for (int k = 0; k < held.count; k++)
				change[held.row[k]] = x[k];
		}
		change[row] = direction;

		auto rate = [&](int k) {
			dReal sum = 0;
			for (int j = 0; j <= row; j++)
				sum += A[k * rowskip + j] * change[j];
			return sum;
		};
		const dReal ownRate = rate(row);
		if (!(std::fabs(ownRate) > A[row * rowskip + row] * DEPENDENT_PIVOT))
			return true;

		dReal step = -excess / ownRate;
		int stopped = row;
		State next = HELD;
		auto consider = [&](dReal length, int k, State side) {
			if (length < step) {
				step = length < 0 ? 0 : length;
				stopped = k;
				next = side;
			}
		};
		for (int k = 0; k <= row; k++) {
			if (k == row || state[k] == HELD) {
				if (change[k] > 0)
					consider((hi[k] - lambda[k]) / change[k], k, AT_HIGH);
				if (change[k] < 0)
					consider((lo[k] - lambda[k]) / change[k], k, AT_LOW);
			} else if (lo[k] < hi[k]) {
				const dReal speed = rate(k);
				if (state[k] == AT_LOW ? speed < 0 : speed > 0)
					consider(-Excess(k, row + 1) / speed, k, HELD);
			}
		}
		for (int k = 0; k <= row; k++)
			lambda[k] += step * change[k];
		if (next != HELD)
			lambda[stopped] = next == AT_HIGH ? hi[stopped] : lo[stopped];
		if (stopped == row)
			return next == HELD;
		state[stopped] = next;
		return false;
	}

	const dReal* A;
	const dReal* rhs;
	dReal* lambda;
	int rowskip;
	dReal lo[MAX_JOINT_ROWS], hi[MAX_JOINT_ROWS];
	State state[MAX_JOINT_ROWS];
};

} // namespace

void dSolveLCP(const dReal* A, const dReal* rhs, dReal* lambda, int m, int rowskip, const dRowLimits& limits) {
	ExactSolver(A, rhs, lambda, m, rowskip, limits);
}

} // namespace physics
