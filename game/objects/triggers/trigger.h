// An invisible box that notices who is inside, and switches.
#pragma once

#include "engine/named_value.h"
#include "game/entities/entity.h"
#include "game/objects/visitors.h"

#define FOR_EACH_TRIGGER_TYPE(X) \
	X(TRT_ONCE, "once")               /* on with the first who enters, and stays on */ \
	X(TRT_MULTI, "multi")             /* on while somebody is inside */ \
	X(TRT_TOGGLE, "toggle")           /* on or off by turns, with each first who enters; scripts don't hear of it */ \
	X(TRT_DAMAGE, "damage")           /* on when it has no hit points left; goes soon after */ \
	X(TRT_HAZARDOUS, "hazardous")     /* harms who is inside while it is off */ \
	X(TRT_MANUAL, "manual")           /* switched by players who use it */ \
	X(TRT_MULTIDAMAGE, "multidamage") /* like damage, but it gets its hit points back */ \
	X(TRT_LIGHT, "light")             /* switched by use; goes with a variable of the level */ \
	X(TRT_EFFECT, "effect")           /* casts its effect while somebody is inside */ \
	X(TRT_AUDIO_CTRL, "audio_ctrl")   /* changes the music of the player who enters */ \
	X(TRT_HEAVYDAMAGE, "heavydamage") /* like damage, but feels only heavy hits; stays */ \
	X(TRT_MANUALDELAY, "manualdelay") /* switched by use, and off whenever somebody comes or goes */

enum TTriggerType : i32 { FOR_EACH_TRIGGER_TYPE(ENUMERATOR) };

inline constexpr NamedValue TRIGGER_TYPES[] = {
#define TRIGGER_TYPE_ROW(id, name) {name, id},
	FOR_EACH_TRIGGER_TYPE(TRIGGER_TYPE_ROW)
#undef TRIGGER_TYPE_ROW
};

// The number of the type with that name, or -1.
i32 FindTriggerType(const char* name);

// Where an effect trigger shows its effect.
enum TCastOrigin : i32 {
	TCO_RANDOM,
	TCO_ORIGIN,
	TCO_CENTER,
	TCO_LINE // along a line from one end of the box to the other
};

// Keeps a list of the entities of certain kinds in its box. Depending on its type, it is switched by that list, by its hit
// points, by a variable, or by a player who uses it. With each switch it tells the entities that it controls, and the
// script's OnActivate_NAME.
//
// It runs only while it has something to do: while somebody is inside, it shows effects, or it waits for its end.
class CTrigger : public CEntity, public CVisitedArea {
public:
	static constexpr i32 MOST_CONTROLLED = 8, MOST_UNIQUE = 8;

	CTrigger();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	// Whether somebody has used it since this was last asked.
	bool IsUserControl() override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void InitFromScriptTable(const CLuaValue& table) override;
	bool Move() override;
	void FollowLink() override;
	i32 Update() override;
	void OnPendingAction() override; // after a load
	void DebugDraw() override;
	void OnEnter(CEntity* other) override;
	const TEntityRef* GetLastActivator() override { return &m_LastActivator; }
	void OnLeave(CEntity* other) override;

	// An unknown type gives "multi".
	void SetTriggerType(const char* name);
	// Sets the effect to show, by name.
	void SetEffect(const char* name);
	void SetCastOrigin(const char* name);
	// The keywords are those of entity types.
	void SetActivatorsFromList(const char* keywords);

	const char* GetTriggerTypeName() const;
	const char* GetEffectName() const;
	const char* GetCastOriginName() const;
	bool IsUniqueActivator(const TEntityRef& entity) const { return m_aUniqueActivators.IsEmpty() || m_aUniqueActivators.Has(entity); }

	TShortString m_sTrackName; // for an audio_ctrl trigger
	TShortString m_sSMVarName; // this variable holds the state of a light trigger, and switches it
	i32 m_nTriggerType = TRT_MULTI;
	u32 m_dwActivators = ET_MONSTER;
	bool m_bToggled = false; // has toggled for the entities that are inside now
	u32 m_dwSwitchState = 0; // bit 0: switched on, or toggled
	bool m_bUserControl = false;
	TEntityRef m_LastActivator; // the last entity that entered, hurt or used it
	// The damage for each entity inside in an update; or the hit points that return; or the smallest hit that counts.
	f32 m_fDamageAmount = 30;
	f64 m_fResetTime = 0;   // game seconds when a spent trigger disappears or recovers, or when a line of effects began
	f32 m_fPeriod = 0.005f; // seconds until hit points return, or between two effects
	TEntityRefs<MOST_CONTROLLED> m_aControlled;
	TEntityRefs<MOST_UNIQUE> m_aUniqueActivators; // if there are any, only these count
	i32 m_nEffectId = -1;
	TMoment m_nLastCastTime; // long ago for never
	i32 m_nCastOrigin = TCO_RANDOM;
	TEntityRef m_Followed; // the entity that it follows
	QVec3 m_vLineStart;
	i32 m_nCastTime = 0; // duration of a line of effects, in seconds
	i32 m_nMessage = -1; // message that tells players how to use it

private:
	static const EventTable<CTrigger> s_Events;

	void EH_TriggerParms(CEvent*) {}
	void EH_RescanActivators(CEvent* event);
	void EH_InflictDamage(CEvent* event);
	void EH_AddToTriggerList(CEvent* event);
	void EH_RemovingFromWorld(CEvent* event) { RemoveOne(*event); }
	void EH_ManualControl(CEvent* event);
	void EH_Active(CEvent* event);
	void EH_DamageActivators(CEvent* event);
	void EH_SMVarChangeNotification(CEvent* event);
	void EH_Hide(CEvent* event);
	void EH_Owner(CEvent* event);
	void EH_UniqueActivators(CEvent* event);
	void EH_DeleteEntityInBox(CEvent* event);
	void EH_Delete(CEvent* event);
	void EH_Place(CEvent* event);

	// --- Settings ---
	void ReadTrack(CScript& settings);
	void ReadDamage(CScript& settings);
	void ReadEffect(CScript& settings);
	void ReadActivators(CScript& settings);
	void ReadSwitched(CScript& settings);
	void SendHide(bool hide) { Send(MakeEvent(ET_Hide, -1, hide)); }

	// --- Switching ---
	bool Counts(const CEntity& entity) const override;
	bool IsNewActivator(const CEntity& entity) const { return Counts(entity) && !m_aActivators.Has(GetListed(entity)); }
	void AddActivator(CEntity& entity);
	void OnAppear(CEntity& newcomer) override;
	void OnGone(const TEntityRef& entity) override;
	void CheckInside();
	bool TakeActivator(const TEntityRef& entity);
	void UpdateActivation(); // after somebody has come or gone, or hit points have changed
	void Toggle();
	void Activate(bool on);
	void ForgetGoneControlled();
	void SwitchControlled(bool on);
	void SetLightVariable(bool on);
	bool TellsUseTo(const TEntityRef& player);
	void SendUseMessage(const TEntityRef& who, bool show);
	void UpdateUseMessage(bool show);
	void SendTrack(const CEntity& player) const;
	bool IsWaitingForReset() const;
	void UpdateReset();

	// --- Harming the entities inside, and its effects ---
	void HarmActivators();
	void DamageActivators(const QVec3& push, f32 damage);
	QVec3 GetCastPoint();
	void BeginLine();
	void CastEffect();
	void UpdateEffectCast();
};
