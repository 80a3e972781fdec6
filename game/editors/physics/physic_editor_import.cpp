// Imports bodies and joints from a modelling tool: either the bones of a skeleton, with a box for each, or a scene, whose
// bones name the files of their shapes and which has its own joints.
#include <cstring>
#include <vector>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/paths.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"
#include "game/editors/physics/physic_editor.h"

// --- Reading

// Reads an export, which may end anywhere, whatever number of records it promises. After its end all values are empty, and
// the unfinished record doesn't count.
class CExportFile {
public:
	bool Open(const char* name) { return script.LoadFile(name, TAG_LOADING); }
	// Calls read(count) for each record until one isn't complete.
	template <class Read>
	void ReadRecords(const char* countKeyword, Read read);

	void Expect(const char* keyword);
	i32 ReadInt() { return HasMore() ? script.ReadInt() : 0; }
	f32 ReadFloat() { return HasMore() ? script.ReadFloat() : 0; }
	QVec3 ReadVector(const char* keyword);
	TShortString ReadName();
	// The rest of the line, beginning at the folder "models".
	TPathString ReadPath(const char* keyword);
	bool IsWhole() const { return isWhole; }

private:
	bool HasMore() { return isWhole = isWhole && !script.AtEnd(); }

	CScript script;
	bool isWhole = true;
};

template <class Read>
void CExportFile::ReadRecords(const char* countKeyword, Read read) {
	if (!isWhole) {
		return;
	}
	Expect(countKeyword);
	const i32 count = ReadInt();
	for (i32 i = 0; i < count && isWhole; i++) {
		read(count);
	}
	if (!isWhole) {
		gm->Printf("ERROR. Export file %s ends too early", script.GetFileName());
	}
}

void CExportFile::Expect(const char* keyword) {
	if (HasMore()) {
		script.MatchToken(keyword);
	}
}

QVec3 CExportFile::ReadVector(const char* keyword) {
	Expect(keyword);
	const f32 x = ReadFloat(), y = ReadFloat();
	return {x, y, ReadFloat()};
}

TShortString CExportFile::ReadName() {
	TShortString name;
	if (HasMore()) {
		script.ReadQuoted(name, '"');
		char none;
		isWhole = !script.ReadBytes(&none, 0); // without its closing quote the name has run into the end
	}
	return name;
}

TPathString CExportFile::ReadPath(const char* keyword) {
	TPathString path;
	Expect(keyword);
	if (HasMore()) {
		script.ReadLine(path.text, sizeof path.text);
		RemoveSubstring(PathToSlashes(path.text), "models");
		path.length = i32(std::strlen(path.text));
	}
	return path;
}

// --- Bones

struct PhysicExportBone {
	i32 parent; // index of another bone in the file, or any invalid number
	TShortString name;
	QMatrix4 matrix;
	QEuler angles;
};

// Reads the part that both kinds of files have.
static PhysicExportBone ReadBone(CExportFile& file) {
	PhysicExportBone bone;
	file.Expect("Bone");
	file.ReadInt();
	bone.parent = file.ReadInt();
	bone.name = file.ReadName();
	for (char* c = bone.name.text; *c; c++) {
		// characters beyond ASCII count as well
		if (i8(*c) <= ' ') {
			*c = '_';
		}
	}
	QMatrix3 axes;
	file.Expect("mrot");
	for (QVec3& axis : axes.rows) {
		axis.x = file.ReadFloat();
		axis.y = file.ReadFloat();
		axis.z = file.ReadFloat();
	}
	// Converting to angles and back makes the axes perpendicular again.
	bone.angles = Matrix3ToAngles(axes);
	bone.matrix = Matrix4FromMatrix3(AxesFromAngles(bone.angles));
	MatrixSetTranslation(bone.matrix, file.ReadVector("pos"));
	return bone;
}

// Reads the box of a bone, in its frame.
static BBox ReadBox(CExportFile& file) {
	const QVec3 min = file.ReadVector("min");
	return {min, file.ReadVector("max")};
}

static QVec3 GetMiddle(const PhysicExportBone& bone, const BBox& box) {
	return MatrixTransformPoint(bone.matrix, (box.min + box.max) * 0.5f);
}

// --- A skeleton

void CPhysicEditor::ImportRagdoll(const char* fileName) {
	CExportFile file;
	if (!file.Open(fileName)) {
		gm->Printf("ERROR. Cant open export file %s", fileName);
		return;
	}
	std::vector<i32> bodyOfBone; // -1 for a bone that had no room
	file.ReadRecords("numBones", [&](i32 count) {
		const PhysicExportBone bone = ReadBone(file);
		const BBox box = ReadBox(file);
		if (!file.IsWhole()) {
			return;
		}
		const i32 place = bodies.Take();
		if (CPhysicEditorBody* body = bodies.Get(place)) {
			QMatrix4 matrix = bone.matrix;
			MatrixSetTranslation(matrix, GetMiddle(bone, box));
			body->fileName = bone.name;
			body->SetFromBox(box.max - box.min, matrix);
			if (bone.parent >= 0 && bone.parent < count) {
				// A parent that follows later in the file isn't known yet.
				body->parent = bone.parent < i32(bodyOfBone.size()) ? bodyOfBone[size_t(bone.parent)] : -1;
				AddBallJoint(MatrixGetTranslation(bone.matrix), place, body->parent);
			}
		}
		bodyOfBone.push_back(place);
	});
}

