// Throws: the direction in which something must fly to come down at a point.
//
// It starts at the owner's weapon with its own speed v and falls with the gravity g. If the way to the target is h
// horizontally and dy upwards, the flight time T solves
//
//   h² + (dy + g T² / 2)² = v² T²
//
// which has two solutions or none for T²: a flat throw and a high one.
#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon.h"

// Throws at a visible enemy, or otherwise at the place where he hides.
bool CAttackBrain::GetGrenadePoints(AimPoints& points) {
	if (!m_pTarget) {
		return false;
	}
	if (!m_pOwner->AIR_LastEnemyTrue()) {
		const TNavNode* node = m_pOwner->AIR_LastEnemyNode();
		if (!node) {
			return false;
		}
		points.aim = node->pos;
	} else if (m_aAttackTypes[EAT_GRENADE].m_nWeaponId == EWI_BIGGUN_GRENADE) {
		QVec3 centre;
		m_pTarget->GetCenterOffset(centre);
		points.aim = m_pTarget->origin + centre;
	} else {
		m_pOwner->ForwardToTargetOrigin(points.aim, m_pTarget, BP_TORSO, 1);
	}
	return SolveThrow(EAT_GRENADE, points, false);
}

// The aim point becomes the place where the thing would be after a second without gravity.
bool CAttackBrain::SolveThrow(i32 type, AimPoints& points, bool flatOnly) {
	static constexpr f32 TINY = 1e-6f;
	static constexpr f32 HIGHEST_LOB = 2500, LONGEST_LOB = 1.8f; // the latter in v² / g
	const CAttackTypeInfo& info = m_aAttackTypes[type];
	CWeapon* weapon = m_pOwner->GetWeapon(info.m_nWeaponId);
	if (!weapon) {
		return false;
	}
	const f32 g = weapon->GetProjectileGravity(info.GetFireMode());
	if (std::fabs(g) < TINY) {
		points.mid = points.end = points.aim;
		return true;
	}
	const f32 v = weapon->GetProjectileSpeed(info.GetFireMode());
	if (v <= 0) {
		return false;
	}
	const QVec3 start = m_pOwner->GetAttackOrigin();
	QVec3 way = points.aim - start;
	const f32 dy = std::exchange(way.y, 0.0f);
	const f32 h = VectorLength(way);
	const QVec3 ahead = Normalized(way);
	const auto at = [&](f32 distance, f32 height) { return start + ahead * distance + QVec3{0, height, 0}; };

	const f64 b = f64(v) * v - f64(g) * dy;
	const f64 discriminant = b * b - f64(g) * g * (f64(h) * h + f64(dy) * dy);
	if (discriminant >= 0) {
		const f64 root = std::sqrt(discriminant);
		const f64 high = 2 * (b + root) / (f64(g) * g), flat = 2 * (b - root) / (f64(g) * g);
		const f64 squared = flat > 0 ? flat : high;
		if (squared <= 0) {
			return false;
		}
		const f32 time = f32(std::sqrt(squared)), half = time / 2;
		const f32 upwards = dy / time + 0.5f * g * time;
		points.end = points.aim;
		points.mid = at(h / 2, upwards * half - 0.5f * g * half * half);
		points.aim = at(h / time, upwards);
		return true;
	}
	// Too far: it flies as far as it can.
	const f32 reach = v * v / g;
	if (flatOnly || dy > HIGHEST_LOB || h > LONGEST_LOB * reach) {
		return false;
	}
	static constexpr f32 SIN_45 = 0.7071f;
	points.mid = at(reach / 2, reach / 4);
	points.end = at(reach, 0);
	points.aim = at(SIN_45 * v, SIN_45 * v);
	return true;
}
