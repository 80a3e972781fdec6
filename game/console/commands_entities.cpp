// Sends events to entities, and moves and removes them.
#include <algorithm>
#include <string>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/text.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/tai_debugger.h"
#include "game/console/command_tools.h"
#include "game/core/events/event_names.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/weapons/ai_item_info.h"

// --- Events

void Cmd_dumpevents(CVarsContainer& words) {
	g_EventPool.DumpStatistics();
}

// Word 2 names the event, and all following words are its arguments.
static void SendEventOfWords(CEntity& entity, const CVarsContainer& words) {
	const char* name = words.GetString(2);
	const i32 id = g_pEventNames->GetEventId(name);
	if (id == ET_Null) {
		gm->Printf("Error ! Invalid Event Name '%s'.", name);
		return;
	}
	if (EventPtr event = NewEvent(id)) {
		for (i32 word = 3; word < words.count; word++) {
			event->args.AddString(words.GetString(word));
		}
		entity.Post(std::move(event));
	}
}

void Cmd_send_event_to_entity(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: send_event_to_entity entity_name event_code [ param_1 ... param_n ]")) {
		return;
	}
	if (CEntity* entity = g_pEM->FindEntityByName(words.GetString(1))) {
		SendEventOfWords(*entity, words);
	} else {
		gm->Printf("Error ! Entity with name '%s' not found.", words.GetString(1));
	}
}

void Cmd_send_event_to_entity_by_id(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: send_event_to_entity_by_id entity_id event_code [ param_1 ... param_n ]")) {
		return;
	}
	if (CEntity* entity = g_pEM->GetEntityAt(words.GetInt(1))) {
		SendEventOfWords(*entity, words);
	} else {
		gm->Printf("Error ! Entity with id %d not found.", words.GetInt(1));
	}
}

void Cmd_send_event_to_entity_by_uid(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: send_event_to_entity_by_uid entity_uid event_code [ param_1 ... param_n ]")) {
		return;
	}
	if (CEntity* entity = g_pEM->FindEntityByUID(EntityUid(words.GetInt(1)))) {
		SendEventOfWords(*entity, words);
	} else {
		gm->Printf("Error ! Entity with uid %d not found.", words.GetInt(1));
	}
}

// --- Clearing the level

struct KillKind {
	std::string_view keyword;
	u32 types;
	bool isForMarkers;
};

static constexpr KillKind KILL_KINDS[] = {
	{"", ET_ACTOR | ET_ITEM | ET_DESTRUCTIBLE | ET_TECHNICS | ET_PROJECTILE, false},
	{"actor", ET_ACTOR, false},
	{"mark", ET_ITEM, true},
	{"item", ET_ITEM, false},
	{"destructible", ET_DESTRUCTIBLE, false},
	{"technics", ET_TECHNICS, false},
	{"projectile", ET_PROJECTILE, false},
};

// Actors and items can simply be removed; everything else has to break.
static void RemoveActorsAndItems(const KillKind& kind) {
	for (CEntity* entity : g_pEM->m_Entities) {
		if (!(entity->m_dwType & kind.types)) {
			continue;
		}
		if (entity->m_dwType == ET_ACTOR) {
			entity->Post(NewEvent(ET_Delete));
		} else if (entity->m_dwType == ET_ITEM) {
			const CAIItemInfo* info = entity->GetItemInfo();
			const bool isMarker = info && info->m_nItemType == AIT_MARKER;
			if (isMarker == kind.isForMarkers) {
				entity->m_dwState |= ESB_DYING;
			}
		}
	}
}

void Cmd_killentities(CVarsContainer& words) {
	static constexpr u32 BREAKING = ET_DESTRUCTIBLE | ET_TECHNICS | ET_PROJECTILE;
	static constexpr f32 DAMAGE = 10000;
	const auto* kind = std::find_if(std::begin(KILL_KINDS), std::end(KILL_KINDS),
	                                [&](const KillKind& other) { return other.keyword == words.GetString(1); });
	if (kind == std::end(KILL_KINDS)) {
		gm->Printf("%s [actor|mark|destructible|technics|projectile]", words.GetString(0));
		return;
	}
	if (kind->types & BREAKING) {
		g_pEM->BroadcastEvent(NewDamage(NO_ENTITY, NO_ENTITY, DAMAGE, MOD_NONE), kind->types & BREAKING);
	}
	RemoveActorsAndItems(*kind);
}

// --- Moving the player

