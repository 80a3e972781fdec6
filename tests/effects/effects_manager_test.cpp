#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/console/command_table.h"
#include "game/core/tagged_memory.h"
#include "game/effects/effect_classes.h"
#include "game/effects/effects_manager.h"
#include "tests/entities/level_game.h"

namespace {

// A level with these effects, and a place that can cast them.
struct EffectGame : LevelGame {
	explicit EffectGame(const std::string& script, const std::string& newModel = "") {
		Write("scripts/effects.mesf", script);
		Write("models/new.mif", newModel);
		Start();
		bell = Add(ET_SOUND, {1000, 2000, 3000});
	}
	CEntity* Add(u32 type, const QVec3& at) {
		CEntity* entity = em.Create(type);
		entity->SetOrigin(at);
		entity->room = 0;
		em.LinkToRooms(entity);
		return entity;
	}
	CEntity* bell;
	i32 Id(const char* name) { return g_pEffMgr->GetEffectId(name); }
	std::vector<ClientFXRecord> Sent(i32 type, i32 client = -1) {
		std::vector<ClientFXRecord> records;
		for (const SentEffect& effect : recorder.effects) {
			if (effect.record.type == type && effect.client == client) {
				records.push_back(effect.record);
			}
		}
		return records;
	}
};

constexpr char THREE[] = R"(
effects
{
	std { name "beep" sound "waves/beep" }
	explode { name "explode" damage { damage 50.0 radius 1000.0 } }
	single { name "spark" type "hivoltage_sparks" }
}
)";

} // namespace

TEST_CASE("the script's effects come behind the built-in ones, or into their place") {
	EffectGame game(THREE);
	CHECK(game.Id("explode") == 0);
	CHECK(game.Id("beep") == 8);
	CHECK(game.Id("spark") == 9);
	CHECK(g_pEffMgr->GetEffectCount() == 10);
	CHECK(g_pEffMgr->GetEffectRadius(0) == 1000);
	CHECK(g_pEffMgr->GetEffectDamage(0) == 50);

	// Clients precache the effects that they will have to show.
	const std::vector<ClientFXRecord> precached = game.Sent(EFX_PRECACHE_EFFECT);
	REQUIRE(precached.size() == 2);
	CHECK(precached[0].originator == 0);
	CHECK(precached[1].originator == EFX_HIVOLTAGE_SPARKS);

	game.recorder.Clear();
	EventPtr event = NewEvent(ET_CastEffect);
	event->args.AddString("casteffect_here");
	event->args.AddString("spark");
	game.bell->Send(std::move(event));
	REQUIRE(game.recorder.effects.size() == 1);
	const ClientFXRecord& spark = game.recorder.effects[0].record;
	CHECK(spark.type == EFX_HIVOLTAGE_SPARKS);
	CHECK(spark.originator == 0);
	CHECK(spark.flags == FXF_ORIGIN);
	CHECK(spark.origin == QVec3{1000, 2000, 3000});
}

TEST_CASE("a mistake in the script leaves the built-in effects alone") {
	static constexpr struct {
		const char* script;
		const char* report;
	} CASES[] = {
		{"effects { std { sound \"waves/beep\" } }", "NecessaryFieldNotLoaded; keyword"},
		{"effects { bang { name \"a\" } }", "BadArrayItemName; keyword bang"},
		{"effects { std { name \"a\" name \"b\" } }", "FieldAlreadyLoaded; keyword name"},
		{"effects { dynamic_light { } }", "BadArrayItemName; keyword dynamic_light"},
		{"effects { std { name \"a\" loud true } }", "UnknowKeyWord; keyword loud"},
		{"effects 3 { std { name \"a\" } }", "ArrayCountGreatRealBlocksCount"},
	};
	for (const auto& row : CASES) {
		EffectGame game(row.script);
		CAPTURE(row.script);
		CHECK(g_pEffMgr->GetEffectCount() == 8);
		CHECK(game.Count(LogKind::Warning, "Parse effects script error") == 1);
		CHECK_MESSAGE(game.Count(LogKind::Warning, row.report) == 1, game.Lines());
	}
}

