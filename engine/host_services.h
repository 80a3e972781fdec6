// Screen texts, menus, level strings and tool services. Each member of HostServices may be null.
#pragma once

#include "engine/popup_menu.h"

class CSysTimer;

class IScreenText {
public:
	virtual void SetColor(u32 colour) = 0;
	virtual u32 GetColor() = 0;
	virtual void PrintAt(i32 x, i32 y, const char* fmt, ...) __attribute__((format(printf, 4, 5))) = 0;
	virtual void PrintAt3D(f32 x, f32 y, f32 z, const char* fmt, ...) __attribute__((format(printf, 5, 6))) = 0;
};

class IUIState {
public:
	virtual void Reserved0() = 0;
	virtual void Reserved1() = 0;
	virtual bool IsKeyboardTaken() = 0;
};

class IPopupMenu {
public:
	// Copies all texts. When it returns false, neither callback nor release is called.
	virtual bool Show(const PopupMenuRecord* menu) = 0;
};

class IDebugDisplay {
public:
	virtual i32 FindField(const char* name) = 0; // handle or -1
	virtual void EnableField(i32 field, i32 on) = 0;
	virtual void SetFieldText(i32 field, const char16_t* fmt, ...) = 0; // "%S" takes 16-bit text
	virtual bool ShowMenu(const PopupMenuRecord* menu) = 0;
};

// The kind of every entry that the game asks for. The database doesn't change it.
inline constexpr i32 TEXT_ENTRY = 6;

class ITextDatabase {
public:
	virtual const char16_t* GetText(const char* key, i32* kind) = 0; // an unknown key is returned itself, never null
	virtual bool HasEntry(const char* key, i32* kind) = 0;
	virtual f32 GetNumber(const char* key, i32* kind) = 0; // seconds, 0 when missing
};

class ILevelStrings {
public:
	virtual i32 GetCount(i32 kind) = 0;
	virtual bool GetEntry(i32 kind, i32 index, const char** name, const char** value) = 0; // kind 1: server settings
	virtual void SetEntry(const char* name, const char* value) = 0;
	virtual i32 GetTextId(const char* key) = 0; // a fixed number for each HUD queue name
	virtual void ApplyRules(const char* text) = 0;
};

class ITypeBuilder {
public:
	virtual void SetBase(const char* name) = 0;
	virtual void AddProperty(const char* name, const char* type, i32 offset) = 0;
	virtual void Finish() = 0;
};

class IValueBuilder {
public:
	virtual void AddValue(const char* name, i32 value) = 0;
	virtual void Finish() = 0;
};

class ITypeRegistry {
public:
	virtual ITypeBuilder* RegisterClass(const char* name, i32 size) = 0;
	virtual IValueBuilder* RegisterEnum(const char* name, i32 size) = 0;
	virtual IValueBuilder* RegisterFlags(const char* name, i32 size) = 0;
};

class HostServices {
public:
	IScreenText* pScreenText = nullptr;
	IUIState* pUIState = nullptr;
	IPopupMenu* pPopupMenu = nullptr;
	IDebugDisplay* pDebugDisplay = nullptr;
	ITypeRegistry* pTypes = nullptr;
	ILevelStrings* pLevelStrings = nullptr;

	// Tells that scripts have stopped at this line.
	virtual void DebuggerBreak(i32 line, const char* source) = 0;
	// Runs the debugger's waiting requests, which may let the script continue.
	virtual void PumpHost(CSysTimer* clock) = 0;
};
