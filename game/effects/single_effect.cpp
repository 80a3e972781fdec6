// Effects that clients show by themselves, and what they are told for each type.
#include <algorithm>
#include <string_view>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/effects/effect_classes.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"

namespace {

// --- What the clients want to know of each type

enum class Originator { None, Model, Entity };

struct SentType {
	i32 type;
	u32 fields; // ClientFXFields
	Originator originator = Originator::None;
	QVec3 direction = {0, 1, 0}; // when the cast has none
};

constexpr u32 PLACE = FXF_ORIGIN;
constexpr u32 PLACE_INFO = FXF_ORIGIN | FXF_INFO;
constexpr u32 DIRECTED = FXF_ORIGIN | FXF_AUXPOS;
constexpr u32 DIRECTED_INFO = DIRECTED | FXF_INFO;

constexpr SentType SENT_TYPES[] = {
	{EFX_BULLET_HIT, DIRECTED_INFO},
	{EFX_EXPLODE_GRENADE_HE, PLACE},
	{EFX_EXPLODE_STUN, PLACE},
	{EFX_EXPLODE_SIMPLE, PLACE},
	{EFX_EXPLODE_DIRECT, DIRECTED},
	{EFX_EXPLODE_LARGEFUEL, PLACE},
	{EFX_EXPLODE_MEDIUMFUEL, PLACE},
	{EFX_EXPLODE_FUEL, PLACE_INFO},
	{EFX_EXPLODE_FUEL2, PLACE},
	{EFX_EXPLODE_GRENADE, DIRECTED},
	{EFX_EXPLODE_GRENADE_EARTH, DIRECTED},
	{EFX_EXPLODE_BIG_EARTH, DIRECTED},
	{EFX_EXPLODE_BIG_BETON, DIRECTED},
	{EFX_EXPLODE_BIGBOMB, PLACE},
	{EFX_EXPLODE_METAL, DIRECTED},
	{EFX_EXPLODE_AIRPLANE, DIRECTED},
	{EFX_EXPLODE_ROOF, DIRECTED_INFO},
	{EFX_EXPLODE_HITECH, PLACE},
	{EFX_EXPLODE_ROCK, DIRECTED_INFO},
	{EFX_EXPLODE_DOM, DIRECTED_INFO},
	{EFX_EXPLODE_BALON, PLACE_INFO},
	{EFX_EXPLODE_BOCHKA, PLACE_INFO},
	{EFX_EXPLODE_EXTINGUISHER, PLACE},
	{EFX_EXPLODE_THERMO, DIRECTED},
	{EFX_EXPLODE_AIRPLANE_AUX, PLACE},
	{EFX_EXPLODE_STATIONARY_GUN, DIRECTED},
	{EFX_TANK_ROCKET_EXPLOSION_ON_EARTH, DIRECTED},
	{EFX_TANK_ROCKET_EXPLOSION_ON_CONCRETE, DIRECTED},
	{EFX_BETON_GIBS, DIRECTED, Originator::None, {0, 0, 0}},
	{EFX_SMALL_ROCK_GIBS, DIRECTED_INFO},
	{EFX_HIVOLTAGE_SPARKS, PLACE},
	{EFX_SIMPLESMOKE, PLACE},
	{EFX_PLANE_HIT, DIRECTED_INFO},
	{EFX_TANKSMOKE, PLACE_INFO},
	{EFX_RINGSMOKE, DIRECTED},
	{EFX_HEAVYSMOKE, DIRECTED_INFO},
	{EFX_EARTHQUAKE, DIRECTED_INFO},
	{EFX_SOMESPARKS, DIRECTED_INFO},
	{EFX_FIREWALL, DIRECTED},
	{EFX_SHOWMODEL, DIRECTED_INFO | FXF_ENTITY | FXF_CLIENT, Originator::Model},
	{EFX_FASTGIB, DIRECTED_INFO, Originator::Model},
	{EFX_WATERSPLASH, DIRECTED_INFO, Originator::Entity},
	{EFX_P_TRAIL, DIRECTED_INFO, Originator::Model},
	{EFX_SHIP_BOOM, DIRECTED_INFO, Originator::Entity},
	{EFX_WATER_WAVES, DIRECTED},
	{EFX_SUBMARINE_PIECE, DIRECTED},
	{EFX_FINAL_EXPLOSION, DIRECTED},
	{EFX_RED_EXPLOSION, DIRECTED},
	{EFX_TEMPORARY_GLOBE_LIGHTING, DIRECTED_INFO},
	{EFX_LIGHTING_TWO_POINT, DIRECTED_INFO},
	{EFX_RAIN_SPLASH_RANGE, DIRECTED_INFO, Originator::Entity},
};

const SentType* FindSentType(i32 type) {
	const SentType* row =
		std::find_if(std::begin(SENT_TYPES), std::end(SENT_TYPES), [type](const SentType& sent) { return sent.type == type; });
	return row == std::end(SENT_TYPES) ? nullptr : row;
}

// These are effects of an entity, which travel as its own message.
constexpr bool IsEntityEffect(i32 type) {
	return type == 26 || (type >= 41 && type <= 69);
}

// Those that go on until they are stopped.
bool IsLasting(const TShortString& type) {
	static constexpr std::string_view LASTING[] = {
		"small_airplane_flame", "big_airplane_flame", "big_airplane_flame2", "torpedo_fx",   "ship_fx",    "telekinetic_magic_fx",
		"electro_loop",         "globe_lighting",     "random_lightings",    "dornel_water", "hang_water", "clouds",
		"dust_emitter"};
	return std::find(std::begin(LASTING), std::end(LASTING), type.text) != std::end(LASTING);
}

i32 GetIndex(const CEntity* entity) {
	return entity ? entity->dwNumber : NO_ENTITY;
}

} // namespace

