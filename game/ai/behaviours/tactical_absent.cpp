// What is still to be built of the movement engine answers as if there were no way, nothing to see and nothing to start.
#include "game/ai/behaviours/tactical_behavior.h"

// clang-format off

// --- Path following
void CTAIBaseBehavior::InitializePath(bool skipPassedNode, const QVec3& target) {}
bool CTAIBaseBehavior::PathNotActual(const QVec3& target) { return false; }
bool CTAIBaseBehavior::NeedStopForAngle() { return false; }

// --- Steering
void CTAIBaseBehavior::UpdateMovement() {}

// --- Looking
bool CTAIBaseBehavior::IsAlarmPointVisible(QVec3* point, i32* alarmKind) { return false; }

// --- The rules by which sub-behaviours start
bool CTAIBaseBehavior::CheckSubBehaviors() { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBFleeFromProjectile(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBReloading(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBFiring(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBShellShock(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBThrowGrenade(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBContactMain(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBClimb(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBDeathShock(u32 permission) { return false; }
bool CTAIBaseBehavior::SubCondition_CTAIBPistolUse(u32 permission) { return false; }
