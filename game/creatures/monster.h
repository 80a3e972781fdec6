// The base class of everything that lives or is driven: players, actors, vehicles.
#pragma once

#include <cfloat>

#include "game/core/events/event_table.h"
#include "game/core/parties.h"
#include "game/creatures/monster_records.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"
#include "game/weapons/ammo_types.h"

class CAttackBrain;
class CHitZoneSet;
class CMonsterShadow;
class CPhysic;
class CPhysicItem;
class CRagdollPhysic;
class CTAIMaster;
class CTelekineticStorm;
class CWeapon;
struct QMatrix3;
struct TraceResult;
class PhysicSystemScript;
struct CLuaSMEvent;
struct TMonsterSoundProfile;

// The creature's body as physics objects feel it. SetPlayerOwner or SetMonsterOwner set its material.
class CMonsterGeom final : public CPhysicGeom {
public:
	explicit CMonsterGeom(CMonster& monster);
	bool ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
	              i32 surface2, physics::dxBody* otherBody) override;

private:
	CMonster& m_Monster;
};

// Stands in for the energy of a creature that has none, for the statis field.
class CMonsterStatisOwner final : public CStatisOwner {
public:
	void SetEnergy(f32 energy) override {}
	f32 GetEnergy() override { return 100; }
	f32 GetMaxEnergy() override { return 100; }
};

// Only its derived classes CPlayer, CActor and CTechnics are made. It adds operations of its own to those of every entity.
// Some of these matter only for AI actors, and answer here for a creature without a mind.
class CMonster : public CEntity {
public:
	CMonster();
	~CMonster() override;

	// --- What it does as an entity ---
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void Archive(CMedia& media) override;
	// The weapons that creatures have lost. A creature that picks one up again gets its old weapon back, with its settings.
	static void ArchiveLostWeapons(CMedia& media);
	void ArchiveIdentity(CMedia& media) override;
	// What all creatures take over from the last frame: the object that has hit them, and the animation from which the body
	// glides into a new one. Older saves don't have it.
	static void ArchiveTransitions(CMedia& media);
	// The same for those who aim, who would otherwise begin with warning shots again, and for those who stand on something that moves.
	static void ArchiveMoments(CMedia& media);
	static void ArchiveKillers(CMedia& media);
	// The speed of the platform from which somebody has jumped. Without it he would land behind it.
	static void ArchiveLiftSpeeds(CMedia& media);
	// Prints only for players and for guns of the parties EAP_NEUTRAL and EAP_PLAYER.
	void DebugPrintf(const char* format, ...) override __attribute__((format(printf, 2, 3)));
	void SetGender(i32 gender) override { m_nGender = gender; }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void RunInitServer(const TShortString& modelName) override;
	void NotifyPositionJump(i32 frames) override {
		m_nTeleportFrames = frames;
		m_dwState2 &= ~ESB2_JUMP_SHOWN;
	}
	void SetMaxHitPoints(f32 points) override { m_fMaxHealth = points; }
	i32 GetExtraClientData(void** data, bool full) override;
	CEntity* GetVehicle() override { return m_AttachedPhysic.Get(); } // the first of the physics objects that hang on it
	void SetVehicle(CEntity* vehicle) override;
	void Dismount() override;
	void PrepareRemoval() override;
	i32 Update() override;
	void PreUpdate() override;
	void DebugDraw() override;
	bool IsCreature() override { return true; }
	BBox* GetLocalBox() override;
	f32 GetMaxHealth() override { return m_fMaxHealth; }
	void GetCenterOffset(QVec3& out) override;
	i32 GetMoveState() override { return i32(m_dwAnimState); }
	CMonster* GetMonster() override { return this; }
	CPhysicShadow* GetMover() override;
	i32 GetHitZoneModFlags(const QVec3& point, i32 zone) override; // depends on the height of the hit
	CEntity* GetPhysicEntity() override;                           // its ragdoll, or null
	void GetForward(QVec3& out) override { out = m_vForward; }
	void GetAttackStartPosition(QVec3& out) override;
	f32 GetStillTime() override { return m_fStillTime; }
	i32 GetAmmo(i32 type) override { return type >= 0 && type < AMMO_TOTAL ? m_nAmmo[type] : 0; }
	void AddAmmo(i32 type, i32 count) override;
	void Revive() override;
	void OnDeath(CEntity* killer, i32 mod) override;
	bool TryPickUp(CEntity* item, bool forced) override;
	void NextTargetPoint(i32* iterator) override;
	void GetOrigin(QVec3& out, i32 point) override;

