// The storm that lifts and throws the objects around an actor.
#pragma once

#include "game/core/moment.h"
#include "game/entities/entity_ref.h"

class CEntity;
class CMedia;
class CMonster;
class CPhysic;

// Belongs to the creature that has started it (CMonster::m_pStorm), which calls Update in each of its own updates.
//
// It either travels to a point and carries objects that it finds on the way, or it chases an enemy and hurts everybody whom
// it passes. The objects follow its centre by the forces of CPhysic::AddStormForce. In every frame it first searches for
// objects, then releases those of the last frame, and then picks up the new ones.
class CTelekineticStorm {
public:
	explicit CTelekineticStorm(const CEntity* owner);
	~CTelekineticStorm();
	CTelekineticStorm(const CTelekineticStorm&) = delete;
	CTelekineticStorm& operator=(const CTelekineticStorm&) = delete;

	// Reads the settings of all storms, at every level start.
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
	// Chases the enemy from there. When the storm ends, it sends its owner an ET_StopAction "stopstorm".
	void Chase(const QVec3& direction, const QVec3& position, i32 room);

	static constexpr i32 MOST_PIECES = 256;

	struct PieceList {
		i32 count = 0;
		TEntityRef pieces[MOST_PIECES];
	};

	bool m_bEnabled = false;
	bool m_bFastSpin = false;
	bool m_bChase = true;
	QVec3 m_vGoal;    // goal of the travel
	QVec3 m_vHeading; // last step of the chase
	QVec3 m_vEnemyPos;
	QVec3 m_vLastEnemyPos; // last seen place, relative to the centre
	QVec3 m_vOrigin;       // the centre
	QVec3 m_vStart;        // start of the chase
	i32 m_nRoom = -1;
	TMoment m_dwNextChunkTime;
	TMoment m_dwEnemyLostTime = NEVER; // when a lost enemy counts as gone
	TMoment m_dwStopTime = NEVER;
	f32 m_fSpeed = 0; // speed of the chase, a second
	bool m_bStopping = false;
	f32 m_fRadius; // within which it searches for objects
	i32 m_nCurList = 0;
	f32 m_fDamageDistance = 0;         // way since the last strike
	u32 m_CarryData[MOST_PIECES] = {}; // collide bits to restore, for each object of the current list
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
