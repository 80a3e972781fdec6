#include "host/world/animation.h"

#include "engine/sys_timer.h"
#include "host/world/text_lines.h"

#include <algorithm>
#include <bit>
#include <cmath>

bool Animation::Sample(i32 bone, f32 frame, Frame* out) const {
	const size_t place = size_t(bone + 1);
	if (place + 1 >= firstKeys.size() || firstKeys[place] == firstKeys[place + 1]) {
		return false;
	}
	const Key *first = &keys[firstKeys[place]], *end = keys.data() + firstKeys[place + 1];
	const Key* next = std::find_if(first, end, [&](const Key& key) { return !(key.frame <= frame); });
	if (next == first) {
		*out = first->place;
	} else if (next == end) {
		*out = (next - 1)->place;
	} else {
		const Key& before = *(next - 1);
		*out = Blend(before.place, next->place, (frame - before.frame) / (next->frame - before.frame));
	}
	return true;
}

static bool IsProperty(const std::string& word) {
	return word == "frames" || word == "rate" || word == "loop" || word == "motion" || word == "pose";
}

Animation AnimationSet::ReadProperties(TextLines& lines) const {
	Animation animation;
	while (lines.HasMore()) {
		if (lines.Take("frames")) {
			animation.frames = lines.Integer("the number of frames", 1, 100000);
		} else if (lines.Take("rate")) {
			animation.rate = f32(lines.Number("the frames in a second"));
			if (!(animation.rate > 0)) {
				lines.Fail("the frames in a second should be more than 0");
			}
		} else if (lines.Take("loop")) {
			animation.loops = true;
		} else if (lines.Take("pose")) {
			const std::string other = lines.Word("the animation with the pose");
			const Animation* known = Get(u32(Find(other)));
			if (!known) {
				lines.Fail("there is no animation \"" + other + "\" before this line");
			}
			animation.keys = known->keys;
		} else if (lines.Take("motion")) {
			animation.motion[0] = f32(lines.Number("the way forward in a second"));
			animation.motion[1] = f32(lines.Number("the way to the side in a second"));
		} else {
			lines.Fail("\"" + lines.Peek() + "\" is no property of an animation");
		}
	}
	return animation;
}

// Several names may share one description.
void AnimationSet::ReadAnimation(TextLines& lines) {
	open = animations.size();
	std::vector<std::string> given;
	do {
		given.push_back(lines.Word("the animation's name"));
	} while (lines.HasMore() && !IsProperty(lines.Peek()));
	Animation animation = ReadProperties(lines);
	for (const std::string& name : given) {
		// A later description replaces an included one with the same name.
		auto [known, isNew] = names.emplace(name, i32(animations.size()));
		animation.name = name;
		if (isNew) {
			animations.push_back(animation);
		} else if (given.size() == 1) {
			open = known->second;
			animations[open] = animation;
		} else {
			lines.Fail("the animation \"" + name + "\" is there already");
		}
	}
	openCount = given.size();
}

static Animation::Key ReadKey(TextLines& lines, f32 frame, const std::vector<std::string>* bones) {
	Animation::Key key = {-1, frame, {}};
	if (bones) {
		std::string name = lines.Word("the bone's name");
		auto bone = std::find(bones->begin(), bones->end(), name);
		if (bone == bones->end()) {
			lines.Fail("there is no bone \"" + name + "\"");
		}
		key.bone = i32(bone - bones->begin());
	} else {
		key.place.position = lines.Place("the way moved");
	}
	if (bones || lines.HasMore()) {
		key.place.rotation = Rotation(lines.Angles("the turn"));
	}
	if (bones && lines.HasMore()) {
		key.place.position = lines.Place("the way moved");
	}
	return key;
}

bool AnimationSet::ReadStatement(TextLines& lines, const std::vector<std::string>* bones) {
	if (lines.Take("initserver")) {
		hasInitLines = true;
		if (lines.HasMore()) {
			initLines.push_back(lines.Rest("the command"));
		}
		return true;
	}
	if (lines.Take("animation")) {
		ReadAnimation(lines);
		return true;
	}
	const std::string kind = lines.Peek();
	if (kind != "server" && kind != "client" && kind != "key") {
		return false;
	}
	lines.Word("");
	if (openCount == 0) {
		lines.Fail("this line should follow an animation");
	}
	const Animation& first = animations[open];
	const std::string word = lines.Peek();
	const f32 frame = lines.Take("last") ? first.LastFrame() : f32(lines.Number("the frame"));
	if (frame < 0 || frame > first.LastFrame()) {
		lines.Fail("the animation \"" + first.name + "\" has the frames 0 to " + std::to_string(first.frames - 1) + ", not " + word);
	}
	if (kind == "key") {
		const Animation::Key key = ReadKey(lines, frame, bones);
		for (size_t i = 0; i < openCount; i++) {
			animations[open + i].keys.push_back(key);
		}
		return true;
	}
	const std::string text = lines.Rest("the line's text");
	for (size_t i = 0; i < openCount; i++) {
		animations[open + i].lines[kind == "client"].push_back({frame, text});
	}
	return true;
}

