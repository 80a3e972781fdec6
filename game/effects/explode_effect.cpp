// Explosions: a group of other effects, with damage and shell shock around the entity.
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "game/effects/effect_classes.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/shots/radius_damage.h"

i32 ReadEffectMod(const TShortString& name, i32 present) {
	if (name.IsEmpty()) {
		return present;
	}
	const i32 mod = GetModByName(name.text);
	if (mod != MOD_TOTAL) {
		return mod;
	}
	gm->Warning(0x10, "Bad mod name '%s' in effect", name.text);
	return MOD_HAZARDOUS_ENVIRONMENT;
}

// --- The script

std::vector<TStructField> CEffectDamage::GetTemplate() {
	return {
		MakeField("damage", m_fDamage),
		MakeField("player_damage", m_fPlayerDamage),
		MakeField("energy_damage", m_fEnergyDamage),
		MakeField("radius", m_fRadius),
		MakeField("kick", m_fKick),
		MakeField("radius_from_ent_box", m_bRadiusFromEntBox),
		MakeField("shellshock", m_bShellShock),
		MakeField("shellshock_time", m_fShellShockTime),
		MakeField("mod", m_ModName),
	};
}

void CEffectDamage::OnParsed() {
	m_nMod = ReadEffectMod(m_ModName, m_nMod);
}

std::vector<TStructField> CExplodeEffect::GetTemplate() {
	std::vector<TStructField> fields = GetSoundFields(Naming::Required);
	fields.push_back(MakeVariantArrayField("effects", m_pEffects, m_nEffects, TAG_LEVEL));
	for (const EffectClassInfo& info : EFFECT_CLASSES) {
		fields.push_back(MakeVariant("effects", info.name, info.factory));
	}
	// The script has two names for one record.
	fields.push_back(MakeField("damage", m_Damage));
	fields.push_back(MakeField("player_damage", m_Damage));
	return fields;
}

void CExplodeEffect::Validate(const CStdEffect* parent) {
	CStdEffect::Validate(parent);
	ForEachPart([this](CStdEffect& part) { part.Validate(this); });
}

CExplodeEffect::~CExplodeEffect() {
	for (i32 i = 0; i < m_nEffects; i++) {
		DeleteObject(m_pEffects[i]);
	}
	TaggedDelete(m_pEffects);
}

// --- The level

void CExplodeEffect::Precache(const char* mapName, const TClientRecord* client) {
	if (NeedsPrecache(mapName, client)) {
		ForEachPart([=](CStdEffect& part) { part.Precache(mapName, client); });
		CStdEffect::Precache(mapName, client);
	}
}

// --- Casting

void CExplodeEffect::DamageAround(CEntity& entity) const {
	const BBox& local = *entity.GetLocalBox();
	const f32 radius = m_Damage.m_bRadiusFromEntBox ? 0.5f * Distance(local.min, local.max) : m_Damage.m_fRadius;
	RadiusDamage(BBoxCenter(*entity.GetWorldBoxCached()), radius, m_Damage.m_fDamage, m_Damage.m_fKick, m_Damage.m_nMod, entity.dwNumber,
	             entity.dwNumber, NO_ENTITY, -1, m_Damage.m_fPlayerDamage, m_Damage.m_fEnergyDamage);
}

void CExplodeEffect::ShockAround(CEntity& entity) const {
	const f32 radius = m_Damage.m_fRadius;
	const QVec3 reach = {radius, radius, radius};
	TEntityList near;
	g_pEM->GetEntitiesInBoxExcept(entity.dwNumber, {entity.origin - reach, entity.origin + reach}, ET_ACTOR, EF_HIDDEN, near);
	for (i32 i = std::min(near.count, TEntityList::CAPACITY) - 1; i >= 0; i--) {
		if (Distance(near.entities[i]->origin, entity.origin) >= radius) {
			continue;
		}
		const f32 time = m_Damage.m_fShellShockTime;
		near.entities[i]->Post(time > 0 ? MakeEvent(ET_InflictShockWave, time) : NewEvent(ET_InflictShockWave));
	}
}

void CExplodeEffect::Execute(const EffectCast& cast) {
	CStdEffect::Execute(cast);
	ForEachPart([&](CStdEffect& part) { part.Execute(cast); });
	const bool hurts = m_Damage.m_fDamage != 0 || m_Damage.m_fKick != 0;
	if (!cast.entity) {
		if (hurts) {
			ReportMissingArgument("m_pEnt");
		}
		return;
	}
	if (hurts) {
		DamageAround(*cast.entity);
	}
	if (m_Damage.m_bShellShock) {
		ShockAround(*cast.entity);
	}
}

void CExplodeEffect::Stop(CEntity* entity) {
	ForEachPart([entity](CStdEffect& part) { part.Stop(entity); });
}

void CExplodeEffect::Dump() const {
	CStdEffect::Dump();
	gm->DPrintf("EffectsArray, count %d", m_nEffects);
	ForEachPart([](const CStdEffect& part) { part.Dump(); });
	gm->DPrintf("Sound \"%s\"", m_Sound.text);
}
