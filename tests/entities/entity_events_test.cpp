#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "game/core/game_clock.h"
#include "tests/entities/setting_game.h"

TEST_CASE("lines of a model run at once, those of animation frames wait") {
	SettingGame game;
	game.MakeModel("guard.mif", "initserver luaeventuse alarm death\ninitserver nosuchkeyword 1\n"
	                            "initserver bbox (-5 0 -5), (5 10 8)\n"
	                            "animation default frames 20\nserver 5 mass 3\nserver 15 healths 9\n");
	game.MakeModel("silent.mif", "initserver\n");
	game.MakeModel("plain.mif", "animation default\n");
	CEntity& entity = game.AddPlain();
	game.Read(entity, "model 'guard.mif'");
	CHECK(entity.m_dwScriptCallbacks == 0x801);
	CHECK(game.Count(LogKind::Print, "Incorrect LuaEventUse flag") == 1);
	CHECK(game.recorder.Has(LogKind::Print, "Incorrect LuaEventUse flag 'luaeventuse'"));
	CHECK(entity.m_fInnerRadius == 5);
	CHECK(entity.GetQueuedCount() == 0);

	TAnimChannelState before, now;
	now.frame = 10;
	RunModelInitServerEx(&entity, entity.nModel, before, now);
	CHECK(entity.GetQueuedCount() == 1);
	now.animation = 1;
	RunModelInitServerEx(&entity, entity.nModel, before, now);
	CHECK(entity.GetQueuedCount() == 1);
	CHECK(entity.m_fMass == 0);
	entity.ProcessQueue(true);
	CHECK(entity.m_fMass == 3);

	const auto runs = [&](const char* name) {
		ResName file;
		file.Set(name);
		return RunModelInitServer(&entity, gm->pCM->RegisterModel(&file));
	};
	CHECK(runs("silent.mif"));
	CHECK_FALSE(runs("plain.mif"));
	CHECK_FALSE(RunModelInitServer(&entity, -1));
}

TEST_CASE("which argument counts") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	// An event from a line begins with the keyword, one from a script with the value.
	entity.SetTexBits(5);
	game.RunLine(entity, "settexbits 7");
	CHECK((entity.dwRenderFlags & ERF_TEXTURE_MASK) == 0);
	game.Send(entity, ET_SetTexBits, 7);
	CHECK((entity.dwRenderFlags & ERF_TEXTURE_MASK) == 7 << ERF_TEXTURE_SHIFT);

	const auto blinks = [&] { return entity.IsAlwaysBlinking() && (entity.dwRenderFlags & ERF_ALWAYS_BLINKING); };
	game.RunLine(entity, "always_blink");
	CHECK(blinks());
	game.Send(entity, ET_AlwaysBlink, 0);
	CHECK_FALSE(blinks());
	game.Send(entity, ET_AlwaysBlink, 1);
	CHECK_FALSE(blinks());
	game.Send(entity, ET_AlwaysBlink);
	CHECK(blinks());

	game.Send(entity, ET_EnableShadow, 0);
	CHECK((entity.dwRenderFlags & ERF_NO_SHADOW));
	game.Send(entity, ET_EnableShadow);
	CHECK_FALSE((entity.dwRenderFlags & ERF_NO_SHADOW));

	game.RunLine(entity, "hide 1");
	CHECK((entity.dwFlags & EF_HIDDEN));
	CHECK_FALSE((entity.dwRenderFlags & ERF_DRAWN));
	game.RunLine(entity, "hide 0");
	CHECK_FALSE((entity.dwFlags & EF_HIDDEN));
	CHECK((entity.dwRenderFlags & ERF_DRAWN));
	game.Send(entity, ET_Solid, 0);
	CHECK((entity.dwFlags & EF_NOT_SOLID));
	game.Send(entity, ET_Solid, 1);
	CHECK_FALSE((entity.dwFlags & EF_NOT_SOLID));
	CHECK((entity.m_dwState & ESB_CHANGED_BY_EVENT));
}

TEST_CASE("lines with too few arguments are reported") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	entity.m_fMass = 4;
	const struct {
		const char* line;
		LogKind kind;
		i32 level;
		const char* report;
	} CASES[] = {
		{"mass", LogKind::Error, 1, "Incorrect arguments count in setting 'Mass'"},
		{"healths", LogKind::Error, 1, "Incorrect arguments count in Entity setting 'Healths'"},
		{"setphysicsurface", LogKind::Error, 1, "Incorrect arguments count in Entity setting 'SetPhysicSurface'"},
		{"templatescript", LogKind::Error, 1, "Incorrect arguments count in Entity setting 'TemplateScript'"},
		{"setvariable a", LogKind::Warning, 0x10, "UNNAMED: incorrect number of parameters in ET_SetVariable"},
		{"add2diary", LogKind::Warning, 0x10, "UNNAMED: incorrect number of parameters in ET_AddToDiary"},
		{"stopeffect", LogKind::Warning, 0x10, "UNNAMED: incorrect number of parameters in ET_StopEffect"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.line);
		game.recorder.Clear();
		CHECK(game.RunLine(entity, row.line));
		REQUIRE(game.recorder.log.size() == 1);
		CHECK(game.recorder.log[0].kind == row.kind);
		CHECK(game.recorder.log[0].level == row.level);
		CHECK(game.recorder.log[0].text == row.report);
	}
	CHECK(entity.m_fMass == 4);
	game.RunLine(entity, "mass -3");
	CHECK(entity.m_fMass == 0);
	game.RunLine(entity, "healths 50 100");
	CHECK(entity.m_fHealth == 50);
	// An event that only other classes know still belongs to the sender.
	CHECK_FALSE(game.Send(entity, ET_InflictDamage));
}

