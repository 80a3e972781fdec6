#include "game/entities/rooms/room.h"

#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/events/event.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/rooms/packed_rooms.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

CRoom::CRoom() {
	m_nKind = POK_ROOM;
	m_pOwner = this;
}

CRoom::~CRoom() {
	FreeViewList(m_ViewLists[RVL_VIEWED_FROM]);
	FreeViewList(m_ViewLists[RVL_LOCATED_IN]);
}

void CRoom::Reset() {
	m_dwFlags = RF_BOUNDS_OUT_OF_DATE;
	m_nVisibleUntil = {};
	m_nFilteredCounter = m_nCountedEntities = m_nTouchCount = 0;
	m_nSpaceUsers = m_nSecondCounter = m_nReserved = 0;
	m_nModelHandle = -1;
	m_pFirstEntity = m_pLastEntity = nullptr;
	for (i32 i = 0; i < ROOM_LIST_COUNT; i++) {
		m_pListHead[i] = m_pListTail[i] = nullptr;
		m_nListCount[i] = 0;
	}
	FreeViewList(m_ViewLists[RVL_VIEWED_FROM]);
	FreeViewList(m_ViewLists[RVL_LOCATED_IN]);
	if (m_pSpace) {
		physics::dGeomDestroy(m_pSpace);
		m_pSpace = nullptr;
	}
	g_PackedRooms.Renew(*this);
}

const char* CRoom::GetName() {
	IModel* model = gm->pWorld->GetModel(m_nModelHandle);
	return model ? model->GetName() : "<unknow_room>";
}

// --- Boxes ---

void CRoom::UpdateBounds() {
	g_pEM->m_Boxes.GetBounds(i32(this - g_pEM->m_Rooms), m_EntityBox, m_CountedBox);
	m_dwFlags = (m_dwFlags & ~RF_BOUNDS_OUT_OF_DATE) | RF_TOUCH_BOX_OUT_OF_DATE;
	g_PackedRooms.Renew(*this);
}

void CRoom::UpdateTouchBox() {
	m_TouchBox = NO_EXTENT;
	m_nTouchCount = 0;
	for (CEntity* entity = m_pListHead[RL_TOUCH]; entity; entity = entity->m_pListNext[RL_TOUCH]) {
		BBoxAddPoint(m_TouchBox, entity->m_pWorldBox->min);
		BBoxAddPoint(m_TouchBox, entity->m_pWorldBox->max);
		m_nTouchCount++;
	}
	m_dwFlags &= ~RF_TOUCH_BOX_OUT_OF_DATE;
	g_PackedRooms.Renew(*this);
}

bool CRoom::TestEntityBox(CEntity* entity, const QVec3& previousPosition) {
	if (m_dwFlags & RF_BOUNDS_OUT_OF_DATE) {
		return true;
	}
	// Leaves space for some more moves of the same length, so that the boxes needn't be computed for each of them.
	const BBox& box = *entity->GetWorldBoxCached();
	const QVec3 moved = entity->origin - previousPosition;
	const QVec3 margin = box.max - box.min + QVec3{std::fabs(moved.x), std::fabs(moved.y), std::fabs(moved.z)};
	const bool counted = !(entity->dwFlags & EF_NOT_COUNTED);
	const bool inside =
		BBoxInsideWithMargin(box, m_EntityBox, margin) && (!counted || BBoxInsideWithMargin(box, m_CountedBox, margin)) &&
		(!(entity->m_dwType & ET_SCANNERS) || (m_dwFlags & RF_TOUCH_BOX_OUT_OF_DATE) || BBoxInsideWithMargin(box, m_TouchBox, margin));
	if (!inside) {
		m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
		g_PackedRooms.Renew(*this);
	}
	return !inside;
}

void CRoom::SetFromLevelObject(i32 room, IModel* object) {
	IRoom* place = gm->pWorld->GetRoom(room);
	m_nModelHandle = place ? place->GetModelHandle() : -1;
	BBox bounds;
	object->GetBounds(1, &bounds);
	BBoxAddPoint(m_RoomBox, bounds.min);
	BBoxAddPoint(m_RoomBox, bounds.max);
}

void CRoom::WidenBox() {
	const f32 extend = game_room_fullbox_extend.Float();
	QVec3 margin{extend, extend, extend};
	// A strong wind may carry things out of the room; they are still followed this far.
	static constexpr f32 CARRIED = 60000;
	if (g_pForceField && VectorLength(g_pForceField->m_vForce) > 1) {
		const QVec3 direction = Normalized(g_pForceField->m_vForce);
		margin += QVec3{std::fabs(direction.x), std::fabs(direction.y), std::fabs(direction.z)} * CARRIED;
	}
	m_RoomBox.min -= margin;
	m_RoomBox.max += margin;
}

// --- The collision space ---

// How often a quad-tree has to halve the room until its cells are small enough. Below 0 for a room without volume.
static i32 GetTreeDepth(const QVec3& half) {
	const f32 size = std::max(half.x, half.z);
	if (!(size > 0)) {
		return -1;
	}
	const f32 cell = std::max(game_physic_quadtree_cell_size.Float(), 100.0f);
	const i32 limit = std::clamp(game_physic_max_quadtree_depth.Int(), 1, 9);
	return std::min(i32(std::log2(size / cell)), limit);
}

