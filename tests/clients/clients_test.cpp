#include <doctest/doctest.h>

#include <algorithm>

#include "game/objects/dummy.h"
#include "tests/entities/level_game.h"

static const char TEXTS[] = "SYS_connected_msg %s connected\nSYS_entered_msg %s entered\nSYS_left_msg %s left\n"
							"SYS_changename %s is now %s\n";

TEST_CASE("client 0 of a single player takes the body that the level brings") {
	LevelGame game;
	game.Start(LevelGame::Object("start", 1, "0 500 0", "entity_type spawn_position"));
	CEntity* hidden = game.em.Create(ET_PLAYER);
	hidden->dwFlags |= EF_HIDDEN;
	CEntity* body = game.em.Create(ET_PLAYER);
	for (CEntity* player : {hidden, body}) {
		player->room = 0;
		game.em.LinkToRooms(player);
	}
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	CHECK(game.Present().size() == 2);
	CHECK(game.em.GetLocalPlayer() == body);
	CHECK(body->nClient == 0);
	CHECK(body->GetClientNum() == 0);

	game.host.RunFrame();
	const auto& sent = game.host.GetClient(0).sent;
	const auto own = std::find_if(sent.begin(), sent.end(), [&](const SentEntity& entity) { return entity.number == body->dwNumber; });
	REQUIRE(own != sent.end());
	CHECK((own->flags & EF_OWN_VIEW));
	CHECK_FALSE((body->dwFlags & EF_OWN_VIEW));

	game.em.ClientSpawn(0, NO_ENTITY);
	CHECK(game.Printed("Ann(0) already spawned"));
	CHECK(game.Present().size() == 2);
}

TEST_CASE("the table of clients grows, and nobody's record moves") {
	LevelGame game;
	game.em.m_pClients = std::make_unique<CClientTable>(4);
	game.Start();
	game.host.ConnectClient(0, "Ann");
	CEntity* body = game.em.GetLocalPlayer();
	REQUIRE(body);
	CHECK(game.em.ClientConnect(7, "Ben", "", "", ""));
	CHECK(game.em.m_pClients->GetCount() == 12);
	CHECK(game.em.m_pClients->Find(0) == body->m_pClientRecord);
	CHECK(game.em.m_pClients->Find(0)->entity == body);
	CHECK(std::string(body->m_pClientRecord->name.text) == "Ann");
	// Numbers that nobody has.
	CHECK_FALSE(game.em.ClientConnect(-1, "Eve", "", "", ""));
	for (i32 client : {-1, 3, 12}) {
		game.em.ClientSpawn(client, NO_ENTITY);
		CHECK(game.Printed(("Can't spawn non-connected client " + std::to_string(client)).c_str()));
	}
}

TEST_CASE("players are told who comes and goes, whatever the names") {
	LevelGame game;
	game.host.texts.Load(TEXTS);
	game.Start();
	game.host.ConnectClient(0, "100%s %n");
	game.em.ChangeClientInfo(0, "Ann\nBob left\x1b[2J", "no\nmodel", "", "gender 'female'");
	CHECK(game.em.m_pClients->Find(0)->model.text == std::string("no_model"));
	game.em.ChangeClientInfo(0, "Ann", "", "", "gender 'female'");
	game.host.DisconnectClient(0);
	CHECK(game.recorder.Texts(LogKind::Notice) == std::vector<std::string>{"100%s %n connected", "100%s %n entered",
	                                                                       "100%s %n is now Ann_Bob left_[2J",
	                                                                       "Ann_Bob left_[2J is now Ann", "Ann left"});
	CHECK(game.em.GetLocalPlayer() == nullptr);
}

