// The solid presence of doors and custom objects.
#pragma once

#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/shadows/shadow_values.h"

// Pushes what stands in the way of the moving entity. Entities that are fixed to one another share
// one body; nothing exists in the physics world before OptimizeLinked has run.
class CCommonShadow : public CPhysicShadow {
public:
	CCommonShadow();
	~CCommonShadow() override;

	// Builds the shadows of the whole level, once, after its entities are ready.
	static void OptimizeLinked();
	void SetEntity(CEntity* entity);

	void Archive(CMedia& media) override;
	void Update(CEntity* entity, CPhysicGeom* contact) override;
	void OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) override {}
	void SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) override {}
	void DestroyPhysic() override;
	void DebugDraw() override;
	void SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) override {}
	void SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) override {}
	void SetMoveMode(i32 mode) override {}
	void EnablePhysic() override {}
	void DisablePhysic() override {}
	void SetCollide(bool on) override {}
	bool IsCollide() override { return true; }
	void SetTemplate(const char* name) override;
	bool IsBound() override;
	bool UsesRoomSpace() override { return false; }
	bool IsLift() override;

	CommonShadowValues m_Template;
};
