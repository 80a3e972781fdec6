// What an entity costs in a frame while it is awake.
#include <chrono>
#include <cstdio>

#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "host/world/world.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 ENTITIES = 1000;
constexpr i32 FRAMES = 200;

enum Features { PLAIN = 0, MODEL = 1, TAGS = 2, MOVES = 4 };

class Runner : public CEntity {
public:
	explicit Runner(u32 type) { m_dwType = type; }
	bool Move() override {
		origin.x = origin.x < 20000 ? origin.x + 50 : 0;
		return true;
	}
	i32 Update() override {
		CEntity::Update();
		AdvanceModel();
		return 1;
	}
};

std::string MakeModel() {
	std::string text = "bone bone0 -  0 100 0\n";
	for (i32 i = 1; i < 30; i++) {
		text += "bone bone" + std::to_string(i) + " bone" + std::to_string(i - 1) + "  0 50 0\n";
	}
	return text + "animation run frames 30 rate 30 loop\nserver 5 playsound 1 step\nkey 0 bone3 0 0 0\nkey 15 bone3 0 90 0\n";
}

void Measure(TestGame& game, const char* name, i32 features) {
	ResName file;
	file.Set("runner.mif");
	const i32 model = gm->pCM->RegisterModel(&file);
	for (i32 i = 0; i < ENTITIES; i++) {
		const i32 index = g_pEM->m_Entities.Take();
		Runner* runner = new Runner(features & MOVES ? ET_BULLET : ET_DUMMY);
		g_pEM->m_Entities[index] = runner;
		runner->dwNumber = index;
		runner->SetOrigin({f32(i * 20), 500, 500});
		runner->room = 0;
		g_pEM->LinkToRooms(runner);
		if (features & MODEL) {
			runner->nModel = model;
			runner->m_pModel = gm->pWorld->GetModel(model);
		}
		if (features & TAGS) {
			runner->InitTagArray();
		}
	}
	std::chrono::duration<f64, std::nano> time{};
	for (i32 i = 0; i < FRAMES; i++) {
		game.Advance(16);
		g_pSysTimer->Update(0);
		const auto start = std::chrono::steady_clock::now();
		g_pEM->Think();
		time += std::chrono::steady_clock::now() - start;
	}
	std::printf("%-52s %9.0f ns\n", name, time.count() / FRAMES / ENTITIES);
	FlushEntities();
}

} // namespace

int main() {
	TestFolder folder;
	folder.Write("models/runner.mif", MakeModel());
	folder.Write("test.map", "room a\nvolume 0 0 0  10000 4000 10000\nroom b\nvolume 10000 0 0  30000 4000 10000\n"
	                         "portal 1 a b  10000 1000 5000\nbox 0 -500 0  30000 0 10000\n");
	TestGame game;
	if (std::string error = game.host.world->Load("test.map"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	Measure(game, "an entity that stands", PLAIN);
	Measure(game, "with a shared model", MODEL);
	Measure(game, "that follows its rooms on the way", MOVES);
	Measure(game, "with a shared model of 30 bones posed every frame", MODEL | TAGS);
}
