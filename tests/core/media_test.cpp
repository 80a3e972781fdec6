#include <doctest/doctest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>

#include "engine/client_records.h"
#include "engine/stream/media.h"
#include "game/core/events/event.h"
#include "tests/support/test_host.h"

namespace {

// Saves are written to an empty game folder.
struct SaveTest : TestHost {
	TestFolder folder;

	// Blocks in use, but for the texts of string slots, which stay with the slots.
	size_t Blocks() const {
		size_t blocks = 0;
		for (const TagReport& tag : host.memory.Report()) {
			blocks += tag.tag == TAG_TEXTS ? 0 : tag.blocks;
		}
		return blocks;
	}
};

std::string ReadFile() {
	std::ifstream file("saves/test.sav", std::ios::binary);
	return {std::istreambuf_iterator<char>(file), {}};
}

void WriteFile(const std::string& bytes) {
	std::filesystem::create_directories("saves");
	std::ofstream("saves/test.sav", std::ios::binary) << bytes;
}

// Archives in the given direction and returns whether the stream failed.
bool Run(bool write, const std::function<void(CMedia&)>& archive, bool tolerant = false, bool smallBuffer = false) {
	CMedia media(tolerant);
	REQUIRE((write ? media.OpenForWrite("test", "sav") : media.OpenForRead("test", "sav", smallBuffer)));
	archive(media);
	media.Close();
	return media.failed;
}

std::string Bytes(const std::function<void(CMedia&)>& archive) {
	CHECK_FALSE(Run(true, archive));
	return ReadFile();
}

std::string operator""_b(const char* text, size_t length) {
	return {text, length};
}

// One of everything, in values that differ from byte to byte.
struct Everything {
	bool flag = true;
	char character = 'x';
	u8 byte = 200;
	i16 small = -300;
	u16 word = 60000;
	i32 integer = -70000;
	u32 count = 4000000000u;
	i32 longWord = -5;
	f32 number = 1.25f;
	f64 fraction = 0.1;
	TShortString text{5, "short"};
	TPathString path{9, "some/path"};
	QVec3 vector{1, 2, 3};
	QEuler angles{4, 5, 6};
	f32 quaternion[4] = {7, 8, 9, 10};
	BBox box{{-1, -2, -3}, {1, 2, 3}};
	CEntityState state;
	UserCmd command{1, 2, 3, 4, 5, 6, 7, 8};
	char buffer[300] = "a text in a buffer";
	char* own = nullptr;
	char* none = nullptr;
	char16_t* wide = nullptr;
	char* tagged = nullptr;
	u8 raw[1000];
	CVarsContainer values;

	Everything() {
		state.nModel = 77;
		state.nBoneController[0] = 11;
		state.nBoneController[1] = 12;
		state.aBoneController[1].roll = 13;
		state.channels[1].frame = 14.5f;
		state.dwAttachedItems = 15;
		for (i32 i = 0; i < 1000; i++) {
			raw[i] = static_cast<u8>(i * 7);
		}
	}
	~Everything() {
		for (void* block : {static_cast<void*>(own), static_cast<void*>(wide), static_cast<void*>(tagged)}) {
			im->Free(block);
		}
	}
	void Archive(CMedia& media) {
		media.Mark("Everything");
		media.Archive(flag);
		media.Archive(character);
		media.Archive(byte);
		media.Archive(small);
		media.Archive(word);
		media.Archive(integer);
		media.Archive(count);
		media.ArchiveLong(longWord);
		media.Archive(number);
		media.Archive(fraction);
		media.Archive(text);
		media.Archive(path);
		media.Archive(vector);
		media.Archive(angles);
		media.Archive(quaternion);
		media.Archive(box);
		media.Archive(state);
		media.Archive(command);
		media.ArchiveString(buffer, sizeof buffer);
		media.ArchiveString(own);
		media.ArchiveString(none);
		media.ArchiveWideString(wide);
		media.ArchiveBuffer(2, tagged);
		media.ArchiveRaw(raw, sizeof raw);
		media.Archive(values);
	}
};

char* Copy(const char* text) {
	return std::strcpy(static_cast<char*>(im->Alloc(std::strlen(text) + 1, 0)), text);
}

void Fill(Everything& all) {
	all.own = Copy("a text of its own, longer than a small buffer: ");
	std::string longText(600, 'z');
	all.tagged = Copy(longText.c_str());
	all.wide = static_cast<char16_t*>(im->Alloc(6, 0));
	std::memcpy(all.wide, u"wi", 6);
	all.values.AddString("text");
	all.values.AddInt(-4);
	all.values.AddFloat(0.5f);
	all.values.AddVector({1, 2, 3});
}

} // namespace

