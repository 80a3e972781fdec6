#include "game/physics/files/physic_system_script.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/math/quaternion.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"

PhysicSystemScript::~PhysicSystemScript() {
	FreeStructs(joints, jointCount);
	FreeStructs(bodies, bodyCount);
}

std::vector<TStructField> PhysicSystemScript::GetTemplate() {
	return {
		MakeArrayField("bodys", bodies, bodyCount, TAG_LEVEL, REQUIRED),
		MakeArrayField("joints", joints, jointCount, TAG_LEVEL, REQUIRED),
		MakeField("zerox", zeroPosition.x),
		MakeField("zeroy", zeroPosition.y),
		MakeField("zeroz", zeroPosition.z),
		MakeField("zeroyaw", zeroAngles.elevation),
		MakeField("zeropitch", zeroAngles.heading),
		MakeField("zeroroll", zeroAngles.roll),
		MakeField("fudge", fudge),
		MakeField("cfm", cfm),
		MakeField("erp", erp),
		MakeField("stop_erp", stop_erp),
		MakeField("stop_cfm", stop_cfm),
		MakeField("force", force),
		MakeField("mass", mass),
	};
}

std::vector<TStructField> PhysicSystemBody::GetTemplate() {
	return {
		MakeField("px", position.x, REQUIRED),
		MakeField("py", position.y, REQUIRED),
		MakeField("pz", position.z, REQUIRED),
		MakeField("ay", angles.elevation, REQUIRED),
		MakeField("ap", angles.heading, REQUIRED),
		MakeField("ar", angles.roll, REQUIRED),
		MakeField("number", number, REQUIRED),
		MakeField("filename", filename, REQUIRED),
		MakeField("mifname", mifname),
		MakeField("name", name),
		MakeField("ground", ground),
		MakeField("gradualcollapse", gradualcollapse),
		MakeField("ishead", ishead),
		MakeField("isbody", isbody),
		MakeField("overforce", overforce),
		MakeField("parent", parent),
		MakeField("contents", contents),
	};
}

std::vector<TStructField> PhysicSystemJoint::GetTemplate() {
	return {
		MakeField("anchorx", desc.anchor.x, REQUIRED),
		MakeField("anchory", desc.anchor.y, REQUIRED),
		MakeField("anchorz", desc.anchor.z, REQUIRED),
		MakeField("axis1y", desc.axis1.elevation, REQUIRED),
		MakeField("axis1p", desc.axis1.heading, REQUIRED),
		MakeField("axis1r", desc.axis1.roll, REQUIRED),
		MakeField("axis2y", desc.axis2.elevation),
		MakeField("axis2p", desc.axis2.heading),
		MakeField("axis2r", desc.axis2.roll),
		MakeField("type", desc.type, REQUIRED),
		MakeField("body1", desc.body1, REQUIRED),
		MakeField("body2", desc.body2, REQUIRED),
		MakeField("histop1", desc.histop1),
		MakeField("lostop1", desc.lostop1),
		MakeField("histop2", desc.histop2),
		MakeField("lostop2", desc.lostop2),
		MakeField("histop3", desc.histop3),
		MakeField("lostop3", desc.lostop3),
		MakeField("fudge", desc.fudge),
		MakeField("erp", desc.erp),
		MakeField("cfm", desc.cfm),
		MakeField("stop_erp", desc.stop_erp),
		MakeField("stop_cfm", desc.stop_cfm),
		MakeField("force", desc.force),
		MakeField("susp_cfm", desc.susp_cfm),
		MakeField("susp_erp", desc.susp_erp),
	};
}

void PhysicSystemScript::GetZeroMatrix(QMatrix4& out) const {
	out = Matrix4FromMatrix3(QuaternionToMatrix(AnglesToQuaternion(zeroAngles)));
	MatrixSetTranslation(out, zeroPosition);
}

void PhysicSystemScript::InheritJointParams() {
	const auto inherit = [](f32& own, const f32& common) {
		if (!IsSet(own)) {
			own = common;
		}
	};
	for (i32 i = 0; i < jointCount; i++) {
		PhysicJointDesc& joint = joints[i].desc;
		inherit(joint.fudge, fudge);
		inherit(joint.erp, erp);
		inherit(joint.cfm, cfm);
		inherit(joint.stop_erp, stop_erp);
		inherit(joint.stop_cfm, stop_cfm);
		inherit(joint.force, force);
	}
}

// --- Joints by the files of their bodies

void PhysicStripLoSuffix(const char* name, TShortString& out) {
	std::string_view text = name;
	if (text.ends_with("_lo")) {
		text.remove_suffix(3);
	}
	SetText(out, text);
}

static const PhysicSystemBody* FindBody(const PhysicSystemScript& system, i32 number, i32 joint, const char* message) {
	for (i32 i = 0; i < system.bodyCount; i++) {
		if (system.bodies[i].number == number) {
			return &system.bodies[i];
		}
	}
	if (g_developer) {
		gm->Printf(message, number, joint);
	}
	return nullptr;
}

static bool HasFile(const PhysicSystemBody& body, const TShortString& wanted) {
	TShortString file;
	PhysicStripLoSuffix(body.filename.text, file);
	return std::strcmp(file.text, wanted.text) == 0;
}

i32 PhysicSystemScript::FindJointByBodyFiles(const char* file1, const char* file2) const {
	TShortString wanted1, wanted2;
	PhysicStripLoSuffix(file1, wanted1);
	PhysicStripLoSuffix(file2, wanted2);
	for (i32 i = 0; i < jointCount; i++) {
		const PhysicJointDesc& joint = joints[i].desc;
		const PhysicSystemBody* body1 = FindBody(*this, joint.body1, i, "Bad body1 number %d in joint %d");
		const PhysicSystemBody* body2 = body1 ? FindBody(*this, joint.body2, i, "Bad body2 number %d in joint %d") : nullptr;
		if (body2 && HasFile(*body1, wanted1) && HasFile(*body2, wanted2)) {
			return i;
		}
	}
	return -1;
}
