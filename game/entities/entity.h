// The base class of everything that lives in a level.
//
// One more class of entities takes:
// - a pair of files in the folder of its kind; the constructor sets m_dwType
// - its type, a row of FOR_EACH_ENTITY_TYPE in entity_types.h, and the masks there that it belongs to. All thirty bits are
//   in use, so a new type has to replace an old one
// - its row in level/entity_factory.cpp
// - its row in editors/host_tools/editor_interface_types.cpp, if the host's editor may make it
// - a row in its EventTable for each event, and in its Archive what saves must keep
// - its heading and settings in data/ENTITIES.md
#pragma once

#include "engine/entity_state.h"
#include "game/core/bits.h"
#include "game/core/events/event_table.h"
#include "game/core/events/sm_object.h"
#include "game/core/game_clock.h"
#include "game/core/moment.h"
#include "game/entities/entity_flags.h"
#include "game/entities/entity_ref.h"
#include "game/entities/entity_types.h"

class CAIItemInfo;
class CAIProjectileInfo;
class CLuaValue;
class CMonster;
class CPhysicBase;
class CPhysicShadow;
class CScript;
class CScriptVars;
class CTagArray;
class IModel;
struct ClientFXRecord;
struct FrameEventList;
struct PlayerStateRecord;
struct TClientRecord;
struct TNavNode;
struct TraceRequest;
struct TWeaponStatusRecord;

// For creatures and projectiles whose model gives no body box.
inline constexpr BBox DefaultBodyBox = {{-400, 0, -400}, {400, 400, 400}};

// Players, creatures, vehicles, doors, items, physics objects and the rest derive from it. It holds what they all share:
// the state that the host shows to clients, identity, model, boxes, room, flags, event queue and script variables. Through
// its virtual operations the manager, scripts, weapons and the AI use any entity without knowing its class.
//
// CEntityManager::Create makes an entity and gives it its index, unique id and clock. Never delete one directly: Delete
// marks it, and the frame pass removes it later.
class CEntity : public CSMObject, public CEntityState {
public:
	CEntity();
	~CEntity() override;
	CEntity(const CEntity&) = delete;
	CEntity& operator=(const CEntity&) = delete;

