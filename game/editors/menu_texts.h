// The texts of a menu that an editor shows.
#pragma once

#include "engine/popup_menu.h"

class MenuTexts {
public:
	// The key may be null.
	void Add(const char* key, const char* text);
	// Key and name, with a colour where the form for flags that are set has one.
	void AddFlag(const char* key, const char* name, bool isSet, const char* setForm);
	// False when the host shows no menu. It copies the texts.
	bool Show(PopupMenuRecord menu, bool hasKeys) const;

private:
	static constexpr i32 MOST_ITEMS = 17;

	char texts[MOST_ITEMS][128];
	const char* items[MOST_ITEMS];
	const char* keys[MOST_ITEMS];
	i32 count = 0;
};
