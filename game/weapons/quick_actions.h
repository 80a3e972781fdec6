// What a player does beside the weapon in his hand: he stabs with a knife or throws a grenade.
#pragma once

#include "engine/types.h"

class CMedia;
class CPlayer;
struct PlayerStateRecord;

// The player gives each his buttons and runs it for every command. While one is active, the other and his weapon wait.
class QuickAction {
public:
	void SetInput(u32 buttons) {}
	void Update() {}
	bool IsActive() const { return false; }
	void FillView(PlayerStateRecord& state) {}
	void Archive(CMedia& media) {}

	CPlayer* m_pOwner = nullptr;
};

class QuickKnifeAction : public QuickAction {
public:
	void ReadParameters(const char* model) {}
};

class QuickGrenadeHolder : public QuickAction {
public:
	void ReadParameters(const char* m39, const char* stun, const char* molotov) {}
};
