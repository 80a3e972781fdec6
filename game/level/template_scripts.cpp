// Lists of settings in files of their own, which any entity can use.
#include <cstring>

#include "engine/game_import.h"
#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static constexpr size_t MAX_EVENTS_IN_TEMPLATESCRIPT = 128;
// A template may run others. With more levels than this they must form a circle.
static constexpr i32 MAX_TEMPLATE_DEPTH = 16;

static std::string GetTemplatePath(const CEvent& event) {
	return std::string("scripts/_templates/") + event.args.GetString(1);
}

static bool OpenTemplate(const std::string& path, CScript& out) {
	if (!g_ScriptCache.Get(path.c_str(), out)) {
		gm->Error(1, "Unable to open file '%s' in Entity setting 'TemplateScript'", path.c_str());
		return false;
	}
	if (g_developer) {
		gm->DPrintf("execute template : %s", path.c_str());
	}
	return true;
}

// Reads the commands of the "initserver" block.
static void ReadTemplate(CScript& script, std::vector<TTemplateLine>& lines) {
	if (!script.FindKeyword("initserver", true)) {
		return;
	}
	script.MatchToken("{");
	while (!script.AtEnd()) {
		char line[256];
		script.ReadLine(line, sizeof line);
		CVarsContainer words;
		words.Tokenize(line);
		if (words.count == 0) {
			continue;
		}
		if (!std::strcmp(words.GetString(0), "}")) {
			return;
		}
		if (lines.size() == MAX_EVENTS_IN_TEMPLATESCRIPT) {
			gm->Error(1, "events count in template script is greater than MAX_EVENTS_IN_TEMPLATESCRIPT!");
			return;
		}
		if (g_developer) {
			gm->DPrintf("sv_init_cmd : %s", line);
		}
		lines.push_back({g_pEventNames->GetEventId(words.GetString(0)), line});
	}
	gm->Error(1, "Unclosed initserver block");
}

bool CEntityManager::ExecuteTemplateScript(CEntity* entity, CEvent* event) {
	if (!m_pTemplates) {
		return false;
	}
	const auto [entry, isNew] = m_pTemplates->templates.try_emplace(event->args.GetString(1));
	std::vector<TTemplateLine>& lines = entry->second;
	if (isNew) {
		CScript script;
		if (!OpenTemplate(GetTemplatePath(*event), script)) {
			return false;
		}
		ReadTemplate(script, lines);
	}
	for (const TTemplateLine& line : lines) {
		if (EventPtr command = NewEvent(line.event)) {
			command->args.Tokenize(line.text.c_str());
			entity->Send(std::move(command));
		}
	}
	return true;
}

void CEntity::EH_TemplateScript(CEvent* event) {
	static i32 s_nDepth = 0;
	static bool s_bEndless = false; // stays set until the outermost template has ended
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Entity setting 'TemplateScript'");
		return;
	}
	if (s_nDepth == MAX_TEMPLATE_DEPTH && !s_bEndless) {
		gm->Error(1, "Template scripts run one another without end; the last is '%s'", event->args.GetString(1));
		s_bEndless = true;
	}
	if (s_bEndless) {
		return;
	}
	s_nDepth++;
	gm->BeginTemplateScript();
	if (g_pEM->m_pTemplates) {
		g_pEM->ExecuteTemplateScript(this, event);
	} else {
		// After the start of a level templates run so rarely that the cache isn't used.
		CScript script;
		if (OpenTemplate(GetTemplatePath(*event), script)) {
			ReadInitServer(&script);
		}
	}
	gm->EndTemplateScript();
	s_nDepth--;
	s_bEndless = s_bEndless && s_nDepth > 0;
}
