// How others see a player. Each command turns his view and determines how he moves. From that follow the animations, one
// for the legs and one for the arms.
#include "game/creatures/player/player_animations.h"

#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/entities/event_arguments.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

// How he moves. Stored in the low byte of m_dwAnimState; the second byte holds the weapon's version of it.
enum MoveKind : i32 {
	MVK_STAND = 0,
	MVK_FORWARD,
	MVK_FORWARD_RUN,
	MVK_LEFT,
	MVK_LEFT_RUN,
	MVK_RIGHT,
	MVK_RIGHT_RUN,
	MVK_BACK,
	MVK_BACK_RUN,
	MVK_ATTACK,
	MVK_ATTACK_ALT,
	MVK_JUMP,
	MVK_RISE,
	MVK_FALL,
	MVK_LAND,
	MVK_KEEP,
	MVK_SWING,
	MVK_FIRST_BULLET,
	MVK_READY,
	MVK_KEEP_ARMS,
	MVK_RELOAD
};

static constexpr u32 DUCKED_BIT = 0x10000, DEAD_KINDS = 0x0F0F;

const char* GetAnimKindName(i32 kind) {
	static constexpr struct {
		const char *single, *multi;
	} NAMES[] = {
#define KIND_NAMES(id, single, multi) {single, multi},
		FOR_EACH_PLAYER_ANIMATION(KIND_NAMES)
#undef KIND_NAMES
	};
	if (kind < 0 || kind >= PAK_TOTAL) {
		return "default";
	}
	return g_gamemode ? NAMES[kind].multi : NAMES[kind].single;
}

// --- The table

void CPlayer::ClearAnimations() {
	std::fill(std::begin(m_nAnimIds), std::end(m_nAnimIds), -1);
	for (auto& ofKind : m_nWeaponAnimIds) {
		std::fill(std::begin(ofKind), std::end(ofKind), -1);
	}
}

// Animations that the model's lines have set for groups of weapons are kept.
void CPlayer::FindAnimations() {
	for (i32 kind = 0; m_pModel && kind < PAK_TOTAL; kind++) {
		const char* name = GetAnimKindName(kind);
		m_nAnimIds[kind] = m_pModel->FindAnimation(name);
		for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
			i32& animation = m_nWeaponAnimIds[kind][weapon];
			if (animation < 0) {
				animation = m_pModel->FindAnimation(MakeText("%s_%s", name, GetWeaponNameById(weapon)).text);
			}
		}
	}
}

i32 CPlayer::GetAnimation(i32 kind, i32 weapon) const {
	if (kind < 0 || kind >= PAK_TOTAL) {
		return -1;
	}
	const i32 own = weapon >= 0 && weapon < EWI_TOTAL ? m_nWeaponAnimIds[kind][weapon] : -1;
	return own >= 0 ? own : m_nAnimIds[kind];
}

// Weapons without animations of their own use those of their group.
void CPlayer::EH_AnimGroup(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasLeastArguments(*event, 3, 1, "Player", "AnimGroup")) {
		return;
	}
	for (i32 i = 2; i < args.count; i++) {
		const i32 weapon = FindWeaponId(args.GetString(i));
		if (!m_pModel || weapon < 0 || weapon >= EWI_TOTAL) {
			continue;
		}
		for (i32 kind = 0; kind < PAK_TOTAL; kind++) {
			const char* name = GetAnimKindName(kind);
			i32 animation = m_pModel->FindAnimation(MakeText("%s_%s", name, args.GetString(i)).text);
			if (animation < 0) {
				animation = m_pModel->FindAnimation(MakeText("%s_%s", name, args.GetString(1)).text);
			}
			m_nWeaponAnimIds[kind][weapon] = animation;
		}
	}
}

// --- Look and body

void CPlayer::UpdateViewAndAnimation(const UserCmd& command) {
	m_fLastYaw = command.yaw;
	m_fLastPitch = command.pitch;
	UpdateForward();
	m_dwState &= ~ESB_MODEL_AXES_VALID;
	if (g_gamemode) {
		static constexpr f32 HALF_SECOND = 500;
		const f32 blend = gm->pConsole->GetVariableFloat("g_crossblendtime") * HALF_SECOND;
		if (GetGameTime() - m_nAnimChangeTime <= std::lround(blend)) {
			return;
		}
	}
	const bool isLanding = (m_dwAnimState & 0xFF) == MVK_LAND && HasPlayerFlag(PLF_LANDS) && !channels[0].finished;
	if (!isLanding) {
		UpdateMoveKind(command);
		ChooseAnimations();
	}
}

