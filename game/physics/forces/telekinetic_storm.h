// The storm that lifts and throws the objects around an actor.
#pragma once

#include "game/entities/entity_ref.h"

class CMedia;

// Owned by the creature that has called it up (CMonster::m_pStorm), which calls Update in each of its own.
class CTelekineticStorm {
public:
	explicit CTelekineticStorm(const CEntity* owner);
	~CTelekineticStorm();

	// The settings of all storms, read anew at every level start.
	static void ReadSettings();
	// The creature that the storm belongs to, or null when it is gone.
	CEntity* GetTarget() const;
	// How fast the carried objects circle.
	f32 GetLiftFactor() const;

	void Update();
	void Archive(CMedia& media);
	// Lets everything fall, at once: for the owner's death.
	void ReleaseAll();

	// --- Orders of the owner ---
	void Enable(bool on) { m_bEnabled = on; }
	void SetFastSpin(bool on) { m_bFastSpin = on; }
	void TravelTo(const QVec3& point);
	void SetEnemyPosition(const QVec3& point) { m_vEnemyPos = point; }
	// Lets it go after the enemy from there; it tells the owner with an ET_StopAction "stopstorm" when it ends.
	void Chase(const QVec3& direction, const QVec3& position, i32 room);

	bool m_bEnabled = false;
	bool m_bFastSpin = false;
	QVec3 m_vOrigin; // the centre
	QVec3 m_vEnemyPos;
	TEntityRef m_Owner;
};