TEST_CASE("values stand in the file behind their tags") {
	SaveTest test;
	CHECK(Bytes([](CMedia& m) { m.Mark("CEvtTarget"); }) == "\x0A\0\0\0\x06\0\0\0\x0A\0\0\0\x14\0\0\0CEvtTarget"_b);
	CHECK(Bytes([](CMedia& m) {
			  bool yes = true;
			  f32 one = 1;
			  m.Archive(yes);
			  m.Archive(one);
		  }) == "\0\0\0\0\x01\x08\0\0\0\0\0\x80\x3F"_b);
	CHECK(Bytes([](CMedia& m) {
			  char* none = nullptr;
			  m.ArchiveString(none);
		  }) == "\x10\0\0\0\x06\0\0\0\xFF\xFF\xFF\xFF"_b);
	CHECK(Bytes([](CMedia& m) {
			  f32 quaternion[4] = {0, 0, 0, 1};
			  m.Archive(quaternion);
		  }) == "\x0E\0\0\0\x08\0\0\0\0\0\x80\x3F\x08\0\0\0\0\0\0\0\x08\0\0\0\0\0\0\0\x08\0\0\0\0\0\0\0"_b);

	// The bone controllers of an entity's state alternate: number 0, angles 0, number 1, angles 1.
	CEntityState state;
	state.nBoneController[0] = 0x11;
	state.nBoneController[1] = 0x22;
	const std::string bytes = Bytes([&](CMedia& m) { m.Archive(state); });
	const size_t first = 8 * 8 + 2 * 28;
	CHECK(bytes.substr(first, 8) == "\x06\0\0\0\x11\0\0\0"_b);
	CHECK(bytes.substr(first + 8 + 28, 8) == "\x06\0\0\0\x22\0\0\0"_b);
	CHECK(bytes.size() == first + 2 * (8 + 28) + 2 * (4 * 5 + 10 * 8 + 3 * 28 + 8) + (4 + 2 * 28) + 8);
}

TEST_CASE("everything comes back, through either buffer") {
	SaveTest test;
	const size_t blocks = test.Blocks();
	{
		Everything saved;
		Fill(saved);
		const std::string bytes = Bytes([&](CMedia& m) { saved.Archive(m); });
		for (const bool smallBuffer : {false, true}) {
			Everything loaded;
			std::memset(loaded.raw, 0, sizeof loaded.raw);
			loaded.state = {};
			loaded.buffer[0] = '\0';
			loaded.none = reinterpret_cast<char*>(1);
			CHECK_FALSE(Run(
				false, [&](CMedia& m) { loaded.Archive(m); }, false, smallBuffer));
			CHECK(loaded.none == nullptr);
			CHECK(std::string(loaded.buffer) == "a text in a buffer");
			CHECK(std::strlen(loaded.tagged) == 600);
			CHECK(loaded.values.GetVector(3).z == 3);
			// Saving the loaded values gives the same bytes.
			CHECK(Bytes([&](CMedia& m) { loaded.Archive(m); }) == bytes);
		}
	}
	CHECK(test.Lines().empty());
	CHECK(test.Blocks() == blocks);
	CHECK(test.host.strings.InUse() == 0);
}

