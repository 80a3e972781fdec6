// Physics systems of bodies that joints hold together, and the joint entities that hold constructions.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/text.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_file.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/composite_physic.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// --- Spawning

static CPhysic* SpawnComposite(const PhysicSystemBody& body, i32 room, const QMatrix4& place) {
	auto* part = static_cast<CCompositePhysic*>(g_pEM->Create(ET_COMPOSITEPHYSIC));
	if (part) {
		part->SetEuler(Matrix4ToAngles(place));
		part->SetOrigin(MatrixGetTranslation(place));
		PhysicInitPart(*part, room, body.mifname.text);
		part->LoadPhysicFile(body.filename.text);
		part->BuildFromCph(&body.contents, true, false);
	}
	return part;
}

static CPhysic* SpawnBox(const PhysicSystemBody& body, i32 room, const QMatrix4& place) {
	auto* part = static_cast<CSimplePhysic*>(g_pEM->Create(ET_SIMPLEPHYSIC));
	if (part) {
		const PhysicCompositeObject& box = *body.contents.objects[0];
		part->SetOrigin(MatrixTransformPoint(place, box.position));
		part->SetEuler(Matrix4ToAngles(MatrixMultiply(Matrix4FromMatrix3(AxesFromAngles(box.angles)), place)));
		part->m_nGeomType = PSH_BOX;
		part->MakeGeom({box.size1, box.size2, box.size3});
		part->m_fMass = body.contents.mass;
		part->m_vModelOffset = body.contents.modelOffset;
		PhysicInitPart(*part, room, body.mifname.text);
		part->BuildBody(true);
	}
	return part;
}

static CPhysic* SpawnBody(PhysicSystemBody& body, i32 room, const QMatrix4& frame) {
	PhysicScript::LoadContents(body);
	const QMatrix4 place = MatrixMultiply(PhysicMakeFrame(body.position, body.angles), frame);
	if (body.contents.objectCount > 1) {
		return SpawnComposite(body, room, place);
	}
	return body.contents.objectCount == 1 && body.contents.objects[0]->kind == PSH_BOX ? SpawnBox(body, room, place) : nullptr;
}

static void JoinParts(const PhysicSystemScript& system, const PhysicSystemParts& parts, const QMatrix4& frame) {
	for (i32 i = 0; i < system.jointCount; i++) {
		const PhysicJointDesc& desc = system.joints[i].desc;
		const CPhysic *part1 = parts.Get(desc.body1), *part2 = parts.Get(desc.body2);
		if (!part1) {
			gm->Printf("Warning: JOINT %d - body1 not exist", i);
		} else if (!part2) {
			gm->Printf("Warning: JOINT %d - body2 not exist", i);
		} else {
			PhysicJointBuild build;
			CPhysicSystem::TransformJointDesc(build, desc, frame);
			build.desc.body1 = part1->dwNumber;
			build.desc.body2 = part2->dwNumber;
			CPhysicSystem::CopyJointParams(g_pPhysicThread->m_pWorld, build, nullptr, nullptr);
		}
	}
}

void CPhysicSystem::Spawn(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings) {
	char path[260];
	FormatText(path, sizeof path, "%s.psy", name);
	PhysicSystemScript system;
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld || !PhysicScript::LoadSystem(system, path)) {
		return;
	}
	const QMatrix4 frame = PhysicMakeFrame(position, angles);
	const TShortString prefix = settings ? PhysicReadPartPrefix(*settings, "") : TShortString();
	PhysicSystemParts parts(std::min(system.bodyCount, MOST_SYSTEM_BODIES));
	for (i32 i = 0; i < parts.Count(); i++) {
		PhysicSystemBody& body = system.bodies[i];
		if (CPhysic* part = SpawnBody(body, room, frame)) {
			PhysicInitTags(*part);
			PhysicNamePart(*part, prefix, body.name);
			parts.Set(i, part);
		}
	}
	JoinParts(system, parts, frame);
}

// --- Joint entities of constructions

static std::vector<CPhysicJoint*> FindJointEntities() {
	std::vector<CPhysicJoint*> joints;
	for (CEntity* entity : g_pEM->m_Entities) {
		if ((entity->m_dwType & ET_PHYSICJOINT) && static_cast<CPhysicJoint*>(entity)->m_pJoint) {
			joints.push_back(static_cast<CPhysicJoint*>(entity));
		}
	}
	return joints;
}

static void RegisterJoints(CPhysic& part, const std::vector<CPhysicJoint*>& entities) {
	std::vector<dxJoint*> joints;
	for (const CPhysicJoint* entity : entities) {
		if (entity->GetLinkSide(part) == 0) {
			continue;
		}
		joints.push_back(entity->m_pJoint);
		if (entity->m_pSecondJoint) {
			joints.push_back(entity->m_pSecondJoint);
		}
	}
	dxGeom* geom = part.GetGeom();
	if (!joints.empty() && geom && geom->construction_node) {
		dGeomConstructionRegisterJoints(geom, joints.data(), i32(joints.size()));
	}
}

void CPhysicSystem::RegisterConstructionJoints() {
	const std::vector<CPhysicJoint*> joints = FindJointEntities();
	if (joints.empty()) {
		return;
	}
	for (CEntity* entity : g_pEM->m_Entities) {
		CPhysic* part = CPhysic::From(entity);
		if (part && part->GetPartName() && (part->m_dwPhysicFlags & EPHF_CONSTRUCTIONPART)) {
			RegisterJoints(*part, joints);
		}
	}
}
