// The animations of models and level objects, and how they run.
#pragma once

#include "engine/entity_state.h"
#include "engine/model_records.h"
#include "host/world/vec.h"

#include <string>
#include <unordered_map>
#include <vector>

class CSysTimer;
class TextLines;

struct Animation {
	struct Line {
		f32 frame;
		std::string text;
	};
	// The place of a bone or of the whole object at a frame. Between two keys it moves evenly.
	struct Key {
		i32 bone; // -1 for the object
		f32 frame;
		Frame place;
	};

	std::string name;
	i32 frames = 1; // numbered from 0
	f32 rate = 30;  // frames in a second
	bool loops = false;
	f32 motion[2] = {};            // forwards and sideways, in a second
	std::vector<Line> lines[2];    // for the server and for clients, sorted by frame
	std::vector<Key> keys;         // by bone, then by frame
	std::vector<size_t> firstKeys; // where the keys of each bone begin, from bone -1 on, and the end of the last ones

	f32 LastFrame() const { return f32(frames - 1); }
	// The place of a bone at a frame. False when the animation doesn't move it.
	bool Sample(i32 bone, f32 frame, Frame* out) const;
};

class AnimationSet {
public:
	// Reads "animation NAME..." and the lines that follow, or an initserver line. False for other statements. Keys may name
	// the given bones; without bones, they place the whole object.
	bool ReadStatement(TextLines& lines, const std::vector<std::string>* bones);
	// Call this at the end of the file.
	void Finish();

	i32 Count() const { return i32(animations.size()); }
	const Animation* Get(u32 index) const { return index < animations.size() ? &animations[index] : nullptr; }
	i32 Find(const std::string& name) const; // -1 none

	bool HasLines(i32 kind, i32 animation) const;
	void FindLines(i32 kind, i32 animation, f32 from, f32 to, FrameEventList* out) const;

private:
	void ReadAnimation(TextLines& lines);
	Animation ReadProperties(TextLines& lines) const;

	std::vector<Animation> animations;
	std::unordered_map<std::string, i32> names;
	std::vector<std::string> initLines;
	bool hasInitLines = false;
	size_t open = 0, openCount = 0; // the descriptions of the last "animation" statement
};

// Starts an animation on the record at the present time.
void StartAnimation(TAnimChannelState* record, u32 animation, const CSysTimer& clock);
// Advances the record to the clock's time.
void AdvanceAnimation(TAnimChannelState* record, const Animation* animation, const CSysTimer& clock);
