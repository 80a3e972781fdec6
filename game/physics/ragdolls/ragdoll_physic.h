// A limp body: one rigid body for each bone with shapes, and joints between them.
#pragma once

#include "engine/math/matrix.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/physic_geom_record.h"

class CHitZoneSet;
class PhysicCompositeObject;
class PhysicSystemBody;
class PhysicSystemScript;
struct CPhysicLink;
namespace physics {
struct dMass;
}

struct RagdollLimb {
	physics::dxBody* pBody = nullptr; // null when another limb carries the shapes
	PhysicGeomRecord* pGeoms = nullptr;
	i32 nGeoms = 0;
	QEuler vAngles;
	i32 nBone = -1; // tag of the model
	physics::dxBody* pCarrierBody = nullptr;
	QVec3 vOffset; // from the joint to the body, in the body's frame
	i32 nParent = -1;
	// The angles that clients are sent, and the frame to which they belong.
	u8 sentAngles[3] = {};
	u32 nSentFrame = ~0u;

	physics::dxBody* GetBody() const { return pBody ? pBody : pCarrierBody; }
	// Whether the limb is a single capsule. Its body is then aligned with the capsule, not with the bone.
	bool IsSingleCapsule() const { return pBody && nGeoms == 1 && (pGeoms->kind == PSH_CAPSULE || pGeoms->kind == PSH_CAPSULE_FROM_BOX); }
};

enum RagdollFlags : u32 {
	RDF_LINKED = 0x1,     // belongs to a living creature that lies knocked down
	RDF_BLOOD_POOL = 0x2, // has left one
	RDF_CANDIDATE = 0x4,  // a crowded room may remove it
	RDF_REMOVED = 0x8,    // is being removed, and wakes objects that lie on it
	RDF_REUSED = 0x10,    // a player's: it is put away instead of deleted
};

// A ragdoll begins in one of these ways:
//   - Init makes the body of a creature, which keeps it hidden until it falls (CreateFromActor, CreateForPlayer);
//   - the level contains a corpse, with a description among its settings;
//   - LoadModel makes a splinter, which is linked to its creature in a chain.
// The body of a dead creature takes over its place in the entity table, and owns the creature.
class CRagdollPhysic : public CPhysic {
public:
	static constexpr i32 MOST_LIMBS = 1024;
	static constexpr i32 SURFACE = 0xC44; // flesh, which walkers pass

	CRagdollPhysic();
	~CRagdollPhysic() override;

	// --- Limbs. Null when the argument isn't one of them ---
	// The body that moves a limb, either its own or another limb's.
	physics::dxBody* GetLimbBone(i32 limb) const { return limb < 0 || limb >= m_nLimbs ? nullptr : m_pLimbs[limb].GetBody(); }
	// The body of the limb that follows that bone.
	physics::dxBody* FindLimb(i32 bone) const;
	// The place of the head, or the centre of the whole when there is none.
	void GetLimbPosition(QVec3& out) const;
	bool FindLimbOfGeom(const physics::dxGeom* geom, i32& limb, i32& shape) const;
	// The shape of an attached item.
	const PhysicGeomRecord* FindShapeByName(const char* name, i32* limb) const;
	// The axes of the bone in the world.
	QMatrix3 GetLimbAxes(const RagdollLimb& limb) const;

	// --- Making it ---
	// Makes the limp body of a creature, which keeps it, inactive, for its death.
	void Init(const char* description, CEntity* creature);
	// Without a name, it takes the description that has the ragdoll's own name. Call it once for each ragdoll.
	void LoadRagdollInfo(const char* name, bool enabled, bool standalone, CEntity* creature);
	static i32 GetLimbSpace(const char* bone);

