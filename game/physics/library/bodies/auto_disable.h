// The conditions under which a resting body goes to sleep: named templates in a list of the world.
#pragma once

#include "game/physics/library/object.h"

namespace physics {

// The form in which callers pass and receive them.
struct dAutoDisableParams {
	// 0 keeps the bodies awake.
	i32 steps;
	// Seconds that a body must stay within the thresholds of level 0 or 1.
	dReal time0, time1;
	// How far it may move and turn meanwhile.
	dReal lvel0, avel0, lvel1, avel1;
};

struct dAutoDisable : dxSerializable {
	u32 steps = 1;
	dReal time0 = 0.7f;
	dReal time1 = 3.0f;
	// Squares of the thresholds.
	dReal lvel0_sq = 0.04f * 0.04f;
	dReal avel0_sq = 0.04f * 0.04f;
	dReal lvel1_sq = 0.2f * 0.2f;
	dReal avel1_sq = 0.2f * 0.2f;
	dAutoDisable* next = nullptr;
	char name[32] = {};

	// A longer name is cut at 31 characters.
	explicit dAutoDisable(const char* name);
	explicit dAutoDisable(dForLoading) : dxSerializable(true) {}

	void Set(const dAutoDisableParams& params);
	void Get(dAutoDisableParams& params) const;

	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dAutoDisable"; }
};

} // namespace physics
