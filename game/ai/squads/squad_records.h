// What a squad remembers about each friend, enemy and alarm. A record's number in its list is its slot, by which all other
// code refers to it; -1 means none.
#pragma once

#include "game/ai/actor/actor_records.h"
#include "game/core/alarm_types.h"
#include "game/entities/entity_ref.h"

class CActor;
class CMedia;
class CMonster;
class CTAIMaster;
struct TNavNode;

inline constexpr i32 MAX_SQUAD_FRIENDS = 6;
inline constexpr i32 MAX_SQUAD_ENEMIES = 8;
inline constexpr i32 MAX_SQUAD_ALARMS = 4;

// The relation of a member to all members of the other side. Visibility (Vis), cover and direction have values from 0 to
// 100. In the names F means friends and E enemies: FVis is how well friends see an enemy.
struct TAIMemberStats {
	f32 m_fAvgDist = 0;
	f32 m_fMaxDist = 0;
	f32 m_fMinDist = 0;
	i32 m_nAvgDir = 50; // an enemy that moves straight away from the friend has 100, sideways 50
	i32 m_nMaxDir = 50;
	i32 m_nMinDir = 50;
	f32 m_fDistToBase = 0; // distance to the squad's base
	f32 m_fDistToBaseTime = -1;

	// The way from the squad's base point to the entity, measured twice a second; null gives the last one.
	f32 CalcDistToBase(CEntity* entity, const CTAIMaster& master);
};

// The nodes around a place, in four classes of distance along the way.
struct TNodeStats {
	static constexpr i32 BANDS = 4;
	static constexpr f32 BAND_RADIUS[BANDS] = {5000, 12000, 25000, 40000};

	struct Band {
		u16 safers = 0; // nodes with cover against the squad's enemies
		u16 saferScore = 0;
		u16 attackSafers = 0; // those to shoot from
		u16 attackSaferScore = 0;
		u16 camps = 0;
		u16 flees = 0;
		u16 doors = 0;
		u16 ducks = 0;
	};

	f32 refreshTime = 0; // stale from then on
	f32 roomRadius = 0;
	Band bands[BANDS];

	void Update(const TNavNode* node, CTAIMaster& master);
};

// An actor of the squad.
class CTAIFriend : public TAIMemberStats {
public:
	struct TFVis {
		f32 until = 0;
		i32 value = 0;
	};

	void SetActor(CActor* actor) { m_pActor = actor; }
	f32 GetDistToBase(const CTAIMaster& master);
	// Checks again whether the actor can reach the enemy, if the last result is old.
	void UpdateReachment(CTAIMaster& master, i32 enemy);
	// An actor that can't be found is null after loading.
	void Archive(CMedia& media);

	TNodeStats m_NodeStats;

	i32 m_nMaxEVis = 0;
	i32 m_nMinEVis = 0;
	i32 m_nAvgEVis = 0;
	i32 m_nMaxFCover = 0;
	i32 m_nMinFCover = 0;
	i32 m_nAvgFCover = 0;

	// --- Towards each enemy slot ---
	TFVis m_FVis[MAX_SQUAD_ENEMIES]; // how well the friend sees the enemy, as its actor told last
	u8 m_FCover[MAX_SQUAD_ENEMIES] = {};
	TEnemyReachment m_Reach[MAX_SQUAD_ENEMIES];
	f32 m_fReachTime[MAX_SQUAD_ENEMIES] = {};

	CActor* m_pActor = nullptr;
	i32 m_nRole = -1;          // role in the squad's template
	i32 m_nRequestedType = -1; // the monster type that the friend asks for
	i16 m_nBehavior = -1;      // behaviour of the role
	i16 m_nVariant = 0;
	i32 m_nIssuedCommand = -1; // the template's behaviour command that the actor got last
	f32 m_fVariantTime = 0;    // end of the variant
	f32 m_fVariantMark = 0;

	// --- The enemies that stand out for this friend ---
	i32 m_nMinDistEnemy = -1;
	i32 m_nMaxDistEnemy = -1;
	i32 m_nMaxEVisEnemy = -1;
	i32 m_nMinEVisEnemy = -1;
	i32 m_nMaxFCoverEnemy = -1;
	i32 m_nMinFCoverEnemy = -1;
	i32 m_nMaxDirEnemy = -1;
	i32 m_nMinDirEnemy = -1;
};

// How sure the squad is of an enemy.
enum TAIEnemyState : i32 {
	AES_NOT_VALID, // about to be forgotten
	AES_NOT_ACTUAL,
	AES_DOUBT,
	AES_ACTUAL, // only heard
	AES_TRUE    // seen by a friend
};
inline constexpr const char* ENEMY_STATE_NAMES[] = {"NotValid", "NotActual", "Doubt", "Actual", "True"};

// What there was last news of. Squads tell it to one another.
struct TEnemyNews {
	EntityUid m_nSeenBy = EntityUid::None; // the actor who brought it
	i32 m_nState = AES_NOT_VALID;
	f32 m_fEVisTime = 0; // next look at m_EVis
	QVec3 m_vPos;
	QVec3 m_vVelocity;
	QEuler m_ViewAngles;
	const TNavNode* m_pNode = nullptr; // nearest to the enemy
	f32 m_fLastSeen = 0;
	i32 m_nLastSeenFrame = 0;
	i32 m_nHealthEstimate = 0; // 0 to 100, coloured by the squad's morale
	i32 m_nHealthSeen = 0;     // health from which it was estimated
	i32 m_nWeaponType = 10;    // 10 for none
	f32 m_fWeaponTime = 0;     // until when the squad assumes this weapon
	i32 m_nRoom = -1;
	TNodeStats m_NodeStats;
};

// A creature that the squad fights.
class CTAIEnemy : public TAIMemberStats, public TEnemyNews {
public:
	// Null when it is gone.
	CMonster* GetCreature() const;
	f32 GetDistToBase(const CTAIMaster& master);
	void Archive(CMedia& media);

	i32 m_nMaxFVis = 0;
	i32 m_nMinFVis = 0;
	i32 m_nAvgFVis = 0;
	i32 m_nMaxECover = 0;
	i32 m_nMinECover = 0;
	i32 m_nAvgECover = 0;

	// --- Towards each friend slot ---
	u8 m_EVis[MAX_SQUAD_FRIENDS] = {}; // how well the enemy sees the friend
	u8 m_ECover[MAX_SQUAD_FRIENDS] = {};

	TEntityRef m_Entity;
	f32 m_fRecentTime = 0;    // until then the enemy counts as having recently hurt a friend
	bool m_bIndirect = false; // heard of, and not seen since
};

struct TAIAlarm {
	i32 m_nType = eatNone;
	i32 m_nFriend = -1; // slot of the friend who heard it
	f32 m_fEndTime = 0;
	f32 m_fValue = 0; // distance to the source
	EntityUid m_nSource = EntityUid::None;
	QVec3 m_vPos;
};

// The place of one side in a fight.
struct TGroupCenter {
	QVec3 pos;
	f32 refreshTime = 0; // stale from then on
	f32 radius = 0;
};
