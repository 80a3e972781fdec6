#include "game/editors/entities/entity_editor.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/render.h"
#include "game/ai/tai_debugger.h"
#include "game/core/events/event.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/editors/entities/edited_objects.h"
#include "game/effects/effects_manager.h"
#include "game/objects/triggers/trigger.h"

CEntityEditor* g_pEntityEditor = nullptr;

FOR_EACH_ENTITY_EDITOR_CVAR(DEFINE_CONSOLE_VAR)

void RegisterEntityEditorVars() {
	FOR_EACH_ENTITY_EDITOR_CVAR(REGISTER_CONSOLE_VAR)
}

// --- Open and closed

bool CreateEntityEditor() {
	if (g_pTAIDebugger && !g_pEntityEditor) {
		g_pEntityEditor = MakeObject<CEntityEditor>(TAG_LEVEL);
		return g_pEntityEditor != nullptr;
	}
	return false;
}

bool DeleteEntityEditor() {
	const bool isOpen = g_pEntityEditor;
	DeleteObject(g_pEntityEditor);
	return isOpen;
}

CEntityEditor::CEntityEditor() {
	if (gm->pRender) {
		m_nMarkTexture = gm->pRender->LoadTexture("textures\\system\\mark");
		m_nSecondTexture = gm->pRender->LoadTexture("textures\\system\\second");
	}
}

CEntityEditor::~CEntityEditor() {
	if (m_nMode != EEM_SELECT) {
		gm->EndEditorInput(); // otherwise the player would never get his mouse back
	}
}

// --- Taking away

void CEntityEditor::DeleteEntity(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	if (!entity || !((entity->m_dwState & ESB_FROM_SCRIPT) || entity->m_dwType == ET_RAGDOLL)) {
		return;
	}
	if (entity->m_dwType & (ET_ACTOR | ET_ITEM | ET_PHYSICITEM)) {
		if (entity->m_dwType != ET_ACTOR) {
			entity->m_dwState &= ~ESB_FROM_SCRIPT; // items return to their pool, and come out of it for others
		}
		entity->Post(NewEvent(ET_Delete));
	} else {
		entity->Delete();
		entity->SetName(nullptr, false); // it still exists for a while, but its name is free
	}
	SetCurrent(nullptr);
}

void CEntityEditor::DeleteAllEntities() {
	for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
		DeleteEntity(index);
	}
}

// --- Settings of the current object

void CEntityEditor::EditEntityParameters(EntityEditorMode mode) {
	const bool hadMouse = m_nMode != EEM_SELECT;
	m_nMode = mode == m_nMode ? EEM_SELECT : mode;
	if (m_nMode == EEM_SELECT) {
		gm->EndEditorInput();
	} else if (!hadMouse) {
		gm->BeginEditorInput();
	}
}

void CEntityEditor::SetEntityParam(const char* name, f32 value) {
	CFakeObject* current = GetCurrent();
	if (!current || current->m_dwRealType != ET_PIROPATRON) {
		return;
	}
	if (!std::strcmp(name, "damage")) {
		current->m_fDamage = value;
	} else if (!std::strcmp(name, "force")) {
		current->m_fForce = value;
	}
}

void CEntityEditor::EntitiesInfo() const {
	CFakeObject* current = GetCurrent();
	if (!current || !g_developer) {
		return;
	}
	const QVec3& at = current->origin;
	const QEuler& turned = current->angles;
	gm->Printf("=============== %s Info ==============", current->GetPrintName());
	if (current->m_dwRealType == ET_PIROPATRON) {
		gm->Printf("Origin (%.2f, %.2f, %.2f)", f64(at.x), f64(at.y), f64(at.z));
		gm->Printf("Room '%s'", current->GetRoomName());
		gm->Printf("Euler (%.2f, %.2f, %.2f)", f64(turned.elevation), f64(turned.heading), f64(turned.roll));
		gm->Printf("Push force %.1f", f64(current->m_fForce));
		gm->Printf("Damage %.2f", f64(current->m_fDamage));
		gm->Printf("Effect '%s'", current->GetEffectName());
	} else if (current->m_dwRealType == ET_TRIGGER) {
		gm->Printf("Type '%s'", current->GetTriggerTypeName());
		gm->Printf("Origin (%.2f, %.2f, %.2f)", f64(at.x), f64(at.y), f64(at.z));
		gm->Printf("Room '%s'", current->GetRoomName());
		gm->Printf("Damage '%.3f'", f64(current->m_fDamage));
	} else {
		gm->Printf("Unknown entity");
	}
}
