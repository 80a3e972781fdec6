// The base class of every weapon.
//
// There is room for 31 weapons, and all 31 exist: saved games, clients and the physics pools know them by number. So a new
// weapon has to replace an old one, whose number it takes. Soldiers handle neighbours in the list alike: the submachine guns
// are EWI_MP40 to EWI_THOMPSON. It takes:
// - a class in kinds/, in the files of similar weapons or in a new pair of files
// - its row in weapon_ids.h, and its row in weapon_registrations.cpp, in any place
// - its means of death in core/means_of_death.h, and its rank for soldiers in ai/attack_types.cpp
// - its values in scripts/player/weapons/NAME.prm, and the same file in the folder of each party that carries it
#pragma once

#include "engine/entity_state.h"
#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "game/core/game_clock.h"
#include "game/core/moment.h"
#include "game/weapons/shots/shot.h"
#include "game/weapons/weapon_ids.h"

class CAIItemInfo;
class CEntity;
class CMonster;
class CScript;
class CWeaponParameters;
class IModel;
struct TFlameLaunch;
struct TGrenadeThrow;
struct TMeleeStrike;
struct TRocketLaunch;
struct TWeaponStatusRecord;

// A weapon is in one of these states at a time.
enum EWeaponState : u32 {
	EWST_READY = 1,
	EWST_ACTIVATING = 2,
	EWST_DEACTIVATING = 4,
	EWST_DEACTIVATED = 8,
	EWST_DROPPING = 0x10,
	EWST_FIRING_INITIAL = 0x20,
	EWST_FIRING = 0x40,
	EWST_FIRING_ALT_INITIAL = 0x80,
	EWST_FIRING_ALT = 0x100,
	EWST_STUCK = 0x200,
	EWST_RECHARGING = 0x400,
	EWST_RELOADING = 0x800,
	EWST_RELOADING_INITIAL = 0x1000,
	EWST_OUTOFAMMO = 0x2000,
	EWST_NOT_READY = 0x4000,
	EWST_MODE_CHANGING = 0x8000,
	EWST_CHARGING = 0x10000,
	EWST_JAMMED = 0x20000
};

// The state's name, or "_UNKNOW_STATE_".
const char* GetWeaponStateName(u32 state);
// The effect of a thrown weapon that explodes; empty for other weapons.
const char* GetGrenadeExplosionName(i32 weapon);

// A weapon belongs to the creature that carries it. Creatures, the AI and scripts use every weapon through the virtual
// operations here. Most of them have a simple default that the kinds of weapons override.
//
// Beware of the old names: GetAmmo and GetAmmoFilling tell what is loaded, GetClipAmmo and GetClipFilling what the owner
// carries in addition. But SetClipAmmo and SetClipAmmoOrFill load the weapon.
class CWeapon : public CEvtTarget {
public:
	// A weapon without an owner only answers questions about its kind.
	CWeapon(CMonster* owner, bool hidden);
	~CWeapon() override;

