// Handles all of a player's commands that have arrived since the last frame, in order.
//
// Each command is first reduced to what the player may do now. Every command operates the weapon and the keys, but only the
// last one moves the body. Afterwards the body reports where it has moved, and gets its new wishes.
#include <cmath>
#include <utility>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/effects/effects_manager.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon.h"

static f32 OrZero(f32 value) {
	return std::isfinite(value) ? value : 0;
}

// When 256 commands are waiting the new one is dropped. The client will send more.
void CPlayer::EH_UserInput(CEvent* event) {
	const UserCmd* command = g_pEM->GetUserInput(event->args.GetInt(0));
	if (!command || m_nCmdWrite - m_nCmdRead >= MOST_COMMANDS) {
		return;
	}
	UserCmd& slot = m_UserCmds[m_nCmdWrite % MOST_COMMANDS];
	slot = *command;
	for (f32* value : {&slot.pitch, &slot.yaw, &slot.forward, &slot.side, &slot.up, &slot.seconds}) {
		*value = OrZero(*value);
	}
	m_nCmdWrite++;
}

bool CPlayer::Move() {
	if (!m_pShadow) {
		return false;
	}
	m_pShadow->m_bLeaveLadder = HasPlayerFlag(PLF_SHELL_SHOCKED);
	FreezeCorpse();
	FollowShadow();
	// His machine may send fewer commands than the server has frames: until the next one he holds the same keys.
	u32 buttons = m_nCmdRead == m_nCmdWrite ? m_dwButtons : 0;
	while (m_nCmdRead != m_nCmdWrite) {
		UserCmd& command = m_UserCmds[m_nCmdRead % MOST_COMMANDS];
		RunCommand(command, m_nCmdRead + 1 == m_nCmdWrite);
		buttons |= command.buttons;
		m_nCmdRead++;
	}
	if (buttons & UB_PUSH) {
		PushOrPull();
	}
	TurnBody();
	TouchGround();
	ReactToLanding();
	MoveShadow(buttons);
	if (m_nCrouchChange != 0) {
		static constexpr f32 CHANGES = 4; // in a second
		m_fDuckFraction += f32(m_nCrouchChange) * CHANGES * m_fFrameTime;
		if (m_fDuckFraction < 0 || m_fDuckFraction > 1) {
			m_fDuckFraction = std::clamp(m_fDuckFraction, 0.0f, 1.0f);
			m_nCrouchChange = 0;
		}
	}
	UpdateMoveSignal(!(m_dwMonsterFlags & MNF_DUCKED_TOO));
	return true;
}

// --- What a command may do now

static constexpr u32 FIGHTING = UB_MODE | UB_RELOAD | UB_KNIFE | UB_SHIELD | UB_GRENADE;

void CPlayer::MaskButtons(UserCmd& command) {
	static constexpr u32 SHOCKED = 0xFFBFF010;
	u32& buttons = command.buttons;
	const bool isDead = m_dwState & ESB_DYING;
	if (HasPlayerFlag(PLF_WEAPON_BLOCKED) && !isDead) {
		buttons &= ~(UB_FIRE | UB_KNIFE);
	}
	const bool ducks = (buttons & UB_DUCK) || (m_dwMonsterFlags & MNF_DUCKED);
	// Otherwise he would run in every second frame, with the little energy that has just come back.
	const f32 energy = m_EmotionStatus.m_nPsychicEnergy;
	const bool isTired = energy <= 0 || (HasPlayerFlag(PLF_OUT_OF_BREATH) && energy < m_EmotionStatus.m_nMaxPsychicEnergy);
	SetPlayerFlag(PLF_OUT_OF_BREATH, (buttons & UB_RUN) && isTired);
	if (HasPlayerFlag(PLF_OUT_OF_BREATH) || ducks || g_gamemode) {
		buttons &= ~UB_RUN;
	}
	const bool isBerserk = IsEmotional(EET_BERSERK) && !isDead; // a script may reward him for a late kill
	if (isBerserk) {
		buttons |= buttons & UB_FIRE ? u32(UB_KNIFE) : 0;
		buttons &= ~(UB_FIRE | UB_MODE | UB_RELOAD);
	}
	if (isBerserk || (IsEmotional(EET_SNIPER) && !isDead)) {
		buttons |= UB_RUN;
		if (g_pStatisManager) {
			g_pStatisManager->StopFor(this);
		}
	}
	if (HasPlayerFlag(PLF_WEAPON_LOCKED) || isDead || g_pEM->IsCutsceneCameraActive()) {
		const bool returns = g_gamemode && (isDead || !m_nSpectatorTarget.IsEmpty()); // who is dead or watches does so by firing
		buttons &= ~(returns ? FIGHTING : FIGHTING | UB_FIRE);
	}
	if (IsOnFire()) {
		buttons &= ~UB_SHIELD;
	}
	if (HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		buttons &= SHOCKED;
	}
	MaskByWeapon(command);
}

