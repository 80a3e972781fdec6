// Physics systems as breakable constructions: many entities on one body.
#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/core/game_cvars.h"
#include "game/core/hash_table.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/systems/physic_part_setup.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/stepper.h"

using namespace physics;

namespace {

struct SpawnOptions {
	SpawnOptions(CScript* settings, const char* defaultName);

	bool hide = false;
	bool fake = false;
	bool notDestructible = false;
	bool traceWater = false;
	TShortString prefix; // for the parts' names
};

class ConstructionSpawner {
public:
	ConstructionSpawner(PhysicSystemScript& system, const char* name, i32 room, CScript* settings, const char* defaultName)
		: system(system), name(name), room(room), settings(settings), options(settings, defaultName),
		  parts(std::min(system.bodyCount, MOST_SYSTEM_BODIES)), places(size_t(parts.Count())), geoms(MOST_SYSTEM_BODIES),
		  positions(MOST_SYSTEM_BODIES) {}

	void Spawn(const QMatrix4& frame);

private:
	bool MakeBody();
	void MakeParts();
	CPhysic* MakePart(i32 index);
	bool BuildPart(CPhysic& part, i32 index);
	void Centre();
	void LinkParts();
	void PlaceBody(const QMatrix4& frame);
	void FinishPart(CPhysic& part);

	PhysicSystemScript& system;
	const char* name;
	i32 room;
	CScript* settings;
	SpawnOptions options;

	dxBody* body = nullptr;
	dxSpace* space = nullptr; // of the construction
	dMass mass;
	PhysicSystemParts parts;
	std::vector<QMatrix4> places; // of the parts, in the file's frame
	std::vector<dxGeom*> geoms;   // of all parts
	std::vector<QVec3> positions;
	i32 geomCount = 0;
};

} // namespace

SpawnOptions::SpawnOptions(CScript* settings, const char* defaultName) {
	if (!settings) {
		return;
	}
	hide = settings->FindKeyword("hide", true);
	fake = !hide && settings->FindKeyword("fake", true);
	prefix = PhysicReadPartPrefix(*settings, defaultName);
	notDestructible = settings->FindKeyword("notdestructable", true);
	traceWater = settings->FindKeyword("trace_water", true);
}

bool ConstructionSpawner::MakeBody() {
	dxSpace* roomSpace = nullptr;
	if (room >= 0 && room < MAX_ROOMS) {
		g_pEM->m_Rooms[room].AddRef(true);
		roomSpace = g_pEM->m_Rooms[room].m_pSpace;
	}
	dxWorld* world = g_pPhysicThread->m_pWorld;
	body = dBodyCreate(world);
	dBodySetFiniteRotationMode(body, 1);
	space = dConstructionCreateNode(world, body, options.hide ? nullptr : roomSpace);
	if (!space) {
		gm->Warning(0, "Too many constructions: '%s' is left out", name);
		dBodyDestroy(body);
		return false;
	}
	dBodySetActiveGeom(body, space, 0);
	if (options.hide || options.fake) {
		dBodyFreeze(body);
		dBodyDisable(body);
	}
	dMassSetZero(&mass);
	return true;
}

// --- Parts

void ConstructionSpawner::MakeParts() {
	CHashTable names;
	for (i32 i = 0; i < parts.Count(); i++) {
		const TShortString& partName = system.bodies[i].name;
		if (!partName.IsEmpty()) {
			if (names.Find(partName.text, -1) != -1) {
				gm->Warning(0, "Warning: duplicate part name '%s' in construction '%s'", partName.text, name);
			}
			names.Insert(partName.text, i);
		}
		parts.Set(i, MakePart(i));
	}
}

CPhysic* ConstructionSpawner::MakePart(i32 index) {
	const PhysicSystemBody& record = system.bodies[index];
	const i32 shapes = record.contents.objectCount;
	CEntity* entity = shapes > 0 ? g_pEM->Create(shapes > 1 ? ET_COMPOSITEPHYSIC : ET_SIMPLEPHYSIC) : nullptr;
	if (!entity) {
		return nullptr;
	}
	CPhysic& part = *static_cast<CPhysic*>(entity);
	PhysicNamePart(part, options.prefix, record.name);
	if (options.traceWater) {
		part.m_dwState |= ESB_TRACE_WATER;
	}
	if (g_developer) {
		gm->DPrintf("Create construction node %d[%d]", i32(part.m_nUID), part.dwNumber);
	}
	if (options.hide) {
		PhysicHideNew(part);
	}
	PhysicInitPart(part, room, record.mifname.text);
	if (settings) {
		part.ReadPartScript(*settings, index);
	}
	if (BuildPart(part, index)) {
		return &part;
	}
	// Nothing of the body is the entity's.
	part.m_pBody = nullptr;
	part.m_dwPhysicFlags &= ~(EPHF_CONSTRUCTIONPART | EPHF_MASTER);
	part.Delete();
	return nullptr;
}

