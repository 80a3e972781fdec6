// The commands with which behaviours move an actor: direction, gait, and where the legs turn.
#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr const char* MOVE_TYPE_NAMES[] = {
	"ducked",    "wary",        "rerun",      "walk", "run",   "exactrun",  "wounded",    "runwary",       "ropedown",  "panzer",
	"customize", "alternative", "runcrooked", "rush", "melee", "ducktrick", "wallattack", "wallarmattack", "rushnohack"};
static_assert(std::size(MOVE_TYPE_NAMES) == EMT_MOVE_COUNT);

const char* GetBodyModeName(i32 moveType) {
	return moveType >= 0 && moveType < EMT_MOVE_COUNT ? MOVE_TYPE_NAMES[moveType] : "<unknow_body_mode>";
}

// --- Direction; one at a time

void CActor::MoveTo(u32 direction) {
	m_dwActorControl = (m_dwActorControl & ~AICS_MOVE) | direction;
	m_fMoveDirTimeout = -1;
}

// --- Gait

void CActor::AIC_MoveType(i32 type) {
	if (m_nMoveType != EMT_MOVE_ALTERNATIVE) {
		AIC_SetMoveType(type);
	}
}

// The gait nearest to the wish for which the model has animations.
static i32 FindPossibleType(const CActor& actor, i32 type) {
	const bool canRush = actor.m_dwAnimAvailability & AIAA_HASRUSH;
	const bool canCrouch = actor.m_dwAnimAvailability & AIAA_HASCROOKEDRUN;
	const bool isRush = type == EMT_MOVE_RUNWARY || type == EMT_MOVE_RUSH || type == EMT_MOVE_RUSHNOHACK;
	return (isRush && !canRush) || (type == EMT_MOVE_RUNCROOKED && !canCrouch) ? i32(EMT_MOVE_RUN) : type;
}

void CActor::AIC_SetMoveType(i32 type) {
	static constexpr i32 ATTACKING = 5; // column of the animation names
	// These three end by themselves.
	if (m_nWishedMoveType == EMT_MOVE_WOUNDED || m_nWishedMoveType == EMT_MOVE_ROPEDOWN || m_nWishedMoveType == EMT_MOVE_CUSTOMIZE) {
		return;
	}
	if (type == EMT_MOVE_WOUNDED) {
		type = EMT_MOVE_WALK; // a behaviour gives him back his gait, but he has been healed meanwhile
	}
	// An attack plays on only when the new gait has the same one.
	if ((m_dwActorControl & AICS_ATTACKING) &&
	    std::strcmp(GetMoveAnimationName(m_nMoveType, ATTACKING), GetMoveAnimationName(type, ATTACKING))) {
		return;
	}
	if (type == EMT_MOVE_ALTERNATIVE) {
		if (!(m_dwAnimAvailability & AIAA_HASALTERNATIVE)) {
			gm->Warning(0, "Can't set alternative mode - there is no alternative animations");
			return;
		}
		if (HasSecondGun()) {
			return;
		}
	}
	type = FindPossibleType(*this, type);
	if (type < 0 || type >= EMT_MOVE_COUNT || type == EMT_MOVE_ROPEDOWN || type == EMT_MOVE_PANZER || type == EMT_MOVE_CUSTOMIZE) {
		gm->Warning(0, "Can't set new mode '%s' - not alowed for set", GetBodyModeName(type));
		return;
	}
	m_nWishedMoveType = type;
}

// The crouching animations hold one gun that isn't a launcher.
bool CActor::AIR_CanDuck() const {
	return (m_dwActorSettings & AIAP_ALLOWDUCK) && m_nCurrentWeapon != EWI_PANZERSHREK && !HasSecondGun() &&
	       m_nMoveType != EMT_MOVE_ALTERNATIVE && m_nWishedMoveType != EMT_MOVE_ALTERNATIVE;
}

// --- The legs

void CActor::AIC_SetLegsYaw(f32 yaw, f32 velocity) {
	static constexpr f32 TURNING = 0.1f, SMALL_CHANGE = 90;
	const bool isTurning = std::fabs(m_LegsYaw.velocity) >= TURNING;
	if (!isTurning || std::fabs(WrapDegreesSigned(yaw - m_LegsYaw.target)) > SMALL_CHANGE) {
		m_LegsYaw.velocity = velocity;
	}
	m_LegsYaw.target = yaw;
}

// --- The sector: forward (1), backward (2), left (3) and right (4), with gaps (0) between them

i32 GetMoveSector(f32 angle) {
	if (angle <= 45 || angle > 315) {
		return 1;
	}
	if (angle > 55 && angle <= 125) {
		return 4;
	}
	if (angle > 145 && angle <= 215) {
		return 2;
	}
	return angle > 235 && angle <= 305 ? 3 : 0;
}

