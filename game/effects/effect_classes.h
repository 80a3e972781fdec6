// The kinds of effects apart from the plain one. One more kind takes a class here with its operations in a .cpp, a number
// in EffectClassId and a row in EFFECT_CLASSES.
#pragma once

#include <limits>

#include "game/core/means_of_death.h"
#include "game/effects/std_effect.h"

struct ClientFXRecord;

// A vector in the effects script: { x 0 y 1 z 0 }.
struct CEffectVector final : CStructParser {
	CEffectVector() = default;
	CEffectVector(f32 x, f32 y, f32 z) : m_vValue{x, y, z} {}

	std::vector<TStructField> GetTemplate() override {
		return {MakeField("x", m_vValue.x), MakeField("y", m_vValue.y), MakeField("z", m_vValue.z)};
	}
	CStructParser* ElementAt(i32 index) override { return this + index; }

	QVec3 m_vValue;
};

// A single client effect.
class CSingleEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	void Execute(const EffectCast& cast) override;
	void Stop(CEntity* entity) override;
	void Precache(const char* mapName, const TClientRecord* client) override;
	void Dump() const override;
	EffectClassId GetClassId() const override { return EFC_SINGLE; }
	void Validate(const CStdEffect* parent) override;

	TShortString m_TypeName;
	i32 m_nType = 0; // a client effect; -1 for an unknown name
	i32 m_nInfo = 0;
	TShortString m_Model;
	i32 m_nModel = -1;

private:
	bool FillRecord(const EffectCast& cast, ClientFXRecord& record) const;
};

// The damage of an explosion.
struct CEffectDamage final : CStructParser {
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
	void OnParsed() override;

	f32 m_fDamage = 0;
	f32 m_fPlayerDamage = -1; // -1 here and below means: by the general rules of damage
	f32 m_fEnergyDamage = -1;
	f32 m_fRadius = 0;
	f32 m_fKick = 0;
	TShortString m_ModName;
	i32 m_nMod = MOD_HAZARDOUS_ENVIRONMENT;
	bool m_bRadiusFromEntBox = false; // for the damage, not for the shell shock
	bool m_bShellShock = false;
	f32 m_fShellShockTime = -1; // 0 or less means the creature's own value
};

// A group of other effects, with damage around the entity.
class CExplodeEffect final : public CStdEffect {
public:
	~CExplodeEffect() override;

	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	void Execute(const EffectCast& cast) override;
	void Stop(CEntity* entity) override;
	void Precache(const char* mapName, const TClientRecord* client) override;
	void Dump() const override;
	EffectClassId GetClassId() const override { return EFC_EXPLODE; }
	void Validate(const CStdEffect* parent) override;
	f32 GetRadius() const override { return m_Damage.m_fRadius; }
	f32 GetDamage() const override { return m_Damage.m_fDamage; }

	CStdEffect** m_pEffects = nullptr;
	i32 m_nEffects = 0;
	CEffectDamage m_Damage;

private:
	void DamageAround(CEntity& entity) const;
	void ShockAround(CEntity& entity) const;

	// Calls visit(effect) for each part. A mistake in the script leaves gaps, which are skipped.
	template <class Visit>
	void ForEachPart(Visit visit) const {
		for (i32 i = 0; i < m_nEffects; i++) {
			if (m_pEffects[i]) {
				visit(*m_pEffects[i]);
			}
		}
	}
};

// A shot from the entity.
class CShootEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
	void OnParsed() override;

	void Execute(const EffectCast& cast) override;
	EffectClassId GetClassId() const override { return EFC_SHOOT; }

	f32 m_fDamage = std::numeric_limits<f32>::max();
	f32 m_fKick = 1000;
	f32 m_fHorizontalSpread = 0;
	f32 m_fVerticalSpread = 0;
	f32 m_fRange = 1000000;
	f32 m_fFinalDamage = 10;
	TShortString m_ModName;
	i32 m_nMod = MOD_FLAK;
	TShortString m_ShotEffect; // this and the next are read from scripts, but unused
	TShortString m_RicochetEffect;
	TShortString m_Target; // name of an entity
	f32 m_fAimAngle = 1;   // cosine; the target must be within this angle of the direction
};

// A fire on the ground.
class CFlameEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	void Execute(const EffectCast& cast) override;
	void Precache(const char* mapName, const TClientRecord* client) override;
	EffectClassId GetClassId() const override { return EFC_FLAME; }

	f32 m_fDamagePerSecond = 10;
	u32 m_dwLifeTime = 10000; // milliseconds
	CEffectVector m_BoxMax{1000, 1000, 1000};
	CEffectVector m_BoxMin{-1000, -1000, -1000};
	TShortString m_Model;
	i32 m_nModel = -1;
};

// A push of the entity.
class CPushEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }
	void OnParsed() override;

	void Execute(const EffectCast& cast) override;
	EffectClassId GetClassId() const override { return EFC_PUSH; }

	f32 m_fForce = 5000;
	f32 m_fRandomAngle = 30; // degrees between the push and the direction, 0 to 89
	CEffectVector m_Direction{0, 1, 0};
	bool m_bGlobal = false; // the direction is in the level's coordinates, not the entity's
};

// Gives the entity another model.
class CChangeModelEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	void Execute(const EffectCast& cast) override;
	void Precache(const char* mapName, const TClientRecord* client) override;
	EffectClassId GetClassId() const override { return EFC_CHANGEMODEL; }

	TShortString m_Model;
	i32 m_nModel = -1;
};

// A light that goes out by itself. It can only be a part of an explosion.
class CDynamicLightEffect final : public CStdEffect {
public:
	std::vector<TStructField> GetTemplate() override;
	CStructParser* ElementAt(i32 index) override { return this + index; }

	void Execute(const EffectCast& cast) override;
	EffectClassId GetClassId() const override { return EFC_DYNAMIC_LIGHT; }

	f32 m_fLifeTime = 1; // seconds
	f32 m_fStartRadius = 1000;
	f32 m_fEndRadius = 1000;
	QVec3 m_vColour{1, 1, 1}; // red, green, blue
	CEffectVector m_Offset;   // forward, side and up, relative to an entity
};

// The means of death with that name. An empty name gives the present one; an unknown name gives the default, with a
// warning.
i32 ReadEffectMod(const TShortString& name, i32 present);

struct EffectClassInfo {
	const char* name; // name in the effects script
	StructFactory factory;
	const char* typeName = nullptr; // for developers, unless the effect itself tells what it is
};

// Indexed by EffectClassId.
inline constexpr EffectClassInfo EFFECT_CLASSES[] = {
	{"std", MakeStructs<CStdEffect>},
	{"single", MakeStructs<CSingleEffect>},
	{"explode", MakeStructs<CExplodeEffect>},
	{"shoot", MakeStructs<CShootEffect>, "CShootEffect"},
	{"flame", MakeStructs<CFlameEffect>, "CFlameEffect"},
	{"push", MakeStructs<CPushEffect>, "CPushEffect"},
	{"changemodel", MakeStructs<CChangeModelEffect>, "CChangeModelEffect"},
	{"dynamic_light", MakeStructs<CDynamicLightEffect>, "CDynamicLightEffect"},
};
static_assert(std::size(EFFECT_CLASSES) == EFC_TOTAL);
