#include "game/creatures/monster.h"

#include "engine/math/matrix.h"
#include "engine/math/vector.h"
#include "game/ai/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"

static f32 CosineOfDegrees(f32 degrees) {
	return std::cos(degrees * f32(M_PI) / 180);
}

CMonster::CMonster()
	: m_fMaxHealth(ai_actorhealths.Float()), m_nBodySoundTime(i32(GetGameTime())),
	  m_fFlameDamageLimit(game_cfg_actor_flame_damage_limit.Float()),
	  m_fTouchForceStart(game_physic_touch_forcestart.Float()), m_fViewAngleCos(CosineOfDegrees(m_fViewAngle)) {
	dwFlags |= 0x40000;
}

CMonster::~CMonster() {}

CPhysicShadow* CMonster::GetMover() {
	return m_pShadow;
}

bool CMonster::IsMoving() {
	static constexpr f32 STANDING = 2500;
	return VectorLength(m_vVelocity) > STANDING;
}

bool CMonster::AIR_IsMoved() {
	return VectorLengthSquared(m_vVelocity) > 0;
}

// The zero vector anew each time, since scripts may write to it.
QVec3& CMonster::AIR_LastEnemyPos() {
	static QVec3 nowhere;
	return nowhere = {};
}

void CMonster::DebugPrintf(const char* format, ...) {}

void CMonster::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CMonster::RunInitServer(const TShortString& modelName) {
	CEntity::RunInitServer(modelName);
}

void CMonster::DebugDraw() {
	CEntity::DebugDraw();
}

BBox* CMonster::GetLocalBox() {
	return m_pShadow && (m_pShadow->m_dwState & SHS_DUCKED) ? &m_DuckedBox : &localBox;
}

void CMonster::GetCenterOffset(QVec3& out) {
	out = m_vViewOffset + (m_vDuckedViewOffset - m_vViewOffset) * m_fDuckFraction;
}

void CMonster::GetAttackStartPosition(QVec3& out) {
	CEntity::GetAttackStartPosition(out);
}

void CMonster::GetOrientationAngles(QEuler& out) {
	out = {};
}

QMatrix4 CMonster::GetTagMatrix(i32 tag) {
	return IDENTITY_MATRIX;
}