TEST_CASE("effects of one name") {
	EffectGame game(R"(effects
	{
		std { name "explode" }
		std { name "twice" sound "waves/one" }
		std { name "twice" sound "waves/two" }
		single { name "twice" }
	})");
	CHECK(g_pEffMgr->GetEffect(0)->GetClassId() == EFC_EXPLODE);
	CHECK(g_pEffMgr->GetEffect(8)->m_Sound.text == std::string("waves/two"));
	CHECK(g_pEffMgr->GetEffectCount() == 9);
	CHECK(game.Count(LogKind::Error, "Effects classes missmatch") == 2);
}

TEST_CASE("entities and saves keep their effects when the script changes") {
	EffectGame game(THREE);
	i32 spark = game.Id("spark"), beep = game.Id("beep");
	CMedia writer(false);
	REQUIRE(writer.OpenForWrite("effects", "sav"));
	ArchiveEffectId(writer, spark);
	ArchiveEffectId(writer, beep);
	i32 none = -1;
	ArchiveEffectId(writer, none);
	writer.Close();

	game.Write("scripts/effects.mesf", "a mistake");
	CVarsContainer words;
	Cmd_effects_manager_reset(words);
	game.Write("scripts/effects.mesf",
	           "effects { std { name \"new\" } std { name \"newer\" } single { name \"spark\" type \"some_sparks\" } }");
	Cmd_effects_manager_reset(words);
	CHECK(game.Id("spark") == spark);
	CHECK(g_pEffMgr->GetEffect(spark));
	CHECK_FALSE(g_pEffMgr->GetEffect(beep));

	// The next level numbers them anew.
	DeleteObject(g_pEffMgr);
	g_pEffMgr = MakeObject<CEffectsManager>(TAG_LEVEL);
	g_pEffMgr->Init();
	REQUIRE(game.Id("spark") != spark);
	CMedia reader(false);
	REQUIRE(reader.OpenForRead("effects", "sav"));
	ArchiveEffectId(reader, spark);
	ArchiveEffectId(reader, beep);
	ArchiveEffectId(reader, none);
	reader.Close();
	CHECK(spark == game.Id("spark"));
	CHECK(beep == -1);
	CHECK(none == -1);
}

TEST_CASE("an effect too many is refused") {
	std::string script = "effects\n{\n";
	for (i32 i = 0; i < 506; i++) {
		script += "std { name \"effect" + std::to_string(i) + "\" }\n";
	}
	EffectGame game(script + "}");
	CHECK(g_pEffMgr->GetEffect(512)->GetName() == std::string("effect504"));
	CHECK(game.Id("effect505") == -1);
	CHECK(game.Count(LogKind::Warning, "Too many effects: \"effect505\"") == 1);
}

TEST_CASE("effects of other levels aren't precached, and a client who joins is told again") {
	EffectGame game(R"(effects
	{
		single { name "here" type "hivoltage_sparks" levels "town hall" }
		single { name "there" type "simple_smoke" levels "town" }
	})");
	CHECK(g_pEffMgr->GetEffect(8)->m_bPrecached);
	CHECK_FALSE(g_pEffMgr->GetEffect(9)->m_bPrecached);
	game.recorder.Clear();
	game.host.ConnectClient(1, "Ann");
	const std::vector<ClientFXRecord> sent = game.Sent(EFX_PRECACHE_EFFECT, 1);
	REQUIRE(sent.size() == 2);
	CHECK(sent[1].originator == EFX_HIVOLTAGE_SPARKS);
}