bool ConstructionSpawner::BuildPart(CPhysic& part, i32 index) {
	const PhysicSystemBody& record = system.bodies[index];
	places[size_t(index)] = PhysicMakeFrame(record.position, record.angles);
	PhysicPartSetup setup;
	setup.body = body;
	setup.space = space;
	setup.placement = places[size_t(index)];
	setup.record = &record;
	setup.shapes = &record.contents;
	setup.mass = &mass;
	setup.geoms = geoms.data() + geomCount;
	setup.positions = positions.data() + geomCount;
	setup.capacity = MOST_SYSTEM_BODIES - geomCount;
	setup.isMaster = !parts.GetFirst();
	const i32 added = part.BuildPhysic(setup);
	geomCount += added;
	return added > 0;
}

// --- The whole

// The shapes stand round the body, whose place is the common centre of mass.
void ConstructionSpawner::Centre() {
	const QVec3 centre = {mass.c[0], mass.c[1], mass.c[2]};
	for (i32 i = 0; i < geomCount; i++) {
		const QVec3 place = ToPhysic(positions[size_t(i)]) - centre;
		dGeomSetPosition(geoms[size_t(i)], place.x, place.y, place.z);
	}
	for (i32 i = 0; i < parts.Count(); i++) {
		if (CPhysic* part = parts.Get(i)) {
			part->SetConstructionFrame(ToGame(centre), places[size_t(i)]);
		}
	}
}

void ConstructionSpawner::LinkParts() {
	std::vector<std::vector<dxGeom*>> links(size_t(parts.Count()));
	for (i32 i = 0; i < system.jointCount; i++) {
		const PhysicJointDesc& joint = system.joints[i].desc;
		CPhysic *part1 = parts.Get(joint.body1), *part2 = parts.Get(joint.body2);
		if (!part1) {
			gm->Warning(0, "Warning: JOINT %d - body1 not exist", i);
		}
		if (!part2) {
			gm->Warning(0, "Warning: JOINT %d - body2 not exist", i);
		}
		if (part1 && part2 && part1 != part2) {
			links[size_t(joint.body1)].push_back(part2->GetGeom());
			links[size_t(joint.body2)].push_back(part1->GetGeom());
		}
	}
	for (i32 i = 0; system.jointCount > 0 && i < parts.Count(); i++) {
		if (CPhysic* part = parts.Get(i)) {
			dGeomConstructionSetLinks(part->GetGeom(), links[size_t(i)].data(), i32(links[size_t(i)].size()));
		}
	}
}

void ConstructionSpawner::PlaceBody(const QMatrix4& frame) {
	const QVec3 centre = {mass.c[0], mass.c[1], mass.c[2]};
	PhysicPlaceBody(body, ToPhysic(MatrixTransformPoint(frame, ToGame(centre))), Matrix3FromMatrix4(frame));
	dMassTranslate(&mass, -centre.x, -centre.y, -centre.z);
	dMassAdjust(&mass, std::sqrt(mass.mass));
	dBodySetMass(body, &mass);
	dBodyFixIfGrounded(body);
}

void ConstructionSpawner::FinishPart(CPhysic& part) {
	part.UpdateBounds();
	part.JoinConstructionBody();
	if (options.fake) {
		part.Hide(true);
	}
	if (options.notDestructible) {
		part.Send(MakeEvent(ET_PhysicControlDestruction, 1));
	}
	PhysicInitTags(part);
}

void ConstructionSpawner::Spawn(const QMatrix4& frame) {
	if (!MakeBody()) {
		return;
	}
	MakeParts();
	CPhysic* first = parts.GetFirst();
	if (!first) {
		gm->Warning(0, "No part of construction '%s' could be made", name);
		dBodyDestroy(body); // the construction goes with the next step
		return;
	}
	const auto forEachPart = [this](auto visit) {
		for (i32 i = 0; i < parts.Count(); i++) {
			if (CPhysic* part = parts.Get(i)) {
				visit(*part);
			}
		}
	};
	if (settings) {
		forEachPart([this](CPhysic& part) { part.ReadJointedBy(*settings); });
	}
	dGeomSetData(space, static_cast<CPhysicBase*>(first));
	if (g_developer) {
		gm->DPrintf("Set construction space root data to entity %d[%d]", i32(first->m_nUID), first->dwNumber);
	}
	Centre();
	LinkParts();
	PlaceBody(frame);
	forEachPart([this](CPhysic& part) { FinishPart(part); });
}

void CPhysicSystem::SpawnEntities(const char* name, i32 room, const QVec3& position, const QEuler& angles, CScript* settings,
                                  const char* defaultName) {
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	PhysicSystemScript* system = g_pPhysicLoaderCache ? g_pPhysicLoaderCache->LoadSystem(name) : nullptr;
	if (!system) {
		return;
	}
	ConstructionSpawner(*system, name, room, settings, defaultName).Spawn(PhysicMakeFrame(position, angles));
}
