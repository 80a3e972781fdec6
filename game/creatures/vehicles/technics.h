// Stationary guns and vehicles.
//
// A gun turns its barrel within limits. A vehicle also turns its body, and fires torpedoes. The driver is either a player,
// with his commands, or a soldier, whose enemy it takes over. Without a driver a gun fights by itself unless its party is
// neutral. All three cases end in Drive, which aims and passes the buttons to the weapon.
//
//     technics.cpp            frame, boxes, and what it touches
//     technics_settings.cpp   the settings of its model and its own
//     technics_driving.cpp    getting on and off, turning the body, torpedoes
//     technics_turret.cpp     the barrel: bones, directions, sounds
//     technics_crew.cpp       enemies, and how it fights by itself
//     technics_damage.cpp     damage, and the wreck
//     technics_archive.cpp    saved games
#pragma once

#include "engine/client_records.h"
#include "engine/math/box.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/bits.h"
#include "game/creatures/monster.h"
#include "game/creatures/vehicles/view_filter.h"

class CTechnicShadow;

enum TechKind : i32 {
	ETK_STATIONARY, // a gun
	ETK_VEHICLE
};

enum TechFlags : u32 {
	TEF_FORCED_TARGET = 0x1,
	TEF_UD_INVERTED = 0x2,
	TEF_IGNORES_COLLISIONS = 0x4, // unused, but saved
	TEF_NO_SHOOT_ANIMATION = 0x8,
	TEF_LR_GREW = 0x10, // direction of the last turn
	TEF_UD_GREW = 0x20,
	TEF_LR_BONE_NAMED = 0x40,
	TEF_UD_BONE_NAMED = 0x80,
	TEF_LR_RESTS = 0x100,
	TEF_UD_RESTS = 0x200,
	TEF_SOUNDS = 0x400,          // plays sounds when it turns
	TEF_HIDES_UD = 0x800,        // the model stays level when a soldier drives
	TEF_LEVEL_SEAT = 0x1000,     // the driver keeps his height, however the seat moves
	TEF_TOUCHES = 0x2000,        // touches triggers, ways and physics objects like a moving body
	TEF_NO_METAL_MARKS = 0x4000, // of hits
	TEF_NO_DAMAGE = 0x8000       // unused, but saved
};

// Angles are in degrees, and those of the barrel are relative to the body. LR is left-right, UD is up-down, and up is
// positive.
class CTechnics : public CMonster {
public:
	CTechnics();
	~CTechnics() override;

