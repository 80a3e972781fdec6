// "traveling [normal|any|enemyflag|ownflag|ownbase] [DISTANCE]": fetches the nearest item that he needs, or any item.
//
// He chooses again when the item is gone, and ends when he has it. There are no flags to fetch yet.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CAIItemInfo;

class CTAIBTraveling : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	void SignalObtainItem(CEntity* item) override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool FindNewPath(bool skipPassedNode) override;

protected:
	enum class Need {
		CARE, // medicine or armour
		BETTER_WEAPON,
		AMMUNITION,
		ANYTHING,
		THAT_WEAPON
	};
	// Files hold the numbers.
	enum Mode : u32 { ANY, NORMAL, ENEMY_FLAG, OWN_FLAG, OWN_BASE, OBTAINED };

	// Chooses the item, and finds the way to it.
	virtual bool SelectTarget();
	// Called at the end of the way. False ends the behaviour.
	virtual bool OnTargetReached() { return TakeTarget(); }
	// Looks for the nearest item with a way to it. The weapon is the one that is wanted, or that must be beaten.
	bool FindItem(Need need, i32 weapon);
	bool CanTakeTarget();
	bool TakeTarget(); // always returns false; the result tells whether he has the item

	f32 m_fMaxDistance = 350000;
	f32 m_fReserved = 10000; // files hold it
	TEntityRef m_Target = {0, EntityUid::None};
	Mode m_eMode = NORMAL;

private:
	bool HasArrived() const;
	bool IsTargetThere() const;
	bool IsUseful(CEntity& item, Need need, i32 weapon);
	void ChooseGait();
};
