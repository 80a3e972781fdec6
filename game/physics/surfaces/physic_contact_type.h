// The contact between two materials.
#pragma once

#include "game/core/text/struct_parser.h"
#include "game/core/text/unset_float.h"
#include "game/physics/library/joints/joint_contact.h"

// A block of the surfaces file. The library's parameters are copied to contact joints as they are here. Parameters that the
// file doesn't set are missing in the modes.
struct PhysicContactType final : CStructParser {
	PhysicContactType();

	void OnParsed() override;
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	bool HasEffect() const { return soundIndex != -1 || particlesIndex != -1; }

	physics::dSurfaceParameters surface;
	TShortString name;
	// Friction grows with the pressure, along the first and the second direction.
	bool approx1 = true;
	bool approx2 = true;
	i32 particlesIndex = -1; // a model
	TShortString particlesName;
	i32 particlesInterval; // milliseconds
	TShortString soundName;
	i32 soundIndex = -1;
	i32 soundInterval;
	// Weaker hits than mindepth make no effect; from maxdepth on it is full.
	f32 maxdepth;
	f32 mindepth;
};