TEST_CASE("events and argument lists keep their types") {
	SaveTest test;
	EventPtr event = NewEvent(ET_Hide, 2);
	event->args.AddString("text");
	event->args.AddVector({1, 2, 3});
	event->args.Add(CEventVar());
	CVarsContainer list;
	list.Add(CEventVar());
	list.AddInt(9);
	Run(true, [&](CMedia& m) {
		CEvent* bare = event.get();
		m.Archive(bare);
		m.Archive(list);
	});
	list.Clear();
	CEvent* bare = nullptr;
	CHECK_FALSE(Run(false, [&](CMedia& m) {
		m.Archive(bare);
		m.Archive(list);
	}));
	EventPtr loaded(bare);
	REQUIRE(loaded);
	CHECK(loaded->id == ET_Hide);
	CHECK(loaded->source == 2);
	REQUIRE(loaded->args.count == 3);
	for (i32 i = 0; i < 3; i++) {
		CHECK(loaded->args.values[i].Equals(event->args.values[i]));
	}
	// An empty value of a list has become an empty text.
	REQUIRE(list.count == 2);
	CHECK(list.values[0].type == EVT_STRING);
	CHECK(list.GetInt(1) == 9);
}

TEST_CASE("a wrong tag fails the stream, and later values keep what they hold") {
	SaveTest test;
	Run(true, [](CMedia& m) {
		f32 number = 1;
		i32 integer = 2;
		m.Archive(number);
		m.Archive(integer);
	});
	for (const bool tolerant : {true, false}) {
		u32 first = 5;
		i32 second = 6;
		CHECK(Run(
			false,
			[&](CMedia& m) {
				m.Archive(first);
				m.Archive(second);
			},
			tolerant));
		CHECK(first == 5);
		CHECK(second == 6);
		CHECK(test.Lines().empty() == tolerant);
	}
	CHECK(test.Printed("corrupted file (tag 8 instead of 6)"));
}

TEST_CASE("a table that has grown still takes the values of older saves") {
	SaveTest test;
	bool next = true;
	i32 values[4] = {5, 6, 7, 8};
	const auto archive = [&](size_t rows) {
		return [&values, &next, rows](CMedia& m) {
			m.ArchiveUnsignedRows({values, rows});
			m.Archive(next);
		};
	};
	Run(true, archive(2));
	std::fill_n(values, 4, 1);
	next = false;
	for (const bool smallBuffer : {false, true}) {
		CHECK_FALSE(Run(false, archive(4), false, smallBuffer));
		CHECK(std::vector<i32>(values, values + 4) == std::vector<i32>{5, 6, 1, 1});
		CHECK(next);
	}
	CHECK(Run(false, archive(1))); // a table that has lost rows
}

TEST_CASE("a buffer also takes the short text that older saves hold in its place") {
	SaveTest test;
	const size_t blocks = test.Blocks();
	for (const char* name : {"lorry", ""}) {
		for (const bool isOld : {false, true}) {
			TShortString saved;
			saved.Set(name);
			i32 next = 7;
			const std::string bytes = Bytes([&](CMedia& m) {
				char* text = saved.text;
				isOld ? m.Archive(saved) : m.ArchiveBuffer(2, text);
				m.Archive(next);
			});
			CHECK(bytes[0] == (isOld ? 10 : 22));
			char* loaded = nullptr;
			next = 0;
			CHECK_FALSE(Run(false, [&](CMedia& m) {
				m.ArchiveBuffer(2, loaded);
				m.Archive(next);
			}));
			CHECK(std::string(loaded ? loaded : "") == name);
			CHECK(next == 7);
			im->Free(loaded);
		}
	}
	CHECK(test.Blocks() == blocks);
}

