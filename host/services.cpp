#include "host/services.h"

#include "engine/game_export.h"
#include "engine/number_text.h"
#include "host/format.h"
#include "host/host.h"
#include "host/utf16.h"

void ScreenText::PrintAt(i32 x, i32 y, const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	recorder.drawn.push_back({DrawnShape::Text, colour, {f32(x), f32(y), 0}, std::move(text)});
}

void ScreenText::PrintAt3D(f32 x, f32 y, f32 z, const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	recorder.drawn.push_back({DrawnShape::Text3D, colour, {x, y, z}, std::move(text)});
}

bool Menu::Show(const PopupMenuRecord* menu) {
	recorder.Call("IPopupMenu::Show", menu ? menu->count : 0);
	if (!menu || menu->count <= 0) {
		Close();
		return true;
	}
	if (refuse || !menu->items) {
		return false;
	}
	std::vector<std::string> newItems, newKeys;
	for (i32 i = 0; i < menu->count; i++) {
		newItems.push_back(menu->items[i] ? menu->items[i] : "");
		newKeys.push_back(menu->keys && menu->keys[i] ? menu->keys[i] : "");
	}
	PopupMenuRecord newRecord = *menu;
	Close();
	items = std::move(newItems);
	keys = std::move(newKeys);
	record = newRecord;
	open = true;
	return true;
}

bool Menu::Choose(i32 item) {
	if (!open || item < 0 || item >= i32(items.size())) {
		return false;
	}
	PopupMenuRecord chosen = record;
	open = false;
	if (chosen.callback) {
		chosen.callback(item, chosen.user);
	}
	if (chosen.release) {
		chosen.release(chosen.user);
	}
	return true;
}

void Menu::Close() {
	if (open) {
		open = false;
		if (record.release) {
			record.release(record.user);
		}
	}
}

DebugDisplay::DebugDisplay(Recorder& recorder, Menu& menu) : recorder(recorder), menu(menu) {
	for (i32 i = 0; i < 32; i++) {
		fields.push_back({Format("param%d", i)});
	}
	for (const char* name : {"enemyinfo", "friendinfo", "friendvis", "enemyvis", "aitimer", "masterinfo", "actorinfo", "actorcount",
	                         "mastercount", "corpscount"}) {
		fields.push_back({name});
	}
}

i32 DebugDisplay::FindField(const char* name) {
	for (size_t i = 0; i < fields.size(); i++) {
		if (name && fields[i].name == name) {
			return recorder.Answer("IDebugDisplay::FindField", i32(i), name);
		}
	}
	return recorder.Answer("IDebugDisplay::FindField", -1, name);
}

void DebugDisplay::EnableField(i32 field, i32 on) {
	recorder.Call("IDebugDisplay::EnableField", field, on);
	if (field >= 0 && field < i32(fields.size())) {
		fields[size_t(field)].enabled = on != 0;
	}
}

void DebugDisplay::SetFieldText(i32 field, const char16_t* fmt, ...) {
	va_list arguments;
	va_start(arguments, fmt);
	std::string text = fmt ? FormatWide(fmt, arguments) : "";
	va_end(arguments);
	recorder.Call("IDebugDisplay::SetFieldText", field, text);
	if (field >= 0 && field < i32(fields.size())) {
		fields[size_t(field)].text = std::move(text);
	}
}

void TextDatabase::Load(const std::string& content) {
	entries.clear();
	for (size_t start = 0; start < content.size();) {
		size_t end = std::min(content.find('\n', start), content.size());
		std::string line = content.substr(start, end - start);
		start = end + 1;
		if (line.ends_with('\r')) {
			line.pop_back();
		}
		size_t keyEnd = line.find_first_of(" \t");
		if (line.empty() || line[0] == '#' || keyEnd == line.npos) {
			continue;
		}
		Entry entry;
		size_t text = std::min(line.find_first_not_of(" \t", keyEnd), line.size());
		if (line[text] == '[') {
			entry.seconds = ParseFloat(line.c_str() + text + 1);
			size_t bracket = std::min(line.find(']', text), line.size() - 1);
			text = std::min(line.find_first_not_of(" \t", bracket + 1), line.size());
		}
		entry.text = Utf8ToUtf16(line.substr(text));
		entries[line.substr(0, keyEnd)] = std::move(entry);
	}
}

