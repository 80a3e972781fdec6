// Models: files that many entities share, and the objects of the level.
#pragma once

#include "engine/entity_state.h"
#include "engine/model_records.h"

// The same handle gives the same object, which all its users share. The animation state is kept in the callers' records,
// which they must bind before they pose or read the model.
class IModel {
public:
	virtual i32 GetId() = 0; // the handle; bit 0x10000000 tells a level object
	virtual const char* GetName() = 0;
	virtual IModel* GetParent() = 0;
	virtual bool IsValid() = 0; // false for level geometry that a physics entity is to move
	virtual i32 GetKind() = 0;  // 0x2000 for a room's volume, else 0
	virtual i32 GetRoom() = 0;
	virtual const char* GetPropertyText() = 0; // or null
	virtual void GetTransform(QVec3* origin, QEuler* angles) = 0;
	virtual void SetTransform(const QVec3* origin, const QEuler* angles) = 0;
	virtual void GetDisplacement(QVec3* out) = 0;    // how far it has moved from its place in the level file
	virtual void GetBounds(i32 kind, BBox* out) = 0; // 1 in the world, 2 and 0x100 in the model's own frame
	virtual i32 GetPartCount(i32 kind) = 0;          // animations: 0 its own, 1 with its parents'

	virtual i32 FindAnimation(const char* name) = 0;
	virtual const char* GetAnimationName(i32 index) = 0;
	virtual bool StartAnimation(const char* name, i32 channel) = 0;
	virtual bool SetAnimation(i32 index, u32 control) = 0; // low byte channel; 0x100 blend, 0x10000 pause, 0x20000 go on
	virtual void SetAnimState(TAnimChannelState* record, i32 channel) = 0;
	virtual TAnimChannelState* GetAnimState(i32 channel) = 0;
	virtual void Update(bool advance) = 0; // true moves the bound records on, false computes the pose
	// kind 0 server lines, 1 client lines, 2 (animation -1) initserver lines; | 0x100 all of the animation.
	virtual bool HasFrameEvents(i32 kind, i32 animation) = 0;
	virtual void GetFrameEvents(i32 kind, i32 animation, f32 from, f32 to, FrameEventList* out) = 0;

	virtual i32 GetBoneCount() = 0;
	virtual i32 GetTagCount() = 0;
	virtual i32 FindTag(const char* name) = 0; // bone index, or tag index | 0x800000; -1 none
	virtual const char* GetTagName(i32 tag) = 0;
	virtual i32 GetParentBone(i32 tag) = 0;
	virtual bool GetTagMatrix(i32 tag, QMatrix4* out, bool ownFrame) = 0;
	virtual const char* GetSlotItem(const char* slotName) = 0;
	virtual void SetBoneController(i32 bone, const f32* quaternion) = 0;
	virtual void SetBoneRotations(const BoneRotation* list, i32 count) = 0;
	virtual void GetBoneMatrices(const i32* bones, i32 count, QMatrix4* out) = 0;
	virtual void GetPose(QMatrix4* out) = 0; // all bones, then all tags, in the world
	virtual void SetSkin(const void* skin) = 0;
	virtual i32 GetEditorValue() = 0;
};
using ILevelObject = IModel;

inline constexpr i32 LEVEL_MODEL_BIT = 0x10000000;
inline constexpr i32 TAG_INDEX_BIT = 0x800000;
