// The parts of a navigation graph: nodes, the links between them, and tactical points. Also the state of each node during
// the game.
#pragma once

#include <utility>

#include "engine/types.h"

class IScreenText;
struct TNodeCell;
struct TNodeFileRecord;

inline constexpr i32 NO_NODE = -1;
inline constexpr i32 MAX_NODES = 16383; // limit for one graph
inline constexpr i32 MAX_NODE_LINKS = 255;
inline constexpr i32 MAX_NODE_TACTICS = 4;
inline constexpr f32 NODE_HEIGHT = 300; // of a node above the ground, as the node editor makes it

enum NavNodeFlags : u16 {
	NNF_FLEE = 0x1,
	NNF_DUCK = 0x2,
	NNF_COVER = 0x4,
	NNF_DOOR = 0x8,
	NNF_AIR = 0x10,
	NNF_NOSTOP = 0x20,
	NNF_ACTION = 0x40,
	NNF_SLOPING = 0x80,
	NNF_FORCED = 0x100,
	NNF_ACCURATE = 0x200,
	NNF_EXACT = NNF_DOOR | NNF_ACCURATE, // the actor comes to the node itself, and is held on the line that leads there
	NNF_MASTER = 0x400,
	NNF_CAMPER = 0x800,
	NNF_ANALYZE = 0x1000,
	NNF_EDGE = 0x2000,
	NNF_TELEKINETIC = 0x4000,
	NNF_FLY = 0x8000
};

enum NavLinkFlags : u16 {
	NLF_AUTO = 0x1, // made by the automatic link test
	NLF_JUMP = 0x2,
	NLF_COOL = 0x4, // exempt from the size test; every climb link is
	NLF_DOOR = 0x8,
	NLF_DIFF = 0x10, // over uneven ground
	NLF_FAKE = 0x20, // no search uses it unless asked to
	NLF_NOIDLE = 0x40,
	NLF_LOCKED = 0x80, // while the lock count is above 0
	NLF_CLIMBLOW = 0x100,
	NLF_CLIMBHI = 0x200,
	NLF_CLIMBHIWIDE = 0x400,
	NLF_CLIMB = NLF_CLIMBLOW | NLF_CLIMBHI | NLF_CLIMBHIWIDE,
	NLF_ALL = 0x8000
};

enum NavTacticFlags : u32 {
	NTF_WALL_SAFER = 0x1,
	NTF_DUCK_SAFER = 0x2,
	NTF_LOW_SAFER = 0x4,
	NTF_RELOAD_SAFER = 0x8,
	NTF_SAFERS = 0xF,
	NTF_LEFT = 0x10,
	NTF_RIGHT = 0x20,
	NTF_DUCK = 0x40,
	NTF_RANDOM_DUCK = 0x80,
	NTF_HIDE = 0x100,
	NTF_SHOOT_ONLY = 0x200,
	NTF_GRENADE_ONLY = 0x400,
	NTF_CAMPER = 0x800,
	NTF_CAMPER_LOW = 0x1000, // seen from the low eye
	NTF_ANGLE_15 = 0x2000,
	NTF_ANGLE_25 = 0x4000,
	NTF_ANGLE_35 = 0x8000,
	NTF_ANGLE_45 = 0x10000,
	NTF_ANGLE_60 = 0x20000,
	NTF_ANGLE_75 = 0x40000,
	NTF_ANGLE_90 = 0x80000,
	NTF_ANGLES = 0xFE000,
	NTF_NOARMATTACK = 0x100000
};

// One way; the way back is a link of the other node. Files hold links as they stand here.
struct TNavLink {
	i16 target = NO_NODE;
	u16 door = NO_ENTITY; // the door that the link leads through
	f32 length = 0;
	u16 flags = NLF_ALL;
	u8 badCount = 1; // makes the link count for longer
	u8 lockCount = 0;
	u16 passableWidth = 0;
	u16 passableHeight = 0;

	// Forgets locks and bad passes.
	void Reset();
};

// The bits that the game has changed in a link since the designer made it.
struct TLinkChange {
	u16 flags = 0;
	u16 door = 0;
};

