// The graphs on which the AI finds its way.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;

enum NodeStoreKind : i32 {
	NSK_GROUND,
	NSK_FLY
};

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
	NNF_MASTER = 0x400,
	NNF_CAMPER = 0x800,
	NNF_ANALYZE = 0x1000,
	NNF_EDGE = 0x2000,
	NNF_TELEKINETIC = 0x4000,
	NNF_FLY = 0x8000
};

enum NavLinkFlags : u16 {
	NLF_AUTO = 0x1,
	NLF_JUMP = 0x2,
	NLF_COOL = 0x4,
	NLF_DOOR = 0x8,
	NLF_DIFF = 0x10,             // over uneven ground
	NLF_FAKE = 0x20,
	NLF_NOIDLE = 0x40,
	NLF_LOCKED = 0x80,           // while the lock count is above 0
	NLF_CLIMBLOW = 0x100,
	NLF_CLIMBHI = 0x200,
	NLF_CLIMBHIWIDE = 0x400,
	NLF_ALL = 0x8000
};

struct TNavLink {
	i16 target = -1;
	u16 door = NO_ENTITY;        // the door that the link leads through
	f32 length = 0;
	u16 flags = NLF_ALL;
	u8 badCount = 1;             // makes the link count for longer
	u8 lockCount = 0;
	u16 passableWidth = 0;
	u16 passableHeight = 0;
};

// A point that gives cover or a place to shoot from.
struct TNavTactic {
	QVec3 dir;
	f32 distance = 0;
	u32 flags = 0;
	u32 owner = 0;
};

struct TNavNode {
	u16 flags = 0;
	u8 wallDir = 255;
	u8 roomRadius = 0;           // metres
	QVec3 pos;
	i16 id = -1;
	u8 tacticCount = 0;
	u8 linkCount = 0;
	u16 radius = 450;
	u16 height = 0;
	TNavLink* links = nullptr;
	TNavTactic* tactics = nullptr;
};

// Two stores exist from InitGame to ShutdownGame, for walkers and for fliers; each level fills them.
class CNodeStorage {
public:
	explicit CNodeStorage(i32 kind);
	~CNodeStorage();
	CNodeStorage(const CNodeStorage&) = delete;
	CNodeStorage& operator=(const CNodeStorage&) = delete;

	// Reads the level's node file of this store, or that of another map; false without one.
	bool LoadStorage(const char* mapName = nullptr);
	void Clear();
	// Finds the doors that links lead through, when the level's entities exist.
	void CheckDoorLinks();

	// The nearest node, and the nearest that the entity reaches in a straight line; null when none is near.
	TNavNode* FindNode(const QVec3& position);
	TNavNode* FindNodeHeap(const QVec3& position, CEntity* entity);
	TNavNode* FindNodeByFlags(const QVec3& position, u32 flags);
	void OccupyNodes(TNavNode* node, f32 radius, CEntity* entity, bool lockCentre);
	void ExpireOccupation();

	void ArchiveNodeRef(CMedia& media, TNavNode*& node);
	void Render();

	TNavNode* nodes = nullptr;
	i32 nodeCount = 0;
	u8 loaded = 0;               // a graph is there
	i32 kind;
};

void Create_Nodes();
void ShutdownNodes();
// Null before Create_Nodes.
CNodeStorage* GetNodeStorage(i32 kind);
extern CNodeStorage* g_pGroundNodes;
extern CNodeStorage* g_pFlyNodes;
