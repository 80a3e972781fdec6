// Reads and writes physics systems.
#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/paths.h"
#include "engine/text.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/files/physic_file.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_cvars.h"

// --- Writing

// Writes the parameters that are set, in the order of the files. A system has no suspension.
static void WriteParameters(CFileWriter& file, const char* prefix, const PhysicJointDesc& desc, bool isSystem) {
	// The rows refer to the values in desc without copying them, so the table is only good during
	// this call.
	const struct {
		const char* keyword;
		const f32& value;
	} rows[] = {
		{"fudge", desc.fudge}, {"cfm", desc.cfm},     {"stop_erp", desc.stop_erp}, {"stop_cfm", desc.stop_cfm},
		{"erp", desc.erp},     {"force", desc.force}, {"susp_cfm", desc.susp_cfm}, {"susp_erp", desc.susp_erp},
	};
	for (const auto& row : rows) {
		if (IsSet(row.value) && !(isSystem && std::string_view(row.keyword).starts_with("susp"))) {
			// Ten decimals keep small values: 0.0000001 would become 0.000000 with the usual six.
			file.Print("%s%s %.10f\n", prefix, row.keyword, f64(row.value));
		}
	}
}

// As long as some of a body's shapes would be lost, its shapes aren't written to any file. The shapes of a body without a
// file are written to that of the system.
void CPhysicEditor::SaveSystem(const char* name, bool writeComposites, bool embedContents) {
	// Files number the bodies without gaps: places 0, 2 and 5 become 0, 1 and 2. All numbers are
	// needed before the first body is written, because a parent may come later in the table.
	i32 number = 0;
	for (i32 i : bodies) {
		bodies.Get(i)->number = number++;
	}
	char path[160];
	FormatText(path, sizeof path, "%s.psy", name);
	// Only the file that LoadSystem read incompletely is protected; the system can still be saved
	// under another name.
	if (partlyRead.length != 0 && GamePath(path, false) == GamePath(partlyRead.text, false)) {
		gm->Printf("ERROR. File '%s' wasn't read whole and stays as it is", path);
		return;
	}
	CFileWriter file;
	if (!file.Open(path)) {
		gm->Printf("ERROR. Can't open file '%s' for write", path);
		return;
	}
	const QVec3 zero = MatrixGetTranslation(zeroMatrix);
	const QEuler turn = Matrix4ToAngles(zeroMatrix);
	file.Print("//\n//Physic system script, generated automatically\n//\n\n");
	file.Print("zerox %f\nzeroy %f\nzeroz %f\n", f64(zero.x), f64(zero.y), f64(zero.z));
	file.Print("zeroyaw %f\nzeropitch %f\nzeroroll %f\n\n", f64(turn.elevation), f64(turn.heading), f64(turn.roll));

	WriteParameters(file, "", systemParameters, true);
	if (systemMass != PhysicSystemScript::DEFAULT_MASS) {
		file.Print("mass %f\n", f64(systemMass));
	}
	file.Print("\nbodys %d\n{\n", bodies.GetCount());
	for (i32 i : bodies) {
		CPhysicEditorBody& body = *bodies.Get(i);
		// Embedding goes before separate files. A body with a file name and neither option is
		// written as a reference only, and MayWriteCph isn't asked, so it prints no message.
		const bool isEmbedded = embedContents || body.fileName.IsEmpty();
		const bool mayWrite = (isEmbedded || writeComposites) && body.MayWriteCph();
		// When shapes are missing, the body still gets its place and settings here, but no
		// contents.
		WriteBody(file, body, isEmbedded && mayWrite);
		if (!isEmbedded && mayWrite) {
			body.SaveCph(nullptr);
		}
	}
	file.Print("}\n\njoints %d\n{\n", joints.GetCount());
	for (i32 i : joints) {
		WriteJoint(file, i);
	}
	file.Print("}\n");
	file.Close();
}

