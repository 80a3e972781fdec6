#include "game/objects/items/items_table.h"

#include <cstring>

#include "engine/event_args.h"
#include "engine/file_system.h"
#include "engine/game_import.h"
#include "engine/level_info.h"
#include "engine/number_text.h"
#include "engine/resources.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/objects/items/item_groups.h"
#include "game/objects/items/item_helpers.h"
#include "game/weapons/weapon_ids.h"

CItemstableMgr* g_pItemstableMgr = nullptr;

static constexpr char COMMON_TABLE[] = "models/itemstable";

void CItemstableMgr::Clear() {
	m_nCount = 0;
	m_Index.Clear();
}

const CItemstableEntry* CItemstableMgr::Find(const char* name) {
	const intptr_t place = name ? m_Index.Find(name, -1) : -1;
	return place == -1 ? nullptr : &m_Entries[place];
}

// Adds an entry, which hides older ones with the same name. Null, with a warning, when the table is full.
CItemstableEntry* CItemstableMgr::Add(const char* name) {
	if (m_nCount == CAPACITY) {
		gm->Warning(0x10, "Too many items in itemstable: '%s' is left out", name);
		return nullptr;
	}
	CItemstableEntry* entry = &m_Entries[m_nCount];
	SetText(entry->name, name);
	m_Index.Insert(entry->name.text, m_nCount++);
	return entry;
}

// --- Weapons

static IWeaponManager* NeedWeaponManager() {
	IWeaponManager* weapons = gm->GetGameExports()->pWeaponManager;
	if (!weapons) {
		gm->Error(2, "No weapon manager !!");
	}
	return weapons;
}

static TShortString GetWeaponItemName(IWeaponManager& weapons, i32 weapon) {
	TShortString name;
	name.length = FormatText(name.text, sizeof name.text, "weapon$%s", weapons.GetWeaponName(weapon));
	return name;
}

void CItemstableMgr::AddWeapon(const char* name, i32 model) {
	if (CItemstableEntry* entry = Add(name)) {
		entry->model = model;
		entry->slotMode = easmItem;
		entry->overforce = 0;
		entry->flags = ITF_ARMOR | ITF_MUTABLE | ITF_WEAPON;
	}
}

void CItemstableMgr::AddWeaponEntry(i32 weapon) {
	IWeaponManager* weapons = NeedWeaponManager();
	if (!weapons) {
		return;
	}
	const TShortString name = GetWeaponItemName(*weapons, weapon);
	if (!Find(name.text)) {
		AddWeapon(name.text, weapons->GetFullModelIndex(weapon));
	}
}

void CItemstableMgr::AddWeapons() {
	IWeaponManager* weapons = NeedWeaponManager();
	for (i32 weapon = 0; weapons && weapon < EWI_TOTAL; weapon++) {
		const i32 model = weapons->GetFullModelIndex(weapon);
		if (model != -1) {
			AddWeapon(GetWeaponItemName(*weapons, weapon).text, model);
		}
	}
}

// --- The file

// The level's own table if there is one, otherwise the common one.
static TPathString ChooseFile(const char* folder) {
	static constexpr size_t LONGEST = 127;
	TPathString file;
	const LevelInfo* level = gm->GetLevelInfo();
	if (level && level->itemsTable[0]) {
		SetText(file, level->itemsTable);
		return file;
	}
	if (!folder || !*folder) {
		SetText(file, COMMON_TABLE);
		return file;
	}
	const auto append = [&file](const char* text) {
		const size_t length = strlen(file.text);
		if (length + strlen(text) < LONGEST) {
			CopyText(file.text + length, sizeof file.text - length, text);
			file.length = i32(strlen(file.text));
		}
	};
	append(folder);
	if (!strchr("\\/", folder[strlen(folder) - 1])) {
		append("/");
	}
	append("itemstable");
	if (g_gamemode.Int() == 2 && level) {
		append("_");
		append(level->scenario);
	}
	if (!gm->pFS->Exists(file.text, 3)) {
		gm->Printf("Can't open %s, in map directory", file.text);
		SetText(file, COMMON_TABLE);
	}
	return file;
}

void CItemstableMgr::Load(const char* folder) {
	Clear();
	ReadFile(ChooseFile(folder).text, nullptr);
	AddWeapons();
}

