// What players hear and see when physics objects hit something.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/number_text.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/physics/objects/base/impact_slots.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_link_pool.h"
#include "game/physics/surfaces/physic_contact_type.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

static ImpactSlots s_Impacts;

// --- Once for each level or frame

void CPhysic::InitializePhysicSounds() {
	ClearGlobalLists();
	s_Impacts.Create(game_physic_contact_queue_size.Int());
	g_PhysicLinks.Create();
}

void CPhysic::ExpireHitEffects() {
	s_Impacts.Expire(GetGameTime());
}

void CPhysic::ForgetHitEffects() {
	s_Impacts.Clear();
}

void CPhysic::ClearGlobalLists() {
	s_Impacts.Free();
	g_PhysicLinks.Free();
}

// --- Hits

static CPhysicSurfaces* GetSurfaces() {
	return g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
}

static bool IsHard(i32 surface) {
	CPhysicSurfaces* surfaces = GetSurfaces();
	switch (surfaces ? surfaces->GetSurfaceEffect(surface) : -1) {
	case SURFACE_METAL:
	case SURFACE_SAND:
	case SURFACE_WOOD:
	case SURFACE_BETON:
	case SURFACE_KAFEL:
	case SURFACE_STEEL: return true;
	default: return false;
	}
}

// Runs in the middle of the collision pass: it only takes note.
bool CPhysic::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
                       i32 surface2, physics::dxBody* otherBody) {
	if (!(flags & PHF_EFFECT)) {
		return false;
	}
	const bool isSecond = flags & PHF_SECOND;
	if (m_pContactDamage) {
		m_pContactDamage->frame = std::max(m_pContactDamage->frame, frame);
	}
	if (IsHard(isSecond ? surface1 : surface2)) {
		m_dwPhysicFlags2 |= EPHF2_HARDCONTACT;
	}
	if ((m_dwPhysicFlags & EPHF_IMPACTSENT) || depth <= m_fHitStrength) {
		return false;
	}
	m_dwPhysicFlags2 |= EPHF2_IMPACTPENDING;
	m_nImpactSurface1 = surface1;
	m_nImpactSurface2 = surface2;
	for (i32 i = 0; i < 4; i++) {
		m_vHitPoint[i] = position[i];
		m_vImpactNormal[i] = isSecond ? -normal[i] : normal[i];
	}
	m_fHitStrength = depth;
	return true;
}

// --- Effects

// 0 to 254 between the two depths of the contact type.
static i32 GetVolume(f32 depth, const PhysicContactType& type) {
	static constexpr f32 FULL = 254;
	const f32 window = type.maxdepth - type.mindepth;
	return FloatToInt(window > 0 ? FULL * (std::min(depth, type.maxdepth) - type.mindepth) / window : FULL);
}

// The record has no members of their own for the volume and the two materials.
static void SendContact(const CPhysic& physic, i32 volume) {
	gm->SendClientFX(ClientFXRecord(EFX_PHYSIC_SURFACES_CONTACT, physic.dwNumber)
	                     .SetInfo(volume)
	                     .SetOrigin(ToGame(VectorToGame(physic.m_vHitPoint)))
	                     .SetAuxpos(VectorToGame(physic.m_vImpactNormal))
	                     .SetEntity(i32(u32(physic.m_nImpactSurface2) << 16 | (u32(physic.m_nImpactSurface1) & 0xFFFF)), FXF_ENTITY));
}

// Records an impact in the present series. An object that has scraped along for too long becomes silent.
bool CPhysic::IsSilent(TMoment now) {
	if (m_dwFirstContact == NEVER) {
		m_dwFirstContact = m_dwLastContact = now;
	}
	if (now - m_dwLastContact <= game_physic_contactfix_reset_first_timeout.Int()) {
		m_dwLastContact = now;
	} else {
		m_dwFirstContact = m_dwLastContact = NEVER;
	}
	return m_dwFirstContact != NEVER && now - m_dwFirstContact > game_physic_contactfix_nosound_timeout.Int();
}

void CPhysic::SendImpactEffect() {
	const TMoment now = GetGameTime();
	if (!(m_dwPhysicFlags2 & EPHF2_IMPACTPENDING) || now < m_dwNextImpact) {
		return;
	}
	CPhysicSurfaces* surfaces = GetSurfaces();
	const PhysicContactType* type =
		surfaces ? surfaces->GetPairContactType(surfaces->GetPairIndex(m_nImpactSurface1, m_nImpactSurface2)) : nullptr;
	const f32 depth = ToGame(m_fHitStrength);
	if ((m_dwPhysicFlags & EPHF_IMPACTSENT) || !type || depth < type->mindepth ||
	    !s_Impacts.HasRoom(game_physic_contact_queue_size.Int())) {
		// The interval is over, or nobody would notice: the object listens for hits again.
		m_dwPhysicFlags &= ~EPHF_IMPACTSENT;
		m_dwPhysicFlags2 &= ~EPHF2_IMPACTPENDING;
		m_fHitStrength = -1;
		return;
	}
	const TMoment end = now + type->soundInterval;
	if (!IsSilent(now)) {
		s_Impacts.Take(end);
		SendContact(*this, GetVolume(depth, *type));
	}
	m_dwPhysicFlags |= EPHF_IMPACTSENT;
	m_dwNextImpact = end;
}
