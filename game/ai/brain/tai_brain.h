// The knowledge from a brain file, on which all squads base their decisions.
#pragma once

#include "game/ai/brain/brain_records.h"
#include "game/core/hash_table.h"

class CTAIBrain {
public:
	~CTAIBrain() { Release(); }

	// Replaces the loaded brain by a file of the game folder. False when the file breaks a rule, which is reported in the
	// console. After wrong data the brain is empty. But when only a template is wrong, just that one is disabled. Squads
	// must release their handles before this call, and take new ones afterwards.
	bool Load(const char* fileName);
	void Release();

	// Null when there is none, also for -1.
	const TAITemplateGroup* FindTemplateGroup(i32 monsterType) const;
	const TAIVariable* FindVariable(const char* name) const;
	i32 FindMonsterType(const char* name) const { return i32(m_MonsterTypeNames.Find(name, -1)); }
	// Scripts command these actors: their type is the last one, and has no templates.
	i32 GetScriptedType() const { return m_MonsterTypes.GetCount() - 1; }

	TTaggedArray<TAICondition> m_Conditions;
	TTaggedArray<TAITemplate> m_Templates;
	TTaggedArray<TAITemplateGroup> m_TemplateGroups;
	TTaggedArray<TAIMonsterType> m_MonsterTypes; // including the scripted one
	TTaggedArray<TAIVariable> m_Variables;
	CHashTable m_MonsterTypeNames; // each name's number
	CHashTable m_MetaMonsterTypeNames;
	CHashTable m_VariableNames;
	i32 m_nMetaMonsterTypes = 1; // such as "wounded": each actor says which monster type it then becomes
	u32 m_dwBrainCRC = 0;        // saved games fit only this brain

private:
	bool LoadRecords(const struct TAIBrainHeader& header, std::string_view data);
	bool LoadMetaMonsterTypes(CBrainReader& reader);
	bool LoadConditions(CBrainReader& reader);
	bool LoadMonsterTypes(CBrainReader& reader);
	bool LoadVariables(CBrainReader& reader);
	bool CheckTemplates(); // disables those that break a rule
};
