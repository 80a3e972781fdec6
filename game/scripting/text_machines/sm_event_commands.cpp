#include "game/scripting/text_machines/sm_event_commands.h"

#include "engine/client_effects.h"
#include "game/core/events/sm_object.h"
#include "game/scripting/text_machines/sm_arguments.h"

namespace {

// One value of an event: a constant, or computed from the command's arguments.
struct EventValue {
	enum Kind : u8 { NONE, INT, WORD, NO_VECTOR, NUMBER, TRUTH, FLOAT, TEXT, VECTOR };

	Kind kind = NONE;
	i32 number = 0; // the constant, or the number of the argument
	f64 scale = 1;
	const char* word = nullptr;
};

constexpr EventValue Int(i32 value) {
	return {EventValue::INT, value};
}
constexpr EventValue Word(const char* word) {
	return {EventValue::WORD, 0, 1, word};
}
constexpr EventValue NoVector() {
	return {EventValue::NO_VECTOR};
}
// The argument with that number.
constexpr EventValue Number(i32 argument) {
	return {EventValue::NUMBER, argument};
}
constexpr EventValue Truth(i32 argument) {
	return {EventValue::TRUTH, argument};
}
constexpr EventValue Float(i32 argument, f64 scale = 1) {
	return {EventValue::FLOAT, argument, scale};
}
constexpr EventValue Text(i32 argument) {
	return {EventValue::TEXT, argument};
}
constexpr EventValue Vector(i32 firstArgument) {
	return {EventValue::VECTOR, firstArgument};
}

struct EventCommand {
	i32 code;
	EventId event;
	EventValue values[11] = {};
};

constexpr i32 STOP_ENTITY_SOUNDS = 70; // effect of the entity itself
constexpr f64 TENTHS = 0.1, THOUSANDTHS = 0.001;

constexpr EventCommand COMMANDS[] = {
	{SM_open_self, ET_OpenDoor, {Int(1), Int(-1)}},
	{SM_close_self, ET_OpenDoor, {Int(0), Int(-1)}},
	{SM_play_wave, ET_RadioToLastActivator, {Text(0)}},
	{SM_lock_self, ET_LockDoor, {Int(1), Int(-1)}},
	{SM_unlock_self, ET_LockDoor, {Int(0), Int(-1)}},
	{SM_solid, ET_Solid, {Int(1)}},
	{SM_not_solid, ET_Solid, {Int(0)}},
	{SM_help_message, ET_MsgToLastActivator, {Int(EFX_HELP_MESSAGE), Text(0)}},
	{SM_base_message, ET_MsgToLastActivator, {Int(EFX_BASE_MESSAGE), Text(0)}},
	{SM_instant_message, ET_MsgToLastActivator, {Int(EFX_INSTANT_MESSAGE), Text(0)}},
	{SM_active, ET_Active, {Truth(0)}},
	{SM_shoot, ET_Shoot, {Int(-1), Text(0), Float(1), Float(2), Float(3), Float(4), Float(5), Float(6), Float(7), Float(8), Float(9)}},
	{SM_hide, ET_Hide, {Int(-1), Int(1)}},
	{SM_unhide, ET_Hide, {Int(-1), Int(0)}},
	{SM_sound, ET_PlaySound, {Int(0), Number(0), Text(1)}},
	{SM_texbits, ET_SetTexBits, {Number(0)}},
	{SM_damage_activators, ET_DamageActivators, {Float(0), Float(1), Vector(2)}},
	{SM_setscriptcam, ET_SetScriptCam, {Number(0)}},
	{SM_pause_anim, ET_Pause, {Number(0)}},
	{SM_add2diary, ET_AddToDiary, {Int(0), Text(0)}},
	{SM_set_force, ET_SetForce, {Float(0)}},
	{SM_loopsound, ET_Loopsound, {Int(0), Text(0)}},
	{SM_destroy_self, ET_InflictDamage, {Int(NO_ENTITY), Int(NO_ENTITY), Int(10000), Int(0), NoVector(), NoVector(), NoVector()}},
	{SM_explosion, ET_Explosion, {Text(0), Vector(1), Number(4), Number(5), Number(6)}},
	{SM_delete_self, ET_Delete},
	{SM_actor_turn, ET_ScriptActorTurn, {Text(0), Number(1), Float(2)}},
	{SM_actor_selectweapon, ET_ScriptActorSelectWeapon, {Text(0)}},
	{SM_actor_attack, ET_ScriptActorAttack, {Number(0)}},
	{SM_actor_weaponvisible, ET_ScriptWeaponVisible, {Number(0)}},
	{SM_bleed, ET_Bleed},
	{SM_teleport_player, ET_TeleportPlayerToThis},
	{SM_upper_anim, ET_SetUpperAnim, {Text(0)}},
	{SM_lower_anim, ET_SetLowerAnim, {Text(0)}},
	{SM_die, ET_Die},
	{SM_setbehavior, ET_SetBehavior, {Text(0)}},
	{SM_setenemy, ET_SetEnemy, {Text(0)}},
	{SM_setmonstertype, ET_SetMonsterType, {Text(0)}},
	{SM_setmonstermetatype, ET_SetMetaMonsterType, {Text(0)}},
	{SM_deleteallenemy, ET_DeleteEnemy, {Int(0)}},
	{SM_resetforcedenemy, ET_ResetForcedEnemy},
	{SM_locknodes, ET_LockUnlockNodes, {Int(0)}},
	{SM_unlocknodes, ET_LockUnlockNodes, {Int(1)}},
	{SM_casteffect, ET_CastEffect, {Word("casteffect"), Text(0)}},
	{SM_unfreeze, ET_Unfreeze, {Number(0)}},
	{SM_stopeffect, ET_StopEffect, {Word("stopeffect"), Text(0)}},
	{SM_casteffect_here, ET_CastEffect, {Word("casteffect_here"), Text(0)}},
	{SM_link_entity, ET_LinkEntity, {Text(0)}},
	{SM_set_anim, ET_SetAnim, {Text(0)}},
	{SM_take_weapon, ET_TakeWeapon, {Text(0), Float(1, TENTHS), Float(2, TENTHS)}},
	{SM_actor_shoot, ET_ActorShoot, {Float(0, THOUSANDTHS), Float(1, THOUSANDTHS), Number(2)}},
	{SM_attachitem, ET_AttachItem, {Text(0)}},
	{SM_detachitem, ET_DetachItem, {Text(0)}},
	{SM_spawnbloodpool, ET_SpawnBloodPool},
	{SM_removemarks, ET_RemoveMarks},
	{SM_aim_at, ET_AimAt, {Text(0)}},
	{SM_stopspawnparticles, ET_StopSpawnParticles},
	{SM_casteffect_dir, ET_CastEffect, {Word("casteffect_dir"), Text(0)}},
	{SM_casteffect_tag, ET_CastEffectTag, {Word("casteffect_tag"), Text(0), Text(1)}},
	{SM_stop_entity_sounds, ET_Effect, {Int(STOP_ENTITY_SOUNDS)}},
};

void AddValue(CVarsContainer& to, const EventValue& value, const SMArguments& given) {
	const auto number = [&](i32 offset) { return f32(given.Number(value.number + offset)); };
	switch (value.kind) {
	case EventValue::NONE: break;
	case EventValue::INT: to.AddInt(value.number); break;
	case EventValue::WORD: to.AddString(value.word); break;
	case EventValue::NO_VECTOR: to.AddVector({}); break;
	case EventValue::NUMBER: to.AddInt(given.Number(value.number)); break;
	case EventValue::TRUTH: to.AddInt(given.Number(value.number) != 0); break;
	case EventValue::FLOAT: to.AddFloat(f32(given.Number(value.number) * value.scale)); break;
	case EventValue::TEXT: to.AddString(given.Text(value.number)); break;
	case EventValue::VECTOR: to.AddVector({number(0), number(1), number(2)}); break;
	}
}

} // namespace

bool PostEventCommand(i32 code, const SMArguments& arguments, CSMObject& object) {
	for (const EventCommand& command : COMMANDS) {
		if (command.code != code) {
			continue;
		}
		if (EventPtr event = NewEvent(command.event)) {
			for (const EventValue& value : command.values) {
				AddValue(event->args, value, arguments);
			}
			object.Post(std::move(event));
		}
		return true;
	}
	return false;
}