	// --- Weapons ---
	// Drops the weapon in the hand, or exchanges it for one that lies here.
	virtual void DropWeapon();
	virtual void ThrowWeaponItem(i32 weapon, i32 count);
	virtual void ThrowItem(CPhysicItem* item, i32 count);
	virtual void DropWeaponsOnDeath();
	// Without a parameter file the weapon uses its normal one.
	virtual void AddWeapon(i32 weapon, const char* parameterFile = nullptr);
	virtual void RemoveWeapon(i32 weapon);
	// Tells clients about the current weapon.
	virtual void SyncWeaponState();
	virtual void SelectNextWeapon() { SelectWeapon(ChooseNextSlot(m_nWantedWeaponSlot, 1)); }
	virtual void SelectPrevWeapon() { SelectWeapon(ChooseNextSlot(m_nWantedWeaponSlot, -1)); }
	virtual void SelectWeapon(i32 slot);
	virtual void ResetAttackAfterMoveTime() {} // called after each change of the current weapon
	bool CanAddWeapon(i32 weapon);
	bool CanReplaceSlotWeapon(i32 weapon);
	// The next slot in that direction, from 1 to 5, with a loaded weapon; EWS_NONE when there is none.
	i32 ChooseNextSlot(i32 slot, i32 direction);
	// Continues a change of weapons; called once in a frame.
	void UpdateWeaponSwitch();
	i32 SelectBestWeapon(bool onlyUsable);
	void SelectPreferredWeapon();
	CWeapon* FindWeaponByType(i32 type);
	i32 GetCurrentWeaponSlot() const;
	i32 GetWeaponInSlot(i32 slot) const;                                         // EWI_TOTAL for an empty one
	i32 GetSlotWeaponId() const { return GetWeaponInSlot(m_nWantedWeaponSlot); } // in the wanted slot
	// Reads the parameters of a carried weapon again; false when that fails.
	bool ReloadWeaponParameters(i32 weapon);
	i32 GetCurrentWeaponType();

	// --- Questions about weapons: about the current one, unless one is given ---
	virtual CWeapon* GetWeapon(i32 weapon);
	virtual CWeapon* GetCurrentWeapon();
	virtual f32 GetCurrentWeaponAmmoFilling();
	virtual bool IsWeaponReady(i32 weapon, i32 fireMode);
	virtual bool CanFireWeapon(i32 fireMode);
	virtual bool IsReadyToFire();          // whether a reload can start
	virtual bool IsCurrentWeaponSpecial(); // whether its last attack is over
	virtual bool IsCurrentWeaponChangeReady();
	virtual bool IsCurrentWeaponSwitching();         // whether the weapon may be changed now
	virtual f32 GetCurrentWeaponValue(i32 fireMode); // how far it reaches
	virtual i32 GetCurrentWeaponState();
	virtual i32 GetCurrentWeaponId() { return m_nCurrentWeapon; }
	// How far a strike carries the creature: a factor for the speed of the approach, and a distance.
	virtual f32 GetWeaponValueA(i32 weapon, i32 fireMode);
	virtual f32 GetWeaponValueB(i32 weapon, i32 fireMode);
	virtual bool IsCurrentWeaponOutOfAmmo();

	// --- Aiming ---
	virtual QVec3 GetAttackOrigin();
	virtual QVec3 GetEyePosition();
	// Whether a shot would miss all friends. Negative limits don't count.
	virtual bool IsLineOfFireClear(const QVec3& direction, const QVec3& target, f32 safeRadius, f32 angleLimit, f32 distanceLimit,
	                               f32 widestMargin, f32 cosineLimit);
	virtual i32 GetHitChanceAt(const QVec3& point, f32 radius); // per cent
	virtual void GetAimForward(QVec3& out) { GetForward(out); }
	virtual void GetDuckedWeaponOffset(QVec3& out) { out = m_vDuckedWeaponOffset; }
	virtual void GetWeaponOffset(QVec3& out) { out = m_vWeaponOffset; }
	virtual void ForwardToTargetOrigin(QVec3& out, CEntity* target, i32 point, i32 unused);
	void SetAttackType(i32 type);

