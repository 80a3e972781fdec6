// A page on the screen with everything that decides whether a weapon hits, and how much damage it does.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/standard_weapon.h"

// Prints lines below one another.
class CStatisticsPage {
public:
	static constexpr u32 WHITE = 0xFFFFFFFF, RESULT = 0xFF00FFFF;

	explicit CStatisticsPage(IScreenText& text) : m_Text(text), m_nColour(text.GetColor()) { m_Text.SetColor(WHITE); }
	~CStatisticsPage() { m_Text.SetColor(m_nColour); }
	CStatisticsPage(const CStatisticsPage&) = delete;

	template <class... Values>
	void Print(const char* format, Values... values) {
		m_Text.PrintAt(20, m_nLine, format, values...);
		m_nLine += 16;
	}
	template <class Value>
	void PrintResult(const char* format, Value value) {
		m_Text.SetColor(RESULT);
		Print(format, value);
		m_Text.SetColor(WHITE);
	}
	void BeginBlock() { m_nLine += 16; }
	// Explains the lines above, on a dark stripe placed relative to the line.
	void PrintFormula(const char* text, i32 down, const f32 (&stripe)[4]) {
		Darken({stripe[0], f32(m_nLine) + stripe[1], stripe[2], stripe[3]}, 3);
		m_Text.PrintAt(20, m_nLine + down, "%s", text);
	}
	static void Darken(const f32 (&place)[4], f32 second) {
		static const i32 texture = gm->pRender->LoadTexture("textures/system/white");
		const f32 rest[9] = {0, second, 0, 0, 1, 1, 0, 1, 0};
		gm->pRender->DrawRect(texture, place, 0xE0000000, rest);
	}

private:
	IScreenText& m_Text;
	u32 m_nColour;
	i32 m_nLine = 32;
};

void CWeaponStd::DumpStatistics() {
	IScreenText* text = gm->GetHostServices() ? gm->GetHostServices()->pScreenText : nullptr;
	if (!text || !gm->pRender || !m_pOwner) {
		return;
	}
	CStatisticsPage::Darken({110, 230, 200, 430}, 0);
	CStatisticsPage page(*text);
	page.Print("%s", "----- Weapon statistics -----");
	page.Print("Actor                     : %s", m_pOwner->GetPrintName());
	page.Print("Weapon                    : %s", GetWeaponName());
	page.Print("NominalDamage             : %.2f", m_fDamage);
	page.Print("SplashDamage              : %.2f", GetSplashDamage());
	page.Print("SplashRadius              : %.2f", GetSplashRadius());
	page.Print("Spread                    : %.2f", GetSpread());
	page.Print("IgnoreSpreadBullet        : %d", m_ShotInfo[m_nFireMode].m_nIgnoreSpreadBullet);
	page.Print("GlobalHitChance           : %d", GetGlobalHitChance());
	PrintShotRolls(page);
	CEntity* target = m_nTarget.Get();
	if (target) {
		PrintTarget(page, *target);
	}
	PrintDamage(page, GetCreature(target));
}

// Leaves out rolls that are too rare to be worth a line.
void CWeaponStd::PrintShotRolls(CStatisticsPage& page) {
	static constexpr i64 SOON = 100000;
	const TShotInfo& info = m_ShotInfo[m_nFireMode];
	const i64 toCenter = m_nShotInCenterTime - GetGameTime();
	if (toCenter < SOON) {
		page.BeginBlock();
		page.Print("TimeToShotInCenter        : %.2f", f32(toCenter) / 1000);
		page.Print("ShotInCenterChance        : %.2f", info.m_fShotInCenterChance);
	}
	const i64 toCritical = m_nCriticalShotTime - GetGameTime();
	if (toCritical < SOON) {
		page.BeginBlock();
		page.Print("TimeToCriticalShot        : %.2f", f32(toCritical) / 1000);
		page.Print("CriticalShotChance        : %.2f", info.m_fCriticalShotChance);
		page.Print("CriticalShotDamage        : %.2f", info.m_fCriticalShotDamageMultiplier * m_fDamage);
	}
}

void CWeaponStd::PrintTarget(CStatisticsPage& page, CEntity& target) {
	const TShotInfo& info = m_ShotInfo[m_nFireMode];
	const TMoment noticed = m_pOwner->GetEnemyIndex();
	page.BeginBlock();
	page.Print("Enemy                     : %s", target.GetPrintName());
	page.Print("DistanceToEnemy           : %.2f", Distance(target.origin, m_pOwner->origin));
	page.Print("NoSpreadBulletDistanceMax : %.2f", info.m_fNoSpreadBulletDistanceMax);
	page.Print("NoSpreadBulletDistanceMin : %.2f", info.m_fNoSpreadBulletDistanceMin);
	page.Print("NoSpreadMaxDistanceChance : %.2f", info.m_fNoSpreadMaxDistanceChance);
	page.Print("NoSpreadMinDistanceChance : %.2f", info.m_fNoSpreadMinDistanceChance);
	page.Print("ChanceRiseTime            : %.2f", info.m_fChanceRiseTime);
	page.BeginBlock();
	page.Print("NoticeTimer               : %d", noticed == NEVER ? -1 : i32((GetGameTime() - noticed) / 1000));
	page.Print("NoticeTimerKoef           : %.2f", GetNoticeShare(info));
	page.PrintResult("ResultChance              : %d", GetTargetChance(info, target) * GetGlobalHitChance() / 100);
	page.PrintFormula("Chance formula (simple): GlobalHitChance * (NoticeTimer / ChanceRiseTime) * (NoSprMinDistChance + \n"
	                  "(DistToEnemy - NoSprDistMin) / (NoSprDistMax - NoSprDistMin) * (NoSprMaxDistChance - NoSprMinDistChance))",
	                  224, {450, 242, 860, 50});
}

void CWeaponStd::PrintDamage(CStatisticsPage& page, CMonster* target) {
	f32 armor = 1, value = 1, difficulty = 1, meansFactor = 1, quotient = 1;
	if (target) {
		const bool isInvulnerable = (target->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE) || (target->m_dwState & ESB_INVULNERABLE);
		armor = target->GetArmorMult();
		value = target->GetDamageFactorVal();
		difficulty = target->GetModDamage(GetMeansOfDeath(), m_pOwner);
		meansFactor = target->GetDamageFactor(GetMeansOfDeath());
		quotient = isInvulnerable ? 0 : value * meansFactor;
	}
	const f32 strength = GetShooterDamageFactor(m_pOwner);
	const f32 secondGun = m_pOwner->HasSecondGun() ? game_cfg_actor_secondary_gun_damage_multiplier.Float() : 1.0f;
	f32 damage = m_fDamage * (IsDoubleDamageShooter(m_pOwner) ? 2 : 1) * strength * difficulty * quotient;
	if (armor != 0) {
		damage /= armor;
	}
	page.BeginBlock();
	page.Print("DamageMult                : %.2f", strength);
	page.Print("EnemyArmorMult            : %.2f", armor);
	page.Print("EnemyDamageFactorVal      : %.2f", value);
	page.Print("EnemyDamageFactor         : %.2f", difficulty);
	page.Print("EnemyModDamage            : %.2f", meansFactor);
	page.Print("EnemyDamageQuot (calc)    : %.2f", quotient);
	page.Print("SecondaryGunDamageMult    : %.2f", secondGun);
	page.PrintResult("CalculatedDamage          : %.2f", damage * secondGun);
	page.PrintFormula("Damage formula: NominalDamage * DamageMult / EnemyArmorMult * EnemyDamageFactorVal * EnemyModDamage", 176,
	                  {420, 184, 800, 25});
}