	// Most entities live in the level's memory, those of some classes in a pool of their own. "new" gives null when there
	// is no memory.
	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);

	// --- Events and saving (CEvtTarget) ---
	void Archive(CMedia& media) override;
	i32 GetEntityIndex() override { return dwNumber; }
	u32 GetEntityType() override { return m_dwType; }
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }

	// --- Questions of state-machine scripts (CSMObject) ---
	void DebugPrintf(const char* format, ...) override __attribute__((format(printf, 2, 3)));
	void ResetAnimDone() override { m_dwState &= ~ESB_ANIM_DONE; }
	bool IsUserControl() override { return false; }
	bool IsActive() override { return m_dwState & ESB_ACTIVE; }
	bool IsPicked() override { return m_dwState & ESB_PICKED; }
	bool IsOpened() override { return m_dwState & ESB_OPENED; }
	bool IsLocked() override { return m_dwState & ESB_LOCKED; }
	bool IsDead() override { return m_dwState & ESB_DELETED; }
	bool IsDying() override { return m_fHealth <= 0 || (m_dwState & ESB_DYING); }
	bool IsAnimDone() override { return m_dwState & ESB_ANIM_DONE; }
	bool IsCrewed() override { return m_dwState & ESB_CREWED; }
	bool IsTriggered() override { return m_dwState & ESB_TRIGGERED; }
	bool IsPhysicTouched() override { return false; }
	bool IsDamaged() override { return m_dwState & ESB_DAMAGED; }
	bool IsBehaviorDone() override { return false; }
	bool IsEnemyDetected() override { return false; }
	bool HearSound(const char* name, f32 distance) override { return false; }
	bool HasBehavior() override { return false; }
	bool HasEnemy() override { return false; }
	CEntity* GetEntityPtr() override { return this; }

	// --- Settings and placing ---
	virtual void ReadTriggerLink(CScript* script);
	// Moves and turns the entity along with the one that it is linked to.
	virtual void FollowLink();
	// The last one in the chain of those whom it follows or rides, or itself.
	CEntity* GetCarrier();
	// How readily a crowded room gives up the entity; below 0 never.
	virtual f32 GetRemovalScore(CEntity* viewer, bool overcrowded) { return -1.0f; }
	virtual void RequestRemoval() {}
	virtual void SetOrigin(const QVec3& position);
	virtual void SetEuler(const QEuler& euler) { angles = euler; }
	virtual void SetGender(i32 gender) {} // 2 male, 1 female, 0 neither
	virtual void SetName(const char* name, bool flag);
	// Reads the settings of a map object. The level object is null for other entities.
	virtual void ReadPropertiesFromScript(CScript* settings, IModel* object);
	// Replaces the model and runs its initserver lines.
	virtual void RunInitServer(const TShortString& modelName);
	virtual void CopyAppearance(CEntity* from) {}
	// Tells the movement code of creatures that the position has jumped, and for how many frames clients are told so.
	static constexpr i32 JUMP_FRAMES = 5;
	virtual void NotifyPositionJump(i32 frames) {}
	bool HasJumped() const { return (dwFlags & EF_TELEPORTED) && !(m_dwState2 & ESB2_JUMP_SHOWN); }
	virtual void SetControllerTag(i32 controller, i32 tag);
	virtual void SetControllerAngles(i32 controller, f32 a, f32 b, f32 c);
	virtual void SetMaxHitPoints(f32 points) {}
	virtual void SetViewAngles(const QEuler& euler) { angles = euler; }
	// Prepares the data that clients need beside the entity state, and returns its size.
	virtual i32 GetExtraClientData(void** data, bool full) { return 0; }
	virtual i32 ReadPhysicShadow(CScript* settings, const char* name);
	virtual CEntity* GetAnimStateOwner() { return this; }
	virtual void PrepareDelete();  // before a flush destroys the entity
	virtual void PrepareRemoval(); // before CEntityManager::Destroy deletes it
	virtual CEntity* DropAttachedItem(i32 slot);
	virtual CEntity* GetVehicle() { return nullptr; }
	virtual void SetVehicle(CEntity* vehicle) {}
	virtual void InitFromScriptTable(const CLuaValue& table);

	// --- Frame ---
	virtual bool Move() { return false; }
	virtual void PreMove() {}
	virtual void PostMove() {}
	virtual void Drive(const void* command);
	virtual void Mount(i32 driver);
	virtual void Dismount();
	virtual void ResetVehicle();
	virtual bool IsGlass() { return false; }
	virtual i32 Update();
	virtual void Reserved63() {}
	virtual void Reserved64() {}
	// Runs once for every entity when the level is built.
	virtual void PostInitialize();
	virtual i32 GetMovementFlags() { return 0; }
	virtual void DebugDraw();
	virtual void Reserved68(intptr_t) {}

	// --- What it is and where ---
	virtual bool TestMoveTo(const QVec3& point);
	virtual QVec3* GetOriginPtr() { return &origin; }
	virtual i32 GetModelId();
	virtual i32 Reserved72(intptr_t) { return 0; }
	virtual i32 Reserved73() { return 0; }
	virtual bool IsCreature() { return false; }
	virtual bool IsAlwaysBlinking() { return m_dwState & ESB_ALWAYS_BLINKING; }
	virtual bool UsesMetalMark() { return true; }
	virtual bool IsRecentlyThrown() { return false; }
	virtual BBox& GetViewBox(BBox& out) { return out = *GetWorldBoxCached(); }
	virtual BBox* GetWorldBox();
	virtual BBox* GetLocalBox() { return &localBox; }
	virtual void GetWeaponHudInfo(TWeaponStatusRecord* out);
	virtual void FillPlayerState(PlayerStateRecord* out) {}
	virtual f32 GetVisibilityDistanceSq() { return 16000000.0f; }
	virtual i32 GetRoomNumber() { return room; }
	virtual f32 GetHealth() { return m_fHealth; }
	virtual f32 GetMaxHealth() { return 100.0f; }
	virtual void GetCenterOffset(QVec3& out) { out = {}; }
	virtual i32 GetMoveState() { return 0; }
	virtual i32 GetCameraEntity() { return NO_ENTITY; }
	virtual f32 GetDamageTakenCoeff();
	virtual CMonster* GetMonster() { return nullptr; }
	virtual CPhysicShadow* GetMover() { return nullptr; }
	virtual CAIProjectileInfo* GetProjectileInfo() { return nullptr; }
	virtual CAIItemInfo* GetItemInfo() { return nullptr; }
	// The MODF_ bits that a hit at this place adds to the means of death.
	virtual i32 GetHitZoneModFlags(const QVec3& point, i32 zone) { return 0; }
	virtual CEntity* GetTableEntity() { return this; }
	virtual CEntity* GetPhysicEntity() { return this; }
	virtual void GetCenter(QVec3& out);
	virtual void GetForward(QVec3& out);

	// --- Aiming: directions and starts of shots and strikes ---
	virtual void GetAimDirection(QVec3& out) { GetForward(out); }
	virtual void GetShotDirection(QVec3& out) { GetAimDirection(out); }
	virtual void GetMeleeDirection(QVec3& out) { GetAimDirection(out); }
	virtual void GetAttackStartPosition(QVec3& out);
	virtual void GetShotOrigin(QVec3& out) { GetAttackStartPosition(out); }
	virtual void GetMeleeOrigin(QVec3& out) { GetAttackStartPosition(out); }

	virtual bool GetTagMatrix(i32 tag, QMatrix4& out, bool fromModel);
	virtual bool GetTagMatrixByName(const char* tag, QMatrix4& out, bool fromModel);
	virtual f32 GetStillTime() { return 0.0f; }
	// Adds the entities that must run together with this one to the frame pass, and returns their number.
	virtual i32 AddLinkedToFramePass();
	virtual void TraceAgainst(TraceRequest& request);
	// Encloses everything that TraceAgainst can hit, as the entity stands now. Override both together.
	virtual BBox GetTraceBounds() { return m_pModel && !(dwFlags & EF_NO_MODEL_BOX) ? GetModelReach() : m_WorldBox; }

	// --- Ammunition, life, touching ---
	virtual i32 GetAmmo(i32 type) { return -1; }
	virtual void AddAmmo(i32 type, i32 count) {}
	virtual void Revive() {}
	virtual void OnDeath(CEntity* killer, i32 mod) {}
	virtual void OnEnter(CEntity* other) {}
	virtual void OnLeave(CEntity* other) {}
	virtual void OnTouch(CEntity* other) {}
	virtual bool TryPickUp(CEntity* item, bool forced) { return false; }
	virtual void OnPickedUp(CEntity* by) {}
	// Whoever has switched or taken it last, for an entity that remembers this. Otherwise null.
	virtual const TEntityRef* GetLastActivator() { return nullptr; }
	virtual void SetTriggered(CEntity* by, bool triggered);
	virtual void Respawn() {}
	virtual void OnPendingAction() { m_dwState &= ~ESB_PENDING_ACTION; }
	virtual void OnRoomChange(i32 oldRoom, i32 newRoom) {}
	virtual void MarkFromMap() {} // after a script or the map has made the entity
	virtual void Reserved125(intptr_t) {}
	virtual void Reserved126(intptr_t) {}
	virtual void SetCompasMark(i32 kind) {}
	virtual bool IsDetached() { return true; }
	// Iterates over the points that others may aim at: start with -1, and stop when -1 comes back.
	virtual void NextTargetPoint(i32* iterator) { *iterator = *iterator == -1 ? 0 : -1; }
	virtual void GetOrigin(QVec3& out, i32 point) { out = origin; }
	virtual void ArchiveIdentity(CMedia& media);
	virtual TNavNode* GetNearestNode();
	virtual void PreUpdate();
	virtual void Reserved134(intptr_t) {}
	virtual bool SetLoopSound(const char* name);

	// --- Game items and state machine ---
	virtual void AddGameItem(const char* item);
	virtual void RemoveGameItem(const char* item);
	virtual bool HasGameItem(const char* item);
	virtual void ActivateGameItem(const char* item);
	virtual void DeActivateGameItem(const char* item);
	virtual bool IsGameItemActive(const char* item) { return CEntity::HasGameItem(item); }
	virtual const char* GetStateMachineName();
	virtual i32 SetStateMachine(const char* scriptName);

	// --- Life cycle and identity ---
	void Delete();
	void StampDeleteTime() { m_dwDeleteTime = GetGameTime(); }
	// The name, or "UNNAMED".
	const char* GetPrintName() const { return m_pszName ? m_pszName : "UNNAMED"; }
	const char* GetRoomName();
	i32 GetClientNum() const; // NO_CLIENT when the entity isn't a client's body
	// Sends the effect to the entity's own client, if it has one.
	void SendToClient(const ClientFXRecord& effect) const;
	TEntityRef GetRef() const { return {dwNumber, m_nUID}; }
	void SetPropertyText(const char* text);
	// The last frame in which the entity was sent to that client, or -1.
	i32 GetClientStamp(i32 client) const { return client >= 0 && client < m_nClientStamps ? m_pClientStamps[client] : -1; }
	void SetClientStamp(i32 client, i32 frame) {
		if (client >= 0 && (client < m_nClientStamps || MakeClientStamps(client + 1))) {
			m_pClientStamps[client] = frame;
		}
	}

	// The node of the navigation graph where the entity stands. Searched at most once in an AI frame.
	TNavNode* GetFrameNode();

	// --- Appearance and surface ---
	void SetTexBits(i32 bits);
	void SetPhysicSurface(i32 surfaceWord);
	// Sets the material by its name in the surfaces file, which clears the collision bits.
	void SetMaterial(const char* name);
	// The physics part of the entity, or null. For contacts only ordinary entities have one.
	CPhysicBase* GetPhysicObject();
	CPhysicBase* GetContactObject();

	// --- Rooms ---
	void ReadRoomLinks(CScript* settings);
	i32 GetRoomFlags(i32* rooms, bool locatedIn);
	bool SetRoomFlags(const i32* rooms, i32 count, bool locatedIn);
	bool SetRoomViewFlags(const char* words, bool locatedIn, bool clearFirst);
	const char* GetRoomListText(bool locatedIn);
	i32 TraceFromCenter(const QVec3& end);
	void EnterRoom(i32 newRoom);
	// Puts it there, and into the room there. SetOrigin alone forgets where it was, so that it would keep its room.
	void JumpTo(const QVec3& position);
	void UpdateRoom(const QVec3& previousOrigin);

	// --- Frame steps ---
	// Gives the channel records to the model, once in a frame. With copy set, the next frame's lines count from here.
	void UpdateAnimStates(bool copy);
	// Moves the model's animation on to the present time; for the updates of derived classes.
	void AdvanceModel();
	// Marks the channel records as changed, for readers after the frame pass.
	void MarkAnimationChanged();
	// Turns the lines of the animation frames that have passed since the last call into events.
	void PostAnimationEvents();
	void UpdateMoveSignal(bool toAI);
	void TouchTriggers(const BBox& oldBox, const BBox& newBox);
	void TouchTriggersStatic();
	// Makes triggers and door areas forget the entity in the next frame. Call it for everything that leaves the world,
	// whether it is deleted, hidden or stored for later.
	void LeaveTriggers();
	// Nothing touches it any more, and what slept on it falls.
	void LeavePhysics();
	// Makes all triggers and door areas check again whether the entity stands in them, also those that it has left by a jump. They
	// don't count anybody else again, because that could switch them although nobody has come or gone.
	void RescanTriggers();

	// --- Model parts, tags and links ---
	// True for a model of the level itself, which the host animates. Other models come from files and are shared.
	bool HasLevelModel() const;
	// What is a body or a volume of the level's own file stays where that is. Moved by a script, it would only change its room, and
	// vanish for who is near.
	bool IsFixedInLevel() const;
	// Models from files are shared, so call this before you pose the model or change its animation.
	void ClaimModel();
	// Detaches the entity from its model. Call this before it gets another one.
	void ReleaseModel();
	void InitTagArray();
	void GetTagPos(QVec3& out, const char* tag, bool fromModel);
	void GetTagOrient(QEuler& out, const char* tag, bool fromModel);
	CEntity* UpdateOwnerChain();
	void ReadModelParts();
	i32 GetModelCount();
	const char* GetModelNameOf(i32 animation);
	i32 GetModelIndex() { return i32(channels[0].animation); }
	const char* GetModelName() { return GetModelNameOf(GetModelIndex()); }

	// --- Geometry and sight ---
	void SetLocalBox(const BBox& box);
	// Only writes the place. Use it when the place is already known to be right, as for physics and models of the level.
	// SetOrigin also finds the room and takes the body along.
	void PutAt(const QVec3& position, const QEuler& euler, const BBox& box);
	// Call this when place, size, model or flags have changed. The world box is computed again when it is next needed.
	void DropWorldBox();
	// For a move after which the world box must stay valid.
	void RenewTraceBox();
	BBox* GetWorldBoxCached() { return (m_dwState & ESB_WORLD_BOX_VALID) ? &m_WorldBox : GetWorldBox(); }
	// For triggers and the like: on a server, players reach farther than their bodies.
	bool Touches(const BBox& area);
	// Whether it is alive and in that area. Who is hidden for a scene is still there.
	bool IsPresentIn(const BBox& area) { return !(m_dwState & (ESB_DYING | ESB_DELETED)) && Touches(area); }
	// Encloses the model's box at every possible angle. Needs a model object.
	BBox GetModelReach();
	// Updates m_vModelOrigin and m_mModelAxes from the model's place. Needs a model object.
	void UpdateModelAxes();
	f32 GetDistanceTo(i32 entityIndex);
	// The result of GetNearestNode, which is computed once in an AI frame.
	TNavNode* GetNearestNodeCached();
	void OccupyNodes();
	f32 GetDirAngle(i32 target, f32 yawOffset);
	bool IsLookOn(i32 target, i32 angle, i32 distance, bool trace);
	bool IsTracedTo(i32 target, f32 maxDistance, f32 halfSize);

	// --- Operations of the event handlers ---
	void PlaySound(i32 channel, i32 sound);
	void SendEffect(i32 code, i32 value);
	void SendEffectTo(i32 client, i32 code) const;
	void SetAnim(const char* name, i32 channel);
	// Starts the animation with this number, or pauses. The control word is that of IModel::SetAnimation.
	void AnimControl(i32 animation, u32 control);
	void SetHidden(bool hide) { SetBits(dwRenderFlags, ERF_DRAWN, !hide); }
	void SetFlags(bool set, u32 bits);
	// Sets EF_HIDDEN, and tells the triggers that the entity stands in.
	void HideInPlace(bool hide);
	void SetPosition(const QVec3& position, const QEuler& euler, i32 roomNumber);
	void SetLoopTimer(TMoment time);
	void Bleed(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker);
	void SpawnBlood(const QVec3& direction, const QVec3& position, u8 kind, i32 attacker);
	void SpawnBloodPool(const QVec3& position, bool large);

	// What is asked of every entity for every client stands here, beside the state that is sent: so the rest of the entity need not be
	// fetched from memory.
	u32 m_dwType = 0;
	u32 m_dwState = ESB_ROOM_NOT_TRACKED;
	TMoment m_dwDeleteTime = NEVER;
	i32 m_nClientStamps = 0;
	i32* m_pClientStamps = nullptr; // frames in which each client was sent the entity last
	CEntity* m_pRoomNext = nullptr;
	i32 m_OwnStamps[16]; // where these lie, unless there are more clients

	CScriptVars* m_pVars = nullptr;
	char* m_pszName = nullptr;
	TMoment m_dwLastUpdate;
	i32 m_nFrameMs = 0;
	f32 m_fFrameTime = 0;
	TMoment m_nLocalClockBase;     // the entity's own time; stands still while it is frozen
	i32 m_nFrozenLocalTime = 0;    // time spent frozen
	TMoment m_dwLoopTimer = NEVER; // when the looping sound stops
	IModel* m_pModel = nullptr;
	QVec3 m_vPushVelocity;
	f32 m_fMass = 0;
	f32 m_fHealth = 100;
	f32 m_fFov = 60;
	EntityUid m_nUID = EntityUid::None;
	QVec3 m_vSignalPoint{-9999, -9999, -9999};
	f64 m_fNextWakeSignal = 0;
	f64 m_fLastBleedTime = 0;
	QVec3 m_vVelocity;
	f32 m_fInnerRadius = 0;
	u32 m_dwState2 = 0;
	BBox m_WorldBox;
	f32 m_vWorldBoxPadded[8] = {};
	QVec3 m_vWorldCenter;
	f32 m_fWorldRadius = 0;
	f32 m_qBoneController[2][4] = {{0, 0, 0, 1}, {0, 0, 0, 1}};
	u32 m_dwScriptCallbacks = 0;
	QVec3 m_vSaved;                     // where the nearest node was last searched for
	TNavNode* m_pNearestNode = nullptr; // result of that search
	i32 m_nNearestNodeStamp = 0;
	TAnimChannelState m_PushedChannels[2];
	TClientRecord* m_pClientRecord = nullptr;
	TEntityRef m_nGroundEntity; // shooter, launcher or ground; traces with the skip flag ignore it
	QVec3 m_vViewOrigin;
	QEuler m_aViewAngles;
	i32 m_nGatherStamp = -1; // frame in which the pass last took the entity in
	CEntity* m_pUpdateLink = nullptr;
	CEntity* m_pModelLink = nullptr;
	i32 m_nWakeRecord = -1;
	i32 m_nBoxPlace = -1; // place in CEntityBoxes, while the entity is linked to a room
	CEntity* m_pTypeNext = nullptr;
	CEntity* m_pTypePrev = nullptr;
	TEntityRef m_Owner; // the entity of the level model's parent
	CEntity* m_pRoomPrev = nullptr;
	i32 m_nListRoom = -1;
	QVec3 m_vProbePoint; // the constructor sets it to the largest floats
	QVec3 m_mModelAxes[3];
	QVec3 m_vModelOrigin;
	BBox* m_pWorldBox = &m_WorldBox;
	i32 m_nSurface = 0; // collision bits, and the material id from bit 8 on
	i32 m_nStateMachineThread = -1;
	TEntityRef m_Link; // the entity that this one follows
	TShortString m_LinkTag;
	CTagArray* m_pTags = nullptr;
	i32 m_nTagStamp = -1;
	CEntity* m_pListNext[ROOM_LIST_COUNT] = {};
	CEntity* m_pListPrev[ROOM_LIST_COUNT] = {};
	u32 m_dwListMask = 0;
	char* m_pszPropertyText = nullptr;

