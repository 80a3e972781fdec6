// The body of a creature. The physics world moves it as the creature wishes.
//
// They exchange information once in a frame. In its own update the creature takes over the new place of its body
// (FetchMove), writes its wishes into the fields below and calls OnMove. When all entities have run, Update checks what the
// body stands on, and adjusts the joint that drives it through the following physics steps.
#pragma once

#include "engine/math/matrix.h"
#include "game/core/moment.h"
#include "game/entities/entity_ref.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/shadows/shadow_values.h"

struct TraceRequest;
struct TraceResult;
namespace physics {
struct dxGeom;
}

// Bits of m_dwContacts.
enum ShadowContacts : u32 {
	SHC_ON_GROUND = 0x1,
	SHC_AIRBORNE = 0x2,
	SHC_ON_PHYSIC = 0x4, // the ground is a physics object
	SHC_LADDER = 0x8,
	SHC_MAY_JUMP = 0x10,
	SHC_WEAK_CONTROL = 0x20, // is in the air
	SHC_ON_LIFT = 0x40
};

// Bits of m_dwState.
enum ShadowState : u32 {
	SHS_KEEP_AWAKE = 0x1,      // set by the creature, for one frame
	SHS_LADDER_CAUGHT = 0x2,   // caught in the air
	SHS_LEFT_LADDER = 0x4,     // by jumping: it can't catch a ladder again until it has landed
	SHS_JUMPING = 0x8,         // until it no longer wishes to jump
	SHS_DUCKED = 0x10,         // the capsule is low
	SHS_DUCK_REQUEST = 0x20,   // the creature wishes to duck
	SHS_JUMPED = 0x40,         // in this frame
	SHS_HARD_LANDING = 0x80,   // in this frame
	SHS_GROUND_RECENT = 0x100, // touched the ground a moment ago
	SHS_YIELDS = 0x2000,       // set by an actor, for one frame: walks through players and furniture, instead of pushing them
	SHS_SQUEEZES = 0x4000      // in the same way: walks through furniture even if he stands on some
};

enum ShadowSwitches : u32 {
	SHS_COLLIDES = 0x200,
	SHS_PHYSIC = 0x400,
	SHS_ENLARGED = 0x800,
	SHS_FLIES = 0x1000 // has jumped or been thrown, and has not landed yet
};

class CMonsterShadow : public CPhysicShadow {
public:
	CMonsterShadow();
	~CMonsterShadow() override;

	// Binds the shadow to its creature and builds the body; nothing when it is bound already.
	void CreatePhysic(CEntity* entity);
	// Fits the capsule into the creature's box.
	void UpdateCapsule(bool setMass);
	void SetMoveFlag(bool duck);
	void DuckWhereLow(); // for a creature that was put where it may not have room to stand
	// Brings m_vOrigin and m_vVelocity to where the creature is now.
	void FetchMove();
	// For one frame: the straight way on which a soldier's mind leads him. His body won't step off an edge beside it.
	void SetWay(const QVec3& from, const QVec3& to);
	// Whether he stands on other ground than this lift, which he touches.
	bool StandsBeside(const CEntity& lift) const;
	// How fast the lift on which he stands moves up, in units a second; below 0 it sinks.
	f32 GetLiftRise() const;
	// Whether he stands on a boat or wagon that drives. One that lies at its quay may still rock.
	bool IsUnderWay() const;
	// Kicks the body, in the mode in which the creature walks.
	void AddVelocity(const QVec3& change);
	// The angles that a passenger has by his vehicle; null for others.
	const QEuler* GetPassengerData() const;
	// What the creature follows or rides; null when that is gone.
	CEntity* GetLinkedEntity();

