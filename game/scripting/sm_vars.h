// Named values that scripts, console, doors and triggers share.
#pragma once

#include "game/core/hash_table.h"
#include "game/entities/entity_ref.h"

class CMedia;

// There is one, g_pSMVars, for each level, made right after the script state, which holds the values: scripts see them as
// fields of the global table SMVarsTable.
//
// A value is a number or a text. A text that reads completely as a number counts as that number, any other text as 0.
// Whenever the numeric value of a variable changes, the scripts are told at once, and then each subscriber.
class CSMVars {
public:
	CSMVars();
	~CSMVars();
	CSMVars(const CSMVars&) = delete;
	CSMVars& operator=(const CSMVars&) = delete;

	// Makes the variable if it is new. The entity, unless it is NO_ENTITY, is told of every change.
	void AddVar(const char* name, i32 entity);
	bool VarExists(const char* name);
	bool HasNumber(const char* name);
	// When the variable has no value of that kind, these warn and return 0, or leave the result unchanged.
	i32 GetVarN(const char* name);
	f32 GetVarF(const char* name);
	// VarExists and GetVarN in one, for questions that are asked in every frame.
	bool FindVarN(const char* name, i32& out);
	void GetVarS(const char* name, const char** out);
	void SetVar(const char* name, i32 value);
	void SetVar(const char* name, f32 value);
	void SetVar(const char* name, const char* value);
	void ListVars();
	// Saves only the subscribers, because the script state saves the values.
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
