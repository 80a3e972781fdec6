/*
 * Keeps one body of the editor: a table of shapes in the body's own frame, the matrix that places
 * them in the world, and their way into and out of files. Shapes change frames through the matrix
 * or its inverse. Mass and centre of mass are derived, the latter in world coordinates, so
 * UpdateMass has to follow a change of shapes or place. LoadFromComposite clears isWhole when
 * shapes are missing, and MayWriteCph then refuses until SaveCph succeeds, Reset empties the body
 * or a complete load replaces it.
 */
#include "game/editors/physics/physic_editor_body.h"

#include <algorithm>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/text.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/library/mass.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

CPhysicEditorBody::CPhysicEditorBody() {
	mifName.Set(game_physic_default_mifname.Text());
}

// --- Shapes

void SetSizes(PhysicEditorItem& box, const QVec3& sizes) {
	box.sizes[0] = sizes.x;
	box.sizes[1] = sizes.y;
	box.sizes[2] = sizes.z;
}

// The shape's own axes come first in the product and the frame second. With an inverted frame the
// same product leads from world angles into the frame, which AddWorldItem uses.
QEuler GetAnglesOutside(const QEuler& angles, const QMatrix4& frame) {
	return Matrix3ToAngles(Matrix3Multiply(AxesFromAngles(angles), Matrix3FromMatrix4(frame)));
}

void CPhysicEditorBody::FreeItem(i32 index) {
	items.Release(index);
	// The place may be taken again, and a new shape there must not become current by accident.
	if (index == currentItem) {
		currentItem = -1;
	}
}

void CPhysicEditorBody::Reset() {
	matrix = IDENTITY_MATRIX;
	items.Reset();
	currentItem = -1;
	markedCount = 0;
	centroid = {};
	isWhole = true;
	UpdateMass();
}

void CPhysicEditorBody::SetFromBox(const QVec3& sizes, const QMatrix4& place) {
	Reset();
	SetSizes(*items.Get(NewItem()), sizes);
	// Reset puts the body at the origin, so the place is set after it. The centre of mass depends
	// on the place and is computed once more.
	matrix = place;
	UpdateMass();
}

bool CPhysicEditorBody::AddWorldItem(const PhysicEditorItem& worldItem, const char* newName) {
	PhysicEditorItem* item = items.Get(NewItem());
	if (!item) {
		return false;
	}
	QMatrix4 intoBody = matrix;
	MatrixInverse(intoBody);
	*item = worldItem;
	// Everything else is copied as it is, including the mark, so a marked shape joins the edited
	// group of this body.
	item->position = MatrixTransformPoint(intoBody, worldItem.position);
	item->angles = GetAnglesOutside(worldItem.angles, intoBody);
	item->name.Set(newName);
	UpdateMass();
	return true;
}

// Works on a copy in world coordinates, because the two bodies have different frames. The original
// stays, and EditItem frees it only after success.
bool CPhysicEditorBody::TransferItem(i32 index, CPhysicEditor& editor) const {
	PhysicEditorItem item = *items.Get(index);
	item.position = MatrixTransformPoint(matrix, item.position);
	item.angles = GetAnglesOutside(item.angles, matrix);
	return editor.TransferItemToSelected(item, fileName.text);
}

// --- Place and mass

void CPhysicEditorBody::SetPlacement(const QVec3& position, const QEuler& angles) {
	matrix = Matrix4FromMatrix3(AxesFromAngles(angles));
	MatrixSetTranslation(matrix, position);
}

void CPhysicEditorBody::GetPlacement(QVec3& position, QEuler& angles) const {
	position = MatrixGetTranslation(matrix);
	angles = Matrix4ToAngles(matrix);
}

void CPhysicEditorBody::UpdateMass() {
	dMass total;
	dMassSetZero(&total);
	for (i32 i : items) {
		const PhysicEditorItem& item = *items.Get(i);
		dMass part;
		switch (item.kind) {
		case PSH_SPHERE: dMassSetSphere(&part, 1, item.sizes[0]); break;
		// The library wants the radius before the length, while sizes holds the length first.
		// Direction 3 is the z axis.
		case PSH_CAPSULE: dMassSetCappedCylinder(&part, 1, 3, item.sizes[1], item.sizes[0]); break;
		default: dMassSetBox(&part, 1, item.sizes[0], item.sizes[1], item.sizes[2]);
		}
		dMatrix3 R;
		RotationToPhysic(AxesFromAngles(item.angles), R);
		// Rotation turns around the origin of the body, so it has to come before the translation,
		// or the shape's centre would swing away from its position.
		dMassRotate(&part, R);
		dMassTranslate(&part, item.position.x, item.position.y, item.position.z);
		// The density of 1 above only gives the distribution; this scales it to the mass of the
		// shape. Masses 1 at x 0 and 3 at x 100 add up to 4, with the centre at x 75.
		dMassAdjust(&part, item.mass);
		dMassAdd(&total, &part);
	}
	centreOfMass = MatrixTransformPoint(matrix, {total.c[0], total.c[1], total.c[2]});
	mass = total.mass;
}

i32 CPhysicEditorBody::UpdateCentroid() {
	markedCount = 0;
	centroid = {};
	for (i32 i : items) {
		// A shape that is both current and marked counts once. The mean ignores masses: positions
		// x 0 and 60 give 30.
		if (IsEdited(i)) {
			markedCount++;
			centroid += items.Get(i)->position;
		}
	}
	if (markedCount != 0) {
		centroid *= 1.0f / f32(markedCount);
	}
	return markedCount;
}