void CPlayer::UpdateForward() {
	f32 yaw = m_fLastYaw, pitch = m_fLastPitch;
	if (m_nViewOffsetMode == VOM_KICK) {
		yaw -= m_ForcedViewAngles.heading + m_Sway.m_Offset.x;
		pitch += m_ForcedViewAngles.elevation + m_Sway.m_Offset.y;
	}
	m_vForward = AngleForward({-pitch, -yaw, 0});
}

// The body turns to the view when he walks, or when his head is turned too far.
void CPlayer::TurnBody() {
	static constexpr f32 WALKS_SQUARED = 100000, TURN_SPEED = 720;
	if (!m_nVehicle.IsEmpty()) {
		SetControllerAngles(0, -m_fLastPitch, 0, 0);
		return;
	}
	const f32 viewHeading = -m_fLastYaw;
	if (VectorLengthSquared(m_vVelocity) > WALKS_SQUARED) {
		angles = {0, viewHeading, 0};
		SetPlayerFlag(PLF_BODY_TURNS, false);
	}
	f32 twist = WrapDegreesSigned(viewHeading - angles.heading);
	const f32 most = game_cfg_max_torso_angle.Float();
	if (std::fabs(twist) > 2 * most) {
		twist = std::copysign(most, twist);
		angles.heading = viewHeading - twist;
	} else {
		if (std::fabs(twist) > most) {
			SetPlayerFlag(PLF_BODY_TURNS, true);
		}
		if (HasPlayerFlag(PLF_BODY_TURNS)) {
			const f32 step = TURN_SPEED * m_fFrameTime;
			if (std::fabs(twist) >= step) {
				angles.heading += std::copysign(step, twist);
				twist -= std::copysign(step, twist);
			}
			SetPlayerFlag(PLF_BODY_TURNS, std::fabs(twist) >= step);
		}
	}
	const f32 steepest = game_cfg_max_vert_angle.Float();
	SetControllerAngles(1, 0, twist, 0);
	SetControllerAngles(0, std::clamp(-m_fLastPitch, -steepest, steepest), 0, 0);
	m_dwState &= ~ESB_MODEL_AXES_VALID;
}

// --- How he moves

static bool IsInAir(i32 kind) {
	return kind == MVK_JUMP || kind == MVK_RISE || kind == MVK_FALL;
}

static i32 GetCommandedMove(const UserCmd& command) {
	const bool runs = command.buttons & UB_RUN;
	if (std::fabs(command.forward) > std::fabs(command.side)) {
		return (command.buttons & UB_BACK ? MVK_BACK : MVK_FORWARD) + runs;
	}
	return command.side > 1 ? MVK_RIGHT + runs : command.side < -1 ? MVK_LEFT + runs : MVK_STAND;
}

i32 CPlayer::ClassifyMove(const UserCmd& command, i32 previous) const {
	static constexpr f32 STANDS = 300, CLIMBS = 10;
	const bool isOnGround = m_dwMonsterFlags & MNF_ON_GROUND;
	i32 kind = GetCommandedMove(command);
	if (!IsInAir(previous) && VectorLength(m_vVelocity) < STANDS) {
		kind = MVK_STAND;
	}
	if (m_pShadow->m_dwState & SHS_JUMPED) {
		kind = MVK_JUMP;
	} else if (!isOnGround || IsInAir(previous)) {
		const f32 rise = m_vVelocity.y;
		kind = rise > CLIMBS ? MVK_RISE : rise < -CLIMBS || !isOnGround ? MVK_FALL : MVK_STAND;
	}
	const bool hasLanded = !HasPlayerFlag(PLF_WAS_ON_GROUND) && isOnGround;
	if (hasLanded || (previous == MVK_FALL && kind == MVK_RISE)) {
		kind = g_gamemode ? MVK_LAND : MVK_STAND;
	}
	return kind;
}

