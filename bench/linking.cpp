// Linking all nodes of a graph: with each node's ground point found once for the pass, and once for each pair of nodes.
#include <chrono>
#include <cstdio>

#include "game/core/ai_timer.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"
#include "tests/support/test_host.h"

static constexpr i32 SIDE = 63; // nodes along each side of a square

static void Measure(const char* what, bool forEachPair) {
	CNodeEditor& editor = *g_pNodeEditor;
	editor.DeleteAllLinks();
	g_nAITraces = 0;
	const auto start = std::chrono::steady_clock::now();
	CGroundPoints shared;
	i32 links = 0;
	for (i32 id : editor.nodes) {
		if (forEachPair) {
			CGroundPoints own;
			editor.TestNodeLinks(editor.nodes[id], NLF_AUTO, false, own);
		} else {
			editor.TestNodeLinks(editor.nodes[id], NLF_AUTO, false, shared);
		}
		links += editor.nodes[id].linkCount;
	}
	const std::chrono::duration<f64> time = std::chrono::steady_clock::now() - start;
	std::printf("%-28s %6.1f s  %6.1f million traces  %d links\n", what, time.count(), f64(g_nAITraces) * 1e-6, links);
}

int main() {
	const TestFolder folder;
	TestGame game;
	folder.Write("levels/plain/plain.map",
	             "room plain\nvolume -90000 0 -90000  90000 20000 90000\nbox -90000 -100 -90000  90000 0 90000\n");
	if (const std::string error = game.host.StartLevel("plain"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	game.host.commands.Run(-1, "startdebug");
	if (!CNodeEditor::Create()) {
		std::puts("the node editor doesn't open");
		return 1;
	}
	for (i32 i = 0; i < SIDE * SIDE; i++) {
		g_pNodeEditor->AddNode({f32(i % SIDE - SIDE / 2) * 2000, 300, f32(i / SIDE - SIDE / 2) * 2000});
	}
	std::printf("%d nodes\n", g_pNodeEditor->nodes.GetCount());
	Measure("ground once for the pass", false);
	Measure("ground once for each pair", true);
	CNodeEditor::Destroy();
	return 0;
}