TEST_CASE("the looping sound ends at once, or when its time is over") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	game.RunLine(entity, "loopsound waves/hum.wav");
	const i32 hum = entity.nLoopSound;
	CHECK(hum != -1);
	game.RunLine(entity, "loopsound none 500");
	game.RunLine(entity, "loopsound none 900");
	CHECK(entity.nLoopSound == hum);
	CHECK(entity.m_dwLoopTimer == GetGameTime() + 500);
	game.RunLine(entity, "loopsound none");
	CHECK(entity.nLoopSound == -1);
}

TEST_CASE("a line in the frames of both channels counts once") {
	SettingGame game;
	CEntity& entity = game.AddPlain();
	entity.dwFlags |= EF_TWO_CHANNELS;
	game.RunLine(entity, "playsound 2 waves/step.wav", EVS_CHANNEL_ONE);
	CHECK(game.recorder.sounds.empty());
	game.RunLine(entity, "playsound 2 waves/step.wav", EVS_CHANNEL_TWO);
	REQUIRE(game.recorder.sounds.size() == 1);
	CHECK(game.recorder.sounds[0].entity == entity.dwNumber);
	CHECK(game.recorder.sounds[0].channel == 2);
	entity.dwFlags |= EF_NO_CLIENT;
	game.RunLine(entity, "playsound 2 waves/step.wav");
	CHECK(game.recorder.sounds.size() == 1);
}

TEST_CASE("entities find one another by name") {
	SettingGame game;
	CEntity& door = game.AddPlain("door");
	CEntity& lamp = game.AddPlain("lamp");
	CEntity& bulb = game.AddPlain("bulb");
	game.Place(door, {100, 200, 300}, 3);
	game.Place(lamp, {}, 0);
	game.Send(lamp, ET_Teleport, 0, "nobody");
	CHECK(lamp.room == 0);
	game.Send(lamp, ET_Teleport, 0, "door");
	CHECK(lamp.origin.z == 300);
	CHECK(lamp.m_nListRoom == 3);
	CHECK((lamp.dwFlags & EF_TELEPORTED));
	game.Place(door, {}, 1);
	game.Send(lamp, ET_Teleport, 0, f64(door.dwNumber));
	CHECK(lamp.m_nListRoom == 1);

	game.Send(door, ET_LinkEntity, "lamp", "hand");
	CHECK(lamp.m_Link == door.GetRef());
	CHECK(lamp.m_LinkTag.text == std::string("hand"));
	game.Send(door, ET_LinkEntity, "nobody");
	CHECK(game.recorder.Has(LogKind::Warning, "CEntity::EH_LinkEntity: Linkedentity nobody not exist!"));

	// A part stays with its whole.
	lamp.m_Owner = door.GetRef();
	game.RunLine(lamp, "delete");
	CHECK_FALSE(lamp.IsDead());
	bulb.m_Owner = lamp.GetRef();
	for (CEntity* part : {&lamp, &bulb}) {
		game.em.SleepEntity(part);
	}
	game.Send(door, ET_Unfreeze, 1000);
	CHECK(lamp.m_nWakeRecord != -1);
	CHECK(bulb.m_nWakeRecord != -1);
	lamp.m_Owner = {};
	game.RunLine(lamp, "delete");
	CHECK(lamp.IsDead());
}

TEST_CASE("an entity is found where an event has put it") {
	SettingGame game;
	CEntity& dummy = game.AddPlain();
	game.Place(dummy, {}, 0);
	const auto isAt = [&](const QVec3& place) {
		const QVec3 half{50, 50, 50};
		return game.em.GetEntitiesInBox({place - half, place + half}, ET_DUMMY, 0, nullptr) == 1;
	};
	CHECK(isAt({}));
	game.Send(dummy, ET_SetPosition, 5000, 0, 0);
	CHECK(isAt({5000, 0, 0}));
	CHECK(!isAt({}));
	game.RunLine(dummy, "bbox (-900 0 0) (900 10 10)");
	CHECK(isAt({5900, 0, 0}));

	// A follower is found there too.
	CEntity& leader = game.AddPlain("leader");
	game.Place(leader, {0, 0, 9000}, 0);
	dummy.m_Link = leader.GetRef();
	dummy.FollowLink();
	CHECK(isAt({900, 0, 9000}));
}
