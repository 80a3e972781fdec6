// The creature that a client controls.
//
// The client's commands wait in a ring. The player's update handles them one after the other (player_commands.cpp): each
// one operates weapons and keys, and the last one moves the body. After the frame the host asks what to show to the client
// (player_state.cpp).
#pragma once

#include "engine/client_records.h"
#include "game/core/bits.h"
#include "game/creatures/monster.h"
#include "game/creatures/player/emotion_system.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player_animations.h"
#include "game/creatures/player/player_view.h"
#include "game/creatures/player/rpg_stats.h"
#include "game/physics/forces/physic_puller.h"
#include "game/weapons/quick_actions.h"

struct GameItemInfo;

// Bits of m_dwPlayerFlags.
enum PlayerFlags : u32 {
	PLF_PITCH_RETURNS = 0x1, // the kick has reached its target and is returning
	PLF_YAW_RETURNS = 0x2,
	PLF_CAMERA_RETURNS = 0x4,
	PLF_WAS_ON_GROUND = 0x8,
	PLF_WEAPON_BLOCKED = 0x10,    // he aims at somebody who must not be shot
	PLF_MOUNT_HINT = 0x20,        // the client shows that he can enter a vehicle
	PLF_ABILITIES_BLOCKED = 0x40, // neither emotions nor the statis field are available
	PLF_SHELL_SHOCKED = 0x80,
	PLF_BODY_TURNS = 0x100, // the body turns to follow the view
	PLF_LANDS = 0x200,      // no other animation can start until he has landed
	PLF_MOUNT_BLOCKED = 0x400,
	PLF_WEAPON_LOCKED = 0x800,
	PLF_MANUAL_STATIS_BLOCKED = 0x1000, // the button doesn't start the statis field
	PLF_SELECTION_DISALLOWED = 0x2000,  // the client can't select weapons
	PLF_VYRN_DAMAGE = 0x4000,           // asked by the weapons
	PLF_SHOCK_TIMES_CHANGED = 0x8000,   // the times are shared by all players, so this one must restore them
	PLF_OUT_OF_BREATH = 0x10000         // he walks until he lets go of the key for running, or has all his energy again
};

class CTechnics;

class CPlayer : public CMonster {
public:
	CPlayer();
	~CPlayer() override;