// The next word of a block; false at its end.
static bool ReadBlockName(CScript& file, TShortString& name) {
	do {
		if (file.AtEnd()) {
			gm->Warning(0x10, "Itemstable %s: a block has no closing brace", file.GetFileName());
			return false;
		}
		file.ReadString(name);
	} while (!strcmp(name.text, "{") || name.IsEmpty());
	return strcmp(name.text, "}") != 0;
}

// NAME "ITEMS"
static void ReadItemGroups(CScript& file) {
	TShortString name;
	while (g_pItemGroupeStorage && ReadBlockName(file, name)) {
		char items[256];
		file.ReadUntil(items, sizeof items, '"');
		CVarsContainer words;
		words.Tokenize(items);
		g_pItemGroupeStorage->CreateGroupe(name.text, words);
	}
}

// A file that is being read, and the one that includes it.
struct CItemstableMgr::OpenFile {
	const char* name;
	const OpenFile* outer;
};

void CItemstableMgr::ReadFile(const char* name, const OpenFile* outer) {
	for (const OpenFile* open = outer; open; open = open->outer) {
		if (EqualNoCase(open->name, name)) {
			gm->Warning(0x10, "Itemstable %s includes itself", name);
			return;
		}
	}
	gm->Printf("Loading itemstable %s...", name);
	CScript file;
	if (!file.LoadFile(name, TAG_LOADING)) {
		gm->Warning(0x10, "Can't open %s, no attached items will be available", name);
		return;
	}
	ReadIncludes(file, {name, outer});
	ReadItems(file);
	if (file.FindKeyword("item_groups", true)) {
		ReadItemGroups(file);
	}
}

void CItemstableMgr::ReadIncludes(CScript& file, const OpenFile& open) {
	TShortString name;
	if (file.FindKeyword("include", true)) {
		while (ReadBlockName(file, name)) {
			ReadFile(name.text, &open);
		}
	}
}

// --- Items

void CItemstableMgr::ReadItems(CScript& file) {
	TShortString name;
	if (file.FindKeyword("items", true)) {
		while (ReadBlockName(file, name)) {
			ReadItem(file, name.text);
		}
	}
}

// The text between the next braces. Controls become blanks, and what doesn't fit into the buffer is dropped.
static void ReadFlagBlock(CScript& file, char* out, size_t size) {
	char c = 0;
	while (c != '{' && !file.ReadBytes(&c, 1)) {
	}
	size_t length = 0;
	while (!file.ReadBytes(&c, 1) && c != '}') {
		if (length + 1 < size) {
			out[length++] = u8(c) < ' ' ? ' ' : c;
		}
	}
	out[length] = 0;
}

static void ReadFlag(CItemstableEntry& entry, const char* word) {
	static constexpr struct {
		const char* word;
		u32 flag;
	} FLAGS[] = {
		{"armor", ITF_ARMOR},     {"dontdrop", ITF_DONTDROP}, {"mutable", ITF_MUTABLE},     {"random", ITF_RANDOM},
		{"hide", ITF_HIDE},       {"rarely", ITF_RARELY},     {"weapon", ITF_WEAPON},       {"onlywounded", ITF_ONLYWOUNDED},
		{"thinhat", ITF_THINHAT}, {"effect", ITF_EFFECT},     {"invisible", ITF_INVISIBLE},
	};
	static constexpr std::string_view OVERFORCE = "overforce:";
	if (std::string_view(word).starts_with(OVERFORCE)) {
		entry.overforce = ParseFloat(word + OVERFORCE.size());
	}
	for (const auto& row : FLAGS) {
		entry.flags |= strcmp(word, row.word) ? 0 : row.flag;
	}
}

// NAME "MODEL" MODE { FLAGS }
void CItemstableMgr::ReadItem(CScript& file, const char* name) {
	TShortString path, mode;
	file.ReadQuoted(path, '"');
	file.ReadString(mode);
	char flagText[1025];
	ReadFlagBlock(file, flagText, sizeof flagText);

	const intptr_t known = m_Index.Find(name, -1);
	CItemstableEntry* entry = known == -1 ? Add(name) : &m_Entries[known];
	if (!entry) {
		return;
	}
	ResName model;
	model.Set(path.text);
	entry->model = gm->pCM->RegisterModel(&model);
	entry->slotMode = GetItemSlotMode(mode.text);
	entry->overforce = game_cfg_default_attach_item_overforce.Float();
	entry->flags = 0;
	CVarsContainer words;
	words.Tokenize(flagText);
	for (i32 i = 0; i < words.count; i++) {
		ReadFlag(*entry, words.GetString(i));
	}
}
