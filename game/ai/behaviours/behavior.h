// The base of everything that actors do.
//
// An actor runs a chain of behaviours: a root, which may hand him over to a sub-behaviour for a while (to reload,
// to climb), which may do the same. Each link owns the one below it.
//
// One more kind of behaviour takes:
// - a pair of files in one of the folders here; the class derives from CTAIBaseBehavior when it moves, looks or aims, and
//   otherwise from CBehavior
// - its row at the end of behavior_types.h
// - its header among the includes of behavior_registry.cpp
// - its line in data/SCRIPTS.md, and an order in tests/ai/behaviours/saving_test.cpp, which saves a soldier of each kind
//
// One more word for a kind that exists is read in its SetParametrs and explained in the same line of data/SCRIPTS.md. If the
// behaviour remembers the word, its Archive saves it, which ends older saves (engine/stream/media.h).
#pragma once

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>

#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/behaviours/behavior_types.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/script_object.h"
#include "game/scripting/lua_machines/lua_event_info.h"

class CActor;
class CBehavior;
class CEntity;
class CEvent;
class CMedia;
class CTAIMaster;
struct CLuaSMEvent;
struct CVarsContainer;
struct TBehaviorRow;
struct TNavNode;

// One virtual operation for each kind: whether a sub-behaviour of that kind may start.
#define DECLARE_SUB_CONDITION(name, Class, ...) \
	virtual bool SubCondition_##Class(u32 permission) { \
		return false; \
	}

// Why somebody wants to end a behaviour. CanStop may agree to some reasons only.
enum StopReason : i32 {
	STOP_NOW = 0,
	STOP_TO_FIGHT = 2,
	STOP_UNUSED = 3,     // nobody gives this reason, but some behaviours refuse it
	STOP_FOR_WEAPON = 4, // he puts his pistol away
	STOP_FOR_COVER = 5,  // he has found other cover
	STOP_TO_STRIKE = 6,  // he has nothing left to fire
	STOP_FOR_ENEMY = 7   // the enemy is near, or has appeared
};

// --- The words of the line that starts a behaviour. When there is no such word, the value stays ---

void ReadNumber(const CVarsContainer& words, i32 index, f32& value, f32 least = -INFINITY, f32 most = INFINITY);
void ReadNumber(const CVarsContainer& words, i32 index, i32& value, i32 least = INT_MIN, i32 most = INT_MAX);

// Takes the word's place in the list. False when it isn't there.
template <class Value, size_t COUNT>
bool ReadWord(const char* word, const char* const (&list)[COUNT], Value& value) {
	const auto place = std::ranges::find_if(list, [word](const char* other) { return std::strcmp(word, other) == 0; });
	if (place == std::end(list)) {
		return false;
	}
	value = Value(place - list);
	return true;
}

// Something of the actor that a behaviour changes for its time: Begin keeps the old value, and Stop puts it back.
// Without a kept value PutBack changes nothing.
template <class T>
class TKept {
public:
	void Keep(const T& value) {
		m_Value = value;
		m_bKept = true;
	}
	template <class Target>
	void PutBack(Target& target) {
		if (m_bKept) {
			target = m_Value;
			m_bKept = false;
		}
	}
	// For a flag that Begin has set: the kept value tells whether it was set before.
	void PutBackFlag(u32& flags, u32 flag) {
		flags &= m_bKept && !m_Value ? ~flag : ~0u;
		m_bKept = false;
	}
	// Also for values that are restored by a function.
	bool IsKept() const { return m_bKept; }
	const T& Get() const { return m_Value; }
	T& Get() { return m_Value; } // for changes that must last beyond PutBack
	void Forget() { m_bKept = false; }

	// Saves contain only the value, because a behaviour that was saved after its Begin has always kept one. The function is
	// for values that are stored in another form.
	template <class Stream>
	void Archive(Stream& media, const CBehavior& owner, void (Stream::*archive)(T&) = nullptr);

private:
	T m_Value{};
	bool m_bKept = false;
};

// Made and deleted by the operations of behavior_registry.h only.
class CBehavior : public CScriptObject {
public:
	CBehavior(); // for the actor that CreateBehavior names
	~CBehavior() override;
	CBehavior(const CBehavior&) = delete;
	CBehavior& operator=(const CBehavior&) = delete;

	// --- A behaviour's life ---
	// With the words of the line that started it, its name first; not called for an empty line.
	virtual void SetParametrs(const CVarsContainer& words) {}
	// Asked before it becomes an actor's root.
	virtual bool CanStart() { return true; }
	// Begin runs in the first frame, and Evaluate in each one after it. False ends the behaviour. Evaluate usually calls
	// UpdateSubBehavior first, and does nothing itself in a frame in which that returns true.
	virtual bool Begin() { return false; }
	virtual bool Evaluate() { return false; }
	// May it be interrupted now?
	virtual bool CanStop(i32 reason) { return true; }
	// May his fight lead him there? A defender stays near his post.
	virtual bool MayFightAt(const QVec3& place) const { return !m_pParent || m_pParent->MayFightAt(place); }
	// Called before the behaviour ends, whatever the reason. That includes a Begin that failed, and another root that
	// starts before the first frame. So restore only what this Begin has changed; see TKept.
	virtual void Stop() {}
	// Derived classes call their base first.
	virtual void Archive(CMedia& media);
	// The values that saves have gained since. They stand at the end of the file, behind those of all other objects. With one
	// more, older saves couldn't be loaded any longer.
	virtual void ArchiveLater(CMedia& media);
	// A place and a time that saves have only held since then; null without one.
	virtual QVec3* GetPlaceToSave() { return nullptr; }
	virtual f32* GetTimeToSave() { return nullptr; }

