#include "host/world/level_object.h"

#include "host/recorder.h"

void LevelObject::Pose() {
	const TAnimChannelState* record = channels[0];
	const Animation* animation = record ? animations.Get(record->animation) : nullptr;
	if (animation && !animation->Sample(-1, record->frame, &moved)) {
		moved = {};
	}
}

Frame LevelObject::Place() {
	if (isPlaced) {
		return placed;
	}
	// Always computed from the record, so that nobody sees the place of the last frame.
	Pose();
	Frame place = {moved.rotation * rest.rotation, rest.position + moved.position};
	if (parent) {
		Frame parentPlace = parent->Place();
		const Frame& parentRest = parent->rest;
		// The place relative to the parent in its rest position.
		Frame own;
		for (i32 row = 0; row < 3; row++) {
			own.rotation.rows[row] = parentRest.rotation.In(place.rotation.rows[row]);
		}
		own.position = parentRest.In(place.position);
		place = own * parentPlace;
	}
	return place;
}

void LevelObject::GetTransform(QVec3* origin, QEuler* angles) {
	recorder.Call("IModel::GetTransform", GetName());
	Frame place = Place();
	if (origin) {
		*origin = ToFloat(place.position);
	}
	if (angles) {
		*angles = place.rotation.Angles();
	}
}

void LevelObject::SetTransform(const QVec3* origin, const QEuler* angles) {
	recorder.Call("IModel::SetTransform", GetName(), origin, angles);
	// All other objects are placed by their animation and their parent.
	if (isOwnGeometry) {
		isPlaced = true;
		placed = {Rotation(*angles), *origin};
	}
}

void LevelObject::GetDisplacement(QVec3* out) {
	recorder.Call("IModel::GetDisplacement", GetName());
	*out = ToFloat(Place().position - rest.position);
}

i32 LevelObject::GetPartCount(i32 partKind) {
	i32 count = animations.Count();
	for (LevelObject* above = parent; above && partKind == 1; above = above->parent) {
		count += above->animations.Count();
	}
	return recorder.Answer("IModel::GetPartCount", count, GetName(), partKind);
}
