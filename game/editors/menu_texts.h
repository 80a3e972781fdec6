// The texts of an editor's menu.
#pragma once

#include "engine/popup_menu.h"

class MenuTexts {
public:
	// The key may be null.
	void Add(const char* key, const char* text);
	// Adds key and name, in a colour if the flag is set and the form has one.
	void AddFlag(const char* key, const char* name, bool isSet, const char* setForm);
	// Shows the menu. The host copies the texts. False when it can't show a menu.
	bool Show(PopupMenuRecord menu, bool hasKeys) const;

private:
	static constexpr i32 MOST_ITEMS = 17;

	char texts[MOST_ITEMS][128];
	const char* items[MOST_ITEMS];
	const char* keys[MOST_ITEMS];
	i32 count = 0;
};
