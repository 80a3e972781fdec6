// The knowledge by which all squads decide, as a brain file tells it.
#pragma once

#include "game/ai/brain/brain_records.h"
#include "game/core/hash_table.h"

class CTAIBrain {
public:
	~CTAIBrain() { Release(); }

	// Reads a file of the game folder in place of what was loaded. False when the file breaks a rule, which the
	// console then tells. After wrong data the brain is empty; but when only a template is wrong, that one is
	// disabled and all others serve. Squads let go of their handles before, and take new ones after.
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
	TTaggedArray<TAIMonsterType> m_MonsterTypes; // with the scripted one
	TTaggedArray<TAIVariable> m_Variables;
	CHashTable m_MonsterTypeNames; // each name's number
	CHashTable m_MetaMonsterTypeNames;
	CHashTable m_VariableNames;
	i32 m_nMetaMonsterTypes = 1; // such as "wounded": each actor tells which monster type it then is
	u32 m_dwBrainCRC = 0;        // saved games fit only this brain

private:
	bool LoadRecords(const struct TAIBrainHeader& header, std::string_view data);
	bool LoadMetaMonsterTypes(CBrainReader& reader);
	bool LoadConditions(CBrainReader& reader);
	bool LoadMonsterTypes(CBrainReader& reader);
	bool LoadVariables(CBrainReader& reader);
	bool CheckTemplates(); // disables those that break a rule
};
