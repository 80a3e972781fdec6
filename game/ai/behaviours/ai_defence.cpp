#include "game/ai/behaviours/ai_defence.h"

#include <cmath>
#include <cstring>
#include <limits>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

static constexpr size_t MAX_GROUPS = 64;

static std::vector<CAIDefence> s_Defences;
static std::vector<CAIOffence> s_Offences;

void MakeAIDefences() {
	DeleteAIDefences();
}

void DeleteAIDefences() {
	s_Defences = {};
	s_Offences = {};
}

template <class Group>
static i32 FindGroup(const std::vector<Group>& groups, const char* name) {
	for (size_t i = 0; i < groups.size(); i++) {
		if (strcmp(groups[i].m_szName.text, name) == 0) {
			return i32(i);
		}
	}
	return -1;
}

template <class Group>
static Group* GetGroup(std::vector<Group>& groups, i32 index) {
	return index >= 0 && index < i32(groups.size()) ? &groups[size_t(index)] : nullptr;
}

i32 FindAIDefence(const char* name) {
	return FindGroup(s_Defences, name);
}

i32 FindAIOffence(const char* name) {
	return FindGroup(s_Offences, name);
}

CAIDefence* GetAIDefence(i32 index) {
	return GetGroup(s_Defences, index);
}

CAIOffence* GetAIOffence(i32 index) {
	return GetGroup(s_Offences, index);
}

void BeginAIDefenceFrame() {
	for (CAIDefence& defence : s_Defences) {
		defence.m_bThreat = false;
	}
}

// --- From a script's table: each field that is a table itself describes the place of the marker with that name

static void ReadInt(const CLuaValue& table, const char* key, i32& value) {
	if (const CLuaValue field = table.GetField(key); field.IsNumber()) {
		value = field.ToInteger();
	}
}

static void ReadFloat(const CLuaValue& table, const char* key, f32& value) {
	if (const CLuaValue field = table.GetField(key); field.IsNumber()) {
		value = f32(field.ToNumber());
	}
}

static void ReadPoint(const CAIDefence& defence, const CLuaValue& table, TAIDefencePoint& point) {
	static constexpr f32 FARTHEST_NODE = 2000;
	ReadInt(table, "angle", point.m_iAngle);
	ReadInt(table, "mindist", point.m_iMinDistance);
	ReadInt(table, "maxdist", point.m_iMaxDistance);
	ReadFloat(table, "time", point.m_fTime);
	const TNavNode* node = g_pGroundNodes->FindNode(point.m_vOrigin);
	point.m_nNode = node && Distance(node->pos, point.m_vOrigin) <= FARTHEST_NODE ? node->id : NO_NODE;
	if (point.m_iMaxDistance < point.m_iMinDistance) {
		gm->Warning(0, "m_iMinDistance > m_iMaxDistance in defence %s point %s", defence.m_szName.text, point.m_szName.text);
	}
}

static void ReadPoint(const CAIOffence&, const CLuaValue& table, TAIOffencePoint& point) {
	ReadFloat(table, "delay", point.m_fDelay);
	const CLuaValue type = table.GetField("type");
	point.m_bAuxiliary = type.IsString() && EqualNoCase(type.ToString(), "aux");
}

template <class Group>
static void AddPoint(Group& group, const char* kind, const char* marker, const CLuaValue& table) {
	const CEntity* entity = g_pEM->FindEntityByName(marker);
	if (!entity) {
		gm->Warning(0, "Point '%s' for %s '%s' not exist", marker, kind, group.m_szName.text);
		return;
	}
	if (i32(group.m_Points.size()) >= Group::MAX_POINTS) {
		return;
	}
	auto& point = group.m_Points.emplace_back();
	point.m_vAngles = entity->angles;
	point.m_vOrigin = entity->origin;
	point.m_szName.Set(entity->GetPrintName());
	if (const CLuaValue line = table.GetField("behavior"); line.IsString()) {
		point.m_szBehavior.Set(line.ToString());
	}
	ReadPoint(group, table, point);
}

