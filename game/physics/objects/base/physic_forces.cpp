// The forces that physics objects add to their bodies in every physics step: pulls, wind, thrust and
// storms. All in metres and seconds.
#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "game/core/random.h"
#include "game/core/units.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

static QVec3 GetPosition(dxBody* body) {
	return VectorToGame(dBodyGetPosition(body));
}

static QVec3 GetVelocity(dxBody* body) {
	return VectorToGame(dBodyGetLinearVel(body));
}

static void AddForce(dxBody* body, const QVec3& force) {
	dBodyAddForce(body, force.x, force.y, force.z);
}

void CPhysic::OnBodyStep(dxBody* body, f32 step) {
	if (m_pPullBody && (m_dwPhysicFlags2 & EPHF2_PULLING)) {
		AddPullForce();
	}
	if (g_pForceField && (m_dwPhysicFlags2 & EPHF2_INFORCEFIELD)) {
		AddFieldForce(body, step);
	}
	if (m_pExtinguisher && m_pExtinguisher->state == PhysicExtinguisher::THRUSTING) {
		const QVec3 &force = m_pExtinguisher->force, &point = m_pExtinguisher->point;
		dBodyAddForceAtPos(body, force.x, force.y, force.z, point.x, point.y, point.z);
	}
	if (m_pStorm) {
		AddStormForce(body, step);
	}
}

// A spring with a damper, that heavy things follow as fast as light ones.
void CPhysic::AddPullForce() {
	static constexpr f32 NEAR = 0.0005f, SPRING = 400, DAMPER = 20, STRONGEST = 800;
	const QVec3 way = m_vPullTarget - GetPosition(m_pPullBody);
	if (VectorLength(way) <= NEAR) {
		return;
	}
	const f32 factor = game_physic_pull_factor.Float();
	const f32 mass = dBodyGetMassValue(m_pPullBody);
	QVec3 force = way * (SPRING * mass * factor) - GetVelocity(m_pPullBody) * (DAMPER * factor);
	const f32 limit = STRONGEST * mass * factor;
	if (VectorLength(force) > limit) {
		force = Normalized(force) * limit;
	}
	AddForce(m_pPullBody, force);
	dBodyProlongActiveGeomWake(m_pPullBody);
}

void CPhysic::AddFieldForce(dxBody* body, f32 step) {
	const CForceField& field = *g_pForceField;
	AddForce(body, field.m_vForce);
	if (field.m_bHoldVelocity) {
		const f32 missing = ToPhysic(field.m_fSpeed) - Dot(field.m_vDirection, GetVelocity(body));
		AddForce(body, field.m_vDirection * (missing / step * dBodyGetMassValue(body) * field.m_fSmoothFactor));
	}
}

// The next step of the object's own swaying: up and down between -0.9 and 0.9, at changing speed.
static f32 NextSwirl(f32 lift, f32 swirl) {
	static constexpr f32 FASTEST = 0.07f, HIGHEST = 0.9f, STILL = 1e-6f;
	const f32 speed = RandomShare() * FASTEST;
	if (lift > HIGHEST) {
		return -speed;
	}
	if (lift < -HIGHEST) {
		return speed;
	}
	return std::fabs(swirl) <= STILL ? 2 * speed - FASTEST : std::copysign(speed, swirl);
}

void CPhysic::AddStormForce(dxBody* body, f32 step) {
	const CStormSettings& settings = g_StormSettings;
	const QVec3 velocity = GetVelocity(body);
	const f32 mass = dBodyGetMassValue(body);
	QVec3 way = ToPhysic(m_pStorm->m_vOrigin) - GetPosition(body);
	const f32 height = std::fabs(way.y);
	way.y = 0;
	const f32 distance = VectorLength(way);
	const f32 inner = ToPhysic(settings.hwindow);
	const bool isLow = height < ToPhysic(settings.vwindow);

	const f32 speed = m_pStorm->GetLiftFactor() * std::min(distance, ToPhysic(settings.limitvelocityradius)) * (1 + m_fStormLift);
	m_fStormLift += m_fStormSwirl;
	m_fStormSwirl = NextSwirl(m_fStormLift, m_fStormSwirl);
	QVec3 force = (Normalized({-way.z, 0, way.x}) * speed - velocity) / step;
	if (Random() > RANDOM_MAX / 2) {
		force = -force;
	}
	if (distance < ToPhysic(settings.limitrotateradius) && isLow) {
		dBodyAddForce(body, force.x * mass, 0, force.z * mass);
	}

	if (distance <= inner || !isLow) {
		if (distance < inner) {
			dBodyAddForce(body, 0, (settings.vvelocity - velocity.y) / step * mass, 0);
		}
		return;
	}
	const QVec3 pull = (Normalized(way) * settings.hvelocity - velocity) / step;
	dBodyAddForce(body, pull.x * mass, 0, pull.z * mass);
}
