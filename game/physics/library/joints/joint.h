// A joint constrains one body, or two bodies relative to each other. This file has everything that joints have in common.
// Each class has a header of its own, joint_*.h.
//
// One more class of joints takes:
// - a pair of files joint_*.h and .cpp, with the class's TYPE made by dMakeJointType
// - its number in dJointType, below
// - its row in class_table.cpp, which saves need to find it
// - its type in dFastJoint::Fits (step/fast_joints.cpp), if the fast solver can handle it
// - outside the library, its word in CPhysicJoint::ReadJointType, if levels may use it
#pragma once

#include "game/physics/library/float4.h"
#include "game/physics/library/world_object.h"

namespace physics {

struct dxTempPosR;

enum dJointType : i32 {
	dJointTypeNone = 0,
	dJointTypeBall = 1,
	dJointTypeHinge = 2,
	dJointTypeSlider = 3,
	dJointTypeContact = 4,
	dJointTypeUniversal = 5,
	dJointTypeHinge2 = 6,
	dJointTypeFixed = 7,
	dJointTypeMotion = 8,
	dJointTypePoint = 9,
	dJointTypeFarkop = 10,
	dJointTypeNull = 11,
	dJointTypeAMotor = 12,
	dJointTypeVelocity = 13,
	dJointTypeForcevelocity = 14,
};

enum dJointFlags : u32 {
	// The joint lives in a joint group, which alone destroys it.
	dJOINT_INGROUP = 0x1,
	// Attached with a null first body: the bodies are stored swapped.
	dJOINT_REVERSE = 0x2,
	// A sleeping body is woken when the joint lets go of it.
	dJOINT_WAKEONDETACH = 0x10,
	dJOINT_CONTACT = 0x20,
	dJOINT_DISABLED = 0x40,
	// The joint holds its bodies up, so that they may fall asleep without touching anything.
	dJOINT_MARKSBODIES = 0x80,
	// The first or second body is being replaced: on that side, anchors and axes are in world coordinates.
	dJOINT_HELD1 = 0x100,
	dJOINT_HELD2 = 0x200,
	// The joint's bodies never collide.
	dJOINT_NOCOLLIDE = 0x400,
	// A breakable construction remembers the joint and must be told when it is destroyed.
	dJOINT_INCONSTRUCTION = 0x800,
};

// Parameters of joints and of their motors. dParamGroup addresses the second axis, twice dParamGroup the third.
enum dJointParam : i32 {
	dParamLoStop = 0,
	dParamHiStop = 1,
	dParamVel = 2,
	dParamFMax = 3,
	dParamFudgeFactor = 4,
	dParamBounce = 5,
	dParamCFM = 6,
	dParamERP = 7,
	dParamStopERP = 8,
	dParamStopCFM = 9,
	dParamSuspensionERP = 10,
	dParamSuspensionCFM = 11,
	dParamGroup = 0x100,
};

// How many constraint rows a joint has in this step, and how many of them, the first ones, are unbounded.
struct dJointInfo1 {
	i32 m = 0;
	i32 nub = 0;
};

// The rows that a joint fills. Row i reads J1l v1 + J1a w1 + J2l v2 + J2a w2 = c, with a force between lo and hi. The
// stepper has zeroed the four blocks and c and opened the bounds. Each block holds a row every `rowskip` floats, with room
// for four.
struct dJointInfo2 {
	// Steps in one second, and the share of an error that one step corrects.
	dReal fps;
	dReal erp;
	dReal *J1l, *J1a, *J2l, *J2a;
	i32 rowskip;
	dReal *c, *cfm, *lo, *hi;
	// The row whose force bounds this one, or -1.
	i32* findex;

	// Four floats wide, the last of them 0.
	void SetRow(dReal* block, i32 row, dFloat4 v) const { dStore4(block + row * rowskip, v); }
	void SetRow(dReal* block, i32 row, const dReal* v) const { SetRow(block, row, dLoad3(v)); }
	// Three rows from the given one become the x, y and z unit vectors times the factor.
	void SetUnitRows(dReal* block, i32 row, dReal factor = 1) const {
		SetRow(block, row, dFloat4{factor, 0, 0, 0});
		SetRow(block, row + 1, dFloat4{0, factor, 0, 0});
		SetRow(block, row + 2, dFloat4{0, 0, factor, 0});
	}
	void SetBounds(i32 row, dReal low, dReal high) const {
		lo[row] = low;
		hi[row] = high;
	}
};

// The properties of a joint class; see dMakeJointType.
struct dxJointTypeRecord {
	size_t size;
	void (*init)(dxJoint* joint);
	void (*getInfo1)(dxJoint* joint, dJointInfo1& info);
	void (*getInfo2)(dxJoint* joint, dJointInfo2& info);
	// Moves a joint from one body to another without changing its geometry. First call this with the old body and mode 0.
	// It returns the side that is now held, 1 or 2; or 0 when the body doesn't belong to the joint; or -1 when that side is
	// held already or the class doesn't support this. Then call it with the new body and that side as the mode, which
	// returns -1.
	i32 (*rebind)(dxJoint* joint, dxBody* body, i32 mode);
	dJointType typenum;
};

// Forces and torques that a joint has applied to its bodies in the last step.
struct dJointFeedback {
	dVector4 f1, t1, f2, t2;
};

// Links a joint into the list of a body. The first body's list contains node 1 and the second body's list node 0, so that
// iterating over a body's joints gives the body at the other end.
struct dxJointNode {
	dxJoint* joint = nullptr;
	dxBody* body = nullptr;
	dxJointNode* next = nullptr;
};

struct dxJoint : dxWorldObject<dxJoint> {
	const dxJointTypeRecord* type;
	u32 flags = 0;
	dxJointNode node[2];
	dJointFeedback* feedback = nullptr;
	// The world's step counter when the joint was last taken into an island.
	u32 stamp = 0;
	// dInfinite means unbounded.
	dReal force_limit = 0;
	dReal cfm = 0;
	dReal erp = 0;
	// The places of the bodies before a rebind, or null.
	dxTempPosR* pose = nullptr;
	// Forces of the last step, from which the quick stepper starts the next.
	dReal lambda[6] = {};

