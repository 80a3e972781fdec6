// One rigid part that the physics editor builds from shapes.
#pragma once

#include "engine/math/matrix.h"
#include "game/editors/physics/physic_editor_pool.h"
#include "game/physics/objects/physic_geom_record.h"

class CFileWriter;
class PhysicCompositeScript;
class PhysicSystemBody;

// A shape, in the frame of its body. The sizes are those of physics files.
struct PhysicEditorItem {
	QVec3 position;
	QEuler angles;
	f32 sizes[3] = {100, 100, 100};
	PhysicShapeKind kind = PSH_NONE;
	f32 mass = 1;
	bool marked = false; // edited together with others
	bool disabled = false;
	bool noncapsulable = false;
	TShortString name;
};

class CPhysicEditorBody {
public:
	static constexpr i32 MOST_ITEMS = 64;

	CPhysicEditorBody();

	// Takes the shapes of a file; more than it has room for are left out.
	void LoadFromComposite(const char* name, const PhysicCompositeScript& shapes);
	// Places the body as a part of a system and takes its settings, but neither shapes nor parent.
	void LoadFromSystem(const PhysicSystemBody& part);
	void SetPlacement(const QVec3& position, const QEuler& angles);
	void GetPlacement(QVec3& position, QEuler& angles) const;
	// Computes mass and centre of mass anew.
	void UpdateMass();

	// Writes the shapes to the body's own file. A new name becomes that of the file.
	bool SaveCph(const char* newName);
	// The same text, each line behind the prefix.
	void WriteCph(CFileWriter& file, const char* prefix) const;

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
	TShortString mifName;
	TShortString name;
	QVec3 modelOffset;
	i32 number = -1; // in the system that was saved last
};
