// The events that an actor handles itself. For each X(Name), ET_Name comes to CActor::EH_Name.
#pragma once

#define FOR_EACH_ACTOR_EVENT(X) \
	/* Settings of perception and turning (actor_settings.cpp) */ \
	X(Sensitivity) \
	X(MemorySettings) \
	X(VisibilitySettings) \
	X(AlarmDistance) \
	X(EnemyDetector) \
	X(YawRotateLimit) \
	X(TopRotateLimit) \
	X(TurnSpeed) \
	X(MoveStopAngle) \
	/* Settings of squad, type and script */ \
	X(Side) \
	X(MonsterType) \
	X(MonsterMetaType) \
	X(BossPriority) \
	X(ActorScript) \
	X(PathfinderSettings) \
	X(SetVariable) \
	/* Settings of body and movement */ \
	X(BodyType) \
	X(Mass) \
	X(AllowJump) \
	X(AllowDuck) \
	X(AllowSpeed) \
	X(JumpParameters) \
	X(VelocityKoeff) \
	X(TexBitsRandomCount) \
	X(ObstacleParameters) \
	X(ObstacleSensor) \
	/* Settings of weapons, cover and pain */ \
	X(AddWeapon) \
	X(SetAmmo) \
	X(MeleeDistances) \
	X(MeleePositions) \
	X(SaferBoundValues) \
	X(CriticalDamage) \
	X(ShellShockParameters) \
	/* Switches */ \
	X(BehaviorSettings) \
	X(ManualWakeUp) \
	X(ManualSleep) \
	/* What it hears, and sleep (actor_events.cpp) */ \
	X(AISound) \
	X(WakeUpActors) \
	X(ForceWakeUp) \
	X(ForceSleep) \
	/* Enemies, type and behaviour */ \
	X(SetEnemy) \
	X(DeleteEnemy) \
	X(ResetForcedEnemy) \
	X(EnemyDetected) \
	X(SetMonsterType) \
	X(SetMetaMonsterType) \
	X(SetBehavior) \
	X(SendBehaviorEvent) \
	X(ObtainedItem) \
	/* Lines of animation frames, and the end */ \
	X(Fire) \
	X(StopAction) \
	X(StopRagdollBlend) \
	X(Delete) \
	X(Die) \
	/* Damage */ \
	X(InflictDamage) \
	X(InflictShockWave) \
	/* Level scripts that steer it */ \
	X(Teleport) \
	X(SetPosition) \
	X(AttachItem) \
	X(DetachItem) \
	X(DropAttachedItem) \
	X(AttachSlotOnly) \
	X(SetMoveMode) \
	X(SetCustomMode) \
	X(SetAnim) \
	X(SetLowerAnim) \
	X(SetUpperAnim) \
	X(ScriptTurnScripted) \
	X(ScriptActorTurn) \
	X(ScriptTurnCorpse) \
	X(ScriptActorSelectWeapon) \
	X(ScriptActorAttack) \
	X(ScriptWeaponVisible) \
	X(TakeWeapon) \
	X(DropWeapon) \
	X(ActorShoot) \
	X(ActorWeaponProfile) \
	X(AimAt) \
	X(BlockWpnAimToMe) \
	X(ReloadDistance) \
	X(DisableMonsterSounds) \
	X(Flame) \
	X(PushPhysics)
