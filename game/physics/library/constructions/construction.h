// Breakable constructions. A single body carries several parts, each a geom with hit points. A part that takes too much
// damage breaks off with a body of its own. The parts that it held together may then fall apart into several constructions.
#pragma once

#include "game/physics/library/collision/space.h"
#include "game/physics/library/mass.h"

namespace physics {

// Force and torque on a part; only the first three floats of the force are measured.
struct dxConstructionLoad {
	dVector4 force = {};
	dVector4 torque = {};
};

enum dConstructionNodeFlag : u32 {
	// A construction with ground parts is fixed.
	dxCNodeGround = 0x1,
	// Loads below the limit wear the part down.
	dxCNodeGradual = 0x2,
	// Broken, or about to be: takes no more load.
	dxCNodeOverloaded = 0x10000,
	dxCNodeLastOne = 0x20000,
	// The geom has moved relative to the body.
	dxCNodeRecentred = 0x40000,
	// The stored load broke it.
	dxCNodeLoadStored = 0x80000,
	dxCNodeMoved = 0x100000,
	dxCNodeOwnBody = 0x200000,
	// Split off, and not yet taken in by the new construction.
	dxCNodeSplit = 0x400000,
	dxCNodeTookBody = 0x800000,
};

// The last event of a part since the game last asked.
enum dConstructionEvent : i32 {
	dConstructionNothing = 0,
	// Broke off and has its own body,
	dConstructionBroke = 1,
	// and left nothing behind.
	dConstructionBrokeLast = 2,
	// Was the last part and took over the body.
	dConstructionTookBody = 3,
	// Belongs to another construction now.
	dConstructionMoved = 4,
	// The construction's body has no user data yet.
	dConstructionNewBody = 5,
	// The geom has moved relative to the body.
	dConstructionRecentred = 6,
};

// A joint that hangs on a part, and which of its sides while the part changes bodies.
struct dxConstructionJointHandler : dxSerializable {
	dxJoint* joint = nullptr;
	i32 state = 0;

	dxConstructionJointHandler() : dxSerializable(false) {}
	explicit dxConstructionJointHandler(dForLoading) : dxSerializable(true) {}
	const char* GetName() const override { return "dxConstructionJointHandler"; }
};

struct dxConstructionNode : dxSerializable {
	u32 flags = 0;
	// Neighbours in the one list that holds the node.
	dxConstructionNode* next = nullptr;
	dxConstructionNode* prev = nullptr;
	// Null once the node has broken off; then it has a body.
	dxConstruction* owner = nullptr;
	dxBody* body = nullptr;
	dxGeom* geom = nullptr;
	// For the body that a single part gets, and for the part within its construction.
	dReal body_mass = 1;
	dReal part_mass = 1;
	// The pass that last reached the node, or dQueued.
	u32 update_id = 0;
	// The part's own frame in the construction body's.
	dVector4 frame_pos = {};
	dMatrix3 frame_R;
	dxConstructionLoad load;
	dReal hitpoints = 1e6f;
	// Ends with null. The count is that of the slots.
	dxConstructionNode** neighbours = nullptr;
	i32 neighbour_count = 0;
	dxConstructionJointHandler* joints = nullptr;
	i32 joint_count = 0;

	static constexpr u32 QUEUED = 0xFFFFFFFF;

	dxConstructionNode();
	explicit dxConstructionNode(dForLoading) : dxConstructionNode() {}
	~dxConstructionNode() override;

	// Judges a load. With a body it is a contact that this body feels, without one a hit; without load the part breaks.
	void SetOverLoaded(dxBody* by, const dxConstructionLoad* by_load);

	// For the processing of constructions:
	// The part breaks off, or keeps its construction's body as the last one.
	void ProcessOverLoaded();
	void TakeOverBody();
	// Transforms go to a new body by themselves when the construction asks them, also those in a space. This
	// is for a part that is a bare shape.
	void AttachShape(dxBody* to);
	// Forgets neighbours that are no longer in the same construction.
	void CheckNearest();
	// Mode 0 lets the joints go of the body, 1 attaches them to it.
	void ProcessJoints(dxBody* to, i32 mode);
	void ForgetJoint(const dxJoint* joint);
	// The geom is being destroyed. That may be the end of the node.
	void ReleaseGeom();
	// Allocates memory for that many joints.
	void MakeJoints(i32 count);

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxConstructionNode"; }

private:
	void SerializeLinks(dxSerializeContext& context);
	// Leaves the construction for a body of its own.
	void Leave(dxBody* alone);
	// Makes the part the one shape of a body that stands where the part stood in its construction.
	void CarryAlone(dxBody* alone);
};

// A list of nodes through their own links; a node is in one list at most.
struct dxConstructionList {
	dxConstructionNode* head = nullptr;
	dxConstructionNode* tail = nullptr;

	bool Empty() const { return !head; }
	void AddFirst(dxConstructionNode* node);
	void AddLast(dxConstructionNode* node);
	// Ground parts first.
	void AddSort(dxConstructionNode* node);
	void Del(dxConstructionNode* node);
	dxConstructionNode* Pop();
	void Swap(dxConstructionList& other);
	// Puts the other list's nodes in front of this one's.
	void Concatenate(dxConstructionList& other);
	// The nodes wait for their new construction.
	void ChangeOwner();
	void CheckNearest();
	void ProcessJoints(dxBody* body, i32 mode);
};

enum dConstructionFlag : u32 {
	// No part takes a load.
	dxCHold = 0x1,
	dxCJointsDetached = 0x2,
	dxCClaimed = 0x4,
};

// The parts of one body.
struct dxConstruction : dxSerializable {
	// In the manager's list.
	dxConstruction* next = nullptr;
	// Null when the construction is to be freed.
	dxBody* body = nullptr;
	// For the parts that the running pass has reached.
	dMass mass;
	u32 flags = 0;
	// All parts, or those that the pass hasn't reached yet.
	dxConstructionList current_list;
	dxConstructionList update_list;
	dxConstructionList overloaded_list;
	dxConstructionList queue;
	u32 update_id = 1;
	// Place in the pool.
	i32 index;
	// Holds the parts' geoms.
	dxSimpleSpace space;

