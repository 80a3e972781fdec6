#include "game/ai/behaviours/scripted/scene.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/events/event.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

// --- What the scene is made of

void CTAIBScript::FillEventInfo() {
	CBehavior::FillEventInfo();
	m_EventInfo.pBehavior = GetScriptRef();
	m_EventInfo.scr_name = m_sName.text;
}

// The script adds its states meanwhile, and only then it is known whether there is anything to repeat.
void CTAIBScript::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* LOOK_MODES[] = {"lookasmark", "looktomark", "turntomark", "turntomarkwithhead"};
	m_sName.Set(words.GetString(1));
	FillEventInfo();
	m_bScriptFound = CLuaScript::ScriptBehavior(m_EventInfo);
	if (!EqualNoCase(words.GetString(2), "none")) {
		m_Look.Target = TEntityRef(g_pEM->FindEntityByName(words.GetString(2)));
	}
	ReadOptions(words.GetString(3));
	for (u32 mode = 0; mode < std::size(LOOK_MODES); mode++) {
		if (EqualNoCase(words.GetString(4), LOOK_MODES[mode])) {
			m_nLookMode = LookMode(mode);
		}
	}
	m_Look.Read(words, 5);
}

void CTAIBScript::ReadOptions(const char* options) {
	static constexpr struct {
		const char* word;
		u32 flag;
		bool on;
	} OPTIONS[] = {
		{"loop", SCF_LOOP, true},     {"noloop", SCF_LOOP, false},           {"nostop", SCF_STOP, false},
		{"attack", SCF_ATTACK, true}, {"no_snd_stop", SCF_KEEP_SOUND, true},
	};
	CVarsContainer words;
	words.Tokenize(options);
	for (i32 i = 0; i < words.count; i++) {
		for (const auto& option : OPTIONS) {
			if (EqualNoCase(words.GetString(i), option.word)) {
				SetBits(m_dwFlags, option.flag, option.on);
			}
		}
	}
	if (m_nStates == 1) {
		m_dwFlags &= ~SCF_LOOP;
	}
}

static bool IsValue(f32 value, f32 special) {
	return std::fabs(value - special) < 0.0001f;
}

void CTAIBScript::AddScriptState(const char* kind, const char* animation, f32 value, const char* hudText, i32 entity) {
	if (m_nStates == MAX_STATES) {
		gm->Warning(0, "Script behavior '%s' has %u states already, '%s' is ignored", m_sName.text, MAX_STATES, animation);
		return;
	}
	State& state = m_States[m_nStates++];
	state.kind = EqualNoCase(kind, "time") ? SCS_TIME : SCS_ANIMATION;
	state.animation.Set(animation);
	state.frames = FloatToInt(value);
	state.seconds = value;
	state.animationIndex = m_pActor->m_pModel ? m_pActor->m_pModel->FindAnimation(state.animation.text) : -1;
	if (state.animationIndex == -1 && g_pLuaScript) {
		g_pLuaScript->Error(MakeText("CTAIBScript::AddScriptState - animation <%s> not exist!", animation).text);
	}
	if (hudText) {
		const bool isSilent = state.kind == SCS_TIME && IsValue(value, -2);
		if (isSilent || (state.kind == SCS_TIME && IsValue(value, -1))) {
			i32 entry = TEXT_ENTRY;
			state.seconds = gm->GetTextDatabase()->GetNumber(hudText, &entry);
		}
		state.text.Set(isSilent ? "" : hudText);
	}
	state.entity = entity == NO_ENTITY ? m_pActor->dwNumber : entity;
}

// --- Playing it

bool CTAIBScript::Begin() {
	m_SilentUntil.Keep(m_pActor->m_fCryMuteTime);
	BeSilent(0.1f);
	if (m_nStates == 0 || !m_bScriptFound) {
		return End(ebrReady);
	}
	m_pActor->AIC_StopMove(); // he may have been on his way, and would go on after the scene
	m_pActor->AIC_CancelAttack();
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	StartState(m_nCurrentState);
	return true;
}

void CTAIBScript::BeSilent(f32 seconds) {
	if (EventPtr event = NewEvent(ET_DisableMonsterSounds)) {
		event->args.AddFloat(seconds);
		m_pActor->Send(std::move(event));
	}
}

