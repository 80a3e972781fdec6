// How a creature attacks: what its weapons can do now, where it aims, who is in the way.
#include "game/creatures/monster.h"

#include "engine/math/vector.h"

void CMonster::SetAttackType(i32 type) {}

i32 CMonster::GetCurrentWeaponType() {
	return EWT_NONE;
}

CWeapon* CMonster::GetWeapon(i32 weapon) {
	const bool isCarried = weapon >= 0 && weapon < EWI_TOTAL && (m_dwWeaponMask & (1u << weapon));
	return isCarried ? m_pWeapons[weapon] : nullptr;
}

CWeapon* CMonster::GetCurrentWeapon() {
	return m_nCurrentWeapon >= 0 && m_nCurrentWeapon < EWI_TOTAL ? m_pWeapons[m_nCurrentWeapon] : nullptr;
}

f32 CMonster::GetCurrentWeaponAmmoFilling() {
	return 0;
}

bool CMonster::IsWeaponReady(i32 weapon, i32 fireMode) {
	return false;
}

bool CMonster::CanFireWeapon(i32 fireMode) {
	return false;
}

bool CMonster::IsReadyToFire() {
	return false;
}

bool CMonster::IsCurrentWeaponSpecial() {
	return false;
}

bool CMonster::IsCurrentWeaponChangeReady() {
	return true;
}

bool CMonster::IsCurrentWeaponSwitching() {
	return true;
}

f32 CMonster::GetCurrentWeaponValue(i32 value) {
	return 0;
}

i32 CMonster::GetCurrentWeaponState() {
	return 0x4000; // not ready
}

f32 CMonster::GetWeaponValueA(i32 weapon, i32 fireMode) {
	return 0;
}

f32 CMonster::GetWeaponValueB(i32 weapon, i32 fireMode) {
	return 0;
}

bool CMonster::IsCurrentWeaponOutOfAmmo() {
	return false;
}

QVec3 CMonster::GetAttackOrigin() {
	QVec3 start;
	GetAttackStartPosition(start);
	return start;
}

QVec3 CMonster::GetEyePosition() {
	QVec3 offset;
	GetCenterOffset(offset);
	return origin + offset;
}

bool CMonster::IsLineOfFireClear(const QVec3& direction, const QVec3& target, f32 safeRadius, f32 angleLimit,
                                 f32 distanceLimit, f32 heightMargin, f32 cosineLimit) {
	return true;
}

i32 CMonster::GetHitChanceAt(const QVec3& point, f32 radius) {
	return 0;
}

void CMonster::ForwardToTargetOrigin(QVec3& out, CEntity* target, i32 point, i32 unused) {
	if (target) {
		target->GetOrigin(out, point);
	}
}
