// The geom that carries another one at an offset.
#include "game/physics/library/aabb.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/error.h"
#include "game/physics/library/mass.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

namespace {

// Saved transforms inside transforms that go deeper are damaged.
constexpr int MAX_TRANSFORM_DEPTH = 16;

} // namespace

dxGeomTransform::ChildInPlace::ChildInPlace(dxGeomTransform* transform)
	: child(transform->obj), offset_pos(child->pos), offset_R(child->R), child_body(child->body) {
	child->pos = transform->final_pos;
	child->R = transform->final_R;
	child->body = transform->body;
}

dxGeomTransform::ChildInPlace::~ChildInPlace() {
	child->pos = offset_pos;
	child->R = offset_R;
	child->body = child_body;
}

dxGeomTransform::dxGeomTransform() : dxGeom(true) {
	type = dGeomTransformClass;
	dSetIdentity(final_R);
}

dxGeomTransform::~dxGeomTransform() {
	if (cleanup)
		delete obj;
}

void dxGeomTransform::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Int(cleanup, 1);
	context.Int(infomode, 1);
	context.Vector(final_pos, 1);
	context.Matrix(final_R, 1);
	context.Object(obj, 2);
}

void dxGeomTransform::LinkLoaded(dxSerializeContext& context) {
	dxGeom::LinkLoaded(context);
	dxGeom* child = obj;
	for (int depth = 0; child && child->type == dGeomTransformClass; depth++) {
		if (depth == MAX_TRANSFORM_DEPTH) {
			context.Error("%s contains itself", GetName());
			return;
		}
		child = static_cast<dxGeomTransform*>(child)->obj;
	}
	if (!obj)
		return;
	const bool otherPart = obj->construction_node && obj->construction_node != construction_node;
	if (!child->pos || obj->parent_space || obj->body || obj->tome || otherPart) {
		context.Error("%s holds a geom that belongs elsewhere", GetName());
		obj = nullptr;
		return;
	}
	// Marks the child as taken.
	obj->tome = &obj;
}

void dxGeomTransform::ComputeFinalPose() {
	dMultiply0_331(final_pos, R, obj->pos);
	for (int i = 0; i < 3; i++)
		final_pos[i] += pos[i];
	final_pos[3] = pos[3];
	dMultiply0_333(final_R, R, obj->R);
	final_R[3] = final_R[7] = final_R[11] = 0;
}

void dxGeomTransform::computeAABB() {
	if (!obj) {
		AabbSetEmpty(aabb);
		return;
	}
	ComputeFinalPose();
	ChildInPlace in_place(this);
	obj->computeAABB();
	std::copy_n(obj->aabb, 8, aabb);
}

void dxGeomTransform::ComputeAABBForced() {
	computeAABB();
	if (obj)
		obj->flags &= ~GEOM_AABB_BAD;
}

dReal dxGeomTransform::get_max_radius(const dReal* point) {
	if (!obj)
		return 0;
	ComputeFinalPose();
	ChildInPlace in_place(this);
	return obj->get_max_radius(point);
}

void dxGeomTransform::UpdateCollideMask() {
	if (!obj)
		return;
	obj->category_bits = category_bits;
	obj->collide_bits = collide_bits;
	obj->UpdateCollideMask();
}

void dxGeomTransform::SetConstructionNode(dxConstructionNode* node) {
	construction_node = node;
	if (obj)
		obj->SetConstructionNode(node);
}

void dxGeomTransform::ConstructionRequest(const dConstructionRequest& request) {
	if (request.kind == dConstructionRequest::OFFSET) {
		if (obj)
			obj->ConstructionRequest(request);
		return;
	}
	dxGeom::ConstructionRequest(request);
	if (request.kind != dConstructionRequest::MASS && request.body && request.body != body)
		dGeomAttachToBody(this, request.body);
	if (!obj)
		return;

	dMass mass;
	dConstructionRequest for_child = {request.kind, &mass};
	obj->ConstructionRequest(for_child);
	if (request.kind == dConstructionRequest::REBASE && request.frame) {
		const dReal* frame_pos = request.frame;
		const dReal* frame_R = request.frame + 4;
		dVector3 way = {obj->pos[0] - frame_pos[0], obj->pos[1] - frame_pos[1], obj->pos[2] - frame_pos[2]};
		dMultiply1_331(obj->pos, frame_R, way);
		obj->pos[3] = 0;
		dMatrix3 rotation = {};
		dMultiply1_333(rotation, frame_R, obj->R);
		dCopy12(obj->R, rotation);
	}
	dMassRotate(&mass, obj->R);
	dMassTranslate(&mass, obj->pos[0], obj->pos[1], obj->pos[2]);
	dMassAdd(request.mass, &mass);
}

void dxGeomTransform::Dump(FILE* file, int indent) {
	const char* prefix = dDumpIndent(4 * indent);
	fprintf(file, "%s======================\n", prefix);
	fprintf(file, "%sTRANSFORM\n", prefix);
	dxGeom::Dump(file, indent);
	if (!obj)
		return;
	fprintf(file, "%s{\n", dDumpIndent(4 * indent));
	obj->Dump(file, indent + 1);
	fprintf(file, "%s}\n", dDumpIndent(4 * indent));
}

void dGeomTransformSetGeom(dxGeom* geom, dxGeom* child) {
	auto* transform = static_cast<dxGeomTransform*>(geom);
	if (transform->cleanup && transform->obj != child)
		delete transform->obj;
	transform->obj = child;
}

dxGeom* dGeomTransformGetGeom(dxGeom* geom) {
	return static_cast<dxGeomTransform*>(geom)->obj;
}

void dGeomTransformSetCleanup(dxGeom* geom, i32 cleanup) {
	static_cast<dxGeomTransform*>(geom)->cleanup = cleanup;
}

i32 dGeomTransformGetCleanup(dxGeom* geom) {
	return static_cast<dxGeomTransform*>(geom)->cleanup;
}

void dGeomTransformSetInfo(dxGeom* geom, i32 infomode) {
	static_cast<dxGeomTransform*>(geom)->infomode = infomode;
}

i32 dGeomTransformGetInfo(dxGeom* geom) {
	return static_cast<dxGeomTransform*>(geom)->infomode;
}

} // namespace physics
