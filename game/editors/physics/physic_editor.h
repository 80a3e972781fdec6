// Builds physics systems inside the running game with the keyboard: bodies made of shapes, and joints between them.
#pragma once

#include "game/editors/physics/physic_editor_body.h"
#include "game/physics/joints/physic_joint_desc.h"

class CExportFile;
class CFileWriter;
class PhysicSystemScript;

// In degrees. A joint without stops turns half way round in each direction.
inline constexpr f32 HALF_TURN = 180;
inline f32 GetStopAngle(f32 stop) {
	return stop == NO_STOP ? HALF_TURN : stop;
}

// A joint. Its anchor and axes are in world coordinates, and its bodies are indices in the editor's table. The indices stay
// when a body is deleted, and a new body may take its place.
struct PhysicEditorJoint {
	PhysicJointDesc desc;
};

// What the keys edit. Scroll Lock selects the next mode.
enum PhysicEditorMode : i32 {
	PEM_BODIES = 0,
	PEM_JOINTS = 1,
	PEM_ZERO = 2, // the origin of the system, and the distances of its bodies
	PEM_COUNT
};

// The first of its console commands makes it, and it exists as g_pPhysicEditor until ShutdownGame. Its tables have a fixed
// size of some megabytes. Current and selected records may have been deleted since, so look them up in the tables.
class CPhysicEditor {
public:
	static constexpr i32 MOST_BODIES = 1024;
	static constexpr i32 MOST_JOINTS = 1024;

	// Edits and draws; called once for each rendered frame. Each body is edited and then drawn, followed by the joints in
	// the same way. The selection keys come last, so a new selection is edited from the next frame on.
	void Frame();
	// Keeps mode and parameters.
	void Clear();

	// --- Bodies and joints
	// The new record becomes the current one; false when there is no room for it.
	bool NewBody();
	bool NewJoint(i32 type);
	void DeleteCurrentBody();
	void DeleteCurrentJoint();
	// False when the body doesn't exist. The centre is the centre of mass as it is drawn.
	bool GetBodyCentre(i32 body, QVec3& out) const;
	bool TransferItemToSelected(const PhysicEditorItem& worldItem, const char* name);
	// Moves the model of the current body to its centre of mass.
	void AdjustModel();

	// --- Files, whose names have no extension
	// Saves the shapes of the current body. Null keeps the name of its file.
	void SaveBody(const char* name);
	bool LoadBody(const char* name);
	// Saves with the shapes inside the system's file, in files of their own, or unchanged.
	void SaveSystem(const char* name, bool writeComposites, bool embedContents);
	bool LoadSystem(const char* name);
	// Adds the joints of a file to bodies that have the same shape files here.
	void MergeJoints(const char* name);

	// --- Exports of a modelling tool. Their contents are added to the present system
	// Adds a box for each bone, with a ball joint to its parent.
	void ImportRagdoll(const char* fileName);
	// Adds one body with a box for each bone.
	void ImportBody(const char* fileName);
	// Adds bodies with shape files of their own, and joints of all kinds.
	void ImportScene(const char* fileName);

	// For the whole system: fudge to susp_erp.
	PhysicJointDesc systemParameters;
	f32 systemMass = 60;
	TFixedIndexList<CPhysicEditorBody, MOST_BODIES> bodies;
	TFixedIndexList<PhysicEditorJoint, MOST_JOINTS> joints;
	i32 selectedBody = -1; // receives shapes that leave the current body
	i32 currentBody = -1;
	i32 currentJoint = -1;
	PhysicEditorMode mode = PEM_BODIES;
	QMatrix4 zeroMatrix = IDENTITY_MATRIX;

private:
	// --- Keys
	void BodyModeKeys();
	void JointModeKeys();
	void EditJoint(PhysicJointDesc& joint);
	void TakeAxesFromBodies(PhysicJointDesc& joint) const;
	void EditZeroFrame();

	// --- Display
	void DrawJoint(const PhysicJointDesc& joint, bool isCurrent) const;
	void DrawJointShape(const PhysicJointDesc& joint, bool isCurrent) const;
	void DrawHingeJoint(const PhysicJointDesc& joint, i32 axis, f32 axesAt, bool isCurrent) const;
	void DrawTwoAxisJoint(const PhysicJointDesc& joint, bool isCurrent) const;
	void DrawZeroFrame() const;

	// --- Files
	void WriteBody(CFileWriter& file, const CPhysicEditorBody& body, bool embedContents) const;
	void WriteJoint(CFileWriter& file, i32 index) const;
	bool LoadBodies(PhysicSystemScript& system, bool& hasAllShapes);
	bool LoadJoints(const PhysicSystemScript& system);
	void AddBallJoint(const QVec3& anchor, i32 body1, i32 body2);
	void ImportJoint(CExportFile& file);
	i32 FindBody(const char* name) const; // the first body with that name, or -1

	TPathString partlyRead; // a system file that was read incompletely, and so must not be overwritten
};

extern CPhysicEditor* g_pPhysicEditor;

// Returns the editor, and makes one if necessary. Null, after a message, without memory.
CPhysicEditor* PhysicGetEditor();
