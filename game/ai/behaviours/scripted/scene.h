// "script NAME [MARK|none] [OPTIONS] [LOOK] [SMOOTHING [YAW MIN, MAX [PITCH MIN, MAX]]]": an actor plays a scene.
//
// The level's function "ScriptBehavior_NAME" adds its states, each an animation with the seconds or frames that it lasts and
// perhaps a text for the players. Options, in brackets when there are several:
//
//     loop, noloop     begins again after the last state, if there is more than one
//     attack           fires where it looks
//     nostop           animation, texts and look stay as they are at the end
//     no_snd_stop      the same for the sound
//
// LOOK says how it faces the mark: "lookasmark" the same way as the mark, "looktomark" at its middle, "turntomark" toward it on
// the level, "turntomarkwithhead" with the head alone as far as that turns.
#pragma once

#include "game/ai/actor/actor_records.h"
#include "game/ai/behaviours/behavior.h"

class CTAIBScript : public CBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	void FillEventInfo() override;
	TText GetDebugInfo() override { return ""; }
	// The value of a "time" state are its seconds; -1 takes them from the text, and -2 also keeps that to itself. The value of
	// an "anim" state are its least frames.
	void AddScriptState(const char* kind, const char* animation, f32 value, const char* hudText, i32 entity) override;

private:
	static constexpr u32 MAX_STATES = 16;

	enum StateKind : u32 { SCS_ANIMATION, SCS_TIME };
	struct State {
		u32 kind = SCS_ANIMATION;
		i32 frames = 1;
		f32 seconds = 0;
		TShortString animation;
		i32 animationIndex = -1; // number in the actor's model; a state without an animation ends at once
		TShortString text;
		i32 entity = NO_ENTITY; // that says the text
	};
	enum LookMode : u32 { LOOK_AS_MARK, LOOK_TO_MARK, TURN_TO_MARK, TURN_TO_MARK_WITH_HEAD };
	enum Flags : u32 {
		SCF_LOOP = 0x1,
		SCF_STOP = 0x2,
		SCF_DUCKED = 0x4, // the present animation
		SCF_ATTACK = 0x8,
		SCF_KEEP_SOUND = 0x10
	};

	void ReadOptions(const char* options);
	void BeSilent(f32 seconds);
	void StartState(u32 index);
	bool IsStateOver();
	void FollowFeet();
	bool NextState();
	void UpdateAttack();
	bool FaceMark();
	void TurnTo(f32 yaw);
	void TurnHeadTo(const CEntity& mark, f32 yaw);
	void ArchiveStates(CMedia& media);
	void ArchiveState(CMedia& media, State& state);

	TShortString m_sName;
	bool m_bScriptFound = false;
	State m_States[MAX_STATES];
	u32 m_nStates = 0;
	u32 m_nCurrentState = 0;
	LookMode m_nLookMode = LOOK_AS_MARK;
	f32 m_fStateStartTime = 0;  // AI time
	u32 m_nStateStartFrame = 0; // of the animation
	f32 m_fLastFrame = -1;      // that IsStateOver saw
	u32 m_dwFlags = SCF_STOP;
	TKept<f32> m_SilentUntil;
	TLookLimits m_Look; // limits for looking at the mark
};
