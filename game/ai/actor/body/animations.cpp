// The animations of an actor's two halves: channel 0 is the lower body, channel 1 the upper body.
//
// Once in an AI frame both are chosen again. The first of these that applies is played: a jump, sleep, pain, an attack
// (attack_animations.cpp), the gait, a pastime, standing. Animations that behaviours force have priority. A channel keeps
// an animation for at least 0.6 seconds. Only strikes may start earlier, if the gait before them has lasted that long.
#include <algorithm>
#include <cstring>
#include <iterator>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

static constexpr i32 LO = 0, HI = 1;

// The state of a channel.
struct CActor::AnimChannel {
	AnimChannel(CActor& actor, i32 channel)
		: forced(channel == HI ? actor.m_iForcedAnimIndexHi : actor.m_iForcedAnimIndexLo),
		  last(channel == HI ? actor.m_nLastAnimIndexHi : actor.m_nLastAnimIndexLo),
		  timeout(channel == HI ? actor.m_fAnimChangeTimeoutHi : actor.m_fAnimChangeTimeoutLo),
		  gaitStart(actor.m_fKind1Start[channel == HI ? 0 : 1]), forcedName((channel == HI ? ai_forceanimhi : ai_forceanimlow).Text()) {}

	i32& forced;
	i32& last;
	f32& timeout;
	f32& gaitStart; // FLT_MAX while it plays another kind of animation
	const char* forcedName;
};

enum AnimationKind : i32 { ANK_OTHER, ANK_GAIT, ANK_STRIKE };

static AnimationKind GetAnimationKind(const char* name) {
	static constexpr const char* STRIKES[] = {"attack_butt_kick", "attack_forward_butt_kick", "attack_melee_kick", "attack_bludgeon"};
	static constexpr const char* GAITS[] = {"attack1",     "go_forward",    "go_backward",      "go_left",    "go_right",
	                                        "stay_war",    "rerun_forward", "rerun_backward",   "rerun_left", "rerun_right",
	                                        "run_forward", "wlk_forward",   "run_forward_exact"};
	const auto contains = [name](const char* part) { return strstr(name, part) != nullptr; };
	const auto equals = [name](const char* other) { return strcmp(name, other) == 0; };
	if (equals("melee_forward") || std::any_of(std::begin(STRIKES), std::end(STRIKES), contains)) {
		return ANK_STRIKE;
	}
	return std::any_of(std::begin(GAITS), std::end(GAITS), equals) ? ANK_GAIT : ANK_OTHER;
}

// --- Playing one

bool CActor::HasAnimation(const char* name) {
	return m_pModel && name && m_pModel->FindAnimation(name) != -1;
}

bool CActor::IsAnimChangeAllowed(i32 channel) {
	return AnimChannel(*this, channel).timeout < g_fAITime;
}

void CActor::AllowAnimChange() {
	m_fAnimChangeTimeoutHi = m_fAnimChangeTimeoutLo = 0;
}

bool CActor::MayChange(AnimChannel& channel, const char* name) {
	static constexpr f32 UNSET = FLT_MAX;
	const AnimationKind kind = GetAnimationKind(name);
	const bool cutsIn = kind == ANK_STRIKE && channel.gaitStart != UNSET && g_fAITime - channel.gaitStart > ANIM_CHANGE_TIMEOUT;
	if (g_fAITime <= channel.timeout && !cutsIn) {
		return false;
	}
	m_fLastAnimChangeTimeout = channel.timeout = g_fAITime + ANIM_CHANGE_TIMEOUT;
	if (kind != ANK_GAIT) {
		channel.gaitStart = UNSET;
	} else if (channel.gaitStart == UNSET) {
		channel.gaitStart = g_fAITime;
	}
	return true;
}

bool CActor::PlayAnimation(const char* name, i32 channelIndex, bool keep) {
	AnimChannel channel(*this, channelIndex);
	const i32 index = m_pModel && name ? m_pModel->FindAnimation(name) : -1;
	const i32 current = i32(channels[channelIndex].animation);
	if (*channel.forcedName) {
		return false;
	}
	if (channel.forced != -1) {
		return index == current;
	}
	if (index == -1) {
		if (g_developer) {
			gm->Printf("Animation '%s' not exist", name ? name : "");
		}
		return false;
	}
	if (index != channel.last && !MayChange(channel, name)) {
		return false;
	}
	channel.last = index;
	if (!keep || index != current) {
		SetAnim(name, channelIndex);
	}
	return true;
}

