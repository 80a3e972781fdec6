// What the weapons need at every level start.
#include "engine/game_import.h"
#include "engine/resources.h"
#include "game/core/game_cvars.h"
#include "game/effects/sound_cache.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

void CWeapon::PrecacheWeaponry() {
	g_pWeaponMgr->ResetLevelState();
	for (const char* name : {"mifs/sfx/sfx_wpn_rocket.mif", "mifs/sfx/sfx_wpn_torpedo.mif",
	                         "mifs/sfx/sfx_wpn_ball_lightning.mif"}) {
		ResName file;
		file.Set(name);
		const i32 model = gm->pCM->RegisterModel(&file);
		im->Checkpoint("after gm->pCM->RegisterModel( '%s' );", name);
		RunModelInitServer(g_pWeaponMgr, model);
		im->Checkpoint("after ExecuteModelCommands for '%s'", name);
	}
	g_WeaponSoundCache.Precache("waves/weapons/sfx/sel_none");
	g_WeaponSoundCache.Precache("waves/weapons/explosions/fire_auto");
	if (g_gamemode) {
		g_WeaponSoundCache.Precache("waves/players/SFX/vyrndamage");
	}
}