static bool IsHandGrenade(i32 weapon) {
	return weapon == EWI_GRENADE_M39 || weapon == EWI_GRENADE_STUN || weapon == EWI_MOLOTOV;
}

// While a player swings a grenade he can't put it away.
void CPlayer::MaskByWeapon(UserCmd& command) {
	CWeapon* weapon = GetCurrentWeapon();
	const bool isSwinging = weapon && IsHandGrenade(m_nCurrentWeapon) && weapon->GetState() == EWST_CHARGING;
	if (isSwinging) {
		command.buttons &= ~UB_KNIFE;
	}
	if (isSwinging != HasPlayerFlag(PLF_SELECTION_DISALLOWED)) {
		SendToClient(ClientFXRecord(EFX_ALLOW_SELECT_WEAPON, !isSwinging));
		SetPlayerFlag(PLF_SELECTION_DISALLOWED, isSwinging);
	}
}

static f32 WithSign(f32 speed, f32 signOf) {
	return signOf > 0 ? speed : signOf < 0 ? -speed : 0;
}

// In multiplayer games everybody has the same speed, whatever his client says.
void CPlayer::ScaleMoves(UserCmd& command) {
	if (g_gamemode) {
		const f32 share = m_pShadow->m_dwState & SHS_DUCKED ? 0.5f : 1.0f;
		command.forward = WithSign(game_cfg_mp_forwardmove_speed.Float(), command.forward) * share;
		command.side = WithSign(game_cfg_mp_sidemove_speed.Float(), command.side) * share;
	}
	if (command.buttons & UB_RUN) {
		command.forward = WithSign(game_cfg_forward_run_speed.Float(), command.forward);
		command.side = WithSign(game_cfg_side_run_speed.Float(), command.side);
	}
	const f32 factor = g_pEM->IsCutsceneCameraActive() ? 0 : m_fSpeedKoef; // in a scene he doesn't see where he goes
	command.forward *= factor;
	command.side *= factor;
	command.up *= factor;
}

// --- Carrying it out

void CPlayer::RunCommand(UserCmd& command, bool isLast) {
	MaskButtons(command);
	ScaleMoves(command);
	m_dwPrevButtons = m_dwButtons;
	m_dwButtons = command.buttons;
	if (m_nVehicle.IsEmpty()) {
		RunOnFoot(command, isLast);
	} else {
		RunInVehicle(command);
	}
	RunQuickActions();
	RunScores();
}

void CPlayer::RunOnFoot(const UserCmd& command, bool isLast) {
	if (isLast) {
		ApplyMovement(command);
	}
	HandleActionButtons();
	UpdateViewAndAnimation(command);
	CWeapon* weapon = GetCurrentWeapon();
	if (!weapon) {
		return;
	}
	if (m_fHealth <= 0 || m_pShadow->m_nMoveMode == MSJM_FREEZE) {
		weapon->Update();
		weapon->Rest();
	} else if (m_QuickKnife.IsActive() || m_QuickGrenades.IsActive()) {
		weapon->Rest();
	} else {
		weapon->OnInput(m_dwPrevButtons, m_dwButtons);
	}
}

