// One rigid part that the physics editor builds from shapes.
#pragma once

#include "engine/math/matrix.h"
#include "game/editors/physics/physic_editor_pool.h"
#include "game/physics/objects/physic_geom_record.h"

class CExportFile;
class CFileWriter;
class CPhysicEditor;
class IScreenText;
class PhysicCompositeScript;
class PhysicSystemBody;

// A shape, in the frame of its body. The sizes are those of physics files. No value has bounds: what is typed
// too far is typed back.
struct PhysicEditorItem {
	QVec3 position;
	QEuler angles;
	f32 sizes[3] = {100, 100, 100};
	PhysicShapeKind kind = PSH_BOX;
	f32 mass = 1;
	bool marked = false; // edited together with others
	bool disabled = false;
	bool noncapsulable = false;
	TShortString name;
};

// A box's edges.
void SetSizes(PhysicEditorItem& box, const QVec3& sizes);
// Angles in a frame, as they are outside of it.
QEuler GetAnglesOutside(const QEuler& angles, const QMatrix4& frame);

class CPhysicEditorBody {
public:
	static constexpr i32 MOST_ITEMS = 64;

	CPhysicEditorBody();

	// --- Shapes
	// A box, or -1 when there is no room for it.
	i32 NewItem() { return items.Allocate(); }
	void FreeItem(i32 index);
	// Without shapes at the origin. Names and settings stay.
	void Reset();
	void SetFromBox(const QVec3& sizes, const QMatrix4& place);
	// A shape that stands in the world; false when there is no room for it.
	bool AddWorldItem(const PhysicEditorItem& item, const char* newName);
	// Gives the editor's selected body a copy; false when that has no room for it, or there is none.
	bool TransferItem(i32 index, CPhysicEditor& editor) const;

	// --- Place and mass
	void SetPlacement(const QVec3& position, const QEuler& angles);
	void GetPlacement(QVec3& position, QEuler& angles) const;
	// Computes mass and centre of mass anew.
	void UpdateMass();
	// Counts the shapes that are edited together, and finds their middle.
	i32 UpdateCentroid();
	// Puts the origin of the model at the centre of mass.
	void AdjustModel();

	// --- Files
	// Takes the shapes of a file; more than it has room for are left out, with a warning.
	void LoadFromComposite(const char* name, const PhysicCompositeScript& shapes);
	// A box for each bone of a skeleton.
	void LoadBones(CExportFile& file);
	// Places the body as a part of a system and takes its settings, but neither shapes nor parent.
	void LoadFromSystem(const PhysicSystemBody& part);
	// False, after a message, while the body's file has shapes that the body lacks: they would be lost.
	bool MayWriteCph() const;
	// Writes the shapes to the body's own file. A new name becomes that of the file.
	bool SaveCph(const char* newName);
	// The same text, each line behind the prefix.
	void WriteCph(CFileWriter& file, const char* prefix) const;

	// --- Each frame
	// What the keys do to the shapes, or to the whole body while no shape is chosen.
	void EditFrame(CPhysicEditor& editor);
	// The current body shows more, and its values while bodies are edited.
	void Draw(bool isCurrent, bool isBodyMode) const;

	bool ground = false;
	bool gradualcollapse = true;
	bool ishead = false;
	bool isbody = false;
	i32 parent = -1; // place in the editor's table
	f32 overforce = 5000;
	TPhysicEditorPool<PhysicEditorItem, MOST_ITEMS> items;
	i32 currentItem = -1;
	QVec3 centreOfMass; // in the world
	QMatrix4 matrix = IDENTITY_MATRIX;
	f32 mass = 0;          // of all shapes
	f32 fileMass = 1;      // that the file gives to objects made from it
	TShortString fileName; // without extension
	bool isWhole = true;   // all shapes of the file are here
	TShortString mifName;
	TShortString name;
	i32 markedCount = 0; // shapes that are marked or current, as of the last edit
	QVec3 centroid;      // of these, in the body's frame
	QVec3 modelOffset;
	i32 number = -1; // in the system that was saved last

private:
	bool IsEdited(i32 item) const { return item == currentItem || items.Get(item)->marked; }
	void AddItemByKey();
	void DuplicateItems();
	void EditItem(i32 index, CPhysicEditor& editor);
	void TurnItem(PhysicEditorItem& item) const;
	void RotateBody();
	void MoveModelOffset();
	void MoveBody();
	void CentreItems();
	void SelectKeys();

	void DrawItems(bool isCurrent, bool isBodyMode) const;
	void DrawAxes() const;
	void PrintValues(IScreenText& text) const;
};
