// A rigid part, which the physics editor builds from shapes.
#pragma once

#include "engine/math/matrix.h"
#include "game/core/index_list.h"
#include "game/physics/objects/physic_geom_record.h"

class CExportFile;
class CFileWriter;
class CPhysicEditor;
class IScreenText;
class PhysicCompositeScript;
class PhysicSystemBody;

// A shape, in the frame of its body. Its sizes are those of physics files. Values have no limits, because the user can
// simply change them back.
struct PhysicEditorItem {
	QVec3 position;
	QEuler angles;
	f32 sizes[3] = {100, 100, 100};
	PhysicShapeKind kind = PSH_BOX;
	f32 mass = 1;
	bool marked = false; // is edited together with the others
	bool disabled = false;
	bool noncapsulable = false;
	TShortString name;
};

// Sets the lengths of a box's edges.
void SetSizes(PhysicEditorItem& box, const QVec3& sizes);
// Converts angles in a frame to world angles.
QEuler GetAnglesOutside(const QEuler& angles, const QMatrix4& frame);

class CPhysicEditorBody {
public:
	static constexpr i32 MOST_ITEMS = 64;

	CPhysicEditorBody();

	// --- Shapes
	// A new box, or -1 when there is no room for it.
	i32 NewItem() { return items.Take(); }
	void FreeItem(i32 index);
	// Removes all shapes and moves to the origin. Keeps names and settings.
	void Reset();
	void SetFromBox(const QVec3& sizes, const QMatrix4& place);
	// Adds a shape that is given in world coordinates; false when there is no room for it.
	bool AddWorldItem(const PhysicEditorItem& item, const char* newName);
	// Copies the shape to the editor's selected body. False when that has no room for it, or when there is none.
	bool TransferItem(i32 index, CPhysicEditor& editor) const;

	// --- Place and mass
	void SetPlacement(const QVec3& position, const QEuler& angles);
	void GetPlacement(QVec3& position, QEuler& angles) const;
	// Computes mass and centre of mass.
	void UpdateMass();
	// Counts the shapes that are edited together, and computes their centre.
	i32 UpdateCentroid();
	// Moves the origin of the model to the centre of mass.
	void AdjustModel();

	// --- Files
	// Loads the shapes of a file. Those that don't fit are left out, with a warning.
	void LoadFromComposite(const char* name, const PhysicCompositeScript& shapes);
	// A box for each bone of a skeleton.
	void LoadBones(CExportFile& file);
	// Sets the place and settings of a system's part, but neither shapes nor parent.
	void LoadFromSystem(const PhysicSystemBody& part);
	// False, after a message, when the body's file has shapes that the body doesn't have, because they would be lost.
	bool MayWriteCph() const;
	// Writes the shapes to the body's own file. With a new name, that becomes the name of the file.
	bool SaveCph(const char* newName);
	// Writes the same text, with the prefix in front of each line.
	void WriteCph(CFileWriter& file, const char* prefix) const;

	// --- Each frame
	// Applies the keys to the shapes, or to the whole body when no shape is current.
	void EditFrame(CPhysicEditor& editor);
	// Shows more for the current body, and its values while bodies are being edited.
	void Draw(bool isCurrent, bool isBodyMode) const;

	bool ground = false;
	bool gradualcollapse = true;
	bool ishead = false;
	bool isbody = false;
	i32 parent = -1; // index in the editor's table
	f32 overforce = 5000;
	TFixedIndexList<PhysicEditorItem, MOST_ITEMS> items;
	i32 currentItem = -1;
	QVec3 centreOfMass; // in world coordinates
	QMatrix4 matrix = IDENTITY_MATRIX;
	f32 mass = 0;          // of all shapes
	f32 fileMass = 1;      // which the file gives to objects made from it
	TShortString fileName; // without extension
	bool isWhole = true;   // has all shapes of the file
	TShortString mifName;
	TShortString name;
	i32 markedCount = 0; // number of shapes that were marked or current at the last edit
	QVec3 centroid;      // their centre, in the body's frame
	QVec3 modelOffset;
	i32 number = -1; // number in the last saved system

private:
	bool IsEdited(i32 item) const { return item == currentItem || items.Get(item)->marked; }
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
