#include "game/physics/objects/physic_fetish.h"

#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/physics/world/physic_cvars.h"

CPhysicFetish::CPhysicFetish() {
	m_dwType = ET_PHYSICFETISH;
}

void CPhysicFetish::Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom) {
	CPhysicItemBase::Place(position, rotation, newRoom);
	m_fHealth = m_fMaxHitPoints;
	m_dwPlaceTime = GetGameTime();
	m_dwDeleteDeadline = NEVER;
	m_dwLifeTime = 0;
}

// Whether it is in front of the viewer. Obstacles between them are ignored.
bool CPhysicFetish::MayBeSeen(CEntity& viewer) const {
	QVec3 forward;
	viewer.GetForward(forward);
	return Dot(forward, origin - viewer.origin) >= 0;
}

bool CPhysicFetish::PoolUpdate(CEntity* viewer, bool force) {
	const TMoment now = GetGameTime();
	const i64 age = now - m_dwPlaceTime;
	if (IsHidden()) {
		return false;
	}
	if (m_dwLifeTime != 0) {
		return age > m_dwLifeTime && PostToSelf(ET_Delete);
	}
	if (age < game_physic_fetish_min_life_time.Int() || Distance(viewer->origin, origin) < game_physic_fetish_min_distance.Float()) {
		return false;
	}
	if (!force && MayBeSeen(*viewer)) {
		m_dwDeleteDeadline = NEVER;
		return false;
	}
	if (m_dwDeleteDeadline == NEVER) {
		m_dwDeleteDeadline = now + game_physic_fetish_wait_for_delete_time.Int();
	}
	return m_dwDeleteDeadline < now && PostToSelf(ET_Delete);
}

i32 CPhysicFetish::Update() {
	if (!IsHidden()) {
		EndJumpSince(m_dwPlaceTime);
	}
	return CPhysicItemBase::Update();
}

void CPhysicFetish::Archive(CMedia& media) {
	CPhysicItemBase::Archive(media);
	ArchiveGameTime(media, m_dwPlaceTime);
	ArchiveGameTime(media, m_dwDeleteDeadline);
	media.ArchiveSigned(m_dwLifeTime);
	media.Archive(m_fMaxHitPoints);
}