	// --- Damage and death ---
	virtual f32 GetArmor() { return m_fArmor; }
	virtual void SetArmor(f32 armor) { m_fArmor = armor; }
	virtual f32 GetDamageMult() { return m_fDamageMult; }
	virtual void SetDamageMult(f32 factor) { m_fDamageMult = factor; }
	virtual f32 GetArmorMult() { return m_fArmorMult; }
	virtual void SetArmorMult(f32 factor) { m_fArmorMult = factor; }
	// The share of a means of death that takes effect on this creature.
	virtual f32 GetDamageFactor(i32 mod);
	// The difficulty level's factor for it. The attacker may be null.
	virtual f32 GetModDamage(i32 mod, CEntity* attacker);
	virtual void MarkDead();
	virtual void SelectDeathAnimation(const QVec3& direction) {}
	virtual i32 GetHitZoneMask(i32 zone) { return 0; }
	virtual void SetFireAttacker(const CEntity* attacker) {}
	// Decides at random whether a creature's shot passes through things that stop only some shots.
	static bool RollPierceChance(i32 mod);
	// The factor that level scripts have set for the damage it takes. Each call moves the factor on in time, so call this
	// once for each hit.
	f32 GetDamageFactorVal();
	void ClearTimedEffects();
	void SetTimedEffect(i32 type, bool on);
	// Plays a sound of the profile (MonsterSoundType), unless the last one was less than that many milliseconds ago.
	void PlayBodySound(i32 type, i32 minInterval);
	// Plays until it is stopped. An index out of range chooses a random one.
	void PlayMonsterSound(i32 type, i32 index);
	void StopSoundList(i32 type);
	void ApplyFallDamage(f32 speed);

	// --- Things ---
	virtual bool CanPickUpItem(CEntity* item, bool forced);
	virtual bool PickUpItem(CEntity* item, bool forced);
	// Shows or hides the item in that slot of the model. Only items that the model had from the start can be shown.
	virtual void SetItemFlag(i32 slot, bool on);
	// Finds the model's tags for items.
	virtual void InitModelTags();
	void ParseAttachedItems();
	void DeleteAttachedPhysics();
	i32 GetItemSlotWeaponId(i32 slot); // EWI_TOTAL for none
	void TakeSecondGun();
	// A second gun in the other hand.
	bool HasSecondGun() const { return dwAttachedItems & (1u << 7); }

	// --- Ragdolls ---
	virtual CRagdollPhysic* GetRagdoll() { return m_pRagdoll; }
	virtual void PassAttachmentsToRagdoll(CEntity* ragdoll);
	virtual void PassAttachedPhysicsToRagdoll(CEntity* ragdoll);
	virtual void PassItemSlotsToRagdoll(CEntity* ragdoll);
	// Called when the description of the body has been read and the ragdoll has been made from it.
	virtual void OnRagdollLoaded(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) {}
	// Replaces the dead creature by its body; false without a ragdoll.
	bool ReplaceWithRagdoll();
	// Makes the living creature fall. ReleaseLinkedObject lets it get up again.
	bool StartKnockDown();
	bool ReleaseLinkedObject();
	void SetRagdollPoseMode(i32 mode);
	void ClearRagdollImpulses();
	void SpawnCorpse();
	i32 GetSplinterEffect() const;
	CRagdollPhysic* GetSplinterRagdoll() const; // the first piece, or null
	void RemoveSplinters();

