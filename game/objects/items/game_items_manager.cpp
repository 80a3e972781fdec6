#include "game/objects/items/game_items_manager.h"

#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/render.h"
#include "engine/resources.h"
#include "game/core/text/struct_parser.h"
#include "game/core/text/text_file.h"

CGameItemsMgr* g_pItemsMgr = nullptr;

static constexpr char FILE_NAME[] = "scripts/items.imgr";

namespace {

struct ItemRecord final : CStructParser {
	std::vector<TStructField> GetTemplate() override {
		return {
			MakeField("name", info.name, REQUIRED),
			MakeField("comment", info.comment),
			MakeField("fixed_hud_slot_name", info.fixedHudSlotName),
			MakeField("hud_image", info.hudImage),
			MakeField("hud_image_active", info.hudImageActive),
			MakeField("sound", info.sound),
			MakeField("can_activate", info.canActivate),
		};
	}
	CStructParser* ElementAt(i32 index) override { return this + index; }

	GameItemInfo info{};
};

// The whole file: items { { name "..." ... } ... }
struct ItemsScript final : CStructParser {
	~ItemsScript() override { FreeStructs(items, count); }

	std::vector<TStructField> GetTemplate() override { return {MakeArrayField("items", items, count, TAG_LOADING)}; }
	CStructParser* ElementAt(i32 index) override { return this + index; }

	ItemRecord* items = nullptr;
	i32 count = 0;
};

} // namespace

CGameItemsMgr::~CGameItemsMgr() {
	for (i32 i = 0; gm->pRender && i < m_nItems; i++) {
		for (const i32 image : {m_Items[i].hudImageHandle, m_Items[i].hudImageActiveHandle}) {
			if (image != -1) {
				gm->pRender->ReleaseTexture(image);
			}
		}
	}
}

const GameItemInfo* CGameItemsMgr::FindByName(const char* name) {
	const GameItemInfo* end = m_Items + m_nItems;
	const GameItemInfo* found =
		std::find_if(m_Items, m_Items + m_nItems, [name](const GameItemInfo& item) { return name && !strcmp(item.name.text, name); });
	return found == end ? nullptr : found;
}

// A player's set of items has a bit for each number. The items' own numbers come first, followed by the numbers for active
// items, so that they never overlap.
void CGameItemsMgr::Load() {
	const TextPtr text = LoadTextFile(FILE_NAME, TAG_LOADING);
	if (!text) {
		gm->Printf("ERROR !\tScript with information about game items not found.");
		gm->Warning(0, "ERROR !, failure to load game items script, \"%s\"", FILE_NAME);
		return;
	}
	gm->Printf("Information about game items loaded.");
	ItemsScript script;
	try {
		script.Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->Printf("Parse GameItems script error, type %s; keyword %s", error.GetName(), error.GetDetail());
		gm->Warning(0, "ERROR !, failure to parse game items script");
		return;
	}
	gm->Printf("Game Items Script parsed ok");
	m_nItems = std::min(script.count, CAPACITY);
	i32 activeNumber = m_nItems;
	for (i32 i = 0; i < m_nItems; i++) {
		GameItemInfo& item = m_Items[i] = script.items[i].info;
		item.number = i;
		item.activeNumber = item.canActivate ? activeNumber++ : -1;
		item.hudImageHandle = item.hudImageActiveHandle = item.soundId = -1;
	}
}

void CGameItemsMgr::RegisterResources() {
	const auto loadImage = [](const TShortString& image, i32& handle) {
		if (gm->pRender && !image.IsEmpty() && handle == -1) {
			handle = gm->pRender->LoadTexture(image.text);
		}
	};
	for (i32 i = 0; i < m_nItems; i++) {
		GameItemInfo& item = m_Items[i];
		loadImage(item.hudImage, item.hudImageHandle);
		loadImage(item.hudImageActive, item.hudImageActiveHandle);
		if (!item.sound.IsEmpty()) {
			item.soundId = gm->pSound->RegisterSoundName(item.sound.text);
		}
	}
	m_bRegistered = true;
}
