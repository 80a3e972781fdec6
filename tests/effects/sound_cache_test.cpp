#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "game/effects/sound_cache.h"
#include "tests/support/test_host.h"

// Registers a sound behind the cache's back.
static i32 HandleOf(TestHost& host, const char* name) {
	return host.host.sounds.RegisterSoundName(name);
}

TEST_CASE("a sound is announced once, however its name is written") {
	TestHost host;
	CSoundCache cache;
	const i32 sound = cache.Precache("waves\\doors\\creak.wav");
	CHECK(sound == HandleOf(host, "waves/doors/creak"));
	host.recorder.Clear();
	CHECK(cache.Precache("waves/doors/creak") == sound);
	CHECK(cache.Precache("waves/doors/creak.ogg") == sound);
	CHECK_FALSE(host.Printed("precached sound"));

	CHECK(cache.Precache("") == -1);
	CHECK(cache.Precache(nullptr) == -1);
}

TEST_CASE("a refused sound is tried again and stands in a save once") {
	TestHost host;
	TestFolder folder;
	CSoundCache cache;
	host.host.sounds.failing = {"waves/late"};
	CHECK(cache.Precache("waves/late") == -1);
	CHECK(cache.Precache("waves/late") == -1);
	host.host.sounds.failing.clear();
	const i32 sound = cache.Precache("waves/late");
	CHECK(sound != -1);

	CMedia writer(false);
	REQUIRE(writer.OpenForWrite("sounds", "sav"));
	cache.Archive(writer);
	writer.Close();

	// The running table's handle counts when the save has another.
	CSoundCache loaded;
	CMedia reader(false);
	REQUIRE(reader.OpenForRead("sounds", "sav"));
	loaded.Archive(reader);
	reader.Close();
	CHECK_FALSE(reader.failed);
	host.recorder.Clear();
	loaded.Dump();
	CHECK(host.Printed((std::to_string(sound) + " 'waves/late'").c_str()));
	CHECK(loaded.Precache("waves/late") == sound);
	CHECK(host.recorder.log.size() == 3);
}

TEST_CASE("a save that ends within the table fails") {
	TestHost host;
	TestFolder folder;
	CMedia writer(false);
	REQUIRE(writer.OpenForWrite("sounds", "sav"));
	writer.Mark("<CSoundCache>");
	u32 count = 0xFFFFFFFF;
	writer.Archive(count);
	writer.Close();

	CSoundCache cache;
	CMedia reader(false);
	REQUIRE(reader.OpenForRead("sounds", "sav"));
	cache.Archive(reader);
	CHECK(reader.failed);
	reader.Close();
}
