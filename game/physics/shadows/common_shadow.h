// The solid presence of doors and custom objects.
#pragma once

#include "game/physics/shadows/following_shadow.h"

namespace physics {
struct dxSpace;
struct dMass;
} // namespace physics

// Pushes objects in the way of the moving entity. Entities that are attached to one another share the body of their root,
// which has a box for each of them. Nothing exists in the physics world until OptimizeLinked has run.
class CCommonShadow : public CFollowingShadow {
public:
	CCommonShadow();
	~CCommonShadow() override;

	// Builds the shadows of the whole level, once, after its entities are ready.
	static void OptimizeLinked();
	// Once; the entity keeps the shadow.
	void SetEntity(CEntity* entity);

	void Archive(CMedia& media) override;
	void Update(CEntity* entity, CPhysicGeom* contact) override;
	void DestroyPhysic() override;
	void DebugDraw() override;
	void SetTemplate(const char* name) override;
	bool IsBound() override { return m_pEntity != nullptr; }
	bool IsLift() override { return m_Template.lift; }

	enum Build : u32 {
		NOTHING = 0,
		MEMBER = 1, // its box is on the root's body
		SINGLE = 2,
		ROOT = 3,
		OWNS_BODY = 2 // bit of both that do
	};

	CEntity* m_pEntity = nullptr;
	u32 m_dwBuild = NOTHING;
	physics::dxSpace* m_pSpace = nullptr; // only in a root: the boxes of the group
	QMatrix4 m_mOffset;                   // only in a root: the entity's place relative to the body

private:
	void MakeBody();
	void MakeJoint();
	void BuildSingle();
	void BuildGroup(CCommonShadow* const* members, i32 count);
	void AddBox(physics::dxSpace* space, physics::dMass& total);
	void PlaceBox(const QMatrix4& fromWorld);
	void SetSingleMass();
	void ApplyTemplate();
	void ReleaseMembers();
};
