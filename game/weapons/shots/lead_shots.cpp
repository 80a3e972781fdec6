// Shots wait here until everything has moved, and are traced at the end of the frame in which they were fired. Only the
// bullet-catching field holds some of them longer: they hang in it as bullets, and fly on when it ends.
#include "game/weapons/shots/lead_shots.h"

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/physic_bullet.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/weapon.h"

// One slot always stays free.
static constexpr i32 MOST_SHOTS = LEAD_SHOT_SLOTS - 1;

TLeadShotList* g_pLeadShots = nullptr;

void TLeadShot::Init(CEntity* owner, const QVec3& start, const QVec3& direction, const TShotValues& values, const TCameraKickInfo* kick) {
	*this = {};
	if (owner) {
		m_Owner = owner->GetRef();
		m_nOwnerRoom = owner->room;
	}
	m_vOrigin = start;
	m_vDirection = direction;
	m_Values = values;
	if (kick) {
		m_CameraKickInfo = *kick;
	}
}

void CWeapon::AddLeadShot(const TLeadShot& shot) {
	if (!g_pLeadShots || g_pLeadShots->GetCount() >= MOST_SHOTS) {
		if (g_developer) {
			gm->Printf("Lead shot queue is full...");
		}
		return;
	}
	const i32 slot = g_pLeadShots->Take();
	(*g_pLeadShots)[slot] = shot;
	(*g_pLeadShots)[slot].m_nShotId = slot;
}

TLeadShot* CWeapon::FindLeadShot(i32 id) {
	return g_pLeadShots && g_pLeadShots->IsUsed(id) ? &(*g_pLeadShots)[id] : nullptr;
}

void CWeapon::ClearFireLead() {
	if (g_pLeadShots) {
		g_pLeadShots->Reset();
	}
}

// --- Flight

static bool Trace(const TLeadShot& shot, CEntity* shooter, const QVec3& start, const QVec3& direction) {
	const TCameraKickInfo* kick = shot.m_CameraKickInfo.m_fKickFreq > 0 ? &shot.m_CameraKickInfo : nullptr;
	return CWeapon::TraceShot(shooter, start, direction, shot.m_Values, nullptr, nullptr, kick);
}

bool CWeapon::TraceLeadShot(const TLeadShot& shot) {
	return Trace(shot, shot.m_Owner.Get(), shot.m_vOrigin, shot.m_vDirection);
}

// Shows a shot that the field has just stopped. When no bullet is free, this is tried again in the next frame.
static void HangInField(TLeadShot& shot) {
	CPhysicBullet* bullet = g_pStatisManager->AllocateCaughtBullet(shot.m_Values.flags & ESF_SPLINTER);
	if (!bullet) {
		if (g_developer) {
			gm->Printf("Warning !!! Can't create more bullets ;((");
		}
		return;
	}
	bullet->Launch(&shot, g_pStatisManager->GetOwner());
	bullet->room = shot.m_nOwnerRoom;
	g_pEM->LinkToRooms(bullet);
	g_pStatisManager->AddCaught(1);
	shot.m_CaughtBullet = bullet->GetRef();
}

// Runs while the field is up. True when the shot is finished.
static bool UpdateInField(TLeadShot& shot, const CEntity* shooter, const CEntity* bullet) {
	shot.m_Values.flags &= ~ESF_TRACER_FROM_SHOOTER;
	if (shot.m_nUpdates++ == 0) {
		shot.m_vDirection = SpreadDirection(shot.m_vDirection, shot.m_Values.horizontalSpread, shot.m_Values.verticalSpread);
	}
	if (bullet && g_pStatisManager->IsInShell(bullet->origin)) {
		return false;
	}
	if (!g_pStatisManager->CatchBullet(shot.m_vOrigin, shot.m_vDirection)) {
		if (bullet) {
			return false;
		}
		CWeapon::TraceLeadShot(shot);
		return true;
	}
	if (!bullet && shooter) {
		HangInField(shot);
	}
	return false;
}

// True when the shot is finished.
static bool UpdateLeadShot(TLeadShot& shot) {
	if (shot.m_Values.meansOfDeath == 0) {
		return true;
	}
	CEntity* shooter = shot.m_Owner.Get();
	CEntity* bullet = shot.m_CaughtBullet.Get();
	QVec3 start = shot.m_vOrigin, direction = shot.m_vDirection;
	if (bullet) {
		// The player who raised the field sends the shot back in the direction he looks.
		shooter = static_cast<CPhysicBullet*>(bullet)->GetShooter();
		if (!shooter || !g_pStatisManager || !g_pStatisManager->HasEnoughEnergy()) {
			return true;
		}
		start = bullet->origin;
		shooter->GetAimDirection(direction);
		direction = Normalized(direction);
	}
	if (!(shot.m_Values.flags & ESF_NO_TRACE) && Trace(shot, shooter, start, direction)) {
		return true;
	}
	return !g_pStatisManager || !g_pStatisManager->IsOn() || UpdateInField(shot, shooter, bullet);
}

