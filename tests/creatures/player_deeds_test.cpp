// Players' weapons and items, blows that throw them down, their sight, and their animations.
#include "engine/client_effects.h"
#include "engine/model.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/objects/items/item.h"
#include "game/weapons/weapon.h"
#include "tests/creatures/player_game.h"

TEST_CASE("a cursor chooses the weapon, and the grenade slot follows the quick grenade") {
	PlayerGame game;
	CPlayer* player = game.Join();
	std::fill(std::begin(player->m_nAmmo), std::end(player->m_nAmmo), 20);
	player->AddWeapon(EWI_LUGER);
	player->AddWeapon(EWI_MP40);
	player->SelectWeapon(EWS_MGUN);
	game.host.RunFrames(200);
	CHECK(player->m_nCurrentWeapon == EWI_MP40);
	player->SelectWeapon(EWS_HEAVY); // empty
	CHECK(player->m_nPlayerSlot == EWS_MGUN);
	player->SelectWeapon(EWS_PISTOL);
	CHECK(player->m_nCurrentWeapon == EWI_MP40);
	game.host.RunFrames(200);
	CHECK(player->m_nCurrentWeapon == EWI_LUGER);

	player->m_nQuickGrenadeId = EWI_GRENADE_M39;
	for (i32 next : {EWI_GRENADE_STUN, EWI_MOLOTOV, EWI_GRENADE_M39}) {
		PlayerGame::Send(player, ET_ChangeWeaponType, {-1, 4});
		CHECK(player->m_nQuickGrenadeId == next);
	}
	PlayerGame::Send(player, ET_DropWeapon, {});
	game.host.RunFrames(200);
	CHECK((player->m_dwWeaponMask & (1u << EWI_LUGER | 1u << EWI_MP40)) == 0);
	game.folder.Write("scripts/player/weapons/mp40.prm", "wpn_parms { m_fDamage 77 }");
	player->ReloadWeapons();
	REQUIRE(player->m_pWeapons[EWI_MP40]);
	CHECK(player->m_pWeapons[EWI_MP40]->m_fDamage == 77);
}

TEST_CASE("the use key takes the gun that he looks at in place of his own of that kind") {
	PlayerGame game;
	CPlayer* player = game.Join();
	player->AddWeapon(EWI_COLT);
	game.host.RunFrames(200);
	REQUIRE(player->m_nCurrentWeapon == EWI_COLT);
	CItem* gun = static_cast<CItem*>(g_pEM->Create(ET_ITEM));
	gun->m_nItemType = AIT_WEAPON;
	gun->m_nSubType = EWI_LUGER;
	gun->SetLocalBox({{-100, -100, -100}, {100, 100, 100}});
	gun->room = player->room;
	gun->SetOrigin(player->origin + QVec3{600, 1650, 0});
	g_pEM->LinkToRooms(gun);
	game.host.RunFrames(5);
	REQUIRE(player->m_ScanItem == gun->GetRef());
	game.host.GetClient(0).input.buttons = UB_USE;
	game.host.RunFrames(200);
	CHECK(player->m_nCurrentWeapon == EWI_LUGER);
	CHECK_FALSE(player->GetWeapon(EWI_COLT));
}

TEST_CASE("a blow throws a player down, and he gets up after three seconds") {
	PlayerGame game;
	CPlayer* player = game.Join();
	game.host.recorder.Clear();
	const f32 start = player->origin.x;
	PlayerGame::SendVector(player, ET_InflictShockWave, {2000, 0, 0});
	CHECK(player->HasPlayerFlag(PLF_SHELL_SHOCKED));
	CHECK(game.host.recorder.Has(LogKind::Effect, "EFX_BLUR"));
	PlayerStateRecord state;
	game.host.RunFrames(20);
	g_pEM->GetPlayerState(0, &state);
	CHECK(state.cameraValid == 1);
	CHECK(state.cameraPosition.y < player->origin.y + 1650);
	CHECK(player->origin.x > start + 50); // it carries him along
	// Small hits don't wake him.
	player->m_fHealth = 50;
	PlayerGame::Hit(player, player, 10, MOD_MP40);
	CHECK(player->m_fHealth == 50);
	game.host.GetClient(0).input.buttons = UB_FIRE | UB_USE;
	game.host.RunFrames(1);
	CHECK(player->m_dwButtons == 0);
	game.host.RunFrames(240);
	CHECK(player->HasPlayerFlag(PLF_SHELL_SHOCKED));
	game.host.RunFrames(30);
	CHECK_FALSE(player->HasPlayerFlag(PLF_SHELL_SHOCKED));
	CHECK(player->m_nShockStage == -1);
	// No second one for half a minute.
	const TMoment now = GetGameTime();
	CHECK(player->m_nShellShockTime - now > 16000);
}

