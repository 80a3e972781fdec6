// What the module shows on the screen, and the tools that it uses: texts, menus, debug fields, the script debugger.
#pragma once

#include "engine/host_services.h"
#include "host/handle_table.h"
#include "host/recorder.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>

class Host;

class ScreenText final : public IScreenText {
public:
	explicit ScreenText(Recorder& recorder) : recorder(recorder) {}

	void SetColor(u32 newColour) override { colour = newColour; }
	u32 GetColor() override { return colour; }
	void PrintAt(i32 x, i32 y, const char* fmt, ...) override __attribute__((format(printf, 4, 5)));
	void PrintAt3D(f32 x, f32 y, f32 z, const char* fmt, ...) override __attribute__((format(printf, 5, 6)));

private:
	Recorder& recorder;
	u32 colour = 0xFFFFFFFF;
};

class UIState final : public IUIState {
public:
	void Reserved0() override {}
	void Reserved1() override {}
	bool IsKeyboardTaken() override { return keyboardTaken; }

	bool keyboardTaken = false;
};

// The open menu. A choice takes effect between frames, like that of a real player.
class Menu {
public:
	explicit Menu(Recorder& recorder) : recorder(recorder) {}

	bool Show(const PopupMenuRecord* menu);
	bool IsOpen() const { return open; }
	const std::vector<std::string>& Items() const { return items; }
	const std::vector<std::string>& Keys() const { return keys; }
	// Closes the menu, and then tells its owner about the choice. The callback may open the next menu. False when there is
	// no such item.
	bool Choose(i32 item);
	void Close();

	bool refuse = false; // for tests: no menu opens

private:
	Recorder& recorder;
	bool open = false;
	std::vector<std::string> items;
	std::vector<std::string> keys;
	PopupMenuRecord record;
};

class PopupMenu final : public IPopupMenu {
public:
	explicit PopupMenu(Menu& menu) : menu(menu) {}
	bool Show(const PopupMenuRecord* record) override { return menu.Show(record); }

private:
	Menu& menu;
};

class DebugDisplay final : public IDebugDisplay {
public:
	struct Field {
		std::string name;
		bool enabled = false;
		std::string text;
	};

	DebugDisplay(Recorder& recorder, Menu& menu);

	i32 FindField(const char* name) override;
	void EnableField(i32 field, i32 on) override;
	void SetFieldText(i32 field, const char16_t* fmt, ...) override;
	bool ShowMenu(const PopupMenuRecord* record) override { return menu.Show(record); }

	std::vector<Field> fields;

private:
	Recorder& recorder;
	Menu& menu;
};

// Reads the texts for players from texts.txt in the game folder. Each line has a key and its text. Between them may stand,
// in square brackets, the seconds for which a spoken text is shown.
class TextDatabase final : public ITextDatabase {
public:
	explicit TextDatabase(Recorder& recorder) : recorder(recorder) {}

	void Load(const std::string& content);
	const char16_t* GetText(const char* key, i32* kind) override;
	bool HasEntry(const char* key, i32* kind) override;
	f32 GetNumber(const char* key, i32* kind) override;

private:
	struct Entry {
		std::u16string text;
		f32 seconds = 0;
	};

	Recorder& recorder;
	std::map<std::string, Entry, std::less<>> entries;
	std::map<std::string, std::u16string, std::less<>> unknown;
};

// Server settings of the level, and the numbers of the display's text queues.
class LevelStrings final : public ILevelStrings {
public:
	explicit LevelStrings(Recorder& recorder) : recorder(recorder), queues(recorder, "text queue") {}

	i32 GetCount(i32 kind) override;
	bool GetEntry(i32 kind, i32 index, const char** name, const char** value) override;
	void SetEntry(const char* name, const char* value) override;
	i32 GetTextId(const char* key) override;
	void ApplyRules(const char* text) override;

	void Clear() { settings.clear(); }

private:
	struct Setting {
		std::string name;
		std::string value;
	};

	Recorder& recorder;
	std::deque<Setting> settings;
	HandleTable queues; // so that a queue has the same number in every process
};

// What the module tells tools about its classes.
class TypeRegistry final : public ITypeRegistry {
public:
	struct Type final : ITypeBuilder, IValueBuilder {
		struct Property {
			std::string name;
			std::string type;
			i32 offset;
		};
		std::string name;
		i32 size = 0;
		std::string base;
		std::vector<Property> properties;
		std::vector<std::pair<std::string, i32>> values;
		bool finished = false;

		void SetBase(const char* baseName) override { base = baseName ? baseName : ""; }
		void AddProperty(const char* property, const char* type, i32 offset) override { properties.push_back({property, type, offset}); }
		void AddValue(const char* value, i32 number) override { values.push_back({value, number}); }
		void Finish() override { finished = true; }
	};

	explicit TypeRegistry(Recorder& recorder) : recorder(recorder) {}

	ITypeBuilder* RegisterClass(const char* name, i32 size) override;
	IValueBuilder* RegisterEnum(const char* name, i32 size) override;
	IValueBuilder* RegisterFlags(const char* name, i32 size) override;

	std::deque<Type> types;

private:
	Type& Add(const char* operation, const char* name, i32 size);

	Recorder& recorder;
};

class Services final : public HostServices {
public:
	explicit Services(Host& host);

	void DebuggerBreak(i32 line, const char* source) override;
	void PumpHost(CSysTimer* clock) override;

	struct Break {
		i32 line;
		std::string source;
	};
	std::vector<Break> breaks; // where scripts stopped
	// What a person at the debugger would do while a script is stopped. Each request runs once, in order.
	std::deque<std::function<void()>> debuggerRequests;

	Menu menu;
	ScreenText screenText;
	UIState uiState;
	PopupMenu popupMenu;
	DebugDisplay debugDisplay;
	TypeRegistry types;
	LevelStrings levelStrings;

private:
	Host& host;
};
