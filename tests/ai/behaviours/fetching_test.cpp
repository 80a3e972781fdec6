// Soldiers of the sample level who fetch things.
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/entities/manager/entity_manager.h"
#include "host/world/model_store.h"
#include "tests/support/test_host.h"

// He has room for a second gun, and entered the level in a way that lets him pick up items.
struct FetchGame : SampleCopy, TestGame {
	CActor* soldier = nullptr;

	FetchGame() {
		static constexpr char MODEL[] = "models/mifs/characters/soldier.mif";
		folder.Write(MODEL, folder.Read(MODEL) + "tag itemslot7 Bip01_Spine2 -180 0 -80  60 0 0 item \"weapon$mp40\"\n");
		host.models->Clear(); // other tests have read the model without the slot
		REQUIRE(host.StartLevel("sample") == "");
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		soldier = static_cast<CActor*>(g_pEM->FindEntityByName("guard1"));
		REQUIRE(soldier);
		soldier->AIC_WakeUp();
		host.RunFrames(10);
		soldier->SetPosition({46000, 20, 4000}, {}, soldier->room);
		soldier->m_dwActorState |= AISS_REVIVED;
	}
	// Whether the condition becomes true within that many seconds of the game.
	template <class Condition>
	bool Happens(i32 seconds, Condition condition) {
		for (i32 frame = 0; frame < seconds * 60 && !condition(); frame++) {
			host.RunFrames(1);
		}
		return condition();
	}
};

TEST_CASE_FIXTURE(FetchGame, "He takes a second gun with a gesture, and medicine when he is hurt") {
	CEntity* gun = g_pEM->FindEntityByName("field_gun");
	REQUIRE(soldier->AIT_SetBehavior(-1, "finditems 20000"));
	CHECK(Happens(15, [&] { return soldier->m_iForcedAnimIndexHi != -1; }));
	CHECK(!soldier->HasSecondGun());
	CHECK(!soldier->m_pRootBehavior->CanStop(STOP_NOW));
	CHECK(Happens(3, [&] { return soldier->HasSecondGun(); }));
	CHECK(!gun->IsActive());
	CHECK(soldier->m_iForcedAnimIndexHi == -1);

	g_pEM->FindEntityByName("field_medikit")->SetPosition(gun->origin, {}, gun->room); // where a node is near
	soldier->m_fHealth = 40;
	std::fill(std::begin(soldier->m_nAmmo), std::end(soldier->m_nAmmo), 1000); // otherwise he would look for that first
	REQUIRE(soldier->AIT_SetBehavior(-1, "traveling normal 20000"));
	CHECK(Happens(15, [&] { return soldier->m_fHealth > 40; }));
}