protected:
	// For classes whose GetWorldBox isn't the local box at the origin: keeps the box for the rest of this frame.
	BBox* TakeWorldBox(const BBox& box);

	// --- Event handlers, in the order of their ids ---
	void EH_Test(CEvent* event);
	void EH_PlaySound(CEvent* event);
	void EH_SetEffect(CEvent* event);
	void EH_PrecacheSound(CEvent* event);
	void EH_BoundBox(CEvent* event);
	void EH_Loopsound(CEvent* event);
	void EH_Mass(CEvent* event);
	void EH_Healths(CEvent* event);
	void EH_Shoot(CEvent* event);
	void EH_SetVariable(CEvent* event);
	void EH_SetEntityName(CEvent* event);
	void EH_AddToDiary(CEvent* event);
	void EH_SetFX(CEvent* event);
	void EH_Hide(CEvent* event);
	void EH_Autorotate(CEvent* event);
	void EH_SetPhysicSurface(CEvent* event);
	void EH_TemplateScript(CEvent* event);
	void EH_Delete(CEvent* event);
	void EH_ShootableEntity(CEvent* event) { m_dwState |= ESB_SHOOTABLE; }
	void EH_TeleportPlayerToThis(CEvent* event);
	void EH_Bleed(CEvent* event);
	void EH_Explosion(CEvent* event);
	void EH_SetTexBits(CEvent* event);
	void EH_Pause(CEvent* event);
	void EH_SetAnim(CEvent* event);
	void EH_SetPosition(CEvent* event);
	void EH_SetUpdateInterval(CEvent* event);
	void EH_Solid(CEvent* event);
	void EH_MsgToLastActivator(CEvent* event);
	void EH_RadioToLastActivator(CEvent* event);
	void EH_Effect(CEvent* event);
	void EH_CastEffect(CEvent* event);
	void EH_CastEffectTag(CEvent* event);
	void EH_Unfreeze(CEvent* event);
	void EH_StopEffect(CEvent* event);
	void EH_LinkEntity(CEvent* event);
	void EH_HitEffect(CEvent* event);
	void EH_Teleport(CEvent* event);
	void EH_LuaEventUse(CEvent* event);
	void EH_SpawnBloodPool(CEvent* event) { SpawnBloodPool(origin, false); }
	void EH_RemoveMarks(CEvent* event);
	void EH_StopSpawnParticles(CEvent* event);
	void EH_AlwaysBlink(CEvent* event);
	void EH_SpawnTorpedo(CEvent* event);
	void EH_ChangeModel(CEvent* event);
	void EH_SetLuaSM(CEvent* event);
	void EH_SendLuaSMEvent(CEvent* event);
	void EH_NoRender(CEvent* event);
	void EH_DipictInHUD(CEvent* event);
	void EH_EnableShadow(CEvent* event);

private:
	// False without memory.
	bool MakeClientStamps(i32 count);
	void FreeClientStamps();
	void KeepChannels();
	void PoseModel();
	void EndJump();
	void TestRoomBox(const QVec3& previousOrigin);
	void DeriveVelocity(const QVec3& oldOrigin);
	void TraceWater(const QVec3& oldOrigin);
	CEntity* DropFromVehicle(i32 slot, const QMatrix4& place);
	void PrepareAnimation();
	void ArchiveName(CMedia& media);
	void RestoreModel();
	void ProlongRemoval();

	static const EventTable<CEntity> s_Events;
};

// On a server, players reach this much farther than their bodies when they touch triggers, doors and items.
BBox AddPlayerReach(const BBox& box);
