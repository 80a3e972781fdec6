#include "game/physics/forces/telekinetic_storm.h"

#include <algorithm>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/skip_bits.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/level_trace.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/storm_settings.h"
#include "game/weapons/shots/radius_damage.h"

static constexpr f32 WHOLE_WAY = 0.9999f;

static BBox Cube(f32 half) {
	return {{-half, -half, -half}, {half, half, half}};
}

static bool IsWayFree(const QVec3& from, const QVec3& to, f32 half) {
	const TraceResult result = TraceLevel(from, to, LETS_STORMS_PASS, Cube(half));
	return !result.startSolid && result.fraction >= WHOLE_WAY;
}

static QVec3 GetLastEnemyPosition(const TEntityRef& owner) {
	CEntity* entity = owner.Get();
	CMonster* monster = entity ? entity->GetMonster() : nullptr;
	return monster ? monster->AIR_LastEnemyPos() : QVec3{};
}

// --- The storm and its owner

CTelekineticStorm::CTelekineticStorm(const CEntity* owner) : m_fRadius(g_StormSettings.minradius), m_Owner(owner) {
	m_vLastEnemyPos = GetLastEnemyPosition(m_Owner);
}

CTelekineticStorm::~CTelekineticStorm() {
	ReleaseAll();
}

CEntity* CTelekineticStorm::GetTarget() const {
	return g_pEM->GetEntityOfType(m_Owner, ET_MONSTER);
}

f32 CTelekineticStorm::GetLiftFactor() const {
	return m_bFastSpin ? g_StormSettings.rotatevelocity1 : g_StormSettings.rotatevelocity2;
}

void CTelekineticStorm::ReleaseAll() {
	m_dwNextChunkTime = {};
	LetGo(GetPieces());
	m_fRadius = g_StormSettings.minradius;
}

void CTelekineticStorm::TravelTo(const QVec3& point) {
	m_bChase = false;
	m_vGoal = point;
}

void CTelekineticStorm::Chase(const QVec3& direction, const QVec3& position, i32 room) {
	m_bChase = true;
	m_vHeading = Normalized(direction);
	m_nRoom = room;
	m_vOrigin = position;
	if (CEntity* owner = GetTarget()) {
		const CEntity* enemy = static_cast<CMonster*>(owner)->AIR_GetEnemyPtr();
		if (enemy && Distance(enemy->origin, owner->origin) < Distance(position, owner->origin)) {
			m_vOrigin = enemy->origin;
		}
	}
	m_vStart = m_vOrigin;
	m_fSpeed = f32(RandomFloat(g_StormSettings.lowlimit, g_StormSettings.highlimit));
	m_dwStopTime = m_dwEnemyLostTime = NEVER;
	m_bStopping = false;
	m_vLastEnemyPos = m_vEnemyPos;
}

// --- A frame

void CTelekineticStorm::Update() {
	CEntity* owner = GetTarget();
	if (!owner) {
		return;
	}
	if (!m_bEnabled || owner->IsDying()) {
		ReleaseAll();
		return;
	}
	const f32 time = g_pSysTimer->df;
	const QVec3 before = m_vOrigin;
	if (m_bChase) {
		Pursue(*owner, time);
	} else {
		Travel(time);
	}
	KeepToGround();
	Strike(*owner, Distance(m_vOrigin, before));
	FindRoom(before);
	CarryPieces();
	ThrowChunk();

	const CStormSettings& settings = g_StormSettings;
	m_fRadius =
		!m_bChase && GetPieces().count < settings.maxphysics ? m_fRadius + settings.radiusexpansionspeed * time : settings.minradius;
	SendToClients();
}

// Without anything to carry it arrives at once.
void CTelekineticStorm::Travel(f32 time) {
	const f32 step = g_StormSettings.originspeed * time;
	const QVec3 way = m_vGoal - m_vOrigin;
	if (GetPieces().count == 0 || VectorLength(way) <= step) {
		m_vOrigin = m_vGoal;
	} else {
		m_vOrigin += Normalized(way) * step;
	}
}

static bool HasPassed(TMoment deadline) {
	return deadline < GetGameTime();
}

// The next step: on as before, and to the side on which the enemy is, as long as it is ahead.
void CTelekineticStorm::Steer(const QVec3& aim, f32 time) {
	const CStormSettings& settings = g_StormSettings;
	const TMoment now = GetGameTime();
	const QVec3 heading = Normalized(m_vHeading);
	const QVec3 way = aim - m_vOrigin;
	const QVec3 aside = Normalized(way - heading * Dot(heading, way));
	const bool isNear = Distance(m_vOrigin, m_vEnemyPos) <= settings.disttoenemy;
	const f32 eyeCosine = std::cos(settings.steereyeangle * f32(RADIANS_PER_DEGREE));

	m_vHeading = heading * m_fSpeed * time;
	if (isNear && m_dwStopTime == NEVER) {
		m_dwStopTime = now + settings.stoptimeout;
	}
	if (isNear || Dot(heading, Normalized(way)) > eyeCosine) {
		m_vHeading += aside * settings.steerspeed * time;
		m_dwEnemyLostTime = NEVER;
	} else if (m_dwEnemyLostTime == NEVER) {
		m_dwEnemyLostTime = now + settings.enemylosttimeout;
	} else if (HasPassed(m_dwEnemyLostTime) && m_dwStopTime == NEVER) {
		m_dwStopTime = now + settings.stoptimeout;
	}
	m_vHeading.y = 0;
}

