// The space that compares each of its geoms with each.
#include "game/physics/library/aabb.h"
#include "game/physics/library/collision/packed_boxes.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

void dxSimpleSpace::Serialize(dxSerializeContext& context) {
	dxSpace::Serialize(context);
	context.Object(construction, 2);
}

void dxSimpleSpace::LinkLoaded(dxSerializeContext& context) {
	dxSpace::LinkLoaded(context);
	count = LinkLoadedList(context, first);
}

const char* dxSimpleSpace::GetName() const {
	if (!construction)
		return "dxSimpleSpace";
	static char name[64];
	snprintf(name, sizeof name, "dxSimpleSpace$%d", construction_number);
	return name;
}

void dxSimpleSpace::Dump(FILE* file, int indent) {
	dxSpace::Dump(file, indent);
	fprintf(file, "%s TYPE SIMPLE\n", dDumpIndent(4 * indent));
	fprintf(file, "%s{\n", dDumpIndent(4 * indent));
	int number = 0;
	for (dxGeom* geom = first; geom; geom = geom->next) {
		fprintf(file, "\n%s%d geom:\n", dDumpIndent(4 * (indent + 1)), number++);
		geom->Dump(file, indent + 1);
	}
	fprintf(file, "\n%s}\n", dDumpIndent(4 * indent));
}

void dxSimpleSpace::cleanGeoms() {
	if (!(flags & GEOM_DIRTY))
		return;
	lock_count++;
	for (dxGeom* geom = first; geom && geom->flags & GEOM_DIRTY; geom = geom->next) {
		if (dGeomIsSpace(geom))
			static_cast<dxSpace*>(geom)->cleanGeoms();
		geom->RefreshAABB();
		geom->flags &= ~GEOM_DIRTY;
	}
	lock_count--;
	MarkClean();
}

void dxSimpleSpace::collide(void* data, dNearCallback* callback) {
	lock_count++;
	cleanGeoms();
	for (dxGeom* g1 = first; g1; g1 = g1->next)
		for (dxGeom* g2 = g1->next; g2 && g1->HasAll(GEOM_TESTED_IN_SPACE); g2 = g2->next)
			if (g2->HasAll(GEOM_TESTED_IN_SPACE) && g1->BitsMatch(g2) && AabbOverlap(g1->aabb, g2->aabb))
				callback(data, g1, g2);
	lock_count--;
}

void dxSimpleSpace::collide2(void* data, dxGeom* geom, dNearCallback* callback) {
	lock_count++;
	cleanGeoms();
	geom->RefreshAABB();
	const dGeomClass* user_class = UserClassOf(geom);
	if (user_class && flags & SPACE_USER_CLASS_WHOLE) {
		if (geom->AABBTest(this, aabb)) {
			for (dxGeom* child = first; child; child = child->next)
				callback(data, child, geom);
			if (user_class->pass_done)
				user_class->pass_done();
		}
	} else {
		const auto meet = [=](dxGeom* child) {
			if (child->HasAll(GEOM_TESTED_IN_SPACE) && child->BitsMatch(geom))
				callback(data, child, geom);
		};
		if (packed)
			packed->MeetFrom(0, geom->aabb, meet);
		else
			for (dxGeom* child = first; child; child = child->next)
				if (AabbOverlap(child->aabb, geom->aabb))
					meet(child);
	}
	lock_count--;
}

dxSpace* dSimpleSpaceCreate(dxSpace* parent) {
	dxSpace* space = new dxSimpleSpace;
	if (parent)
		parent->add(space);
	return space;
}

} // namespace physics
