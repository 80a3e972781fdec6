// Makes the objects of the level file: entities, spawn positions and physics systems.
#include <cstring>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/systems/physic_system.h"

static const char* GetRoomName(i32 room) {
	return room >= 0 && room < MAX_ROOMS ? g_pEM->m_Rooms[room].GetName() : "<unknownroom>";
}

// The object's type bit; the script is then behind the keyword. ET_INVALID_TYPE when the object has no type.
static u32 ReadType(CScript& settings, IModel* object) {
	if (!settings.FindKeyword("entity_type", true)) {
		return ET_INVALID_TYPE;
	}
	// While mistakes are being reported, the second keyword counts.
	if (game_popup_inroomlist_error && settings.FindKeyword("entity_type", false)) {
		gm->Warning(0, "Full pipiska: dublicated token 'entity_type' for object '%s' in room '%s'", object->GetName(),
		            GetRoomName(object->GetRoom()));
	}
	char keyword[128];
	settings.GetToken(keyword);
	return g_pEM->GetTypeMaskByName(keyword);
}

static bool IsLeftOut(u32 type, CScript& settings) {
	static constexpr u32 JOINTED = ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC | ET_CONSTRUCTION;
	return !(type & ET_ANY) || (type & u32(game_entityfilter.Int())) ||
	       (game_debug_load_only_jointed_physics && (type & JOINTED) && !settings.FindKeyword("jointedby", true));
}

static void ReportUnread(CScript& settings) {
	for (const std::string& setting : settings.FindUnread()) {
		gm->Printf("nothing reads the setting \"%s\"", setting.c_str());
	}
}

bool CEntityManager::ParseMapObject(CScript& settings, IModel* object) {
	settings.NoteKeywords();
	const u32 type = ReadType(settings, object);
	if (IsLeftOut(type, settings)) {
		return false;
	}
	g_nParsedEntities[LowestSetBit(type)]++;
	if (type == ET_SPAWNPOSITION) {
		AddSpawnPosition(settings, object);
		ReportUnread(settings);
		return false;
	}
	if (type == ET_CONSTRUCTION) {
		SpawnMapPhysics(settings, object, false);
		ReportUnread(settings);
		return false;
	}
	CEntity* entity = Create(type);
	if (!entity) {
		return false;
	}
	entity->MarkFromMap();
	entity->ReadPropertiesFromScript(&settings, object);
	entity->ReadModelParts();
	if (entity->room == -1) {
		gm->Error(1, "Full pipiska: Entity has not any room");
	} else {
		ReportUnread(settings);
	}
	LinkToRooms(entity);
	return true;
}

// Level designers give the file's path on their own machine, perhaps with its extension. The loader needs the part from the
// models folder on, without extension.
static void MakeSystemName(char (&out)[128], const char* fileName) {
	static constexpr char FOLDER[] = "models", EXTENSION[] = ".psy";
	const char* rest = FindSubstring(FOLDER, fileName);
	const bool hasSlash = *rest == '/' || *rest == '\\';
	if (std::strlen(FOLDER) + !hasSlash + std::strlen(rest) >= sizeof out - 1) {
		rest = "";
	}
	FormatText(out, sizeof out, "%s%s%s", FOLDER, *rest && !hasSlash ? "/" : "", rest);
	const std::string_view name = out;
	if (name.size() > std::strlen(EXTENSION) && EqualNoCase(name.substr(name.size() - std::strlen(EXTENSION)), EXTENSION)) {
		out[name.size() - std::strlen(EXTENSION)] = 0;
	}
}

static void PutOnGround(QVec3& position) {
	static constexpr f32 DEPTH = 10000;
	const TraceResult ground = TraceLevel(position, position - QVec3{0, DEPTH, 0});
	if (!ground.startSolid) {
		position = ground.end;
	}
}

void CEntityManager::SpawnMapPhysics(CScript& settings, IModel* object, bool single) {
	if (!settings.FindKeyword("psy_filename", true)) {
		return;
	}
	TShortString fileName;
	char system[128];
	MakeSystemName(system, settings.ReadQuoted(fileName, '\'').text);
	QVec3 position;
	QEuler angles;
	object->GetTransform(&position, &angles);
	if (settings.FindKeyword("place_on_ground", true)) {
		PutOnGround(position);
	}
	if (single) {
		CPhysicSystem::Spawn(system, object->GetRoom(), position, angles, &settings);
	} else {
		CPhysicSystem::SpawnEntities(system, object->GetRoom(), position, angles, &settings, object->GetName());
	}
}
