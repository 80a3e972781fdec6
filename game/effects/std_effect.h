// The plain effect, a sound, and the base of all others.
#pragma once

#include <optional>

#include "game/core/text/struct_parser.h"

class CEntity;
struct TClientRecord;

// What one call of an effect was given. It lies on the caller's stack, not in the effect: an effect may start itself
// again before it returns, as when it changes a model whose own lines cast it.
struct EffectCast {
	i32 room = -1;
	CEntity* entity = nullptr; // on which the effect is cast
	std::optional<QVec3> origin;
	std::optional<QVec3> direction;
	std::optional<i32> info;
};

// The kinds of effects, as the effects script names them; EFFECT_CLASSES holds the names.
enum EffectClassId : i32 {
	EFC_STD,
	EFC_SINGLE,
	EFC_EXPLODE,
	EFC_SHOOT,
	EFC_FLAME,
	EFC_PUSH,
	EFC_CHANGEMODEL,
	EFC_DYNAMIC_LIGHT,
	EFC_TOTAL
};

// Reads itself from its block of the effects script. The effects manager registers it, precaches it for the level, and
// then casts it any number of times.
class CStdEffect : public CStructParser {
public:
	std::vector<TStructField> GetTemplate() override { return GetSoundFields(Naming::Required); }
	CStructParser* ElementAt(i32 index) override { return this + index; }

	const char* GetName() const { return m_Name.text; }
	const char* GetComment() const { return m_Comment.text; }

	virtual void Execute(const EffectCast& cast);
	virtual void Stop(CEntity* entity) {}
	// Registers what the effect needs, for the level or for one client that joins it. An effect that is made for other
	// maps does nothing.
	virtual void Precache(const char* mapName, const TClientRecord* client);
	virtual void Dump() const;
	virtual EffectClassId GetClassId() const { return EFC_STD; }
	// After the script has been read; the parent is the explosion that an effect is a part of.
	virtual void Validate(const CStdEffect* parent);
	virtual f32 GetRadius() const { return 0; }
	virtual f32 GetDamage() const { return 0; }

	i32 m_nId = -1;
	TShortString m_Name;
	TShortString m_Comment;
	TShortString m_Levels; // the maps that it is for, in one text; empty for all
	bool m_bPrecached = false;
	TShortString m_Sound;
	TShortString m_LoopSound; // of the entity
	i32 m_nSound = -1;
	i32 m_nLoopSound = -1;

protected:
	enum class Naming { Required, Free };

	// The rows that most kinds share.
	std::vector<TStructField> GetNameFields(Naming naming);
	std::vector<TStructField> GetSoundFields(Naming naming);

	bool NeedsPrecache(const char* mapName, const TClientRecord* client) const;
	// -1 for an empty name, and with a warning for a model that doesn't exist.
	static i32 RegisterOwnModel(const TShortString& model);
	void ReportError(const char* text) const;
	void ReportMissingArgument(const char* argument) const;
	// Where the cast happens; none, with an error, when it got neither place nor entity.
	std::optional<QVec3> GetOrigin(const EffectCast& cast) const;
};

// While game_debug_disable_effectmanager is set, clients hear and see nothing of the effects.
bool AreEffectsSilenced();