void CPlayer::UpdateMoveKind(const UserCmd& command) {
	if (m_fHealth <= 0 || !m_nVehicle.IsEmpty()) {
		m_dwAnimState = (m_dwAnimState & 0xFFFF0000) | (m_fHealth <= 0 ? DEAD_KINDS : 0);
		return;
	}
	i32 kind = ClassifyMove(command, i32(m_dwAnimState & 0xFF));
	SetPlayerFlag(PLF_WAS_ON_GROUND, m_dwMonsterFlags & MNF_ON_GROUND);
	CWeapon* weapon = GetCurrentWeapon();
	const i32 weaponKind = weapon ? weapon->GetOwnerAnimation(kind) : kind;
	if (kind == MVK_STAND) {
		kind = weaponKind;
	}
	m_dwAnimState = (u32(kind) & 0xFF) | (u32(weaponKind) & 0xFF) << 8 | (command.buttons & UB_DUCK ? DUCKED_BIT : 0);
}

// --- The animations

// Indexed by MoveKind, from MVK_FORWARD to MVK_BACK_RUN: standing, ducked, and in berserk.
static constexpr struct {
	i32 standing, ducked, berserk;
} WALKS[] = {
	{PAK_WALK_FORWARD, PAK_DUCKED_FORWARD, -1}, {PAK_RUN_FORWARD, PAK_DUCKED_FORWARD, PAK_KNIFE_FORWARD},
	{PAK_WALK_LEFT, PAK_DUCKED_LEFT, -1},       {PAK_RUN_LEFT, PAK_DUCKED_LEFT, PAK_KNIFE_LEFT},
	{PAK_WALK_RIGHT, PAK_DUCKED_RIGHT, -1},     {PAK_RUN_RIGHT, PAK_DUCKED_RIGHT, PAK_KNIFE_RIGHT},
	{PAK_WALK_BACK, PAK_DUCKED_BACK, -1},       {PAK_RUN_BACK, PAK_DUCKED_BACK, PAK_KNIFE_BACK},
};

static bool IsWalk(i32 kind) {
	return kind >= MVK_FORWARD && kind <= MVK_BACK_RUN;
}

// Starts the animation, unless it is playing already or is -1.
bool CPlayer::PlayAnimation(i32 animation, i32 channel) {
	if (animation < 0 || channels[channel].animation == u32(animation)) {
		return false;
	}
	AnimControl(animation, u32(channel));
	return true;
}

void CPlayer::ChooseAnimations() {
	const u32 lower = channels[0].animation, upper = channels[1].animation;
	ChooseLowerAnimation();
	ChooseUpperAnimation();
	if (channels[0].animation != lower || channels[1].animation != upper) {
		m_nAnimChangeTime = GetGameTime();
	}
	if (game_debug_player_anim && m_pModel) {
		gm->Printf("hi %s, low: %s", m_pModel->GetAnimationName(i32(channels[1].animation)),
		           m_pModel->GetAnimationName(i32(channels[0].animation)));
	}
}

void CPlayer::ChooseLowerAnimation() {
	const bool ducks = m_dwAnimState & DUCKED_BIT, isBerserk = IsEmotional(EET_BERSERK);
	const i32 move = i32(m_dwAnimState & 0xFF);
	if (HasPlayerFlag(PLF_BODY_TURNS) && !ducks) {
		SetAnim(WrapDegreesSigned(-m_fLastYaw - angles.heading) > 0 ? "mp_turn_right" : "mp_turn_left", 0);
		return;
	}
	const auto play = [&](i32 standing, i32 ducked) { return PlayAnimation(GetAnimation(ducks ? ducked : standing, m_nCurrentWeapon), 0); };
	if (IsWalk(move)) {
		const auto& walk = WALKS[move - MVK_FORWARD];
		play(isBerserk && walk.berserk != -1 ? walk.berserk : walk.standing, walk.ducked);
		return;
	}
	switch (move) {
	case MVK_ATTACK:
	case MVK_ATTACK_ALT: play(PAK_ATTACK, PAK_ATTACK_DUCKED); break;
	case MVK_JUMP:
	case MVK_RISE: play(PAK_JUMP, PAK_JUMP); break;
	case MVK_FALL: play(PAK_FALL, PAK_FALL); break;
	case MVK_LAND:
		if (play(PAK_LAND, PAK_LAND) && !ducks) {
			SetPlayerFlag(PLF_LANDS, true);
		}
		break;
	case MVK_KEEP: break;
	case MVK_SWING: play(PAK_SWING, PAK_SWING_DUCKED); break;
	case MVK_FIRST_BULLET: play(PAK_FIRST_BULLET, PAK_FIRST_BULLET_DUCKED); break;
	default: play(isBerserk ? PAK_KNIFE_STAND : PAK_STAND, PAK_DUCKED);
	}
}

