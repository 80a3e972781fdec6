// Everything that the module can ask clients to show, by number (ClientFXRecord::type).
#pragma once

#include "engine/named_value.h"

// Effects of an entity. They travel in a message of the entity's own (CEntity::SendEffect), not in a record. The flames at
// the muzzles of weapons are in CWeaponManager::GetFireEffectId.
enum EntityEffect : i32 {
	ENTITY_FX_CHANGED = 19, // also when a creature begins a new life
	ENTITY_FX_SPLINTERS = 20,
	ENTITY_FX_ROCKET_FIRE = 24,
	ENTITY_FX_FLAME_FIRE = 25,
	ENTITY_FX_BURNS = 26,
	ENTITY_FX_FLAK_FIRE = 41,
	ENTITY_FX_TELEKINETIC_AGONY = 56,
	ENTITY_FX_NEW_LIFE = 70,
	ENTITY_FX_CODE_ENDED = 71,  // the entity's flags no longer contain an effect code
	ENTITY_FX_CODE_CHANGED = 72 // they contain another one
};

// All others, whose numbers follow.
#define FOR_EACH_CLIENT_EFFECT(X) \
	X(EFX_BULLET_RICOCHET) \
	X(EFX_BULLET_HIT_B41) \
	X(EFX_BULLET_RICOCHET_B41) \
	X(EFX_MELEE_HIT) \
	X(EFX_KNIFE_HIT) \
	X(EFX_GLASS_HIT) \
	X(EFX_PISTOL_EJECTBRASS) \
	X(EFX_SHOTGUN_EJECTBRASS) \
	X(EFX_MGUN_EJECTBRASS) \
	X(EFX_EXPLODE_ROCKET) \
	X(EFX_EXPLODE_GRENADE_HE) \
	X(EFX_EXPLODE_STUN) \
	X(EFX_EXPLODE_SIMPLE) \
	X(EFX_EXPLODE_DIRECT) \
	X(EFX_EXPLODE_LARGEFUEL) \
	X(EFX_EXPLODE_MEDIUMFUEL) \
	X(EFX_EXPLODE_FUEL) \
	X(EFX_EXPLODE_FUEL2) \
	X(EFX_EXPLODE_GRENADE) \
	X(EFX_EXPLODE_GRENADE_EARTH) \
	X(EFX_EXPLODE_BIG_EARTH) \
	X(EFX_EXPLODE_BIG_BETON) \
	X(EFX_EXPLODE_BIGBOMB) \
	X(EFX_EXPLODE_METAL) \
	X(EFX_EXPLODE_AIRPLANE) \
	X(EFX_EXPLODE_ROOF) \
	X(EFX_EXPLODE_HITECH) \
	X(EFX_EXPLODE_ROCK) \
	X(EFX_EXPLODE_DOM) \
	X(EFX_EXPLODE_BALON) \
	X(EFX_EXPLODE_BOCHKA) \
	X(EFX_EXPLODE_EXTINGUISHER) \
	X(EFX_EXPLODE_THERMO) \
	X(EFX_EXPLODE_AIRPLANE_AUX) \
	X(EFX_EXPLODE_STATIONARY_GUN) \
	X(EFX_TANK_ROCKET_EXPLOSION_ON_EARTH) \
	X(EFX_TANK_ROCKET_EXPLOSION_ON_CONCRETE) \
	X(EFX_BETON_GIBS) \
	X(EFX_SMALL_ROCK_GIBS) \
	X(EFX_BULLET_TRACER) \
	X(EFX_HIVOLTAGE_SPARKS) \
	X(EFX_PLAYER_DEATH) \
	X(EFX_BLOOD) \
	X(EFX_BLOODPOOL) \
	X(EFX_BLUR) \
	X(EFX_STATIS) \
	X(EFX_BULLET_FLARE) \
	X(EFX_STOP_ENTITY_EFFECT) \
	X(EFX_STOP_ENTITY_EFFECT_EXCEPT) \
	X(EFX_PRECACHE_EFFECT) \
	X(EFX_BLOCK_WEAPON) \
	X(EFX_ENTITYINFO) \
	X(EFX_OBTAIN_HEALTH) \
	X(EFX_OBTAIN_WEAPON) \
	X(EFX_OBTAIN_AMMO) \
	X(EFX_OBTAIN_POWERUP) \
	X(EFX_OBTAIN_ARMOR) \
	X(EFX_OBTAIN_DIARYNOTE) \
	X(EFX_FADEIN) \
	X(EFX_FADEOUT) \
	X(EFX_FADETOTAL) \
	X(EFX_FIRE) \
	X(EFX_EMOTION_COMMAND) \
	X(EFX_REMOVEMARKS) \
	X(EFX_REMOVEROOMMARKS) \
	X(EFX_STOPSPAWNPARTICLES) \
	X(EFX_SIMPLESMOKE) \
	X(EFX_PLANE_HIT) \
	X(EFX_TANKSMOKE) \
	X(EFX_RINGSMOKE) \
	X(EFX_HEAVYSMOKE) \
	X(EFX_EARTHQUAKE) \
	X(EFX_EARTHQUAKE2) \
	X(EFX_ONCAMERAWATER) \
	X(EFX_ONCAMERABLOOD) \
	X(EFX_STEAM) \
	X(EFX_SOMESPARKS) \
	X(EFX_MELEEDAMAGE) \
	X(EFX_FIREWALL) \
	X(EFX_SHOWMODEL) \
	X(EFX_FASTGIB) \
	X(EFX_WATERSPLASH) \
	X(EFX_P_TRAIL) \
	X(EFX_TORPEDO_HIT) \
	X(EFX_SHIP_BOOM) \
	X(EFX_UPDATE_TELEKINETIC_STORM) \
	X(EFX_WATER_WAVES) \
	X(EFX_SUBMARINE_PIECE) \
	X(EFX_FINAL_EXPLOSION) \
	X(EFX_CROSSHAIR_LINE_LENGTH) \
	X(EFX_TECHNICS_USE_MSG) \
	X(EFX_SCRIPT_PLACE_MSG) \
	X(EFX_PLAYER_DAMAGE) \
	X(EFX_PLAYER_ALARM) \
	X(EFX_PLAYER_ALARM_TECH) \
	X(EFX_PLAYER_ALARM_COMMON) \
	X(EFX_PLAYER_ACTIVE_ALARM) \
	X(EFX_PLAYER_DELETE_ALARM) \
	X(EFX_PRECACHEDSHADERSINDD) \
	X(EFX_DYNAMIC_LIGHT) \
	X(EFX_RED_EXPLOSION) \
	X(EFX_TEMPORARY_GLOBE_LIGHTING) \
	X(EFX_ELECTRO_SHOCK) \
	X(EFX_LIGHTING_TWO_POINT) \
	X(EFX_VYRNDOC) \
	X(EFX_VYRNDAMAGE) \
	X(EFX_RAIN_SPLASH_RANGE) \
	X(EFX_MARLEK_FATALITY) \
	X(EFX_HELP_MESSAGE) \
	X(EFX_BASE_MESSAGE) \
	X(EFX_INSTANT_MESSAGE) \
	X(EFX_RADIO) \
	X(EFX_STREAMCTRL) \
	X(EFX_AUDIOCTRL) \
	X(EFX_OBJECTIVES_SHOW) \
	X(EFX_SOUND) \
	X(EFX_PHYSIC_SURFACES_CONTACT) \
	X(EFX_UPDATE_COMPAS_DATA) \
	X(EFX_FADE_CTRL) \
	X(EFX_MISSION_TIMER_CONTROL) \
	X(EFX_HUD_MESSAGES_CONTROL) \
	X(EFX_HUD_CLEAR_QUEUE) \
	X(EFX_HUD_AIMSCALE_ENTITY) \
	X(EFX_UPDATE_TREADY_PROGRESS) \
	X(EFX_HUD_SHOW_SCHEME) \
	X(EFX_HUD_BLINK_REP_SPRITE) \
	X(EFX_HUD_SET_TORPEDO_MODE) \
	X(EFX_HUD_SHOW_TUTORIAL) \
	X(EFX_HUD_MOVEWEAPON) \
	X(EFX_TELEKINETIC_TRAIL) \
	X(EFX_HIDEBRUSH) \
	X(EFX_HIDEROOM) \
	X(EFX_CLEARLEVEL) \
	X(EFX_PLAYVIDEO) \
	X(EFX_ALLOW_SELECT_WEAPON) \
	X(EFX_SYNC_WEAPON) \
	X(EFX_PLAYBACK_RATIO) \
	X(EFX_QUICKFAILED) \
	X(EFX_SETEAX) \
	X(EFX_SET_ROOM_AMBIENT) \
	X(EFX_VYRNHIGHLIGHT) \
	X(EFX_VYRNFX)

