// Small records that some bodies carry.
#pragma once

#include "game/physics/library/object.h"

namespace physics {

// How a body hangs on another, which it follows rigidly.
struct dxAttachInfo : dxSerializable {
	// Pose in the frame of the carrier.
	dQuaternion rel_q = {};
	dVector3 rel_pos = {};
	// The carrier, and the next body that is attached to it.
	dxBody* to = nullptr;
	dxBody* next = nullptr;
	// Load that it can still take.
	dReal strength = 0;

	dxAttachInfo() : dxSerializable(true) {}
	explicit dxAttachInfo(dForLoading) : dxSerializable(true) {}

	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxAttachInfo"; }
};

// Force and torque of the last step, kept for the game when it asked for them.
struct dxForceStorage : dxSerializable {
	dVector3 force = {};
	dVector3 torque = {};

	dxForceStorage() : dxSerializable(true) {}
	explicit dxForceStorage(dForLoading) : dxSerializable(true) {}

	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxForceStorage"; }
};

} // namespace physics