	// --- Sub-behaviours ---
	// Starts a sub-behaviour when a rule asks for it. The SubCondition of its kind decides, and gets the actor's permission
	// for that kind as its argument.
	virtual bool CheckSubBehaviors() { return false; }
	FOR_EACH_BEHAVIOR_TYPE(DECLARE_SUB_CONDITION)
	virtual void OnSubBehaviorStart() {} // its Begin comes next
	// Its Begin was refused with that result, or 0; OnSubBehaviorEnd follows.
	virtual void OnSubBehaviorFailed(u32 result) {}
	virtual void OnSubBehaviorEnd() {}        // when it ends by itself, not when it is stopped
	virtual void RestoreAfterSubBehavior() {} // after every end; it is deleted next

	// --- Signals, which go from the root down ---
	virtual void SignalGetUpComplete();
	virtual void SignalGetUpStart();
	virtual void SignalStopActionEvent(i32 kind, const CEvent& event); // sent by an animation or a script
	virtual void SignalEnemyChanged();
	virtual void SignalObtainItem(CEntity* item);
	virtual void SignalMasterDisconnected(CTAIMaster* master);
	// Sent when somebody wants to end the chain, but a behaviour further down refuses. The signal only passes behaviours whose CanStop
	// agrees.
	virtual void SignalAttemptToForceEndBehavior(i32 reason);
	virtual void SignalDropAttachedItem(i32 slot);
	virtual void SignalObtainedItemEvent();
	// True when it is handled; the actor asks one link after the other.
	virtual bool ProcessScriptEvent(const CLuaSMEvent& event) { return false; }

	// --- Notices, which go up ---
	virtual void DelayReloading(); // no reloading for a while

	// --- Questions ---
	// The name by which scripts and brains refer to it.
	virtual const char* GetName();
	virtual bool IsAtOrHeadingToNode(const TNavNode* node, bool includeGoal) { return false; }
	// Fills m_EventInfo; derived classes call their base first.
	virtual void FillEventInfo();
	virtual void DebugDraw(bool drawPath) {}
	virtual TText GetDebugInfo() { return "<no info>"; }

	// --- For behaviours that scripts put together; others take no notice ---
	virtual void AddScriptState(const char* kind, const char* animation, f32 value, const char* hudText, i32 entity) {}
	virtual void AddCompositeState(const char* state, f32 value) {}

	// --- Results: bits of EBehaviorResult, each taken once ---
	void SetResult(u32 result);
	u32 TakeResult(); // 0 without a new one

	// --- The chain below ---
	// A frame of the sub-behaviour, or a try to start one. False when there is none.
	bool UpdateSubBehavior();
	// Ends the sub-behaviour. False when that refuses and isn't forced.
	bool EndSubBehavior(i32 reason, bool force);
	bool CanBeInterrupted(i32 reason); // this one and all below it
	void StopChain();                  // calls Stop, the deepest first
	// These start one while there is none. The line holds the parameters, or the name and them.
	void SetSubBehavior(i32 type, const char* parameters);
	void SetSubBehaviorByString(const char* line);
	// The type id of its kind.
	i32 GetType() const;
	// Ends the pose in which a scene has left the actor. Who is only to wait keeps it, and so does the next scene.
	void LeavePose();
	// Whether Begin has run.
	bool HasBegun() const;

	// --- Debugging ---
	// Call this when the behaviour has ended by itself. Reports that it has forgotten to run its sub-behaviour. The place
	// is "root" or "parent".
	void WarnOfIdleSubBehavior(const char* place);
	// The link that ai_subbehaviordebuglevel picks.
	CBehavior* GetDebugBehavior();
	TText GetDebugInfoAtDepth() { return GetDebugBehavior()->GetDebugInfo(); }
	void DebugDrawAtDepth(bool drawPath) { GetDebugBehavior()->DebugDraw(drawPath); }
	i32 CountParentBehaviors() const;

	TNavNode* m_pMoveGoal = nullptr; // the node that it is heading for
	CLuaEventInfo m_EventInfo;       // the record that scripts get about it
	bool m_bHasResult = false;
	u32 m_dwResult = 0;
	const TBehaviorRow* m_pRow = nullptr; // its kind
	i32 m_nPoolSlot = -1;                 // -1 when its pool was full
	CActor* m_pActor;
	i32 m_dwUpdateFrame = 0; // the last AI frame in which the sub-behaviour ran
	CBehavior* m_pSubBehavior = nullptr;
	CBehavior* m_pParent = nullptr; // null for a root
	TKept<u32> m_EnabledTypes;      // the attack brain's types, for behaviours that restrict them

protected:
	// Sets the result and returns false, which is also the result of Begin or Evaluate.
	bool End(u32 result) {
		SetResult(result);
		return false;
	}

private:
	void AttachSubBehavior(CBehavior* behavior);
	bool StartSubBehavior();
	void RemoveSubBehavior();
};

template <class T>
template <class Stream>
void TKept<T>::Archive(Stream& media, const CBehavior& owner, void (Stream::*archive)(T&)) {
	if (archive) {
		(media.*archive)(m_Value);
	} else {
		media.Archive(m_Value);
	}
	if (!media.saving) {
		m_bKept = owner.HasBegun();
	}
}
