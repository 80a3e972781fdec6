// The base of the entities that the physics world moves.
#pragma once

#include <limits>

#include "game/core/attach_slots.h"
#include "game/core/bits.h"
#include "game/entities/entity.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/world/physic_base.h"

class CLinkLocker;
class CPhysicJoint;
class CTelekineticStorm;
struct PhysicExtinguisher;
struct PhysicPartSetup;
namespace physics {
struct dxBody;
struct dxGeom;
struct dxJoint;
struct dxSpace;
} // namespace physics

// A library joint that an object owns.
struct PhysicJointListNode {
	physics::dxJoint* joint;
	PhysicJointListNode* next;
};

// A joint entity that links an object.
struct PhysicJointHandler {
	TEntityRef joint;
	PhysicJointHandler* next;
};

// Debris that is crushed when it touches something below a height.
struct PhysicContactDamage {
	f32 height;
	i32 frame; // frame of the latest contact
};

// Bullets, ragdolls, items, grenades and all loose or breakable things derive from it. In memory its physics part comes
// first, followed by its entity part, so use casts to get from one to the other, never a void pointer. Derived classes make
// and destroy the shapes and usually the body. Without a body an object only handles its events.
//
// Moments are those of the game clock or, where mentioned, of the entity's own clock.
class CPhysic : public CPhysicBase, public CEntity {
public:
	CPhysic();
	~CPhysic() override;

	// --- Once for each level or frame ---
	// The pools of impact effects and of link records; at a level's start and before a load.
	static void InitializePhysicSounds();
	static void ExpireHitEffects();
	static void ForgetHitEffects();
	static void ClearGlobalLists();
	static void DrawDebugLines();
	// Saves the state that all objects of the level share.
	static void ArchiveGlobals(CMedia& media);
	static void ArchivePtr(CPhysic*& physic, CMedia& media);