void CPhysicEditor::WriteBody(CFileWriter& file, const CPhysicEditorBody& body, bool embedContents) const {
	file.Print("\t{\n\t\tnumber %d\n", body.number);
	// Null for a body without a parent and for one whose parent was deleted, and then the line is
	// left out. The number is written, not the index.
	if (const CPhysicEditorBody* parent = bodies.Get(body.parent)) {
		file.Print("\t\tparent %d\n", parent->number);
	}
	QVec3 position;
	QEuler angles;
	body.GetPlacement(position, angles);
	file.Print("\t\tpx %f\n\t\tpy %f\n\t\tpz %f\n", f64(position.x), f64(position.y), f64(position.z));
	file.Print("\t\tay %f\n\t\tap %f\n\t\tar %f\n", f64(angles.elevation), f64(angles.heading), f64(angles.roll));
	file.Print("\t\tfilename \"%s\"\n", body.fileName.text);
	const auto write = [&file](const char* keyword, bool value) { file.Print("\t\t%s %s\n", keyword, value ? "true" : "false"); };
	write("ground", body.ground);
	write("gradualcollapse", body.gradualcollapse);
	write("isbody", body.isbody);
	write("ishead", body.ishead);
	file.Print("\t\toverforce %f\n", f64(body.overforce));
	if (!body.name.IsEmpty()) {
		file.Print("\t\tname \"%s\"\n", body.name.text);
	}
	if (!body.mifName.IsEmpty()) {
		file.Print("\t\tmifname \"%s\"\n", body.mifName.text);
	}
	if (embedContents) {
		file.Print("\n\t\tcontents\n\t\t{\n");
		// The same text as in a file of its own, indented to the depth of this block.
		body.WriteCph(file, "\t\t\t");
		file.Print("\t\t}\n");
	}
	file.Print("\t}\n");
}

void CPhysicEditor::WriteJoint(CFileWriter& file, i32 index) const {
	const PhysicJointDesc& joint = joints.Get(index)->desc;
	const CPhysicEditorBody *body1 = bodies.Get(joint.body1), *body2 = bodies.Get(joint.body2);
	file.Print("\t{\n\t\t//number %d\n", index);
	file.Print("\t\tanchorx %f\n\t\tanchory %f\n\t\tanchorz %f\n", f64(joint.anchor.x), f64(joint.anchor.y), f64(joint.anchor.z));
	// The joint is written all the same, with -1 as its first body, so its other values aren't
	// lost.
	if (!body1) {
		file.Print("\t\t// bad joint\n");
	}
	// Like the anchor, the axes are those of the system, however the bodies are turned: so the game reads them.
	const QEuler &axis1 = joint.axis1, &axis2 = joint.axis2;
	file.Print("\t\taxis1y %f\n\t\taxis1p %f\n\t\taxis1r %f\n", f64(axis1.elevation), f64(axis1.heading), f64(axis1.roll));
	file.Print("\t\taxis2y %f\n\t\taxis2p %f\n\t\taxis2r %f\n", f64(axis2.elevation), f64(axis2.heading), f64(axis2.roll));

	const auto writeStop = [&file](const char* keyword, f32 value) {
		// A missing line stands for a joint without that stop, so the special value itself never
		// gets into the file.
		if (value != NO_STOP) {
			file.Print("\t\t%s %f\n", keyword, f64(value));
		}
	};
	writeStop("histop1", joint.histop1);
	writeStop("lostop1", joint.lostop1);
	writeStop("histop2", joint.histop2);
	writeStop("lostop2", joint.lostop2);
	writeStop("histop3", joint.histop3);
	writeStop("lostop3", joint.lostop3);
	WriteParameters(file, "\t\t", joint, false);
	// Indices become the numbers from SaveSystem. With bodies at 0, 2 and 5, a joint between 2 and
	// 5 is written with 1 and 2.
	file.Print("\t\ttype %d\n\t\tbody1 %d\n\t\tbody2 %d\n\t}\n", joint.type, body1 ? body1->number : -1, body2 ? body2->number : -1);
}

// --- Reading

bool CPhysicEditor::LoadSystem(const char* name) {
	char path[160];
	FormatText(path, sizeof path, "%s.psy", name);
	PhysicSystemScript system;
	// Nothing has been changed up to here, so after a failure the present system stays as it was.
	if (!PhysicScript::LoadSystem(system, path)) {
		return false;
	}
	// Set before the contents are taken over, so that each early return leaves the file protected.
	// Only a complete load clears it below.
	SetText(partlyRead, path);
	bool hasAllShapes = true;
	if (!LoadBodies(system, hasAllShapes)) {
		return false;
	}
	// LoadJoints has to stand first: the other way round, the joints wouldn't be loaded at all
	// when shapes are missing.
	if (LoadJoints(system) && hasAllShapes) {
		partlyRead = {};
	}
	system.GetZeroMatrix(zeroMatrix);
	// Starts from defaults, so values that aren't copied below don't remain from the previous
	// system.
	systemParameters = {};
	systemParameters.fudge = system.fudge;
	systemParameters.erp = system.erp;
	systemParameters.cfm = system.cfm;
	systemParameters.stop_erp = system.stop_erp;
	systemParameters.stop_cfm = system.stop_cfm;
	systemParameters.force = system.force;
	systemMass = system.mass;
	return true;
}

