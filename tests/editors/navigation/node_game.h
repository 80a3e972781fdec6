// The node editor over a wide flat floor at height 0, under the open sky. The designer is an entity without a body.
#pragma once

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/must.h"
#include "game/editors/navigation/node_editor.h"
#include "tests/entities/level_game.h"

struct NodeGame : LevelGame {
	// With these solids on the floor.
	explicit NodeGame(const std::string& solids = "") {
		StartLevel(solids);
		Run("startdebug");
		Run("begineditnodes");
		REQUIRE(g_pNodeEditor);
	}
	void StartLevel(const std::string& solids = "") {
		Start("box -50000 -100 -50000 50000 0 50000\n" + solids);
		designer = em.Create(ET_DUMMY);
		em.m_nSelectedEntity = designer->dwNumber;
	}
	void Run(const std::string& line) { host.commands.Run(-1, line); }
	void Set(const char* variable, const char* value) { host.console.SetVariableString(variable, value); }
	void MoveTo(const QVec3& place) { designer->SetOrigin(place); }
	void Choose(std::initializer_list<i32> items) {
		for (i32 item : items) {
			REQUIRE(host.services.menu.Choose(item));
		}
	}

	CNodeEditor& Editor() { return *g_pNodeEditor; }
	TEditNode& Node(i32 id) {
		TEditNode* node = Editor().GetNode(id);
		REQUIRE(node);
		return *node;
	}
	void AddNodes(std::initializer_list<QVec3> places) {
		for (const QVec3& place : places) {
			REQUIRE(Editor().AddNode(place));
		}
	}
	// Sets the lengths to the distances in the level.
	TEditLink& Link(i32 from, i32 to, u16 flags = 0) {
		TEditLink* link = Node(from).AddLink();
		REQUIRE(link);
		link->target = i16(to);
		link->length = Distance(Node(from).pos, Node(to).pos);
		link->flags |= flags;
		return *link;
	}
	std::vector<i32> Selected() {
		std::vector<i32> ids;
		for (i32 id : Editor().nodes) {
			if (Editor().nodes[id].isSelected) {
				ids.push_back(id);
			}
		}
		return ids;
	}
	// Checks conditions that every list of links must always meet.
	void CheckLinks() {
		for (i32 id : Editor().nodes) {
			const TEditNode& node = Editor().nodes[id];
			i32 count = 0;
			const TEditLink* last = nullptr;
			for (const TEditLink* link = node.linkHead; link; link = link->next) {
				CHECK(link->prev == last);
				CHECK(Editor().GetNode(link->target));
				last = link;
				count++;
			}
			CHECK(node.linkTail == last);
			CHECK(node.linkCount == count);
		}
	}

	CEntity* designer = nullptr;
};