	// --- What it does as an entity ---
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CMonster>(this, event, keep); }
	void Archive(CMedia& media) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void RunInitServer(const TShortString& modelName) override;
	void SetViewAngles(const QEuler& euler) override;
	void PreMove() override {}
	bool Move() override;
	i32 Update() override;
	void Dismount() override;
	void DebugDraw() override;
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override;
	BBox* GetWorldBox() override;
	BBox& GetViewBox(BBox& out) override;
	i32 GetRoomNumber() override;
	// The entity whose view the client sees. The camera of a cutscene has priority.
	i32 GetCameraEntity() override;
	i32 GetMovementFlags() override; // PlayerMovement
	void GetWeaponHudInfo(TWeaponStatusRecord* out) override;
	void FillPlayerState(PlayerStateRecord* out) override;
	void GetAimDirection(QVec3& out) override;
	void GetOrigin(QVec3& out, i32 point) override;
	i32 GetHitZoneModFlags(const QVec3& point, i32 zone) override;
	void Revive() override;
	void OnDeath(CEntity* killer, i32 mod) override;
	void AddGameItem(const char* item) override;
	void RemoveGameItem(const char* item) override;
	bool HasGameItem(const char* item) override;
	void ActivateGameItem(const char* item) override;
	void DeActivateGameItem(const char* item) override;
	bool IsGameItemActive(const char* item) override;

	// --- What it does as a creature ---
	bool IsMoving() override;
	f32 GetDamageFactor(i32 mod) override;
	QMatrix4 GetTagMatrix(i32 tag) override;
	using CMonster::GetTagMatrix;
	void MarkDead() override;
	void SetFireAttacker(const CEntity* attacker) override { m_nFireAttacker = TEntityRef(attacker); }
	// A free ragdoll from the pool, or null.
	CRagdollPhysic* GetRagdoll() override;
	void OnRagdollLoaded(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) override;
	CStatisOwner* GetShieldOwnerInterface() override { return &m_Energy; }
	i32 AIT_EvalVisibility(CEntity* target) override;
	void InitModelTags() override;
	void SyncWeaponState() override;
	// These three only move the cursor. The next update changes the weapon.
	void SelectNextWeapon() override { m_nPlayerSlot = ChooseNextSlot(m_nPlayerSlot, 1); }
	void SelectPrevWeapon() override { m_nPlayerSlot = ChooseNextSlot(m_nPlayerSlot, -1); }
	void SelectWeapon(i32 slot) override;

	// Shows the blood of a shot to the head, but not too often.
	virtual void HeadshotBlood(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker);
	virtual void TryMount();
	// Precaches everything that hangs on the model or can hang on it.
	virtual void PrecacheAttachments();

	// --- Weapons ---
	// Makes the weapon object with that id if the player has none. He doesn't carry the weapon yet.
	void EnsureWeapon(i32 weapon);
	// The weapon for the quick grenade key, if the player has it.
	CWeapon* GetQuickGrenadeWeapon() { return m_nQuickGrenadeId != EWI_TOTAL ? GetWeapon(m_nQuickGrenadeId) : nullptr; }
	void ReloadWeapons(); // from their files
	void DumpWeapons();

	// --- Watching ---
	// The entity to follow. NO_ENTITY ends watching, and the player's own index makes him a free spectator. A player who
	// begins to watch dies, without a sound if still is set.
	void SetSpectatorTarget(i32 entity, bool still);
	void GetViewForward(QVec3& out) const;

	// --- Switches ---
	void BlockSpecialAbilities(bool block);
	void BlockManualStatis(bool block) { SetPlayerFlag(PLF_MANUAL_STATIS_BLOCKED, block); }
	void SetPlayerFlag(u32 bit, bool set) { SetBits(m_dwPlayerFlags, bit, set); }
	bool HasPlayerFlag(u32 bit) const { return m_dwPlayerFlags & bit; }

	// In single player, a player's possessions go with his client to the next level until the game ends.
	static void ForgetCarriedState();

	// The falls of players whom a blast has thrown down.
	static void ArchiveShocks(CMedia& media);
	// The stabs and throws that are due in the next frame.
	static void ArchiveQuickActions(CMedia& media);
	// Whether something else than their own input moves their views.
	static void ArchiveViewModes(CMedia& media);
	static void ArchiveGameItems(CMedia& media);
	// What players hold from afar.
	static void ArchivePullers(CMedia& media);

	// --- Animations ---
	// The animation of a kind for a weapon id; -1 for none.
	i32 GetAnimation(i32 kind, i32 weapon) const;

	static constexpr u32 MOST_COMMANDS = 256;

	// --- Commands ---
	UserCmd m_UserCmds[MOST_COMMANDS]; // a command's slot is its number modulo the size
	u32 m_nCmdRead = 0;
	u32 m_nCmdWrite = 0;
	const UserCmd* m_pLastCmd = nullptr; // in a vehicle
	f32 m_fLastYaw = 0;                  // of the last command
	f32 m_fLastPitch = 0;
	u32 m_dwPlayerFlags = PLF_PITCH_RETURNS | PLF_YAW_RETURNS;
	bool m_bPlaysAlone = false; // so his possessions go to the next level, even if the mode changes before
	f32 m_fSpeedKoef = 1;       // factor for the moves that the client commands
	TEntityRef m_nWalkEntity;
	TMoment m_nMovingUntil;
	CPhysicPuller m_Puller;
	i32 m_nSpareInput = 0; // unused, but saved
	f32 m_fSpareFirst = 0;

	// --- View ---
	QEuler m_ForcedViewAngles; // or an offset of the view, depending on m_nViewOffsetMode
	i32 m_nViewOffsetMode = VOM_NONE;
	bool m_bTellsView = false; // his client, which has just loaded the game, must hear where he looks
	TViewKick m_ViewKick;
	TCameraKick m_CameraKick;
	TWeaponSway m_Sway;
	TEntityRef m_nCameraEntity; // the entity whose view he sees; none for his own eyes
	TSpectatorCamera m_SpectatorCamera;
	i32 m_nCameraMode = PCM_OWN;
	TEntityRef m_nCameraTarget; // the followed entity, or the vehicle
	QVec3 m_vOrbitOffset{3000, 0, 0};
	TEntityRef m_nSpectatorTarget;
	i32 m_nShockStage = -1;
	TShockCamera m_ShockCamera;
	TMoment m_nShellShockTime; // no new shock can begin until then

	// --- Hints and periodic checks, in game time ---
	TEntityRef m_ScanItem; // the item that he looks at and can take
	f32 m_fScanItemRayLength;
	TMoment m_nEntityInfoTime;
	TMoment m_nAlarmInfoTime;

	// --- Life and death ---
	TMoment m_nDeathTime;
	u32 m_nRespawnFrame = u32(-1); // in which he last asked to play
	TEntityRef m_nFireAttacker;
	TMoment m_nBurnCheckTime = NEVER; // next check whether the fire is out
	f32 m_fNextHeadBlood = 0;         // game clock, seconds
	TEntityRef* m_pRagdolls = nullptr;
	i32 m_nRagdolls = 0;
	i32 m_nNextRagdoll = 0;
	i32 m_nLastRagdoll = 0; // index of the last death's ragdoll

	// --- Weapons, items, skills ---
	i32 m_nPlayerSlot = EWS_NONE; // the cursor
	i32 m_nQuickGrenadeId = EWI_TOTAL;
	QuickKnifeAction m_QuickKnife;
	QuickGrenadeHolder m_QuickGrenades;
	u8 m_GameItems[17] = {}; // a bit for each item that he has or uses
	TEmotionStatus m_EmotionStatus;
	CEmotionSystem m_EmotionSystem;
	CRPGStats m_RPGStats;
	f32 m_fAccuracyKoef = 1; // factor for the spread of his weapons

	// --- Animations ---
	i32 m_nAnimIds[PAK_TOTAL];
	i32 m_nWeaponAnimIds[PAK_TOTAL][EWI_TOTAL];
	TMoment m_nAnimChangeTime;
	f64 m_fLastShotTime = 0; // time of the weapon's shot for which the attack animation last began

