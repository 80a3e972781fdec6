// Menus for the current trigger's type and activators, and for the kinds of entities that the debug display shows.
#include <iterator>

#include "engine/game_import.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/menu_texts.h"
#include "game/objects/triggers/trigger.h"

namespace {

struct Kind {
	const char* key;
	const char* name;
	u32 type;
};

} // namespace

static constexpr Kind ACTIVATORS[] = {
	{"A", "actor", ET_ACTOR},
	{"P", "player", ET_PLAYER},
	{"T", "technics", ET_TECHNICS},
	{"J", "projectile", ET_PROJECTILE},
	{"C", "custom", ET_CUSTOM},
	{"S", "simplephysic", ET_SIMPLEPHYSIC},
	{"O", "compositephysic", ET_COMPOSITEPHYSIC},
	{"R", "ragdoll", ET_RAGDOLL},
	{"W", "switch", ET_SWITCH},
};

static constexpr Kind SHOWN_KINDS[] = {
	{nullptr, "actor", ET_ACTOR},
	{nullptr, "dummy", ET_DUMMY},
	{nullptr, "trigger", ET_TRIGGER},
	{nullptr, "piropatron", ET_PIROPATRON},
	{nullptr, "animobject", ET_ANIMOBJECT},
	{nullptr, "player", ET_PLAYER},
	{nullptr, "item", ET_ITEM},
};

static constexpr TTriggerType OFFERED_TYPES[] = {
	TRT_ONCE, TRT_TOGGLE, TRT_DAMAGE, TRT_MANUAL, TRT_MULTIDAMAGE, TRT_MULTI, TRT_HAZARDOUS, TRT_EFFECT,
};

static constexpr intptr_t CHOSEN = 1; // passed to the callbacks with a choice
static constexpr i32 LEFT = 20, TOP = 140;

static void AddItem(MenuTexts& texts, const char* name, bool isSet) {
	texts.Add(nullptr, isSet ? MakeText("\\$FFFF0000$\\%s", name).text : name);
}

// Only triggers have these menus. For other objects the menu is closed.
static bool HasTriggerMenu(const CFakeObject* object) {
	if (object && !(object->m_dwRealType & ET_TRIGGER)) {
		MenuTexts().Show({}, false);
	}
	return object && (object->m_dwRealType & ET_TRIGGER);
}

// --- The trigger's type

void CEntityEditor::SetEntityType() {
	const CFakeObject* current = GetCurrent();
	if (!HasTriggerMenu(current)) {
		return;
	}
	MenuTexts texts;
	for (TTriggerType type : OFFERED_TYPES) {
		AddItem(texts, TRIGGER_TYPES[type].name, type == current->m_nTriggerType);
	}
	texts.Add(nullptr, "Cancel");
	texts.Show({.callback = OnTriggerTypeMenu, .user = CHOSEN, .left = u_menux.Int(), .top = u_menuy.Int()}, false);
}

i32 CEntityEditor::OnTriggerTypeMenu(i32 item, intptr_t action) {
	CFakeObject* current = g_pEntityEditor ? g_pEntityEditor->GetCurrent() : nullptr;
	if (current && action == CHOSEN && item >= 0 && item < i32(std::size(OFFERED_TYPES))) {
		current->m_nTriggerType = OFFERED_TYPES[item];
	}
	return 1;
}

// --- Who activates the trigger. The menu opens again after each choice, so that several can be made

void CEntityEditor::SetEntityFlag() {
	const CFakeObject* current = GetCurrent();
	if (!HasTriggerMenu(current)) {
		return;
	}
	MenuTexts texts;
	for (const Kind& kind : ACTIVATORS) {
		texts.AddFlag(kind.key, kind.name, current->m_dwObjectMask & kind.type, "%s: \\$FFFF0000$\\%s");
	}
	texts.Add("ESCAPE", "ESC: Cancel");
	texts.Show({.callback = OnActivatorsMenu, .user = CHOSEN, .left = LEFT, .top = TOP}, true);
}

i32 CEntityEditor::OnActivatorsMenu(i32 item, intptr_t action) {
	CFakeObject* current = g_pEntityEditor ? g_pEntityEditor->GetCurrent() : nullptr;
	if (current && item >= 0 && item < i32(std::size(ACTIVATORS))) {
		current->m_dwObjectMask ^= action == CHOSEN ? ACTIVATORS[item].type : 0;
		g_pEntityEditor->SetEntityFlag();
	}
	return 1;
}

// --- What the debug display shows

void CEntityEditor::SetEntitiesFilter() {
	MenuTexts texts;
	for (const Kind& kind : SHOWN_KINDS) {
		AddItem(texts, kind.name, u32(game_debugentitiesfilter.Int()) & kind.type);
	}
	texts.Add(nullptr, "Cancel");
	texts.Show({.callback = OnFilterMenu, .user = CHOSEN, .left = LEFT, .top = TOP}, false);
}

i32 CEntityEditor::OnFilterMenu(i32 item, intptr_t action) {
	CVarRecord* filter = game_debugentitiesfilter.Record();
	if (g_pEntityEditor && filter && item >= 0 && item < i32(std::size(SHOWN_KINDS))) {
		const u32 toggled = action == CHOSEN ? SHOWN_KINDS[item].type : 0;
		filter->SetInt(i32(u32(filter->integer) ^ toggled));
		g_pEntityEditor->SetEntitiesFilter();
	}
	return 1;
}