TEST_CASE("an explosion also casts its parts, and shocks creatures nearby") {
	EffectGame game(R"(effects
	{
		explode
		{
			name "bomb"
			effects 3
			{
				single { type "beton_gibs" }
				single { type "fast_gib" info 5 }
				dynamic_light { color_r 0.5 offset { y 100 } }
			}
			damage { radius 3000 shellshock true shellshock_time 2.5 }
		}
	})");
	CEntity* near = game.Add(ET_ACTOR, {3000, 2000, 3000});
	near->SetFlags(false, EF_NOT_COUNTED); // awake
	game.recorder.Clear();

	g_pEffMgr->CreateEffect(game.Id("bomb"), game.bell, {}, {0, 0, 1}, 0);
	REQUIRE(game.recorder.effects.size() == 3);
	const ClientFXRecord& gibs = game.recorder.effects[0].record;
	CHECK(gibs.flags == 0x11);
	CHECK(gibs.origin == QVec3{1000, 2000, 3000});
	CHECK(gibs.auxpos == QVec3{0, 0, 1});
	const ClientFXRecord& piece = game.recorder.effects[1].record;
	CHECK(piece.flags == 0x13);
	CHECK(piece.info == 5);
	CHECK(piece.originator == -1);
	const ClientFXRecord& light = game.recorder.effects[2].record;
	CHECK(light.flags == 0x411);
	CHECK(light.auxpos == QVec3{0.5f, 1, 1});
	CHECK(light.extra[1] == 1000);
	CHECK(near->GetQueuedCount() == 1);

	// The parts are shown even without an entity.
	game.recorder.Clear();
	g_pEffMgr->CreateEffect(game.Id("bomb"), 0, {1, 2, 3});
	CHECK(game.recorder.effects.size() == 3);
	CHECK(near->GetQueuedCount() == 1);
	// Nowhere at all only the light, at the origin.
	game.recorder.Clear();
	g_pEffMgr->CreateEffect(game.Id("bomb"), 0);
	CHECK(game.recorder.effects.size() == 1);
	CHECK(game.Count(LogKind::Error, "An attemp to get origin") == 2);
}

TEST_CASE("a push goes to its direction, as far from it as its angle says") {
	struct Case {
		const char* settings;
		QVec3 direction;
		f32 cosine;
	};
	static const Case CASES[] = {
		{"dir { x 0 y 0 z 1 } randomangle 0 global true", {0, 0, 1}, 1},
		{"dir { x 3 y 4 z 0 } randomangle 30 global true", {0.6f, 0.8f, 0}, 0.8660254f},
		// The entity's heading of 90 turns forward to -z.
		{"dir { x 1 y 0 z 0 } randomangle 0", {0, 0, -1}, 1},
		{"dir { x 1 y 0 z 0 } randomangle 120", {0, 0, -1}, 0.0174524f},
	};
	for (const Case& row : CASES) {
		EffectGame game(std::string("effects { push { name \"shove\" ") + row.settings + " } }");
		CAPTURE(row.settings);
		struct Listener final : CEntity {
			bool ProcessEvent(CEvent* event, bool) override {
				from = event->args.GetVector(3);
				event->Delete();
				return true;
			}
			QVec3 from;
		} listener;
		listener.angles = {0, 90, 0};
		for (i32 i = 0; i < 5; i++) {
			g_pEffMgr->CreateEffect(game.Id("shove"), &listener);
			listener.ProcessQueue(true);
			CHECK(VectorLength(listener.from) == doctest::Approx(100).epsilon(0.001));
			CHECK(Dot(-listener.from, row.direction) / 100 == doctest::Approx(row.cosine).epsilon(0.001));
		}
	}
}

TEST_CASE("a new model's lines may cast the effect that brings it, which still ends where it began") {
	EffectGame game(R"(effects
	{
		explode { name "become" effects { changemodel { modelname "new.mif" } single { type "simple_smoke" } } }
	})",
	                "bounds -1 -1 -1  1 1 1\ninitserver casteffect become\n");
	game.recorder.Clear();
	g_pEffMgr->CreateEffect(game.Id("become"), game.bell, {5, 5, 5}, {}, 0);
	CHECK(game.Count(LogKind::Warning, "\"become\" casts itself without end") == 1);
	const std::vector<ClientFXRecord> smoke = game.Sent(EFX_SIMPLESMOKE);
	REQUIRE(smoke.size() == 16);
	CHECK(smoke.front().origin == QVec3{1000, 2000, 3000});
	CHECK(smoke.back().origin == QVec3{5, 5, 5});
}

TEST_CASE("with effects silenced a blast still shocks") {
	EffectGame game(R"(effects
	{
		explode { name "bomb" sound "waves/bomb" effects { single { type "simple_smoke" } } damage { radius 3000 shellshock true } }
	})");
	CEntity* near = game.Add(ET_ACTOR, {3000, 2000, 3000});
	near->SetFlags(false, EF_NOT_COUNTED); // awake
	game.host.console.SetVariableInt("game_debug_disable_effectmanager", 1);
	game.recorder.Clear();
	g_pEffMgr->CreateEffect(game.Id("bomb"), game.bell);
	CHECK(game.recorder.effects.empty());
	CHECK(near->GetQueuedCount() == 1);
}
