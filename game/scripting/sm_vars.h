// Named values that scripts, console, doors and triggers share.
#pragma once

#include "game/core/hash_table.h"
#include "game/entities/entity_ref.h"

class CMedia;

// There is one, g_pSMVars, for each level, made right after the script state, which holds the values:
// its scripts use them as the fields of the global table SMVarsTable.
//
// A value is a number or a text; a text that reads whole as a number is as good as one. Whenever a value
// changes as a number, the scripts hear of it, and then each subscriber, at once. Texts that are no
// numbers count as 0 for this.
class CSMVars {
public:
	CSMVars();
	~CSMVars();
	CSMVars(const CSMVars&) = delete;
	CSMVars& operator=(const CSMVars&) = delete;

	// Makes the variable when it is new; the entity, unless NO_ENTITY, hears of every change.
	void AddVar(const char* name, i32 entity);
	bool VarExists(const char* name);
	bool HasNumber(const char* name);
	// Without a value of that kind they warn and give 0, or leave the result as it was.
	i32 GetVarN(const char* name);
	f32 GetVarF(const char* name);
	// VarExists and GetVarN at once, for what is asked in every frame.
	bool FindVarN(const char* name, i32& out);
	void GetVarS(const char* name, const char** out);
	void SetVar(const char* name, i32 value);
	void SetVar(const char* name, f32 value);
	void SetVar(const char* name, const char* value);
	void ListVars();
	// Only who hears of changes: the script state saves the values.
	void Archive(CMedia& media);

private:
	struct Subscriber {
		Subscriber* next;
		TEntityRef entity;
	};

	template <class Visit>
	void ForEachSubscriber(Visit visit);
	void SetNumber(const char* name, f64 value);
	void Subscribe(const char* name, i32 entity);
	void NotifySubscribers(const char* name);

	CHashTable m_Subscribers; // the first Subscriber of each variable
};

extern CSMVars* g_pSMVars;