enum ClientEffect : i32 { EFX_BULLET_HIT = 73, FOR_EACH_CLIENT_EFFECT(ENUMERATOR) EFX_TOTAL };

inline constexpr NamedValue CLIENT_EFFECT_CONSTANTS[] = {
	NAMED_VALUE(EFX_BULLET_HIT),
	FOR_EACH_CLIENT_EFFECT(NAMED_ROW) NAMED_VALUE(EFX_TOTAL),
};

// The names that the effects script may give as a single effect's type.
inline constexpr NamedValue CLIENT_EFFECT_TYPES[] = {
	{"simple_explosion", EFX_EXPLODE_SIMPLE},
	{"grenade_explosion", EFX_EXPLODE_GRENADE},
	{"grenade_explosion_earth", EFX_EXPLODE_GRENADE_EARTH},
	{"big_earth_explosion", EFX_EXPLODE_BIG_EARTH},
	{"big_beton_explosion", EFX_EXPLODE_BIG_BETON},
	{"explode_direct", EFX_EXPLODE_DIRECT},
	{"hivoltage_sparks", EFX_HIVOLTAGE_SPARKS},
	{"explode_fuel", EFX_EXPLODE_FUEL},
	{"explode_fuel2", EFX_EXPLODE_FUEL2},
	{"explode_fuel_large", EFX_EXPLODE_LARGEFUEL},
	{"explode_fuel_medium", EFX_EXPLODE_MEDIUMFUEL},
	{"big_bomb_explosion", EFX_EXPLODE_BIGBOMB},
	{"metal_explosion", EFX_EXPLODE_METAL},
	{"explode_stationary_gun", EFX_EXPLODE_STATIONARY_GUN},
	{"hitech_explosion", EFX_EXPLODE_HITECH},
	{"beton_gibs", EFX_BETON_GIBS},
	{"small_rock_gibs", EFX_SMALL_ROCK_GIBS},
	{"airplane_explosion2", EFX_EXPLODE_AIRPLANE},
	{"explode_roof", EFX_EXPLODE_ROOF},
	{"simple_smoke", EFX_SIMPLESMOKE},
	{"plane_hit", EFX_PLANE_HIT},
	{"explode_balon", EFX_EXPLODE_BALON},
	{"some_sparks", EFX_SOMESPARKS},
	{"explode_bochka", EFX_EXPLODE_BOCHKA},
	{"explode_extinguisher", EFX_EXPLODE_EXTINGUISHER},
	{"fire_wall", EFX_FIREWALL},
	{"explode_thermo", EFX_EXPLODE_THERMO},
	{"show_model", EFX_SHOWMODEL},
	{"fast_gib", EFX_FASTGIB},
	{"water_splash", EFX_WATERSPLASH},
	{"p_trail", EFX_P_TRAIL},
	{"explode_airplane_aux", EFX_EXPLODE_AIRPLANE_AUX},
	{"water_waves", EFX_WATER_WAVES},
	{"submarine_piece", EFX_SUBMARINE_PIECE},
	{"final_explosion", EFX_FINAL_EXPLOSION},
	{"tank_rocket_explosion_on_earth", EFX_TANK_ROCKET_EXPLOSION_ON_EARTH},
	{"tank_rocket_explosion_on_concrete", EFX_TANK_ROCKET_EXPLOSION_ON_CONCRETE},
	{"bullet_hit", EFX_BULLET_HIT},
	{"tank_smoke", EFX_TANKSMOKE},
	{"rock_explosion", EFX_EXPLODE_ROCK},
	{"dom_explosion", EFX_EXPLODE_DOM},
	{"heavy_smoke", EFX_HEAVYSMOKE},
	{"ring_smoke", EFX_RINGSMOKE},
	{"earthquake", EFX_EARTHQUAKE},
	{"ship_boom", EFX_SHIP_BOOM},
	{"flak_fire", 41},
	{"small_airplane_flame", 42},
	{"big_airplane_flame", 43},
	{"big_airplane_flame2", 44},
	{"airplane_explosion", 45},
	{"flaming", 26},
	{"explode_random", 46},
	{"explode_brick", 47},
	{"explode_direct2", 48},
	{"direct_sparks", 49},
	{"direct_sparks2", 50},
	{"beton_dust", 51},
	{"beton_dust2", 52},
	{"explode_tank", 53},
	{"torpedo_fx", 54},
	{"ship_fx", 55},
	{"telekinetic_fx", 56},
	{"telekinetic_magic_fx", 57},
	{"healing", 58},
	{"monstr_death", 59},
	{"electro_loop", 60},
	{"globe_lighting", 61},
	{"marlek_knife_sparks", 62},
	{"clouds", 63},
	{"dornel_water", 64},
	{"hang_water", 65},
	{"random_lightings", 66},
	{"body_blood_marks", 67},
	{"body_fire_marks", 68},
	{"dust_emitter", 69},
	{"explode_grenade_he", EFX_EXPLODE_GRENADE_HE},
	{"stun_ring", EFX_EXPLODE_STUN},
	{"red_explosion", EFX_RED_EXPLOSION},
	{"temporary_globe_lighting", EFX_TEMPORARY_GLOBE_LIGHTING},
	{"lighting_two_point", EFX_LIGHTING_TWO_POINT},
	{"rain_splash_range", EFX_RAIN_SPLASH_RANGE},
	{"none", EFX_TOTAL},
};

static_assert(EFX_TOTAL == 216 && EFX_FIRE == 135 && EFX_SOUND == 189 && EFX_CLEARLEVEL == 206);
