// The level's object script: a line for each object, which spawns it when the script runs.
#include <algorithm>

#include "engine/file_system.h"
#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/core/level_state.h"
#include "game/core/text/path_text.h"
#include "game/core/text/quoted_text.h"
#include "game/core/text/text_tools.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"
#include "game/scripting/lua/lua_script.h"

std::string CEntityEditor::ObjFilePath() {
	return std::string(GetMapDirectory()) + "/lua/" + GetMapName() + "_obj.lua";
}

// --- Writing

// Each field is KEY=VALUE; in the script's table.

static void AddText(std::string& line, const char* key, const std::string& text) {
	line += std::string(key) + "=" + QuoteForScript(text) + ";";
}

static void AddVector(std::string& line, const char* key, const QVec3& vector) {
	line += MakeText("%s=QVec3:new(%.3f, %.3f, %.3f);", key, f64(vector.x), f64(vector.y), f64(vector.z)).text;
}

static void AddNumber(std::string& line, const char* key, f32 number) {
	line += MakeText("%s=%.3f;", key, f64(number)).text;
}

static void AddBox(std::string& line, const CFakeObject& object) {
	AddVector(line, "minbbox", object.localBox.min);
	AddVector(line, "maxbbox", object.localBox.max);
}

static void AddModel(std::string& line, const CFakeObject& object) {
	if (object.m_pModel) {
		std::string file = object.m_pModel->GetName();
		NormalizePath(file.data());
		AddText(line, "mifname", file.c_str());
	}
}

static void AddCommonFields(std::string& line, CFakeObject& object) {
	const QEuler& angles = object.angles;
	AddText(line, "entity_type", g_pEM->GetTypeKeyword(object.m_dwRealType));
	if (object.m_pszName) {
		AddText(line, "name", object.m_pszName);
	}
	AddVector(line, "origin", object.origin);
	line += MakeText("euler=QEuler:new(%.2f, %.2f, %.2f);", f64(angles.elevation), f64(angles.heading), f64(angles.roll)).text;
	AddText(line, "room", object.GetRoomName());
	if (object.m_pszPropertyText) {
		std::string settings = object.m_pszPropertyText;
		std::erase(settings, '\r');
		AddText(line, "udp", settings);
	}
}

static std::string GetKeywords(u32 types) {
	std::string keywords;
	for (; types; types &= types - 1) {
		keywords += std::string(g_pEM->GetTypeKeyword(types)) + " ";
	}
	return keywords;
}

static void AddFieldsOfKind(std::string& line, CFakeObject& object) {
	switch (object.m_dwRealType) {
	case ET_DUMMY:
	case ET_ITEM:
		AddBox(line, object);
		AddModel(line, object);
		break;
	case ET_TRIGGER:
		AddBox(line, object);
		AddText(line, "type", object.GetTriggerTypeName());
		AddText(line, "effect", object.GetEffectName());
		AddText(line, "objectmask", GetKeywords(object.m_dwObjectMask));
		break;
	case ET_PIROPATRON:
		AddBox(line, object);
		AddText(line, "effect", object.GetEffectName());
		AddNumber(line, "damage", object.m_fDamage);
		AddNumber(line, "force", object.m_fForce);
		break;
	case ET_RAGDOLL:
	case ET_ANIMOBJECT:
		AddModel(line, object);
		if (const char* animation = object.GetModelName()) {
			AddText(line, "animname", animation);
		}
		break;
	case ET_ACTOR:
	case ET_TECHNICS:
	case ET_PHYSICITEM:
	case ET_SIMPLEPHYSIC:
	case ET_COMPOSITEPHYSIC: AddModel(line, object); break;
	default: // the editor can't add these, but a designer may have written them
		AddBox(line, object);
		AddModel(line, object);
		break;
	}
}

static std::string MakeSpawnLine(CFakeObject& object) {
	std::string line = "ent_table={";
	AddCommonFields(line, object);
	AddFieldsOfKind(line, object);
	return line + "} SpawnEntity(\"ent_table\");free(ent_table);ent_table=nil;\n";
}

void CEntityEditor::WriteScript(const std::string& path, const std::string& script) const {
	if (m_bPendingLoad) {
		gm->Warning(FILE_WARNING, "'%s' isn't written while '%s' is waiting to be loaded", path.c_str(), m_sPendingLoadPath.c_str());
		return;
	}
	CFileWriter file;
	if (!file.Open(path.c_str())) {
		gm->Warning(FILE_WARNING, "Can't open file '%s'", path.c_str());
		return;
	}
	file.Write(script.data(), script.size());
	file.Close();
}

void CEntityEditor::SaveEntities(const char* path) {
	const std::string file = path ? path : ObjFilePath();
	if (!m_bHasLoaded && file == ObjFilePath() && gm->pFS->Exists(file.c_str(), 3)) {
		gm->Warning(FILE_WARNING, "'%s' isn't written over before loadeditorsentities has succeeded", file.c_str());
		return;
	}
	std::vector<CFakeObject*> objects;
	ForEachEditedObject([&](CFakeObject& object) { objects.push_back(&object); });
	// Sorted by the time of their creation, because some objects need earlier ones.
	std::sort(objects.begin(), objects.end(), [](const CFakeObject* a, const CFakeObject* b) { return a->m_nUID < b->m_nUID; });
	std::string script;
	for (CFakeObject* object : objects) {
		script += MakeSpawnLine(*object);
	}
	WriteScript(file, script);
}

// --- Loading

void CEntityEditor::LoadEntities(const char* path) {
	if (!gm->pFS->Exists(path, 3)) {
		gm->Printf("Can't open file %s", path);
		return;
	}
	DeleteAllEntities();
	SetCurrent(nullptr);
	m_sPendingLoadPath = path;
	m_dwPendingLoadTime = GetGameTime();
	m_bPendingLoad = true;
}

void CEntityEditor::RunPendingLoad() {
	static constexpr u32 WAIT = 3000; // long enough for even the slowest of the removed objects
	if (!m_bPendingLoad || GetGameTime() - m_dwPendingLoadTime <= WAIT) {
		return;
	}
	m_bPendingLoad = m_bHasLoaded = false;
	const std::string path = m_sPendingLoadPath;
	const bool isLoaded = g_pLuaScript && g_pLuaScript->RunFile(path.c_str()) == LS_DONE;
	if (g_pEntityEditor == this) { // the script may have closed it
		m_bHasLoaded = isLoaded;
	}
}
