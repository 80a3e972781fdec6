// The body of a creature that the physics world moves by the creature's will.
#pragma once

#include "game/physics/shadows/physic_shadow.h"

class CMonsterShadow : public CPhysicShadow {
public:
	CMonsterShadow();
	~CMonsterShadow() override;

	// Binds the shadow to its creature and builds the body.
	void CreatePhysic(CEntity* entity);

	void Archive(CMedia& media) override;
	void Update(CEntity* entity, CPhysicGeom* contact) override;
	void OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) override;
	void SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) override;
	void DestroyPhysic() override;
	void DebugDraw() override;
	void SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) override;
	void SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) override;
	// Takes free movement, dead, gib and freeze; ground movement only from another mode than the ladder.
	void SetMoveMode(i32 mode) override;
	void EnablePhysic() override;
	void DisablePhysic() override;
	void SetCollide(bool on) override;
	bool IsCollide() override;
	void SetTemplate(const char* name) override;
	bool IsBound() override;
	bool UsesRoomSpace() override { return true; }
};
