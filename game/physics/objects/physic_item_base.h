// The base of the physics objects that come from a pool and go back there.
#pragma once

#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/composite_physic.h"

// CPhysicPool::GetInstance returns them hidden. Place, or Throw for a grenade, puts them into the world. Everything that
// ends them there, including ET_Delete, only hides them and returns the slot. While they are hidden they are asleep, in no
// room, and only handle their events.
//
// An object that was made without the pool behaves like any other physics object.
class CPhysicItemBase : public CCompositePhysic {
public:
	CPhysicItemBase();

	// Puts a hidden object into the world, at rest, with the origin of its model at the position.
	virtual void Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom);
	// Takes the object out of the world; nothing for a hidden one.
	virtual void ReturnToPool();
	// Builds the object, hidden, from its pool's model.
	virtual void LoadModel(const char* path);

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CCompositePhysic>(this, event, keep); }
	i32 Update() override;
	void OnBodyStep(physics::dxBody* body, f32 step) override;
	physics::dxSpace* LinkToRoom() override;
	void SetTransform(const QVec3& position, const QVec3 rotation[3], i32 newRoom) override;
	void Destroy() override;
	bool IsRemoved() override { return IsHidden() || CCompositePhysic::IsRemoved(); }

	i32 m_nPoolType = NO_PHYSIC_POOL;
	i32 m_nPoolSlot = -1;
	TMoment m_dwDeleteTimer = NEVER; // when it goes by itself

protected:
	bool IsPooled() const { return m_nPoolType != NO_PHYSIC_POOL; }
	bool IsHidden() const { return m_dwPhysicFlags & EPHF_HIDDEN; }
	// Into the room that the entity names, awake and as new.
	void TakeFromPool();
	// The jump out of nowhere is over a moment after the game time of the placing.
	void EndJumpSince(TMoment placeTime);

private:
	static const EventTable<CPhysicItemBase> s_Events;

	void EH_DeleteTimer(CEvent* event);
};
