// A game with a console whose answers can be checked.
#pragma once

#include <doctest/doctest.h>

#include <initializer_list>
#include <string>
#include <utility>

template <class Game>
struct Asking : Game {
	using Game::Game;

	// The text that a client's command prints; client -1 is the server itself.
	std::string Ask(i32 client, const std::string& line) {
		this->host.recorder.Clear();
		this->host.commands.Run(client, line);
		std::string answer;
		for (const std::string& text : this->host.recorder.Texts(LogKind::Print)) {
			answer += text + "\n";
		}
		return answer;
	}
	// Checks the complete answer to each line; "" means no answer.
	void Check(i32 client, std::initializer_list<std::pair<const char*, const char*>> cases) {
		for (const auto& [line, answer] : cases) {
			CAPTURE(line);
			CHECK(Ask(client, line) == (*answer ? std::string(answer) + "\n" : ""));
		}
	}
	// Whether any kind of console line holds the words.
	bool Answers(const std::string& line, const char* words) {
		return Ask(-1, line).find(words) != std::string::npos || this->game.Printed(words);
	}
};
