// The steps that show the game, and that compare what was shown.
#include "host/format.h"
#include "host/script.h"
#include "host/show.h"

#include <sstream>

std::string ScriptRunner::Show(const std::string& rest) {
	using ShowAll = std::string (*)(Host & host, const std::string& filter);
	using ShowClientThing = std::string (*)(Host & host, i32 client, const std::string& filter);
	static constexpr std::pair<const char*, ShowAll> lists[] = {
		{"entities", ShowEntities}, {"entity", ShowEntity}, {"rooms", ShowRooms},   {"memory", ShowMemory}, {"variables", ShowVariables},
		{"commands", ShowCommands}, {"times", ShowTimes},   {"fields", ShowFields}, {"menu", ShowMenu},
	};
	static constexpr std::pair<const char*, ShowClientThing> ofClients[] = {{"player", ShowPlayer}, {"client", ShowSentEntities}};

	std::string words = rest;
	const std::string what = TakeWord(words);
	std::string error = "there is nothing to show for \"" + what + "\"";
	for (const auto& [name, show] : lists) {
		if (what == name) {
			shown = show(host, words);
			error.clear();
		}
	}
	for (const auto& [name, show] : ofClients) {
		if (what == name) {
			const std::string who = TakeWord(words);
			i32 client;
			if (!ReadNumber(who, &client) || !host.IsClientConnected(client)) {
				return "client \"" + who + "\" is not connected";
			}
			shown = show(host, client, words);
			error.clear();
		}
	}
	if (what == "log") {
		error = ShowLog(words);
	}
	if (error.empty()) {
		output(shown);
	}
	return error;
}

// Each kind continues where it was last shown.
std::string ScriptRunner::ShowLog(const std::string& rest) {
	std::string text = rest;
	const std::string kind = TakeWord(text);
	LogKind wanted{};
	if (!kind.empty() && !FindLogKind(kind, &wanted)) {
		return "the log has no \"" + kind + "\"";
	}
	shown.clear();
	if (kind == "draw") {
		for (const DrawnShape& shape : host.recorder.drawn) {
			AddLine(shown, "draw " + DescribeShape(shape), text);
		}
		return "";
	}
	const std::map<std::string, u64> seen = logShownTo;
	for (const LogEntry& entry : host.recorder.log) {
		const std::string name = LogKindName(entry.kind);
		const auto before = seen.find(name);
		if ((kind.empty() || entry.kind == wanted) && (before == seen.end() || entry.number > before->second)) {
			AddLine(shown, Format("%s time=%.3f frame=%u ", name.c_str(), f64(entry.time), entry.frame) + Trim(entry.text), text);
			logShownTo[name] = entry.number;
		}
	}
	return "";
}

std::string ScriptRunner::Expect(const std::string& rest) {
	failedExpectation = shown.find(rest) == shown.npos;
	return failedExpectation ? "expected, but missing: " + rest : "";
}

std::string ScriptRunner::Reject(const std::string& rest) {
	failedExpectation = shown.find(rest) != shown.npos;
	return failedExpectation ? "not expected, but there: " + rest : "";
}

std::string ScriptRunner::Keep(const std::string& rest) {
	kept = shown;
	return "";
}

std::string ScriptRunner::Same(const std::string& rest) {
	std::istringstream before(kept), now(shown);
	std::string wanted, line;
	while (std::getline(before, wanted)) {
		if (!std::getline(now, line) || line != wanted) {
			failedExpectation = true;
			return "missing now: " + wanted;
		}
	}
	failedExpectation = bool(std::getline(now, line));
	return failedExpectation ? "new since then: " + line : "";
}
