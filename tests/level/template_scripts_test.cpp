#include <doctest/doctest.h>

#include "game/core/events/event.h"
#include "game/core/text/script_cache.h"
#include "tests/entities/setting_game.h"

namespace {

// The state during the start of a level.
struct TemplateGame : SettingGame {
	TemplateGame() {
		g_ScriptCache.Clear();
		em.m_pTemplates = std::make_unique<TTemplateCache>();
	}
	void WriteTemplate(const std::string& name, const std::string& commands) {
		Write("scripts/_templates/" + name, "a note\ninitserver\n{\n" + commands);
	}
};

} // namespace

TEST_CASE("a template is read once and runs on each entity in its order") {
	TemplateGame game;
	game.WriteTemplate("soldier", "\thealths 70\n\n\tsetentityname first\n\tsetentityname second, x\n}\nmass 5\n");
	CEntity& one = game.AddPlain();
	CEntity& two = game.AddPlain();
	game.host.console.SetVariableInt("g_developer", 1);
	game.recorder.recordCalls = true;
	game.RunLine(one, "templatescript soldier");
	game.RunLine(two, "templatescript soldier");
	game.recorder.recordCalls = false;
	CHECK(game.Count(LogKind::Call, "IFileSystem::Open") == 1);
	CHECK(game.Count(LogKind::Developer, "sv_init_cmd : ") == 3);
	for (const CEntity* entity : {&one, &two}) {
		CHECK(entity->m_fHealth == 70);
		CHECK(entity->GetPrintName() == std::string("second"));
		CHECK(entity->m_fMass == 0);
	}
	CHECK(game.Count(LogKind::Developer, " first; prev name UNNAMED") == 2);
}

TEST_CASE("a missing template is reported once a level") {
	TemplateGame game;
	CEntity& entity = game.AddPlain();
	const char* message = "Unable to open file 'scripts/_templates/none' in Entity setting 'TemplateScript'";
	game.RunLine(entity, "templatescript none");
	game.RunLine(entity, "templatescript none");
	CHECK(game.Count(LogKind::Error, message) == 1);
	// Once the level runs, templates are read from the same files.
	game.WriteTemplate("late", "mass 5\n}\n");
	game.em.m_pTemplates.reset();
	game.RunLine(entity, "templatescript late");
	CHECK(entity.m_fMass == 5);
	game.RunLine(entity, "templatescript none");
	CHECK(game.Count(LogKind::Error, message) == 2);
}

TEST_CASE("faulty templates run as far as they go") {
	TemplateGame game;
	CEntity& entity = game.AddPlain();
	game.WriteTemplate("open", "mass 5\n");
	game.RunLine(entity, "templatescript open");
	CHECK(entity.m_fMass == 5);
	CHECK(game.recorder.Has(LogKind::Error, "Unclosed initserver block"));

	std::string lines;
	for (i32 i = 1; i <= 128; i++) {
		lines += "mass " + std::to_string(i) + "\n";
	}
	const char* tooMany = "events count in template script is greater than MAX_EVENTS_IN_TEMPLATESCRIPT!";
	game.WriteTemplate("full", lines + "}\n");
	game.WriteTemplate("more", lines + "mass 129\n}\n");
	game.RunLine(entity, "templatescript full");
	CHECK_FALSE(game.recorder.Has(LogKind::Error, tooMany));
	game.RunLine(entity, "templatescript more");
	CHECK(game.recorder.Has(LogKind::Error, tooMany));
	CHECK(entity.m_fMass == 128);
	CHECK(g_EventPool.GetUsedCount() == 0);

	game.Write("scripts/_templates/other", "nothing for the server\n");
	game.recorder.Clear();
	game.RunLine(entity, "templatescript other");
	CHECK(game.recorder.log.empty());
}

TEST_CASE("templates that run one another in a ring come to an end") {
	TemplateGame game;
	CEntity& entity = game.AddPlain();
	// Calling twice, it would call itself 2^16 times before it is deep enough.
	game.WriteTemplate("a", "templatescript b\ntemplatescript b\nmass 2\n}\n");
	game.WriteTemplate("b", "templatescript a\nhealths 3\n}\n");
	game.RunLine(entity, "templatescript a");
	CHECK(game.Count(LogKind::Error, "Template scripts run one another without end") == 1);
	CHECK(entity.m_fMass == 2);
	CHECK(entity.m_fHealth == 3);
	game.WriteTemplate("fine", "mass 7\n}\n");
	game.RunLine(entity, "templatescript fine");
	CHECK(entity.m_fMass == 7);
	game.em.m_pTemplates.reset();
	game.RunLine(entity, "templatescript b");
	CHECK(game.Count(LogKind::Error, "Template scripts run one another without end") == 2);
}
