// Describes an item to creatures that look for one.
#pragma once

#include "engine/types.h"

class CEvent;
class CMedia;

// What can be picked up. One more kind takes:
// - its name here, and its word for settings in ai_item_info.cpp
// - what it gives, and who can take it: PickUpItem and CanPickUpItem in creatures/monster_items.cpp
// - if soldiers are to fetch it, its case in ai/behaviours/move/traveling.cpp
// - its word in data/ENTITIES.md, under "item"
enum AIItemType : i32 {
	AIT_HEALTH = 1,
	AIT_ARMOR,
	AIT_WEAPON,
	AIT_AMMO,
	AIT_POWERUP,
	AIT_SPECIAL,
	AIT_MARKER,
	AIT_FLAG,
	AIT_BASE,
	AIT_INFINITY_WEAPON,
	AIT_INFINITY_AMMO
};

// A second base class of items and physics items. Items of several parts answer for each part.
class CAIItemInfo {
public:
	virtual i32 GetValue(i32 part) { return m_nValue; }
	virtual bool IsPartFlagged(i32 part) { return false; }
	virtual i32 GetSubType(i32 part) { return m_nSubType; }
	virtual void SetValue(i32 value) { m_nValue = value; }
	virtual void RemovePart(i32 part) {}
	virtual void ClearPartBit(i32 part) {}
	virtual u32 GetPartMask() { return 0; }
	virtual bool MatchesGroup(i32 a, i32 b) { return false; }
	virtual i32 GetPartCount() { return 0; }
	virtual i32 GetPartSubType(i32 part) { return m_nSubType; }
	virtual bool IsAvailable() { return false; }
	virtual const char* GetName() { return "no_powerup"; }

	// Reads kind, amount and sub-type from the arguments of an ET_ItemParms event.
	void ReadType(CEvent* event);
	void Archive(CMedia& media);

	i32 m_nItemType = AIT_MARKER;
	i32 m_nValue = 1;
	i32 m_nInitialValue = 1;
	bool m_bFlag = true;
	bool m_bSecondFlag = false;
	i32 m_nAIIndex = -1;
	i32 m_nSubType = 1; // ammunition, weapon id or kind of power-up

protected:
	~CAIItemInfo() = default;

private:
	void ReadSubType(const char* name);
};