void CRoom::CreateSpace() {
	if (m_pSpace || !g_pPhysicThread || !g_pPhysicThread->m_pSpace) {
		return;
	}
	const QVec3 half = (m_RoomBox.max - m_RoomBox.min) * 0.5f;
	const i32 depth = GetTreeDepth(half);
	if (depth < std::max(game_physic_min_quadtree_depth.Int(), 0)) {
		m_pSpace = physics::dSimpleSpaceCreate(g_pPhysicThread->m_pSpace);
	} else {
		const QVec3 centre = ToPhysic(m_RoomBox.min + half);
		const QVec3 extents = ToPhysic(half);
		const f32 centre4[4] = {centre.x, centre.y, centre.z, 0};
		const f32 extents4[4] = {extents.x, extents.y, extents.z, 0};
		m_pSpace = physics::dQuadTreeSpaceCreate(g_pPhysicThread->m_pSpace, centre4, extents4, depth);
	}
	physics::dSpaceSetSelfCollide(m_pSpace, 1);
	physics::dGeomSetData(m_pSpace, static_cast<CPhysicBase*>(this));
	physics::dGeomDisable(m_pSpace);
}

void CRoom::AddRef(bool count) {
	CreateSpace();
	m_nSpaceUsers += i32(count);
}

// --- Lists ---

void CRoom::EnterLists(CEntity* entity) {
	for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
		if (!(entity->m_dwListMask & (1u << list))) {
			continue;
		}
		CEntity*& tail = m_pListTail[list];
		entity->m_pListPrev[list] = tail;
		entity->m_pListNext[list] = nullptr;
		(tail ? tail->m_pListNext[list] : m_pListHead[list]) = entity;
		tail = entity;
		m_nListCount[list]++;
	}
}

void CRoom::LeaveLists(CEntity* entity) {
	for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
		if (!(entity->m_dwListMask & (1u << list))) {
			continue;
		}
		CEntity*& next = entity->m_pListNext[list];
		CEntity*& previous = entity->m_pListPrev[list];
		(previous ? previous->m_pListNext[list] : m_pListHead[list]) = next;
		(next ? next->m_pListPrev[list] : m_pListTail[list]) = previous;
		next = previous = nullptr;
		m_nListCount[list]--;
	}
}

void CRoom::AddViewLink(CEntity* entity, i32 list) {
	if (HasViewLink(entity, list)) {
		if (game_popup_inroomlist_error) {
			gm->Warning(0x10, "Error 'viewed_from' or 'locatein' used twice %d[%d]:%s", i32(entity->m_nUID), entity->dwNumber,
			            entity->GetPrintName());
		}
		return;
	}
	ViewList& links = m_ViewLists[list];
	ViewNode* node = MakeObject<ViewNode>(TAG_LEVEL, ViewNode{entity, links.head});
	if (!node) {
		return;
	}
	links.head = node;
	if (!links.tail) {
		links.tail = node;
	}
	links.count++;
	entity->m_dwState |= ESB_IN_VIEW_LIST;
}

bool CRoom::RemoveViewLink(CEntity* entity, i32 list) {
	ViewList& links = m_ViewLists[list];
	ViewNode* previous = nullptr;
	for (ViewNode* node = links.head; node; previous = node, node = node->next) {
		if (node->entity != entity) {
			continue;
		}
		(previous ? previous->next : links.head) = node->next;
		if (links.tail == node) {
			links.tail = previous;
		}
		links.count--;
		DeleteObject(node);
		return true;
	}
	return false;
}

bool CRoom::HasViewLink(CEntity* entity, i32 list) {
	for (ViewNode* node = m_ViewLists[list].head; node; node = node->next) {
		if (node->entity == entity) {
			return true;
		}
	}
	return false;
}

void CRoom::FreeViewList(ViewList& list) {
	while (ViewNode* node = list.head) {
		list.head = node->next;
		DeleteObject(node);
	}
	list = {};
}

void CRoom::PostEventToEntities(EventPtr event, u32 typeMask) {
	for (CEntity* entity = m_pFirstEntity; event && entity; entity = entity->m_pRoomNext) {
		if (entity->m_dwType & typeMask) {
			entity->Post(event->Clone());
		}
	}
}

bool CRoom::IsVisible() const {
	return m_nVisibleUntil > GetGameTime();
}

// --- The ragdoll limit ---

// The ragdoll's removal score for the viewer who most wants to keep it; below 0 it stays.
static f32 ScoreForClients(CEntity* ragdoll, bool overcrowded) {
	f32 score = CRoom::FARTHEST; // nobody is there
	for (CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		score = std::min(score, ragdoll->GetRemovalScore(player, overcrowded));
	}
	return score;
}

void CRoom::Update() {
	const i32 limit = game_physic_ragdoll_delete_count_limit.Int();
	if (m_nListCount[RL_RAGDOLL] < limit) {
		return;
	}
	const bool overcrowded = m_nListCount[RL_RAGDOLL] > game_physic_ragdoll_delete_overcount_limit.Int();
	const bool alone = g_gamemode.Int() == 0;
	CEntity* viewer = alone ? g_pEM->GetLocalPlayer() : nullptr;
	if (alone && (!viewer || viewer->m_dwType != ET_PLAYER)) {
		return;
	}
	i32 settled = 0, ready = 0;
	f32 bestScore = 0;
	CEntity* best = nullptr;
	for (CEntity* ragdoll = m_pListHead[RL_RAGDOLL]; ragdoll; ragdoll = ragdoll->m_pListNext[RL_RAGDOLL]) {
		if (ragdoll->m_dwState & ESB_DELETED) {
			continue;
		}
		const f32 score = alone ? ragdoll->GetRemovalScore(viewer, overcrowded) : ScoreForClients(ragdoll, overcrowded);
		settled += score >= 0;
		ready += score > 0;
		if (score > bestScore) {
			bestScore = score;
			best = ragdoll;
		}
	}
	const i32 keptReady = i32(f32(limit) * 0.6f);
	if (best && ready > keptReady && settled >= limit) {
		best->RequestRemoval();
	}
}
