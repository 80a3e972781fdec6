#include <doctest/doctest.h>

#include "tests/support/test_host.h"

#include <cstring>

TEST_CASE("Names that mean the same file have one key; others are refused") {
	struct Case {
		const char* name;
		const char* model;
		const char* sound;
	};
	const Case cases[] = {
		{"Models\\Boxes\\Crate.MIF", "boxes/crate.mif", "models/boxes/crate"},
		{"boxes/./crate.mif", "boxes/crate.mif", "boxes/crate"},
		{"a.b/step", "a.b/step", "a.b/step"},
		{"/etc/passwd", "", ""},
		{"c:/x.mif", "", ""},
		{"boxes/../../x.mif", "", ""},
		{"", "", ""},
	};
	for (const Case& c : cases) {
		CAPTURE(c.name);
		CHECK(NormaliseModelName(c.name) == c.model);
		CHECK(NormaliseSoundName(c.name) == c.sound);
	}
}

TEST_CASE("Handles come from the name alone") {
	TestHost test;
	HandleTable first(test.recorder, "sound"), second(test.recorder, "sound");
	i32 shot = first.Register("shot", "Shot");
	first.Register("door", "door");
	second.Register("door", "door");
	CHECK(second.Register("shot", "shot") == shot);
	CHECK(shot > 0);
	CHECK(shot < 0x10000000);
	CHECK(*first.Name(shot) == "Shot");
	CHECK(first.Name(shot + 1) == nullptr);
	CHECK(test.Lines() == "");
}

// Two names with the same hash, found by trying.
TEST_CASE("Names whose hashes meet keep apart, also in a saved game") {
	TestHost test;
	HandleTable probe(test.recorder, "sound");
	std::unordered_map<i32, std::string> seen;
	std::string one, other;
	for (i32 i = 0; other.empty(); i++) {
		HandleTable single(test.recorder, "sound");
		std::string name = "s" + std::to_string(i);
		auto [known, isNew] = seen.emplace(single.Register(name, name), name);
		if (!isNew) {
			one = known->second;
			other = name;
		}
	}
	i32 handle = probe.Register(one, one);
	CHECK(probe.Register(other, other) == handle + 1);
	CHECK(test.Printed("share the handle"));

	// The other way round in the next process: the saved game brings the order back.
	HandleTable loaded(test.recorder, "sound");
	loaded.Restore(other, other, handle + 1);
	loaded.Restore(one, one, handle);
	CHECK(loaded.Register(other, other) == handle + 1);
	CHECK(loaded.Register(one, one) == handle);

	test.recorder.Clear();
	HandleTable late(test.recorder, "sound");
	late.Register(other, other);
	late.Restore(other, other, handle + 1);
	CHECK(test.Printed("in the saved game"));
}

TEST_CASE("Sounds need no file; messages that start them are told by name") {
	TestHost test;
	ResName name{};
	std::strcpy(name.text, "waves\\Shot.wav");
	i32 shot = gm->pCM->RegisterSound(&name);
	CHECK(gm->pSound->FindSound("waves/shot") == shot);
	CHECK(gm->pSound->FindSound("waves/none") == -1);
	CHECK(std::string(gm->pSound->GetSound(shot)->GetName()) == "waves\\Shot.wav");
	CHECK(gm->pSound->GetSound(-1) == nullptr);

	QVec3 origin;
	gm->WriteEventMessage(3, 2, 17, 4, shot);
	gm->Multicast(4, &origin);
	gm->WriteEventMessage(2, 17, 0x47, -1, 0);
	gm->Multicast(0x82, &origin);
	REQUIRE(test.recorder.sounds.size() == 1);
	CHECK(test.recorder.sounds[0].entity == 17);
	CHECK(test.recorder.sounds[0].channel == 4);
	CHECK(test.recorder.sounds[0].name == "waves\\Shot.wav");
	REQUIRE(test.recorder.messages.size() == 2);
	CHECK(test.recorder.messages[1].reliable);
	CHECK(test.recorder.messages[1].mode == 2);
}