bool CActor::PlayBothChannels(const char* name, bool keep) {
	return PlayAnimation(name, HI, keep) && PlayAnimation(name, LO, keep);
}

const char* CActor::GetHiAnimationName() {
	const char* name = m_pModel ? m_pModel->GetAnimationName(i32(channels[HI].animation)) : nullptr;
	return name ? name : "_badhianim_";
}

const char* CActor::GetLowAnimationName() {
	const char* name = m_pModel ? m_pModel->GetAnimationName(i32(channels[LO].animation)) : nullptr;
	return name ? name : "_badlowanim_";
}

// For example while he strikes. A hidden body rests until a script shows it.
bool CActor::IsKeptFromWalking() {
	const char* name = GetMoveAnimation();
	return (dwFlags & EF_HIDDEN) || (name && m_pModel && m_pModel->FindAnimation(name) != i32(channels[LO].animation));
}

// Whether the body has played the animation to its end. An animation that is still waiting hasn't been played.
bool CActor::PlayToEnd(const char* name) {
	PlayAnimation(name, LO, true);
	PlayAnimation(name, HI, true);
	return m_pModel && channels[LO].finished && m_pModel->FindAnimation(name) == i32(channels[LO].animation);
}

// --- Jumps

// True while the step's animation plays, if the model has it.
bool CActor::PlayJump(const char* name) {
	return (m_dwAnimAvailability & AIAA_HASJUMP) && !PlayToEnd(name);
}

void CActor::UpdateJumpAnimation() {
	const i32 before = m_nJumpState;
	switch (m_nJumpState) {
	case AJS_START: m_nJumpState = PlayJump("jmp_start") ? AJS_START : AJS_FLIGHT; break;
	case AJS_FLIGHT:
		if (m_dwMonsterFlags & MNF_ON_GROUND) {
			m_nJumpState = AJS_LANDING;
		} else if (m_dwAnimAvailability & AIAA_HASJUMP) {
			PlayJump("jmp_fly");
		} else if (const char* move = GetMoveAnimation()) {
			PlayAnimation(move, LO, false);
		}
		break;
	case AJS_LANDING: // a forced animation takes its place
		m_nJumpState = m_iForcedAnimIndexLo == -1 && PlayJump("jmp_end") ? AJS_LANDING : AJS_NONE;
		break;
	default: m_nJumpState = AJS_NONE;
	}
	if (m_nJumpState != before) {
		AllowAnimChange(); // otherwise he would stand still for a while after landing
	}
}

// --- Choosing

// A state of the whole body that ends with its animation. True when that is over.
bool CActor::PlayState(const char* name) {
	m_nReloadPosture = ARP_NONE;
	return PlayToEnd(name);
}

void CActor::PlayHumor() {
	if (PlayToEnd(MakeText("humor%d", m_nHumorIndex).text)) {
		m_dwActorControl &= ~AICS_HUMOR;
		PlayBothChannels("stay", true);
	}
}

void CActor::PlayStanding() {
	if (m_nStandAnimOverride == -1) {
		const char* name = GetMoveAnimationName(m_nMoveType, MAC_STAY);
		PlayAnimation(name, LO, true);
		PlayAnimation(name, HI, true);
	} else if (!(m_dwActorControl & AICS_ATTACKING)) {
		AIC_ForceAnimation(m_nStandAnimOverride);
	}
}

// Ends what he did for his squad, because nobody else would now end his running or his attack.
void CActor::StopForScript() {
	const QVec3& motion = channels[LO].frameMotion;
	const bool isBusy = m_nJumpState != AJS_NONE || (m_dwActorControl & AICS_ATTACKING) || motion.x != 0 || motion.z != 0;
	AIC_StopMove();
	AIC_CancelAttack();
	if (isBusy) {
		m_nJumpState = AJS_NONE;
		AllowAnimChange();
		PlayStanding();
		AllowAnimChange(); // the script's own animation doesn't wait
	}
}

// Only walking actors and those at a wall have pastimes.
static bool HasTimeForHumor(i32 moveType) {
	return moveType == EMT_MOVE_WALK || moveType == EMT_MOVE_ALTERNATIVE || moveType == EMT_MOVE_DUCKTRICK ||
	       moveType == EMT_MOVE_WALLATTACK || moveType == EMT_MOVE_WALLARMATTACK;
}

