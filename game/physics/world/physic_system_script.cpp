#include "game/physics/world/physic_system_script.h"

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