static void TeleportPlayer(CEntity& player, const char* what, const char* name, const Placement& place, i32 room) {
	player.SetPosition(place.position, place.angles, room);
	gm->Printf("As you wish...teletorting to %s \"%s\"", what, name);
	gm->Printf("Room: %d (%s) Origin: %f,%f,%f of Target", room, player.GetRoomName(), f64(place.position.x), f64(place.position.y),
	           f64(place.position.z));
	gm->pCmd->ExecuteText("playerpos", EXEC_APPEND);
}

// Below the middle of the room, on top of whatever is there.
static QVec3 FindPlaceInRoom(CEntity& player, const CRoom& room) {
	BBox volume = room.m_RoomBox;
	volume.max.y -= ROOM_HEADROOM;
	const QVec3 middle = BBoxCenter(volume);
	TraceResult ground;
	g_pEM->TraceEx(&ground, &player, middle, {middle.x, volume.min.y, middle.z}, *player.GetLocalBox(), 0, 0, false);
	return ground.end;
}

void Cmd_player_teleport_to_room(CVarsContainer& words) {
	if (!HasWords(words, 1, "Usage: player_teleport_to_room")) {
		return;
	}
	const char* name = words.GetString(1);
	const i32 room = g_pEM->FindRoomByName(name);
	if (room == -1) {
		gm->Printf("Error ! Room with name '%s' not found.", name);
		return;
	}
	if (CEntity* player = g_pEM->GetLocalPlayer()) {
		const QVec3 place = FindPlaceInRoom(*player, g_pEM->m_Rooms[room]);
		TeleportPlayer(*player, "room", name, {place, player->angles}, room);
	}
}

static void MovePlayerAhead() {
	static constexpr f32 WAY = 3000;
	if (CEntity* player = g_pEM->GetLocalPlayer()) {
		QVec3 forward;
		player->GetForward(forward);
		player->SetPosition(player->origin + forward * WAY, player->angles, player->room);
	}
}

void Cmd_player_teleport_to_entity(CVarsContainer& words) {
	if (words.count < 2) {
		MovePlayerAhead();
		return;
	}
	const char* name = words.GetString(1);
	const i32 index = words.GetInt(1) ? words.GetInt(1) : g_pEM->FindEntityIndexByName(name);
	if (index == NO_ENTITY || index == 0) {
		gm->Printf("Error ! Entity with name '%s' not found.", name);
		return;
	}
	const CEntity* target = g_pEM->GetEntityAt(index);
	CEntity* player = g_pEM->GetLocalPlayer();
	if (target && player) {
		TeleportPlayer(*player, "entity", target->GetPrintName(), {target->origin, target->angles}, target->room);
	}
}

// --- The actor that the AI debugger shows

static CActor* GetShownActor(const char* complaint) {
	CActor* actor = g_pTAIDebugger ? g_pTAIDebugger->GetSelectedActor() : nullptr;
	if (!actor) {
		gm->Printf("%s", complaint);
	}
	return actor;
}

static void PostText(CEntity& entity, i32 eventId, const char* text) {
	entity.Post(MakeEvent(eventId, text));
}

void Cmd_setitemflag(CVarsContainer& words) {
	CActor* actor = HasWords(words, 2, "Usage: setitemflag <slotname> 0|1") ? GetShownActor("No debug monster") : nullptr;
	if (!actor) {
		return;
	}
	std::string name = words.GetString(1);
	std::transform(name.begin(), name.end(), name.begin(), LowerCase);
	const i32 slot = GetItemSlotByName(name.c_str());
	if (slot == eAttSlotTotal) {
		gm->Printf("Bad slot name %s", words.GetString(1));
	} else {
		actor->SetItemFlag(slot, words.GetInt(2) != 0);
	}
}

void Cmd_start_animation(CVarsContainer& words) {
	if (CActor* actor = GetShownActor(g_pTAIDebugger ? "No debug actor" : "Not in debug mode")) {
		PostText(*actor, ET_SetAnim, words.GetString(1));
	}
}

void Cmd_setbehavior(CVarsContainer& words) {
	if (CActor* actor = GetShownActor(g_pTAIDebugger ? "Can't find debug actor" : "Debugger not inited")) {
		PostText(*actor, ET_SetBehavior, words.GetString(1));
	}
}

void Cmd_set_debug_glance(CVarsContainer& words) {
	if (const CEntity* entity = GetDebugEntity()) {
		g_vDebugGlance = entity->origin;
	}
}