// --- The script

std::vector<TStructField> CSingleEffect::GetTemplate() {
	std::vector<TStructField> fields = GetSoundFields(Naming::Free);
	fields.push_back(MakeField("type", m_TypeName));
	fields.push_back(MakeField("info", m_nInfo));
	fields.push_back(MakeField("model", m_Model));
	return fields;
}

void CSingleEffect::Validate(const CStdEffect* parent) {
	CStdEffect::Validate(parent);
	m_nType = CEffectsManager::GetClientFXType(m_TypeName.text);
	if (m_TypeName.IsEmpty() && m_Name.IsEmpty()) {
		ReportError("Invalid Single Effect Class\nIt has no name nor ClientFX type.");
	} else if (!m_TypeName.IsEmpty() && m_nType == -1) {
		gm->Error(0, "Unknown client fx type \"%s\"", m_TypeName.text);
	}
	if (!parent && m_Name.IsEmpty()) {
		ReportError("Illegal situation\nIn base effect no name field specified or invalid");
	} else if (parent && !m_Name.IsEmpty()) {
		ReportError("Illegal situation\nIn compound effect field name was specified");
	}
}

// --- The level

void CSingleEffect::Precache(const char* mapName, const TClientRecord* client) {
	if (!NeedsPrecache(mapName, client)) {
		return;
	}
	const ClientFXRecord record(EFX_PRECACHE_EFFECT, m_nType);
	if (client) {
		gm->SendUniClientFX(client->clientNumber, record);
	} else {
		gm->SendClientFX(record);
	}
	CStdEffect::Precache(mapName, client);
	m_nModel = RegisterOwnModel(m_Model);
}

// --- Casting

// False when there is nowhere to show it.
bool CSingleEffect::FillRecord(const EffectCast& cast, ClientFXRecord& record) const {
	record.originator = 0;
	record.type = m_nType;
	record.info = m_nInfo;
	const SentType* sent = FindSentType(m_nType);
	if (!sent) {
		gm->Error(0,
		          "Not implemented code to support this effect In effects manager\n"
		          "CSingleEffect::Execute(), ClientFX type %d, typename \"%s\"\n"
		          "while executing effect with id %d, name \"%s\"",
		          m_nType, m_TypeName.text, m_nId, m_Name.text);
		return true;
	}
	const std::optional<QVec3> origin = GetOrigin(cast);
	if (!origin) {
		return false;
	}
	record.flags = sent->fields;
	record.origin = *origin;
	if (sent->fields & FXF_AUXPOS) {
		record.auxpos = cast.direction.value_or(sent->direction);
	}
	if (sent->originator == Originator::Model) {
		record.originator = m_nModel;
	} else if (sent->originator == Originator::Entity) {
		record.originator = GetIndex(cast.entity);
	}
	if (m_nType == EFX_SHOWMODEL && m_nInfo != 0) {
		record.entity = GetIndex(cast.entity);
	}
	return true;
}

void CSingleEffect::Execute(const EffectCast& cast) {
	static constexpr i32 NO_EFFECT = 1; // the id of the effect that shows nothing
	CStdEffect::Execute(cast);
	if (AreEffectsSilenced() || m_nId == NO_EFFECT) {
		return;
	}
	if (IsEntityEffect(m_nType)) {
		if (cast.entity) {
			cast.entity->SendEffect(m_nType, -1);
		}
		if (cast.entity && IsLasting(m_TypeName)) {
			g_pEM->KeepLasting({LFX_ENTITY_EFFECT, cast.entity->GetRef(), m_nType, {}});
		}
		return;
	}
	ClientFXRecord record;
	if (!FillRecord(cast, record)) {
		return;
	}
	if (m_nType == -1) {
		gm->DPrintf("Invalid Client FX Type %d, while executing effect with id %d, classid %d", m_nType, m_nId, GetClassId());
		return;
	}
	gm->SendClientFX(record);
}

void CSingleEffect::Stop(CEntity* entity) {
	const ClientFXRecord record = ClientFXRecord(EFX_STOP_ENTITY_EFFECT, GetIndex(entity)).SetEntity(m_nType);
	g_pEM->SendLasting({LFX_ENTITY_EFFECT, TEntityRef(entity), m_nType, record}, true);
}

void CSingleEffect::Dump() const {
	CStdEffect::Dump();
	gm->DPrintf("CSingleEffect, fx.Type %d", m_nType);
}