	// --- Movement ---
	virtual void GetMoveVelocity(QVec3& out) { out = m_vVelocity; }
	virtual bool IsMoving();
	virtual void GetOrientationAngles(QEuler& out); // direction of the look, relative to the entity's angles
	void AddVelocity(const QVec3& change);          // changes the body's velocity too
	void MountVehicle(i32 vehicle);
	bool IsHiddenByVehicle() const;
	bool IsOnFire() { return m_nBurnEndTime > GetGameTime(); }
	bool IsPassenger(i32 vehicle) const { return vehicle != NO_ENTITY && m_nVehicle.GetIndex() == vehicle; }
	void PushPhysicsAhead();
	void CopyAnimChannel(const TAnimChannelState& source, TAnimChannelState& target);
	// Remembers the hardest hit of the frame. The vector points from the creature to what hits it.
	void TakeHit(i32 frame, const CPhysicBase* other, const QVec3& toOther, physics::dxBody* otherBody);

	// --- Sight ---
	// How much of the target it sees, in per cent. The caller sets the two radii.
	f32 EvaluateVisibility(CEntity* target, TVisibilityResult& result);
	// Traces a look from one point to another. With a goal, the answer may leave out what hides it.
	void TraceSight(TraceResult& result, const QVec3& start, const QVec3& end, CEntity* goal = nullptr);

	// --- Events and scripts ---
	virtual void ClearAllQueues(); // also that of the weapon
	virtual void OnCustomEvent(CEvent* event);
	// Whether the creature would certainly ignore the event. Then it isn't sent, which saves events.
	virtual bool IgnoresEvent(const CEvent& event) { return false; }
	virtual void UnregisterFromAI();
	virtual void UpdateLocalTimers();

	// --- Only actors and guns of the AI override these ---
	// The milliseconds of game time when it was last certain of its enemy; -1 when it isn't.
	virtual TMoment GetEnemyIndex() { return NEVER; }
	virtual f32 GetHitChanceFactor() { return 1; }
	virtual bool IsBodyLow() { return false; }
	virtual bool IsDelay2Running() { return false; }
	virtual bool IsDelay3Running() { return false; }
	virtual QMatrix4 GetTagMatrix(i32 tag);
	using CEntity::GetTagMatrix;
	virtual CStatisOwner* GetShieldOwnerInterface() { return &m_StatisOwner; }
	virtual void DetachFromRagdoll() {} // called before the AI frame deletes the dead creature
	virtual bool IsStandingTall() { return false; }
	// How well it sees the entity, in per cent, with the visible points and what hides the others.
	virtual i32 GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags);
	virtual i32 AIT_EvalVisibility(CEntity* target) { return 0; }
	// The AI frame reports enemies and flying objects.
	virtual void DetectEnemy(CMonster* other) {}
	virtual void NoticeProjectile(CAIProjectileInfo* projectile) {}
	// The AI frame calls this for every other creature, in case the two stand inside each other.
	virtual void ComeOutOf(const CMonster& other) {}
	virtual CTAIMaster* GetMaster() { return nullptr; }
	virtual bool IsScriptDriven() { return false; }
	virtual bool IsRevived() { return false; }
	virtual f32 GetCorpseTimer() { return FLT_MAX; } // AI time of the next step of its dying
	virtual void SendBehaviorEvent(const CLuaSMEvent& event) {}
	virtual CEntity* AIR_GetEnemyPtr() { return nullptr; }
	virtual bool IsAimSwinging() { return false; }
	virtual f32 GetAimErrorAngle() { return 0; }
	virtual bool CanAttackAfterMove() { return true; }
	virtual bool IsKnifePainRunning() { return false; }
	virtual bool HasMeleeAnimations(i32 weapon, i32 variant) { return false; }
	// Whether it is taller than the box of its hit zones. Some traces then ignore it.
	virtual bool IsHitZoneBoxLow() { return false; }
	virtual bool CanRushAttack() { return false; }
	virtual bool AIR_IsMoved();
	virtual f32 GetEnemyApproachFactor(bool useOwnMotion) { return 0; }
	virtual bool AIR_LastEnemyActual() { return false; }
	virtual bool AIR_LastEnemyTrue() { return false; }
	virtual bool AIR_LastEnemyNoDoubt() { return false; }
	virtual TNavNode* AIR_LastEnemyNode() { return nullptr; }
	virtual QVec3& AIR_LastEnemyPos();
	virtual f32 AIR_LastEnemyTime() { return 0; }
	virtual f32 GetEnemySightTime() { return 0; } // when it saw its enemy itself; friends may have seen him later
	virtual bool IsPointInTopLimit(const QVec3& point) { return false; }
	virtual bool IsAimPitchInLimits(const QVec3& point) { return false; }
	virtual f32 GetPitchFactor(const QVec3& point) { return 0; }
	virtual bool IsFreeForForcedAnimation() { return true; }
	virtual i32 GetDeathShockState() { return 3; }
	virtual void SetDeathShockState(i32 state) {}
	virtual void PlayAICry(i32 type, i32 index) {}
	virtual void AIC_StopMove() {}
	virtual void AIC_RequestAttack(i32 mode) {}
	virtual void AIC_RequestAttackIfReady(i32 mode) {}
	virtual void AIC_RequestReload() {}
	virtual void AIC_AimAtPoint(const QVec3& point, i32 turnMode, bool flag) {}
	virtual void AIC_SelectWeaponById(i32 weapon) {}
	virtual const char* GetBehaviorDebugName() { return "<nobehavior>"; }
	virtual void DrawAIDebug() {}
	virtual const char* GetAIDebugText() { return ""; }
	virtual const char* GetBehaviorTreeText() { return ""; }