void CWeapon::UpdateLeadShots() {
	if (!g_pLeadShots) {
		return;
	}
	for (i32 slot = g_pLeadShots->GetFirst(); slot != -1;) {
		const bool isFinished = UpdateLeadShot((*g_pLeadShots)[slot]);
		const i32 next = g_pLeadShots->GetNext(slot);
		if (isFinished) {
			g_pLeadShots->Release(slot);
		}
		slot = next;
	}
}

// --- Saved games

// Size, pass chance and splash follow in ArchiveShotShapes.
static void ArchiveShot(CMedia& media, TLeadShot& shot) {
	TShotValues& values = shot.m_Values;
	f32 unused = 0;
	media.ArchiveUnsigned(shot.m_nShotId);
	ArchiveUidFirst(shot.m_Owner, media);
	media.Archive(shot.m_vOrigin);
	media.Archive(shot.m_vDirection);
	media.Archive(values.damage);
	media.Archive(values.force);
	media.ArchiveUnsigned(values.hitEffect);
	media.ArchiveUnsigned(values.ricochetEffect);
	media.Archive(values.horizontalSpread);
	media.Archive(values.verticalSpread);
	media.Archive(values.range);
	media.Archive(values.carried);
	media.ArchiveUnsigned(values.ricochets);
	media.Archive(values.carriedWord);
	media.ArchiveUnsigned(values.meansOfDeath);
	media.ArchiveSigned(values.flags);
	media.Archive(unused);
	media.ArchiveUnsigned(shot.m_nUpdates);
	TCameraKickInfo& kick = shot.m_CameraKickInfo;
	for (f32* value :
	     {&kick.m_fKickDistance, &kick.m_fDistanceIncSpeed, &kick.m_fDistanceIncAccel, &kick.m_fDistanceDecSpeed, &kick.m_fDistanceDecAccel,
	      &kick.m_fMaxKickDistance, &kick.m_fAngleIncSpeed, &kick.m_fAngleIncAccel, &kick.m_fAngleDecSpeed, &kick.m_fAngleDecAccel,
	      &kick.m_fMaxKickAngle, &kick.m_fKickFreq, &kick.m_fMinDistance, &kick.m_fMaxDistance}) {
		media.Archive(*value);
	}
	ArchiveRef(shot.m_CaughtBullet, media);
	media.ArchiveUnsigned(shot.m_nOwnerRoom);
}

static void SaveShots(CMedia& media) {
	for (i32 slot = g_pLeadShots->GetFirst(); slot != -1; slot = g_pLeadShots->GetNext(slot)) {
		media.ArchiveUnsigned(slot);
		ArchiveShot(media, (*g_pLeadShots)[slot]);
	}
	media.Forget([] { g_pLeadShots->OrderFreeAsLoaded(); });
}

static void LoadShots(CMedia& media, i32 count) {
	for (i32 i = 0; i < count && !media.failed; i++) {
		i32 slot = -1;
		TLeadShot shot;
		media.ArchiveUnsigned(slot);
		ArchiveShot(media, shot);
		if (media.failed) {
			return;
		}
		if (!g_pLeadShots->IsUsed(slot) && !g_pLeadShots->TakeAt(slot)) {
			gm->Error(2, "CWeapon::GlobalArchive error. m_LeadShots.AddByIndex() failed. Line %d", __LINE__);
			continue;
		}
		if (shot.m_nShotId != slot) {
			gm->Error(2, "CWeapon::GlobalArchive error. ShotID inconsistent. Line %d", __LINE__);
			shot.m_nShotId = slot;
		}
		(*g_pLeadShots)[slot] = shot;
	}
}

void CWeapon::GlobalArchive(CMedia& media) {
	media.Mark("CWeapon::GlobalArchive");
	media.Forget(ForgetShotImpacts);
	i32 count = g_pLeadShots ? g_pLeadShots->GetCount() : 0;
	media.ArchiveUnsigned(count);
	if (!media.Require(count >= 0 && count <= (g_pLeadShots ? MOST_SHOTS : 0), "number of shots") || !g_pLeadShots) {
		return;
	}
	if (media.saving) {
		SaveShots(media);
	} else {
		LoadShots(media, count);
	}
}

void CWeapon::ArchiveShotShapes(CMedia& media) {
	media.Mark("ShotShapes");
	for (i32 slot = g_pLeadShots ? g_pLeadShots->GetFirst() : -1; slot != -1; slot = g_pLeadShots->GetNext(slot)) {
		TShotValues& shot = (*g_pLeadShots)[slot].m_Values;
		for (f32* value : {&shot.size, &shot.passChance, &shot.splashDamage, &shot.splashRadius}) {
			media.Archive(*value);
		}
	}
}
