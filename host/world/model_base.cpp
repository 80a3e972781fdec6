#include "host/world/model_base.h"

#include "engine/sys_timer.h"
#include "host/format.h"
#include "host/recorder.h"
#include "host/world/box_tree.h"

void ModelBase::GetBounds(i32 kind, BBox* out) {
	recorder.Call("IModel::GetBounds", GetName(), kind);
	if (kind != 1) {
		*out = bounds;
		return;
	}
	Frame place = Place();
	Bounds world;
	for (i32 corner = 0; corner < 8; corner++) {
		world.Add(place.Out({corner & 1 ? bounds.max.x : bounds.min.x, corner & 2 ? bounds.max.y : bounds.min.y,
		                     corner & 4 ? bounds.max.z : bounds.min.z}));
	}
	*out = {ToFloat(world.min), ToFloat(world.max)};
}

i32 ModelBase::FindAnimation(const char* animation) {
	return recorder.Answer("IModel::FindAnimation", animation ? animations.Find(animation) : -1, GetName(), animation);
}

const char* ModelBase::GetAnimationName(i32 index) {
	const Animation* animation = animations.Get(u32(index));
	return recorder.Answer("IModel::GetAnimationName", animation ? animation->name.c_str() : (const char*)nullptr, GetName(), index);
}

bool ModelBase::StartAnimation(const char* animation, i32 channel) {
	i32 index = animation ? animations.Find(animation) : -1;
	if (index >= 0 && (channel == 0 || channel == 1) && channels[channel]) {
		::StartAnimation(channels[channel], u32(index), clock);
	}
	if (index < 0) {
		recorder.Add(LogKind::Warning, 0, Format("%s has no animation \"%s\"", GetName(), animation ? animation : ""));
	}
	return recorder.Answer("IModel::StartAnimation", index >= 0, GetName(), animation, channel);
}

bool ModelBase::SetAnimation(i32 index, u32 control) {
	static constexpr u32 BLEND = 0x100, PAUSE = 0x10000, GO_ON = 0x20000;
	recorder.Call("IModel::SetAnimation", GetName(), index, control);
	u32 channel = control & 0xFF;
	TAnimChannelState* record = channel < 2 ? channels[channel] : nullptr;
	if (!record) {
		return false;
	}
	if (control & (PAUSE | GO_ON)) {
		record->flags = (record->flags & ~1u) | (control & PAUSE ? 1 : 0);
		return true;
	}
	bool known = animations.Get(u32(index)) != nullptr;
	if (control & BLEND) {
		if (!known && index != -1) {
			return false;
		}
		if (record->blendAnimation != u32(index)) {
			record->blendAnimation = u32(index);
			record->blendFrame = 0;
			record->blendStart = clock.f;
		}
		return true;
	}
	if (known) {
		::StartAnimation(record, u32(index), clock);
	}
	return known;
}

void ModelBase::SetAnimState(TAnimChannelState* record, i32 channel) {
	recorder.Call("IModel::SetAnimState", GetName(), (const void*)record, channel);
	if (channel == 0) {
		// Another user has bound his record, so the upper channel is the last user's.
		if (record != channels[0]) {
			channels[1] = nullptr;
		}
		channels[0] = record;
	} else if (channel == 1) {
		channels[1] = record;
	}
}

TAnimChannelState* ModelBase::GetAnimState(i32 channel) {
	recorder.Call("IModel::GetAnimState", GetName(), channel);
	return channel == 0 || channel == 1 ? channels[channel] : nullptr;
}

void ModelBase::Update(bool advance) {
	recorder.Call("IModel::Update", GetName(), advance);
	if (!advance) {
		Pose();
		return;
	}
	for (TAnimChannelState* record : channels) {
		if (record) {
			AdvanceAnimation(record, animations.Get(record->animation), clock);
		}
	}
}

bool ModelBase::HasFrameEvents(i32 kind, i32 animation) {
	return recorder.Answer("IModel::HasFrameEvents", animations.HasLines(kind, animation), GetName(), kind, animation);
}

void ModelBase::GetFrameEvents(i32 kind, i32 animation, f32 from, f32 to, FrameEventList* out) {
	recorder.Call("IModel::GetFrameEvents", GetName(), kind, animation, from, to);
	animations.FindLines(kind, animation, from, to, out);
}

void ModelBase::SetSkin(const void* skin) {
	recorder.Call("IModel::SetSkin", GetName(), skin);
}
