// The common base for the shadows of doors, custom objects and vehicles.
#pragma once

#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/shadows/shadow_values.h"

// Is always where its entity is: nobody can send it anywhere, or make it let things through.
class CFollowingShadow : public CPhysicShadow {
public:
	void OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) override {}
	void SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) override {}
	void SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) override {}
	void SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) override {}
	void SetMoveMode(i32 mode) override {}
	void EnablePhysic() override {}
	void DisablePhysic() override {}
	void SetCollide(bool on) override {}
	bool IsCollide() override { return true; }
	void SetTemplate(const char* name) override;
	bool UsesRoomSpace() override { return false; }

	CommonShadowValues m_Template;
	TShortString m_sTemplateName;

protected:
	// Whether it lifts is the only value that saves don't have.
	void ArchiveTemplate(CMedia& media);
};
