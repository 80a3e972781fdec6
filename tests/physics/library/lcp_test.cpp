#include <doctest/doctest.h>

#include <algorithm>
#include <cmath>

#include "game/physics/library/library_random.h"
#include "game/physics/library/step/lcp.h"

using namespace physics;

namespace {

constexpr int SKIP = 8;

struct System {
	int m;
	dReal A[MAX_JOINT_ROWS * SKIP] = {}, rhs[MAX_JOINT_ROWS], lo[MAX_JOINT_ROWS], hi[MAX_JOINT_ROWS];
	int findex[MAX_JOINT_ROWS];
	dReal lambda[MAX_JOINT_ROWS];

	static dReal Random() { return dRandInt(2001) / 1000.0f - 1; }

	// A symmetric positive matrix, and limits that some rows leave.
	explicit System(int m) : m(m) {
		dReal root[MAX_JOINT_ROWS][MAX_JOINT_ROWS];
		for (int i = 0; i < m; i++) {
			for (int k = 0; k < m; k++)
				root[i][k] = Random();
			rhs[i] = 3 * Random();
			hi[i] = dRandInt(3) ? 1 + Random() : dInfinite;
			lo[i] = dRandInt(3) ? -1 - Random() : 0;
			findex[i] = -1;
		}
		for (int i = 0; i < m; i++)
			for (int k = 0; k < m; k++) {
				A[i * SKIP + k] = i == k ? 0.1f : 0;
				for (int j = 0; j < m; j++)
					A[i * SKIP + k] += root[i][j] * root[k][j];
			}
	}

	dReal Excess(int row) const {
		dReal sum = -rhs[row];
		for (int k = 0; k < m; k++)
			sum += A[row * SKIP + k] * lambda[k];
		return sum;
	}
};

} // namespace

TEST_CASE("both solvers keep every row inside its limits and meet all that are free") {
	dRandSetSeed(5);
	for (int round = 0; round < 600; round++) {
		System system(1 + round % MAX_JOINT_ROWS);
		const dRowLimits limits = {system.lo, system.hi, system.findex};
		const bool exact = round & 1;
		if (exact) {
			dSolveLCP(system.A, system.rhs, system.lambda, system.m, SKIP, limits);
		} else {
			dReal changed[MAX_JOINT_ROWS];
			std::copy_n(system.rhs, system.m, changed);
			dSolveLCPStepFast(system.A, changed, system.lambda, system.m, SKIP, limits);
		}
		for (int i = 0; i < system.m; i++) {
			CAPTURE(round);
			CAPTURE(i);
			const dReal force = system.lambda[i], excess = system.Excess(i);
			REQUIRE(force >= system.lo[i] - 1e-4f);
			REQUIRE(force <= system.hi[i] + 1e-4f);
			const bool low = force<system.lo[i] + 1e-4f, high = force> system.hi[i] - 1e-4f;
			if (!low && !high)
				REQUIRE(std::fabs(excess) < 0.01f);
			// At a limit the exact solver only gives way in the limit's direction.
			if (exact && low && !high)
				REQUIRE(excess > -0.01f);
			if (exact && high && !low)
				REQUIRE(excess < 0.01f);
		}
	}
}

TEST_CASE("friction stays below its share of the normal force, and a row that says nothing new gets none") {
	for (bool exact : {false, true}) {
		CAPTURE(exact);
		const dReal A[] = {2, 0, 0, 0, 2, 0, 0, 0, 2}, lo[] = {0, -0.5f, -0.5f}, hi[] = {dInfinite, 0.5f, 0.5f};
		const int findex[] = {-1, 0, 0};
		dReal rhs[] = {4, 10, -1}, lambda[3];
		(exact ? dSolveLCP(A, rhs, lambda, 3, 3, {lo, hi, findex}) : dSolveLCPStepFast(A, rhs, lambda, 3, 3, {lo, hi, findex}));
		CHECK(lambda[0] == 2);
		CHECK(lambda[1] == 1);
		CHECK(lambda[2] == -0.5f);

		const dReal same[] = {2, 2, 2, 2}, open[] = {-dInfinite, -dInfinite}, up[] = {dInfinite, dInfinite};
		const int none[] = {-1, -1};
		dReal right[] = {4, 4};
		(exact ? dSolveLCP(same, right, lambda, 2, 2, {open, up, none}) : dSolveLCPStepFast(same, right, lambda, 2, 2, {open, up, none}));
		CHECK(lambda[0] + lambda[1] == 2);
	}
}
