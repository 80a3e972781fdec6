// The character that the AI drives.
#pragma once

#include <optional>

#include "game/ai/actor/actor_event_list.h"
#include "game/ai/actor/actor_records.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/turn_angle.h"
#include "game/creatures/monster.h"

class CBehavior;
class CTAIEnemy;
class CWeaponScripted;
struct TAIVariable;

// The directions for which each gait has animations.
enum MoveAnimationColumn : i32 { MAC_FORWARD, MAC_BACKWARD, MAC_LEFT, MAC_RIGHT, MAC_STAY, MAC_ATTACK, MAC_COUNT };

// Which channels an attack animation leaves free.
enum EAttackAnimationResult : i32 {
	earNone, // everything
	earAttack,
	earBodyAttack // nothing
};

// Operations that begin with AIC_ are commands from behaviours: they only record what the actor is to do, and his frame
// does it. Those that begin with AIR_ are questions from behaviours.
class CActor : public CMonster {
public:
	CActor();
	~CActor() override;

	// --- What it does as a creature ---
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CMonster>(this, event, keep); }
	bool IgnoresEvent(const CEvent& event) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void RunInitServer(const TShortString& modelName) override;
	i32 Update() override;
	void Archive(CMedia& media) override;
	void Revive() override;
	void OnDeath(CEntity* killer, i32 mod) override;
	void PrepareDelete() override;
	void PrepareRemoval() override;
	void ReadTriggerLink(CScript* script) override;
	void SetTriggered(CEntity* by, bool triggered) override;
	CEntity* DropAttachedItem(i32 slot) override;
	bool CanPickUpItem(CEntity* item, bool forced) override;
	bool PickUpItem(CEntity* item, bool forced) override;
	CEntity* GetAnimStateOwner() override;
	BBox* GetWorldBox() override;
	void GetOrigin(QVec3& out, i32 point) override;
	i32 GetHitZoneModFlags(const QVec3& point, i32 zone) override;
	i32 GetHitZoneMask(i32 zone) override;
	f32 GetDamageTakenCoeff() override;
	void GetOrientationAngles(QEuler& out) override;
	bool HearSound(const char* name, f32 least) override;
	void ResetAttackAfterMoveTime() override { m_fAttackAfterMoveTime = 0; }
	void DebugDraw() override;
	void OnRagdollLoaded(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) override;
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override;
	bool IsHitZoneBoxLow() override;
	bool IsStandingTall() override { return IsHitZoneBoxLow(); }
	bool IsBehaviorDone() override { return m_dwActorState & AISS_BEHAVIORDONE; }
	bool IsEnemyDetected() override { return m_dwActorState & AISS_DETECTENEMY; }
	bool HasBehavior() override { return GetRunningBehavior() != nullptr; }
	void SendBehaviorEvent(const CLuaSMEvent& event) override;
	bool HasEnemy() override { return m_nEnemyUID != EntityUid::None; }
	TMoment GetEnemyIndex() override { return m_EnemyMemory.m_nEnemyStateTime; }
	CTAIMaster* GetMaster() override { return m_pMaster; }
	bool IsScriptDriven() override { return m_dwActorState & AISS_SCRIPTDRIVEN; }
	bool IsRevived() override { return m_dwActorState & AISS_REVIVED; }
	f32 GetCorpseTimer() override { return m_fCorpseTimer; }
	bool IsDelay2Running() override { return m_fDelay2End > g_fAITime; }
	bool IsDelay3Running() override { return m_fDelay3End > g_fAITime; }
	bool IsAimSwinging() override { return m_fAimSwingUntil > g_fAITime; }
	f32 GetAimErrorAngle() override { return m_fAimErrorAngle; }
	bool IsKnifePainRunning() override { return m_dwActorSettingsEx & AIAPX_KNIFEPAIN; }
	bool AIR_LastEnemyActual() override { return m_EnemyMemory.m_nEnemyMemoryState > EMS_LOST; }
	bool AIR_LastEnemyTrue() override { return m_EnemyMemory.m_nEnemyMemoryState == EMS_SEEN; }
	bool AIR_LastEnemyNoDoubt() override { return m_EnemyMemory.m_nEnemyMemoryState >= EMS_REMEMBERED; }
	TNavNode* AIR_LastEnemyNode() override { return m_EnemyMemory.pNode; }
	QVec3& AIR_LastEnemyPos() override { return m_EnemyMemory.vPosition; }
	f32 AIR_LastEnemyTime() override { return m_EnemyMemory.fTimeSeen; }
	f32 GetEnemySightTime() override;
	i32 GetDeathShockState() override { return m_nDeathShockState; }
	void SetDeathShockState(i32 state) override { m_nDeathShockState = state; }
	virtual void PrecacheAssets();
	i32 GetCurrentEnemyIndex() const { return TEntityRef(m_nEnemyIndex, m_nEnemyUID).GetIndex(); }
	virtual bool CanTurnToEnemy();

	// --- How its body moves, and how it falls ---
	void SetEuler(const QEuler& euler) override;
	void PreMove() override;
	bool Move() override;
	bool IsMoving() override { return m_dwActorControl & AICS_MOVE; }
	bool AIR_IsMoved() override;
	void GetMoveVelocity(QVec3& out) override;
	bool IsBodyLow() override;
	void SelectDeathAnimation(const QVec3& direction) override;
	void DetachFromRagdoll() override;
	void PlayAICry(i32 type, i32 index) override;

	// --- Its weapons, and where they point ---
	void AddWeapon(i32 weapon, const char* parameterFile = nullptr) override;
	void RemoveWeapon(i32 weapon) override;
	void DropWeapon() override;
	void ThrowItem(CPhysicItem* item, i32 count) override;
	void SyncWeaponState() override;
	QMatrix4 GetTagMatrix(i32 tag) override;
	using CEntity::GetTagMatrix;
	// Works out where the weapon points from the tags of its model.
	virtual void UpdateWeaponTags();
	void GetAimDirection(QVec3& out) override;
	void GetShotDirection(QVec3& out) override;
	void GetMeleeDirection(QVec3& out) override;
	void GetAttackStartPosition(QVec3& out) override;
	void GetMeleeOrigin(QVec3& out) override;
	QVec3 GetEyePosition() override;
	f32 GetHitChanceFactor() override;
	i32 GetHitChanceAt(const QVec3& point, f32 radius) override;
	bool IsPointInTopLimit(const QVec3& point) override;
	bool IsAimPitchInLimits(const QVec3& point) override;
	f32 GetPitchFactor(const QVec3& point) override;
	void DumpCurrentWeaponStatistics();

	// --- How it fights ---
	CEntity* AIR_GetEnemyPtr() override;
	f32 GetEnemyApproachFactor(bool useOwnMotion) override;
	CWeapon* GetCurrentWeapon() override { return GetWeapon(m_nCurrentWeapon); } // none that it has lost
	bool IsWeaponReady(i32 weapon, i32 fireMode) override;
	bool CanFireWeapon(i32 fireMode) override;
	bool IsReadyToFire() override { return !(m_dwActorControl & AICS_ANY_ATTACKING) && CMonster::IsReadyToFire(); }
	bool IsCurrentWeaponChangeReady() override;
	bool IsCurrentWeaponSwitching() override;
	bool CanAttackAfterMove() override;
	bool CanRushAttack() override;
	bool HasMeleeAnimations(i32 weapon, i32 variant) override;
	bool IsFreeForForcedAnimation() override;
	void AIC_RequestAttack(i32 mode) override;
	void AIC_RequestAttackIfReady(i32 mode) override;
	void AIC_RequestReload() override { m_dwActorControl |= AICS_RELOAD | AICS_RELOADING; }
	void AIC_AimAtPoint(const QVec3& point, i32 turnMode, bool flag) override;
	void AIC_SelectWeaponById(i32 weapon) override;

	// Gives all that the settings may change its first value.
	void ResetAIState();
	void ResetSeenEntities();

	// --- The AI's frame ---
	void AIU_Update();
	void AIU_UpdateAttack(bool isAlive);
	void AIU_UpdateAnimation();
	void UpdateStateFlags();
	void UpdateViewCone();
	void CheckEnemy();
	void UpdateMoveType();
	void ManualControlStep(); // the keyboard steers the actor that the AI's debugger has selected
	void UpdateTurns(f32 time);
	void UpdateOrientation();
	bool UpdateGetUp(); // true when the actor is deleted
	void UpdatePainWobble();
	void UpdateHeadTracking();
	// Takes a sudden loss of speed only when it lasts.
	void FilterSpeed(const QVec3& velocity, f32& filteredSpeed, f32& dropTime);
	static void UpdateSpeedEstimate(const QVec3& velocity, f32& estimate);
	void UpdateDeath();
	void UpdateDying();
	void UpdateCorpse();
	void Die();

	// --- Behaviours ---
	// Starts the behaviour of that type, or with -1 the one that the line's first word names; the rest of the line
	// are its parameters. -1 without a line takes the postponed behaviour. False when it doesn't start now.
	bool AIT_SetBehavior(i32 type, const char* line);
	void AIT_EndBehavior();
	void ForgetBehaviors(); // also the one that waits
	void ForgetNodes();     // the navigation graph is about to go
	// Uses the registry's row, or with -1 the first word of the line. The behaviour isn't assigned to the actor yet.
	CBehavior* CreateBehaviorFromString(i32 row, const char* line);
	// The root's frame, with its end when that has come; for the AI's frame.
	void RunBehavior();
	// The root behaviour, or the one that a script has chosen to replace it while it is still running.
	CBehavior* GetRunningBehavior() const { return m_bEndWished ? m_pNextBehavior : m_pRootBehavior; }
	static const CEntity* FindLeaderOf(const CEntity& who); // whom he follows, if he does
	// Whether he follows the other one, perhaps behind others who do, or the same leader as that.
	static bool ComesAlong(const CEntity& who, const CEntity& other);
	void ArchiveBehaviorsLater(CMedia& media); // see CBehavior::ArchiveLater
	void ArchiveOrders(CMedia& media);         // see CAIManager::ArchiveOrders
	// Stands round every call into the running behaviours: until the outermost one is over, nothing of them is deleted.
	class ChainCall {
	public:
		explicit ChainCall(CActor& actor) : m_Actor(actor) { actor.m_nChainCalls++; }
		~ChainCall();
		ChainCall(const ChainCall&) = delete;

	private:
		CActor& m_Actor;
	};

	// --- The squad, and the enemy that it gives ---
	// A squad of its own for an actor without one.
	bool CreateMaster(CTAIMaster* parent);
	void DisconnectMaster();
	void SetEnemy(CTAIEnemy* enemy, i32 record);
	void ResetEnemy();
	void NotifyEnemyAdded() { PlayAICry(15, -1); }
	void AIC_Sleep();
	void AIC_WakeUp();
	void StayAwake();
	CEntity* GetLinkedEntity() const { return m_LinkedEntity.Get(); }
	// The way through the rooms to where the enemy was last.
	f32 AIR_DistToEnemy();
	const QVec3& AIR_DirToEnemy();
	const QVec3& AIR_VectorToEnemy();
	void RememberEnemy(CEntity* enemy);
	f32 AIR_FacingCosine(CEntity* entity);
	bool AIR_CanReach(TEnemyReachment& out, const CTAIEnemy& enemy);

	// --- For developers; the next call of the same operation overwrites its text ---
	const char* GetBehaviorDebugName() override;
	const char* GetAIDebugText() override;
	const char* GetWeaponDebugText();
	const char* GetBehaviorTreeText() override;
	void DrawAIDebug() override;

	// --- What it sees ---
	i32 AIT_EvalVisibility(CEntity* target) override;
	i32 GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) override;
	void DetectEnemy(CMonster* other) override;
	void NoticeProjectile(CAIProjectileInfo* projectile) override;
	void ComeOutOf(const CMonster& other) override;
	const QVec3& GetLookDirection();
	bool IsScriptedType() const;

	// --- Alarms ---
	void RaiseAlarm(const QVec3& position, i32 type, CEntity* source, f32 value);
	bool AIR_AlarmInFrame(QVec3& position, i32& type);
	bool AIR_HasAlarm();
	void ResetAlarmState();
	// Forgets the alarm, and its squad does, too.
	void ClearAlarm();
	void HearEntitySound(CMonster* source, i32 type);
	void HearPointSound(CMonster* source, const QVec3& position, i32 type);
	void HearDamage(CMonster* attacker);
	void HearDoor(CEntity* door);
	void HearExplosion(const QVec3& position, CEntity* source);

	// --- Dangers ---
	// The projectile, of those that it has noticed, that threatens it most; -1 without any.
	i32 AIR_CheckDangerestProjectile();
	i32 AIR_DangerestProjectileToEscape() { return m_dwActorSettings & AIAP_NOESCAPEPRJ ? -1 : AIR_CheckDangerestProjectile(); }
	void ArmDangerRecordTimer(i32 record);
	bool AIR_IsBurning();

	// --- Turning and aiming; all angles in degrees ---
	void AIC_SetBodyYaw(f32 yaw) { m_BodyYaw.target = yaw; }
	void AIC_SetAimPitch(f32 pitch) { m_AimPitch.target = pitch; }
	// The speed is for a new turn only.
	void AIC_SetLegsYaw(f32 yaw, f32 velocity);
	void AIC_BodyYawToLegs() { m_BodyYaw.target = m_LegsYaw.current; }
	void AIC_BodyYawToEnemy() { m_BodyYaw.target = AIR_YawToEnemy(); }
	void AIC_LegsYawToEnemy() { AIC_SetLegsYaw(AIR_YawToEnemy(), 0); }
	void AIC_AimAtLastEnemyPos();
	f32 AIR_YawToEnemy();
	f32 AIR_YawToPoint(const QVec3& point);
	f32 AIR_PitchToPoint(const QVec3& point);
	f32 GetTopLimit(bool useSecond); // to which the body turns above the legs
	bool IsYawOutsideTopLimit(f32 yaw, bool useTarget, bool useSecondLimit);
	void AIC_SetLookLimits(const TLookLimits& limits);
	bool IsThrowingAtWall();

	// --- Movement ---
	void AIC_StopMove() override { m_dwActorControl &= ~AICS_MOVE; }
	// He counts as having stood for some seconds, so that others don't wait for him to go on.
	void CountAsStanding() { m_fStillTime = 5; }
	void AIC_MoveForward() { MoveTo(AICS_FORWARD); }
	void AIC_MoveBackward() { MoveTo(AICS_BACKWARD); }
	void AIC_MoveLeft() { MoveTo(AICS_LEFT); }
	void AIC_MoveRight() { MoveTo(AICS_RIGHT); }
	void AIC_StopStrafe() { m_dwActorControl &= ~(AICS_LEFT | AICS_RIGHT); }
	void AIC_StopForwardBackward() { m_dwActorControl &= ~(AICS_FORWARD | AICS_BACKWARD); }
	void AIC_MoveType(i32 type);
	void AIC_SetMoveType(i32 type);
	i32 CalcMoveType(); // the one that it would take now
	void AIC_Duck();
	void AIC_StandUp() { m_dwActorControl &= ~AICS_DUCK; }
	void AIC_SetDucked(bool ducked) { ducked ? AIC_Duck() : AIC_StandUp(); }
	bool AIR_CanDuck() const;
	void AIC_Jump();
	bool AIR_CanJump() { return (m_dwMonsterFlags & MNF_ON_GROUND) && (m_dwActorSettings & AIAP_ALLOWJUMP); }
	void AIC_HoldMoveDirection(bool force, f32 seconds);
	void AIC_SetMoveSegment(const QVec3& to, const QVec3& from);
	bool AIR_CanStopOnCurrentNode();
	void UpdateMoveSector(f32 angle);
	void ExpireMoveSector(f32 angle);
	void RequestExactRun();
	void SetClimbTimeout(f32 seconds) { m_fClimbTimeout = g_fAITime + seconds; }
	void StartDelay1() { m_fDelay1End = g_fAITime + 1; }
	void StartDelay2() { m_fDelay2End = g_fAITime + 1; }
	void StartDelay3() { m_fDelay3End = g_fAITime + 1; }
	void ClearDelay3() { m_fDelay3End = 0; }
	bool SeparateFrom(const CEntity& other);
	bool StandsInFigure() const;
	void YieldToPlayers(const CEntity* except = nullptr);
	void LetPlayersThrough();
	const QVec3& GetObstacleForce();
	void DrawObstacleSensors();

	// --- Attacks; weapon types are EWeaponType ---
	bool AIR_WeaponUsable(i32 type);
	f32 AIR_WeaponAmmo(i32 type);
	f32 AIR_WeaponClipAmmo(i32 type);
	f32 AIR_WeaponClipFilling(i32 type);
	f32 AIR_WeaponAmmoFilling(i32 type);
	bool AIR_IsAttackBusy();
	bool AIR_ProcessAttacking();
	bool AIR_ProcessReloading();
	bool AIR_IsAttackBlockedBySomeThings();
	bool AIR_CanMeleeAttack();
	i32 AIR_EstimateEnemyShotable();
	f32 AIR_EstimateAttackRange(); // per cent
	void AIC_CancelAttack();
	void AIC_DropWeapon() { DropWeapon(); }
	void DisableContactAttack(f32 seconds);
	bool AIU_AddWeapon(const char* weapon, const char* parameterFile);
	i32 GetAnimWeaponId();
	i32 GetButtWeaponId() { return m_nMoveType == EMT_MOVE_ALTERNATIVE && !HasSecondGun() ? m_nSecondGunId : m_nMainGunId; }
	bool IsCurrentWeaponStateHigh();
	bool IsCurrentWeaponReady();
	// The weapon to be used when there is a choice; EWI_TOTAL for none. Some actors have no preference.
	void SetPreferredWeaponID(i32 weapon);
	void AIC_PreferredWeapon(const char* name) { SetPreferredWeaponID(FindWeaponId(name)); }
	// Prefers the weapon for it.
	void SetAttackType(i32 type);

	// --- Pain and animations ---
	void AIC_Humor(i32 index);
	void AIC_ShellShock(i32 kind);
	void AIC_EndShellShock();
	void AIC_Kamikadze();
	void AIC_ForcePlayAnimationHI(const char* name, bool loop);
	void AIC_ForcePlayAnimationLO(const char* name, bool loop);
	void AIC_ForceAnimation(const char* name); // on both channels; an empty name ends it
	void AIC_ForceAnimation(i32 animation);    // the same; -1 ends it
	void AIC_ForcePlayAnimationHIByIndex(i32 animation, bool loop) { ForceAnimation(m_iForcedAnimIndexHi, animation, 1, loop); }
	void AIC_ForcePlayAnimationLOByIndex(i32 animation, bool loop) { ForceAnimation(m_iForcedAnimIndexLo, animation, 0, loop); }
	// Whether it was disabled before.
	bool AIC_DisablePain(bool significant, bool disable);
	void AIC_AllowMoveForReload(bool allow);
	void AIC_SetScriptedMode(bool on);
	void SetSelfStopped(bool on);
	f32 GetShellShockTime();
	void CheckAnimations();
	bool PlayAnimation(const char* name, i32 channel, bool keep);
	bool PlayBothChannels(const char* name, bool keep);
	bool HasAnimation(const char* name);
	// Whether it is hidden, or moves and the animation of its gait in that direction doesn't play yet.
	bool IsKeptFromWalking();
	bool IsAnimChangeAllowed(i32 channel);
	// The animation of a gait, by MoveAnimationColumn; empty when there is none.
	const char* GetMoveAnimationName(i32 moveType, i32 column);
	const char* GetHiAnimationName();
	const char* GetLowAnimationName();

	// --- The storm that it calls up ---
	void AIC_StormEnable(bool on);
	void AIC_StormSetMode(bool on);
	void AIC_StormSetPoint(const QVec3& point);
	void AIC_StormSetSecondPoint(const QVec3& point);
	void AIC_StormThrow(const QVec3& direction, const QVec3& target, i32 targetRoom);
	f32 AIR_StormRange();

	// --- Nodes and their tactics, for this actor; -1 means no tactic ---
	// Whether somebody else occupies or blocks the node. The enemy's place counts as free.
	bool AIR_IsNodeOccupied(const TNavNode& node) const;
	bool AIR_IsPlaceTaken(const QVec3& place) const; // by somebody else who stands there
	// The one that covers best against the enemies that the squad knows; the score may be null.
	i32 AIR_FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const;
	i32 AIR_FindNodeTacticToward(const TNavNode& node, const QVec3& point, u32 tacticMask) const;
	// Sets the wall at which it stands. Null ends that.
	void AIC_SetTacticDirection(const TNavNode* node, i32 tactic);
	// Four lengths: danger distance, its extension, side move, distance.
	const f32* GetSaferBoundValues();
	// How much other actors' nodes count for longer; 0 not at all.
	f32 GetOccupiedNodeFactor() const { return m_PathfinderSettings[1]; }

	// --- For level scripts and the brain ---
	bool Damaged() { return IsDamaged(); }
	const char* GetActionFlagsText(); // the next call overwrites it
	void Turn(const char* mode, i32 relative, f32 angle);
	// Whether the actor waits for the orders of the scripts.
	void SetDummy(bool on);
	f32 GetVariable(const TAIVariable& variable);

	// --- Behaviour and settings ---
	CBehavior* m_pRootBehavior = nullptr;
	CBehavior* m_pPostponedBehavior = nullptr; // becomes the root when that can end
	CBehavior* m_pNextBehavior = nullptr;      // replaces the root as soon as the running call has returned
	bool m_bEndWished = false;                 // the root ends as soon as the running call has returned
	i32 m_nChainCalls = 0;
	i32* m_pSubBehaviorEnabled = nullptr; // for each row of the behaviour registry
	u32 m_dwActorState = 0;
	u32 m_dwActorControl = 0;
	u32 m_dwActorSettings = 0;
	u32 m_dwActorSettingsEx = 0;
	static constexpr u32 NO_SETTINGS = u32(-1);
	u32 m_dwInitialSettings = NO_SETTINGS; // those of BehaviorSettings that are the actor's own
	u32 m_dwInitialSettingsEx = NO_SETTINGS;
	u32 m_dwAnimAvailability = 0;
	u32 m_dwAltAttackAnims = 0;
	u32 m_dwReserved = 0;
	i32 m_nMonsterType = -1;                // type in the AI's brain
	i16* m_pMetaTypeMonsterTypes = nullptr; // for each meta type of the brain
	i32 m_nMetaTypes = 0;                   // that the brain had when the actor was made
	i32 m_nBodyType = ABT_CRABLIKE;
	i32 m_nBossPriority = 0;
	TActorVariable* m_pVariables = nullptr;

	// --- Turning ---
	TTurnAngle m_BodyYaw;
	TTurnAngle m_LegsYaw;
	TTurnAngle m_AimPitch;
	f32 m_fTopRotateLimit[2] = {}; // between body and legs
	f32 m_fTopRotateLimit3 = 0;
	f32 m_fYawRotateLimit[2] = {60, 60}; // how far the aim goes up and down
	f32 m_fMoveStopAngle = 0;
	i32 m_nTurnPhase = 2;
	f32 m_fTurnFreezeTime = 0;
	f32 m_qOrientation[4] = {0, 0, 0, 1};
	QVec3 m_vSwayAngles;
	QVec3 m_vSwayRates;
	TLookLimits* m_pLookLimits = nullptr;

	// --- The squad and the enemy ---
	CTAIMaster* m_pMaster = nullptr;
	i32 m_nMasterSlot = -1;                  // slot in the squad
	i32 m_nEnemyIndex = -1;                  // index in the entity table
	EntityUid m_nEnemyUID = EntityUid::None; // None without an enemy
	i32 m_nEnemyRecord = -1;                 // slot in the squad's list
	TEnemyMemory m_EnemyMemory;
	TSeenEntity m_SeenTable[4];
	i8 m_nSeenState = 0;
	TDetectedEnemy m_EnemyDetector[8];
	TDangerPool m_DangerRecords;

	// --- Worked out once a frame, while the bit of m_dwFrameCache is set ---
	u32 m_dwFrameCache = 0;
	QVec3 m_vLookDir;
	QVec3 m_vAttackStart;
	QVec3 m_vAimDir;
	QVec3 m_vDirToEnemy;
	QVec3 m_vVectorToEnemy;
	QEuler m_ServiceAngles;
	f32 m_fDistToEnemy = 0;
	f32 m_fYawToEnemy = 0;
	QVec3 m_vObstacleAvoid;
	QVec3 m_vEyePos;
	i32 m_nDangerousRecord = -1;

	// --- Perception ---
	f32 m_fMemoryTime = 0;
	f32 m_fReactionTime = 0;
	f32 m_fReactionNoDelayTime = 2;
	f32 m_fReactionFullDelayTime = 10;
	f32 m_fReactionTimeScale = 1;
	f32 m_fMemoryRadius = 0;
	f32 m_fMemoryRadiusBase = 7000;
	f32 m_fMinMemoryRadius = 2000;
	f32 m_fMemoryRadiusJitter = 1000;
	f32 m_fKeepSeeingDistance = 10000;
	f32 m_fEnemyHoldTime = 0;
	u32 m_nVisibilityHigh = 0; // per cent
	u32 m_nVisibilityLow = 0;
	f32 m_fVisibilityFactor = -1;
	f32 m_fVisibilityGoal = -1;
	u32 m_nVisibilityWork[3] = {};
	f32 m_fViewHalfAngle = 0;
	i32 m_nEyeTag = -1;
	f32 m_fHearHigh = 0;
	f32 m_fHearLow = 0;
	f32* m_pHearingDistances = nullptr; // indexed by alarm type; null to use those of the monster type
	f32 m_fNextHearTime[eatAlarmCount] = {};
	f32 m_fNearestNoise[eatAlarmCount] = {}; // distance of the nearest noise of each kind since m_nNoiseFrame
	i32 m_nNoiseFrame = -1;
	i32 m_nReportFrame = -1;
	u32 m_dwReportedEnemies =
		0; // enemies that friends have reported in that frame: a bit for each of the squad's records, and one for strangers
	f32 m_fAlarmValue = 0;
	i32 m_nAlarmType = eatNone;
	i32 m_nRaisedAlarmType = eatNone;
	QVec3 m_vAlarmPos;
	f32 m_fAlarmExpiry = 0;
	f32 m_fLastAlarmTime = 0;
	TEntityRef m_LinkedEntity; // the entity that caused the last alarm

	// --- Movement ---
	i32 m_nMoveType = EMT_MOVE_WALK;
	i32 m_nWishedMoveType = EMT_MOVE_WALK;
	i32 m_nMoveSector = 0; // 0 to 4
	f32 m_fMoveSectorHold = 0;
	f32 m_fMoveSectorRefresh = 0;
	f32 m_fMoveDirTimeout = -1;
	f32 m_fSpeedFactor = 1;
	f32 m_flVelocity = 0; // its own speed, smoothed
	f32 m_fSpeedDropTime = 0;
	f32 m_fOwnSpeedEstimate = 0;
	f32 m_fRunTime = 0;
	f32 m_fExactRunWindow[2] = {};
	f32 m_fReachValue = 0.9f;
	i32 m_nJumpState = AJS_NONE;
	f32 m_JumpParameters[3] = {5000, 15000, 3000};
	f32 m_PathfinderSettings[2] = {180, 1};
	f32 m_fClimbTimeout = 0;
	QVec3 m_vFrameStartOrigin = origin;
	f32* m_pSaferBounds = nullptr;
	i16 m_nObstacleSensors = 0; // that m_pObstacleSensors has room for
	u16 m_nObstacleSensorCur = 0;
	TObstacleSensor* m_pObstacleSensors = nullptr;
	f32 m_ObstacleParameters[3] = {1500, 1600, 0};
	TNavNode* m_pObstacleNode = nullptr;
	QVec3 m_vObstaclePoint;
	f32 m_fObstacleValue = 0;
	bool m_bWalksOverSteps = false;    // as on stairs, which feelers would take for a wall
	bool m_bGoesThroughOthers = false; // he has got stuck among them

	// --- Attacks ---
	QVec3 m_vAimPoint[2];
	QVec3 m_vPrevFireDir{1, 0, 0};
	f32 m_fAimSwingUntil = 0;
	f32 m_fAimErrorAngle = 0;
	i32 m_nPrevWeaponInput = 0;
	i32 m_nMainGunId = EWI_TOTAL; // whose butt it strikes with
	i32 m_nSecondGunId = EWI_TOTAL;
	CWeaponScripted* m_pScriptedWeapon = nullptr;
	f32 m_fScriptedWeaponWindow[3] = {}; // end, next step, period
	f32 m_fAttackHoldTime = 0;
	f32 m_fAttackAfterMoveTime = 0;
	f32 m_fContactAttackBlock = 0;
	f32 m_fReloadDistance = 0;
	i32 m_nReloadPosture = ARP_NONE;
	i32 m_nReportedReloadPosture = ARP_NONE;
	i32 m_nShotableTarget = 0;
	f32 m_fShotableTime = 0;
	f32 m_fMeleeHeight = 1600;
	f32 m_fMeleeHeightLow = 300;
	f32 m_MeleeDistances[4] = {3000, 6000, 7000, 9000}; // switch, the same without ammo, exit, the same without ammo

	// --- Animation ---
	i32 m_iForcedAnimIndexHi = -1;
	i32 m_iForcedAnimIndexLo = -1;
	i32 m_nStandAnimOverride = -1; // for one frame
	i32 m_nLastAnimIndexHi = -1;
	i32 m_nLastAnimIndexLo = -1;
	f32 m_fAnimChangeTimeoutHi = 0;
	f32 m_fAnimChangeTimeoutLo = 0;
	f32 m_fLastAnimChangeTimeout = 0;
	f32 m_fKind1Start[2] = {FLT_MAX, FLT_MAX};
	i32 m_nHumorIndex = 0; // 1 or more; 0 for none
	i32 m_nHumorCount = 0;
	f32 m_fHumorTime = 0;
	i32 m_nDuckDeathCount = 0;
	i32 m_nFrontDeathCount = 0;
	i32 m_nBackDeathCount = 0;

	// --- Pain, death and sleep ---
	i32 m_nPainIndex = 0;
	i32 m_nPainCount = 0;
	f32 m_CriticalDamage[2] = {0.4f, 0.3f};
	f32 m_fPainLevel = 0;
	f32 m_fPainDecay = 0;
	f32 m_fPainThreshold = 0;
	f32 m_fSignificantPainChance = 0; // per cent
	f32 m_fLoseWeaponChance = 0;
	i32 m_nSignificantPainAnim = -1;
	i32 m_nShellShockKind = 0;
	f32 m_fShellShockAllowedTime = 0;
	f32 m_fShellShockPause = 0;
	f32 m_fShellShockThreshold = 0;
	f32 m_fShellShockStart = 0;
	f32 m_fShellShockMinTime = 0;
	f32 m_fShellShockTime = -1;
	i32 m_nPainWobbleKind = 0;
	f32 m_fPainWobbleStart = 0;
	i32 m_nPainWobbleAnim = -1;
	i32 m_nPainWobbleAnimSet = 0;
	i32 m_nDeathShockState = 0;
	f32 m_fCorpseTimer = FLT_MAX;
	f32 m_fSleepCandidateTime = 0;
	f32 m_fWakeUpStart = 0;
	f32 m_fDelay1End = 0;
	f32 m_fDelay2End = 0;
	f32 m_fDelay3End = 0;
	f32 m_fCryMuteTime = 0;
	f32 m_fLastCryTime = 0;
	f32 m_fFriendNearCheckTime = 0;
	f32 m_fHitZoneHeight = 0;

	// Kept in saves.
	f32 m_fReserved1 = 0;
	f32 m_fReserved2 = 0;
	u32 m_nReserved3 = 0;
	f32 m_fReserved4 = 0;
	f32 m_fReserved5 = -1;
	f32 m_fReserved6 = 0;

