// Sounds, triggers and rooms for the host's tools.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/resources.h"
#include "game/core/level_state.h"
#include "game/editors/host_tools/editor_interface.h"
#include "game/editors/host_tools/optional_values.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"

// --- Sounds

i32 CEntityEditorInterface::GetEntitySound(CEntity* entity) {
	return IsValidEntity(entity) ? entity->nLoopSound : 0;
}

bool CEntityEditorInterface::SetEntitySound(CEntity* entity, const char* name) {
	if (!IsValidEntity(entity)) {
		return false;
	}
	entity->SetLoopSound(name);
	return true;
}

const char* CEntityEditorInterface::GetSoundFileName(i32 sound) {
	ISoundObject* object = sound != -1 && gm->pSound->IsValidSound(sound) ? gm->pSound->GetSound(sound) : nullptr;
	return object ? object->GetName() : "";
}

const char* CEntityEditorInterface::GetEntitySoundFileName(CEntity* entity) {
	return GetSoundFileName(GetEntitySound(entity));
}

bool CEntityEditorInterface::GetSoundHandle(CEntity* entity, i32* out) {
	if (!IsValidEntity(entity) || entity->m_dwType != ET_SOUND) {
		return false;
	}
	Give(out, static_cast<CSound*>(entity)->GetSoundHandle());
	return true;
}

bool CEntityEditorInterface::SetSoundHandle(CEntity* entity, i32 sound) {
	if (!IsValidEntity(entity) || entity->m_dwType != ET_SOUND) {
		return false;
	}
	static_cast<CSound*>(entity)->SetSoundHandle(sound);
	return true;
}

i32 CEntityEditorInterface::GetSoundEntityHandle(CEntity* entity) {
	i32 sound = -1;
	GetSoundHandle(entity, &sound);
	return sound;
}

const char* CEntityEditorInterface::GetSoundEntityFileName(CEntity* entity) {
	return GetSoundFileName(GetSoundEntityHandle(entity));
}

void CEntityEditorInterface::LoadDoorSounds(const char* door, const char* opening, const char* closing) {
	if (g_pEM) {
		g_pEM->LoadDoorSounds(door, opening, closing);
	}
}

// --- Triggers

static CTrigger* AsTrigger(CEntity* entity) {
	return g_EntityEditorInterface.IsValidEntity(entity) && entity->m_dwType == ET_TRIGGER ? static_cast<CTrigger*>(entity) : nullptr;
}

bool CEntityEditorInterface::GetTriggerSettings(CEntity* entity, i32* type, const char** variable, i32* effect, f32* damage, f32* period,
                                                u32* activators) {
	const CTrigger* trigger = AsTrigger(entity);
	if (!trigger) {
		return false;
	}
	Give(type, trigger->m_nTriggerType);
	Give(variable, static_cast<const char*>(trigger->m_sSMVarName.text));
	Give(effect, trigger->m_nEffectId);
	Give(damage, trigger->m_fDamageAmount);
	Give(period, trigger->m_fPeriod);
	Give(activators, trigger->m_dwActivators);
	return true;
}

bool CEntityEditorInterface::SetTriggerSettings(CEntity* entity, const i32* type, const char* variable, const i32* effect,
                                                const f32* damage, const f32* period, const u32* activators) {
	CTrigger* trigger = AsTrigger(entity);
	if (!trigger) {
		return false;
	}
	Take(trigger->m_nTriggerType, type);
	if (variable) {
		trigger->m_sSMVarName.Set(variable);
	}
	Take(trigger->m_nEffectId, effect);
	if (damage) {
		trigger->m_fDamageAmount = std::max(*damage, 0.0f);
	}
	if (period) {
		trigger->m_fPeriod = std::max(*period, 0.0f);
	}
	Take(trigger->m_dwActivators, activators);
	return true;
}

// --- Rooms

i32 CEntityEditorInterface::GetRoomCount() {
	return g_pEM ? g_pEM->m_nRooms : 0;
}

const char* CEntityEditorInterface::GetRoomName(i32 room) {
	return IsValidRoom(room) ? g_pEM->m_Rooms[room].GetName() : "";
}

bool CEntityEditorInterface::GetRoomBox(i32 room, BBox* out) {
	if (!IsValidRoom(room)) {
		return false;
	}
	BBox box = g_pEM->m_Rooms[room].m_RoomBox;
	box.max.y -= ROOM_HEADROOM;
	Give(out, box);
	return true;
}

i32 CEntityEditorInterface::FindRoom(const char* name) {
	return g_pEM ? g_pEM->FindRoomByName(name) : -1;
}

i32 CEntityEditorInterface::GetEntityRoomFlags(CEntity* entity, i32* rooms, bool locatedIn) {
	return IsValidEntity(entity) ? entity->GetRoomFlags(rooms, locatedIn) : 0;
}

bool CEntityEditorInterface::SetEntityRoomFlags(CEntity* entity, const i32* rooms, i32 count, bool locatedIn) {
	return IsValidEntity(entity) && entity->SetRoomFlags(rooms, count, locatedIn);
}

// --- The level

const char* CEntityEditorInterface::GetMapDirectory() {
	return ::GetMapDirectory();
}

const char* CEntityEditorInterface::GetMapName() {
	return ::GetMapName();
}

void CEntityEditorInterface::ClearLevelOnClients(CEntity* entity, intptr_t) {
	if (IsValidEntity(entity)) {
		gm->SendClientFX(ClientFXRecord(EFX_CLEARLEVEL));
	}
}
