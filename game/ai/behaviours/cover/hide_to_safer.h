// "hidetosafer [NEAREST] [FARTHEST] [WHERE] [HEARING] [nohear|onlyhide|nohearonlyhide|normal] [RESERVED] [SECONDS]
// [LEAST_COVER]": hides, and waits until an enemy shows or is heard.
//
// He looks for cover round one of the places of SEARCHES, at least that far from it. Hearing is a factor of the distances at which he
// reacts. With "nohear" he ignores noises, and with "onlyhide" everything before he is hidden. The cover goes from 1 to 100.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

struct TNavTactic;

class CTAIBHideToSafer : public CTAIBaseBehavior {
public:
	CTAIBHideToSafer();
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	bool PathNotActual(const QVec3& target) override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers of all of them.
	enum State : u32 {
		HIDE,
		MOVE,
		EXACT // the last steps
	};
	enum SearchMode : u32 {
		ENEMY_SELF_DIR, // in front of the enemy
		ENEMY_TO_MY_DIR,
		AROUND_BASE,
		AROUND_GROUP,
		AROUND_ENEMY,
		AROUND_SELF,
		SEARCH_MODE_COUNT
	};
	enum HearMode : u32 { NO_HEAR = 0x1, ONLY_HIDE = 0x2 };
	enum Side : u32 { // the side of the cover that he watches
		LEFT,
		RIGHT
	};

	TNavNode* GetSearchCentre();
	QVec3 GetSearchDirection();
	bool FindHideNode();
	bool TakeHideNode(TNavNode& node);
	const TNavTactic& GetTactic() const;
	void Claim();
	bool ChooseHideSide();
	bool StartExact();
	bool UpdateMove();
	bool UpdateExact();
	bool UpdateHide();
	f32 ChooseBodyYaw(f32 legsYaw);
	void ListenForAlarm();
	bool CheckReaction(State state);
	bool HearsEnemy(State state);
	void AimAhead();
	bool IsToldBySquad() const;

	f32 m_fParam6 = 0;          // unused, but saved
	bool m_bAlarmHeard = false; // and he looks there
	QVec3 m_vExactPoint;
	QVec3 m_vHideDir; // from the node towards the side that he watches
	QVec3 m_vAlarmPoint;
	f32 m_fExactStart = 0; // unused, but saved
	i32 m_nTactic = -1;    // tactic of the node
	Side m_nSide = LEFT;
	SearchMode m_eSearchMode = ENEMY_TO_MY_DIR;
	State m_eState = MOVE;
	f32 m_fSearchRadius = 70000;
	f32 m_fMinDistance = 15000;
	f32 m_fTimeLimit = 20; // seconds; from Begin on the time when they are over
	i32 m_nMinCover = 10;
	f32 m_fExactTimeout = 0;
	f32 m_fHearFactor = 1;
	u32 m_dwHearMode = 0;
	TNavNode* m_pSafer = nullptr;
};