	dxJoint(const dxJointTypeRecord& type, bool registered);
	~dxJoint() override;

	void Serialize(dxSerializeContext& context) override;
	dObjectType GetType() const override { return dTypeJoint; }
	void LinkLoaded(dxSerializeContext& context) override;

	// Gives the rows the joint's own error reduction and force mixing instead of the world's.
	void presetInfo2(const dJointInfo1& rows, dJointInfo2& info) const;

	// Marks the body's side as held. Returns the same as `rebind` with mode 0.
	i32 HoldBody(const dxBody* body);
	// Ends the hold on side 1 or 2, with another body there.
	void ReplaceBody(i32 side, dxBody* body);
	bool IsHeld() const { return flags & (dJOINT_HELD1 | dJOINT_HELD2); }

	// Defaults for classes that don't need these.
	void Init() {}
	i32 Rebind(dxBody*, i32) { return -1; }
};

// The record of a joint class that has Init, GetInfo1, GetInfo2 and Rebind.
template <class T>
constexpr dxJointTypeRecord dMakeJointType(dJointType typenum) {
	return {
		sizeof(T),
		[](dxJoint* joint) { static_cast<T*>(joint)->Init(); },
		[](dxJoint* joint, dJointInfo1& info) { static_cast<T*>(joint)->GetInfo1(info); },
		[](dxJoint* joint, dJointInfo2& info) { static_cast<T*>(joint)->GetInfo2(info); },
		[](dxJoint* joint, dxBody* body, i32 mode) { return static_cast<T*>(joint)->Rebind(body, mode); },
		typenum,
	};
}

// Allocates a joint from its group if it has one, otherwise from world memory.
void* dJointAlloc(dxJointGroup* group, const dxJointTypeRecord& type);
// Fills the common fields, links the joint into the world and runs the class's init.
void dJointSetup(dxJoint* joint, dxWorld* world, dxJointGroup* group);

// A new joint of a class, attached to nothing. Unregistered joints aren't saved.
template <class T>
T* dJointCreate(dxWorld* world, dxJointGroup* group, bool registered = true) {
	T* joint = new (dJointAlloc(group, T::TYPE)) T(registered);
	dJointSetup(joint, world, group);
	return joint;
}

// The joint as its class; a joint of another class ends the process.
[[noreturn]] void dWrongJointType(const dxJoint* joint, dJointType wanted);
template <class T>
T* dJointCast(dxJoint* joint) {
	if (joint->type != &T::TYPE)
		dWrongJointType(joint, T::TYPE.typenum);
	return static_cast<T*>(joint);
}

// Tells the game, releases the bodies and frees the memory. Joints of a group stay until it is emptied.
void dJointDestroy(dxJoint* joint);

// Either body may be null. A joint that holds bodies lets go of them first.
void dJointAttach(dxJoint* joint, dxBody* body1, dxBody* body2);
void dJointDetach(dxJoint* joint);
// Index 0 or 1, in the order given to dJointAttach; null for any other.
dxBody* dJointGetBody(const dxJoint* joint, i32 index);
dJointType dJointGetType(const dxJoint* joint);
void* dJointGetData(const dxJoint* joint);
void dJointSetData(dxJoint* joint, void* data);

// A disabled joint takes no part in steps and doesn't keep its bodies from colliding.
void dJointEnable(dxJoint* joint);
void dJointDisable(dxJoint* joint);
bool dJointIsEnabled(const dxJoint* joint);

// Both take effect at the next attach, enable or disable.
void dJointSetWakeOnDetach(dxJoint* joint);
void dJointSetNoCollide(dxJoint* joint);

void dJointSetFeedback(dxJoint* joint, dJointFeedback* feedback);
dJointFeedback* dJointGetFeedback(const dxJoint* joint);

// Force limit, CFM and ERP of the joint itself; other parameters are ignored.
void dJointSetCommonParam(dxJoint* joint, i32 parameter, dReal value);

// Whether a joint that is not of the given type connects the bodies.
bool dAreConnectedExcluding(const dxBody* body1, const dxBody* body2, dJointType type);
// Whether joints, or the sides that the bodies belong to, keep the two from colliding.
bool dBodiesShareNonContactJoint(const dxBody* body1, const dxBody* body2);

} // namespace physics
