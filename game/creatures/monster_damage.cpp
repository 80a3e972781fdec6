// How a creature is hurt, dies and is brought back.
#include "game/creatures/monster.h"

void CMonster::Revive() {}
void CMonster::OnDeath(CEntity* killer, i32 mod) {}
void CMonster::MarkDead() {}
void CMonster::ClearTimedEffects() {}
void CMonster::SetTimedEffect(i32 type, bool on) {}
void CMonster::PlayBodySound(i32 type, i32 minInterval, i32 index) {}
void CMonster::PlayMonsterSound(i32 type, i32 index) {}
void CMonster::StopSoundList(i32 type) {}

i32 CMonster::GetHitZoneModFlags(const QVec3& point, i32 zone) {
	return 0;
}

f32 CMonster::GetDamageFactor(i32 mod) {
	return 1;
}

f32 CMonster::GetModDamage(i32 mod, CEntity* attacker) {
	return 1;
}

bool CMonster::RollPierceChance(i32 mod) {
	return false;
}

f32 CMonster::GetDamageFactorVal() {
	return 1;
}
