// Places and arranges a level's scripted objects while the level runs.
//
// A designer walks through the level. Instead of the objects that its object script spawns there are placeholders, which
// he adds, picks, moves and sets by console commands, the mouse and menus. In the end they are written back as that
// script, and the next start of the level makes real objects of them:
//     new_objects        added and copied ones      object_script   written and loaded
//     object_selection   chosen and named           spawn_calls     real objects as a script of another form
//     object_overlay     seen and aimed at          undo_store      what can be taken back
//     object_mouse       moved, turned and sized    object_menus    menus of their kinds
#pragma once

#include <string>
#include <vector>

#include "game/core/console_var.h"
#include "game/editors/entities/undo_store.h"
#include "game/entities/entity_types.h"

class CFakeObject;

// What the mouse does with the current object.
enum EntityEditorMode : i32 {
	EEM_ROTATE,
	EEM_MOVE,
	EEM_RESIZE,
	EEM_SELECT // nothing: it is the player's
};

// A placeholder as CopyEntities keeps it.
struct TEntityCopy {
	u32 realType;
	u32 state; // ESB_ bits
	QEuler angles;
	BBox localBox;
	std::string name;
	i32 triggerType;
	i32 effect;
	u32 activators;
	f32 damage;
	f32 force;
	std::string animation;
	std::string model;
	std::string settings;
	QVec3 offset; // from the middle of the group
};

// Its existence, g_pEntityEditor, is the edit mode: scripts then stand still, and spawn scripts make
// placeholders.
//
// The designer's place is that of the entity on which all developers' commands act.
class CEntityEditor {
public:
	static constexpr size_t MAX_COPIES = 40;

	CEntityEditor();
	~CEntityEditor();
	CEntityEditor(const CEntityEditor&) = delete;
	CEntityEditor& operator=(const CEntityEditor&) = delete;

	// --- Objects ---
	// The option "spawnpos" shows a model, and "weapon" puts an item into a box.
	void AddEntity(const char* typeKeyword, const char* option);
	// Takes away what a script has brought, or a ragdoll; nothing else. No object is the current one then.
	void DeleteEntity(i32 index);
	void DeleteAllEntities();
	// Takes the current object, or else the nearest, to the designer.
	void MoveEntity(CEntity& designer);
	void CopyEntities();
	void PasteEntities();
	void Undo() { m_UndoStore.Undo(); }
	void Redo() { m_UndoStore.Redo(); }

	// --- Choosing. Commands act on the one current object, or on the selected group ---
	CFakeObject* GetCurrent() const; // or null
	CFakeObject* GetHovered() const; // what the designer aimed at when the editor was last drawn, or null
	// Of the hovered object: first selects it, alone or with Shift held; not first makes it the current one, or no more.
	void SetCurEntity(bool first);
	void SelectEntityByName(const char* name);
	// Leaves none selected; works without an editor.
	static void SelectEntities();
	void SetSelEntityName(const char* name);
	// Kinds that can be aimed at: "all" or their keywords.
	void AllowEditorsEntities(const char* keywords);

	// --- Settings of the current object ---
	// The same mode again gives the mouse back to the player.
	void EditEntityParameters(EntityEditorMode mode);
	void SetEntityParam(const char* name, f32 value);
	void EntitiesInfo() const;
	// These open menus.
	void SetEntityType();
	void SetEntityFlag();
	void SetEntitiesFilter();

	// --- Scripts. Without a path it is the level's own object script ---
	void SaveEntities(const char* path);
	// The script runs when the removed objects are gone.
	void LoadEntities(const char* path);
	// Writes the real objects instead: for the host's tools.
	void WriteSpawnCalls(const char* path);
	static std::string ObjFilePath();

	// Each rendered frame.
	void Draw();

	EntityEditorMode m_nMode = EEM_SELECT;
	CUndoStore m_UndoStore;

private:
	static constexpr i32 FILE_WARNING = 0x30; // category

	void SetCurrent(CFakeObject* object);
	void DrawCurrent(CFakeObject& current, const CEntity& designer) const;
	void UpdateEditing();
	void RunPendingLoad();
	void WriteScript(const std::string& path, const std::string& script) const;

	static i32 OnTriggerTypeMenu(i32 item, intptr_t action);
	static i32 OnActivatorsMenu(i32 item, intptr_t action);
	static i32 OnFilterMenu(i32 item, intptr_t action);

	i32 m_nMarkTexture = -1;   // over selected objects
	i32 m_nSecondTexture = -1; // over the current one
	TEntityRef m_Current;
	TEntityRef m_Hovered;
	bool m_bPendingLoad = false;
	bool m_bHasLoaded = false;   // before that, the level's objects are gone and no placeholders stand for them
	u32 m_dwPendingLoadTime = 0; // game clock when it was asked for
	std::string m_sPendingLoadPath;
	std::vector<TEntityCopy> m_Copies;
	u32 m_dwAllowMask = ET_ANY;
};

extern CEntityEditor* g_pEntityEditor;

// The lines of the animation frames that the entity has just passed, on the screen.
void DrawEntityAnimationEvents(const CEntity& entity);

// False when the AI debugger isn't there, or an editor is.
bool CreateEntityEditor();
// False when there was none.
bool DeleteEntityEditor();

#define FOR_EACH_ENTITY_EDITOR_CVAR(X) \
	X(ee_defaultactormifname, String, "UNKNOWN", 0xA10) /* model of new actors, and of the node editor's marker */ \
	X(ee_defaultitemmifname, String, "UNKNOWN", 0xA10)  /* model of new items */

FOR_EACH_ENTITY_EDITOR_CVAR(DECLARE_CONSOLE_VAR)
void RegisterEntityEditorVars();