void CPhysicEditor::AddBallJoint(const QVec3& anchor, i32 body1, i32 body2) {
	if (PhysicEditorJoint* joint = joints.Get(joints.Take())) {
		joint->desc.type = PJT_BALL;
		joint->desc.anchor = anchor;
		joint->desc.body1 = body1;
		joint->desc.body2 = body2;
	}
}

void CPhysicEditor::ImportBody(const char* fileName) {
	CExportFile file;
	if (!file.Open(fileName)) {
		gm->Printf("ERROR. Cant open export file %s", fileName);
		return;
	}
	if (CPhysicEditorBody* body = bodies.Get(bodies.Take())) {
		body->LoadBones(file);
	}
}

// The body is at the origin, so its frame equals the world in which the bones are given.
void CPhysicEditorBody::LoadBones(CExportFile& file) {
	file.ReadRecords("numBones", [&](i32) {
		const PhysicExportBone bone = ReadBone(file);
		const BBox box = ReadBox(file);
		PhysicEditorItem* item = file.IsWhole() ? items.Get(NewItem()) : nullptr;
		if (item) {
			SetSizes(*item, box.max - box.min);
			item->position = GetMiddle(bone, box);
			item->angles = bone.angles;
			item->name = bone.name;
		}
	});
	UpdateMass();
}

// --- A scene

void CPhysicEditor::ImportScene(const char* fileName) {
	CExportFile file;
	if (!file.Open(fileName)) {
		gm->Printf("Cant open export file %s", fileName);
		return;
	}
	file.ReadRecords("numBones", [&](i32) {
		const PhysicExportBone bone = ReadBone(file);
		const TPathString mif = file.ReadPath("mif"), shapes = file.ReadPath("file");
		if (!file.IsWhole()) {
			return;
		}
		currentBody = -1;
		LoadBody(shapes.text);
		CPhysicEditorBody* body = bodies.Get(currentBody);
		if (!body) {
			gm->Printf("Cant load cph file %s", shapes.text);
			return;
		}
		body->mifName.Set(mif.text);
		body->matrix = bone.matrix;
		body->name = bone.name;
		body->UpdateMass();
	});
	file.ReadRecords("numJoints", [&](i32) { ImportJoint(file); });
}

// The value only follows a number other than 0.
static f32 ReadOptional(CExportFile& file, const char* keyword) {
	file.Expect(keyword);
	return file.ReadInt() != 0 ? file.ReadFloat() : UNSET_FLOAT;
}

static void ReadStops(CExportFile& file, const char* keyword, f32& lostop, f32& histop) {
	file.Expect(keyword);
	if (file.ReadInt() != 0) {
		lostop = file.ReadFloat();
		histop = file.ReadFloat();
	}
}

void CPhysicEditor::ImportJoint(CExportFile& file) {
	PhysicJointDesc desc;
	file.Expect("Joint");
	file.ReadInt();
	file.ReadName();
	desc.anchor = file.ReadVector("anchor");
	file.Expect("type");
	desc.type = file.ReadInt();
	desc.cfm = desc.stop_cfm = ReadOptional(file, "cfmIsSet");
	desc.stop_erp = ReadOptional(file, "erpIsSet");
	desc.axis1 = VectorToAngles(file.ReadVector("axis1"));
	desc.axis2 = VectorToAngles(file.ReadVector("axis2"));
	ReadStops(file, "stops1", desc.lostop1, desc.histop1);
	ReadStops(file, "stops2", desc.lostop2, desc.histop2);
	ReadStops(file, "stops3", desc.lostop3, desc.histop3);
	file.Expect("body1");
	const TShortString name1 = file.ReadName();
	file.Expect("body2");
	const TShortString name2 = file.ReadName();
	if (!file.IsWhole()) {
		return;
	}
	desc.body1 = FindBody(name1.text);
	desc.body2 = FindBody(name2.text);
	if (desc.body1 == -1) {
		gm->Printf("Body1 name %s not exist", name1.text);
	} else if (desc.body2 == -1) {
		gm->Printf("Body2 name %s not exist", name2.text);
	} else if (PhysicEditorJoint* joint = joints.Get(joints.Take())) {
		joint->desc = desc;
	}
}

i32 CPhysicEditor::FindBody(const char* name) const {
	i32 body = bodies.GetFirst();
	while (body != -1 && std::strcmp(bodies.Get(body)->name.text, name) != 0) {
		body = bodies.GetNext(body);
	}
	return body;
}
