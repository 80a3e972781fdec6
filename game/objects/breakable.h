// Something that breaks: a pane, a crate, a lamp.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

enum BreakStage : i32 {
	BST_INTACT,
	BST_BREAKING,    // plays the animation "break"
	BST_SPLINTERING, // no longer blocks anybody, but splinters are visible
	BST_BROKEN
};

enum BreakFlags : u32 {
	BRF_DISAPPEAR = 1,
	BRF_ALTMODE1 = 2, // shows texture variant 1 once broken
	BRF_SPLINTERS = 4 // glass: counts bullets and lets them through
};

// It breaks when its hit points are used up, or when a trigger that controls it switches on. It can only be hit while it is
// solid.
class CBreakable : public CEntity {
public:
	CBreakable();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void DebugDraw() override;
	bool IsGlass() override { return m_dwBreakFlags & BRF_SPLINTERS; }
	BBox* GetWorldBox() override;
	void SetTriggered(CEntity* by, bool triggered) override;
	// Turns the hardest hit by a physics object since the last frame into damage.
	void ApplyPhysicHit();

	CPhysicGeom m_Contact{POK_BREAKABLE, this, PBF_STATIC};
	i32 m_nBreakStage = BST_INTACT;
	u32 m_dwBreakFlags = 0;
	TMoment m_nSplinterEndTime;
	i32 m_nShotsLimit = 0; // how many more bullets the glass withstands
	i32 m_nDisappearSound = -1;
	i32 m_nHitEffectId = -1;
	TMoment m_nLastHitEffectTime;

private:
	static const EventTable<CBreakable> s_Events;

	void EH_InflictDamage(CEvent* event);
	void EH_CrashGlass(CEvent* event);
	void EH_Hide(CEvent* event);

	void ReadGlass(CScript& settings, const IModel* object);
	i32 GetShotsOfArea() const;
	void TakeHit(f32 damage, i32 meansOfDeath);
	void SendGlassHit(const QVec3& from, const QVec3& at);
	void StayAwake();
	void Break();
	void GoOnBreaking();
	void BecomePassable();
};