void CTelekineticStorm::Pursue(CEntity& owner, f32 time) {
	static constexpr f32 SIGHT = 350, PROBE = 5;
	if (IsWayFree(m_vOrigin, m_vEnemyPos, SIGHT)) {
		m_vLastEnemyPos = m_vEnemyPos;
	}
	Steer(m_vLastEnemyPos, time);
	if (m_bStopping) {
		return;
	}
	const bool isBlocked = !IsWayFree(m_vOrigin, m_vOrigin + Normalized(m_vHeading) * g_StormSettings.traceline, PROBE);
	if (!isBlocked) {
		m_vOrigin += m_vHeading;
	}
	if (isBlocked || HasPassed(m_dwStopTime)) {
		Stop(owner);
	}
}

// Tells the owner for how many milliseconds the storm continues. When no event is free, the storm goes on and tells him
// later.
void CTelekineticStorm::Stop(CEntity& owner) {
	const i32 timeLeft = m_dwStopTime == NEVER ? g_StormSettings.stoptimeout : std::max(i32(m_dwStopTime - GetGameTime()), 0);
	if (EventPtr event = MakeEvent(ET_StopAction, "stopaction", "stopstorm", timeLeft)) {
		m_bStopping = true;
		owner.Post(std::move(event));
	}
}

void CTelekineticStorm::KeepToGround() {
	static constexpr f32 WIDTH = 250;
	static constexpr QVec3 ABOVE = {0, 3000, 0}, BELOW = {0, -6000, 0};
	const TraceResult result = TraceLevel(m_vOrigin + ABOVE, m_vOrigin + BELOW, 0, Cube(WIDTH));
	if (!result.startSolid && result.fraction < 1) {
		m_vOrigin = result.end;
	}
}

// Hurts everybody around it each time it has travelled some distance, most of all where the chase began.
void CTelekineticStorm::Strike(const CEntity& owner, f32 way) {
	const CStormSettings& settings = g_StormSettings;
	m_fDamageDistance += way;
	if (m_fDamageDistance <= settings.freqlengthdamage) {
		return;
	}
	m_fDamageDistance = 0;
	const f32 gone = Distance(m_vOrigin, m_vStart), reach = settings.lengthextremedamage;
	const f32 factor = gone < reach ? 1 + (1 - gone / reach) * (settings.extremedamagefactor - 1) : 1;
	RadiusDamage(m_vOrigin, settings.damageradius, factor * settings.maxdamage, settings.knockback, MOD_HAZARDOUS_ENVIRONMENT,
	             owner.dwNumber, owner.dwNumber, NO_ENTITY, -1, -1, -1);
}

void CTelekineticStorm::FindRoom(const QVec3& before) {
	if (const i32 entered = FindEnteredRoom(before, m_vOrigin); entered != -1) {
		m_nRoom = entered;
	}
}

void CTelekineticStorm::SendToClients() const {
	gm->SendClientFX(ClientFXRecord(EFX_UPDATE_TELEKINETIC_STORM, i32(m_Owner.uid))
	                     .SetOrigin(m_vOrigin)
	                     .SetAuxpos({g_StormSettings.limitrotateradius, 0, 0}));
}

// --- Saving

static void ArchivePieces(CMedia& media, CTelekineticStorm::PieceList& list) {
	u32 count = u32(list.count);
	media.Archive(count);
	list.count = 0;
	if (!media.Require(count <= u32(CTelekineticStorm::MOST_PIECES), "number of carried objects")) {
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		CEntity* piece = media.saving ? list.pieces[i].Get() : nullptr;
		g_pEM->ArchiveEntityPtr(piece, media);
		if (!media.saving) {
			// A piece that is gone keeps its place: the collide bits stand beside the pieces by number.
			list.pieces[i] = piece && (piece->m_dwType & ET_STORMMASK) ? piece->GetRef() : TEntityRef();
		}
		list.count++;
	}
}

void CTelekineticStorm::Archive(CMedia& media) {
	ArchiveGameTime(media, m_dwStopTime);
	media.Archive(m_bEnabled);
	media.Archive(m_bFastSpin);
	media.Archive(m_vGoal);
	media.Archive(m_vOrigin);
	media.Archive(m_vStart);
	media.Archive(m_bStopping);
	media.Archive(m_fRadius);
	media.ArchiveUnsigned(m_nCurList);
	m_nCurList &= 1;
	media.ArchiveRaw(m_CarryData, sizeof m_CarryData);
	ArchiveGameTime(media, m_dwEnemyLostTime);
	media.Archive(m_fSpeed);
	media.Archive(m_fDamageDistance);
	media.Archive(m_bChase);
	media.Archive(m_vHeading);
	media.Archive(m_vEnemyPos);
	media.ArchiveUnsigned(m_nRoom);
	ArchiveGameTime(media, m_dwNextChunkTime);
	ArchiveUidFirst(m_Owner, media);
	media.Archive(m_vLastEnemyPos);
	for (PieceList& list : m_Pieces) {
		ArchivePieces(media, list);
	}
}