	// --- The physics part. Classes override this as their bodies and shapes require ---
	bool ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
	              i32 surface2, physics::dxBody* otherBody) override;
	// Adds the object's own forces to a body of it, in every physics step while that is awake.
	virtual void OnBodyStep(physics::dxBody* body, f32 step);
	// Chooses the body that the entity follows; false when there is none of that number.
	virtual bool SelectBody(i32 limb) { return true; }
	// Makes the object a part of a breakable construction. Returns how many shapes it has added.
	virtual i32 BuildPhysic(const PhysicPartSetup& part);
	// Tells the construction the place of the part. Centre and frame are in game units, and the centre is the centre of
	// mass of all parts. Writes the resulting place to frame.
	virtual void SetConstructionFrame(const QVec3& centre, QMatrix4& frame);
	// The shapes have moved without the body.
	virtual void UpdateBounds();
	// The shape, or the space of shapes, that stands for the object.
	virtual physics::dxGeom* GetGeom() { return nullptr; }
	// Takes the shapes to the collision space of the room where the entity stands.
	virtual void UpdateRoomSpace();
	virtual bool EnablePhysic(); // false for a frozen body
	virtual void DisablePhysic();
	// One of the shapes overlaps another owner's object, and must not collide for a while.
	virtual void TempDisable(physics::dxGeom* geom) {}
	// Brings the entity to where its body is. True when the object had left its room and is gone.
	virtual bool UpdatePhysic();
	virtual void Hide(bool markFake); // freezes the body until Unhide
	// Reads the settings of one part of a physics system.
	virtual void ReadPartScript(CScript& script, i32 part);
	// The box under which navigation nodes are blocked.
	virtual void GetBounds(BBox& box);
	// The collision space of the entity's room, which the object uses from then on. Null while objects are
	// kept out of the rooms.
	virtual physics::dxSpace* LinkToRoom();
	virtual void UnlinkFromRoom();
	virtual void Destroy(); // destroys the whole construction, if it is part of one
	virtual bool IsRemoved() { return m_dwState & ESB_DELETED; }
	// Called when a storm picks the object up, and when it releases it. The result of the first is passed to the second.
	virtual u32 BeginCarry(CTelekineticStorm* storm);
	virtual void EndCarry(CTelekineticStorm* storm, u32 collideBits);
	virtual void QueryGeom(physics::dxGeom* geom) {}
	// Puts an object of a pool into the world, awake.
	virtual void SetTransform(const QVec3& position, const QVec3 rotation[3], i32 room);
	// Builds a hidden object from the settings of a model, for an item slot; it goes in front of a chain.
	virtual void InitModelPhysic(const char* model, i32 slot, const TEntityRef& next);
	virtual physics::dxBody* GetBodyByName(const char* name) { return m_pBody; }
	virtual physics::dxBody* GetBodyById(i32 geom) { return m_pBody; } // body of that shape (physic_ids.h)
	virtual bool Unhide();
	virtual bool IsEnabled();

	// --- The entity side ---
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void SetName(const char* name, bool flag) override;
	// Names a part of something: "table_leg" has the part name "leg".
	void SetName(const char* name, const char* partName);
	// Null for an object that isn't a named part.
	const char* GetPartName() const { return m_nPartName == -1 ? nullptr : m_pszName + m_nPartName; }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void RunInitServer(const TShortString& modelName) override;
	void PrepareDelete() override { ReleaseJointHandlers(); }
	void PrepareRemoval() override;
	void LeaveWorld(); // see CEntity::LeavePhysics
	// Call this for everything that leaves the world during the game. Otherwise objects asleep on it would stay in the air.
	static void WakeAround(const BBox& worldBox);
	void PreMove() override {}
	void PostMove() override { DestroyIfOutsideRoom(); }
	bool Move() override;
	void NotifyPositionJump(i32 frames) override;
	void FollowLink() override;
	i32 Update() override;
	void PostInitialize() override;
	void DebugDraw() override;
	bool IsDetached() override { return !(m_dwPhysicFlags & EPHF_CONSTRUCTIONPART); }
	bool IsRecentlyThrown() override { return m_dwCarryTime > GetGameTime(); }
	i32 AddLinkedToFramePass() override;
	void MarkFromMap() override { m_dwPhysicFlags |= EPHF_SCRIPTCREATED; }

	// --- Constructions ---
	void BindConstructionBody(physics::dxBody* body, bool isMaster);
	// Finds the object's place in its construction: true when it has become the master.
	bool JoinConstructionBody();
	// The object that a body belongs to; for a construction, its master. Null while the body has no user data.
	static CPhysic* GetOwner(physics::dxBody* body);
	// The physics object that an entity is, or that owns something in the physics library; null for others.
	static CPhysic* From(CEntity* entity) { return entity && (entity->m_dwType & ET_ODEPHYSIC) ? static_cast<CPhysic*>(entity) : nullptr; }
	static CPhysic* FromOwner(const CPhysicBase* owner) {
		return owner && owner->m_nKind == POK_PHYSIC ? static_cast<CPhysic*>(owner->m_pOwner) : nullptr;
	}
	// A construction's master, which its other parts follow.
	bool IsMaster() const { return (m_dwPhysicFlags & EPHF_MASTER) && (m_dwPhysicFlags & EPHF_CONSTRUCTIONPART); }
	// The next object of the chain that this one belongs to.
	CPhysic* GetLinkedPhysic() { return From(m_NextPart.Get()); }
	// Takes the next object out of the chain.
	void RelinkToLinked();

	// How heavy the object counts when it hits a creature.
	f32 GetDamageMass() const { return m_fDamageMass < 0 ? m_fMass : m_fDamageMass; }

	// --- Joints to other objects ---
	void AddJointHandler(CPhysicJoint* joint, bool isLocking);
	// The joint that holds the object fast, or null.
	CPhysicJoint* GetLockerEntity();
	void ReleaseJointHandlers();
	// For parts of a physics system: which joint entities of the level link them.
	void ReadJointedBy(CScript& script);

	// --- Others ask ---
	bool IsBlockingNode();
	u32 GetDebugColor();

	// Both parts have a member of this name; here it means the entity's.
	using CEntity::m_nSurface;

	physics::dxBody* m_pBody = nullptr;
	PhysicJointListNode* m_pLibraryJoints = nullptr;
	u32 m_dwPhysicFlags = EPHF_ENABLED | EPHF_MOVED | EPHF_FIRSTUPDATE | EPHF_MODELOFFSET | EPHF_SHOOTABLE;
	u32 m_dwPhysicFlags2 = EPHF2_PUT;
	QVec3 m_vModelOffset;           // from the body to the model, in the body's frame
	TMoment m_dwSleepTime;          // when an awake object is put to sleep; long ago for never
	TMoment m_dwDetachTime = NEVER; // own time at which a part that broke off goes
	i32 m_nDestructionEffect = -1;
	i32 m_nFirstEffect = -1;                            // instead of the first destruction
	TMoment m_dwBurnEnd = NEVER;                        // own time; NEVER doesn't burn
	i32 m_nDetachSpread = -1;                           // about how long a part stays after it broke off; -1 for good
	i32 m_nFlameDuration = 5000;                        // 0 can't burn
	f32 m_fOverForce = std::numeric_limits<f32>::max(); // impulse that breaks the object's joints
	f32 m_fDamageMass = -1;                             // below 0: not set
	CTelekineticStorm* m_pStorm = nullptr;              // that carries the object
	TMoment m_dwCarryTime;                              // the object counts as thrown until then
	PhysicContactDamage* m_pContactDamage = nullptr;
	PhysicExtinguisher* m_pExtinguisher = nullptr;
	i32 m_nFirstBurnTime = 0;
	f32 m_fStormLift = 1; // how the storm's force swings
	f32 m_fStormSwirl = 0.01f;
	f32 m_fSplashKickMass = 1; // factors of pushes
	f32 m_fBulletKickMass = 1;
	TMoment m_dwLastContact = NEVER; // last one in the present series of impacts
	TMoment m_dwFirstContact = NEVER;
	i32 m_nAttachSlot = eAttSlotTotal;    // the item slot of its holder's model
	CLinkLocker* m_pNodeLocker = nullptr; // used by objects that block navigation nodes
	PhysicJointHandler* m_pJointHandlers = nullptr;
	PhysicJointHandler* m_pLockingJoint = nullptr;
	QVec3 m_vPullTarget; // metres
	f64 m_fPullEnd = 0;  // seconds of the game clock
	physics::dxBody* m_pPullBody = nullptr;
	TEntityRef m_NextPart;       // next part of the construction, or next item of its holder
	TMoment m_dwNextImpact;      // no impact effect before
	f32 m_vImpactNormal[4] = {}; // the hardest hit that still has to be shown as an effect
	i32 m_nImpactSurface1 = 0;   // and the materials that met
	i32 m_nImpactSurface2 = 0;
	i32 m_nPartName = -1; // offset within the entity's name

	static u32 s_nLastPart;      // unique id of the part that was built last
	static bool s_bNoRoomSpaces; // objects that are built now stay out of the rooms' spaces