private:
	// --- Saved games (actor_archive.cpp) ---
	void ArchiveSettings(CMedia& media);
	void ArchiveEnemyMemory(CMedia& media);
	void ArchivePerception(CMedia& media);
	void ArchiveSensors(CMedia& media);
	void ArchiveCapabilities(CMedia& media);
	void ArchiveMovement(CMedia& media);
	void ArchivePain(CMedia& media);
	void ArchiveHitZones(CMedia& media);
	void ArchiveOwnValues(CMedia& media);
	void ArchiveVariables(CMedia& media);
	void ArchiveMaster(CMedia& media);
	void ArchiveTypes(CMedia& media);
	void ArchiveBehavior(CMedia& media, CBehavior*& behavior, const char* complaint);
	void ArchiveDangers(CMedia& media);
	void ArchiveLastValues(CMedia& media);
	void ArchiveLookLimits(CMedia& media);
	void CheckLoaded(CMedia& media);
	void ForgetUnknownAnimations();

	static const EventTable<CActor> s_Events;
#define ACTOR_EVENT_HANDLER(name) void EH_##name(CEvent* event);
	FOR_EACH_ACTOR_EVENT(ACTOR_EVENT_HANDLER)
#undef ACTOR_EVENT_HANDLER

	// --- How it comes into the level, and its first values (actor_life.cpp) ---
	void CreateBody();
	void CheckMonsterTypes();
	bool HasWeaponToLose();
	void DrawAttachedItems();
	void ForgetFormerLife();
	void ResetMovement();
	void ResetPain();
	void ResetPerception();
	void SetViewHalfAngle(f32 angle); // degrees

	// --- Steps of its frame (actor_update.cpp) ---
	void UpdateAsleep();
	void ShowCarriedWeapons();
	void UpdateAI();
	void UpdateDead();
	void TestWorldBounds();
	void UpdateAfterAI();
	void ShowTrail();
	void UpdateWithoutSquad();
	void EndOrderedAttack();
	void StandIdle();
	void EndDeathShock();

	// --- Sight (senses/sight.cpp) ---
	bool UpdateEyeFromBone();
	TSeenEntity LookAt(CEntity& target);
	void HoldEnemyInSight(TSeenEntity& seen);
	const TSeenEntity& GetSeenEntity(CEntity& target);
	i32 PointVisibilityPercent(const QVec3& point);
	i32 GetEnemyVisibility(CMonster* enemy);
	i32 GetVisibilityThreshold(); // that others need to be noticed
	void DriftVisibilityFactor();

	// --- The enemy in its mind (senses/enemy_memory.cpp) ---
	CTAIEnemy* GetEnemyRecord();
	void ReportEnemyState(i32 state, f32 time);
	void FollowSeenEnemy(CMonster& enemy, i32 visibility);
	void RecallEnemy(CMonster* enemy);
	bool ReactionPassed();
	void RememberOwnMotion();
	bool TakeEnemyFromMaster(CMonster* enemy);
	bool IsNewsFromSquad(const CTAIEnemy& record) const;
	void LearnFromSquad(const CTAIEnemy& record);
	void CheckDoubtfulEnemy(CMonster* enemy);

	// --- New enemies (senses/enemy_detector.cpp) ---
	TDetectedEnemy* FindDetected(i32 entity, bool orFree);
	f32 GetDetectionTime();
	void TakeForEnemy(CMonster& enemy, i32 visibility);
	void TellFriends(const CMonster& enemy, i32 visibility);
	bool IsInCallDistance(const CEntity& reporter, const CEntity& enemy) const;
	bool WouldIgnoreReport(const CVarsContainer& args);

	// --- Noises (senses/hearing.cpp) ---
	bool IsDeaf() const;
	void HearShots(CMonster& shooter, const QVec3* position);
	f32 GetHearingDistance(i32 type) const;
	bool CanHearAgain(i32 type) const;
	f32 GetLoudness(i32 type, f32 distance) const;
	bool IsLoudEnough(i32 type, f32 distance) const;
	bool IsSurprisingDoor(CEntity& door) const;
	void Hear(const QVec3& position, i32 type, CEntity* source, f32 distance);
	i32 GetHeardType(const CVarsContainer& args, CEntity& source) const;
	bool WouldIgnoreSound(const CVarsContainer& args);
	bool IsNeverHeard(i32 type, f32 distance, CEntity& source) const;
	bool IsAlwaysHeard(i32 type, f32 distance, bool hasPlace) const;

	// --- Dangers and obstacles (senses/dangers.cpp, senses/obstacle_sensors.cpp) ---
	f32 GetSlowProjectileDanger(const TDangerRecord& record, const CAIProjectileInfo& info);
	f32 GetMovingProjectileDanger(const TDangerRecord& record, CAIProjectileInfo& info, f32 speed);
	f32 JudgeDanger(TDangerRecord& record, CAIProjectileInfo& info, f32 distance);
	static void ReadObstacleSensorFlags(const CVarsContainer& args, i32 first, TObstacleSensor& sensor);

	// --- Drawings for developers (senses/debug_view.cpp) ---
	void DrawDirections(bool isSelected);
	void DrawState(bool isSelected);
	void DrawEnemyMemory();
	void DrawSafers();
	void DrawDangers();
	void PrintReachment();

	// --- Pain (fight/pain.cpp) ---
	struct Harm;
	void TellSquadOfHarm(const Harm& harm);
	bool IsFriendlyFire(const Harm& harm) const;
	void Flinch(const Harm& harm);
	void StartWobble(i32 kind, i32 part);
	bool CanShowPain();
	void SetWounded(bool on);
	void EndWound();
	void TakeCriticalHit(f32 damage);
	void ShowPain(const Harm& harm);
	void ShowPainOfBlast();
	bool LoseWeaponOfPain(const Harm& harm);
	bool ShowSignificantPain(const Harm& harm, bool isLikely);

	bool MaySleep() const;
	void MoveTo(u32 direction);
	void WalkToNode(const TNavNode& node);

	// --- Turning (body/turning.cpp) ---
	f32 GetTurnFactor();
	void LimitAimPitch();
	const QEuler* GetSeat() const;
	void TestSeat(const QEuler& seat);

	// --- Lying and getting up (body/get_up.cpp) ---
	void NoteJump();
	bool IsRagdollSettled(const CRagdollPhysic& ragdoll, TraceResult& ground);
	void RideWhileRising();
	bool MustStayDown(const CRagdollPhysic& ragdoll);
	void StayDown();
	void BeginGetUp(const CRagdollPhysic& ragdoll, const QVec3& place);
	void PlayGetUp();
	void EndGetUp();
	void StandUpAtOnce();

	// --- Death (body/death.cpp) ---
	bool IsResting();
	void TurnDeadBody(bool rests);
	void BeginDeath();
	void ChooseWeaponToLose();
	void LoseWeaponInHand();
	void LeaveSquad();
	void BeginDying();
	void BecomeCorpse();

	// --- Gaits and animations (body/) ---
	static constexpr f32 ANIM_CHANGE_TIMEOUT = 0.6f; // seconds for which a channel keeps an animation
	enum AltAttackAnims : u32 {                      // bits of m_dwAltAttackAnims
		ALT_BUTT_KICK = 0x1,
		ALT_MELEE_LOW = 0x2
	};
	struct AnimChannel;
	void ShadowMove();
	i32 GetMoveDirectionIndex() const;
	const char* GetMoveAnimation();
	bool CanRunNow();
	bool IsPlainRunAllowed() const;
	i32 GetForcedMoveType() const;
	void ChooseMoveType();
	bool IsRushCrooked() const;
	bool MayChange(AnimChannel& channel, const char* name);
	void AllowAnimChange();
	bool PlayToEnd(const char* name);
	bool PlayJump(const char* name);
	void UpdateJumpAnimation();
	bool PlayState(const char* name);
	void PlayHumor();
	void PlayStanding();
	void StopForScript();
	void SelectBodyAnimation();
	void ChooseAnimation();
	void ApplyForcedAnimation(i32 channel);
	void BlendPainAnimation(i32 animation);
	const char* GetModelFile() const;
	void CheckSimpleBody();
	bool UsesMoveType(i32 type);
	void CheckHumanBody();
	bool IsBusyForHumor() const;
	void ForceAnimation(i32& forced, i32 animation, i32 channel, bool loop);
	CTelekineticStorm* CallStorm();
	bool IsFriendNear();

	// --- Weapons and aim (fight/) ---
	static constexpr u32 HAND_GRENADES = 1u << EWI_MOLOTOV | 1u << EWI_GRENADE_M39 | 1u << EWI_GRENADE_STUN;
	void NoteGun(i32 weapon);
	bool FindMuzzle(QMatrix4& out);
	bool TakeMuzzle();
	void AimRoundCorner();
	bool IsAtWall() const;
	bool FiresAside();
	bool IsEnemyPlayer();
	QEuler CalcAimAngles(const QVec3& start, const QVec3& forward, const QVec3& target) const;
	void TurnBodyFirst(f32 yaw);

	// --- Attack animations (fight/attack_animations.cpp) ---
	using AttackAnswer = std::optional<EAttackAnimationResult>;
	EAttackAnimationResult AIU_UpdateAttackAnimation(bool moving);
	EAttackAnimationResult AIU_SetAttackAnimation(bool moving);
	const char* ChooseAtWall(const char* const (&names)[4]) const;
	bool PlayAttack(const char* name, bool keep);
	void HoldTurns();
	AttackAnswer AnimateStrike(u32 needed, const char* family);
	AttackAnswer AnimateThrow();
	const char* GetCoverAttack(bool hasTrick, bool hasArm) const;
	AttackAnswer AnimateGun(bool hasTrick, bool hasArm);
	AttackAnswer AnimateSubmachineGun(bool moving);
	AttackAnswer AnimateRocketLauncher();
	const char* ChooseButtAttack();
	AttackAnswer AnimateButt();
	AttackAnswer AnimateByWeapon(bool moving);
	AttackAnswer AnimateOnRope();
	EAttackAnimationResult AnimateCommonAttack(bool moving);
	EAttackAnimationResult AnimateReload(i32 previousPosture);
	bool IsAttackAnimationOver(CWeapon* weapon) const;
	void EndAttackAnimation(CWeapon* weapon);

	// What the shadow has to do in this frame.
	struct MoveCommand {
		f32 yaw = 0;
		f32 forward = 0; // speeds, a second
		f32 side = 0;
		f32 up = 0;
		bool ducks = false;
	} m_MoveCommand;

	void AllowSubBehaviors();
	bool InstallBehavior(CBehavior* behavior);
	void FinishBehavior();
	void TakePostponedBehavior();
	bool StepRootBehavior(bool begins);
	void EndOwnBehavior();
};

// Scenes place their figures as they like, for example one in the arms of another. Whoever staggers after an explosion isn't posed.
bool IsInScene(const CEntity& entity);
// The name of an EMoveType.
const char* GetBodyModeName(i32 moveType);
// The direction of an angle relative to the legs: 1 ahead, 2 back, 3 and 4 to the sides, 0 in between.
i32 GetMoveSector(f32 angle);
// The name of an EAttackAnimationResult.
const char* GetAttackAnimationResultName(i32 result);