	// --- What it does as an entity ---
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CMonster>(this, event, keep); }
	void FollowLink() override;
	void SetEuler(const QEuler& euler) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	void Drive(const void* command) override; // a UserCmd, or null for a soldier or without a driver
	void Mount(i32 driver) override;
	void Dismount() override; // lets the driver go
	void ResetVehicle() override;
	i32 Update() override;
	void DebugDraw() override;
	bool IsCreature() override { return false; }
	bool UsesMetalMark() override { return !Has(TEF_NO_METAL_MARKS); }
	BBox* GetWorldBox() override;
	BBox* GetLocalBox() override;
	f32 GetVisibilityDistanceSq() override { return m_fMountDistSq; }
	f32 GetDamageTakenCoeff() override;
	CPhysicShadow* GetMover() override;
	void GetForward(QVec3& out) override { out = m_vFireDir; }
	void GetAimDirection(QVec3& out) override;
	void GetAttackStartPosition(QVec3& out) override;
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return EVERYWHERE; }
	bool TryPickUp(CEntity* item, bool forced) override { return false; }

	// --- As a creature ---
	void ThrowWeaponItem(i32 weapon, i32 count) override {}
	void InitModelTags() override {}
	TMoment GetEnemyIndex() override;
	bool IsStandingTall() override { return true; }
	i32 GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) override;
	i32 AIT_EvalVisibility(CEntity* target) override;
	void DetectEnemy(CMonster* other) override;
	CEntity* AIR_GetEnemyPtr() override;
	bool AIR_LastEnemyActual() override;
	bool AIR_LastEnemyTrue() override;
	bool AIR_LastEnemyNoDoubt() override;
	QVec3& AIR_LastEnemyPos() override;
	f32 AIR_LastEnemyTime() override { return m_fEnemyTime; }
	bool IsPointInTopLimit(const QVec3& point) override;  // whether it can turn there
	bool IsAimPitchInLimits(const QVec3& point) override; // whether it can rise that far
	f32 GetPitchFactor(const QVec3& point) override;      // 1 for a level shot, and almost 0 for a steep one
	void AIC_RequestAttack(i32 mode) override;
	void AIC_RequestAttackIfReady(i32 mode) override;
	void AIC_RequestReload() override { m_AICmd.buttons |= UB_RELOAD; }
	void AIC_AimAtPoint(const QVec3& point, i32 turnMode, bool flag) override;
	void AIC_SelectWeaponById(i32 weapon) override;

	// --- For soldiers who look for a gun ---
	CMonster* GetDriver() const; // or null
	QVec3 GetMonsterOffset();    // where he stands
	bool IsParked() const;       // also when it goes along with something that stands
	void FreeWay();              // of its own locks, until it stands again
	bool CanAimAt(const QVec3& point) { return IsAimPitchInLimits(point) && IsPointInTopLimit(point); }

	TEntityRef m_iDriverEnt;
	i32 m_eTechKind = ETK_STATIONARY;
	f32 m_fAimSpeed = 180;    // speed of the barrel, degrees a second
	f32 m_fMaxTurnSpeed = 90; // of a vehicle's body
	f32 m_fTurnSpeed = 0;
	f32 m_fTurnAccelTime = 0;    // seconds to full speed; with 0 the body doesn't turn
	f32 m_fSwayAmplitude = 1000; // of a vehicle's camera
	f32 m_fSwayPeriod = 10;
	f32 m_fLaunchDelay = 0; // seconds from the trigger to the torpedo
	f64 m_fLaunchTime = FLT_MAX;
	f32 m_fReloadTime = 3;
	f64 m_fReadyTime = 0;           // game seconds, like the launch
	u32 m_nProgressFrame = u32(-1); // in which the driver was last told how far it has reloaded
	i32 m_iTorpedoes = 4;
	u32 m_uTurnKeys = 0;
	i32 m_iDestroyedModel = -1;
	i32 m_iDeathEffect = -1;
	TEntityRef m_iForcedTargetEnt;
	QVec3 m_vLookPoint;   // what the barrel turns to while no player aims it
	TMoment m_uLookUntil; // it looks there until then, and afterwards ahead
	UserCmd m_AICmd{.word = u32(-1)};
	UserCmd m_PrevAICmd{.word = u32(-1)}; // of the last mount; unused, but saved
	u32 m_uTechFlags = TEF_LR_RESTS | TEF_UD_RESTS;
	BBox m_LocalBox = EMPTY_BOX; // aligned with the body; localBox encloses it. Empty until the settings have been read
	f32 m_fLR = 0;
	f32 m_fUD = 0;
	QVec3 m_vFireDir;
	f32 m_fLRSettled = 0; // where each angle last came to rest
	f32 m_fUDSettled = 0;
	f32 m_fLRMax = 45, m_fLRMin = -45;
	f32 m_fUDMax = 15, m_fUDMin = -45;
	f32 m_fLRMaxAbs = 0, m_fLRMinAbs = 0; // with the body's own angles from when these were last set
	f32 m_fUDMaxAbs = 0, m_fUDMinAbs = 0;
	f32 m_fMountDistSq = 16000000;
	f32 m_fAimYawOffset = 0; // of the barrel at rest
	f32 m_fAimPitchOffset = 0;
	QVec3 m_vLRBoneOfs; // from the origin
	QVec3 m_vUDBoneOfs;
	f32 m_fUDBarrelOfs = 0; // distance between the line of the barrel and the axes
	f32 m_fLRBarrelOfs = 0;
	CViewFilter m_ViewFilter;
	f32 m_fDriverSideOfs = 0; // how far the seat is below the origin
	TEntityRef m_Enemy;       // the remembered enemy
	f32 m_fEnemyTime = 0;
	i32 m_uEnemyVis = 0; // this and the next three belong to that AI frame
	i32 m_iVisOut1 = 0;
	i32 m_iVisOut2 = 0;
	i32 m_iVisFrame = 0;
	i32 m_uSide = EAP_NEUTRAL; // its own party; while somebody drives it, it has his
	CLinkLocker m_LinkLocker;
	CTechnicShadow* m_pTechnicShadow = nullptr; // what traces hit; without it they pass
	TShortString m_PhysicFile;                  // file of its shapes; without one it is a box
	TShortString m_WeaponProfiles[EAP_COUNT];   // parameter files of the weapon for each party; EAP_NEUTRAL is also the default