protected:
	// For objects of several shapes: whether these may have moved since the last call. A sleeping object only needs one update.
	bool NeedsShapeUpdate();

	// --- Event handlers, in the order of the table ---
	void EH_PushPhysics(CEvent* event);
	void EH_PullPhysics(CEvent* event);
	void EH_LoadPhysicFile(CEvent* event) {}
	void EH_ApplyForcePhysics(CEvent* event) {}
	void EH_Delete(CEvent* event) { Destroy(); }
	void EH_DisablePhysic(CEvent* event);
	void EH_EnablePhysic(CEvent* event);
	void EH_Healths(CEvent* event) {}
	void EH_PhysicHealths(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_Hide(CEvent* event);
	void EH_SetPosition(CEvent* event);
	void EH_Teleport(CEvent* event);
	void EH_MoveablePhysic(CEvent* event);
	void EH_ShootableEntity(CEvent* event);
	void EH_EnableLuaCallback(CEvent* event) { m_dwPhysicFlags |= EPHF_LUACALLBACK; }
	void EH_DetachTimer(CEvent* event);
	void EH_PhysicFlameSettings(CEvent* event);
	void EH_Flame(CEvent* event);
	void EH_PhysicControlDestruction(CEvent* event);
	void EH_PhysicControlTouchScanners(CEvent* event);
	void EH_Blink(CEvent* event);
	void EH_JointOverForce(CEvent* event);
	void EH_Mass(CEvent* event);
	void EH_ContactDamage(CEvent* event);
	void EH_Extinguisher(CEvent* event);
	void EH_FirstEffect(CEvent* event);
	void EH_Active(CEvent* event) { EnablePhysic(); }
	void EH_NoStorm(CEvent* event) { m_dwPhysicFlags |= EPHF_NOSTORM; }
	void EH_NoVelLimit(CEvent* event);
	void EH_KickMass(CEvent* event);
	void EH_FullLockNode(CEvent* event);
	void EH_OnlyForcedPush(CEvent* event) { m_dwPhysicFlags |= EPHF_ONLYFORCEDPUSH; }
	void EH_ClearCollideBits(CEvent* event);

	// For objects that are reused: clears their history, wakes the body, and stops everything that moved it.
	void BeginLife();
	// Places the body, awake and at rest.
	void PutBody(const QVec3& position, const QVec3 rotation[3]);
	bool CanBePlaced();
	bool TakeBodyAlong();
	void PutIntoRoomSpace(physics::dxGeom* geom);
	physics::dxSpace* GetRoomSpace();
	bool DestroyIfOutsideRoom();
	// False when all events are in use. The caller must then try again.
	bool PostToSelf(i32 event);
	// For the end of an object. The body of a construction goes with its master, and the parts that still
	// hang on it go, too.
	void DestroyBody();
	// The part of an update that also runs for objects that only physics has woken.
	void UpdateCore();
	// False when the first effect came instead of the end.
	bool DestroyByDamage();
	void BecomeItem(); // for objects of item slots and pools: it collides as loose items do

private:
	static const EventTable<CPhysic> s_Events;

	TMoment GetLocalTime() const { return m_nLocalClockBase; }
	void SetPhysicFlags(u32 bits, bool on) { SetBits(m_dwPhysicFlags, bits, on); }
	void SetShootable(bool on) { SetBits(m_dwState, ESB_SHOOTABLE, on); }
	const char* GetModelNameOr(const char* other) const;
	void ApplyVelocityLimit();
	bool PostDamage(f32 damage, i32 mod);

	// --- Update ---
	void UpdateThrust();
	void UpdateBurning();
	void UpdateContactDamage();
	void UpdateDetached();
	void UpdateSleep();
	void UpdateForceField();
	void UpdateNodeLock();
	void LockNodes();
	bool IsHiddenObject() const { return (m_dwPhysicFlags & EPHF_HIDDEN) || (dwFlags & EF_HIDDEN); }

	// --- Forces ---
	void AddPullForce();
	void AddFieldForce(physics::dxBody* body, f32 step);
	void AddStormForce(physics::dxBody* body, f32 step);

	// --- Damage ---
	void SendImpactEffect();
	bool IsSilent(TMoment now);
	void StopEffect(i32 effect);
	// About that long, give or take a half.
	static i32 SpreadTime(i32 time);
	void SetBurnTime(i32 time);
	void SetOnFire(i32 time, bool ignites);
	void Ignite(i32 time);
	void StartExtinguisher(const QVec3& hit, const QVec3& source);

	// --- Pushes ---
	void BreakJoints();
	bool CopyEventToMaster(CEvent* event);
	void ShowObject(bool show);

	// --- Constructions and rooms ---
	void PollConstruction();
	void ChangeBody(physics::dxBody* body);
	void CatchUpWithBody();
	void BreakAway(physics::dxBody* body);
	bool Settle(physics::dxSpace* construction);
	void FollowMaster(CPhysic* master);
	void ApplyPartRules();
	void ApplyFreeRules();
	void DeleteJointHandlers();

	// --- Saving ---
	void ArchiveJoints(CMedia& media);
	void SaveHandlers(CMedia& media);
	void LoadHandlers(CMedia& media);
	void ArchiveStorm(CMedia& media);
	void FinishLoading();
	void ForgetImpact();

	// Calls visit(part) for the objects behind this one in its chain. A damaged chain ends, too.
	template <class Visit>
	void ForEachLinked(Visit visit) {
		i32 left = MAX_ENTITIES;
		for (CPhysic* part = GetLinkedPhysic(); part && left-- > 0; part = part->GetLinkedPhysic()) {
			visit(*part);
		}
	}
};