void AnimationSet::Finish() {
	for (Animation& animation : animations) {
		for (auto& lines : animation.lines) {
			std::stable_sort(lines.begin(), lines.end(), [](const auto& a, const auto& b) { return a.frame < b.frame; });
		}
		std::stable_sort(animation.keys.begin(), animation.keys.end(),
		                 [](const auto& a, const auto& b) { return a.bone != b.bone ? a.bone < b.bone : a.frame < b.frame; });
		animation.firstKeys.clear();
		for (size_t i = 0; i < animation.keys.size(); i++) {
			while (animation.firstKeys.size() <= size_t(animation.keys[i].bone + 1)) {
				animation.firstKeys.push_back(i);
			}
		}
		animation.firstKeys.push_back(animation.keys.size());
	}
}

i32 AnimationSet::Find(const std::string& name) const {
	auto known = names.find(name);
	return known == names.end() ? -1 : known->second;
}

bool AnimationSet::HasLines(i32 kind, i32 animation) const {
	kind &= 0xFF;
	if (kind == 2) {
		return animation == -1 && hasInitLines;
	}
	const Animation* of = Get(u32(animation));
	return of && (kind == 0 || kind == 1) && !of->lines[kind].empty();
}

void AnimationSet::FindLines(i32 kind, i32 animation, f32 from, f32 to, FrameEventList* out) const {
	static constexpr i32 CAPACITY = i32(std::size(FrameEventList().lines));
	out->count = 0;
	if (!HasLines(kind, animation)) {
		return;
	}
	auto add = [&](const std::string& text) {
		if (out->count < CAPACITY) {
			out->lines[out->count++] = text.c_str();
		}
	};
	if ((kind & 0xFF) == 2) {
		for (const std::string& text : initLines) {
			add(text);
		}
		return;
	}
	const Animation& of = animations[animation];
	const auto& lines = of.lines[kind & 0xFF];
	// Backwards means that the animation has passed its end or was started again.
	bool restarted = to < from;
	if (restarted && of.loops && !(kind & 0x100)) {
		for (const auto& line : lines) {
			if (line.frame > from) {
				add(line.text);
			}
		}
	}
	for (const auto& line : lines) {
		bool begun = restarted || line.frame > from || (line.frame == 0 && from == 0 && to > 0);
		if ((kind & 0x100) || (begun && line.frame <= to)) {
			add(line.text);
		}
	}
}

// The last update was at the start time plus the time played. After some days floats can't tell one frame from the next, so
// the clock's milliseconds are stored too. They count unless somebody else has changed the start time, as loading does.
static f32 TakeStep(TAnimChannelState* record, const CSysTimer& clock) {
	const bool isOurs = record->hostWord == std::bit_cast<i32>(record->startTime);
	const i32 passed = i32(clock.t - u32(record->hostRest[0]));
	const f32 since = std::round((clock.f - (record->startTime + record->played)) * 1000) * 0.001f;
	return std::max(0.0f, isOurs ? f32(passed) * 0.001f : since);
}

static void NoteTime(TAnimChannelState* record, const CSysTimer& clock) {
	record->hostWord = std::bit_cast<i32>(record->startTime);
	record->hostRest[0] = i32(clock.t);
}

void StartAnimation(TAnimChannelState* record, u32 animation, const CSysTimer& clock) {
	if (record->animation != animation) {
		record->changed = 1;
	}
	record->animation = animation;
	record->finished = 0;
	record->frame = 0;
	record->startTime = clock.f;
	record->played = 0;
	record->motion = {};
	record->frameMotion = {};
	NoteTime(record, clock);
}

void AdvanceAnimation(TAnimChannelState* record, const Animation* animation, const CSysTimer& clock) {
	const f32 step = TakeStep(record, clock);
	if ((record->flags & 1) || !animation) {
		record->startTime = clock.f - record->played;
		record->frameMotion = {};
		NoteTime(record, clock);
		return;
	}
	NoteTime(record, clock);
	record->played += step;
	f32 speed = record->speed == 0 ? 1 : record->speed;
	f32 before = record->frame, frame = before + step * speed * animation->rate;
	f32 moved = step * speed;
	record->finished = 0;
	if (animation->loops) {
		// The last frame is followed by frame 0. A position of exactly 0 always means the start.
		f32 length = f32(animation->frames);
		if (frame > length || frame < 0) {
			frame = std::fmod(frame, length);
			if (frame <= 0) {
				frame = frame + length;
			}
		}
	} else {
		f32 last = animation->LastFrame();
		if (frame >= last) {
			moved = std::max(0.0f, (last - before) / animation->rate);
			frame = last;
			record->finished = 1;
		}
		frame = std::max(frame, 0.0f);
	}
	record->frame = frame;
	record->frameMotion = {animation->motion[0] * moved, 0, animation->motion[1] * moved};
	record->motion.x += record->frameMotion.x;
	record->motion.z += record->frameMotion.z;
}