// All other animations need a standing actor.
static bool IsDucked(const char* animation) {
	static constexpr const char* DUCKED[] = {"reload_dck",
	                                         "attack1_dck",
	                                         "stay_dck_wall_right",
	                                         "stay_dck_wall_left",
	                                         "dck_forward",
	                                         "dck_left",
	                                         "dck_right",
	                                         "stay_dck",
	                                         "stay_dck_war_free",
	                                         "script_command_by_hand_dck1",
	                                         "script_command_by_hand_dck2",
	                                         "script_command_by_hand_dck3",
	                                         "script_cover_by_hand1",
	                                         "fear_dck"};
	return std::any_of(std::begin(DUCKED), std::end(DUCKED), [animation](const char* name) { return EqualNoCase(name, animation); });
}

void CTAIBScript::StartState(u32 index) {
	m_nCurrentState = index;
	m_fStateStartTime = g_fAITime;
	const State& state = m_States[index];
	const TAnimChannelState& shown = m_pActor->channels[0];
	const bool isShown = i32(shown.animation) == state.animationIndex;
	if (isShown && state.kind == SCS_ANIMATION && m_pActor->IsAnimDone()) {
		m_pActor->AnimControl(state.animationIndex, 0); // plays the same animation again
		m_pActor->AnimControl(state.animationIndex, 1);
	}
	m_nStateStartFrame = isShown ? u32(FloatToInt(shown.frame)) : 0;
	m_fLastFrame = -1;
	m_pActor->AIC_ForceAnimation(state.animationIndex);
	SetBits(m_dwFlags, SCF_DUCKED, IsDucked(state.animation.text));
	if (!state.text.IsEmpty()) {
		g_pEM->SendHudMessage(state.text.text, 0, state.entity, nullptr);
	}
}

bool CTAIBScript::IsStateOver() {
	if (m_nCurrentState >= m_nStates) {
		return true;
	}
	const State& state = m_States[m_nCurrentState];
	const TAnimChannelState& shown = m_pActor->channels[0];
	if (state.animationIndex == -1) {
		return true;
	}
	if (i32(shown.animation) != state.animationIndex) {
		return false;
	}
	if (state.kind == SCS_TIME) {
		return g_fAITime - m_fStateStartTime > state.seconds;
	}
	// More frames than the animation has never come.
	const bool isMoving = std::exchange(m_fLastFrame, shown.frame) != shown.frame;
	if (!m_pActor->IsAnimDone() || (isMoving && f32(m_nStateStartFrame) + f32(state.frames) > shown.frame)) {
		return false;
	}
	FollowFeet();
	return true;
}

// An animation may have carried the body away from where the actor stands.
void CTAIBScript::FollowFeet() {
	static constexpr f32 NEAR = 100;
	QMatrix4 feet;
	if (!m_pActor->GetTagMatrixByName("footsteps", feet, false)) {
		return;
	}
	if (const QVec3 place = MatrixGetTranslation(feet); VectorLength(place - m_pActor->origin) > NEAR) {
		PlaceThroughRooms(*m_pActor, place);
	}
}

// False when the scene is over.
bool CTAIBScript::NextState() {
	u32 next = m_nCurrentState + 1;
	if (next >= m_nStates) {
		if (!(m_dwFlags & SCF_LOOP) || m_nStates == 0) {
			return End(ebrReady);
		}
		next = 0;
	}
	StartState(next);
	return true;
}

bool CTAIBScript::Evaluate() {
	BeSilent(0.1f);
	if (IsStateOver() && !NextState()) {
		return false;
	}
	UpdateAttack();
	if (!FaceMark()) {
		return End(ebrReady);
	}
	m_pActor->AIC_SetDucked(m_dwFlags & SCF_DUCKED);
	return true;
}

void CTAIBScript::UpdateAttack() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const bool heldFire = brain.m_dwFlags & ABF_HOLD_FIRE;
	brain.m_dwFlags |= ABF_NO_RELOAD;
	if (m_dwFlags & SCF_ATTACK) {
		brain.m_dwFlags = (brain.m_dwFlags | ABF_FIRE_AHEAD) & ~ABF_HOLD_FIRE;
		m_pActor->AIC_SetScriptedMode(true);
	} else {
		brain.m_dwFlags |= ABF_HOLD_FIRE;
	}
	brain.m_nAimModeRequest = 2;
	brain.Update();
	if (!heldFire) {
		brain.m_dwFlags &= ~ABF_HOLD_FIRE;
	}
}

// --- Facing the mark

void CTAIBScript::TurnTo(f32 yaw) {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(yaw), 0);
	m_pActor->AIC_SetBodyYaw(WrapDegrees(yaw));
}