protected:
	void SetMonsterFlag(u32 bit, bool set) { SetBits(m_dwMonsterFlags, bit, set); }
	// Puts what it drops into the world, there or as near as it gets.
	void PlaceItem(CPhysicItem& item, const QVec3& position, const QMatrix3& turn);

	// --- Events ---
	void EH_Teleport(CEvent* event);
	void EH_ForceMove(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_DuckedBoundBox(CEvent* event);
	void EH_ViewOffset(CEvent* event);
	void EH_DuckedViewOffset(CEvent* event);
	void EH_WeaponOffset(CEvent* event);
	void EH_DuckedWeaponOffset(CEvent* event);
	void EH_NextWeapon(CEvent* event) { SelectNextWeapon(); }
	void EH_PrevWeapon(CEvent* event) { SelectPrevWeapon(); }
	void EH_Weapon(CEvent* event);
	void EH_AddSound(CEvent* event);
	void EH_AddSoundProfile(CEvent* event);
	void EH_DropMode(CEvent* event);
	void EH_BuiltInWeapon(CEvent* event);
	void EH_FleshHitSound(CEvent* event);
	void EH_ScriptedDamage(CEvent* event);
	void EH_LoadPhysicFile(CEvent* event);
	void EH_PushPhysics(CEvent* event);
	void EH_VisibilityDistance(CEvent* event);
	void EH_Splinter(CEvent* event);
	void EH_PushSplinters(CEvent* event);
	void EH_VisibleWeapons(CEvent* event);
	void EH_HiddenWeapons(CEvent* event);
	void EH_SetTimer(CEvent* event);
	void EH_StopTimer(CEvent* event);
	void EH_PhysicShadowTemplate(CEvent* event);
	void EH_EnablePhysic(CEvent* event) { SetMonsterFlag(MNF_WAKE_REQUEST, true); }
	void EH_Healths(CEvent* event);
	void EH_SetMoveMode(CEvent* event);
	void EH_RemoveWeapon(CEvent* event);
	void EH_SpyMode(CEvent* event);
	void EH_StartShield(CEvent* event);
	void EH_Respawn(CEvent* event);
	void EH_IgnoreStatis(CEvent* event);
	void EH_SetDamageFactor(CEvent* event);
	void EH_SetDamageMult(CEvent* event);
	void EH_NotDropAttachedItems(CEvent* event);
	void EH_AllowedItemGroups(CEvent* event);
	void EH_Undead(CEvent* event);

private:
	static const EventTable<CMonster> s_Events;

	// --- Steps of a hit (monster_damage.cpp) ---
	struct Hit;
	void PushRagdoll(Hit& hit);
	bool IsPassiveFlameSpent(const Hit& hit) const;
	bool IsKilledAtOnce(const Hit& hit);
	bool WeighDamage(Hit& hit);
	void WeighZone(Hit& hit);
	void LoseHealth(const Hit& hit);
	void CryOfPain(const Hit& hit);
	void DieOf(Hit& hit);
	void FlyApart(const Hit& hit);
	void CatchFire(const Hit& hit);
	void SpillBlood(const Hit& hit);
	void TakePush(Hit& hit);
	void TellAttacker(const Hit& hit);

	// --- Weapons and items ---
	void ReplaceWeapon(i32 weapon);
	void TakeWantedWeapon();
	bool PickUpPowerup(i32 type);
	void GainAmmo(i32 type, i32 count, bool isUnlimited);
	bool PickUpAmmo(CAIItemInfo& info);
	bool PickUpAmmoOfCrate(CEntity& crate, CAIItemInfo& info);
	bool PickUpWeapons(CEntity& crate, CAIItemInfo& info, bool forced);
	bool PickUpWeaponItem(CEntity& item, CAIItemInfo& info, i32 part, bool forced);

public:
	// Members named "Spare" are unused, but saves must keep them.
	CMonsterGeom m_Contact{*this};
	BBox m_DuckedBox = localBox;
	BBox m_SpawnBox = localBox;
	i32 m_nGender = 0; // 2 male, 1 female, 0 neither
	i32 m_nTeam = 0;   // in multiplayer
	QVec3 m_vForward{1, 0, 0};
	f32 m_fNextPainTime = 0; // game time from which on pain is audible again
	u32 m_dwMonsterFlags = 0;
	u32 m_dwButtons = 0; // buttons of the command that is being handled
	u32 m_dwPrevButtons = 0;
	i32 m_nSpareEntity = NO_ENTITY;
	f32 m_fDuckFraction = 0; // from 0 standing to 1 ducked
	i32 m_nCrouchChange = 0; // 1 just ducked, -1 just stood up
	f32 m_fSpare1 = 0;
	u32 m_dwSpare2 = 0;
	u32 m_dwAnimState = 0;
	i32 m_nTeleportFrames = 0; // how many more frames EF_TELEPORTED stays

	// Carried weapons by id, the ids in the slots, and a bit for each id. These three must always agree.
	i32 m_nWeaponToDrop = EWI_TOTAL; // flies out once it has been put away
	i32 m_nCurrentWeapon = EWI_TOTAL;
	i32 m_nWantedWeaponSlot = EWS_NONE;
	CWeapon* m_pWeapons[EWI_TOTAL] = {};
	i32 m_nSlotWeapon[EWS_NONE] = {EWI_TOTAL, EWI_TOTAL, EWI_TOTAL, EWI_TOTAL, EWI_TOTAL, EWI_TOTAL, EWI_TOTAL};
	u32 m_dwWeaponMask = 0;
	u32 m_dwHiddenWeapons = 0; // not shown to clients
	i32 m_nAmmo[AMMO_TOTAL] = {};

	TTimedEffect m_TimedEffects[PUT_TOTAL];
	f32 m_fArmor = 0;
	f32 m_fDamageMult = 1; // factor for the damage that it deals
	f32 m_fArmorMult = 1;
	f32 m_fDeathTime = 0; // game time
	f32 m_fMaxHealth;
	f32 m_fScriptDamageFactor = 1; // factor for the damage that it takes
	f32 m_fScriptDamageFactorRate = 0;
	f32 m_fScriptDamageFactorTime = -1;
	f32 m_fScriptDamageFactorEnd = -1; // AI time; -1 for never
	u32 m_nDropMode = 1;               // 1: drops its weapons on death in multiplayer
	QVec3 m_vViewOffset;               // height of the eyes while standing
	QVec3 m_vDuckedViewOffset;
	QVec3 m_vWeaponOffset;
	QVec3 m_vDuckedWeaponOffset;
	i32 m_nAttackType; // EAttackType
	CMonsterShadow* m_pShadow = nullptr;
	TEntityRef m_AttachedPhysic; // first of the chain of physics objects in the item slots
	u32 m_dwParsedItemSlots = 0; // slots that held something when the model was read
	i32 m_nRagdollPoseMode = RPM_ANIMATION;
	f32 m_fDuckChangeTime = 0; // AI time until which a change of stance delays the actor
	TMoment m_nContactDelayTime;
	i32 m_nContactFrame = 0;    // frame of the strongest hit by a physics object
	f32 m_fContactStrength = 0; // and its strength
	TEntityRef m_ContactEntity; // the object that hit
	TEntityRef m_ShockedBy;     // who fired the shot of whose shock it dies
	CTelekineticStorm* m_pStorm = nullptr;
	TMoment m_nBodySoundTime; // last sound of its body; NEVER switches such sounds off
	TMoment m_nBurnEndTime;
	f32 m_fFlameDamageLimit; // how much more damage by fire it takes until it burns by itself
	TMonsterSoundProfile* m_pSoundProfile = nullptr;
	TSplinter* m_pSplinter = nullptr;
	i32 m_nSpare3 = 0;
	f32 m_fTouchForceStart;
	QVec3 m_vSpare4;
	QVec3 m_vGroundNormal;
	f32 m_fFrameFlameDamage = 0; // damage by fire in this frame
	CHitZoneSet* m_pHitZones = nullptr;
	bool m_bKeepItemSlotMask = false;
	i32 m_nRagdollBlend = 0;
	f32 m_fRagdollBlend = 0;
	CRagdollPhysic* m_pRagdollForBackUp = nullptr; // in use while it lies knocked down
	CRagdollPhysic* m_pRagdoll = nullptr;          // kept for its death
	TEntityRef m_nVehicle;                         // that it rides

	u32 m_nParty = EAP_UNKNOWN; // also selects the set of weapon parameters
	i32 m_nAIIndex = -1;        // index in the AI's list; -1 while it sleeps
	u32 m_dwVisibilityPoints = 126;
	CAttackBrain* m_pAttackBrain = nullptr;
	i32 m_nPreferredWeapon = EWI_TOTAL;
	u32 m_dwSpare5 = 5;
	f32 m_fSpare6[2] = {};
	f32 m_fViewAngle = 50; // half the angle of the cone, in degrees
	f32 m_fViewAngleCos;
	f32 m_fVisibilityParameters[5] = {1, 2, 0, 500, 1000};
	f32 m_fVisibilityDistance1 = 500000;
	f32 m_fVisibilityDistance2 = 100000;
	TLocalTimer m_LocalTimers[LOCAL_TIMER_COUNT];
	f32 m_fMoveToEntitySpeed = -1;
	f32 m_fSpare7 = 0;
	f32 m_fStillTime = 0; // how many seconds it has stood still

protected:
	// --- Events: attack types (monster_attack.cpp) and steps ---
	void EH_FootStep(CEvent* event);
	void EH_WeaponTiming(CEvent* event);
	void EH_DisableAttackType(CEvent* event) { EnableAttackType(*event, false); }
	void EH_EnableAttackType(CEvent* event) { EnableAttackType(*event, true); }
	void EH_DisableAttacking(CEvent* event);
	void EH_EnableAttacking(CEvent* event);
	void EH_SetForcedAttack(CEvent* event);
	void EH_EnableAiming(CEvent* event);
	void ArchiveShadow(CMedia& media);

private:
	// --- Steps of the update (monster_update.cpp) ---
	void UpdateStillTime();
	void ShowWeapon();
	void ReadShadow();
	void RecordContact(i32 frame, f32 strength, const CEntity* entity);
	void TakeContactDamage();
	void KickCamera(const CEntity& thrown);
	void TestVehicle();

	bool FindFrontFoot(QVec3& out);
	void CastStepEffect(const QVec3& foot);
	void EnableAttackType(const CEvent& event, bool on);
	i32 ReadAttackType(const CEvent& event);

	// --- Parts of the saved record (monster_archive.cpp) ---
	u32 ArchiveWeaponSlots(CMedia& media);
	void ArchiveWeapons(CMedia& media, u32 carried);
	void ArchiveWeapon(CMedia& media, i32 id);
	void ArchiveTimedEffects(CMedia& media);
	void ArchiveBody(CMedia& media);
	void ArchiveSenses(CMedia& media);
	void ArchiveVoice(CMedia& media);
	void ArchiveBrain(CMedia& media);
	void ArchiveRagdoll(CMedia& media);
	void ArchiveSplinter(CMedia& media);
	void ArchiveStorm(CMedia& media);
	void ArchiveState(CMedia& media);

	CMonsterStatisOwner m_StatisOwner;
};
