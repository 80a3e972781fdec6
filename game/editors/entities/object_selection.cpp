// The objects that commands act on: the current one, and the selected group.
#include <cstring>

#include "engine/game_import.h"
#include "engine/render.h"
#include "game/core/game_cvars.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"

CFakeObject* CEntityEditor::GetCurrent() const {
	return GetEditedObject(m_Current.Get());
}

CFakeObject* CEntityEditor::GetHovered() const {
	return GetEditedObject(m_Hovered.Get());
}

void CEntityEditor::SetCurrent(CFakeObject* object) {
	if (CFakeObject* previous = GetCurrent()) {
		previous->m_bCurrent = false;
	}
	if (object) {
		object->m_bCurrent = true;
	}
	m_Current = TEntityRef(object);
}

void CEntityEditor::SetCurEntity(bool first) {
	static constexpr i32 KEY_SHIFT = 0x2A;
	CFakeObject* hovered = GetHovered();
	if (!hovered) {
		return;
	}
	if (!first) {
		SetCurrent(hovered == GetCurrent() ? nullptr : hovered);
		return;
	}
	const bool wasSelected = hovered->m_bSelected;
	if (!gm->pInput || !gm->pInput->IsKeyDown(KEY_SHIFT)) {
		SelectEntities();
	}
	hovered->m_bSelected = !wasSelected;
}

void CEntityEditor::SelectEntityByName(const char* name) {
	CEntity* entity = g_pEM->FindEntityByName(name);
	if (!entity) {
		gm->Printf("CEntityEditor: can't find entity '%s'", name);
	} else if (!(entity->m_dwState & ESB_FROM_SCRIPT)) {
		return;
	} else if (!(entity->m_dwType & u32(game_debugentitiesfilter.Int()))) {
		gm->Printf("CEntityEditor: entity '%s' exist, but isn't shown", name);
	} else if (CFakeObject* object = GetEditedObject(entity)) {
		SetCurrent(object);
	}
}

void CEntityEditor::SelectEntities() {
	ForEachEditedObject([](CFakeObject& object) { object.m_bSelected = false; });
}

void CEntityEditor::SetSelEntityName(const char* name) {
	CFakeObject* current = GetCurrent();
	if (!current) {
		gm->Printf("There is no chosen entity");
		return;
	}
	if (g_pEM->FindEntityByName(name)) {
		gm->Printf("CEntityEditor: The entity with name '%s' already exists", name);
		return;
	}
	current->SetName(name, false);
}

void CEntityEditor::AllowEditorsEntities(const char* keywords) {
	if (!std::strcmp(keywords, "all")) {
		m_dwAllowMask = ET_ANY;
		return;
	}
	CVarsContainer list;
	list.Tokenize(keywords);
	m_dwAllowMask = g_pEM->GetTypeMaskFromList(&list);
}
