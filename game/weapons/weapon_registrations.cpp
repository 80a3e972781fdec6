#include "game/weapons/weapon_registrations.h"

#include "game/core/tagged_memory.h"
#include "game/weapons/kinds/automatics.h"
#include "game/weapons/kinds/cannons.h"
#include "game/weapons/kinds/flamethrower.h"
#include "game/weapons/kinds/grenades.h"
#include "game/weapons/kinds/hands.h"
#include "game/weapons/kinds/ithaca37.h"
#include "game/weapons/kinds/k98_sniper.h"
#include "game/weapons/kinds/m1918.h"
#include "game/weapons/kinds/melee.h"
#include "game/weapons/kinds/pistols.h"
#include "game/weapons/kinds/rifles.h"
#include "game/weapons/kinds/rocket_launchers.h"

template <class Kind>
static CWeapon* Make(CMonster* owner, bool hidden) {
	return MakeObject<Kind>(TAG_LEVEL, owner, hidden);
}

static constexpr const char* NO_KEY = "nohelp";

const TWeaponRegistration WEAPON_REGISTRATIONS[WEAPON_REGISTRATION_COUNT] = {
	{nullptr, nullptr, 11, NO_KEY, Make<CWeaponHands>},
	{nullptr, nullptr, 11, NO_KEY, Make<CWeaponMelee>},
	{"wpn_walther.mif", "wpn_walther_full.mif", 1, "SYS_walter", Make<CWeaponWalter>},
	{"wpn_luger.mif", "wpn_luger_full.mif", 1, "SYS_luger", Make<CWeaponLuger>},
	{"wpn_kolt_m45.mif", "wpn_kolt_m45_full.mif", 1, "SYS_colt", Make<CWeaponColt>},
	{"wpn_ithaca37.mif", "wpn_ithaca37_full.mif", 1, "SYS_ithaca37", Make<CWeaponIthaca37>},
	{"wpn_kar98.mif", "wpn_kar98_full.mif", 1, "SYS_k98", Make<CWeaponK98>},
	{"wpn_kar98_sniper.mif", "wpn_kar98_sniper_full.mif", 1, "SYS_k98_sniper", Make<CWeaponK98Sniper>},
	{"wpn_CBT40.mif", "wpn_CBT40_full.mif", 1, "SYS_svt", Make<CWeaponSVT40>},
	{"wpn_CBT40_no_sniper.mif", "wpn_CBT40_no_sniper_full.mif", 1, "SYS_svt_no_sniper", Make<CWeaponSVT40NoSniper>},
	{"wpn_b41.mif", "wpn_b41_full.mif", 1, "SYS_b41", Make<CWeaponB41>},
	{"wpn_m1918a2.mif", "wpn_m1918a2_full.mif", 1, "SYS_m1918", Make<CWeaponM1918>},
	{"wpn_mp40.mif", "wpn_mp40_full.mif", 1, "SYS_mp40", Make<CWeaponMP40>},
	{"wpn_stg44.mif", "wpn_stg44_full.mif", 1, "SYS_stg44", Make<CWeaponStG44>},
	{"wpn_fg42.mif", "wpn_fg42_full.mif", 1, "SYS_fg42", Make<CWeaponFG42>},
	{"wpn_ppsha.mif", "wpn_ppsha_full.mif", 1, "SYS_ppsh", Make<CWeaponPPSH>},
	{"wpn_thompson.mif", "wpn_thompson_full.mif", 1, "SYS_thompson", Make<CWeaponThompson>},
	{"wpn_grenade_m39.mif", "wpn_grenade_m39_full.mif", 7, "SYS_grenade", Make<CWeaponGrenadeM39>},
	{"wpn_grenade_stun.mif", "wpn_grenade_stun_full.mif", 7, "SYS_grenade_stun", Make<CWeaponGrenadeStun>},
	{"wpn_molotov.mif", "wpn_molotov_full.mif", 7, "SYS_molotov", Make<CWeaponMolotov>},
	{nullptr, nullptr, 14, "SYS_grenade", Make<CWeaponBigGunGrenade>},
	{"wpn_mg45.mif", "wpn_mg45_full.mif", 1, "SYS_mg42", Make<CWeaponMG42>},
	{"wpn_mgdp.mif", "wpn_mgdp_full.mif", 1, "SYS_mgdp", Make<CWeaponMGDP>},
	{"wpn_big_gun.mif", "wpn_big_gun_full.mif", 10, NO_KEY, Make<CWeaponBigGun>},
	{"wpn_pancershrek.mif", "wpn_pancershrek_full.mif", 1, "SYS_panzer", Make<CWeaponPanzershrek>},
	{"wpn_phenix.mif", "wpn_phenix_full.mif", 5, "SYS_phenix", Make<CWeaponPhenix>},
	{nullptr, nullptr, 8, NO_KEY, Make<CWeaponCannon>},
	{nullptr, nullptr, 8, NO_KEY, Make<CWeaponCannonLight>},
	{nullptr, nullptr, 8, NO_KEY, Make<CWeaponButtOfWeapon>},
	{nullptr, "wpn_bludgeon_full.mif", 8, NO_KEY, Make<CWeaponBludgeon>},
	{nullptr, nullptr, 10, NO_KEY, Make<CWeaponBallLightning>},
};
