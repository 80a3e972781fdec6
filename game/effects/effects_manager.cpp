#include "game/effects/effects_manager.h"

#include <cstring>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/level_state.h"
#include "game/effects/effect_classes.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"

CEffectsManager* g_pEffMgr = nullptr;

CEffectsManager::CEffectsManager() : m_nNextId(EFC_TOTAL) {
	for (const NamedValue& type : CLIENT_EFFECT_TYPES) {
		gm->DPrintf("Registerd ClientFX type \"%s\" %d", type.name, type.value);
	}
}

CEffectsManager::~CEffectsManager() {
	for (CStdEffect*& effect : m_pEffects) {
		DeleteObject(effect);
	}
}

i32 CEffectsManager::GetClientFXType(const char* name) {
	for (const NamedValue& type : CLIENT_EFFECT_TYPES) {
		if (!std::strcmp(type.name, name)) {
			return type.value;
		}
	}
	return -1;
}

// --- The start of a level

static CStdEffect* MakeEffect(i32 classId) {
	return static_cast<CStdEffect*>(EFFECT_CLASSES[classId].factory(1, TAG_LEVEL));
}

// Makes one effect of each kind, to check that it matches its row.
void CEffectsManager::DumpClasses() const {
	gm->DPrintf("Debug Dump of effects manager");
	for (i32 id = 0; id < EFC_TOTAL; id++) {
		gm->DPrintf("EffectClassID [%d], \"%s\"", id, EFFECT_CLASSES[id].name);
		CStdEffect* effect = MakeEffect(id);
		if (!effect) {
			gm->DPrintf("\tError !!! Effect Class not created");
		} else if (effect->GetClassId() != id) {
			gm->DPrintf("\tError !!! Effect Class Missmatch");
		}
		DeleteObject(effect);
		gm->DPrintf("\tEffectClassID [%d] has pass internal checks", id);
	}
}

// Their ids are the numbers of their kinds, except for the two that show nothing of their own.
void CEffectsManager::MakeBuiltIn() {
	static constexpr struct {
		const char* name;
		EffectClassId classId;
	} BUILT_IN[] = {
		{"explode", EFC_EXPLODE}, {"none", EFC_STD},  {"explode_direct", EFC_SINGLE},   {"shoot", EFC_SHOOT},
		{"flame", EFC_FLAME},     {"push", EFC_PUSH}, {"changemodel", EFC_CHANGEMODEL}, {"dynamic_light", EFC_DYNAMIC_LIGHT},
	};
	static_assert(std::size(BUILT_IN) == EFC_TOTAL);
	for (i32 id = 0; id < i32(std::size(BUILT_IN)); id++) {
		CStdEffect* effect = MakeEffect(BUILT_IN[id].classId);
		if (!effect) {
			continue;
		}
		effect->m_Name.Set(BUILT_IN[id].name);
		if (RegisterEffect(effect, BUILT_IN[id].name, id, false) == -1) {
			DeleteObject(effect);
		}
	}
}

void CEffectsManager::Init(const CEffectsManager* before) {
	gm->DPrintf("CEffectsManager::Init()");
	DumpClasses();
	for (i32 i = 0; before && i < before->GetEffectCount(); i++) {
		i32 id;
		const char* name = before->GetEffectByIndex(i, &id, "");
		m_Names.Add(name, id);
		m_nNextId = before->m_nNextId;
	}
	MakeBuiltIn();
	LoadEffectsScript();
	for (i32 id = 0; id < MOST_EFFECTS; id++) {
		if (const CStdEffect* effect = m_pEffects[id]) {
			const char* name = GetEffectName(id);
			gm->DPrintf("Dumping effect Entry %d, name \"%s\"", id, name ? name : "_INVALID_");
			effect->Dump();
		}
	}
}

void CEffectsManager::PrecacheEffects(const char* mapName, const TClientRecord* client) {
	char map[129];
	CopyText(map, mapName);
	for (char& c : map) {
		c = LowerCase(c);
	}
	gm->DPrintf("Precaching effects for client %s, map %s...", client ? client->name.text : "<local>", map);
	for (i32 id = 0; id < MOST_EFFECTS; id++) {
		if (m_pEffects[id]) {
			m_pEffects[id]->Precache(map, client);
		}
	}
}

// --- Registration

bool CEffectsManager::MayRegister(const char* name, i32 id) const {
	if (IsEffectRegistered(name)) {
		gm->Error(0, "Attemp register effect \"%s\", but effect already registred\nAction aborted", name);
		return false;
	}
	if (GetEffect(id)) {
		gm->Error(0, "Attemp register effect \"%s\", id %d, but effect already registred\nAction aborted", name, id);
		return false;
	}
	return true;
}

i32 CEffectsManager::TakeNextId(const CStdEffect& effect, const char* name) {
	if (const i32 known = GetEffectId(name); known != -1) {
		return known;
	}
	if (m_nNextId > MOST_EFFECTS) {
		gm->Warning(0, "Too many effects: \"%s\" is left out", effect.GetName());
		return -1;
	}
	const i32 id = m_nNextId++;
	const CStdEffect* present = m_pEffects[id];
	if (present && present->GetClassId() != effect.GetClassId()) {
		gm->Error(0, " Effect classes missmatch ( %d != %d )", present->GetClassId(), effect.GetClassId());
	}
	return id;
}

