// What actors can't do yet.
#include "game/ai/actor/actor.h"

static constexpr QVec3 NOWHERE;

void CActor::AIU_UpdateAttack(bool isAlive) {}
void CActor::AIU_UpdateAnimation() {}
void CActor::UpdateViewCone() {}
void CActor::CheckEnemy() {}
void CActor::UpdateMoveType() {}
void CActor::UpdatePainWobble() {}
void CActor::UpdateHeadTracking() {}
void CActor::FilterSpeed(const QVec3& velocity, f32& filteredSpeed, f32& dropTime) {}
void CActor::UpdateSpeedEstimate(const QVec3& velocity) {}
void CActor::HearEntitySound(CMonster* source, i32 type) {}
void CActor::HearPointSound(CMonster* source, const QVec3& position, i32 type) {}
void CActor::HearDamage(CMonster* attacker, CMonster* victim) {}
void CActor::HearDoor(CEntity* door) {}
void CActor::HearExplosion(const QVec3& position, CEntity* source) {}
void CActor::UpdateTurns(f32 time) {}
void CActor::UpdateOrientation() {}
void CActor::UpdateDeath() {}
void CActor::UpdateDying() {}
void CActor::UpdateCorpse() {}
void CActor::Die() {}
void CActor::RememberEnemy(CEntity* enemy) {}
void CActor::RaiseAlarm(const QVec3& position, i32 type, CEntity* source, f32 value) {}
void CActor::ArmDangerRecordTimer(i32 record) {}
void CActor::AIC_BodyYawToEnemy() {}
void CActor::AIC_LegsYawToEnemy() {}
void CActor::AIC_AimAtLastEnemyPos() {}
void CActor::AIC_SetLookLimits(const TLookLimits& limits) {}
void CActor::AIC_Duck() {}
void CActor::AIC_Jump() {}
void CActor::AIC_HoldMoveDirection(bool force, f32 seconds) {}
void CActor::AIC_SetMoveSegment(const QVec3& to, const QVec3& from) {}
void CActor::ExpireMoveSector(f32 angle) {}
void CActor::RequestExactRun() {}
void CActor::SetClimbTimeout(f32 seconds) {}
void CActor::StartDelay1() {}
void CActor::StartDelay2() {}
void CActor::StartDelay3() {}
void CActor::DrawObstacleSensors() {}
void CActor::AIC_CancelAttack() {}
void CActor::DisableContactAttack(f32 seconds) {}
void CActor::SetAttackType(i32 type) {}
void CActor::AIC_Humor(i32 index) {}
void CActor::AIC_ShellShock(i32 kind) {}
void CActor::AIC_EndShellShock() {}
void CActor::AIC_Kamikadze() {}
void CActor::AIC_ForcePlayAnimationHI(const char* name, bool loop) {}
void CActor::AIC_ForcePlayAnimationLO(const char* name, bool loop) {}
void CActor::AIC_ForcePlayAnimationHIByIndex(i32 animation, bool loop) {}
void CActor::AIC_ForcePlayAnimationLOByIndex(i32 animation, bool loop) {}
void CActor::AIC_AllowMoveForReload(bool allow) {}
void CActor::AIC_SetScriptedMode(bool on) {}
void CActor::SetSelfStopped(bool on) {}
void CActor::CheckAnimations() {}
void CActor::AIC_StormEnable(bool on) {}
void CActor::AIC_StormSetMode(bool on) {}
void CActor::AIC_StormSetPoint(const QVec3& point) {}
void CActor::AIC_StormSetSecondPoint(const QVec3& point) {}
void CActor::AIC_StormThrow(const QVec3& direction, const QVec3& target, i32 kind) {}
void CActor::AIC_SetTacticDirection(const TNavNode* node, i32 tactic) {}

const QVec3& CActor::AIR_DirToEnemy() {
	return NOWHERE;
}

const QVec3& CActor::AIR_VectorToEnemy() {
	return NOWHERE;
}

f32 CActor::AIR_FacingCosine(CEntity* entity) {
	return 0;
}

bool CActor::AIR_AlarmInFrame(QVec3& position, i32& type) {
	return false;
}

bool CActor::AIR_HasAlarm() {
	return false;
}

i32 CActor::AIR_DangerestProjectileToEscape() {
	return -1;
}

bool CActor::AIR_IsBurning() {
	return false;
}

f32 CActor::AIR_YawToEnemy() {
	return 0;
}

bool CActor::IsYawOutsideTopLimit(f32 yaw, bool useTarget, bool useSecondLimit) {
	return false;
}

bool CActor::IsThrowingAtWall() {
	return false;
}

bool CActor::AIR_CanJump() {
	return false;
}

bool CActor::AIR_CanStopOnCurrentNode() {
	return false;
}

const QVec3& CActor::GetObstacleForce() {
	return NOWHERE;
}

bool CActor::AIR_WeaponUsable(i32 type) {
	return false;
}

f32 CActor::AIR_WeaponAmmo(i32 type) {
	return 0;
}

f32 CActor::AIR_WeaponClipAmmo(i32 type) {
	return 0;
}

f32 CActor::AIR_WeaponClipFilling(i32 type) {
	return 0;
}

f32 CActor::AIR_WeaponAmmoFilling(i32 type) {
	return 0;
}

bool CActor::AIR_IsAttackBusy() {
	return false;
}

bool CActor::AIR_CanMeleeAttack() {
	return false;
}

f32 CActor::AIR_EstimateAttackRange() {
	return 0;
}

i32 CActor::AIR_EstimateEnemyShotable() {
	return 0;
}

bool CActor::AIU_AddWeapon(const char* weapon, const char* parameterFile) {
	return false;
}

i32 CActor::GetAnimWeaponId() {
	return EWI_TOTAL;
}

i32 CActor::GetButtWeaponId() {
	return EWI_TOTAL;
}

bool CActor::IsCurrentWeaponStateHigh() {
	return false;
}

bool CActor::IsCurrentWeaponReady() {
	return false;
}

bool CActor::AIC_DisablePain(bool significant, bool disable) {
	return false;
}

f32 CActor::GetShellShockTime() {
	return 0;
}

bool CActor::PlayAnimation(const char* name, i32 channel, bool keep) {
	return false;
}

bool CActor::PlayBothChannels(const char* name, bool keep) {
	return false;
}

bool CActor::IsAnimChangeAllowed(i32 channel) {
	return false;
}

const char* CActor::GetHiAnimationName() {
	return "";
}

const char* CActor::GetLowAnimationName() {
	return "";
}

f32 CActor::AIR_StormRange() {
	return 0;
}

const f32* CActor::GetSaferBoundValues() {
	return nullptr;
}

bool CActor::IsChangingMoveAnimation() {
	return false;
}

i32 CActor::CalcMoveType() {
	return m_nMoveType;
}

bool CActor::UpdateGetUp() {
	return false;
}

const char* CActor::GetMoveAnimationName(i32 moveType, i32 column) {
	return "";
}

// --- Events: until they are handled here, the creature does it

// clang-format off
void CActor::EH_ObstacleParameters(CEvent* event) { CMonster::ProcessEvent(event, true); }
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
