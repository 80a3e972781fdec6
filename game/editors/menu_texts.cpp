#include "game/editors/menu_texts.h"

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/text.h"
#include "game/core/must.h"

void MenuTexts::Add(const char* key, const char* text) {
	MUST(count < MOST_ITEMS);
	if (count >= MOST_ITEMS) {
		return;
	}
	CopyText(texts[count], text);
	items[count] = texts[count];
	keys[count++] = key;
}

void MenuTexts::AddFlag(const char* key, const char* name, bool isSet, const char* setForm) {
	char text[sizeof texts[0]];
	FormatText(text, sizeof text, isSet ? setForm : "%s: %s", key, name);
	Add(key, text);
}

bool MenuTexts::Show(PopupMenuRecord menu, bool hasKeys) const {
	menu.keys = hasKeys ? keys : nullptr;
	menu.items = items;
	menu.count = count;
	IPopupMenu* host = gm->GetHostServices()->pPopupMenu;
	return host && host->Show(&menu);
}