// False when the mark is gone.
bool CTAIBScript::FaceMark() {
	m_pActor->AIC_SetAimPitch(0);
	CEntity* mark = m_Look.Target.Get();
	if (!mark) {
		return m_Look.Target.IsEmpty();
	}
	switch (m_nLookMode) {
	case LOOK_AS_MARK:
		TurnTo(mark->angles.heading);
		m_pActor->AIC_SetAimPitch(WrapDegrees(mark->angles.elevation));
		break;
	case LOOK_TO_MARK: {
		QVec3 from, to;
		m_pActor->GetCenter(from);
		mark->GetCenter(to);
		TurnTo(VectorYaw(to - from));
		m_pActor->AIC_SetAimPitch(WrapDegrees(VectorPitch(to - from)));
		break;
	}
	case TURN_TO_MARK: TurnTo(VectorYaw(mark->origin - m_pActor->origin)); break;
	case TURN_TO_MARK_WITH_HEAD: TurnHeadTo(*mark, VectorYaw(mark->origin - m_pActor->origin)); break;
	}
	return true;
}

// The body follows when the head can't turn that far.
void CTAIBScript::TurnHeadTo(const CEntity& mark, f32 yaw) {
	m_pActor->AIC_SetLookLimits(m_Look);
	const f32 turn = WrapDegreesSigned(m_pActor->angles.heading - yaw);
	if (turn <= m_Look.fYawMin || turn >= m_Look.fYawMax) {
		TurnTo(yaw);
	}
}

// --- The end

void CTAIBScript::Stop() {
	static constexpr i32 VOICE = 4, SILENCE = -1, SCENE_QUEUE = 2;
	if (!m_SilentUntil.IsKept()) {
		return; // it has never begun
	}
	m_pActor->AIC_SetScriptedMode(false);
	m_pActor->AIC_CancelAttack();
	SetBits(m_pActor->m_dwActorState, AISS_SCENEPOSE, !(m_dwFlags & SCF_STOP));
	if (m_dwFlags & SCF_STOP) {
		g_pEM->SendHudClearQueue(SCENE_QUEUE, m_pActor->dwNumber);
		if (!(m_dwFlags & SCF_KEEP_SOUND)) {
			m_pActor->PlaySound(VOICE, SILENCE);
		}
		m_pActor->AIC_ForcePlayAnimationHI("", true);
		m_pActor->AIC_ForcePlayAnimationLO("", true);
		m_Look.Target = {};
		m_pActor->AIC_SetLookLimits(m_Look);
	}
	BeSilent(std::max(0.0f, m_SilentUntil.Get() - g_fAITime));
	m_SilentUntil.Forget();
}

// --- Saving

void CTAIBScript::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.Archive(m_sName);
	media.Archive(m_bScriptFound);
	media.Archive(m_nCurrentState);
	ArchiveUnsignedIndex(m_Look.Target, media);
	media.Archive(m_nLookMode);
	media.Archive(m_fStateStartTime);
	media.Archive(m_nStateStartFrame);
	media.ArchiveSigned(m_dwFlags);
	for (f32* value : {&m_Look.fSmoothing, &m_Look.fYawMin, &m_Look.fYawMax, &m_Look.fPitchMin, &m_Look.fPitchMax}) {
		media.Archive(*value);
	}
	m_SilentUntil.Archive(media, *this);
	ArchiveStates(media);
}

void CTAIBScript::ArchiveLater(CMedia& media) {
	CBehavior::ArchiveLater(media);
	media.Archive(m_fLastFrame);
}

void CTAIBScript::ArchiveStates(CMedia& media) {
	u32 count = m_nStates;
	media.Archive(count);
	if (!media.Require(count <= MAX_STATES, "number of script states")) {
		return;
	}
	m_nStates = count;
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 place = i;
		media.Archive(place);
		if (media.Require(place == i, "place of a script state")) {
			ArchiveState(media, m_States[i]);
		}
	}
}

// The model's list may have changed since, so the animation is found again by its name.
void CTAIBScript::ArchiveState(CMedia& media, State& state) {
	media.Archive(state.kind);
	media.ArchiveUnsigned(state.frames);
	media.Archive(state.seconds);
	media.Archive(state.animation);
	media.ArchiveUnsigned(state.animationIndex);
	media.Archive(state.text);
	media.ArchiveUnsigned(state.entity);
	if (!media.saving) {
		state.animationIndex = m_pActor->m_pModel ? m_pActor->m_pModel->FindAnimation(state.animation.text) : -1;
	}
}
