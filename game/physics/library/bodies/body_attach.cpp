// Bodies that hang rigidly on others.
#include <initializer_list>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/error.h"
#include "game/physics/library/rotation.h"

namespace physics {

// Stores the body's pose in the carrier's frame, so that it stays valid while the carrier moves or
// turns, and puts the body at the head of the carrier's list.
int dBodyAttach(dxBody* body, dxBody* carrier, dReal strength) {
	if (body->attach_info)
		dDebug(0, "Body already attached");
	if (carrier->attach_info)
		dDebug(0, "Can't attach to attached body");
	auto* info = new dxAttachInfo;
	body->attach_info = info;
	info->strength = strength;
	info->to = carrier;
	dQMultiply1(info->rel_q, carrier->q, body->q);
	const dVector3 away = {body->pos[0] - carrier->pos[0], body->pos[1] - carrier->pos[1], body->pos[2] - carrier->pos[2], 0};
	dMultiply1_331(info->rel_pos, carrier->R, away);
	info->next = carrier->attached_list;
	carrier->attached_list = body;
	body->flags |= dBODY_ATTACHED;
	return 1;
}

int dBodyAttachApplyLoad(dxBody* body, const dReal* load) {
	if (!body->attach_info)
		return 0;
	dReal length = dLength3(load);
	// Loads use the strength up: from 100, a load of 30 leaves 70, and a following load of 80
	// detaches. A load equal to the rest still holds.
	if (length <= body->attach_info->strength) {
		body->attach_info->strength -= length;
		return 0;
	}
	dBodyDetach(body);
	return 1;
}

int dBodyDetach(dxBody* body) {
	dxAttachInfo* info = body->attach_info;
	if (!info)
		return 0;
	// Walks the addresses of the links, so removing the head of the list needs no case of its own.
	dxBody** link = &info->to->attached_list;
	while (*link && *link != body)
		link = &(*link)->attach_info->next;
	if (!*link)
		dDebug(0, "Can't find attached body in list");
	*link = info->next;
	delete info;
	body->attach_info = nullptr;
	body->flags &= ~dBODY_ATTACHED;
	// The freed body starts at rest, without the forces gathered while it hung.
	for (dReal* motion : {body->lvel, body->avel, body->facc, body->tacc})
		dSet4(motion, 0, 0, 0);
	return 1;
}

dxBody* dBodyGetAttachedTo(dxBody* body) {
	return body->attach_info ? body->attach_info->to : nullptr;
}

} // namespace physics
