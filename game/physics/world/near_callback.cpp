#include "game/physics/world/near_callback.h"
#include "engine/game_import.h"
#include "game/core/units.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "game/ai/actor/actor.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/joints/joint_contact.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/surfaces/physic_contact_type.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/landscape.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static constexpr i32 NO_CONTACTS = 0x20; // bit of game_physic_disable_update

// Every pair uses the same records.
static PhysicContact s_Contacts[MAX_PAIR_CONTACTS];

namespace {

// One of the two that may touch.
struct Party {
	explicit Party(dxGeom* geom) : geom(geom), base(static_cast<CPhysicBase*>(dGeomGetData(geom))), body(dGeomGetBody(geom)) {
		if (const CPhysic* physic = body ? nullptr : CPhysic::FromOwner(base)) {
			body = physic->m_pBody;
		}
	}

	bool IsAsleep() const { return body && !dBodyIsEnabled(body); }
	// The level has the material of the face that is touched.
	i32 GetSurface(const PhysicContact& contact) const {
		if (base == &g_PhysicWorldOwner) {
			return i32(contact.surface >> 8);
		}
		return base ? base->m_nSurface : 0;
	}

	dxGeom* geom;
	CPhysicBase* base;
	dxBody* body;
};

struct Hit {
	const PhysicContact* contact = nullptr;
	const PhysicContactType* type = nullptr;
	i32 surface1 = 0;
	i32 surface2 = 0;
	f32 depth = std::numeric_limits<f32>::lowest();
};

} // namespace

// Decides as much as possible without comparing the exact shapes. Sleeping objects touch neither one another nor anything
// immovable.
static bool MayTouch(const Party& a, const Party& b) {
	if (!dBodiesInWorld(a.body, b.body)) {
		return false;
	}
	const bool asleepA = a.IsAsleep(), asleepB = b.IsAsleep();
	if (asleepA && asleepB) {
		return false;
	}
	if (a.body && b.body) {
		return !dBodiesShareNonContactJoint(a.body, b.body);
	}
	dxBody* body = a.body ? a.body : b.body;
	return !body || (dBodyCanCollideNow(body) && !asleepA && !asleepB);
}

// What a script puts on the ground is halfway in it, because the place of a crate is its middle. So it rises without a leap. Soldiers walk
// through each other and through players, and so are as deep in one another when they turn solid to part, as players are who begin in one
// place. They part no faster than they walk. But who runs pushes a player ahead of him.
static dContactGeom SoftenDepth(dContactGeom place, const Party& a, const Party& b) {
	static constexpr f32 OBJECT = 0.05f, SOLDIER = 0.08f, PLAYER = 0.16f; // metres
	const auto isPut = [](const Party& party) {
		const CPhysic* physic = CPhysic::FromOwner(party.base);
		return physic && (physic->m_dwPhysicFlags2 & EPHF2_PUT);
	};
	const auto isCreature = [](const Party& party) { return party.base && party.base->m_nKind == POK_CREATURE; };
	const u32 kinds = dGeomGetCategoryBits(a.geom) | dGeomGetCategoryBits(b.geom);
	if (!(kinds & ~ECLB_GEOM_MONSTER)) {
		place.depth = std::min(place.depth, kinds & ECLB_GEOM_PLAYER ? PLAYER : SOLDIER);
	} else if ((isPut(a) || isPut(b)) && !isCreature(a) && !isCreature(b)) {
		place.depth = std::min(place.depth, OBJECT);
	}
	return place;
}

// How fast a vehicle comes towards the other one. It has no body, so without this it would sink into whoever stands before it.
// What is faster hasn't driven there, but was put there.
static f32 GetVehicleSpeed(const Party& a, const Party& b, const dReal* normal) {
	static constexpr f32 FASTEST = 30; // metres a second
	const auto getVelocity = [](const Party& party) {
		const CEntity* entity = party.body ? nullptr : PhysicUserDataGetEntity(party.base);
		return entity && entity->m_dwType == ET_TECHNICS ? ToPhysic(entity->m_vVelocity) : QVec3{};
	};
	const QVec3 velocity = getVelocity(b) - getVelocity(a);
	return VectorLength(velocity) < FASTEST ? std::max(Dot(velocity, QVec3{normal[0], normal[1], normal[2]}), 0.0f) : 0;
}

// Whether the edge of a platform that rises touches somebody who stands beside it.
static bool IsBesideRisingLift(const Party& person, const Party& lift) {
	static constexpr f32 SLOW = 0.05f; // metres a second
	const bool isPerson = person.base && person.base->m_nKind == POK_CREATURE;
	if (!isPerson || !lift.base || lift.base->m_nKind != POK_CUSTOM || !lift.body || dBodyGetLinearVel(lift.body)[1] < SLOW) {
		return false;
	}
	const CPhysicShadow* shadow = PhysicUserDataGetEntity(person.base)->GetMover();
	return shadow && shadow->m_nShadowKind == PSK_MONSTER &&
	       static_cast<const CMonsterShadow*>(shadow)->StandsBeside(*PhysicUserDataGetEntity(lift.base));
}

// It would lift him, and let him fall from high up. So it moves him aside instead, as fast as he walks.
static void MoveAside(dContactGeom& place, dSurfaceParameters& surface) {
	static constexpr f32 PACE = 1, UPRIGHT = 0.05f;
	const f32 level = std::hypot(place.normal[0], place.normal[2]);
	if (level < UPRIGHT) {
		return;
	}
	dSet4(place.normal, place.normal[0] / level, 0, place.normal[2] / level, 0);
	place.depth = 0;
	surface.motionN = PACE;
	surface.mu = surface.mu2 = 0;
}

