// The effects of a level: what happens to eye, ear and health at a place or on an entity.
#pragma once

#include "engine/types.h"

class CEntity;
class CStdEffect;
struct TClientRecord;

// There is one, g_pEffMgr, made anew for each level. Effects have ids from 0 to 512 and names; the
// calling order is construction, Init, PrecacheEffects, then anything else.
class CEffectsManager {
public:
	CEffectsManager();
	~CEffectsManager();

	void Init();
	// For the level, or for one client that joins it.
	void PrecacheEffects(const char* mapName, const TClientRecord* client);

	// Null for an id without an effect.
	CStdEffect* GetEffect(i32 id);
	// -1 for an unknown name.
	i32 GetEffectId(const char* name);
	const char* GetEffectName(i32 id);
	bool IsEffectRegistered(const char* name);
	i32 GetEffectCount();
	f32 GetEffectRadius(i32 id);
	f32 GetEffectDamage(i32 id);

	void CreateEffect(i32 id, i32 room);
	void CreateEffect(i32 id, CEntity* entity);
	void CreateEffect(i32 id, i32 room, const QVec3& origin);
	void CreateEffect(i32 id, i32 room, const QVec3& origin, const QVec3& direction);
	// The zero vector as origin means none.
	void CreateEffect(i32 id, CEntity* entity, const QVec3& origin, const QVec3& direction, i32 extra);
	void StopEffect(i32 id, CEntity* entity);
};

extern CEffectsManager* g_pEffMgr;