// A sector lasts a while, so that the animations don't change to and fro. Only the opposite one may come at once.
void CActor::UpdateMoveSector(f32 angle) {
	static constexpr f32 HOLD_TIME = 2, GAP_HOLD_TIME = 1;
	const i32 sector = GetMoveSector(angle);
	if (sector != m_nMoveSector) {
		const bool isOpposite = m_nMoveSector != 0 && ((m_nMoveSector - 1) ^ 1) == sector - 1;
		if (g_fAITime <= m_fMoveSectorHold && sector != 0 && !isOpposite) {
			return;
		}
		m_fMoveSectorHold = g_fAITime + (sector == 0 ? GAP_HOLD_TIME : HOLD_TIME);
		m_nMoveSector = sector;
	}
	if (sector != 0) {
		m_fMoveSectorRefresh = g_fAITime;
	}
}

// --- For developers

const char* CActor::GetActionFlagsText() {
	static constexpr struct {
		u32 flag;
		const char* name;
	} NAMES[] = {
		{AICS_FORWARD, " forward"},
		{AICS_BACKWARD, " backward"},
		{AICS_LEFT, " left"},
		{AICS_RIGHT, " right"},
		{AICS_DOWN, " down"},
		{AICS_UP, " up"},
		{AICS_ATTACK1, " attack1"},
		{AICS_ATTACK2, " attack2"},
		{AICS_ATTACK3, " attack3"},
		{AICS_RELOAD, " reload"},
		{AICS_HUMOR, " humor"},
		{AICS_DUCK, " duck"},
		{AICS_JUMP, " jump"},
		{AICS_PAIN, " pain"},
		{AICS_KAMIKADZE, " kamikadze"},
		{AICS_WAKEUP, " wakeup"},
		{AICS_SLEEP, " sleep"},
		{AICS_ATTACKING1, " attacking1"},
		{AICS_ATTACKING2, " attacking2"},
		{AICS_ATTACKING3, " attacking3"},
		{AICS_RELOADING, " reloading"},
	};
	static char text[256]; // the next call overwrites it
	i32 length = FormatText(text, sizeof text, "[%s]", GetBodyModeName(m_nMoveType));
	const auto append = [&](const char* name) { length += FormatText(text + length, sizeof text - size_t(length), "%s", name); };
	for (const auto& row : NAMES) {
		if (m_dwActorControl & row.flag) {
			append(row.name);
		}
	}
	if (m_nMoveType == EMT_MOVE_WALLATTACK || m_nMoveType == EMT_MOVE_WALLARMATTACK) {
		append(" isinwallsafer");
	}
	return text;
}

// Backs towards the node, so that its face stays in view.
void CActor::WalkToNode(const TNavNode& node) {
	const QVec3& motion = channels[0].frameMotion;
	if (m_pShadow) {
		m_pShadow->SetMoveModeToPoint(MSJM_EXACT, node.pos, std::hypot(motion.x, motion.z) * g_fAIFps);
	}
	const f32 yaw = WrapDegrees(AIR_YawToPoint(node.pos) + 180);
	AIC_MoveBackward();
	AIC_SetLegsYaw(yaw, 0);
	AIC_SetAimPitch(0);
	AIC_SetBodyYaw(yaw);
}

void CActor::ManualControlStep() {
	static constexpr i32 KEY_SHIFT = 0x2A, KEY_LEFT = 0xCB, KEY_RIGHT = 0xCD, KEY_UP = 0xC8, KEY_DOWN = 0xD0;
	static constexpr f32 TURN = 10;
	AIC_StopMove();
	AIC_MoveType(ai_manualcontrolbodymode.Int());
	if (g_pGroundNodes && g_nNavigatorNode >= 0 && g_nNavigatorNode < g_pGroundNodes->nodeCount) {
		WalkToNode(g_pGroundNodes->nodes[g_nNavigatorNode]);
		return;
	}
	UpdateMoveSector(HasEnemy() ? WrapDegrees(AIR_YawToPoint(AIR_LastEnemyPos()) - m_LegsYaw.current) : 0);
	const auto isDown = [](i32 key) { return gm->pInput && gm->pInput->IsKeyDown(key); };
	if (isDown(KEY_SHIFT) && CanFireWeapon(1) && !(m_dwActorControl & AICS_REQUESTS)) {
		m_dwActorControl |= AICS_ATTACK1;
	}
	const f32 sideways = f32(isDown(KEY_RIGHT) - isDown(KEY_LEFT)), ahead = f32(isDown(KEY_UP) - isDown(KEY_DOWN));
	const i32 mode = ai_manualcontrol.Int() % 10; // 1 walks sideways, 2 turns body and aim, 3 turns the legs
	AIC_SetLegsYaw(WrapDegrees(m_LegsYaw.current + (mode == 3 ? sideways * TURN : 0)), 0);
	AIC_SetBodyYaw(WrapDegrees(m_BodyYaw.current + (mode == 2 ? sideways * TURN : 0)));
	AIC_SetAimPitch(WrapDegrees(m_AimPitch.current + (mode == 2 ? ahead * TURN : 0)));
	if (mode == 1 && sideways != 0) {
		sideways < 0 ? AIC_MoveLeft() : AIC_MoveRight();
	}
	if ((mode == 1 || mode == 3) && ahead != 0) {
		ahead > 0 ? AIC_MoveForward() : AIC_MoveBackward();
	}
	if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING); // even if it was walking to a node
		m_pShadow->m_bDriveByDirection = false;     // and when its behaviour keeps it on a link
	}
}
