// A brain file is a header, a description that only people read, and the data: all records of one kind, then those
// of the next. Records may refer to later ones, so all places are made before the first record is read.
#include "game/ai/brain/tai_brain.h"

#include <algorithm>

#include "engine/game_import.h"
#include "game/ai/brain/brain_reader.h"
#include "game/ai/brain/params/tai_params.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/crc32.h"
#include "game/core/text/text_file.h"

// Load copies the first 48 bytes of the file over this struct, so the order and sizes of the
// fields are the file format: 12 + 2 + 2 + 7 * 4 + 4. The signature fills its 12 bytes without a
// terminating zero.
struct TAIBrainHeader {
	char signature[12];
	u16 majorVersion;
	u16 minorVersion;
	i32 descriptionSize;
	i32 templateCount;
	i32 conditionCount;
	i32 templateGroupCount;
	i32 monsterTypeCount;
	i32 metaMonsterTypeCount;
	i32 variableCount;
	u32 crc; // checksum of the data
};
static_assert(sizeof(TAIBrainHeader) == 48);

static constexpr i32 MAX_VARIABLES = 32; // the facts about variables have storage for this many arguments

// The result is false every time, so that callers can report and give up in one statement.
template <class... Arguments>
static bool Fail(const char* fmt, Arguments... arguments) {
	gm->Printf(fmt, arguments...);
	return false;
}

// Returns the text for the first broken rule in the order of the table, or null when all hold. The
// signature comes first, so a file of another kind is reported as such and not by its meaningless
// counts.
static const char* FindHeaderFault(const TAIBrainHeader& header) {
	const struct {
		bool holds;
		const char* fault;
	} rules[] = {
		{memcmp(header.signature, "VELKARSTRIDE", sizeof header.signature) == 0, "bad signature"},
		{header.majorVersion == 4, "bad major version"},
		{header.minorVersion == 4, "bad minor version"},
		{header.descriptionSize >= 0, "bad description size"},
		{header.templateCount >= 1, "bad templates count"},
		{header.conditionCount >= 1, "bad conditions count"},
		{header.templateGroupCount >= 1, "bad template groups count"},
		{header.monsterTypeCount >= 1, "bad template monster types count"},
		{header.variableCount >= 0 && header.variableCount <= MAX_VARIABLES, "incorrect variables count"},
		{header.metaMonsterTypeCount >= 0, "bad meta monster types count"},
	};
	const auto* broken = std::find_if(std::begin(rules), std::end(rules), [](const auto& rule) { return !rule.holds; });
	return broken == std::end(rules) ? nullptr : broken->fault;
}

static u32 GetCRC(std::string_view data) {
	CCrc32 crc;
	u32 value = 0xFFFFFFFF;
	crc.InitTable();
	crc.Update(data.data(), i32(data.size()), value);
	return ~value;
}

// A file that can't be read or has a faulty header leaves the loaded brain in place, because those
// checks come before Release.
bool CTAIBrain::Load(const char* fileName) {
	i32 length;
	const TextPtr file = LoadTextFile(fileName, TAG_LOADING, &length);
	if (!file) {
		return Fail("TAI brain load error: file not found or locked");
	}
	TAIBrainHeader header;
	// Besides guarding the copy, this keeps the subtraction of the header size below from wrapping
	// around.
	if (length < i32(sizeof header)) {
		return Fail("TAI brain load error: load header failed");
	}
	memcpy(&header, file.get(), sizeof header);
	if (const char* fault = FindHeaderFault(header)) {
		return Fail("TAI brain header error: %s", fault);
	}

	// From here on the old brain is deleted, even if loading fails.
	Release();
	std::string_view data(file.get() + sizeof header, size_t(length) - sizeof header);
	// The size is known not to be negative, so the cast keeps its value. A file of 100 bytes has
	// 52 after the header, and a description of 60 fails here.
	if (size_t(header.descriptionSize) > data.size()) {
		return Fail("TAI brain load error: read description failed");
	}
	data.remove_prefix(size_t(header.descriptionSize));
	if (data.empty()) {
		return Fail("TAI brain load error: read buffer failed");
	}
	// The sum covers neither header nor description, so editing the description alone leaves it
	// valid.
	if (GetCRC(data) != header.crc) {
		return Fail("TAI brain load error: CRC is bad");
	}
	if (!LoadRecords(header, data)) {
		Release();
		return false;
	}
	// Set only after all records are read, so it stays 0 for an empty brain.
	m_dwBrainCRC = header.crc;
	// The result is kept for the end instead of returned at once: a brain with some disabled
	// templates is still used, and needs the two calls below.
	const bool templatesAreSound = CheckTemplates();
	InitParamValuePools();
	RebindMasters();
	return templatesAreSound;
}

// Load can call this twice, before reading and again after bad records, so it must also work on an
// empty or half-filled brain. The count of meta monster types goes back to its initial 1, not to
// 0.
void CTAIBrain::Release() {
	ReleaseMasterHandles();
	TermParamValuePools();
	m_TemplateGroups.Free();
	m_Templates.Free();
	m_Conditions.Free();
	m_MonsterTypes.Free();
	m_Variables.Free();
	m_MonsterTypeNames.Clear();
	m_MetaMonsterTypeNames.Clear();
	m_VariableNames.Clear();
	m_nMetaMonsterTypes = 1;
	m_dwBrainCRC = 0;
}

// Goes from the type to its group number and from there to the group; either may be missing. The
// pointer leads into the brain's own array, so it is good only until the next Release or Load.
const TAITemplateGroup* CTAIBrain::FindTemplateGroup(i32 monsterType) const {
	if (!m_MonsterTypes.Has(monsterType)) {
		return nullptr;
	}
	const i32 group = m_MonsterTypes[monsterType].templateGroup;
	return m_TemplateGroups.Has(group) ? &m_TemplateGroups[group] : nullptr;
}