i32 CEffectsManager::RegisterEffect(CStdEffect* effect, const char* name, i32 id, bool overwrite) {
	if (!name || (!overwrite && !MayRegister(name, id))) {
		return -1;
	}
	const bool isForced = id != ANY_ID;
	if (!isForced) {
		id = TakeNextId(*effect, name);
		if (id == -1) {
			return -1;
		}
	}
	DeleteObject(m_pEffects[id]);
	m_pEffects[id] = effect;
	effect->m_nId = id;
	const i32 known = GetEffectId(name);
	if (known == -1) {
		m_Names.Add(name, id);
	} else if (known != id) {
		gm->Error(0,
		          "CEffectsManager::RegisterEffect( \"%s\" )\nEffect ID Missmatch\n"
		          "This effect already registred with different id (%d, %d)",
		          name, id, known);
	}
	gm->DPrintf("Registring Effect, name \"%s\", %s %d", name, isForced ? "id_forced" : "id_auto", id);
	return id;
}

// --- Questions

const char* CEffectsManager::GetEffectByIndex(i32 index, i32* id, const char* fallback) const {
	intptr_t value = -1;
	const char* name = fallback;
	if (index >= 0 && index < GetEffectCount()) {
		m_Names.GetByIndex(&value, &name, index);
	}
	if (id) {
		*id = i32(value);
	}
	return name;
}

f32 CEffectsManager::GetEffectRadius(i32 id) const {
	const CStdEffect* effect = GetEffect(id);
	return effect ? effect->GetRadius() : 0;
}

f32 CEffectsManager::GetEffectDamage(i32 id) const {
	const CStdEffect* effect = GetEffect(id);
	return effect ? effect->GetDamage() : 0;
}

// --- Casting

void CEffectsManager::Cast(i32 id, const EffectCast& cast) {
	static constexpr i32 MOST_NESTED = 16;
	static i32 s_nNested = 0;
	CStdEffect* effect = GetEffect(id);
	if (!effect) {
		gm->Printf("Failure to Create Effect with Id %d", id);
		return;
	}
	if (s_nNested == MOST_NESTED) {
		gm->Warning(0, "Effect \"%s\" casts itself without end", effect->GetName());
		return;
	}
	if (!effect->m_bPrecached) {
		gm->Warning(0, "Try to create non-precached effect (name: %s, map: %s)", effect->GetName(), GetMapName());
		if (!cast.entity && !cast.origin) {
			effect->Precache(GetMapName(), nullptr);
		}
	}
	s_nNested++;
	effect->Execute(cast);
	s_nNested--;
}

void CEffectsManager::CreateEffect(i32 id, i32 room) {
	Cast(id, {.room = room});
}

void CEffectsManager::CreateEffect(i32 id, CEntity* entity) {
	Cast(id, {.room = entity ? entity->GetRoomNumber() : -1, .entity = entity});
}

void CEffectsManager::CreateEffect(i32 id, i32 room, const QVec3& origin) {
	Cast(id, {.room = room, .origin = origin});
}

void CEffectsManager::CreateEffect(i32 id, i32 room, const QVec3& origin, const QVec3& direction) {
	Cast(id, {.room = room, .origin = origin, .direction = direction});
}

void CEffectsManager::CreateEffect(i32 id, CEntity* entity, const QVec3& origin, const QVec3& direction, i32 extra) {
	EffectCast cast = {.room = entity ? entity->GetRoomNumber() : -1, .entity = entity, .direction = direction, .info = extra};
	if (!(origin == QVec3{})) {
		cast.origin = origin;
	}
	Cast(id, cast);
}

void CEffectsManager::StopEffect(i32 id, CEntity* entity) {
	if (CStdEffect* effect = GetEffect(id)) {
		effect->Stop(entity);
	} else {
		gm->Printf("Failure to find effect with id %d", id);
	}
}

// --- Saves

// Marks the hash of a name. Older saves hold the ids themselves, and an entity without an effect has -1.
static constexpr u32 IS_NAME = 0x40000000, KIND = 0xC0000000;

static u32 HashName(const char* name) {
	u32 hash = 2166136261;
	for (; *name; name++) {
		hash = (hash ^ u8(*name)) * 16777619;
	}
	return (hash & ~KIND) | IS_NAME;
}

i32 CEffectsManager::FindByHash(u32 hash) const {
	for (i32 i = 0; i < GetEffectCount(); i++) {
		i32 id;
		if (HashName(GetEffectByIndex(i, &id, "")) == hash) {
			return id;
		}
	}
	return -1;
}

void ArchiveEffectId(CMedia& media, i32& id) {
	const char* name = media.saving && g_pEffMgr ? g_pEffMgr->GetEffectName(id) : nullptr;
	u32 saved = name ? HashName(name) : u32(id);
	media.Archive(saved);
	if (!media.saving && !media.failed) {
		id = (saved & KIND) != IS_NAME ? i32(saved) : g_pEffMgr ? g_pEffMgr->FindByHash(saved) : -1;
	}
}