	void Archive(CMedia& media) override;
	// What only matters during an attack. Older saves don't have it.
	virtual void ArchiveMoment(CMedia& media);
	// The same for the weapons of all creatures.
	static void ArchiveMoments(CMedia& media);
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }

	// --- Parameters ---
	// Reads the file, or writes one with the present values when there is none. An empty path means no file.
	virtual void ReadParameterFile(const char* path, bool postLoad);
	// Lists the values that the file holds, to be read or written.
	virtual void ProcessParameters(CWeaponParameters& parameters);
	virtual void ResetParameters(); // restores the built-in values
	// Call this once, right after construction. Without a path the weapon finds its parameter file itself.
	virtual void Initialize(const char* parameterPath);

	virtual const char* GetAnimationName(i32 state) { return "default"; } // -1 means the present state
	virtual void PlayAnimation(const char* name);                         // null means the animation of the present state
	virtual void SetFireMode(i32 mode, bool requested) {}
	virtual void OnParametersLoaded();
	virtual const char* GetWeaponName() { return GetWeaponNameById(GetWeaponId()); }
	virtual void ReloadParameters(CScript& script);
	virtual void Reset() {}
	virtual void ResetRuntimeState();
	// Called in every frame of the owner.
	virtual void Update();

	// --- Ammunition ---
	virtual void SetClipAmmo(i32 count) { m_nClip = count; }
	virtual i32 GetClipAmmo() = 0;    // what the owner carries, without what is loaded
	virtual f32 GetClipFilling() = 0; // the same, 0 to 1
	virtual i32 GetAmmo() = 0;        // what is loaded
	virtual f32 GetAmmoFilling() = 0; // the same, 0 to 1

	virtual f32 GetSpread() { return 0.0f; }
	virtual void NotifyFireMode(i32 mode) {}
	virtual f32 GetSwayForce() { return 0.0f; }
	virtual f32 GetSwayTime() { return 1.0f; }
	virtual f32 GetMaxDist(i32 mode) { return m_fMaxDist; }
	virtual i32 GetAmmoType(i32 mode) = 0; // AMMO_TOTAL for none
	virtual f32 GetDamage() { return m_fDamage; }
	virtual f32 GetAttackDuration(i32 mode) { return 0.0f; }
	virtual f32 GetAttackMoveDistance(i32 mode) { return 0.0f; }
	virtual bool HasAmmo() { return GetClipAmmo() != 0 || GetAmmo() != 0; }
	virtual bool CanAttack() { return true; }
	virtual f32 GetProjectileGravity(i32 mode) { return 0.0f; }
	virtual f32 GetProjectileSpeed(i32 mode) { return -1.0f; } // -1 for shots that hit at once
	virtual bool CanFireNow() { return true; }
	virtual bool IsFireBlocked() { return false; }
	virtual TMoment GetNextActionTime() { return GetGameTime() + 100; }
	virtual i32 GetFireMode() { return EWM_PRIMARY; }
	virtual void GetFireOffset(QVec3& out) { out = {}; }
	virtual i32 GetWeaponType() { return EWT_NONE; }
	virtual void EndAttack() {}
	virtual bool IsAttackFinished() { return m_bActionFinished; }
	virtual bool IsMelee() { return false; }
	virtual bool IsAutomaticFire() { return false; }
	virtual bool IsContinuousFire() { return IsAutomaticFire(); }
	// Callers outside the weapon count the modes as 1 and 2.
	virtual bool IsFireModeUsable(i32 mode) { return GetAmmo() + GetClipAmmo() > 0; }
	virtual bool CanStartAttack(i32 mode) { return true; }
	virtual bool IsIdle() { return false; }
	virtual bool IsReloading() { return m_dwState == EWST_RELOADING || m_dwState == EWST_RELOADING_INITIAL; }
	virtual bool IsFiring() { return GetState() == EWST_FIRING || GetState() == EWST_FIRING_ALT; }
	virtual void SetClipAmmoOrFill(i32 count) { m_nClip = count >= 0 ? count : m_nClipCapacity; }
	virtual bool IsSwitchComplete();
	virtual bool IsChangeWeaponReady() { return GetState() == EWST_READY || GetState() == EWST_OUTOFAMMO; }
	virtual f32 GetExplosionRadius() { return 0.0f; }
	virtual f32 GetYawCorrection() { return 0.0f; } // degrees, added to the yaw of an aiming actor
	virtual bool IsReady() { return GetState() == EWST_READY; }
	virtual bool IsJammed() { return GetState() == EWST_JAMMED; }
	virtual bool IsOutOfAmmo() { return GetState() == EWST_OUTOFAMMO; }

	// --- Use ---
	// Called in every frame by an owner who uses the weapon. The button words are those of UserCmd.
	virtual void OnInput(u32 previousButtons, u32 buttons) = 0;
	// Called instead while the owner can't use it, for example because he holds the knife.
	virtual void Rest() {}
	// Reads the parameter file again, and finds out which animations the model has.
	virtual void LoadAltAnimations(const char* parameterPath);
	virtual void Deactivate() {}
	virtual void Activate() {}
	virtual void StopAction() {}
	virtual u32 GetState() { return m_dwState; }
	virtual i32 GetWeaponId() { return EWI_TOTAL; }
	// Writes the built-in values into the parameter file; false when that fails.
	virtual bool ResetParameterFile() { return false; }
	// Fills in what the host shows to the owner's client.
	virtual void FillStatusRecord(TWeaponStatusRecord& record);
	// Takes ammunition from an item that the receiver picks up. Part is that of CAIItemInfo::GetValue. False when nothing
	// was taken.
	virtual bool GiveItemAmmo(CAIItemInfo& item, CEntity* receiver, i32 part); // called when he already has this weapon
	virtual void FillClipFromItem(CAIItemInfo& item, CEntity* receiver, i32 part);
	virtual i32 GetModeAmmo(i32 mode) { return GetAmmo(); }
	virtual void Launch(i32 mode) {}
	virtual i32 GetOwnerAnimation(i32 state) { return 0; }
	virtual void DumpStatistics() {}

	// --- All weapons ---
	// Precaches the weapons when a level is precached.
	static void PrecacheWeaponry();

	// --- Shots ---
	// Queues a shot. It is traced at the end of this frame, when everything has moved.
	static void AddLeadShot(const TLeadShot& shot);
	static void UpdateLeadShots();
	static void ClearFireLead();
	static void GlobalArchive(CMedia& media);
	static void ArchiveShotShapes(CMedia& media);
	// Null when no shot has that id now. Ids are used again by later shots.
	static TLeadShot* FindLeadShot(i32 id);
	// Traces a queued shot at once. Returns whether it hit anything.
	static bool TraceLeadShot(const TLeadShot& shot);
	// Shoots at once, with all consequences. Returns whether the shot hit anything, and where.
	static bool TraceShot(CEntity* shooter, const QVec3& start, const QVec3& direction, const TShotValues& shot, QVec3* hitPoint = nullptr,
	                      CEntity* alsoIgnored = nullptr, const TCameraKickInfo* kick = nullptr);

	// Each returns the index of the flying entity, or NO_ENTITY. The owner must exist.
	static i32 FireRocket(CEntity* owner, const TRocketLaunch& rocket);
	static void FireFlameChunk(CEntity* owner, const TFlameLaunch& flame);
	static i32 LaunchGrenade(CEntity* owner, const TGrenadeThrow& grenade);
	static void FireMeleeTrace(CEntity* attacker, const TMeleeStrike& strike);

	CMonster* m_pOwner;
	TEntityRef m_nTarget;         // the target of an AI owner
	u32 m_dwState = 0;            // EWeaponState
	bool m_bHidden;               // plays no animations, and isn't shown to clients
	bool m_bAccurateShot = false; // the next shot has no spread
	i32 m_nModel = -1;
	IModel* m_pModel = nullptr;
	TAnimChannelState m_Animation;
	TAnimChannelState m_PreviousAnimation; // state before the last update
	i32 m_nWeaponSlot = EWS_NONE;
	i32 m_nStatus = -1;
	f64 m_fNextActionTime = 0; // game clock, seconds: when the present action ends
	f32 m_fFov = 90;           // degrees
	f32 m_fZoomFOV = 0;
	f32 m_fMaxDist = 0;
	f32 m_fDamage = 0;
	i32 m_nClipCapacity = 0;
	i32 m_nClip = 0; // number of loaded shots, for all fire modes
	f32 m_fMoveMult = 1;
	f32 m_fJumpMult = 1;
	f32 m_fGravityMult = 1;
	f32 m_fActivatingTime = 0.5f; // seconds
	f32 m_fDeactivatingTime = 0.5f;
	f32 m_fDeactDeep = 1000; // how far it is lowered
	f32 m_fCrosshairLineLength = 10;
	TCameraKickInfo m_CameraKickInfo; // for creatures that it hits
	bool m_bActionFinished = true;
	bool m_bAutoReload = true;
	bool m_bAINoise = true; // the AI hears its shots
	f32 m_fBob = 5;         // swings around a value that depends on how the owner moves
	QVec3 m_vViewOffset;    // shift in the owner's view; y also lowers the weapon
	QVec3 m_vBaseOffset;
	f32 m_fJamChance = 0;      // chance at each check, 0 to 1; 0 means never
	f32 m_fJamTime = 5;        // seconds
	f32 m_fJamIntervalMin = 1; // seconds between two checks
	f32 m_fJamIntervalMax = 5;
	f64 m_fNextJamCheck; // game clock, seconds

protected:
	// The parameter file of this weapon for its owner, who must exist. Empty for a weapon that isn't registered.
	void GetParameterFilePath(char (&out)[128]);
	// Weapons of a kind share one model. Call this before you ask the model or move it on, so that it has this weapon's
	// record.
	void BindModel();
	void UpdateViewOffset();

private:
	void ArchiveView(CMedia& media);

	void EH_PlaySound(CEvent* event);
	void EH_PrecacheSound(CEvent* event);
	void EH_Loopsound(CEvent* event);

	static const EventTable<CWeapon> s_Events;
};
