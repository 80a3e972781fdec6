// A world of its own for tests, with files from memory.
#pragma once

#include "engine/sys_timer.h"
#include "host/recorder.h"
#include "host/world/model_store.h"
#include "host/world/world.h"

#include <cmath>
#include <cstring>
#include <map>

struct WorldFixture {
	std::map<std::string, std::string> files;
	Recorder recorder;
	CSysTimer clock;
	FileReader reader = [this](const std::string& name, std::string* text) {
		auto known = files.find(name);
		return known != files.end() && (*text = known->second, true);
	};
	ModelStore models{reader, clock, recorder};
	World world{reader, models, clock, recorder};

	void Advance(f32 seconds) { clock.SetTime(clock.t + u32(std::lround(seconds * 1000))); }
	std::string Load(const std::string& text) {
		files["test.map"] = text;
		return world.Load("test.map");
	}
	TraceResult Trace(const QVec3& start, const QVec3& end, const BBox& box = {}, i32 mask = 0) {
		TraceResult result;
		std::memset(static_cast<void*>(&result), 0, sizeof(result));
		result.room = 0x12001;
		world.Trace(&result, &start, &end, &box, mask);
		return result;
	}
};
