#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "tests/support/test_host.h"

#include <map>
#include <set>

// The host's calls for its clients, as seen by a module with a single entity.
namespace {
struct FakeManager final : IEntityManager {
	std::map<i32, std::vector<UserCmd>> commands;
	std::vector<bool> fullPoses;
	std::set<i32> bodies;
	bool entityIsSent = true;

	i32 GetFirstEntity() override { return -1; }
	i32 GetNextEntity(i32) override { return -1; }
	i32 GetEntityCount() override { return 0; }
	CEntityState* GetEntityState(i32) override { return nullptr; }
	void Trace(TraceResult*, CEntity*, u32, const QVec3*, const QVec3*, const BBox*, i32) override {}
	void TraceEx(TraceResult*, const CEntityState*, QVec3, QVec3, BBox, i32, i32, bool) override {}
	i32 GetClientEntityStates(i32, CEntityState* out, i32) override {
		out->dwNumber = 7;
		out->dwFlags = 0x4000000;
		return entityIsSent;
	}
	i32 GetEntityExtraData(i32, void** data, bool full) override {
		fullPoses.push_back(full);
		return 0;
	}
	void GetPlayerState(i32, PlayerStateRecord*) override {}
	void UserInput(i32 client, const UserCmd* command) override { commands[client].push_back(*command); }
	RemovalList* GetRemovalList() override { return nullptr; }
	bool IsTypeFiltered(i32) override { return false; }
	bool IsCutsceneCameraActive() override { return false; }
	bool IsSavingAllowed() override { return true; }
	bool ClientConnect(i32, const char*, const char*, const char*, const char*) override { return true; }
	void ClientSpawn(i32 client, i32) override { bodies.insert(client); }
	void ChangeClientInfo(i32, const char*, const char*, const char*, const char*) override {}
	void ClientDisconnect(i32 client) override { bodies.erase(client); }
	i32 GetClientEntity(i32 client) override { return bodies.count(client) ? client : NO_ENTITY; }
	bool GetClientInfo(i32, ClientInfoRecord*) override { return false; }
	bool GetEntityClientNumber(i32, i32*) override { return false; }
	bool IsEntityRemoved(i32) override { return false; }
	void PostEventToEntity(i32, CEvent*) override {}
	void ClientCommand(i32, const char*) override {}
	void InitClientConfigVars(i32, i32) override {}
	void SetClientConfigVar(i32, const char*, const char*) override {}
	i32 GetAttachSlotId(const char*, const char*, i32*) override { return -1; }
	void GetLocalPlayerAngles(QEuler*) override {}
	i32 CallLevelStrings(const char*) override { return 0; }
	void SetServerConfigVar(const char*, const char*) override {}
};

FakeManager* s_manager;

void FillExports(GameImport*, GameExport* exports) {
	exports->pEntityManager = s_manager;
	exports->InitGame = exports->ShutdownGame = exports->LevelEnd = exports->GameFrame = exports->PhysicFrame = [] {};
	exports->ResumeGame = exports->CustomRender = [] {};
	exports->SpawnEntities = [](const char*, const char*, const char*) {};
	exports->SetPhysicThreadRunning = [](bool) {};
	exports->ArchiveGame = [](CMedia* media) { media->Mark("GAME"); };
}

struct ClientsGame : TestFolder, TestHost {
	FakeManager manager;

	ClientsGame() {
		s_manager = &manager;
		Write("levels/one/one.map", "room hall\nvolume 0 0 0  1000 1000 1000\n");
		host.console.SetVariableInt("sv_maxclients", 2);
		REQUIRE(host.StartModule(FillExports) == "");
		REQUIRE(host.StartLevel("one") == "");
	}
	~ClientsGame() { host.StopModule(); }
};
} // namespace

TEST_CASE("A client's commands begin with his first frame, and tell keys and the frame's length") {
	ClientsGame game;
	REQUIRE(game.host.ConnectClient(1, "Ann") == "");
	game.host.GetClient(1).input = {.buttons = UB_FIRE, .forward = 100, .side = -1};
	game.host.RunFrame();
	REQUIRE(game.manager.commands[1].size() == 1);
	const UserCmd& sent = game.manager.commands[1][0];
	CHECK(sent.buttons == (UB_FIRE | UB_FORWARD | UB_LEFT));
	CHECK(sent.seconds == doctest::Approx(0.016));

	CHECK(game.host.ConnectClient(0, "Bob") == "");
	CHECK(game.host.ConnectClient(2, "Cid").find("sv_maxclients is 2") != std::string::npos);
}

TEST_CASE("The whole pose of an entity is asked for only when it comes into view") {
	ClientsGame game;
	game.host.ConnectClient(0, "Ann");
	game.host.RunFrames(2);
	game.manager.entityIsSent = false;
	game.host.RunFrame();
	game.manager.entityIsSent = true;
	game.host.RunFrames(2);
	CHECK(game.manager.fullPoses == std::vector<bool>{true, false, true, false});
}

TEST_CASE("After a load the players go on with what they did, and players who joined after the save are told to leave") {
	ClientsGame game;
	game.host.ConnectClient(0, "Ann");
	game.host.GetClient(0).input.forward = 100;
	game.host.RunFrame();
	REQUIRE(game.host.Save("a") == "");
	game.host.ConnectClient(1, "Bob");
	REQUIRE(game.host.Load("a") == "");
	game.manager.commands.clear();
	game.host.RunFrame();
	REQUIRE(game.manager.commands[0].size() == 1);
	CHECK(game.manager.commands[0][0].forward == 100);
	CHECK(game.manager.commands[1].empty());
	CHECK(game.Printed("\"Bob\" is not in the saved game"));
}