void CPhysicEditorBody::AdjustModel() {
	QMatrix4 intoBody = matrix;
	MatrixInverse(intoBody);
	// A centre at x 10 in the body's frame gives an offset of -10. Uses the last result of
	// UpdateMass, which must belong to the present matrix.
	modelOffset = QVec3{} - MatrixTransformPoint(intoBody, centreOfMass);
}

// --- From files

void CPhysicEditorBody::LoadFromComposite(const char* newName, const PhysicCompositeScript& shapes) {
	modelOffset = shapes.modelOffset;
	fileMass = shapes.mass;
	fileName.Set(newName);
	items.Reset();
	currentItem = -1;
	// The table was just emptied, so NewItem can't fail within this limit. Of 70 shapes the first
	// 64 are kept, and isWhole becomes false.
	for (i32 i = 0; i < std::min(shapes.objectCount, MOST_ITEMS); i++) {
		const PhysicCompositeObject& shape = *shapes.objects[i];
		*items.Get(NewItem()) = {shape.position, shape.angles,        {shape.size1, shape.size2, shape.size3},
		                         shape.kind,     shape.mass,          false,
		                         shape.disabled, shape.noncapsulable, shape.name};
	}
	isWhole = shapes.loaded && shapes.objectCount <= MOST_ITEMS;
	if (!isWhole) {
		gm->Printf("Warning: not all shapes of '%s' are here; only physic_savebody writes its file", newName);
	}
	UpdateMass();
}

void CPhysicEditorBody::LoadFromSystem(const PhysicSystemBody& part) {
	// The centre of mass isn't updated here; LoadFromComposite does that when it is called
	// afterwards.
	SetPlacement(part.position, part.angles);
	mifName = part.mifname;
	name = part.name;
	ground = part.ground;
	gradualcollapse = part.gradualcollapse;
	ishead = part.ishead;
	isbody = part.isbody;
	overforce = part.overforce;
}

// --- Into files

bool CPhysicEditorBody::MayWriteCph() const {
	if (!isWhole) {
		gm->Printf("File '%s.cph' wasn't read whole and stays as it is", fileName.text);
	}
	return isWhole;
}

// Doesn't ask MayWriteCph, so a caller that must not lose shapes asks first, as SaveSystem does. A
// new name stays even if writing fails.
bool CPhysicEditorBody::SaveCph(const char* newName) {
	if (newName) {
		fileName.Set(newName);
	}
	char path[160];
	FormatText(path, sizeof path, "%s.cph", fileName.text);
	CFileWriter file;
	if (fileName.IsEmpty() || !file.Open(path)) {
		gm->Printf("ERROR. Cant open file '%s' for writing", fileName.text);
		return false;
	}
	WriteCph(file, "");
	const bool isWritten = file.Close();
	// After a successful write the file has exactly the shapes of the body, so none are missing
	// any more.
	isWhole = isWhole || isWritten;
	return isWritten;
}

static void WriteItem(CFileWriter& file, const char* prefix, const PhysicEditorItem& item) {
	// Indexed by kind, so the order has to follow the enumeration.
	const char* const kinds[] = {nullptr, "box", "sphere", "capsule"};
	if (item.kind < PSH_BOX || item.kind > PSH_CAPSULE) {
		return;
	}
	file.Print("%s\t%s\n%s\t{\n", prefix, kinds[item.kind], prefix);
	const auto write = [&file, prefix](const char* keyword, f32 value) { file.Print("%s\t\t%s %f\n", prefix, keyword, f64(value)); };
	write("mass", item.mass);
	write("px", item.position.x);
	write("py", item.position.y);
	write("pz", item.position.z);
	if (item.kind != PSH_SPHERE) {
		write("ay", item.angles.elevation);
		write("ap", item.angles.heading);
		write("ar", item.angles.roll);
	}
	// The meaning of sizes depends on the kind: the first is the radius of a sphere, but the
	// length of a capsule or box. UpdateMass and DrawItems read them in the same way.
	switch (item.kind) {
	case PSH_SPHERE: write("radius", item.sizes[0]); break;
	case PSH_CAPSULE:
		write("length", item.sizes[0]);
		write("radius", item.sizes[1]);
		break;
	default:
		write("length", item.sizes[0]);
		write("height", item.sizes[1]);
		write("width", item.sizes[2]);
	}
	if (item.disabled) {
		file.Print("%s\t\tdisabled true\n", prefix);
	}
	if (!item.name.IsEmpty()) {
		file.Print("%s\t\tname \"%s\"\n", prefix, item.name.text);
	}
	if (item.noncapsulable && item.kind == PSH_BOX) {
		file.Print("%s\t\tnoncapsulable true\n", prefix);
	}
	file.Print("%s\t}\n\n", prefix);
}

void CPhysicEditorBody::WriteCph(CFileWriter& file, const char* prefix) const {
	static constexpr f32 OWN_MASS = 1; // default of the variable, which keeps the mass of the file
	const f32 wanted = game_physic_editor_mass.Float();
	file.Print("\n%smodelx %f\n%smodely %f\n%smodelz %f\n", prefix, f64(modelOffset.x), prefix, f64(modelOffset.y), prefix,
	           f64(modelOffset.z));
	// Replaces the mass for the whole object only, not those of the shapes. With a file mass of 5,
	// the variable at 1 writes 5, and at 8 it writes 8.
	file.Print("\n%smass %f\n", prefix, f64(wanted == OWN_MASS ? fileMass : wanted));
	file.Print("\n%sobjects %d\n%s{\n", prefix, items.GetCount(), prefix);
	for (i32 i : items) {
		WriteItem(file, prefix, *items.Get(i));
	}
	file.Print("%s}\n", prefix);
}
