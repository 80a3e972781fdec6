// Where an entity is and how far it is from others; also its debug drawing.
#include <algorithm>
#include <cfloat>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

bool CEntity::HasLevelModel() const {
	return nModel != -1 && (nModel & LEVEL_MODEL_BIT);
}

// What has a size is a body or a volume, and all other kinds of entities go where their model goes.
static bool IsMerePlace(const CEntity& entity, const BBox& bounds) {
	return (entity.m_dwType & (ET_DUMMY | ET_SOUND)) && bounds.min == bounds.max;
}

bool CEntity::IsFixedInLevel() const {
	BBox bounds{};
	if (m_pModel) {
		m_pModel->GetBounds(1, &bounds);
	}
	return HasLevelModel() && m_dwType != ET_SOUND && !IsMerePlace(*this, bounds);
}

BBox* CEntity::GetWorldBox() {
	if (m_pModel && HasLevelModel()) {
		BBox box = m_WorldBox;
		m_pModel->GetBounds(1, &box);
		if (!IsMerePlace(*this, box)) {
			return TakeWorldBox(box);
		}
	}
	return TakeWorldBox(BBoxMoved(*GetLocalBox(), origin));
}

BBox* CEntity::TakeWorldBox(const BBox& box) {
	m_WorldBox = box;
	m_vWorldCenter = BBoxCenter(m_WorldBox);
	m_fWorldRadius = Distance(m_vWorldCenter, m_WorldBox.min);
	m_dwState |= ESB_WORLD_BOX_VALID;

	const QVec3 corners[2] = {m_WorldBox.min, m_WorldBox.max};
	for (i32 i = 0; i < 2; i++) {
		f32* row = m_vWorldBoxPadded + 4 * i;
		row[0] = corners[i].x;
		row[1] = corners[i].y;
		row[2] = corners[i].z;
		row[3] = 0;
	}
	RenewTraceBox();
	return &m_WorldBox;
}

void CEntity::DropWorldBox() {
	if (m_dwState & ESB_WORLD_BOX_VALID) {
		m_dwState &= ~ESB_WORLD_BOX_VALID;
		RenewTraceBox();
	}
}

void CEntity::RenewTraceBox() {
	if (m_nBoxPlace != -1) {
		g_pEM->m_Boxes.Renew(*this);
	}
}

void CEntity::PutAt(const QVec3& position, const QEuler& euler, const BBox& box) {
	origin = position;
	angles = euler;
	localBox = box;
	m_dwState &= ~ESB_MODEL_AXES_VALID;
	DropWorldBox();
}

void CEntity::SetLocalBox(const BBox& box) {
	localBox = box;
	DropWorldBox();
	TestRoomBox(origin);
}

BBox AddPlayerReach(const BBox& box) {
	const f32 reach = g_gamemode ? game_cfg_mp_player_extension_box.Float() : 0;
	const QVec3 margin = {reach, 0, reach};
	return {box.min - margin, box.max + margin};
}

bool CEntity::Touches(const BBox& area) {
	const BBox& box = *GetWorldBoxCached();
	return BBoxOverlaps(m_dwType == ET_PLAYER ? AddPlayerReach(box) : box, area);
}

void CEntity::GetCenter(QVec3& out) {
	GetCenterOffset(out);
	out += origin;
}

bool CEntity::TestMoveTo(const QVec3& point) {
	const TraceResult result = NavTrace(origin, point, localBox, 0);
	return !result.startSolid && result.fraction > 0.999f;
}

f32 CEntity::GetDistanceTo(i32 entityIndex) {
	CEntity* other = g_pEM->GetEntityAt(entityIndex);
	if (!other) {
		gm->Warning(0, "CEntity::GetDistanceTo: Entity %d not exist", entityIndex);
		return FLT_MAX;
	}
	return VectorLength(BBoxDistanceVector(*GetWorldBoxCached(), *other->GetWorldBoxCached()));
}

TNavNode* CEntity::GetNearestNodeCached() {
	if (m_nNearestNodeStamp != g_nAIFrame || !m_pNearestNode) {
		m_pNearestNode = GetNearestNode();
	}
	return m_pNearestNode;
}

void CEntity::OccupyNodes() {
	if (!g_pGroundNodes || g_pGroundNodes->nodeCount == 0) {
		return;
	}
	if (TNavNode* node = GetNearestNodeCached()) {
		g_pGroundNodes->OccupyNodes(node, std::max(4 * m_fInnerRadius + 500, 2000.0f), this, false);
	}
}

// --- Debug drawing

// An entity glows for half a second after each update.
static u32 GlowColour(u32 age) {
	static constexpr u32 GLOW_TIME = 500, DARKEST = 25;
	const u32 glow = age < GLOW_TIME ? u32(255 * (1 - f32(age) / GLOW_TIME)) : 0;
	return 0xFF000000 + std::max(glow, DARKEST) * 0x10001;
}

static void DrawEntityText(const CEntity& entity) {
	const QVec3 at = entity.origin + QVec3{0, 500, 0};
	if (game_drawentitytype) {
		DrawLevelText(at, "%d %s %s %d", entity.dwNumber, entity.GetPrintName(), g_pEM->GetTypeKeyword(entity.m_dwType),
		              entity.dwSelfNumber);
	} else {
		DrawLevelText(at, "%d %s %s", entity.dwNumber, entity.GetPrintName(), entity.m_dwState & ESB_FROM_SCRIPT ? "From_LUA" : "");
	}
}

static void DrawAxes(const CEntity& entity) {
	static constexpr u32 COLOURS[3] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
	QVec3 axes[3]; // forward, right, up
	AngleVectors(entity.angles, &axes[0], &axes[2], &axes[1]);
	for (i32 i = 0; i < 3; i++) {
		const QVec3 end = entity.origin + axes[i] * 1000;
		gm->pRender->DrawLine(&entity.origin, &end, COLOURS[i]);
	}
}

static void DrawModelBox(CEntity& entity) {
	entity.UpdateModelAxes();
	QMatrix3 axes;
	std::copy_n(entity.m_mModelAxes, 3, axes.rows);
	const Placement at = {entity.m_vModelOrigin, Matrix3ToAngles(axes)};
	BBox bounds;
	entity.m_pModel->GetBounds(0x100, &bounds);
	gm->pRender->DrawBox(&bounds, 0xFF00FF80, &at, false);
	gm->pRender->DrawSprite(0, &at.position, 100, 100, 0xFFFFFFFF);
}

void CEntity::DebugDraw() {
	if (!gm->pRender) {
		return;
	}
	if (game_debugentities) {
		DrawEntityText(*this);
		gm->pRender->DrawBox(GetWorldBoxCached(), GlowColour(GetGameTime() - m_dwLastUpdate), nullptr, false);
	}
	if (game_draworigins) {
		DrawAxes(*this);
	}
	if (game_drawdynamiccollision && !(dwFlags & EF_NOT_COUNTED)) {
		if (m_pModel && !(dwFlags & EF_NO_MODEL_BOX)) {
			DrawModelBox(*this);
		}
		const QVec3 margin = {10, 10, 10};
		const BBox* box = GetWorldBoxCached();
		const BBox grown = {box->min - margin, box->max + margin};
		gm->pRender->DrawBox(&grown, 0xFF0000FF, nullptr, false);
	}
}
