// What a player does with his other hand: stab with a knife, or throw a grenade.
#pragma once

#include "engine/entity_state.h"
#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"

class CPlayer;
class IModel;
struct PlayerStateRecord;

// Has a model of its own in front of the player's eyes, whose animations strike or throw. A button starts it:
//
// IDLE -> RAISING, the weapon goes out of view -> UP -> ATTACKING -> DOWN -> LOWERING, the weapon comes back -> IDLE
//
// Each step waits until the animation of the last one is over, so none of them may loop.
//
// The player passes his buttons to each action and runs it for every command. While one is active, the other one and his
// weapon wait.
class QuickAction : public CEvtTarget {
public:
	QuickAction() = default;
	~QuickAction() override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }
	void Archive(CMedia& media) override;
	void ArchiveMoment(CMedia& media); // a strike that is due; older saves don't have it

	void LoadModel(const char* name);
	virtual void SetInput(u32 buttons) { m_dwButtons = buttons; }
	virtual void Update();
	virtual bool IsActive() const { return m_nState != IDLE; }
	// Fills in only what differs from the view with the weapon.
	virtual void FillView(PlayerStateRecord& out) {}

	CPlayer* m_pOwner = nullptr;
	TAnimChannelState m_Animation;

protected:
	enum State : u32 { IDLE, RAISING, UP, ATTACKING, DOWN, LOWERING };

	virtual void Think() = 0;
	virtual const char* GetAnimationName(u32 state) = 0;
	void SetState(u32 state);
	void StartMoving(u32 state); // RAISING or LOWERING
	// How far the weapon is out of view: from 0, and hidden from 1 on.
	f32 GetHiddenShare(f32 hideTime) const;
	bool HasMoved(f32 hideTime) const { return GetTimeInMove() > hideTime; }
	bool IsAnimationOver();
	void Play(const char* name);
	// False when only the weapon is shown, or neither of them.
	bool ShowModel(PlayerStateRecord& out);

	u32 m_dwButtons = 0;
	u32 m_nState = IDLE;

private:
	static const EventTable<QuickAction> s_Events;
	void EH_PlaySound(CEvent* event);
	void EH_Loopsound(CEvent* event);
	void EH_PrecacheSound(CEvent* event);

	f32 GetTimeInMove() const;
	void BindModel();

	f64 m_fStartTime = 0; // of raising or lowering; game clock, seconds
	i32 m_nModel = -1;
	IModel* m_pModel = nullptr;
	const char* m_pszAnimation = nullptr; // the last one requested; the model may not have it
};

struct TQuickKnifeParams {
	f32 damage = 100;
	f32 v_damage = 50; // plus or minus a random part
	f32 kick = 1000;
	f32 max_dist = 5000;
	f32 hide_time = 0.2f; // seconds
};

// Stabs as long as the button is held.
class QuickKnifeAction final : public QuickAction {
public:
	void ReadParameters(const char* model);
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<QuickAction>(this, event, keep); }
	void Archive(CMedia& media) override;
	void FillView(PlayerStateRecord& out) override;

	TQuickKnifeParams m_Parameters;

protected:
	void Think() override;
	const char* GetAnimationName(u32 state) override;

private:
	static const EventTable<QuickKnifeAction> s_Events;
	void EH_Fire(CEvent* event);
	void ReadParameterFile();
	bool IsBerserk() const;
	void PlayAttack();
};

// How the weapon moves out of view.
struct TQuickGrenadeParams {
	f32 hide_time = 0.2f; // seconds
	f32 hide_x = 0;
	f32 hide_y = -550;
	f32 hide_z = 0;
	f32 hide_yaw = 0; // degrees
	f32 hide_pitch = 0;
	f32 hide_roll = 0;
};

// Throws one kind of grenade. Started by the holder below.
class QuickGrenadeAction final : public QuickAction {
public:
	explicit QuickGrenadeAction(const TQuickGrenadeParams& parameters) : m_Parameters(parameters) {}
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<QuickAction>(this, event, keep); }
	void FillView(PlayerStateRecord& out) override;
	void Start() { StartMoving(RAISING); }
	bool IsWanted() const;

protected:
	void Think() override;
	const char* GetAnimationName(u32 state) override { return state == UP ? "attack" : "default"; }

private:
	static const EventTable<QuickGrenadeAction> s_Events;
	void EH_Fire(CEvent* event);

	const TQuickGrenadeParams& m_Parameters;
};

// Throws the kind of grenade that the player has selected.
class QuickGrenadeHolder {
public:
	void ReadParameters(const char* m39, const char* stun, const char* molotov);
	void Archive(CMedia& media);
	void SetInput(u32 buttons) { GetCurrent().SetInput(buttons); }
	void Update();
	bool IsActive() const { return m_Grenades[m_nCurrent].IsActive(); }
	void FillView(PlayerStateRecord& out) { GetCurrent().FillView(out); }

	CPlayer* m_pOwner = nullptr;
	TQuickGrenadeParams m_Parameters;
	QuickGrenadeAction m_Grenades[3] = {QuickGrenadeAction(m_Parameters), QuickGrenadeAction(m_Parameters),
	                                    QuickGrenadeAction(m_Parameters)};

private:
	QuickGrenadeAction& GetCurrent() { return m_Grenades[m_nCurrent]; }
	void ReadParameterFile();
	void ChooseGrenade();

	u32 m_nCurrent = 0;
};
