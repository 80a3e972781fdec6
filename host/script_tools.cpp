// The steps of developers: keys, mouse and menus, and the debugger for the level's scripts.
#include "host/format.h"
#include "host/script.h"

static bool IsOnOrOff(const std::string& word) {
	return word == "on" || word == "off";
}

// A key stays down until a line releases it.
std::string ScriptRunner::Key(const std::string& rest) {
	std::string words = rest;
	const std::string word = TakeWord(words);
	i32 code;
	if (!ReadNumber(word, &code) || (!words.empty() && words != "up")) {
		return "key needs a key's code, and may have \"up\"";
	}
	words == "up" ? host.input.Release(code) : host.input.Press(code);
	return "";
}

std::string ScriptRunner::Mouse(const std::string& rest) {
	std::string words = rest;
	const std::string word = TakeWord(words);
	i32 x, y;
	if (!ReadNumber(word, &x) || !ReadNumber(words, &y)) {
		return "mouse needs its movement x y";
	}
	host.input.MoveMouse(x, y);
	return "";
}

// Finds the item by its key. Many menus have no keys, and then its text counts.
std::string ScriptRunner::Choose(const std::string& rest) {
	const Menu& menu = host.services.menu;
	for (const std::vector<std::string>* list : {&menu.Keys(), &menu.Items()}) {
		const auto found = std::find(list->begin(), list->end(), rest);
		if (menu.IsOpen() && !rest.empty() && found != list->end()) {
			host.QueueMenuChoice(i32(found - list->begin()));
			return "";
		}
	}
	return menu.IsOpen() ? "the menu has no \"" + rest + "\"" : "no menu is open";
}

std::string ScriptRunner::Renderer(const std::string& rest) {
	if (!IsOnOrOff(rest)) {
		return "renderer needs \"on\" or \"off\"";
	}
	host.SetRenderer(rest == "on");
	return "";
}

// Breakpoints take effect at once. Other requests wait until a script stops, and are then handled one after the other.
// Without any, the script continues at once.
std::string ScriptRunner::Debug(const std::string& rest) {
	IEntityEditor* debugger = host.exports.pEntityEditor;
	std::string words = rest;
	const std::string what = TakeWord(words);
	if (!debugger || !host.IsLevelRunning()) {
		return NO_LEVEL;
	}
	auto& requests = host.services.debuggerRequests;
	if (what == "break") {
		const std::string file = TakeWord(words);
		i32 line;
		if (!ReadNumber(words, &line)) {
			return "debug break needs a file and a line";
		}
		debugger->ToggleBreakpoint(line, file.c_str());
	} else if (what == "watch" && !words.empty()) {
		requests.push_back([this, debugger, words] {
			host.recorder.Add(LogKind::Print, 0, "Debugger: " + words + " is " + OrEmpty(debugger->EvalWatch(words.c_str())));
		});
	} else if (what == "step" && words.empty()) {
		requests.push_back([debugger] { debugger->DebugStep(); });
	} else if (what == "continue" && words.empty()) {
		requests.push_back([debugger] { debugger->DebugContinue(); });
	} else {
		return "debug needs \"break FILE LINE\", \"watch TEXT\", \"step\" or \"continue\"";
	}
	return "";
}