// A body's number is its index in the table, and numbers without a body remain free. The caller is told if the system's own
// file has more shapes than there was room for.
bool CPhysicEditor::LoadBodies(PhysicSystemScript& system, bool& hasAllShapes) {
	bodies.Reset();
	std::vector<i32> gaps;
	bool isWhole = true;
	for (i32 i = 0; i < system.bodyCount; i++) {
		PhysicSystemBody& part = system.bodies[i];
		i32 place = bodies.Take();
		// Takes places until the wanted one comes, and holds the others so that they aren't
		// offered again. For numbers 0 and 3, places 1 and 2 are held. Numbers should rise, as
		// SaveSystem writes them: one whose place is already taken or held uses up the table and
		// ends the load. A number of -1 accepts the first place offered.
		while (place != -1 && part.number != -1 && place != part.number) {
			gaps.push_back(place);
			place = bodies.Take();
		}
		if (place == -1) {
			gm->Printf("Load physic system error: body limit exceed");
			isWhole = false;
			break;
		}
		// Asked before the contents may be cleared, since it has to tell what the system's file
		// holds.
		const bool isEmbedded = part.contents.loaded;
		if (game_physic_force_load_cph) {
			part.contents.Clear();
		}
		PhysicScript::LoadContents(part);
		CPhysicEditorBody& body = *bodies.Get(place);
		// The place has to be set first, because LoadFromComposite ends by computing the centre of
		// mass in world coordinates.
		body.LoadFromSystem(part);
		body.parent = part.parent;
		body.LoadFromComposite(part.filename.text, part.contents);
		// Shapes missing from a separate file don't count here, as saving the system can't lose
		// them: MayWriteCph protects that file.
		hasAllShapes = hasAllShapes && (body.isWhole || !isEmbedded);
	}
	for (i32 gap : gaps) {
		bodies.Release(gap);
	}
	// Needs a second pass, because a parent may come after its child. The held places must be free
	// by now, or a parent number in a gap would seem to exist.
	for (i32 i : bodies) {
		i32& parent = bodies.Get(i)->parent;
		if (parent != -1 && !bodies.IsUsed(parent)) {
			gm->Printf("Warning: unknow parent id %d", parent);
			parent = -1;
		}
	}
	return isWhole;
}

bool CPhysicEditor::LoadJoints(const PhysicSystemScript& system) {
	joints.Reset();
	for (i32 i = 0; i < system.jointCount; i++) {
		PhysicEditorJoint* joint = joints.Get(joints.Take());
		if (!joint) {
			gm->Printf("Warning: only %d joints of the system are loaded", MOST_JOINTS);
			// The result keeps partlyRead set, so the joints left out aren't lost by saving over
			// the file.
			return false;
		}
		// The body numbers need no conversion, since LoadBodies made them equal to the indices.
		joint->desc = system.joints[i].desc;
		// Only a warning: the joint stays in the table, and WriteJoint marks it if it is saved
		// like this.
		if (!bodies.IsUsed(joint->desc.body1)) {
			gm->Printf("Warning: JOINT %d - body1 not exist", i);
		}
	}
	return true;
}

void CPhysicEditor::MergeJoints(const char* name) {
	char path[160];
	FormatText(path, sizeof path, "%s.psy", name);
	PhysicSystemScript system;
	if (!PhysicScript::LoadSystem(system, path)) {
		gm->Printf("Cant load psy file");
		return;
	}
	// Goes through the joints that are already here and adds none. Each one whose two bodies exist
	// and whose pair of shape files is found takes over the file's parameters; the others stay
	// unchanged.
	for (i32 i : joints) {
		PhysicJointDesc& desc = joints.Get(i)->desc;
		const CPhysicEditorBody *body1 = bodies.Get(desc.body1), *body2 = bodies.Get(desc.body2);
		const i32 found = body1 && body2 ? system.FindJointByBodyFiles(body1->fileName.text, body2->fileName.text) : -1;
		if (found == -1) {
			continue;
		}
		PhysicJointDesc merged = system.joints[found].desc;
		// The axes keep their direction as seen from the first body, which may be turned differently here.
		const std::span parts(system.bodies, size_t(system.bodyCount));
		// At this point body1 is still a number from the file, not an index here, so the part is
		// looked up by number before body1 is replaced below.
		const PhysicSystemBody& part = *std::ranges::find(parts, merged.body1, &PhysicSystemBody::number);
		QMatrix4 turn = PhysicMakeFrame(part.position, part.angles);
		MatrixInverse(turn);
		// Leads out of the first body's frame in the file and into its frame here. If both are
		// turned alike, the axes stay as they are; if only the body here is turned by 90 degrees,
		// they turn with it.
		turn = MatrixMultiply(turn, body1->matrix);
		merged.axis1 = GetAnglesOutside(merged.axis1, turn);
		merged.axis2 = GetAnglesOutside(merged.axis2, turn);
		// The anchor is a world position that belongs to the present place of the bodies, so it
		// isn't taken from the file.
		merged.anchor = desc.anchor;
		merged.body1 = desc.body1;
		merged.body2 = desc.body2;
		desc = merged;
	}
}