template <class Group>
static void RegisterGroup(std::vector<Group>& groups, const char* kind, const char* warning, const char* name) {
	if (FindGroup(groups, name) != -1) {
		gm->Warning(0, "%s '%s' already exist", warning, name);
		return;
	}
	const CLuaValue table = g_pLuaScript ? g_pLuaScript->GetGlobal(name) : CLuaValue();
	if (!table.IsTable() || groups.size() >= MAX_GROUPS) {
		return;
	}
	Group& group = groups.emplace_back();
	group.m_szName.Set(name);
	if (const CLuaValue distance = table.GetField("distance"); distance.IsNotNil()) {
		group.m_iDistance = distance.ToInteger();
	}
	CLuaValue key, value;
	while (g_pLuaScript->Next(table, key, value)) {
		if (value.IsTable()) {
			AddPoint(group, kind, key.ToString(), value);
		}
	}
}

void RegisterAIDefence(const char* name) {
	RegisterGroup(s_Defences, "defence", "Defence", name);
}

void RegisterAIOffence(const char* name) {
	RegisterGroup(s_Offences, "offence", "Offence", name);
}

// --- Places

template <class Point, i32 MOST>
i32 TAIPlaces<Point, MOST>::FindPointByName(const char* name) const {
	for (size_t i = 0; i < m_Points.size(); i++) {
		if (EqualNoCase(m_Points[i].m_szName.text, name)) {
			return i32(i);
		}
	}
	return -1;
}

template <class Point, i32 MOST>
void TAIPlaces<Point, MOST>::OccupyPoint(i32 entity, i32 index) {
	if (Point* point = GetPoint(index)) {
		point->m_bOccupied = true;
		point->m_nOccupant = entity;
	}
}

template <class Point, i32 MOST>
void TAIPlaces<Point, MOST>::ReleasePoint(i32 entity, i32 index) {
	if (Point* point = GetPoint(index); point && point->m_nOccupant == entity) {
		point->m_bOccupied = false;
		point->m_nOccupant = NO_ENTITY;
	}
}

template struct TAIPlaces<TAIDefencePoint, 24>;
template struct TAIPlaces<TAIOffencePoint, 12>;

// The nearest place that suits; the first one if several are equally near.
template <class Point, class Suits>
static i32 FindNearest(const std::vector<Point>& points, const QVec3& position, Suits suits) {
	i32 nearest = -1;
	f32 least = std::numeric_limits<f32>::max();
	for (size_t i = 0; i < points.size(); i++) {
		const f32 distance = VectorLengthSquared(points[i].m_vOrigin - position);
		if (distance < least && suits(points[i])) {
			nearest = i32(i);
			least = distance;
		}
	}
	return nearest;
}

// The last that suits.
template <class Point, class Suits>
static i32 FindLast(const std::vector<Point>& points, Suits suits) {
	i32 index = i32(points.size()) - 1;
	while (index >= 0 && !suits(points[size_t(index)])) {
		index--;
	}
	return index;
}

i32 CAIDefence::FindNearestFreePoint(i32 entity, const QVec3& position) const {
	return FindNearest(m_Points, position, [&](const TAIDefencePoint& point) { return point.IsFreeFor(entity); });
}

i32 CAIDefence::FindFreePoint(i32 entity, const QVec3& threat) const {
	return FindLast(m_Points, [&](const TAIDefencePoint& point) { return point.IsFreeFor(entity) && point.AcceptsThreat(entity, threat); });
}

i32 CAIOffence::FindNearestFreePoint(const QVec3& position) const {
	const auto find = [&](bool auxiliary) {
		return FindNearest(m_Points, position,
		                   [&](const TAIOffencePoint& point) { return !point.m_bOccupied && point.m_bAuxiliary == auxiliary; });
	};
	const i32 ordinary = find(false);
	return ordinary != -1 ? ordinary : find(true);
}

i32 CAIOffence::FindFreePoint() const {
	return FindLast(m_Points, [](const TAIOffencePoint& point) { return !point.m_bOccupied && !point.m_bAuxiliary; });
}

bool TAIDefencePoint::AcceptsThreat(i32 entity, const QVec3& threat) const {
	static constexpr f32 BEHIND = 0.707f;
	const QVec3 way = threat - m_vOrigin;
	const f64 distance = VectorLength(way);
	const f32 low = WrapDegrees(m_vAngles.heading - f32(m_iAngle)), high = WrapDegrees(m_vAngles.heading + f32(m_iAngle));
	const f32 yaw = WrapDegrees(VectorYaw(way));
	const bool isInSector = high >= low ? yaw >= low && yaw <= high : yaw >= low || yaw <= high;
	if (!isInSector || distance < m_iMinDistance || distance > m_iMaxDistance) {
		return false;
	}
	const CEntity* defender = g_pEM->GetEntityAt(entity);
	if (!defender) {
		return true;
	}
	const QVec3 toThreat = threat - defender->origin, toPoint = m_vOrigin - defender->origin;
	return VectorLengthSquared(toThreat) >= VectorLengthSquared(toPoint) || CosineBetween(toThreat, toPoint) <= BEHIND;
}