	// --- Letting it fall ---
	// The creature dies, or lies knocked down and stays alive. Set reuse if it lies already.
	void CreateFromActor(CMonster* creature, bool dying, bool reuse);
	// A player's ragdolls are made in advance, and have their own places in the table.
	void CreateForPlayer(CMonster* player);
	// Called when the creature that lies knocked down has died.
	void CreateForMonster();
	// Puts every limb where the skeleton has its bone.
	void PoseFromSkeleton(const QVec3& velocity);
	// A push that waits until the body is released. The rest of the chain gets it, too.
	void AddImpulse(const QVec3& start, const QVec3& end, f32 length, f32 strength, bool directed);
	// Forgets the pushes that wait.
	void ClearImpulses();
	// Pushes that miss all limbs are applied according to their height in the creature's box. Returns the number of pushes.
	i32 ApplyImpulses(const BBox& creatureBox);

	// --- Taking it back ---
	bool IsParked() const { return m_dwPhysicFlags & EPHF_HIDDEN; }
	void Deactivate();
	// The creature gets up.
	void ReleaseLink(i32 fromRoom);
	// The creature goes its own way, or is gone.
	void ClearLink(const CMonster* creature);

	// --- Splinters hang in a chain ---
	CRagdollPhysic* AppendToChain(i32 depth); // null when the chain is full
	void LoadModel(const char* model);
	void RemoveChain(); // this one and all behind it
	// All fly away from the point.
	void ReleaseChain(const QVec3& point, CMonster& creature);

	// --- Pose ---
	// Refreshes where the limbs' shapes stand; needed when m_nBonesFrame is older than the frame.
	void UpdateBones();
	bool SyncFromBodies();
	// Turns the bones of a model like the limbs.
	void TurnBones(IModel& model) const;

	// --- The entity side ---
	void Archive(CMedia& media) override;
	void ArchiveIdentity(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CPhysic>(this, event, keep); }
	bool IsDying() override { return true; }
	f32 GetRemovalScore(CEntity* viewer, bool overcrowded) override;
	void RequestRemoval() override;
	void SetName(const char* name, bool flag) override { CEntity::SetName(name, flag); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 GetExtraClientData(void** data, bool full) override;
	void PrepareDelete() override;
	bool Move() override;
	void OnBodyStep(physics::dxBody* body, f32 step) override;
	i32 Update() override;
	void PreUpdate() override;
	void DebugDraw() override;
	CMonster* GetMonster() override { return m_pMonster; }
	CEntity* GetTableEntity() override;
	i32 AddLinkedToFramePass() override { return 0; }
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_WorldBox; }
	void OnRoomChange(i32 oldRoom, i32 newRoom) override;

	// --- The physics side ---
	bool ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
	              i32 surface2, physics::dxBody* otherBody) override;
	bool SelectBody(i32 limb) override;
	physics::dxGeom* GetGeom() override;
	bool EnablePhysic() override;
	void DisablePhysic() override;
	void TempDisable(physics::dxGeom* geom) override;
	void Hide(bool markFake) override;
	bool Unhide() override;
	void Destroy() override;
	physics::dxBody* GetBodyByName(const char* name) override;
	physics::dxBody* GetBodyById(i32 geom) override;
	bool IsEnabled() override;

	RagdollLimb* m_pLimbs = nullptr;
	i32 m_nLimbs = 0;
	physics::dxSpace* m_pSpace = nullptr; // holds the five below
	i32 m_nBonesFrame = -1;
	u32 m_dwSendMask = 0;               // RagdollSendMask
	f32 m_fSendAllUntil = 0;            // seconds of the game clock
	CMonster* m_pMonster = nullptr;     // whose body it is; owned when dead
	CPhysicLink* m_pImpulses = nullptr; // the latest first
	i32 m_nHeadLimb = 0;
	i32 m_nSpineLimb = 0;
	TEntityRef m_NextRagdoll; // next ragdoll of the chain
	char* m_pszInfoName = nullptr;
	u32 m_dwRagdollFlags = 0;
	TMoment m_dwRemoveTime = NEVER;          // on the game clock, like the next two
	TEntityRef m_LinkedEntity;               // the creature that owns the ragdoll
	TMoment m_dwDoorRemoveTime = NEVER;      // when it goes out of the door's way
	TMoment m_dwDoorFreeTime = NEVER;        // when the door is told not to wait
	physics::dxSpace* m_pLimbSpaces[5] = {}; // RagdollSpace
	CHitZoneSet* m_pHitZones = nullptr;

