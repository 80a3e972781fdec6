#include "game/physics/shadows/monster_shadow.h"

CMonsterShadow::CMonsterShadow() {}
CMonsterShadow::~CMonsterShadow() {}
void CMonsterShadow::CreatePhysic(CEntity* entity) {}
void CMonsterShadow::Archive(CMedia& media) {}
void CMonsterShadow::Update(CEntity* entity, CPhysicGeom* contact) {}
void CMonsterShadow::OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) {}
void CMonsterShadow::SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) {}
void CMonsterShadow::DestroyPhysic() {}
void CMonsterShadow::DebugDraw() {}
void CMonsterShadow::SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) {}
void CMonsterShadow::SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) {}
void CMonsterShadow::SetMoveMode(i32 mode) {}
void CMonsterShadow::EnablePhysic() {}
void CMonsterShadow::DisablePhysic() {}
void CMonsterShadow::SetCollide(bool on) {}

bool CMonsterShadow::IsCollide() {
	return false;
}

void CMonsterShadow::SetTemplate(const char* name) {}

bool CMonsterShadow::IsBound() {
	return false;
}
