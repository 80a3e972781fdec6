#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "game/core/game_clock.h"
#include "game/weapons/projectiles/projectile.h"
#include "tests/entities/setting_game.h"

namespace {

struct EffectGame : SettingGame {
	void Wait(i32 milliseconds) {
		Advance(milliseconds);
		g_pSysTimer->Update(0);
	}
	size_t CountEffects(i32 type) {
		size_t count = 0;
		for (const SentEffect& effect : recorder.effects) {
			count += effect.record.type == type;
		}
		return count;
	}
	// Makes the entity the body of the first client.
	void Join(CEntity& body) {
		const std::string error = host.ConnectClient(0, "Player");
		REQUIRE(error == "");
		em.m_pClients->SetInUse(0, true);
		TClientRecord& record = em.m_pClients->GetRecord(0);
		record.entity = &body;
		record.clientNumber = 0;
		body.m_pClientRecord = &record;
	}
};

} // namespace

TEST_CASE("an entity bleeds at most every 50 ms") {
	EffectGame game;
	CEntity& entity = game.AddPlain();
	game.Wait(1000);
	game.Send(entity, ET_Bleed);
	game.Wait(30);
	game.Send(entity, ET_Bleed);
	CHECK(game.CountEffects(EFX_BLOOD) == 1);
	game.Wait(30);
	game.Send(entity, ET_Bleed);
	CHECK(game.CountEffects(EFX_BLOOD) == 2);

	game.Wait(60);
	game.RunLine(entity, "spawnbloodpool");
	game.Send(entity, ET_Bleed);
	CHECK(game.CountEffects(EFX_BLOOD) == 2);
	game.Wait(60);
	entity.m_dwState |= ESB_NO_BLOOD;
	game.Send(entity, ET_Bleed);
	CHECK(game.CountEffects(EFX_BLOOD) == 2);
}

TEST_CASE("only blood of the second kind spatters the attacker's view") {
	EffectGame game;
	CEntity& victim = game.AddPlain();
	CEntity& attacker = game.AddPlain();
	game.Join(attacker);
	for (const u8 kind : {1, 3}) {
		victim.SpawnBlood({1, 2, 3}, {4, 5, 6}, kind, attacker.dwNumber);
	}
	victim.SpawnBlood({}, {}, 2, NO_ENTITY);
	victim.SpawnBlood({}, {}, 2, victim.dwNumber);
	CHECK(game.CountEffects(EFX_ONCAMERABLOOD) == 0);
	victim.SpawnBlood({}, {}, 2, attacker.dwNumber);
	REQUIRE(game.CountEffects(EFX_ONCAMERABLOOD) == 1);
	CHECK(game.recorder.effects.back().client == 0);
	CHECK(game.recorder.effects.back().record.originator == attacker.dwNumber);

	const ClientFXRecord& blood = game.recorder.effects[0].record;
	CHECK(blood.flags == 0x13);
	CHECK(blood.info == 1);
	CHECK(blood.origin == QVec3{1, 2, 3});
	CHECK(blood.auxpos == QVec3{4, 5, 6});
}

TEST_CASE("effect codes and pictures in the HUD") {
	EffectGame game;
	CEntity& entity = game.AddPlain();
	entity.dwFlags = 0xFFF0081F;
	entity.dwFlags &= ~(EF_HIDDEN | EF_NO_CLIENT);
	const u32 others = entity.dwFlags;
	game.RunLine(entity, "setfx none");
	CHECK(game.recorder.messages.empty());
	game.RunLine(entity, "setfx glasses");
	CHECK(entity.dwFlags == (others | 18 << 5));
	REQUIRE(game.recorder.messages.size() == 1);
	CHECK(game.recorder.messages[0].values[2] == 72);
	game.RunLine(entity, "seteffect texbits 2");
	CHECK(game.recorder.messages.size() == 1);
	game.RunLine(entity, "seteffect smoke");
	CHECK(game.recorder.messages.back().values[2] == 19);

	game.Send(entity, ET_DipictInHUD, i32(EFX_PLAYER_ALARM), "alarm.tga");
	const ClientFXRecord& shown = game.recorder.effects.back().record;
	CHECK(shown.flags == 0x4e);
	CHECK(shown.info == 1);
	CHECK(shown.entity == entity.dwNumber);
	CHECK(shown.text == std::string("alarm.tga"));
	CHECK((entity.m_dwState2 & ESB2_IN_HUD));
	game.Send(entity, ET_DipictInHUD, i32(EFX_PLAYER_DELETE_ALARM));
	CHECK(game.recorder.effects.back().record.flags == 0x44);
	CHECK_FALSE((entity.m_dwState2 & ESB2_IN_HUD));
}

TEST_CASE("messages go to the first client alone") {
	EffectGame game;
	CEntity& entity = game.AddPlain();
	game.Send(entity, ET_MsgToLastActivator, i32(EFX_HELP_MESSAGE), "hello");
	CHECK(game.recorder.effects.empty());
	CEntity& player = game.AddPlain();
	game.Join(player);
	game.Send(entity, ET_MsgToLastActivator, i32(EFX_HELP_MESSAGE), "hello");
	REQUIRE(game.recorder.effects.size() == 1);
	CHECK(game.recorder.effects[0].client == 0);
	CHECK(game.recorder.effects[0].record.text == std::string("hello"));
	game.Send(entity, ET_RadioToLastActivator, "waves/radio.wav");
	CHECK(game.recorder.effects.back().record.originator == game.host.sounds.FindSound("waves/radio.wav"));
}

TEST_CASE("an effect of the animation channel that doesn't count is left out") {
	EffectGame game;
	CEntity& entity = game.AddPlain();
	const char* message = "[CastEffect]: Can't create effect \"nosuch\"";
	game.RunLine(entity, "casteffect nosuch 1", EVS_CHANNEL_ONE);
	game.RunLine(entity, "casteffect nosuch 0", EVS_CHANNEL_TWO);
	CHECK(game.Count(LogKind::Print, message) == 0);
	game.RunLine(entity, "casteffect nosuch 0", EVS_CHANNEL_ONE);
	game.RunLine(entity, "casteffect nosuch 1", EVS_CHANNEL_TWO);
	game.RunLine(entity, "casteffect nosuch");
	CHECK(game.Count(LogKind::Print, message) == 3);
}

TEST_CASE("a model launches a torpedo from its tag") {
	EffectGame game;
	game.MakeModel("boat.mif", "bone root - 0 0 0\ntag tube root 100 0 0  0 90 0\n");
	CEntity& boat = game.AddPlain("boat");
	game.Read(boat, "model 'boat.mif'");
	game.Place(boat, {1000, 0, 0}, 2);
	game.Send(boat, ET_SpawnTorpedo, "tube", "one");
	CEntity* torpedo = game.em.GetEntityAt(game.em.FindEntityIndexByName("boat_one"));
	REQUIRE(torpedo);
	CHECK(torpedo->m_dwType == ET_PROJECTILE);
	CHECK(torpedo->origin.x == doctest::Approx(1100));
	CHECK(torpedo->angles.heading == doctest::Approx(90));
	CHECK(torpedo->m_nListRoom == 2);
	CHECK((torpedo->dwFlags & EF_FX_CODE_MASK) == 2 << EF_FX_CODE_SHIFT);
	CHECK(static_cast<CProjectile*>(torpedo)->m_dwKindParam == u32(boat.m_pModel->FindTag("tube")));
	game.RunLine(boat, "spawn_torpedo");
	CHECK(game.Printed("[SpawnTorpedo]: Can't find tag \"spawn_torpedo\""));
}
