#include "game/console/command_tools.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/resources.h"
#include "engine/trace_records.h"
#include "game/core/game_cvars.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/physic_force_lines.h"

bool HasWords(const CVarsContainer& words, i32 needed, const char* usage) {
	if (words.count > needed) {
		return true;
	}
	gm->Printf("%s", usage);
	return false;
}

bool HasNumber(const CVarsContainer& words, const char* usage) {
	CEventVar word = words.Get(1);
	word.DetectType();
	if (word.type == EVT_INTEGER) {
		return true;
	}
	gm->Printf("%s", usage);
	return false;
}

bool IsWord(const CVarsContainer& words, i32 index, const char* word) {
	return std::strcmp(words.GetString(index), word) == 0;
}

static i32 s_nOwnLines = 0; // that run now, one inside the other

// A script also has the rights when it answers a player, for example to count votes.
bool IsAdmin(const char* complaint) {
	const bool isAdmin = s_nOwnLines > 0 || gm->IsClientAdmin(gm->GetCommandClient());
	if (!isAdmin) {
		gm->Printf("%s", complaint);
	}
	return isAdmin;
}

bool MayReachOthers() {
	return !g_gamemode || gm->GetCommandClient() == -1 || IsAdmin("That needs the rights of the server.");
}

void RunOwnLine(const char* line, ExecuteMode mode) {
	s_nOwnLines++;
	gm->pCmd->ExecuteText(line, mode);
	s_nOwnLines--;
}

bool HasModel(const std::string& file) {
	ResName name;
	name.Set(file.c_str());
	const bool exists = gm->pCM->RegisterModel(&name) != -1;
	if (!exists) {
		gm->Printf("Can't load model %s", file.c_str());
	}
	return exists;
}

CEntity* FindCommandEntity() {
	const TClientRecord* record = g_pEM ? g_pEM->m_pClients->Find(gm->GetCommandClient()) : nullptr;
	return record ? record->entity : nullptr;
}

CEntity* GetCommandEntity() {
	CEntity* entity = FindCommandEntity();
	if (!entity) {
		gm->Printf("%s", gm->GetCommandClient() == -1 ? "Invalid client" : "You're not in game");
	}
	return entity;
}

static CEntity* FindAimedEntity() {
	static constexpr f32 REACH = 90000, HALF_SIZE = 100;
	static constexpr BBox BEAM = {{-HALF_SIZE, -HALF_SIZE, -HALF_SIZE}, {HALF_SIZE, HALF_SIZE, HALF_SIZE}};
	static constexpr u32 WHITE = 0xFFFFFFFF;
	CEntity* viewer = GetDebugEntity();
	if (!viewer) {
		return nullptr;
	}
	QVec3 start, direction;
	viewer->GetAttackStartPosition(start);
	viewer->GetAimDirection(direction);
	const QVec3 way = Normalized(direction) * REACH;
	TraceResult hit;
	g_pEM->TraceEx(&hit, viewer, start, start + way, BEAM, 0, 1, true);
	PhysicDrawForce(start, way, WHITE);
	return hit.startSolid || hit.fraction >= 1 ? nullptr : g_pEM->GetEntityAt(hit.entity);
}

CEntity* TraceAimedEntity() {
	CEntity* entity = FindAimedEntity();
	if (!entity) {
		gm->Printf("Can't trace to entity");
	}
	return entity;
}

CNodeEditor* GetOpenNodeEditor() {
	if (!g_pNodeEditor) {
		gm->Printf("Non edit mode");
	}
	return g_pNodeEditor;
}

void PrintLines(std::initializer_list<const char*> lines) {
	for (const char* line : lines) {
		gm->Printf("%s", line);
	}
}