// A point for taking cover or shooting. Files contain the members before the owner.
struct TNavTactic {
	QVec3 dir;
	f32 distance = 0; // from the node to what the tactic faces
	u32 flags = 0;
	f32 owner = 0; // AI time until which somebody has taken it

	// Leaves at most one kind of safer and one angle, and nothing that contradicts them.
	void ValidateFlags();
};

struct TNavNode {
	u16 flags = 0;
	u8 wallDir = 255;  // middle of the widest gap between the links, in 254ths of a turn; 255 none
	u8 roomRadius = 0; // metres
	QVec3 pos;
	i16 id = NO_NODE; // the node's place in its graph
	u8 tacticCount = 0;
	u8 linkCount = 0;
	u16 radius = 450;
	u16 height = 0;
	TNavLink* links = nullptr;
	TNavTactic* tactics = nullptr;

	// The first link to that node, or null.
	const TNavLink* FindLink(i32 targetId) const;
	TNavLink* FindLink(i32 targetId) { return const_cast<TNavLink*>(std::as_const(*this).FindLink(targetId)); }
	// The tactic with that number; null for -1.
	const TNavTactic* GetTactic(i32 index) const { return index >= 0 ? &tactics[index] : nullptr; }
	bool IsInRadius(const QVec3& point, f32 distance) const;

	// Copies everything but links and tactics from a record of a node file. If a box is given, it is moved down to the
	// ground. Its height above the ground is added to the node's and returned.
	f32 LoadFromFile(const TNodeFileRecord& record, const BBox* box);

	// Draws a marker with the node's number, and the details that console variables select. Uses the host's screen text
	// when none is given.
	void Render(u32 colour, f32 size, IScreenText* text = nullptr) const;
};

enum NodeStateFlags : u32 {
	NSF_DRAWN = 0x1,      // this frame, by the debug drawing
	NSF_UNPASSABLE = 0x2, // locked, or marked for a time
	NSF_FINDER_MARK = 0x4,
	NSF_NO_GOAL = 0x10 // can't be used as a goal
};

// Who occupies a node, or has blocked it.
struct TNodeState {
	f32 until = 0; // AI time to which occupation or mark holds
	i16 owner = NO_ENTITY;
	u8 lockCount = 0; // locks that no time releases
	u32 flags = 0;
	i16 part = 0;              // nodes of different parts of the graph are joined by no links (CNodeStorage::NumberParts)
	u16 changedFlags = 0;      // flags of the node that have changed since the designer made it (CNodeStorage::ChangeNode)
	TNodeCell* cell = nullptr; // that holds the node

	// Claims a node that nobody has barred, and that is free, the entity's own or whose time is over.
	void SetOccupant(i32 entity, f32 duration);
	// Bars the node for a time; the same entity may prolong that.
	void SetUnPassable(f32 duration, i32 entity);
	// Somebody got there, so it is no longer barred to the others. Locks remain, and those who stand there.
	void Open();
	void Lock();
	void Unlock();
	void MarkDrawn() { flags |= NSF_DRAWN; }
	bool TakeDrawn();
};

// The notes of a search at a node. They are only valid for the search with that stamp.
struct TNodeSearchState {
	f32 f = 0; // priority, the key of the open list
	f32 g = 0; // cost so far
	f32 h = 0; // estimate of the rest
	f32 travelled = 0;
	u32 stamp = 0;
	i16 parent = NO_NODE;
	i16 linkIndex = -1; // the parent's link that leads here
};

// A part of the map. To find the nearest node, only the nodes of one cell and its neighbours are tested. The neighbours are
// all cells that may contain the nearest node, however far away they are.
struct TNodeCell {
	TNavNode** nodes = nullptr;
	TNodeCell** neighbours = nullptr;
	struct TLinkIndex* linkIndex = nullptr; // the links that cross the cell, up to a closing record
	u16 neighbourCount = 0;
	u16 nodeCount = 0;
};

struct TLinkIndex {
	i32 link = -1; // -1 closes the list of a cell
	i16 source = NO_NODE;
	i16 target = NO_NODE;
};

static_assert(sizeof(TNavLink) == 16 && offsetof(TNavTactic, owner) == 20 && sizeof(TLinkIndex) == 8);
