// Saving and loading a full table of entities, compared with writing and reading the same bytes unprocessed.
#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "bench/timing.h"
#include "engine/stream/media.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

// The middle of several runs, in milliseconds.
static f64 Measure(const std::function<void()>& run) {
	return TimeRuns(15, run)[7] / 1000;
}

static void Archive(bool saving) {
	CMedia media(false);
	if (!(saving ? media.OpenForWrite("bench", "sav") : media.OpenForRead("bench", "sav"))) {
		std::exit(1);
	}
	g_pEM->External(media);
	media.Close();
	if (media.failed) {
		std::fprintf(stderr, "the save has failed\n");
		std::exit(1);
	}
}

int main() {
	TestFolder folder;
	TestGame game;
	std::filesystem::create_directories("saves");
	for (i32 i = 0; i < MAX_ENTITIES; i++) {
		CEntity* entity = g_pEM->Create(ET_CUSTOM);
		entity->room = i % 20;
		entity->SetName(("entity " + std::to_string(i)).c_str(), false);
		g_pEM->LinkToRooms(entity);
	}
	const f64 save = Measure([] { Archive(true); });
	const f64 load = Measure([] {
		FlushEntities();
		Archive(false);
	});
	std::string bytes = folder.Read("saves/bench.sav");
	const f64 write = Measure([&] {
		std::FILE* file = std::fopen("saves/plain", "wb");
		std::fwrite(bytes.data(), 1, bytes.size(), file);
		std::fclose(file);
	});
	const f64 read = Measure([&] {
		std::FILE* file = std::fopen("saves/plain", "rb");
		bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
		std::fclose(file);
	});
	std::printf("%d entities, %.1f MB\n", MAX_ENTITIES, f64(bytes.size()) / 1e6);
	std::printf("saving  %7.1f ms   the bytes alone %7.1f ms\n", save, write);
	std::printf("loading %7.1f ms   the bytes alone %7.1f ms\n", load, read);
}
