// What a player looks at, what his client shows him about it, and how well he would see somebody.
#include <cfloat>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/skip_bits.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/world/physic_cvars.h"

// The line of sight, from the eyes or from the outside camera.
void CPlayer::GetSightLine(QVec3& start, QVec3& direction) {
	if (m_SpectatorCamera.m_bValid) {
		start = m_SpectatorCamera.m_vPosition;
		direction = AngleForward(m_SpectatorCamera.m_Angles);
	} else {
		GetCenter(start);
		GetForward(direction);
	}
}

// Whether neither the level nor a door is in between.
static bool IsWayFree(const QVec3& start, const QVec3& end) {
	TraceResult hit{};
	const BBox point{};
	g_pEM->Trace(&hit, nullptr, ET_DOOR | ET_DOOREX, &start, &end, &point, LETS_SIGHT_PASS);
	return !IsTraceHit(hit);
}

// --- Friends that must not be shot

// The entity, if it is an actor at whom friendly players can't fire; otherwise null.
static const CActor* GetAimBlocker(CEntity& entity) {
	const CActor* actor = entity.m_dwType == ET_ACTOR ? static_cast<const CActor*>(entity.GetMonster()) : nullptr;
	return actor && (actor->m_dwActorSettingsEx & AIAPX_BLOCKWPNAIMTOME) ? actor : nullptr;
}

static bool DoesAnyActorBlockAim() {
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_ACTOR)]; entity; entity = entity->m_pTypeNext) {
		if (GetAimBlocker(*entity)) {
			return true;
		}
	}
	return false;
}

// Looking ahead tests everything along a long way, so it is skipped where it can't matter.
CEntity* CPlayer::FindAimedEntity() {
	static constexpr f32 ENDLESS = 1e8f;
	QVec3 start, direction;
	GetSightLine(start, direction);
	const QVec3 end = start + direction * ENDLESS;
	const BBox point{};
	TraceResult hit{};
	g_pEM->Trace(&hit, this, 0xFFFFFFFF, &start, &end, &point, LETS_SHOTS_PASS | LETS_SOME_SHOTS_PASS);
	return IsTraceHit(hit) ? g_pEM->GetEntityAt(hit.entity) : nullptr;
}

void CPlayer::UpdateBlockedAim() {
	CEntity* aimed = DoesAnyActorBlockAim() ? FindAimedEntity() : nullptr;
	const CActor* actor = aimed ? GetAimBlocker(*aimed) : nullptr;
	const bool isBlocked = actor && !IsEnemyParty(i32(m_nParty), i32(actor->m_nParty));
	if (isBlocked != HasPlayerFlag(PLF_WEAPON_BLOCKED)) {
		SetPlayerFlag(PLF_WEAPON_BLOCKED, isBlocked);
		SendToClient(ClientFXRecord(EFX_BLOCK_WEAPON, isBlocked));
	}
}

// --- Vehicles

// The player must stand behind the vehicle and near enough, with nothing in between.
CTechnics* CPlayer::FindMountableVehicle() {
	static constexpr f32 REACH = 10000;
	static constexpr u32 TAKEN = ESB_CREWED | ESB_DYING;
	CEntity* found = g_pEM->FindNearestEntityOfType(*GetWorldBoxCached(), ET_TECHNICS, REACH, false, 0, true);
	CMonster* nearest = found ? found->GetMonster() : nullptr;
	if (!nearest || (nearest->m_dwState & TAKEN) || nearest->m_nParty != EAP_NEUTRAL) {
		return nullptr;
	}
	CTechnics* vehicle = static_cast<CTechnics*>(nearest);
	QMatrix4 tag;
	const QVec3 seat = vehicle->GetTagMatrixByName("mount_tag", tag, false) ? MatrixGetTranslation(tag) : vehicle->origin;
	QVec3 eye, ahead;
	GetCenter(eye);
	vehicle->GetForward(ahead);
	ahead.y = 0;
	const QVec3 way = vehicle->origin - origin;
	if (VectorLengthSquared(seat - eye) > vehicle->GetVisibilityDistanceSq() || way.x * ahead.x + way.z * ahead.z < 0) {
		return nullptr;
	}
	return IsWayFree(eye, BBoxClosestPoint(*vehicle->GetWorldBoxCached(), eye)) ? vehicle : nullptr;
}

enum UseHint : i32 { USE_VEHICLE, USE_ITEM };

static ClientFXRecord MakeUseHint(bool isShown, UseHint what) {
	return ClientFXRecord(EFX_TECHNICS_USE_MSG, isShown).SetInfo(what);
}

void CPlayer::UpdateMountHint() {
	const bool isShown = m_nVehicle.IsEmpty() && !(m_dwState & ESB_DYING) && FindMountableVehicle();
	if (isShown != HasPlayerFlag(PLF_MOUNT_HINT)) {
		SetPlayerFlag(PLF_MOUNT_HINT, isShown);
		SendToClient(MakeUseHint(isShown, USE_VEHICLE));
	}
}

// --- Items

CEntity* CPlayer::FindScannedItem() {
	QVec3 start, direction;
	GetSightLine(start, direction);
	const QVec3 end = start + direction * m_fScanItemRayLength;
	const BBox point{};
	TraceResult hit{};
	TraceRequest request{&hit, &start, &end, &point, LETS_SHOTS_PASS, TRK_ITEM_SEARCH};
	request.filter.stateMask = ESB_BLINKING_ITEM;
	request.filter.radiusFactor = game_physic_item_trace_grow.Float();
	SweepTraceOverlap(request);
	const bool isReachable = hit.startSolid || (hit.fraction < 1 && IsWayFree(start, hit.end));
	return isReachable ? g_pEM->GetEntityAt(hit.entity) : nullptr;
}