	explicit dxConstruction(i32 index);
	~dxConstruction() override;

	bool HasNoNodes() const { return current_list.Empty() && update_list.Empty() && overloaded_list.Empty() && queue.Empty(); }
	bool HasWork() const { return !overloaded_list.Empty() || !queue.Empty(); }
	// Whether nothing is left of it. Even if all parts have broken off, the game still uses the body until it has asked
	// each part what happened to it, which it does once in each of its frames.
	bool IsOver();

	// A part is to break off in the next update.
	void SetOverLoaded(dxConstructionNode* node);
	// Breaks off overloaded parts, and splits off everything that is no longer connected.
	void Processing();

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override;

private:
	void StartProcessing();
	void RestartProcessing();
	void PushToQueue(dxConstructionNode* node);
	void DetachJoints();
	void ProcessNode(dxConstructionNode* node);
	void BreakOverloaded();
	void ProcessQueue();
	void DeriveConstruction();
	void Recompute();

	// Frame of the game in which the last part broke off; not saved, as a loaded game asks before the first step.
	i32 empty_since = NOT_EMPTY;
	static constexpr i32 NOT_EMPTY = -2;
};

// One for each world, made with its first construction.
struct dxConstructionManager : dxSerializable {
	dxConstruction* common = nullptr;
	// Made during the running update.
	dxConstruction* added = nullptr;

	dxConstructionManager() : dxSerializable(true) {}
	explicit dxConstructionManager(dForLoading) : dxSerializable(true) {}
	~dxConstructionManager() override;

	// Returns the number of constructions that were processed.
	i32 Update();

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxConstructionManager"; }
};

// Makes a construction for the body. Returns its space, to which the caller adds the parts' geoms, or null when there are
// too many constructions.
dxSpace* dConstructionCreateNode(dxWorld* world, dxBody* body, dxSpace* parent);
// Flags are dxCNodeGround and dxCNodeGradual.
void dBodyConstructionAddPart(dxBody* body, dxGeom* geom, u32 flags, dReal mass, dReal hitpoints);
void dGeomSetConstructionFrame(dxGeom* geom, const dReal* position, const dReal* rotation);
void dGeomGetConstructionFrame(dxGeom* geom, dReal* position, dReal* rotation);
void dGeomConstructionSetLinks(dxGeom* geom, dxGeom* const* linked, i32 n);
// Joints that move with the part from body to body. Once for each part.
void dGeomConstructionRegisterJoints(dxGeom* geom, dxJoint* const* joints, i32 n);
// While held, no part of the geom's construction breaks.
void dGeomSetConstructionGround(dxGeom* geom, i32 hold);
bool dGeomConstructionCanBreak(dxGeom* geom);
bool dGeomConstructionIsBroken(dxGeom* geom);
u32 dGeomGetConstructionState(dxGeom* geom);
// Without a load the part always breaks.
void dGeomConstructionHit(dxGeom* geom, const dxConstructionLoad* load);
// Returns each event once. Body and space are only written for events that refer to them.
dConstructionEvent dGeomPollConstructionEvent(dxGeom* geom, dxBody** body, dxSpace** space);
// Fixes a body whose construction stands on the ground.
void dBodyFixIfGrounded(dxBody* body);
dxSpace* dBodyGetConstructionParams(dxBody* body);
// The body is being destroyed.
void dConstructionReleaseBody(dxConstruction* construction);
// So is the body that a part broke off with, before the game asked for it.
void dConstructionForgetBody(const dxBody* body);
// A joint that constructions remember is being destroyed.
void dConstructionForgetJoint(dxWorld* world, const dxJoint* joint);

// How many times its hit points a part takes from hits and from contacts, and how much weaker hits wear it down.
void dSetConstructionSettings(dReal externalFactor, dReal contactFactor, dReal factorGradualCollapse);
void dGetConstructionSettings(dReal* externalFactor, dReal* contactFactor, dReal* factorGradualCollapse);

// Called after each step: breaks overloaded parts. Returns the number of constructions that were processed.
i32 dWorldUpdateConstructions(dxWorld* world);
void dWorldDebugDrawConstructions(dxWorld* world);
i32 dWorldGetConstructionCount(dxWorld* world);
void dWorldDestroyConstructions(dxWorld* world);

// All constructions of the process live in a fixed pool. Null when it has no record left.
dxConstruction* dConstructionPoolTake(dxSpace* parent);
void dConstructionPoolFree(dxConstruction* construction);
// The memory of all parts and bodies is gone: every record is free again.
void dConstructionPoolForget();
// For a load: the record whose number stands behind the "$" of the stored name, or null without a number. A plain
// "dxSimpleSpace" is a space of its own.
dxSerializable* dConstructionForName(const char* storedName);
dxSerializable* dSimpleSpaceForName(const char* storedName);

} // namespace physics
