// Builds physics systems inside the running game: bodies made of shapes, and the joints between them, by keyboard.
#pragma once

#include "game/editors/physics/physic_editor_body.h"
#include "game/physics/joints/physic_joint_desc.h"

class CExportFile;
class CFileWriter;
class PhysicSystemScript;

// Degrees; a joint without a stop turns half round.
inline constexpr f32 HALF_TURN = 180;
inline f32 GetStopAngle(f32 stop) {
	return stop == NO_STOP ? HALF_TURN : stop;
}

// A joint whose anchor and axes stand in the world, and whose bodies are places in the editor's table. These stay when
// a body is deleted, and a new body may take the place.
struct PhysicEditorJoint {
	PhysicJointDesc desc;
};

// What the keys edit; Scroll Lock goes on to the next.
enum PhysicEditorMode : i32 {
	PEM_BODIES = 0,
	PEM_JOINTS = 1,
	PEM_ZERO = 2, // the origin of the system, and the distances of its bodies
	PEM_COUNT
};

// Made by the first of its console commands, then g_pPhysicEditor until ShutdownGame. Its tables are fixed:
// it takes some megabytes. The chosen bodies and joints may have been deleted since, so ask the tables for them.
class CPhysicEditor {
public:
	static constexpr i32 MOST_BODIES = 1024;
	static constexpr i32 MOST_JOINTS = 1024;

	// Editing and display, once for each rendered frame. Each body is edited and then drawn, after them the joints in the
	// same way, and the keys that choose come last: what they choose is edited from the next frame on.
	void Frame();
	// Mode and parameters stay.
	void Clear();

	// --- Bodies and joints
	// Each becomes the current one; false without room.
	bool NewBody();
	bool NewJoint(i32 type);
	void DeleteCurrentBody();
	void DeleteCurrentJoint();
	// False when there is no such body. The centre is that of its mass, where it is drawn.
	bool GetBodyCentre(i32 body, QVec3& out) const;
	bool GetBodyMatrix(i32 body, QMatrix4& out) const;
	bool TransferItemToSelected(const PhysicEditorItem& worldItem, const char* name);
	// Puts the model of the current body at its centre of mass.
	void AdjustModel();

	// --- Files; names are without extension
	// The shapes of the current body. Null keeps the name that its file has.
	void SaveBody(const char* name);
	bool LoadBody(const char* name);
	// With the shapes inside the system's file, in files of their own, or as these are.
	void SaveSystem(const char* name, bool writeComposites, bool embedContents);
	bool LoadSystem(const char* name);
	// Takes the joints of a file over for bodies that have the same shape files there and here.
	void MergeJoints(const char* name);

	// --- Exports of a modelling tool; names are those of the files. What they hold comes to what is here.
	// A box for each bone, on a ball joint to its parent.
	void ImportRagdoll(const char* fileName);
	// One body with a box for each bone.
	void ImportBody(const char* fileName);
	// Bodies with shape files of their own, and joints of all kinds.
	void ImportScene(const char* fileName);

	// Of the whole system: fudge to susp_erp.
	PhysicJointDesc systemParameters;
	f32 systemMass = 60;
	TPhysicEditorPool<CPhysicEditorBody, MOST_BODIES> bodies;
	TPhysicEditorPool<PhysicEditorJoint, MOST_JOINTS> joints;
	i32 selectedBody = -1; // takes the shapes that leave the current one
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
	i32 FindBody(const char* name) const; // the first of that name, or -1

	TPathString partlyRead; // system file that holds more than is here, so that it isn't written over
};

extern CPhysicEditor* g_pPhysicEditor;

// Makes the editor when there is none yet; null, after a message, without memory.
CPhysicEditor* PhysicGetEditor();
