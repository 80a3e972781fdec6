// The storm that lifts and throws the objects around an actor.
#pragma once

#include "game/entities/entity_ref.h"

class CEntity;
class CMedia;
class CMonster;
class CPhysic;

// Owned by the creature that has called it up (CMonster::m_pStorm), which calls Update in each of its own.
//
// It travels to a point and carries what it finds on the way; or it chases an enemy, and hurts whom it passes. The objects
// follow its centre by the forces of CPhysic::AddStormForce. Every frame it first looks for the objects anew, then lets
// those of the last frame go, and then takes the new ones up.
class CTelekineticStorm {
public:
	explicit CTelekineticStorm(const CEntity* owner);
	~CTelekineticStorm();
	CTelekineticStorm(const CTelekineticStorm&) = delete;
	CTelekineticStorm& operator=(const CTelekineticStorm&) = delete;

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

	static constexpr i32 MOST_PIECES = 256;
	static constexpr u32 NEVER = 0xFFFFFFFF;

	struct PieceList {
		i32 count = 0;
		TEntityRef pieces[MOST_PIECES];
	};

	bool m_bEnabled = false;
	bool m_bFastSpin = false;
	bool m_bChase = true;
	QVec3 m_vGoal;    // of the travel
	QVec3 m_vHeading; // of the chase: its last step
	QVec3 m_vEnemyPos;
	QVec3 m_vLastEnemyPos; // where it was seen last from the centre
	QVec3 m_vOrigin;       // the centre
	QVec3 m_vStart;        // of the chase
	i32 m_nRoom = -1;
	u32 m_dwNextChunkTime = 0;
	u32 m_dwEnemyLostTime = NEVER; // when a lost enemy counts as gone
	u32 m_dwStopTime = NEVER;
	f32 m_fSpeed = 0; // of the chase, a second
	bool m_bStopping = false;
	f32 m_fRadius; // in which it looks for objects
	i32 m_nCurList = 0;
	f32 m_fDamageDistance = 0;         // way since the last strike
	u32 m_CarryData[MOST_PIECES] = {}; // of the current list: the collide bits to give back
	PieceList m_Pieces[2];
	TEntityRef m_Owner;

private:
	PieceList& GetPieces() { return m_Pieces[m_nCurList]; }
	void LetGo(PieceList& list);

	void Travel(f32 time);
	void Pursue(CEntity& owner, f32 time);
	void Steer(const QVec3& aim, f32 time);
	void Stop(CEntity& owner);
	void KeepToGround();
	void Strike(const CEntity& owner, f32 way);
	void FindRoom(const QVec3& before);

	void CollectPieces(f32 radius, i32 most);
	bool MayCarry(CPhysic& physic) const;
	void CarryPieces();
	void ThrowChunk();
	void SendToClients() const;
};
