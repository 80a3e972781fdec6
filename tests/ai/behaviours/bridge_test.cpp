// Two soldiers on a bridge three metres above the ground, with a platform at each end. It may also lead down from a higher one.
#include <algorithm>
#include <cmath>

#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/actor/actor_game.h"

struct BridgeGame : ActorGame {
	static constexpr f32 LENGTH = 16000, TOP = 3000;

	CActor* friendly = nullptr;

	BridgeGame(i32 width, i32 drop)
		: ActorGame("", SETTINGS,
	                MakeSolids(width / 2, drop) + "object friendly 8\nat 8000 " + std::to_string(i32(TOP) + drop / 2 + 20) +
	                    " 0\nproperties\nentity_type monster\nname 'friendly'\n"
	                    "model 'models/mifs/characters/soldier.mif'\ninitserver\n{\n" +
	                    SETTINGS + "\n}\nend\n") {
		DrawWay(f32(drop));
		friendly = static_cast<CActor*>(g_pEM->FindEntityByName("friendly"));
		actor->SetPosition({200, TOP + f32(drop) + 20, 0}, {}, actor->room);
		for (CActor* soldier : {actor, friendly}) {
			soldier->Send(NewEvent(ET_ForceWakeUp));
			REQUIRE(soldier->m_pMaster);
			soldier->m_pMaster->Suspend(); // only the test gives orders
		}
	}
	static std::string MakeSolids(i32 halfWidth, i32 drop) {
		const std::string side = std::to_string(halfWidth), high = std::to_string(i32(TOP) + drop);
		return "box -4000 0 -3000  0 " + high + " 3000\nbox 16000 0 -3000  20000 3000 3000\nbox 0 2800 -" + side + "  16000 3000 " + side +
		       "\n" + (drop > 0 ? "ramp 0 3000 -" + side + "  16000 " + high + " " + side + " up -x\n" : "");
	}
	// The links are as broad as the air beside the bridge.
	static void DrawWay(f32 drop) {
		static constexpr i32 NODES = 9;
		static constexpr f32 STEP = LENGTH / (NODES - 1);
		CNodeStorage& ground = *g_pGroundNodes;
		ground.Clear();
		REQUIRE(ground.AllocateNodes(NODES));
		REQUIRE(ground.AllocateLinks(2 * (NODES - 1)));
		TNavLink* next = ground.links;
		for (i32 i = 0; i < NODES; i++) {
			TNavNode& node = ground.nodes[i];
			node.id = i16(i);
			node.pos = {f32(i) * STEP, TOP + drop * f32(NODES - 1 - i) / (NODES - 1) + 300, 0};
			node.height = 2400;
			node.links = next;
			for (i32 neighbour : {i - 1, i + 1}) {
				if (neighbour >= 0 && neighbour < NODES) {
					*next++ = {i16(neighbour), NO_ENTITY, STEP, NLF_AUTO, 1, 0, 2400, 2400};
					node.linkCount++;
				}
			}
		}
		ground.loaded = true;
		ground.IndexNodes(false);
		REQUIRE(ground.SaveStorage());
		REQUIRE(ground.LoadStorage());
	}

private:
	static inline const std::string SETTINGS = "side nazi\nmonstertype soldier\nbodytype humanlike\naddweapon mp40";
};

TEST_CASE("A soldier walks round a friend on a broad bridge, and doesn't step off a narrow one for him") {
	struct Row {
		i32 width, drop;
	};
	for (const Row& row : {Row{300, 0}, {600, 0}, {2000, 0}, {2000, 8000}}) {
		CAPTURE(row.width);
		CAPTURE(row.drop);
		const bool isBroad = row.width == 2000;
		BridgeGame game(row.width, row.drop);
		game.host.RunFrames(10);
		REQUIRE(game.friendly->AIT_SetBehavior(-1, "none"));
		REQUIRE(game.actor->AIT_SetBehavior(-1, "movetopointexact walk forward walk (16000 3000 0) 1"));
		const QVec3& at = game.actor->origin;
		f32 lowest = at.y, aside = 0;
		for (i32 i = 0; i < 900; i++) {
			game.host.RunFrames(1);
			lowest = std::min(lowest, at.y);
			aside = std::max(aside, std::fabs(at.z));
		}
		CHECK(lowest > BridgeGame::TOP - 50);
		CHECK((aside > 500) == isBroad);
		CHECK(at.x > 9000);                                  // and past where the friend stood
		CHECK((!isBroad || game.friendly->origin.x < 8100)); // nobody is pushed down the stairs
	}
}
