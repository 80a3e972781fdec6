// Builds physics systems inside the running game.
#pragma once

#include "game/editors/physics/physic_editor_body.h"
#include "game/physics/joints/physic_joint_desc.h"

class CFileWriter;
class PhysicSystemScript;

// A joint whose anchor and axes stand in the world, and whose bodies are places in the editor's table.
struct PhysicEditorJoint {
	PhysicJointDesc desc;
};

// Made by the first of its console commands, then g_pPhysicEditor until ShutdownGame. Its tables are fixed:
// it takes some megabytes.
class CPhysicEditor {
public:
	static constexpr i32 MOST_BODIES = 1024;
	static constexpr i32 MOST_JOINTS = 1024;

	// Editing and display, once for each rendered frame.
	void Frame();
	void Clear();

	// --- Files; names are without extension ---
	// The shapes of the current body. Null keeps the name that its file has.
	void SaveBody(const char* name);
	bool LoadBody(const char* name);
	// With the shapes inside the system's file, in files of their own, or as these are.
	void SaveSystem(const char* name, bool writeComposites, bool embedContents);
	bool LoadSystem(const char* name);
	// Takes the joints of a file over for bodies that have the same shape files there and here.
	void MergeJoints(const char* name);

	// Of the whole system: fudge to susp_erp.
	PhysicJointDesc systemParameters;
	f32 systemMass = 60;
	TPhysicEditorPool<CPhysicEditorBody, MOST_BODIES> bodies;
	TPhysicEditorPool<PhysicEditorJoint, MOST_JOINTS> joints;
	i32 selectedBody = -1;
	i32 currentBody = -1;
	i32 currentJoint = -1;
	QMatrix4 zeroMatrix = IDENTITY_MATRIX;

private:
	void WriteBody(CFileWriter& file, const CPhysicEditorBody& body, bool embedContents) const;
	void WriteJoint(CFileWriter& file, i32 index) const;
	bool LoadBodies(PhysicSystemScript& system);
	void LoadJoints(const PhysicSystemScript& system);
};

extern CPhysicEditor* g_pPhysicEditor;

// Makes the editor when there is none yet; null, after a message, without memory.
CPhysicEditor* PhysicGetEditor();