	void Archive(CMedia& media) override;
	void ArchiveMoment(CMedia& media); // see CMonster::ArchiveMoments
	void Update(CEntity* entity, CPhysicGeom* contact) override;
	void OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) override;
	void SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) override;
	void DestroyPhysic() override;
	void DebugDraw() override;
	// Accepts MSJM_CREW, MSJM_POSITION, MSJM_EXACT and MSJM_XZFIXING. For the first two, the point refers to the creature's
	// origin; otherwise to the centre of its body.
	void SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) override;
	// Takes MSJM_MOVEDBYENTITY and the three kinds of passengers.
	void SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) override;
	// Takes free movement, dead, gib and freeze; ground movement only from another mode than the ladder.
	void SetMoveMode(i32 mode) override;
	void EnablePhysic() override;
	void DisablePhysic() override;
	void SetCollide(bool on) override;
	bool IsCollide() override { return m_dwState & SHS_COLLIDES; }
	void SetTemplate(const char* name) override;
	bool IsBound() override { return m_pEntity != nullptr; }
	bool UsesRoomSpace() override { return true; }

	// --- The creature's wishes. Directions have length 1, and speeds are in units a second ---
	QVec3 m_vMoveDir{1, 0, 0};
	f32 m_fMoveSpeed = 0;
	QVec3 m_vSideDir{1, 0, 0};
	f32 m_fSideSpeed = 0;
	QVec3 m_vFreeDir{1, 0, 0}; // for free movement
	f32 m_fFreeSpeed = 0;
	f32 m_fJump = 0;        // above 0: jump, or climb up; below 0: climb down
	i32 m_nCommandWord = 0; // of the player's command, which only he uses
	bool m_bLeaveLadder = false;
	bool m_bBodyActorFlag = false; // whether the physics library takes the body for an actor that moves by itself
	bool m_bCanClimb = false;
	bool m_bDriveByDirection = false; // for one frame: along the line through m_vDrivePoint
	QVec3 m_vDriveDir;
	QVec3 m_vDrivePoint;
	bool m_bHasWay = false; // see SetWay
	QVec3 m_vWayStart;
	QVec3 m_vWayEnd;
	QVec3 m_vShiftTarget; // target distance between the creature and its body

	// --- What the last update found ---
	u32 m_dwContacts = 0;                     // ShadowContacts
	physics::dxBody* m_pGroundBody = nullptr; // only valid in the frame of its update, like the next one
	u32 m_dwPrevContacts = 0;
	physics::dxBody* m_pPrevGroundBody = nullptr;

	TShortString m_sTemplateName;
	MonsterShadowValues m_Template;

	// --- Ground and ladder ---
	i32 m_nSurface = 0; // under the feet, or of the ladder
	TEntityRef m_nGroundEntity;
	QVec3 m_vGroundNormal{0, 1, 0};
	i32 m_nGroundId = -1; // the body that the capsule touched last, as saved by physics
	f32 m_fMaxSlopeCos;   // for the steepest ground that it can walk on
	QVec3 m_vLastGroundOrigin;
	QVec3 m_vLadderCentre;
	QVec3 m_vLadderDir;       // level, into the ladder
	f32 m_fClimbVertical = 0; // these two are -1, 0 or 1
	f32 m_fClimbSide = 0;
	QVec3 m_vLadderFoot; // start of the climb, or where it would end
	QVec3 m_vLadderPull; // towards a ladder that is caught in the air
	QVec3 m_vLiftContact;
	f32 m_fLiftHeight = 0; // height of the floor on which the creature stands, above the origin of the lift
	TEntityRef m_nLift;    // the last one, and where it was then
	QVec3 m_vLiftOrigin;
	QVec3 m_vLiftSpeed; // level, in units a second; zero on other ground, kept in the air

	// --- Game times in milliseconds, to be compared as differences ---
	TMoment m_nGroundTime;      // time of the last touch
	TMoment m_nGroundStartTime; // since when it has been on the present ground; long ago in the air
	TMoment m_nPlacedTime;      // when somebody put the creature here
	TMoment m_nJumpTime;        // long ago in the air
	QVec3 m_vShift;             // follows m_vShiftTarget
	TMoment m_nAirStartTime = NEVER;
	TMoment m_nLandTime = NEVER; // when a landing will be judged
	TMoment m_nLadderDropTime;
	TMoment m_nInputUntil; // the creature counts as steering until then

	// --- Motion ---
	f32 m_fLastSpeed = 0;
	f32 m_fLandingImpact = 0;                // change of speed by a hard landing in this frame
	f32 m_vAirVelocity[4] = {};              // velocity of the body in flight, in metres
	u32 m_dwState = SHS_COLLIDES;            // ShadowState and ShadowSwitches
	physics::dxGeom* m_pGeom = nullptr;      // the capsule
	TEntityRef m_LinkedEntity;               // the entity that it follows or rides
	QVec3 m_vTarget;                         // for the middle of the body
	f32 m_fTargetSpeed = 0;                  // below 0: at once
	f32 m_vLastBodyPos[4] = {};              // in metres
	QMatrix4 m_mPassenger = IDENTITY_MATRIX; // the creature's place on the entity that it rides
	QEuler m_PassengerAngles;
	u32 m_dwCollideMask = 0; // GeomCategory
	CEntity* m_pEntity = nullptr;