TEST_CASE("parts that saves have gained are left out in older ones") {
	SaveTest test;
	static i32 first, second;
	const CMedia::Part archiveFirst = [](CMedia& m) { m.Archive(first); };
	const CMedia::Part archiveSecond = [](CMedia& m) { m.Archive(second); };
	first = second = 5;
	Run(true, [&](CMedia& m) { m.ArchiveLaterParts({archiveFirst}); });
	first = second = 1;
	CHECK_FALSE(Run(false, [&](CMedia& m) { m.ArchiveLaterParts({archiveFirst, archiveSecond}); }));
	CHECK(first == 5);
	CHECK(second == 1);
}

TEST_CASE("a wrong mark is told, and only a tolerant stream fails by it") {
	SaveTest test;
	Run(true, [](CMedia& m) { m.Mark("CDoor"); });
	CHECK(Run(
		false, [](CMedia& m) { m.Mark("CItem"); }, true));
	CHECK(test.Lines().empty());
	CHECK_FALSE(Run(false, [](CMedia& m) { m.Mark("CItem"); }));
	CHECK(test.recorder.Has(LogKind::Error, "CMedia::Mark : corrupted file (mark 'CDoor' instead of 'CItem')"));
}

TEST_CASE("texts that are too long for their place") {
	SaveTest test;
	std::string text(200, 'a');
	Run(true, [&](CMedia& m) {
		char* own = text.data();
		i32 next = 7;
		m.ArchiveString(own);
		m.Archive(next);
	});
	// A buffer keeps the part that fits, and reading continues behind the text.
	char buffer[10];
	i32 next = 0;
	CHECK_FALSE(Run(false, [&](CMedia& m) {
		m.ArchiveString(buffer, sizeof buffer);
		m.Archive(next);
	}));
	CHECK(std::string(buffer) == "aaaaaaaaa");
	CHECK(next == 7);

	WriteFile("\x0A\0\0\0\x06\0\0\0\xC8\0\0\0\x14\0\0\0"_b + text);
	TShortString name{3, "old"};
	CHECK(Run(false, [&](CMedia& m) { m.Archive(name); }));
	CHECK(name.text == std::string("old"));
	CHECK(test.recorder.Has(LogKind::Error, "CMedia::Archive : too long string!"));
}

TEST_CASE("a full disk fails the stream, at the latest when it is closed") {
	if (!std::filesystem::exists("/dev/full")) {
		return;
	}
	SaveTest test;
	std::filesystem::create_directories("saves");
	std::filesystem::create_symlink("/dev/full", "saves/test.sav");
	CMedia media(false);
	REQUIRE(media.OpenForWrite("test", "sav"));
	i32 value = 1;
	media.Archive(value);
	CHECK_FALSE(media.failed);
	media.Close();
	CHECK(media.failed);
	CHECK(test.Printed("Archiving fails (no space?)"));
}

TEST_CASE("damaged files are refused without harm") {
	SaveTest test;
	Everything saved;
	Fill(saved);
	const auto archive = [](Everything& all, CMedia& media) {
		all.Archive(media);
		CEvent* event = media.saving ? NewEvent(ET_Fire).release() : nullptr;
		if (media.saving) {
			event->args.AddString("name");
			event->args.AddInt(3);
		}
		media.Archive(event);
		if (event) {
			event->Delete();
		}
	};
	const std::string bytes = Bytes([&](CMedia& m) { archive(saved, m); });
	const i32 used = g_EventPool.GetUsedCount();
	const auto load = [&](const std::string& damaged) {
		WriteFile(damaged);
		Everything loaded;
		return Run(
			false, [&](CMedia& m) { archive(loaded, m); }, true, true);
	};

	for (size_t length = 0; length < bytes.size(); length += 7) {
		CAPTURE(length);
		CHECK(load(bytes.substr(0, length)));
	}
	// Every fourth byte is part of some tag, length or value.
	for (size_t at = 0; at < bytes.size(); at += 3) {
		std::string damaged = bytes;
		damaged[at] = static_cast<char>(damaged[at] ^ 0xFF);
		load(damaged);
	}
	CHECK(g_EventPool.GetUsedCount() == used);
}