private:
	static const EventTable<CRagdollPhysic> s_Events;

	void EH_LoadPhysicFile(CEvent* event);
	void EH_PushPhysics(CEvent* event);
	void EH_RoomEnabled(CEvent* event);
	void EH_SetAnim(CEvent* event);
	void EH_Hide(CEvent* event);
	void EH_InflictDamage(CEvent* event);

	template <class Visit>
	void ForEachBody(Visit visit) const {
		for (i32 i = 0; i < m_nLimbs; i++) {
			if (m_pLimbs[i].pBody) {
				visit(m_pLimbs[i].pBody);
			}
		}
	}
	CRagdollPhysic* GetNextRagdoll() const;
	// Away from the point, each limb with its share.
	f32 LimitPush(f32 force) const;
	void PushLimbsFrom(const QVec3& point, f32 strength);
	void LeaveRoomSpace();
	void DeleteLimbs();

	// --- Loading (ragdoll_load.cpp) ---
	void MakeSpaces(bool standalone);
	void BuildLimb(i32 limb, const PhysicSystemBody& record, const QMatrix4& frame, bool enabled);
	void BuildSingleShapeLimb(RagdollLimb& limb, const PhysicCompositeObject& shape, const QMatrix4& place, physics::dxSpace* space);
	void BuildMultiShapeLimb(RagdollLimb& limb, const PhysicSystemBody& record, const QMatrix4& place, physics::dxSpace* space);
	physics::dxGeom* MakeShape(PhysicGeomRecord& out, const PhysicCompositeObject& shape, physics::dxSpace* space, physics::dMass& mass,
	                           QMatrix3& turn);
	void FindBone(RagdollLimb& limb, const char* name);
	void CheckParents(const PhysicSystemScript& description);
	bool FindCarriers(const PhysicSystemScript& description);
	void ScaleMasses(f32 mass);
	bool MakeJoints(const PhysicSystemScript& description, const QMatrix4& frame);

	// --- Release (ragdoll_release.cpp) ---
	void TakeAppearance(CMonster& creature);
	void TakeChannels(const CMonster& creature);
	void TakeBelongings();
	void ReadBones();
	void ReadModelBones();
	void PlaceLimbs(const QVec3& velocity);
	void FreeLimbs();
	void Activate();
	void CatchFireFrom(CMonster& creature);
	void PlayDefault();
	void EndRelease();
	bool FlyOff(const QVec3& point, const QVec3& corner, CMonster& creature); // false without room for it

	// --- Frame (ragdoll_update.cpp) ---
	bool m_bPosedAtRest = false; // in the last update; its model lies as then
	bool m_bSkipsPose = false;   // in the present one
	bool LiesInDoorway();
	void UpdateDoorAreas();
	bool MayBeSeen();
	void UpdateDoorRemoval();
	void UpdateDoorFreeing();

	// --- Saving (ragdoll_archive.cpp) ---
	void ArchiveLimbs(CMedia& media, u32 count);
	void ArchiveCreature(CMedia& media);
	void ArchiveImpulses(CMedia& media);
	void ArchiveChain(CMedia& media);
	void ArchiveHitZones(CMedia& media);
	void JoinCarriedShapes();
};

enum RagdollSendMask : u32 { RSM_BONES = 1, RSM_ANGLES = 2 };

// How creatures show their pose to the clients: records with a kind and a length in front. The ragdoll's buffer has
// room for those of its creature behind it.
enum PoseRecordKind : u16 {
	PRK_ANGLES = 1,
	PRK_BONES = 2,
	PRK_FIXED = 4,
	PRK_LINKED = 6,
	PRK_FIRST_CHANNEL = 7,
	PRK_SECOND_CHANNEL = 8,
	PRK_EVEN_ANGLES = 9,
	PRK_ODD_ANGLES = 10
};