private:
	// Lets the statis field use the energy of his emotions.
	struct Energy final : CStatisOwner {
		explicit Energy(CPlayer& player) : player(player) {}
		void SetEnergy(f32 energy) override { player.m_EmotionStatus.m_nPsychicEnergy = energy; }
		f32 GetEnergy() override { return player.m_EmotionStatus.m_nPsychicEnergy; }
		f32 GetMaxEnergy() override { return player.m_EmotionStatus.m_nMaxPsychicEnergy; }
		CPlayer& player;
	};

	bool IsEmotional(i32 emotion) { return m_EmotionSystem.IsEmotionActive(emotion); }
	bool IsRagdollFree(i32 index) const;
	void SendCrosshair(i32 weapon);
	CStatisParameters GetFieldParameters();
	void ReadQuickWeapons();

	// --- Commands (player_commands.cpp) ---
	void RunCommand(UserCmd& command, bool isLast);
	void MaskButtons(UserCmd& command);
	void MaskByWeapon(UserCmd& command);
	void ScaleMoves(UserCmd& command);
	void RunOnFoot(const UserCmd& command, bool isLast);
	void RunInVehicle(const UserCmd& command);
	void RunQuickActions();
	void RunScores();
	void ApplyMovement(const UserCmd& command);
	void FreezeCorpse();
	void FollowShadow();
	void TouchGround();
	void ReactToLanding();
	void Stagger();
	void MoveShadow(u32 buttons);

	// --- Keys (player_actions.cpp) ---
	void HandleActionButtons();
	void HandleShieldButton();
	void PushOrPull();
	void MarkAimedActor();
	void UseThings(bool begins);
	void MountOrDismount();
	void TryRespawn(u32 pressed);

	// --- The update (player_update.cpp), and what it checks regularly (player_hints.cpp) ---
	void FollowBody();
	void CountTimers();
	void TellAlarms();
	void TellEntityInfo();
	void UpdateBurning();
	void UpdateQuickGrenade();
	void TestLevelBounds();
	void UpdateWeaponSway();
	CEntity* FindAimedEntity();
	void UpdateBlockedAim();
	void UpdateMountHint();
	void UpdateItemScan();
	CEntity* FindScannedItem();
	CTechnics* FindMountableVehicle();
	QVec3 GetWayToGunnersPlace() const;
	i32 FindEntityInfoTarget();
	void GetSightLine(QVec3& start, QVec3& direction);
	CRagdollPhysic* GetCurrentRagdoll() const;
	void DieAtOnce(i32 mod, bool later);

	// --- Animations (player_animations.cpp) ---
	void UpdateViewAndAnimation(const UserCmd& command);
	void UpdateForward();
	void UpdateMoveKind(const UserCmd& command);
	i32 ClassifyMove(const UserCmd& command, i32 previous) const;
	void ChooseAnimations();
	void ChooseLowerAnimation();
	void ChooseUpperAnimation();
	void PlayStrike();
	void PlayThrow();
	void PlayAttack();
	bool PlayAnimation(i32 animation, i32 channel);
	void TurnBody();
	void ClearAnimations();
	void FindAnimations();

	// --- What the client sees (player_state.cpp, player_cameras.cpp) ---
	void FillOwnView(PlayerStateRecord& out);
	void FillCameraView(PlayerStateRecord& out, CEntity& seen);
	void FillMoveState(PlayerStateRecord& out);
	void FillWeapons(PlayerStateRecord& out);
	void FillStatus(PlayerStateRecord& out);
	void AdvanceKicks();
	void AdvanceCameraKick(f32 time);
	void UpdateSpectatorCamera();
	void FollowWithCamera();
	void OrbitCamera();
	void UpdateShockCamera();
	void BeginShockStage(i32 stage);
	void EndShock();
	void RestoreShockTimes();
	void StartShellShock(const QVec3& blow);
	void RenewShellShock(bool hasStarted, bool forAll);

	// --- Vehicles ---
	void EnterVehicle(CTechnics& vehicle);

	// --- Life (player_life.cpp) ---
	void LeaveCarriedState();
	bool TakeCarriedState();
	void BeginAnew();
	void FreeRagdolls();
	void LeaveRagdoll();

	// --- Saves (player_archive.cpp) ---
	void ArchiveCommands(CMedia& media);
	void ArchiveCamera(CMedia& media);
	void ArchiveKicks(CMedia& media);
	void ArchiveShock(CMedia& media);
	void ArchiveEmotions(CMedia& media);
	void ArchiveAnimations(CMedia& media);
	void ArchiveHitZones(CMedia& media);

	// --- Damage (player_damage.cpp) ---
	bool IsHarmless(const CEvent& event);
	bool IsSheltered(CEvent& event);
	void FeelDamage(const CEvent& event, bool wasBurning);

	// --- Items (player_weapons.cpp) ---
	const GameItemInfo* FindGameItem(const char* name, const char* problem, const char* operation);
	bool HasItemBit(i32 bit) const;
	void SetItemBit(i32 bit, bool set);

	// --- Events (player_events.cpp) ---
	void EH_UserInput(CEvent* event);
	void EH_Die(CEvent* event);
	void EH_MountTechnics(CEvent* event) {}
	void EH_DismountTechnics(CEvent* event) { Dismount(); }
	void EH_InflictDamage(CEvent* event);
	void EH_Incarnate(CEvent* event);
	void EH_Untie(CEvent* event);
	void EH_SetUpperAnim(CEvent* event);
	void EH_KickAngle(CEvent* event);
	void EH_KickCamera(CEvent* event);
	void EH_Weapon(CEvent* event);
	void EH_AddWeapon(CEvent* event);
	void EH_ForceMount(CEvent* event);
	void EH_ShockStatesTime(CEvent* event);
	void EH_DropWeapon(CEvent* event);
	void EH_SetAmmo(CEvent* event);
	void EH_InflictShockWave(CEvent* event);
	void EH_Healths(CEvent* event);
	void EH_Teleport(CEvent* event);
	void EH_SetPosition(CEvent* event);
	void EH_StartShield(CEvent* event);
	void EH_LoadPhysicFile(CEvent* event);
	void EH_AnimGroup(CEvent* event);
	void EH_StopAction(CEvent* event) { SetPlayerFlag(PLF_LANDS, false); }
	void EH_ChangeWeaponType(CEvent* event);
	void EH_SetSpectatorMode(CEvent* event);
	void EH_UpdateEmotionStatus(CEvent* event);
	void EH_BlockMount(CEvent* event);
	void EH_SetScanItemRay(CEvent* event);
	void EH_WeaponLock(CEvent* event);
	void EH_TeamSide(CEvent* event);

	static const EventTable<CPlayer> s_Events;

	Energy m_Energy{*this};
	PlayerStateRecord m_ShownState; // state in frame m_nShownFrame, for further queries in that frame
	i32 m_nShownFrame = -1;
	i32 m_nLoadedFrame = -1; // has been shown before the save
};

enum PlayerMovement : i32 { PMV_DUCKED = 0x1, PMV_WALKS = 0x2, PMV_RUNS = 0x4, PMV_IN_AIR = 0x8 };
