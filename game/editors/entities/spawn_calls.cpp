#include "game/editors/entities/spawn_calls.h"

#include <algorithm>
#include <initializer_list>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/core/text/path_text.h"
#include "game/core/text/quoted_text.h"
#include "game/core/text/text_tools.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/piro_patron.h"
#include "game/objects/sound.h"
#include "game/objects/triggers/trigger.h"

// --- Builds a call from its arguments, which are texts of any length

static std::string Call(const char* function, std::initializer_list<std::string> arguments) {
	std::string line = std::string(function) + "( ";
	const char* separator = "";
	for (const std::string& argument : arguments) {
		line += separator + argument;
		separator = ", ";
	}
	return line + " );\n";
}

static std::string Vector(const QVec3& vector) {
	return MakeText("QVec3:new(%.2f, %.2f, %.2f)", f64(vector.x), f64(vector.y), f64(vector.z)).text;
}

static std::string Angles(const QEuler& angles) {
	return MakeText("QEuler:new(%.2f, %.2f, %.2f)", f64(angles.elevation), f64(angles.heading), f64(angles.roll)).text;
}

static std::string Number(const char* form, f32 number) {
	return MakeText(form, f64(number)).text;
}

static std::string Flag(u32 bits) {
	return bits ? "true" : "false";
}

static std::string Text(const char* text) {
	return QuoteForScript(text ? text : "");
}

static std::string Effect(const char* name) {
	return Text(name ? name : "none");
}

static std::string File(const char* name) {
	std::string path = name ? name : "";
	std::replace(path.begin(), path.end(), '\\', '/');
	return QuoteForScript(path);
}

static std::string Model(const CEntity& entity) {
	std::string path = entity.m_pModel ? entity.m_pModel->GetName() : "";
	NormalizePath(path.data());
	return Text(path.c_str());
}

// --- One for each kind

static std::string MakeMarkerCall(CEntity& marker) {
	return Call("SpawnMarker", {Vector(marker.origin), Vector(marker.localBox.min), Vector(marker.localBox.max), Angles(marker.angles),
	                            Text(marker.GetRoomName()), Text(marker.GetPrintName())});
}

static std::string MakeTriggerCall(CTrigger& trigger) {
	return Call("SpawnTrigger", {Vector(trigger.origin), Vector(trigger.localBox.min), Vector(trigger.localBox.max), Angles(trigger.angles),
	                             Text(trigger.GetRoomName()), Text(trigger.GetPrintName()), Text(trigger.GetTriggerTypeName()),
	                             Effect(trigger.GetEffectName()), Number("%.3f", trigger.m_fPeriod),
	                             std::to_string(i32(trigger.m_dwActivators)), Number("%.3f", trigger.m_fDamageAmount)});
}

static std::string MakeChargeCall(CPiroPatron& charge) {
	return Call("SpawnPiropatron", {Vector(charge.origin), Vector(charge.localBox.min), Vector(charge.localBox.max),
	                                Text(charge.GetRoomName()), Text(charge.GetPrintName()), Angles(charge.angles),
	                                Number("%.2f", charge.m_fPushForce), Number("%.2f", charge.m_fDamage), Effect(charge.GetEffectName())});
}

static std::string MakeAnimObjectCall(CEntity& object) {
	return Call("SpawnAnimObject", {Model(object), Vector(object.origin), Text(object.GetRoomName()), Text(object.GetPrintName()),
	                                Angles(object.angles), Text(object.GetModelName()), Flag(object.m_dwState & ESB_NO_RELINK)});
}

static std::string MakeItemCall(CEntity& item) {
	return Call("SpawnItem",
	            {Model(item), Vector(item.origin), Vector(item.localBox.min), Vector(item.localBox.max), Text(item.GetRoomName()),
	             Text(item.GetPrintName()), Angles(item.angles), Flag(item.m_dwState & ESB_NO_RELINK)});
}

std::string MakeSoundCall(CSound& sound) {
	std::string name = sound.GetPrintName();
	if (const CEntity* followed = sound.m_Link.Get(); followed && followed->m_pszName) {
		name += std::string(":") + followed->m_pszName;
	}
	return Call("SpawnSound", {QuoteForScript(name), Vector(sound.origin), Text(sound.GetRoomName()), File(sound.GetStateMachineName()),
	                           File(sound.GetWaveName()), Flag(sound.IsActive()), Text(sound.GetRoomListText(false))});
}

static std::string MakeSpawnCall(CEntity& entity) {
	switch (entity.m_dwType) {
	case ET_DUMMY: return MakeMarkerCall(entity);
	case ET_TRIGGER: return MakeTriggerCall(static_cast<CTrigger&>(entity));
	case ET_PIROPATRON: return MakeChargeCall(static_cast<CPiroPatron&>(entity));
	case ET_ANIMOBJECT: return MakeAnimObjectCall(entity);
	case ET_ITEM: return MakeItemCall(entity);
	case ET_SOUND: return MakeSoundCall(static_cast<CSound&>(entity));
	default: return "";
	}
}

// While placeholders represent the level's objects, a script of the real ones would be incomplete.
void CEntityEditor::WriteSpawnCalls(const char* path) {
	const std::string name = path ? path : ObjFilePath();
	std::string script;
	bool hasPlaceholders = false;
	for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
		CEntity& entity = *g_pEM->GetEntityAt(index);
		hasPlaceholders |= entity.m_dwType == ET_FAKE_TYPE;
		if ((entity.m_dwState & (ESB_FROM_SCRIPT | ESB_DELETED)) == ESB_FROM_SCRIPT) {
			script += MakeSpawnCall(entity);
		}
	}
	if (hasPlaceholders || script.empty()) {
		gm->Warning(FILE_WARNING, "'%s' isn't written: %s", name.c_str(),
		            hasPlaceholders ? "placeholders stand for the level's objects" : "scripts have made nothing that belongs there");
		return;
	}
	WriteScript(name, script);
}
