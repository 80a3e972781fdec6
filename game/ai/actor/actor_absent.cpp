// What actors can't do yet.
#include "game/ai/actor/actor.h"

// Static storage keeps this vector alive for the whole run, so the getters below can return it by
// reference without dangling. They share this one object, so a caller that needs its own vector
// must copy it.
static constexpr QVec3 NOWHERE;

void CActor::UpdateViewCone() {}
void CActor::CheckEnemy() {}
void CActor::UpdateSpeedEstimate(const QVec3& velocity) {}
// Sounds stop here: the body neither stores the source nor passes it on to RememberEnemy or
// RaiseAlarm, so hearing something leaves the actor's state as it was.
void CActor::HearEntitySound(CMonster* source, i32 type) {}
void CActor::HearPointSound(CMonster* source, const QVec3& position, i32 type) {}
void CActor::HearDamage(CMonster* attacker, CMonster* victim) {}
void CActor::HearDoor(CEntity* door) {}
void CActor::HearExplosion(const QVec3& position, CEntity* source) {}
void CActor::RememberEnemy(CEntity* enemy) {}
void CActor::RaiseAlarm(const QVec3& position, i32 type, CEntity* source, f32 value) {}
void CActor::DrawObstacleSensors() {}
void CActor::AIC_SetTacticDirection(const TNavNode* node, i32 tactic) {}

// The result doesn't depend on any enemy, and AIR_VectorToEnemy returns the same object, so
// neither getter can tell a caller whether an enemy exists.
const QVec3& CActor::AIR_DirToEnemy() {
	return NOWHERE;
}

const QVec3& CActor::AIR_VectorToEnemy() {
	return NOWHERE;
}

// Both out parameters stay untouched on false, so a caller must test the result before reading
// them. A position or type left uninitialised before the call is still uninitialised after it.
bool CActor::AIR_AlarmInFrame(QVec3& position, i32& type) {
	return false;
}

// Agrees with AIR_AlarmInFrame, which also reports no alarm; keep the two answers consistent when
// changing either.
bool CActor::AIR_HasAlarm() {
	return false;
}

const QVec3& CActor::GetObstacleForce() {
	return NOWHERE;
}

f32 CActor::GetShellShockTime() {
	return 0;
}

// Null means there are no values to read, so callers have to check the pointer before indexing it.
const f32* CActor::GetSaferBoundValues() {
	return nullptr;
}

// --- Events: until they are handled here, the creature does it

// clang-format off
void CActor::EH_ObstacleParameters(CEvent* event) { CMonster::ProcessEvent(event, true); }
// The CMonster:: qualifier picks the base version directly. An unqualified call could select a
// CActor override and, if that dispatches to this handler, recurse without end.
void CActor::EH_ObstacleSensor(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_InflictDamage(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_InflictShockWave(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_AttachItem(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_DetachItem(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_DropAttachedItem(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_AttachSlotOnly(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_SetMoveMode(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_SetCustomMode(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_SetAnim(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_SetLowerAnim(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_SetUpperAnim(CEvent* event) { CMonster::ProcessEvent(event, true); }
// The event pointer goes on unchanged and nothing is read from it first. A handler given its own
// body loses the CMonster behaviour for that event unless it keeps this call.
void CActor::EH_ScriptTurnScripted(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ScriptActorTurn(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ScriptTurnCorpse(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ScriptActorSelectWeapon(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ScriptActorAttack(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ScriptWeaponVisible(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_TakeWeapon(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_DropWeapon(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ActorShoot(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ActorWeaponProfile(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_AimAt(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_BlockWpnAimToMe(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_ReloadDistance(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_DisableMonsterSounds(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_Flame(CEvent* event) { CMonster::ProcessEvent(event, true); }
void CActor::EH_PushPhysics(CEvent* event) { CMonster::ProcessEvent(event, true); }
// clang-format on