private:
	// --- The body (monster_shadow.cpp) ---
	void BuildBody();
	void BuildJoint();
	u32 ChooseCollideMask() const;
	void CopyTemplate();
	QVec3 GetBodyPosition() const;
	void PlaceBody(const QVec3& position);

	// --- Saving (monster_shadow_archive.cpp) ---
	void ArchiveWishes(CMedia& media);
	void ArchiveGround(CMedia& media);
	void ArchiveMotion(CMedia& media);

	// --- The update (monster_shadow_update.cpp) ---
	void LeaveSpace(CPhysicGeom* contact);
	void HoldToGround();
	bool IsTouchingGround() const;
	void SlowPushedOut(const CPhysicGeom& contact);
	void SmoothShift();
	void Report();
	u32 GetYieldedMask() const;
	void UpdateActorFilter();
	void UpdatePlayerFilter();
	void TrackGround();
	void TestFallDistance() const;
	QVec3 GetGroundSpeed() const;
	bool StandsOnCreature() const;
	void UpdateSleep();
	void UpdateCrouch();
	void ChangeCrouch(bool ducks);
	void ReshapeCapsule();
	bool CanStandUp() const;
	void JudgeLanding();
	void PushFromShield();
	void Close();
	// Whether the mode moves the body to m_vTarget, and whether without a way in between.
	bool HasTarget() const;
	bool IsPlacedAtOnce() const { return HasTarget() && m_nMoveMode != MSJM_XZFIXING && m_fTargetSpeed < 0; }

	// --- The ground, and ladders in reach (monster_shadow_contacts.cpp) ---
	void UpdateContacts();
	void TestGroundBelow();
	CEntity* FindGroundEntity() const;
	void ProbeGround();
	bool IsTakingOff() const; // has jumped or been thrown up, but still counts as on the ground
	void RideObject();
	void StandOn(CEntity& ground, const TraceResult& hit);
	QVec3 GetTurningSpeed(CEntity& lift, f32 time) const;
	void RideAlong(CEntity& lift);
	void ProbeLadders();
	bool FaceLadder(const QVec3& facing, i32& surface);
	bool CatchLadder(const QVec3& facing, i32& surface);
	bool LearnLadderInAir(CEntity& ladder, const QVec3& facing);
	QVec3 GetFacing() const;

	// --- How it moves (monster_shadow_modes.cpp) ---
	void RefreshTarget();
	void DriveByMode();
	void StartJoint(u32 mode, f32 forceLimit);
	f32 GetPositioningForce() const;
	f32 GetGroundForce() const { return m_dwContacts & SHC_WEAK_CONTROL ? m_Template.jointvelfmin : m_Template.jointvelfmax; }
	// Not on a boat: the line stays behind it, and he would, too.
	bool IsDrivenAlongLine() const { return m_bDriveByDirection && m_vLiftSpeed == QVec3(); }
	QVec3 FindPlaceOnWay(const QVec3& place) const;
	bool StepsOffItsWay(const QVec3& velocity) const;
	void KeepOffEdges();
	void StayOnEdge(const CPhysicGeom& contact);
	void DriveToTarget();
	void DriveExactly();
	void DriveOnGround();
	void DriveAlongLine();
	void JumpAndRide();
	void RideLift();
	void UpdateLadderMode();
	QVec3 FindLadderFoot() const;
	void LeaveLadder();
	void DriveOnLadder();
	void JumpOffLadder();
	void PullToLadder();
	void Climb();
};