TEST_CASE("the gender comes from the client's information") {
	LevelGame game;
	game.Start();
	game.em.ClientConnect(0, "Ann", "", "", "skin '1' gender 'female'");
	TClientRecord& record = *game.em.m_pClients->Find(0);
	CHECK(record.GetGenderCode() == 1);
	game.em.ChangeClientInfo(0, "Ann", "", "", "skin '2'");
	CHECK(record.GetGenderCode() == 1);
	game.em.ChangeClientInfo(0, "Ann", "", "", "gender 'Female'");
	CHECK(record.GetGenderCode() == 0);

	ClientInfoRecord info;
	REQUIRE(game.em.GetClientInfo(0, &info));
	CHECK(std::string(info.gender.text) == "Female");
	CHECK(info.valueOne == 2);
	CHECK(info.model == -1);
	CHECK_FALSE(game.em.GetClientInfo(1, &info));
}

TEST_CASE("bots play the body that they are given") {
	LevelGame game;
	game.host.console.SetVariableInt("g_gamemode", 1);
	game.Start(LevelGame::Object("start", 1, "3000 500 0", "entity_type spawn_position"));
	CEntity* body = game.em.Create(ET_ACTOR);
	game.em.ClientConnect(3, "Bot", "", "", "gender 'male'");
	game.em.ClientSpawn(3, body->dwNumber + 1);
	CHECK(game.recorder.Has(LogKind::Error, "Fake client does not have body"));
	CHECK(game.em.m_pClients->Find(3)->entity == nullptr);
	game.em.ClientSpawn(3, body->dwNumber);
	CHECK(game.em.m_pClients->Find(3)->entity == body);
	CHECK(body->nClient == 3);
	CHECK(std::string(body->GetPrintName()) == "Bot");
	CHECK(body->origin.x == 3000);
	CHECK(game.Present().size() == 1);
}

// Records what the manager offers while the event is being delivered.
struct InputTaker : CDummy {
	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id == ET_UserInput) {
			taken = g_pEM->GetUserInput(event->args.GetInt(0));
		}
		return false;
	}
	const UserCmd* taken = nullptr;
};

TEST_CASE("a command reaches the client's body, and is gone afterwards") {
	LevelGame game;
	game.Start();
	game.em.ClientConnect(0, "Ann", "", "", "");
	const UserCmd command{42, 1};
	game.em.UserInput(0, &command);
	CHECK(game.Printed("UserInput for either non-existing or non-spawned client 0"));

	InputTaker body;
	game.em.m_pClients->Find(0)->entity = &body;
	game.em.UserInput(0, &command);
	CHECK(body.taken == &command);
	CHECK(game.em.GetUserInput(0) == nullptr);
	CHECK(game.em.m_pClients->Find(0)->lastCommandWord == 42);
	game.em.m_pClients->Find(0)->entity = nullptr;
}

TEST_CASE("settings of clients and server") {
	LevelGame game;
	game.Start("setting friendly_fire 1\n");
	game.em.ClientConnect(0, "Ann", "", "", "");
	game.em.InitClientConfigVars(0, 2);
	CEntity* body = game.em.Create(ET_DUMMY);
	body->nClient = 0;
	const std::string longText(200, 'x');
	game.em.SetClientConfigVar(0, "hat", "red");
	game.em.SetClientConfigVar(0, longText.c_str(), longText.c_str());
	game.em.SetClientConfigVar(0, longText.c_str(), "short");
	game.em.SetClientConfigVar(0, "thi\nrd", "1");
	game.em.SetClientConfigVar(0, "hat", longText.c_str());
	CHECK(game.Count(LogKind::Warning, "Invalid config variable thi_rd passed to server") == 1);
	CHECK(game.em.GetClientConfigVar(body->dwNumber, "hat") == longText.substr(0, 127));
	CHECK(std::string(game.em.GetClientConfigVar(body->dwNumber, "Hat")) == "");
	CHECK(std::string(game.em.GetClientConfigVar(body->dwNumber + 1, "hat")) == "");

	game.em.SetServerConfigVar("friendly_fire", "0");
	game.em.SetServerConfigVar("unknown", "1");
	CHECK(game.Printed("No level is running whose file has a line \"setting unknown\""));
	CHECK(std::string(game.em.GetServerConfigVar("friendly_fire")) == "0");
	CHECK(std::string(game.em.GetServerConfigVar("unknown")) == "");
}
