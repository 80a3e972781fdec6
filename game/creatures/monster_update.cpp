// A creature's frame: what its body reports, what wears off, and the vehicle that it rides.
#include "game/creatures/monster.h"

i32 CMonster::Update() {
	return CEntity::Update();
}

void CMonster::Dismount() {
	CEntity::Dismount();
}

void CMonster::MountVehicle(i32 vehicle) {}
void CMonster::ApplyFallDamage(f32 speed) {}
void CMonster::PushPhysicsAhead() {}
void CMonster::CopyAnimChannel(const TAnimChannelState& source, TAnimChannelState& target) {}
void CMonster::ClearRagdollImpulses() {}
void CMonster::ApplyHit(i32 frame, CPhysicBase* other, const f32 normal[4], physics::dxBody* otherBody) {}

bool CMonsterGeom::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4],
                            const f32 normal[4], i32 surface1, i32 surface2, physics::dxBody* otherBody) {
	m_Monster.ApplyHit(frame, other, normal, otherBody);
	return CPhysicGeom::ApplyHit(flags, frame, depth, other, position, normal, surface1, surface2, otherBody);
}
