// "composite NAME [loop]": a row of other behaviours that a level script puts together.
//
// The script's function "CompositeBehavior_NAME" adds the steps, each with a command line and the seconds that it
// may last. A step also ends when its behaviour does.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBComposite : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void OnSubBehaviorStart() override { m_pSubBehavior->LeavePose(); }
	void RestoreAfterSubBehavior() override;
	void FillEventInfo() override;
	TText GetDebugInfo() override { return ""; }
	void AddCompositeState(const char* command, f32 duration) override;

private:
	static constexpr u32 MAX_STATES = 16;
	static constexpr u32 STATE_PENDING = 0x1; // the step's behaviour is still to be started

	struct State {
		f32 duration = 1; // 0: as long as its behaviour
		TShortString command;
	};

	bool IsStateOver() const;
	bool NextState();
	void BeginState();
	void ArchiveStates(CMedia& media);

	TShortString m_sName;
	bool m_bScriptFound = false;
	State m_States[MAX_STATES];
	u32 m_nStates = 0;
	u32 m_nCurrentState = 0;
	bool m_bLoop = false;
	f32 m_fStateStartTime = 0; // AI time
	u32 m_dwStateFlags = 0;
};