void CPlayer::ChooseUpperAnimation() {
	const bool ducks = m_dwAnimState & DUCKED_BIT, isBerserk = IsEmotional(EET_BERSERK);
	if (isBerserk ? (m_dwButtons & UB_KNIFE) != 0 : m_QuickKnife.IsActive()) {
		PlayStrike();
		return;
	}
	if (m_QuickGrenades.IsActive()) {
		PlayThrow();
		return;
	}
	const auto play = [&](i32 standing, i32 ducked) { PlayAnimation(GetAnimation(ducks ? ducked : standing, m_nCurrentWeapon), 1); };
	const i32 move = i32(m_dwAnimState >> 8 & 0xFF);
	if (IsWalk(move)) {
		const auto& walk = WALKS[move - MVK_FORWARD];
		const i32 berserk = isBerserk ? walk.berserk : -1;
		play(berserk != -1 ? berserk : walk.standing, berserk != -1 ? berserk : walk.ducked);
		return;
	}
	switch (move) {
	case MVK_ATTACK:
	case MVK_ATTACK_ALT: PlayAttack(); break;
	case MVK_KEEP:
	case MVK_KEEP_ARMS: break;
	case MVK_SWING: play(PAK_SWING, PAK_SWING_DUCKED); break;
	case MVK_FIRST_BULLET: play(PAK_FIRST_BULLET, PAK_FIRST_BULLET_DUCKED); break;
	case MVK_RELOAD: {
		const auto plays = [this](i32 kind) { return channels[1].animation == u32(GetAnimation(kind, m_nCurrentWeapon)); };
		if (!plays(PAK_RELOAD) && !plays(PAK_RELOAD_DUCKED)) {
			play(PAK_RELOAD, PAK_RELOAD_DUCKED);
		}
		break;
	}
	default: play(isBerserk ? PAK_KNIFE_STAND : PAK_STAND, isBerserk ? PAK_KNIFE_STAND : PAK_DUCKED);
	}
}

// The strikes repeat as long as he holds the key.
void CPlayer::PlayStrike() {
	const bool isBerserk = IsEmotional(EET_BERSERK);
	const i32 first = m_nAnimIds[isBerserk ? PAK_BERSERK_ATTACK1 : PAK_KNIFE_ATTACK];
	const i32 second = m_nAnimIds[isBerserk ? PAK_BERSERK_ATTACK2 : PAK_KNIFE_ATTACK];
	const i32 chosen = first < 0 || (second >= 0 && (Random() & 1)) ? second : first;
	const bool plays = channels[1].animation == u32(first) || channels[1].animation == u32(second);
	if (chosen >= 0 && (!plays || channels[1].finished)) {
		AnimControl(chosen, 1);
	}
}

void CPlayer::PlayThrow() {
	CWeapon* grenade = GetQuickGrenadeWeapon();
	if (grenade && grenade->GetAmmo() > 0) {
		const i32 kind = m_nQuickGrenadeId == EWI_GRENADE_M39    ? PAK_THROW_M39
		                 : m_nQuickGrenadeId == EWI_GRENADE_STUN ? PAK_THROW_STUN
		                                                         : PAK_THROW_MOLOTOV;
		PlayAnimation(m_nAnimIds[kind], 1);
	}
}

// The animation starts again for each shot of a pistol.
void CPlayer::PlayAttack() {
	const CWeapon* weapon = GetCurrentWeapon();
	if (weapon && weapon->m_nWeaponSlot == EWS_PISTOL) {
		if (weapon->m_fNextActionTime > m_fLastShotTime) {
			PlayAnimation(GetAnimation(PAK_STAND, m_nCurrentWeapon), 1);
			m_fLastShotTime = weapon->m_fNextActionTime;
		} else if (channels[0].finished) {
			m_fLastShotTime = weapon->m_fNextActionTime;
		}
	}
	PlayAnimation(GetAnimation(m_dwAnimState & DUCKED_BIT ? PAK_ATTACK_DUCKED : PAK_ATTACK, m_nCurrentWeapon), 1);
}