const TAIVariable* CTAIBrain::FindVariable(const char* name) const {
	const i32 index = i32(m_VariableNames.Find(name, -1));
	return m_Variables.Has(index) ? &m_Variables[index] : nullptr;
}

// --- The records ---

template <class Record>
static bool LoadEach(TTaggedArray<Record>& records, CBrainReader& reader, const char* kind) {
	for (i32 i = 0; i < records.GetCount(); i++) {
		if (!records[i].Load(reader)) {
			return Fail("TAI brain load error: load %s %d failed", kind, i);
		}
	}
	return true;
}

// The counts of monster types and meta monster types must be in place before templates are read,
// since the programs in templates are checked against them.
bool CTAIBrain::LoadRecords(const TAIBrainHeader& header, std::string_view data) {
	CBrainReader reader(*this, data.data(), i32(data.size()));
	m_nMetaMonsterTypes = header.metaMonsterTypeCount;
	if (!LoadMetaMonsterTypes(reader)) {
		return false;
	}
	// The sizes are those of the smallest records.
	if (!reader.Allocate(m_Conditions, header.conditionCount, 28)) {
		return Fail("TAI brain header error: bad conditions count");
	}
	if (!reader.Allocate(m_Templates, header.templateCount, 64)) {
		return Fail("TAI brain header error: bad templates count");
	}
	if (!reader.Allocate(m_TemplateGroups, header.templateGroupCount, 12)) {
		return Fail("TAI brain header error: bad template groups count");
	}
	// One more place than the file has types, for the scripted one: 5 types in the file give 6
	// places, with the scripted type at 5. The sum is made in 64 bits, as it could overflow 32.
	if (!reader.Allocate(m_MonsterTypes, i64(header.monsterTypeCount) + 1, 24)) {
		return Fail("TAI brain header error: bad template monster types count");
	}
	if (!reader.Allocate(m_Variables, header.variableCount, 20)) {
		return Fail("TAI brain header error: incorrect variables count");
	}
	// This is the order of the records in the file, and the first failure ends the reading.
	return LoadConditions(reader) && LoadEach(m_Templates, reader, "template") && LoadEach(m_TemplateGroups, reader, "template group") &&
	       LoadMonsterTypes(reader) && LoadVariables(reader);
}

// These have nothing but names.
bool CTAIBrain::LoadMetaMonsterTypes(CBrainReader& reader) {
	for (i32 i = 0; i < m_nMetaMonsterTypes; i++) {
		u8 length;
		COwnedText name;
		if (!reader.ReadTag("MMT") || !reader.Read(length)) {
			return false;
		}
		if (length == 0) {
			return Fail("TAI brain load error: Meta monster type name size is null");
		}
		if (!reader.ReadText(name, length)) {
			return false;
		}
		if (m_MetaMonsterTypeNames.Find(name.Text(), -1) != -1) {
			return Fail("TAI brain load error: Detect duplicate meta monster type name");
		}
		m_MetaMonsterTypeNames.Insert(name.Text(), i);
	}
	return true;
}

bool CTAIBrain::LoadConditions(CBrainReader& reader) {
	if (!LoadEach(m_Conditions, reader, "condition")) {
		return false;
	}
	// Only now can references be followed, since a condition may refer to a later one. This finds
	// conditions that lead back to themselves.
	for (i32 i = 0; i < m_Conditions.GetCount(); i++) {
		if (!IsBounded(m_Conditions[i])) {
			return Fail("TAI brain load error: load condition %d failed", i);
		}
	}
	return true;
}

bool CTAIBrain::LoadMonsterTypes(CBrainReader& reader) {
	// The scripted type isn't in the file. Its name is entered first, so a type from the file that
	// has the same name is refused as a duplicate.
	const i32 scripted = GetScriptedType();
	m_MonsterTypes[scripted].MakeScripted();
	m_MonsterTypeNames.Insert(m_MonsterTypes[scripted].name.Text(), scripted);
	for (i32 i = 0; i < scripted; i++) {
		if (!m_MonsterTypes[i].Load(reader)) {
			return Fail("TAI brain load error: load monster type %d failed", i);
		}
		const char* name = m_MonsterTypes[i].name.Text();
		if (FindMonsterType(name) != -1) {
			return Fail("TAI brain load error: detected duplicate monster type name: %s;   id: %d", name, i);
		}
		m_MonsterTypeNames.Insert(name, i);
	}
	return true;
}

bool CTAIBrain::LoadVariables(CBrainReader& reader) {
	for (i32 i = 0; i < m_Variables.GetCount(); i++) {
		if (!m_Variables[i].Load(reader)) {
			return Fail("TAI brain load error: load TAI variable %d failed", i);
		}
		const char* name = m_Variables[i].name.Text();
		// Must come before the insertion, or each variable would find itself.
		if (FindVariable(name)) {
			return Fail("TAI brain load error: detected duplicate variable name: %s;   id: %d", name, i);
		}
		m_VariableNames.Insert(name, i);
	}
	return true;
}

bool CTAIBrain::CheckTemplates() {
	bool areSound = true;
	for (TAITemplate& plan : m_Templates) {
		if (!plan.Check(*this)) {
			// The template keeps its place in the array, so the numbers by which others refer to
			// templates stay right. The loop goes on, to report each broken one.
			plan.flags |= TAITemplate::Disabled;
			areSound = Fail("TAI brain load error: check template %s failed", plan.name.Text());
		}
	}
	return areSound;
}
