// The effects of a level: what players see, hear and feel at a place or on an entity.
#pragma once

#include "game/core/text/parser_ex.h"

class CEntity;
class CMedia;
class CStdEffect;
struct EffectCast;
struct TClientRecord;

// There is one, g_pEffMgr, made anew for each level. Effects have names, and ids from 0 to 512. After construction call
// Init and PrecacheEffects first.
//
// There are eight built-in effects, one of each kind. scripts/effects.mesf adds the game's own effects, or replaces
// built-in ones.
class CEffectsManager {
public:
	static constexpr i32 MOST_EFFECTS = 512; // the last id

	CEffectsManager();
	~CEffectsManager();
	CEffectsManager(const CEffectsManager&) = delete;

	// Effects keep the ids that they had in an earlier manager, because entities know them by those.
	void Init(const CEffectsManager* before = nullptr);
	// For the whole level, or for a client that joins it.
	void PrecacheEffects(const char* mapName, const TClientRecord* client);

	// Null when no effect has that id.
	CStdEffect* GetEffect(i32 id) const { return id >= 0 && id <= MOST_EFFECTS ? m_pEffects[id] : nullptr; }
	// -1 for an unknown name.
	i32 GetEffectId(const char* name) const { return i32(m_Names.Find(name, -1)); }
	const char* GetEffectName(i32 id) const { return m_Names.FindKeyByValue(id, nullptr); }
	bool IsEffectRegistered(const char* name) const { return GetEffect(GetEffectId(name)) != nullptr; }
	i32 GetEffectCount() const { return m_Names.Count(); } // of names
	// The names, in an order of their own. Returns the fallback for a number out of range. The id may be null.
	const char* GetEffectByIndex(i32 index, i32* id, const char* fallback) const;
	// The effect that a saved game means; -1 when the script has it no longer.
	i32 FindByHash(u32 hash) const;
	f32 GetEffectRadius(i32 id) const;
	f32 GetEffectDamage(i32 id) const;
	// The number of a client effect, from its name in the effects script; -1 for an unknown one.
	static i32 GetClientFXType(const char* name);

	void CreateEffect(i32 id, i32 room);
	void CreateEffect(i32 id, CEntity* entity);
	void CreateEffect(i32 id, i32 room, const QVec3& origin);
	void CreateEffect(i32 id, i32 room, const QVec3& origin, const QVec3& direction);
	// An origin of zero means no origin.
	void CreateEffect(i32 id, CEntity* entity, const QVec3& origin, const QVec3& direction, i32 extra);
	void StopEffect(i32 id, CEntity* entity);

private:
	static constexpr i32 ANY_ID = -1;

	void DumpClasses() const;
	void MakeBuiltIn();
	void LoadEffectsScript();
	void TakeFromScript(CStdEffect*& effect);
	// Takes over the effect and returns its id. When it returns -1, the effect still belongs to the caller. With overwrite
	// the effect may replace another one.
	i32 RegisterEffect(CStdEffect* effect, const char* name, i32 id, bool overwrite);
	bool MayRegister(const char* name, i32 id) const;
	i32 TakeNextId(const CStdEffect& effect, const char* name);
	void Cast(i32 id, const EffectCast& cast);

	CParserEx m_Names; // effect ids, also of effects that the script has no longer
	CStdEffect* m_pEffects[MOST_EFFECTS + 1] = {};
	i32 m_nNextId;
};

extern CEffectsManager* g_pEffMgr;

// For what belongs to an entity. A saved game knows the effect by its name, as the script may have changed when it is loaded.
void ArchiveEffectId(CMedia& media, i32& id);
