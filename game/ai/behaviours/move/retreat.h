// Ways out of danger, and the kinds that take them.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

// A node at the end of a way of about that length, and on foot at least that far from the danger and from the start. Null if there is none.
TNavNode* FindSafeNode(CActor& actor, TNavNode* start, const QVec3& danger, f32 length, f32 leastDistance, f32 leastWay,
                       u16 forbiddenLinks = 0);
// Finds a way that leads round the danger. Null when there is none.
CNodePath* FindWayRoundDanger(CActor& actor, TNavNode* start, TNavNode* goal, const QVec3& danger, u16 forbiddenLinks = 0);

// Goes away until it is far enough both from the danger and from where it began, and shoots on the way.
class CTAIBRetreat : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	void Archive(CMedia& media) override;
	bool FindNewPath(bool skipPassedNode) override;

protected:
	virtual QVec3 GetDanger() const;
	virtual f32 GetDangerDistance() const;
	virtual f32 GetWantedLength() const = 0;
	virtual u16 GetForbiddenLinks() const { return 0; }

	bool IsSafeNodeLost();
	bool WalkAway();
	f32 GetAngleToDanger() const; // between the two directions, in degrees
	const CTAIEnemy* FindNearestEnemy() const;

	f32 m_fSafeDistance = 20000;
	f32 m_fRetreatDistance = 10000;
	QVec3 m_vStartPos;
	f32 m_fPlannedAngle = 0; // that of the path
	TNavNode* m_pSafeNode = nullptr;
	EntityUid m_nFledEnemy = EntityUid::None; // who was the nearest one when he chose his way
};

// "backmove [SAFE_DISTANCE] [WAY]": faces the enemy meanwhile.
class CTAIBBackMove : public CTAIBRetreat {
public:
	bool Evaluate() override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	f32 GetWantedLength() const override;
};

// "fallback [SAFE_DISTANCE] [WAY] [ENTITY]": runs, from that entity if one is named.
class CTAIBFallBack : public CTAIBRetreat {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Evaluate() override;
	void ArchiveLater(CMedia& media) override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override { return IsSafeNodeLost(); }

private:
	QVec3 GetDanger() const override;
	f32 GetDangerDistance() const override;
	f32 GetWantedLength() const override;
	u16 GetForbiddenLinks() const override; // he starts no behaviour that would climb for him

	TEntityRef m_Danger;
};