void CActor::SelectBodyAnimation() {
	if (!HasTimeForHumor(m_nMoveType)) {
		m_dwActorControl &= ~AICS_HUMOR;
	}
	const bool isCustom = m_nMoveType == EMT_MOVE_CUSTOMIZE;
	const char* move = GetMoveAnimation();
	const EAttackAnimationResult attack = AIU_UpdateAttackAnimation(isCustom || move);
	if (attack != earBodyAttack && move) {
		PlayAnimation(move, LO, true);
		PlayAnimation(move, HI, true);
	} else if (attack == earNone && !isCustom) {
		if (m_dwActorControl & AICS_HUMOR) {
			PlayHumor();
		} else {
			PlayStanding();
		}
	}
	m_nStandAnimOverride = -1;
}

void CActor::ChooseAnimation() {
	if (m_nJumpState != AJS_NONE) {
		UpdateJumpAnimation();
		if (m_nJumpState != AJS_NONE) {
			return;
		}
	}
	if (m_dwActorControl & AICS_SLEEP) {
		PlayState("sleep");
	} else if (m_dwActorControl & AICS_WAKEUP) {
		if (PlayState("wakeup")) {
			m_dwActorControl &= ~AICS_WAKEUP;
		}
	} else if (m_dwActorControl & AICS_PAIN) {
		m_dwActorControl &= ~AICS_HUMOR;
		if (PlayState(MakeText("pain%d", m_nPainIndex).text)) {
			m_dwActorControl &= ~AICS_PAIN;
		}
	} else {
		SelectBodyAnimation();
	}
}

void CActor::ApplyForcedAnimation(i32 channelIndex) {
	AnimChannel channel(*this, channelIndex);
	const i32 current = i32(channels[channelIndex].animation);
	if (*channel.forcedName) {
		const i32 index = m_pModel->FindAnimation(channel.forcedName);
		if (index != current) {
			AnimControl(index, u32(channelIndex));
		}
		return;
	}
	const bool isNew = channel.forced != channel.last;
	if (channel.forced == -1 || (isNew && g_fAITime <= channel.timeout)) {
		return;
	}
	if (isNew) {
		m_fLastAnimChangeTimeout = channel.timeout = g_fAITime + ANIM_CHANGE_TIMEOUT;
		channel.last = channel.forced;
	}
	// A forced animation that doesn't loop starts again.
	if (channel.forced != current || (isNew && !(m_dwActorState & AISS_FORCEDANIM))) {
		AnimControl(channel.forced, u32(channelIndex));
	}
}

void CActor::AIU_UpdateAnimation() {
	if (m_pRagdollForBackUp || !m_pModel) {
		return;
	}
	if (!(m_dwState & ESB_CHANNELS_PUSHED)) {
		if (g_developer) {
			gm->Printf("WARNING: anim states were not set for actor '%s' %d[%d]", GetPrintName(), dwNumber, i32(m_nUID));
		}
		UpdateAnimStates(true);
	}
	if (m_pMaster) {
		ChooseAnimation();
	}
	ApplyForcedAnimation(HI);
	ApplyForcedAnimation(LO);
}

// --- Death

void CActor::SelectDeathAnimation(const QVec3& direction) {
	static constexpr f32 TURN_SPEED = 180;
	// A ragdoll begins in his last pose. Actors who will return to life leave none.
	if (m_pRagdollForBackUp || (m_pRagdoll && !(m_dwActorState & AISS_REVIVED))) {
		return;
	}
	QVec3 forward;
	GetForward(forward);
	const auto pick = [](const char* format, i32 count) { return MakeText(format, 1 + Random() % count); };
	const bool isDucked = m_nDuckDeathCount > 0 && (m_dwMonsterFlags & MNF_DUCKED);
	const bool isFromBehind = !isDucked && m_nBackDeathCount > 0 && VectorLength(direction) > 0.001f && Dot(forward, direction) > 0;
	const TText name = isDucked                 ? pick("dth_duck%d", m_nDuckDeathCount)
	                   : isFromBehind           ? pick("dth_back%d", m_nBackDeathCount)
	                   : m_nFrontDeathCount > 0 ? pick("dth_front%d", m_nFrontDeathCount)
	                                            : "default";
	m_LegsYaw.velocity = TURN_SPEED;
	AIC_SetLegsYaw(WrapDegrees(VectorYaw(direction) + (isFromBehind ? 0 : 180)), TURN_SPEED);
	// Otherwise he would never get to fall.
	AllowAnimChange();
	m_iForcedAnimIndexHi = m_iForcedAnimIndexLo = -1;
	PlayAnimation(name.text, HI, false);
	PlayAnimation(name.text, LO, false);
}