// --- Drawing

static void DrawPoint(const TAIDefencePoint& point, i32 texture) {
	static constexpr u32 WHITE = 0xFFFFFFFF, EDGE = 0xFF00FFFF;
	gm->pRender->DrawSprite(texture, &point.m_vOrigin, 500, 250, WHITE);
	for (i32 side : {-1, 0, 1}) {
		QEuler direction = point.m_vAngles;
		direction.heading += f32(side * point.m_iAngle);
		const QVec3 end = point.m_vOrigin + AngleForward(direction) * f32(point.m_iMinDistance);
		gm->pRender->DrawLine(&point.m_vOrigin, &end, side ? EDGE : WHITE);
	}
	if (IScreenText* text = gm->GetHostServices()->pScreenText) {
		text->PrintAt3D(point.m_vOrigin.x, point.m_vOrigin.y + 300, point.m_vOrigin.z, "%s", point.m_szName.text);
	}
}

void DrawAIDefences() {
	if (!gm->pRender || s_Defences.empty()) {
		return;
	}
	static const i32 s_nTexture = gm->pRender->LoadTexture("textures\\system\\defmark");
	for (const CAIDefence& defence : s_Defences) {
		for (const TAIDefencePoint& point : defence.m_Points) {
			DrawPoint(point, s_nTexture);
		}
	}
}

// --- Saving

static void ArchiveFlag(CMedia& media, bool& flag) {
	i32 word = flag;
	media.Archive(word);
	flag = word & 1;
}

static void ArchivePlace(CMedia& media, TAIPlace& place) {
	media.Archive(place.m_vAngles);
	media.Archive(place.m_szName);
	media.Archive(place.m_vOrigin);
	ArchiveFlag(media, place.m_bOccupied);
}

static void ArchivePoint(CMedia& media, TAIDefencePoint& point) {
	media.ArchiveUnsigned(point.m_iAngle);
	media.ArchiveUnsigned(point.m_iMinDistance);
	media.ArchiveUnsigned(point.m_iMaxDistance);
	media.Archive(point.m_szBehavior);
	ArchivePlace(media, point);
	media.ArchiveUnsigned(point.m_nOccupant);
	media.Archive(point.m_fTime);
	media.ArchiveUnsigned(point.m_nNode);
}

static void ArchivePoint(CMedia& media, TAIOffencePoint& point) {
	media.Archive(point.m_szBehavior);
	ArchivePlace(media, point);
	u32 type = point.m_bAuxiliary;
	media.Archive(type);
	point.m_bAuxiliary = type == 1;
	media.Archive(point.m_fDelay);
	media.ArchiveUnsigned(point.m_nOccupant);
}

// Archives a list whose elements are numbered in the file.
template <class Element, class Work>
static void ArchiveList(CMedia& media, std::vector<Element>& list, size_t most, Work archive) {
	u32 count = u32(list.size());
	media.Archive(count);
	if (!media.Require(count <= most, "number of defences")) {
		return;
	}
	list.resize(count);
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 place = i;
		media.Archive(place);
		media.Require(place == i, "number of a defence");
		archive(list[i]);
	}
}

template <class Group>
static void ArchivePoints(CMedia& media, Group& group) {
	ArchiveList(media, group.m_Points, Group::MAX_POINTS, [&](auto& point) { ArchivePoint(media, point); });
}

void ArchiveAIDefences(CMedia& media) {
	ArchiveList(media, s_Defences, MAX_GROUPS, [&](CAIDefence& defence) {
		ArchiveFlag(media, defence.m_bThreat);
		media.Archive(defence.m_vThreat);
		media.ArchiveUnsigned(defence.m_iDistance);
		media.Archive(defence.m_szName);
		ArchivePoints(media, defence);
	});
}

void ArchiveAIOffences(CMedia& media) {
	ArchiveList(media, s_Offences, MAX_GROUPS, [&](CAIOffence& offence) {
		i32 reserved = 0;
		media.Archive(reserved);
		media.Archive(offence.m_szName);
		media.ArchiveUnsigned(offence.m_iDistance);
		ArchivePoints(media, offence);
	});
}
