// The sounds that the level's file "doors_info" gives to its doors.
#include <cstring>

#include "engine/game_import.h"
#include "engine/resources.h"
#include "game/core/level_state.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door.h"

static constexpr u32 DOORS = ET_DOOR | ET_DOOREX;

void CEntityManager::LoadDoorSounds(const char* door, const char* opening, const char* closing, bool mayHaveMoved) {
	TShortString name;
	name.Set(door);
	char* colon = std::strchr(name.text, ':');
	if (colon) {
		*colon = 0;
		const i32 room = FindRoomByName(colon + 1);
		if (room == -1) {
			gm->Warning(0, "Can't find room %s to process door sounds!", colon + 1);
			return;
		}
		for (CEntity* entity = m_Rooms[room].m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
			if (!std::strcmp(entity->GetPrintName(), name.text)) {
				ApplyDoorSounds(entity, opening, closing);
				return;
			}
		}
		if (!mayHaveMoved) {
			return;
		}
	}
	for (CEntity* entity : m_Entities) {
		if (!(entity->m_dwType & DOORS) || std::strcmp(entity->GetPrintName(), name.text)) {
			continue;
		}
		// The door of a lift is in another room now, where one of the same name may have its own sounds.
		const CDoor* found = static_cast<CDoor*>(entity);
		const bool keepsOpening = colon && found->m_nOpenSound != -1, keepsClosing = colon && found->m_nCloseSound != -1;
		ApplyDoorSounds(entity, keepsOpening ? "" : opening, keepsClosing ? "" : closing);
	}
}

// An empty name leaves the sound unchanged.
static void SetSound(i32& sound, const char* name) {
	if (name && *name) {
		ResName file;
		file.Set(name);
		sound = gm->pCM->RegisterSound(&file);
	}
}

void CEntityManager::ApplyDoorSounds(CEntity* entity, const char* opening, const char* closing) {
	if (entity->m_dwType & DOORS) {
		CDoor* door = static_cast<CDoor*>(entity);
		SetSound(door->m_nOpenSound, opening);
		SetSound(door->m_nCloseSound, closing);
	}
}

void CEntityManager::ReadDoorSounds(bool isLoadedGame) {
	TShortString path;
	FormatText(path.text, sizeof path.text, "%s\\doors_info", GetMapDirectory());
	CScript script;
	if (!script.LoadFile(path.text, TAG_LOADING)) {
		return;
	}
	script.MatchToken("door_sounds");
	while (!script.AtEnd()) {
		TShortString door, opening, closing;
		script.ReadQuoted(door, '"');
		if (door.IsEmpty()) {
			return; // there is no quoted name, which has been reported
		}
		script.ReadQuoted(opening, '"');
		script.ReadQuoted(closing, '"');
		LoadDoorSounds(door.text, opening.text, closing.text, isLoadedGame);
	}
}
