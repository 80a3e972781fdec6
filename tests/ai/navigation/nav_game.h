// A small level with a graph that a test draws.
#pragma once

#include <filesystem>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/level_state.h"
#include "host/world/world.h"
#include "tests/entities/entity_game.h"

struct NavGame : TestFolder, EntityGame {
	struct Link {
		i32 from, to;
		u32 flags = 0;
		f32 length = 0; // 0: the straight way
		u8 badCount = 1;
	};

	CNodeStorage& ground = *g_pGroundNodes;

	explicit NavGame(const std::string& solids = "") {
		Write("levels/test/test.map", "room hall\nvolume -20000 -5000 -20000  20000 5000 20000\n" + solids);
		REQUIRE(host.world->Load("levels/test/test.map") == "");
		SetLevelNames("test", "levels/test", "test.map");
		em.m_nRooms = 1;
	}
	~NavGame() {
		FlushEntities();
		host.world->Clear();
	}

	// The links of a node must follow one another.
	static void Draw(const std::vector<QVec3>& places, const std::vector<Link>& links = {}, u32 nodeFlags = 0) {
		CNodeStorage& ground = *g_pGroundNodes;
		ground.Clear();
		REQUIRE(ground.AllocateNodes(i32(places.size())));
		REQUIRE(ground.AllocateLinks(i32(links.size())));
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].id = i16(i);
			ground.nodes[i].pos = places[size_t(i)];
			ground.nodes[i].flags = u16(nodeFlags);
		}
		for (i32 i = 0; i < ground.linkCount; i++) {
			const Link& drawn = links[size_t(i)];
			TNavNode& from = ground.nodes[drawn.from];
			from.links = from.linkCount++ ? from.links : &ground.links[i];
			ground.links[i].target = i16(drawn.to);
			ground.links[i].flags |= u16(drawn.flags);
			ground.links[i].badCount = drawn.badCount;
			ground.links[i].length = drawn.length > 0 ? drawn.length : Distance(from.pos, places[size_t(drawn.to)]);
		}
		ground.loaded = true;
	}
	i32 IdAt(const QVec3& place) {
		const TNavNode* node = ground.FindNode(place);
		return node ? node->id : NO_NODE;
	}
	uintmax_t FileSize() { return std::filesystem::file_size("levels/test/test.nds"); }
};