TEST_CASE("all players share the length of a fall until the one who changed it has got up") {
	PlayerGame game;
	CPlayer* player = game.Join();
	PlayerGame::Send(player, ET_ShockStatesTime, {0, 0, 0, 0});
	CHECK(g_ShockStages[1].fDuration == 0);
	PlayerGame::SendVector(player, ET_InflictShockWave, {0, 0, 100});
	game.host.RunFrames(10);
	CHECK_FALSE(player->HasPlayerFlag(PLF_SHELL_SHOCKED));
	CHECK(g_ShockStages[1].fDuration == 1.5f);
}

TEST_CASE("how well a player sees") {
	PlayerGame game;
	CPlayer* player = game.Join();
	player->SetOrigin({0, 10, 0});
	game.host.RunFrames(10);
	CEntity* target = g_pEM->Create(ET_CUSTOM);
	target->localBox = {{-100, 0, -100}, {100, 100, 100}};
	target->dwFlags |= EF_NO_MODEL_BOX;
	target->room = 0;
	const auto see = [&](const QVec3& way) {
		QVec3 eye;
		player->GetCenter(eye);
		target->SetOrigin(eye + way);
		return player->AIT_EvalVisibility(target);
	};
	CHECK(see({-400, 0, 0}) == 100); // near, behind him
	CHECK(see({-700, 0, 0}) == 0);
	CHECK(see({700, 0, 0}) == 100);
	CHECK(see({20000, 0, 0}) == 99); // the middle of the target stands a bit higher
	const f32 edge = 49.99f * 3.14159265f / 180;
	CHECK(see({20000 * std::cos(edge), 0, 20000 * std::sin(edge)}) == 66);
}

TEST_CASE("others see how a player moves") {
	static constexpr const char* MOVES =
		"animation mp_stay_war\nanimation mp_go_forward\nanimation mp_rerun_forward\nanimation mp_stay_dck\nanimation mp_dck_forward\n"
		"animation mp_go_forward_luger\nanimation mp_go_forward_long\ninitserver anim_group long k98 mp40 luger\n";
	PlayerGame game(0, MOVES);
	CPlayer* player = game.Join();
	const auto plays = [player](const char* name) { return player->channels[0].animation == u32(player->m_pModel->FindAnimation(name)); };
	game.host.RunFrames(5);
	CHECK(plays("mp_stay_war"));
	game.host.GetClient(0).input.forward = 3000;
	game.host.RunFrames(20);
	CHECK(plays("mp_go_forward"));
	game.host.GetClient(0).input.buttons = UB_DUCK;
	game.host.RunFrames(20);
	CHECK(plays("mp_dck_forward"));
	CHECK(player->GetAnimation(PAK_WALK_FORWARD, EWI_LUGER) == player->m_pModel->FindAnimation("mp_go_forward_luger"));
	CHECK(player->GetAnimation(PAK_WALK_FORWARD, EWI_MP40) == player->m_pModel->FindAnimation("mp_go_forward_long"));
	CHECK(player->GetAnimation(PAK_WALK_FORWARD, EWI_STG44) == player->m_pModel->FindAnimation("mp_go_forward"));
	CHECK(player->GetAnimation(39, EWI_LUGER) == -1);
}

TEST_CASE("a player takes his possessions to the next level, in good health") {
	PlayerGame game;
	CPlayer* player = game.Join();
	player->AddWeapon(EWI_MP40);
	player->m_pWeapons[EWI_MP40]->SetClipAmmo(5);
	player->m_nAmmo[AMMO_9MM] = 33;
	player->m_fArmor = 20;
	player->m_fHealth = 10;
	player->m_EmotionStatus.m_nBonusPoints = 4;
	REQUIRE(game.host.StartLevel("yard") == "");
	game.host.RunFrames(1);
	player = game.GetPlayer(0);
	REQUIRE(player->GetWeapon(EWI_MP40));
	CHECK(player->GetWeapon(EWI_MP40)->GetAmmo() == 5);
	CHECK(player->m_nAmmo[AMMO_9MM] == 33);
	CHECK(player->m_fArmor == 20);
	CHECK(player->m_fHealth == 100);
	CHECK(player->m_EmotionStatus.m_nBonusPoints == 4);
}
