#include "game/physics/files/physic_file.h"

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_file.h"
#include "game/physics/files/physic_system_script.h"

static bool Load(CStructParser& record, const char* path, const char* kind) {
	const TextPtr text = LoadTextFile(path, TAG_LEVEL);
	if (!text) {
		gm->Printf("DEZOZUDER: %s physic script file '%s' not found", kind, path);
		return false;
	}
	if (g_developer) {
		gm->DPrintf("Loading %s physic script '%s'", kind, path);
	}
	try {
		record.Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->Printf("Parse %s physic script error, type %s; keyword %s", kind, error.GetName(), error.GetDetail());
		return false;
	}
	return true;
}

bool PhysicScript::LoadComposite(PhysicCompositeScript& record, const char* path) {
	return Load(record, path, "composite");
}

bool PhysicScript::LoadSystem(PhysicSystemScript& record, const char* path) {
	return Load(record, path, "system");
}

bool PhysicScript::LoadContents(PhysicSystemBody& body) {
	if (body.contents.loaded) {
		return true;
	}
	char path[260];
	FormatText(path, sizeof path, "%s.cph", body.filename.text);
	const bool loaded = LoadComposite(body.contents, path);
	if (!loaded) {
		body.contents.Clear();
	}
	return loaded;
}
