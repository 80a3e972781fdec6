// A room of the level and the entities that stand in it.
#pragma once

#include <limits>

#include "engine/types.h"
#include "game/core/events/event.h"
#include "game/core/moment.h"
#include "game/entities/entity_flags.h"
#include "game/physics/world/physic_base.h"

class CEntity;
class CMedia;
class IModel;

namespace physics {
struct dxSpace;
}

enum RoomFlags : u32 {
	RF_BOUNDS_OUT_OF_DATE = 1,
	RF_ACTIVE = 2, // this frame
	RF_NO_BLOOD = 4,
	RF_TOUCH_BOX_OUT_OF_DATE = 8,
};

// Room volumes are flat on top, so this much is added: things that jump or are thrown still count as inside.
inline constexpr f32 ROOM_HEADROOM = 130000;

// The two view lists of a room.
enum RoomViewList : i32 {
	RVL_VIEWED_FROM = 0, // entities that are seen from here although they stand elsewhere
	RVL_LOCATED_IN = 1,  // entities that count as standing here, too
};

// Entities are linked through members of their own, so moving one allocates nothing. Use CEntityManager::LinkToRooms and
// UnlinkFromRoomLists to link and unlink them.
class CRoom : public CPhysicBase {
public:
	struct ViewNode {
		CEntity* entity;
		ViewNode* next;
	};
	struct ViewList {
		ViewNode* head = nullptr;
		ViewNode* tail = nullptr;
		i32 count = 0;
	};

	// The start value when a room's extent is collected.
	static constexpr f32 FARTHEST = std::numeric_limits<f32>::max();
	static constexpr BBox NO_EXTENT = {{FARTHEST, FARTHEST, FARTHEST}, {-FARTHEST, -FARTHEST, -FARTHEST}};

	CRoom();
	~CRoom() override;

	void Reset();
	const char* GetName();
	// Computes the boxes around the room's entities. The touch list's box is computed only when it is needed.
	void UpdateBounds();
	void UpdateTouchBox();
	// Whether an entity that has moved may have left the boxes, which are then out of date.
	bool TestEntityBox(CEntity* entity, const QVec3& previousPosition);
	void AddRef(bool count);
	void Release() { m_nSpaceUsers--; }
	void CreateSpace();
	void WidenBox();
	void SetFromLevelObject(i32 room, IModel* object);
	void AddViewLink(CEntity* entity, i32 list);
	bool RemoveViewLink(CEntity* entity, i32 list);
	bool HasViewLink(CEntity* entity, i32 list);
	// Enters the lists that the entity's list mask names, and leaves all others.
	void EnterLists(CEntity* entity);
	void LeaveLists(CEntity* entity);
	// Posts a copy to every entity of those types, and deletes the given event.
	void PostEventToEntities(EventPtr event, u32 typeMask);
	// When there are too many ragdolls, asks one of them to go; at most one in a frame.
	void Update();
	// Whether the single player's viewer sees the room in this frame.
	bool IsVisible() const;
	void Archive(CMedia& media);
	void ArchiveEntList(CMedia& media, ViewList& list);

	// Every trace asks every room for these, so they lie together.
	u32 m_dwFlags = RF_BOUNDS_OUT_OF_DATE;
	i32 m_nCountedEntities = 0;
	CEntity* m_pFirstEntity = nullptr;
	BBox m_CountedBox; // of those that are solid and not hidden
	BBox m_TouchBox;   // of the touch list
	BBox m_EntityBox;  // of all entities

	BBox m_RoomBox; // the level's volumes of this room, widened
	physics::dxSpace* m_pSpace = nullptr;
	i32 m_nSpaceUsers = 0;
	i32 m_nSecondCounter = 0;
	i32 m_nReserved = 0;
	i32 m_nModelHandle = -1;
	ViewList m_ViewLists[2];
	TMoment m_nVisibleUntil; // the single player's viewer sees the room until then
	i32 m_nFilteredCounter = 0;
	i32 m_nTouchCount = 0;
	CEntity* m_pLastEntity = nullptr;
	CEntity* m_pListHead[ROOM_LIST_COUNT] = {};
	CEntity* m_pListTail[ROOM_LIST_COUNT] = {};
	i32 m_nListCount[ROOM_LIST_COUNT] = {};

private:
	void FreeViewList(ViewList& list);
	void LoadViewList(CMedia& media, ViewList& list);
};