void CPlayer::RunInVehicle(const UserCmd& command) {
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->Update();
		weapon->Rest();
	}
	m_pShadow->m_fMoveSpeed = m_pShadow->m_fSideSpeed = m_pShadow->m_fJump = 0;
	AngleVectors({0, -command.yaw, 0}, &m_pShadow->m_vMoveDir, nullptr, &m_pShadow->m_vSideDir);
	UpdateViewAndAnimation(command);
	if (CEntity* vehicle = m_nVehicle.Get()) {
		// Contains how far the view has turned, not its direction.
		UserCmd drive{.word = u32(-1), .buttons = m_dwButtons, .seconds = command.seconds};
		if (m_pLastCmd) {
			drive.pitch = m_pLastCmd->pitch - command.pitch;
			drive.yaw = command.yaw - m_pLastCmd->yaw;
		}
		vehicle->Drive(&drive);
		if (!HasPlayerFlag(PLF_SHELL_SHOCKED)) {
			m_nCameraMode = PCM_VEHICLE;
			m_nCameraTarget = vehicle->GetRef();
		}
	} else {
		Dismount();
	}
	HandleActionButtons();
	m_pLastCmd = &command;
}

// Knife and grenade have keys of their own, which some weapons need for other things.
void CPlayer::RunQuickActions() {
	if (!m_nVehicle.IsEmpty()) {
		m_dwButtons &= ~(UB_KNIFE | UB_GRENADE);
	}
	if (CWeapon* weapon = GetCurrentWeapon()) {
		if (weapon->GetState() == EWST_MODE_CHANGING) {
			m_dwButtons &= ~(UB_KNIFE | UB_GRENADE);
		} else if (weapon->GetFireMode() == EWM_SECONDARY) {
			const bool hasScope = m_nCurrentWeapon == EWI_K98_SNIPER || m_nCurrentWeapon == EWI_SVT40;
			m_dwButtons &= hasScope ? ~(UB_KNIFE | UB_GRENADE) : ~UB_GRENADE;
		}
	}
	if (!m_QuickGrenades.IsActive()) {
		m_QuickKnife.SetInput(m_dwButtons);
		m_QuickKnife.Update();
	}
	if (!m_QuickKnife.IsActive()) {
		m_QuickGrenades.SetInput(m_dwButtons);
		m_QuickGrenades.Update();
	}
}

void CPlayer::RunScores() {
	const char* request = m_dwButtons & UB_SCORES ? "start_show_scores " : m_dwPrevButtons & UB_SCORES ? "stop_show_scores " : nullptr;
	if (request) {
		CLuaScript::OnClientCommand(dwNumber, request);
	}
}

// --- Where the body is to go

void CPlayer::ApplyMovement(const UserCmd& command) {
	if ((m_dwState & ESB_DYING) && m_nSpectatorTarget != GetRef()) {
		return;
	}
	CMonsterShadow& shadow = *m_pShadow;
	if (HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		static constexpr f32 THROWN_UP = 1000;
		shadow.m_fMoveSpeed = shadow.m_fSideSpeed = 0;
		shadow.m_fJump = THROWN_UP;
		shadow.SetMoveMode(MSJM_GROUND_MOVING);
	}
	shadow.m_nCommandWord = i32(command.buttons);
	const bool isFree = m_dwState & ESB_SPECTATOR;
	const f32 down = command.buttons & UB_DUCK ? gm->pConsole->GetVariableFloat("cl_upmove") : 0;
	if (!HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		shadow.m_fMoveSpeed = command.forward;
		shadow.m_fSideSpeed = -command.side;
		shadow.m_fJump = command.up - (isFree || (shadow.m_dwContacts & SHC_LADDER) ? down : 0);
	}
	if (isFree) {
		QVec3 forward, side;
		AngleVectors({-command.pitch, -command.yaw, 0}, &forward, nullptr, &side);
		const QVec3 way = forward * shadow.m_fMoveSpeed + side * shadow.m_fSideSpeed + QVec3{0, shadow.m_fJump, 0};
		shadow.m_fFreeSpeed = VectorLength(way);
		shadow.m_vFreeDir = Normalized(way);
		shadow.SetMoveMode(MSJM_FREE_MOVING);
		return;
	}
	AngleVectors({0, -command.yaw, 0}, &shadow.m_vMoveDir, nullptr, &shadow.m_vSideDir);
	if (shadow.m_nMoveMode == MSJM_FREE_MOVING || shadow.m_nMoveMode == MSJM_GROUND_MOVING) {
		shadow.SetMoveMode(MSJM_GROUND_MOVING);
	}
}

// --- What the body reports