// Finds the item that he looks at, which his client shows highlighted.
void CPlayer::UpdateItemScan() {
	const bool had = !m_ScanItem.IsEmpty();
	m_ScanItem = {};
	CEntity* item = m_dwState & ESB_DYING ? nullptr : FindScannedItem();
	if (item && CanPickUpItem(item, true)) {
		m_ScanItem = TEntityRef(item);
	}
	const bool has = !m_ScanItem.IsEmpty();
	if (has != had) {
		SendToClient(MakeUseHint(has, USE_ITEM));
	}
}

// --- Alarms and names

// Warns him of grenades nearby.
void CPlayer::TellAlarms() {
	const TMoment now = GetGameTime();
	const i32 period = game_alarminfoperiod.Int();
	if (!m_pClientRecord || period < 0 || now - m_nAlarmInfoTime <= period) {
		return;
	}
	m_nAlarmInfoTime = now;
	for (const CEntity* grenade = g_pEM->m_pTypeHead[LowestSetBit(ET_PHYSICGRENADE)]; grenade; grenade = grenade->m_pTypeNext) {
		const bool isSlow = VectorLength(grenade->m_vVelocity) < game_cfg_speedofdetectingobj.Float();
		if (isSlow && !(grenade->dwFlags & EF_HIDDEN) && Distance(grenade->origin, origin) < game_cfg_disttodetectingobj.Float()) {
			SendToClient(ClientFXRecord(EFX_PLAYER_ALARM, grenade->dwNumber));
		}
	}
}

// The nearest other player or vehicle in a narrow cone in front of him, judged by its body's reference point.
i32 CPlayer::FindEntityInfoTarget() {
	static constexpr f32 FARTHEST = 100000, CONE = 0.9848f;
	i32 found = NO_ENTITY;
	f32 nearest = FARTHEST;
	QVec3 eye, look;
	GetCenter(eye);
	GetForward(look);
	if (!g_gamemode || !g_pAIManager) {
		return found;
	}
	const TIndexList<CMonster*>& monsters = g_pAIManager->m_Monsters;
	for (i32 i = monsters.GetFirst(); i != -1; i = monsters.GetNext(i)) {
		CMonster* other = monsters[i];
		if (other == this || other->m_dwType == ET_ACTOR || (other->m_dwState & ESB_DYING) || (other->dwFlags & EF_HIDDEN)) {
			continue;
		}
		QVec3 offset;
		other->GetCenterOffset(offset);
		const QVec3 way = other->origin + offset * 0.5f - eye;
		const f32 distance = VectorLength(way);
		if (distance < nearest && Dot(Normalized(way), look) >= CONE && IsWayFree(eye, other->m_vProbePoint)) {
			nearest = distance;
			found = other->dwNumber;
		}
	}
	return found;
}

void CPlayer::TellEntityInfo() {
	const TMoment now = GetGameTime();
	const i32 period = game_entityinfoperiod.Int();
	if (!g_gamemode || !m_pClientRecord || period < 0 || now - m_nEntityInfoTime <= period) {
		return;
	}
	m_nEntityInfoTime = now;
	CEntity* target = g_pEM->GetEntityAt(FindEntityInfoTarget());
	if (!target || !(target->m_dwType & ET_MONSTER)) {
		return;
	}
	SendToClient(
		ClientFXRecord(EFX_ENTITYINFO, target->dwNumber)
			.SetText(sv_cheats ? MakeText("%s %1.2f", target->GetPrintName(), f64(target->GetHealth())).text : target->GetPrintName()));
}

// --- What the AI asks

i32 CPlayer::AIT_EvalVisibility(CEntity* target) {
	static constexpr u32 IN_THE_WAY = 0x1008820;
	const f32 angleWeight = m_fVisibilityParameters[0], distanceWeight = m_fVisibilityParameters[1];
	const f32 near = m_fVisibilityParameters[3], far = m_fVisibilityParameters[4];
	const BBox& box = *target->GetWorldBoxCached();
	const QVec3 point = target->origin + QVec3{0, (box.max.y - box.min.y) / 2, 0};
	QVec3 eye, look;
	GetCenter(eye);
	GetForward(look);
	const f32 distance = Distance(point, eye);
	if (distance < near) {
		return 100;
	}
	const f32 cosine = Dot(look, point - eye) / distance;
	if (cosine < m_fViewAngleCos) {
		return 0;
	}
	if (distance < far) {
		return 100;
	}
	TraceResult hit{};
	const BBox ray{};
	g_pEM->Trace(&hit, this, IN_THE_WAY, &eye, &point, &ray, LETS_SIGHT_PASS);
	f32 sight = 100;
	if (IsTraceHit(hit) && hit.entity != target->dwNumber) {
		const f32 left = Distance(hit.startSolid ? eye : hit.end, point);
		sight = left < near ? 100 - 100 * left / near : 0;
		if (sight <= 0) {
			return 0;
		}
	}
	const f32 angle = cosine < 1 ? f32(std::acos(cosine) * DEGREES_PER_RADIAN) : 0;
	const f32 straight = 100 * (m_fViewAngle - angle) / m_fViewAngle;
	return i32((straight * angleWeight + sight * distanceWeight) / (angleWeight + distanceWeight));
}
