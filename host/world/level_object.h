// An object of the level: a door, the volume of a trigger or room, a marker.
#pragma once

#include "host/world/model_base.h"

class LevelObject final : public ModelBase {
public:
	using ModelBase::ModelBase;

	// The kind of a room's volume.
	static constexpr i32 ROOM_VOLUME = 0x2000;

	IModel* GetParent() override { return parent; }
	bool IsValid() override { return !isOwnGeometry; }
	i32 GetKind() override { return kind; }
	i32 GetRoom() override { return room; }
	const char* GetPropertyText() override { return properties.empty() ? nullptr : properties.c_str(); }
	void GetTransform(QVec3* origin, QEuler* angles) override;
	void SetTransform(const QVec3* origin, const QEuler* angles) override;
	void GetDisplacement(QVec3* out) override;
	i32 GetPartCount(i32 kind) override;

	// Objects of the level have no skeleton.
	i32 GetBoneCount() override { return 0; }
	i32 GetTagCount() override { return 0; }
	i32 FindTag(const char* tag) override { return -1; }
	const char* GetTagName(i32 tag) override { return nullptr; }
	i32 GetParentBone(i32 tag) override { return -1; }
	bool GetTagMatrix(i32 tag, QMatrix4* out, bool ownFrame) override { return false; }
	const char* GetSlotItem(const char* slotName) override { return nullptr; }
	void SetBoneController(i32 bone, const f32* quaternion) override {}
	void SetBoneRotations(const BoneRotation* list, i32 count) override {}
	void GetBoneMatrices(const i32* list, i32 count, QMatrix4* out) override {}
	void GetPose(QMatrix4* out) override {}

	i32 kind = 0;
	i32 room = -1;
	LevelObject* parent = nullptr;
	bool isOwnGeometry = false; // a physics entity is to move it
	std::string properties;
	i32 line = 0;
	std::string where; // "FILE:LINE: NAME: ", for messages
	Frame rest;        // the place in the level file

private:
	Frame Place() override;
	void Pose() override;

	Frame moved; // what the animation adds: a turn before that place, and a shift after it
	bool isPlaced = false;
	Frame placed; // the place from SetTransform, which replaces all of that
};