const char16_t* TextDatabase::GetText(const char* key, i32* kind) {
	std::string name = key ? key : "";
	auto known = entries.find(name);
	if (known != entries.end()) {
		return known->second.text.c_str();
	}
	// The key takes the place of a missing text, without "%", because texts are used as formats.
	std::string shown = name;
	std::erase(shown, '%');
	return unknown.try_emplace(name, Utf8ToUtf16(shown)).first->second.c_str();
}

bool TextDatabase::HasEntry(const char* key, i32* kind) {
	return recorder.Answer("ITextDatabase::HasEntry", key && entries.find(key) != entries.end(), key);
}

f32 TextDatabase::GetNumber(const char* key, i32* kind) {
	auto known = key ? entries.find(key) : entries.end();
	return recorder.Answer("ITextDatabase::GetNumber", known == entries.end() ? 0.0f : known->second.seconds, key);
}

i32 LevelStrings::GetCount(i32 kind) {
	return recorder.Answer("ILevelStrings::GetCount", kind == 1 ? i32(settings.size()) : 0, kind);
}

bool LevelStrings::GetEntry(i32 kind, i32 index, const char** name, const char** value) {
	bool exists = kind == 1 && index >= 0 && index < i32(settings.size());
	if (exists) {
		*name = settings[size_t(index)].name.c_str();
		*value = settings[size_t(index)].value.c_str();
	}
	return recorder.Answer("ILevelStrings::GetEntry", exists, kind, index);
}

void LevelStrings::SetEntry(const char* name, const char* value) {
	recorder.Call("ILevelStrings::SetEntry", name, value);
	if (!name) {
		return;
	}
	for (Setting& setting : settings) {
		if (setting.name == name) {
			setting.value = value ? value : "";
			return;
		}
	}
	settings.push_back({name, value ? value : ""});
}

i32 LevelStrings::GetTextId(const char* key) {
	std::string name = key ? key : "";
	return recorder.Answer("ILevelStrings::GetTextId", queues.Register(name, name), key);
}

void LevelStrings::ApplyRules(const char* text) {
	recorder.Add(LogKind::Message, 0, Format("rules \"%s\"", text ? text : ""));
}

TypeRegistry::Type& TypeRegistry::Add(const char* operation, const char* name, i32 size) {
	recorder.Call(operation, name, size);
	Type& type = types.emplace_back();
	type.name = name ? name : "";
	type.size = size;
	return type;
}

ITypeBuilder* TypeRegistry::RegisterClass(const char* name, i32 size) {
	return &Add("ITypeRegistry::RegisterClass", name, size);
}

IValueBuilder* TypeRegistry::RegisterEnum(const char* name, i32 size) {
	return &Add("ITypeRegistry::RegisterEnum", name, size);
}

IValueBuilder* TypeRegistry::RegisterFlags(const char* name, i32 size) {
	return &Add("ITypeRegistry::RegisterFlags", name, size);
}

Services::Services(Host& host)
	: menu(host.recorder), screenText(host.recorder), popupMenu(menu), debugDisplay(host.recorder, menu), types(host.recorder),
	  levelStrings(host.recorder), host(host) {
	pScreenText = &screenText;
	pUIState = &uiState;
	pPopupMenu = &popupMenu;
	pDebugDisplay = &debugDisplay;
	pTypes = &types;
	pLevelStrings = &levelStrings;
}

void Services::DebuggerBreak(i32 line, const char* source) {
	host.recorder.Call("HostServices::DebuggerBreak", line, source);
	breaks.push_back({line, source ? source : ""});
	host.recorder.Add(LogKind::Print, 0, Format("Debugger: stopped at %s:%d", OrEmpty(source), line));
}

void Services::PumpHost(CSysTimer* clock) {
	if (!debuggerRequests.empty()) {
		auto request = std::move(debuggerRequests.front());
		debuggerRequests.pop_front();
		request();
	} else if (IEntityEditor* editor = host.exports.pEntityEditor) {
		// Nobody is at the debugger, so the script must continue.
		editor->DebugContinue();
	}
}
