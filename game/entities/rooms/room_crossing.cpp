// Notices when an entity crosses into another room, and keeps the rooms that list it by hand.
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

i32 CEntity::TraceFromCenter(const QVec3& end) {
	QVec3 offset;
	GetCenterOffset(offset);
	const i32 found = FindEnteredRoom(origin + offset, end);
	return found != -1 ? found : room;
}

void CEntity::EnterRoom(i32 newRoom) {
	OnRoomChange(room, newRoom);
	room = newRoom;
	if (!(m_dwState & ESB_NO_RELINK)) {
		g_pEM->LinkToRooms(this);
	}
}

void CEntity::JumpTo(const QVec3& position) {
	QVec3 offset;
	GetCenterOffset(offset);
	const i32 found = TraceFromCenter(position + offset);
	SetOrigin(position);
	if (room != -1 && found != room) {
		EnterRoom(found);
	}
	g_pEM->WakeEntity(this, 0); // what stands still takes its solid body along in its next update
}

void CEntity::UpdateRoom(const QVec3& previousOrigin) {
	const bool relinks = !(m_dwState & ESB_NO_RELINK);
	if (m_dwType & ET_FREEMOVE) {
		QVec3 centre;
		GetCenter(centre);
		// A new entity hasn't come from anywhere.
		const i32 found = m_dwState & ESB_ROOM_NOT_TRACKED ? -1 : FindEnteredRoom(m_vProbePoint, centre);
		m_vProbePoint = centre;
		m_dwState &= ~ESB_ROOM_NOT_TRACKED;
		if (found != -1) {
			EnterRoom(found);
		}
	}
	if (relinks) {
		TestRoomBox(previousOrigin);
	}
}

// The room finds its entities by a box around all of them, which may have to grow.
void CEntity::TestRoomBox(const QVec3& previousOrigin) {
	if (m_nListRoom != -1) {
		g_pEM->m_Rooms[m_nListRoom].TestEntityBox(this, previousOrigin);
	}
}

// --- Rooms that list the entity although it may stand elsewhere

static RoomViewList ViewListOf(bool locatedIn) {
	return locatedIn ? RVL_LOCATED_IN : RVL_VIEWED_FROM;
}

static void LeaveViewLists(CEntity* entity, bool locatedIn) {
	for (CRoom& room : g_pEM->m_Rooms) {
		room.RemoveViewLink(entity, ViewListOf(locatedIn));
	}
}

i32 CEntity::GetRoomFlags(i32* rooms, bool locatedIn) {
	i32 count = 0;
	for (i32 i = 0; rooms && i < MAX_ROOMS; i++) {
		if (g_pEM->m_Rooms[i].HasViewLink(this, ViewListOf(locatedIn))) {
			rooms[count++] = i;
		}
	}
	return count;
}

bool CEntity::SetRoomFlags(const i32* rooms, i32 count, bool locatedIn) {
	if (!rooms) {
		return false;
	}
	LeaveViewLists(this, locatedIn);
	for (i32 i = 0; i < count; i++) {
		if (rooms[i] >= 0 && rooms[i] < MAX_ROOMS) {
			g_pEM->m_Rooms[rooms[i]].AddViewLink(this, ViewListOf(locatedIn));
		}
	}
	return true;
}

// A word is a room's number or its name. A word that looks like a number, even one with the digits a to f, is never a name.
static i32 FindRoomByWord(const CEventVar& word) {
	if (word.GetInt() != 0) {
		return word.GetInt();
	}
	const char* text = word.GetString();
	if (word.GetFloat() != 0 || text[strspn(text, "\t +-.0123456789abcdefABCDEF")] == '\0') {
		return 0;
	}
	TShortString name;
	name.Set(text);
	return g_pEM->FindRoomByName(name.text);
}

bool CEntity::SetRoomViewFlags(const char* words, bool locatedIn, bool clearFirst) {
	static constexpr const char* NO_ROOM = "An error, whale attempt to set vieved from information, room \"%.127s\", not found";
	if (!words) {
		return false;
	}
	CVarsContainer list;
	list.Tokenize(words);
	if (clearFirst) {
		LeaveViewLists(this, locatedIn);
	}
	for (i32 i = 0; i < list.count; i++) {
		const i32 found = FindRoomByWord(list.Get(i));
		if (found >= 0 && found < MAX_ROOMS) {
			g_pEM->m_Rooms[found].AddViewLink(this, ViewListOf(locatedIn));
		} else if (g_developer) {
			gm->Warning(0x10, NO_ROOM, list.GetString(i));
		} else {
			gm->Printf(NO_ROOM, list.GetString(i));
		}
	}
	return true;
}

// The text stays valid until the next call for the same list.
const char* CEntity::GetRoomListText(bool locatedIn) {
	static char texts[2][2048];
	char(&text)[2048] = texts[locatedIn];
	size_t length = 0;
	text[0] = '\0';
	for (CRoom& room : g_pEM->m_Rooms) {
		if (!room.HasViewLink(this, ViewListOf(locatedIn))) {
			continue;
		}
		TShortString name;
		name.Set(room.GetName());
		if (length + size_t(name.length) + 1 >= sizeof text) {
			break;
		}
		length += size_t(FormatText(text + length, sizeof text - length, "%s ", name.text));
	}
	if (length > 0) {
		text[length - 1] = '\0';
	}
	return text;
}
