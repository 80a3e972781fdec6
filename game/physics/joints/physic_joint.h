// Joins two physics objects, or one and the world.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/joints/physic_joint_desc.h"
#include "game/physics/world/physic_base.h"

class CPhysic;
struct PhysicJointFrame;
namespace physics {
struct dxJoint;
}

// Its place in the level is the joint's. The objects name it in their own settings, and when all of them
// are there it makes the library joint. One that follows an animated model takes a single object along.
// Without the library joint there is no use for the entity, and it deletes itself.
class CPhysicJoint : public CPhysicBase, public CEntity {
public:
	CPhysicJoint();
	~CPhysicJoint() override;

	// Takes the entity out of the level, and its joints out of the physics world at once.
	void Delete();
	// The library is about to destroy a joint of this entity.
	void OnJointDestroyed(physics::dxJoint* joint);
	// The side of the joint, 1 or 2, that holds the construction's part with this name; otherwise 0.
	i32 GetLinkSide(const CPhysic& part) const;

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void PostInitialize() override;
	void DebugDraw() override;

	using CEntity::m_nSurface;

	PhysicJointDesc m_Desc; // body1 and body2 are the indices of the joined entities
	physics::dxJoint* m_pJoint = nullptr;
	physics::dxJoint* m_pSecondJoint = nullptr; // friction or motor of the first
	char* m_pszPart1 = nullptr;                 // bodies inside the entities; null for their main ones
	char* m_pszPart2 = nullptr;
	i32 m_nSwitchOffFrame = -1;
	PhysicJointFrame* m_pFrame = nullptr; // frame of a body that follows the model

private:
	static const EventTable<CPhysicJoint> s_Events;

	void EH_AddToTriggerList(CEvent* event);
	void EH_Delete(CEvent* event) { Delete(); }
	void EH_Active(CEvent* event);
	void EH_Loopsound(CEvent* event);
	void EH_CastEffect(CEvent* event);
	void EH_PlaySound(CEvent* event);

	// Whether its model moves, by an animation of its own or of its parents.
	bool FollowsModel() const;
	void TakeModelPlace();
	void ReadJointType(CScript& settings);
	void ReadParameters(CScript& settings);
	bool HasLinks();
	void ChooseType();
	void MakeJoint();
	void KeepBodyPlace();
	void LinkToPhysic(i32 entity);
	void DestroyJoints();
	void FollowModel();
	void MoveBody();
	void WakeBodies();
	CEntity* GetFirstLinked() const;
	const char* GetModelNameOr(const char* other) const;
};
