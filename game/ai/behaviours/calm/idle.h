// "idle [SLOWNESS] [TURN] [TRAVEL] [FIND] [DISTANCE]": passes the time until there is something to do.
//
// He turns, looks around or strolls near the place where he began. The three weights determine how likely each of these is.
// He reports an enemy when he sees one, and continues.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBIdle : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	f32* GetTimeToSave() override { return &m_fNextSearch; }
	TText GetDebugInfo() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers.
	enum Mode : u32 {
		CHOOSE,
		FIND,
		FIND_START,
		TURN_START,
		TURN_TOP,  // waits before the body turns
		TURN_WAIT, // and while it has turned
		TRAVEL
	};

	void ChooseAction(Mode forced = CHOOSE);
	Mode DrawAction() const;
	void Find();
	void Turn();
	void TurnAbout();
	void TurnToAlarm(const QVec3& alarm);
	void BeginPastime();
	void Travel();
	bool TravelOn();

	i32 m_nTurnWeight = 60;
	i32 m_nTravelWeight = 50;
	i32 m_nFindWeight = 10;
	Mode m_nMode = CHOOSE;
	f32 m_fNextAction = 0; // AI time
	f32 m_fTurnWait = std::numeric_limits<f32>::max();
	f32 m_fTimeout = 0; // seconds of this pastime
	f32 m_fSlowness = 1;
	f32 m_fTravelDistance = 10000;
	QVec3 m_vHome;
	f32 m_fNextSearch = 0; // after one that found nothing
};