// A dead player's body keeps flying for a while, but no longer has any effect.
void CPlayer::FreezeCorpse() {
	static constexpr f32 LIES = 100;
	const bool isFlying = (m_pShadow->m_dwState & SHS_PHYSIC) && VectorLength(m_pShadow->m_vVelocity) >= LIES &&
	                      f32(GetGameMoment()) - m_fDeathTime <= f32(game_corpseflytime.Int());
	if (m_pShadow->m_nMoveMode == MSJM_DEAD && !isFlying) {
		SetFlags(true, EF_NOT_SOLID);
		m_pShadow->SetMoveMode(MSJM_GIB);
	}
}

void CPlayer::FollowShadow() {
	static constexpr f32 BLAST = 6;
	m_pShadow->FetchMove();
	if (m_pShadow->IsBound()) {
		origin = m_pShadow->m_vOrigin;
		m_vVelocity = m_pShadow->m_vVelocity;
		DropWorldBox();
	}
	// The blast moves him, not his legs.
	if (HasPlayerFlag(PLF_SHELL_SHOCKED) && m_nShockStage == 0) {
		const QVec3 push = m_ShockCamera.m_vPushDirection * (-BLAST * m_ShockCamera.m_fPush);
		AddVelocity(push - QVec3{m_vVelocity.x, 0, m_vVelocity.z});
	}
}

static void TellGround(const TEntityRef& ground, i32 event, i32 player) {
	CEntity* entity = ground.Get();
	if (entity) {
		entity->Send(MakeEvent(event, player));
	}
}

void CPlayer::TouchGround() {
	const BBox before = std::exchange(m_SpawnBox, *GetWorldBox());
	TouchTriggers(AddPlayerReach(before), AddPlayerReach(m_SpawnBox));
	const TEntityRef ground = m_pShadow->m_nGroundEntity;
	if (ground != m_nWalkEntity) {
		TellGround(m_nWalkEntity, ET_WalkingOff, dwNumber);
		m_nWalkEntity = ground;
		TellGround(m_nWalkEntity, ET_WalkingOn, dwNumber);
	}
}

void CPlayer::ReactToLanding() {
	static constexpr f32 RAISES_DUST = 9000;
	if (m_pShadow->m_dwState & SHS_JUMPED) {
		PlayBodySound(MST_JUMP, 0);
	}
	if (m_pShadow->m_dwState & SHS_HARD_LANDING) {
		const f32 impact = m_pShadow->m_fLandingImpact;
		const i32 dust = impact > RAISES_DUST && g_pEffMgr ? g_pEffMgr->GetEffectId("foot_dust") : -1;
		if (dust != -1) {
			g_pEffMgr->CreateEffect(dust, room, origin, {0, 1, 0});
		}
		ApplyFallDamage(impact);
	}
}

// --- The body's new wishes

void CPlayer::MoveShadow(u32 buttons) {
	CMonsterShadow& shadow = *m_pShadow;
	const bool isWatching = m_dwState & ESB_SPECTATOR;
	u32 moving = UB_FORWARD | UB_BACK | UB_RIGHT | UB_LEFT | UB_UP;
	if (isWatching || (shadow.m_dwContacts & SHC_LADDER)) {
		moving |= UB_DUCK;
	}
	if ((buttons & moving) || (m_dwMonsterFlags & MNF_WAKE_REQUEST)) {
		shadow.m_dwState |= SHS_KEEP_AWAKE;
	}
	shadow.SetMoveFlag((buttons & UB_DUCK) && !isWatching);
	shadow.SetCollide(m_nVehicle.IsEmpty() && !(isWatching && g_noclip));
	if (!g_gamemode && IsOnFire()) {
		Stagger();
	}
	shadow.OnMove(this, origin, m_vVelocity);
}

// A burning player runs about without seeing where.
void CPlayer::Stagger() {
	static constexpr f32 PI = 3.14159265f;
	const f32 k = f32(GetGameMoment()) * PI;
	f32 &move = m_pShadow->m_fMoveSpeed, &side = m_pShadow->m_fSideSpeed;
	move = move * 0.5f + std::cos(2 * k) * game_cfg_player_fire_forward_noise.Float() + std::fabs(move) * 0.25f * std::sin(k);
	side = side * 0.5f + std::sin(0.5f * k) * game_cfg_player_fire_side_noise.Float() + std::cos(3 * k) * 0.25f * std::fabs(side);
	m_pShadow->m_dwState |= SHS_KEEP_AWAKE;
}