private:
	bool Has(u32 flags) const { return m_uTechFlags & flags; }
	void SetTechFlag(u32 flags, bool on) { SetBits(m_uTechFlags, flags, on); }
	bool IsDestroyed() const { return m_dwState & ESB_DYING; }

	// --- technics.cpp ---
	void UpdateOwn();
	void UpdateCrewed(CMonster& driver);
	void DropLostDriver();
	void LookAhead();
	void AnimateWeapon();
	void EnableTouched();
	void LockLinks();
	void UpdateObstruction();
	void UpdateShape();
	void UpdateAbsoluteBounds();

	// --- technics_settings.cpp ---
	void BindBones();
	void MeasureBarrel();
	void LoadNeutralProfile();

	// --- technics_driving.cpp ---
	void TellDriver(i32 effect, i32 value) const;
	bool GetSeat(QVec3& out, bool mountTagToo);
	void ThrowOutDriver();
	void LetSoldiersForgetIt();
	void ApplyWeaponProfile(i32 party);
	void TopUpAmmo();
	void ControlTorpedoes(const UserCmd* command);
	void LaunchTorpedo();
	void ShowReloading(f64 now) const;
	void UpdateBodyTurn();
	void PlaceDriver();
	void UpdateDriverCamera();
	void SwayView(CMonster& driver) const;
	void FollowViewRoom(CMonster& driver, const QVec3& oldView);

	// --- technics_turret.cpp ---
	void AimTurret(const UserCmd* command);
	void AimByHand(const UserCmd& command, CMonster& driver);
	void AimBySelf(bool hasDriver);
	void UpdateBoneControllers();
	void TurnOneBone(f32 ud);
	void TurnBone(i32 controller, i32 axis, f32 angle);
	bool HasOneBone() const { return nBoneController[0] == nBoneController[1]; }
	bool HidesTilt() const;
	void UpdateFireDirection();
	const char* GetFireTagName();
	f32 GetYawToPoint(const QVec3& point);
	f32 GetPitchToPoint(const QVec3& point);
	void UpdateRotationSound(f32 oldLR, f32 oldUD);

	// --- technics_crew.cpp ---
	void RunCrew();
	bool IsRemembered(const CEntity& entity) const { return entity.m_nUID == m_Enemy.uid; }
	void TakeEnemyOf(CMonster& driver);
	void RememberEnemy(CMonster& enemy, i32 visibility, i32 visible, i32 flags);
	i32 LookAt(CEntity& target, i32& visible, i32& flags);

	// --- technics_archive.cpp ---
	void ArchiveBarrel(CMedia& media);
	void ArchiveEnemy(CMedia& media);
	void ArchiveShape(CMedia& media);

	// --- Events ---
	void EH_Ignored(CEvent* event) {}
	void EH_Side(CEvent* event);
	void EH_VehicleType(CEvent* event);
	void EH_VehicleDriverOffset(CEvent* event);
	void EH_VehicleCameraOffset(CEvent* event);
	void EH_VehicleLRBounds(CEvent* event);
	void EH_VehicleUDBounds(CEvent* event);
	void EH_VehicleWeapon(CEvent* event);
	void EH_VehicleAmmo(CEvent* event);
	void EH_VehicleHidesCrew(CEvent* event);
	void EH_VehiclePhysParms(CEvent* event);
	void EH_VehicleMountDistance(CEvent* event);
	void EH_VehicleLRBone(CEvent* event);
	void EH_VehicleUDBone(CEvent* event);
	void EH_VehicleIgnoreCollisions(CEvent* event) { SetTechFlag(TEF_IGNORES_COLLISIONS, true); }
	void EH_VehicleUDInvert(CEvent* event) { SetTechFlag(TEF_UD_INVERTED, true); }
	void EH_VehicleCameraSmoothTime(CEvent* event);
	void EH_VehicleDontShowUD(CEvent* event) { SetTechFlag(TEF_HIDES_UD, true); }
	void EH_VehicleRotateDriverXZ(CEvent* event) { SetTechFlag(TEF_LEVEL_SEAT, true); }
	void EH_InflictDamage(CEvent* event);
	void EH_DamageModel(CEvent* event);
	void EH_ForceTarget(CEvent* event);
	void EH_DamageParms(CEvent* event);
	void EH_LoadPhysicFile(CEvent* event);
	void EH_WeaponProfile(CEvent* event);
	void EH_Hide(CEvent* event) { CEntity::EH_Hide(event); }
	void EH_PlaySound(CEvent* event);
	void EH_NotUseMetalMark(CEvent* event);
	void EH_PhysicControlTouchScanners(CEvent* event);
	void EH_ScriptActorTurn(CEvent* event);
	void TakeHit(const CEvent& event, i32 meansOfDeath);
	void BecomeWreck();

	static const EventTable<CTechnics> s_Events;

	BBox m_PreviousBox = EMPTY_BOX; // box for which triggers were last touched
	f32 m_fShownLR = 0;             // present angles of the bones
	f32 m_fShownUD = 0;
};

// Whether the driver of a gun or vehicle can be seen: then he is the one to fight.
bool ShowsItsDriver(const CEntity& target);
// Whether an angle, wrapped to 0 to 360, is in a range that may pass through 0.
bool IsAngleBetween(f32 angle, f32 low, f32 high);
