// Places and arranges a level's scripted objects while the level runs.
//
// A designer walks through the level. Placeholders represent the objects that its object script would spawn. He adds,
// picks, moves and changes them with console commands, the mouse and menus. Finally they are written back as that script,
// and the next start of the level makes real objects from it:
//     new_objects        added and copied ones      object_script   written and loaded
//     object_selection   chosen and named           spawn_calls     real objects as a script of another form
//     object_overlay     seen and aimed at          undo_store      undo and redo
//     object_mouse       moved, turned and sized    object_menus    menus of their kinds
#pragma once

#include <string>
#include <vector>

#include "game/core/console_var.h"
#include "game/core/moment.h"
#include "game/editors/entities/undo_store.h"
#include "game/entities/entity_types.h"

class CFakeObject;

// What the mouse does with the current object.
enum EntityEditorMode : i32 {
	EEM_ROTATE,
	EEM_MOVE,
	EEM_RESIZE,
	EEM_SELECT // nothing: it belongs to the player
};

// A placeholder in the store of CopyEntities.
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
	QVec3 offset; // from the centre of the group
};

// The level is being edited as long as it exists as g_pEntityEditor: scripts stand still, and spawn scripts make
// placeholders.
//
// The designer is the entity that all developers' commands refer to.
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
	// Deletes an entity that a script has made, or a ragdoll, but nothing else. Afterwards no object is current.
	void DeleteEntity(i32 index);
	void DeleteAllEntities();
	// Moves the current object, or otherwise the nearest one, to the designer.
	void MoveEntity(CEntity& designer);
	void CopyEntities();
	void PasteEntities();
	void Undo() { m_UndoStore.Undo(); }
	void Redo() { m_UndoStore.Redo(); }

	// --- Selection. Commands act on the current object, or on the selected group ---
	CFakeObject* GetCurrent() const; // or null
	CFakeObject* GetHovered() const; // the object that the designer aimed at when the editor was last drawn, or null
	// Selects the hovered object when first is set: alone, or with Shift in addition to others. Otherwise makes it the
	// current one, or no longer.
	void SetCurEntity(bool first);
	void SelectEntityByName(const char* name);
	// Unselects everything. Works without an editor.
	static void SelectEntities();
	void SetSelEntityName(const char* name);
	// The kinds that can be aimed at: "all" or their keywords.
	void AllowEditorsEntities(const char* keywords);

	// --- Settings of the current object ---
	// Choosing the same mode again returns the mouse to the player.
	void EditEntityParameters(EntityEditorMode mode);
	void SetEntityParam(const char* name, f32 value);
	void EntitiesInfo() const;
	// These open menus.
	void SetEntityType();
	void SetEntityFlag();
	void SetEntitiesFilter();

	// --- Scripts. Without a path it is the level's own object script ---
	void SaveEntities(const char* path);
	// Runs the script once the removed objects are gone.
	void LoadEntities(const char* path);
	// Writes the real objects instead, for the host's tools.
	void WriteSpawnCalls(const char* path);
	static std::string ObjFilePath();

	// Called in each rendered frame.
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

	i32 m_nMarkTexture = -1;   // texture over selected objects
	i32 m_nSecondTexture = -1; // texture over the current one
	TEntityRef m_Current;
	TEntityRef m_Hovered;
	bool m_bPendingLoad = false;
	bool m_bHasLoaded = false;   // until then the level's objects are gone, but there are no placeholders yet
	TMoment m_dwPendingLoadTime; // when loading was requested
	std::string m_sPendingLoadPath;
	std::vector<TEntityCopy> m_Copies;
	u32 m_dwAllowMask = ET_ANY;
};

extern CEntityEditor* g_pEntityEditor;

// Shows the lines of the animation frames that the entity has just passed.
void DrawEntityAnimationEvents(const CEntity& entity);

// False when there is no AI debugger, or when an editor is open already.
bool CreateEntityEditor();
// False when there was none.
bool DeleteEntityEditor();

#define FOR_EACH_ENTITY_EDITOR_CVAR(X) \
	X(ee_defaultactormifname, String, "UNKNOWN", 0xA10) /* model of new actors, and of the node editor's marker */ \
	X(ee_defaultitemmifname, String, "UNKNOWN", 0xA10)  /* model of new items */

FOR_EACH_ENTITY_EDITOR_CVAR(DECLARE_CONSOLE_VAR)
void RegisterEntityEditorVars();
