// The common base of model files and level objects: a name, a handle, and animations on bound records.
#pragma once

#include "engine/model.h"
#include "host/world/animation.h"

class CSysTimer;
class Recorder;

class ModelBase : public IModel {
public:
	ModelBase(const CSysTimer& clock, Recorder& recorder) : clock(clock), recorder(recorder) {}
	virtual ~ModelBase() = default;

	i32 GetId() override { return handle; }
	const char* GetName() override { return name.c_str(); }
	void GetBounds(i32 kind, BBox* out) override;

	i32 FindAnimation(const char* animation) override;
	const char* GetAnimationName(i32 index) override;
	bool StartAnimation(const char* animation, i32 channel) override;
	bool SetAnimation(i32 index, u32 control) override;
	void SetAnimState(TAnimChannelState* record, i32 channel) override;
	TAnimChannelState* GetAnimState(i32 channel) override;
	void Update(bool advance) override;
	bool HasFrameEvents(i32 kind, i32 animation) override;
	void GetFrameEvents(i32 kind, i32 animation, f32 from, f32 to, FrameEventList* out) override;
	void SetSkin(const void* skin) override;
	i32 GetEditorValue() override { return 0; }

	std::string name;
	i32 handle = -1;
	BBox bounds; // in its own frame
	AnimationSet animations;

protected:
	// The model's present place.
	virtual Frame Place() = 0;
	// Computes everything that depends on the records.
	virtual void Pose() = 0;

	const CSysTimer& clock;
	Recorder& recorder;
	TAnimChannelState* channels[2] = {};
};
