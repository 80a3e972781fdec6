#include <doctest/doctest.h>

#include "tests/creatures/creature_game.h"

TEST_CASE_FIXTURE(CreatureGame, "settings read their values behind the keyword, and complain about wrong numbers of them") {
	Send(actor, ET_VisibilityDistance, {"", Number(100), Number(500)});
	CHECK(actor->m_fVisibilityDistance1 == 510);
	CHECK(actor->m_fVisibilityDistance2 == 500);
	Send(actor, ET_VisibilityDistance, {"", Number(-5), Number(0)});
	CHECK(actor->m_fVisibilityDistance1 == 10);
	CHECK(recorder.Has(LogKind::Error, "Incorrect argument value1 -5.000000 in Monster setting 'VisibilityDistance'"));

	Send(actor, ET_DropMode, {"", "Weapon_used"});
	CHECK(actor->m_nDropMode == 0);
	CHECK(recorder.Has(LogKind::Warning, "Invalid dropmode 'Weapon_used' specified for monster 'UNNAMED'"));
	Send(actor, ET_DropMode, {"", "weapon_used"});
	CHECK(actor->m_nDropMode == 1);

	Send(actor, ET_VisibleWeapons, {"", "luger colt"});
	CHECK(actor->m_dwHiddenWeapons == ~(1u << EWI_LUGER | 1u << EWI_COLT));
	Send(actor, ET_HiddenWeapons, {"", "luger"});
	CHECK(actor->m_dwHiddenWeapons == 1u << EWI_LUGER);

	Send(actor, ET_WeaponOffset, {Vector({1, 2, 3})});
	CHECK(recorder.Has(LogKind::Warning, "UNNAMED: incorrect number of parameters in ET_WeaponOffset"));
	CHECK(actor->m_vWeaponOffset == QVec3{});

	Send(actor, ET_Healths, {"", Number(30000)});
	CHECK((actor->m_dwMonsterFlags & MNF_UNDEAD));
	CHECK(actor->m_fMaxHealth == 30000);
	Send(actor, ET_Healths, {"", Number(50), Number(80)});
	CHECK_FALSE((actor->m_dwMonsterFlags & MNF_UNDEAD));
	CHECK(actor->m_fMaxHealth == 80);

	CHECK(Send(actor, ET_SetDamageMult, {Whole(3)}));
	CHECK(actor->GetDamageMult() == 3);

	// Only a call without a value ends it.
	Send(actor, ET_SpyMode, {Whole(1)});
	Send(actor, ET_SpyMode, {Whole(0)});
	CHECK((actor->m_dwMonsterFlags & MNF_SPY));
	Send(actor, ET_SpyMode);
	CHECK_FALSE((actor->m_dwMonsterFlags & MNF_SPY));
}

TEST_CASE_FIXTURE(CreatureGame, "a script's timer ends once, after its time") {
	Run("ends = '' function OnLocalTimerEnd_UNNAMED(who, timer) ends = ends .. who .. ' ' .. timer .. ';' end");
	g_fAITime = 1;
	Send(actor, ET_SetTimer, {Whole(3), Number(2)});
	Send(actor, ET_SetTimer, {Whole(4), Number(2)});
	Send(actor, ET_SetTimer, {Whole(11), Number(2)});
	Send(actor, ET_StopTimer, {Whole(4)});
	for (f32 time : {1.0f, 3.0f, 3.1f, 8.0f}) {
		g_fAITime = time;
		actor->UpdateLocalTimers();
		CHECK(Ask("ends") == (time > 3 ? std::to_string(actor->dwNumber) + " 3;" : ""));
	}
	g_fAITime = 0;
}

TEST_CASE_FIXTURE(CreatureGame, "eyes and weapon sink while the creature ducks, and the weapon turns with the look") {
	actor->m_vViewOffset = {0, 1700, 0};
	actor->m_vDuckedViewOffset = {0, 900, 100};
	actor->m_fDuckFraction = 0.5f;
	QVec3 out;
	actor->GetCenterOffset(out);
	CHECK(out == QVec3{0, 1300, 50});

	actor->origin = {100, 0, 0};
	actor->m_fDuckFraction = 0;
	actor->m_vWeaponOffset = {300, 1400, 0};
	actor->m_vForward = {0, 0, 1};
	actor->CMonster::GetAttackStartPosition(out);
	CHECK(out.x == doctest::Approx(100));
	CHECK(out.y == 1400);
	CHECK(out.z == doctest::Approx(300));

	actor->angles = {0, 10, 0};
	actor->m_vForward = {std::cos(0.17453293f), 0, std::sin(0.17453293f)}; // heading 350
	QEuler look;
	actor->CMonster::GetOrientationAngles(look);
	CHECK(std::fabs(look.heading) == doctest::Approx(20).epsilon(0.001));

	actor->m_vVelocity = {2500, 0, 0};
	CHECK_FALSE(actor->CMonster::IsMoving());
	CHECK(actor->CMonster::AIR_IsMoved());
}

TEST_CASE_FIXTURE(CreatureGame, "power-ups show one code together, and speed has a flag of its own") {
	TTimedEffect* effects = actor->m_TimedEffects;
	effects[PUT_INVISIBILITY].nClientCode = 5;
	effects[PUT_SPEED_BOOST].nClientCode = 7;
	effects[PUT_SPEED_BOOST].dwStateBits = MNF_SPEED_BOOST;
	actor->SetTimedEffect(PUT_INVISIBILITY, true);
	actor->SetTimedEffect(PUT_SPEED_BOOST, true);
	CHECK((actor->dwFlags & EF_FX_CODE_MASK) == 7 << EF_FX_CODE_SHIFT);
	CHECK((actor->dwFlags & EF_SPEED_BOOST));
	CHECK((actor->m_dwMonsterFlags & MNF_SPEED_BOOST));
	actor->ClearTimedEffects();
	CHECK_FALSE((actor->dwFlags & (EF_FX_CODE_MASK | EF_SPEED_BOOST)));
	CHECK_FALSE((actor->m_dwMonsterFlags & MNF_SPEED_BOOST));
	CHECK_FALSE(effects[PUT_INVISIBILITY].bActive);
}