// Makes joints for all contacts whose materials have a contact type. Returns the deepest of these.
static Hit MakeContactJoints(CPhysicThread& thread, const Party& a, const Party& b, i32 count) {
	Hit deepest;
	const bool isBesideLift = IsBesideRisingLift(a, b) || IsBesideRisingLift(b, a);
	for (const PhysicContact* contact = s_Contacts; contact < s_Contacts + count; contact++) {
		const i32 surface1 = a.GetSurface(*contact), surface2 = b.GetSurface(*contact);
		CPhysicSurfaces& surfaces = *thread.m_pSurfaces;
		const PhysicContactType* type = surfaces.GetPairContactType(surfaces.GetPairIndex(surface1, surface2));
		if (!type) {
			continue;
		}
		if (!dIsRoomForContact(thread.m_pContactGroup)) {
			if (!std::exchange(thread.m_bContactsTold, true)) {
				const QVec3 place = ToGame({contact->geom.pos[0], contact->geom.pos[1], contact->geom.pos[2]});
				gm->Warning(0x10, "Too many things touch near (%.0f %.0f %.0f): some pass through each other", place.x, place.y, place.z);
			}
			break;
		}
		if (contact->geom.depth > deepest.depth) {
			deepest = {contact, type, surface1, surface2, contact->geom.depth};
		}
		dSurfaceParameters surface = type->surface;
		surface.motionN = GetVehicleSpeed(a, b, contact->geom.normal);
		dContactGeom place = SoftenDepth(contact->geom, a, b);
		if (isBesideLift) {
			MoveAside(place, surface);
		}
		dxJoint* joint = dJointCreateContact(thread.m_pWorld, thread.m_pContactGroup, surface, place, contact->frictionDirection);
		dBodyPairContactWake(joint, a.body, b.body);
	}
	return deepest;
}

// The first owner may take the effect of the hit; the second then hears of a hit without one.
static void TellOwners(const Party& a, const Party& b, const Hit& hit, i32 frame) {
	const dContactGeom& place = hit.contact->geom;
	i32 flags = hit.type->HasEffect() ? PHF_EFFECT : 0;
	if (a.base && a.base->ApplyHit(flags, frame, hit.depth, b.base, place.pos, place.normal, hit.surface1, hit.surface2, b.body)) {
		flags = 0;
	}
	if (b.base) {
		b.base->ApplyHit(flags | PHF_SECOND, frame, hit.depth, a.base, place.pos, place.normal, hit.surface1, hit.surface2, a.body);
	}
}

// What is linked to something goes wherever that goes. If the two pushed each other, they would fly off together. Who has been
// knocked down is in the table of entities, but his ragdoll isn't.
static bool AreLinked(const CPhysicBase* a, const CPhysicBase* b) {
	CEntity *first = PhysicUserDataGetEntity(a), *second = PhysicUserDataGetEntity(b);
	return first && second && first != second && first->GetTableEntity()->GetCarrier() == second->GetTableEntity()->GetCarrier();
}

// What a storm whirls around doesn't strike down the creature that casts it.
static bool IsInStormOf(const CPhysicBase* thing, const CPhysicBase* caster) {
	const CPhysic* physic = CPhysic::FromOwner(thing);
	const CEntity* creature = PhysicUserDataGetEntity(caster);
	return physic && physic->m_pStorm && creature && physic->m_pStorm->GetTarget() == creature;
}

// Who plays a scene keeps his place when others beside him turn solid to part. His enemies may push him.
static bool KeepsScene(const CPhysicBase* a, const CPhysicBase* b) {
	const CEntity *first = PhysicUserDataGetEntity(a), *second = PhysicUserDataGetEntity(b);
	if (!first || !second || first->m_dwType != ET_ACTOR || second->m_dwType != ET_ACTOR || !(IsInScene(*first) || IsInScene(*second))) {
		return false;
	}
	return !IsEnemyParty(i32(static_cast<const CActor*>(first)->m_nParty), i32(static_cast<const CActor*>(second)->m_nParty));
}

void PhysicNearCallback(void* data, dxGeom* geom1, dxGeom* geom2) {
	if (game_physic_disable_update.Int() & NO_CONTACTS) {
		return;
	}
	if (dGeomEitherIsSpace(geom1, geom2)) {
		dSpaceCollide2(geom1, geom2, data, PhysicNearCallback);
		return;
	}
	CPhysicThread& thread = *static_cast<CPhysicThread*>(data);
	const Party a(geom1), b(geom2);
	if (a.base && b.base && (a.base->m_nFlags & b.base->m_nFlags & PBF_STATIC)) {
		return;
	}
	if (!thread.m_pSurfaces || !MayTouch(a, b)) {
		return;
	}
	const i32 count = dCollide(geom1, geom2, i32(thread.m_nMaxContacts), &s_Contacts[0].geom, sizeof(PhysicContact));
	if (count == 0 || dGeomPairTempDisableCheck(geom1, geom2, thread.m_pWorld)) {
		return;
	}
	if (PhysicUserDataIsRemoved(a.base) || PhysicUserDataIsRemoved(b.base)) {
		return; // it can no longer be seen, so it must not push anybody
	}
	if (AreLinked(a.base, b.base) || KeepsScene(a.base, b.base) || IsInStormOf(a.base, b.base) || IsInStormOf(b.base, a.base)) {
		return;
	}
	thread.m_Stats.contacts += count;
	const Hit hit = MakeContactJoints(thread, a, b, count);
	if (hit.contact) {
		TellOwners(a, b, hit, i32(thread.m_nFrame));
	}
}
