// The import record: everything that the host offers to the module.
#pragma once

#include "engine/globals.h"
#include "engine/types.h"

class CSysTimer;
class GameExport;
class HostServices;
class ICommands;
class IConsole;
class IFileSystem;
class IInput;
class IRender;
class IResourceManager;
class ISound;
class IStringPool;
class ITextDatabase;
class IWorld;
struct ClientFXRecord;
struct LevelInfo;

class GameImport {
public:
	IConsole* pConsole = nullptr;
	ICommands* pCmd = nullptr;
	IFileSystem* pFS = nullptr;
	IMemoryManager* pMemory = nullptr;
	CSysTimer* pClock = nullptr;
	IResourceManager* pCM = nullptr;
	IWorld* pWorld = nullptr;
	IInput* pInput = nullptr;
	IRender* pRender = nullptr; // may be null
	ISound* pSound = nullptr;
	IStringPool* pStrings = nullptr;

	// Prints a line to the console, or a line for developers.
	virtual void Printf(const char* fmt, ...) __attribute__((format(printf, 2, 3))) = 0;
	virtual void DPrintf(const char* fmt, ...) __attribute__((format(printf, 2, 3))) = 0;
	// Categories 0, 0x10, 0x20 and 0x30. Reports always return.
	virtual void Warning(i32 category, const char* fmt, ...) __attribute__((format(printf, 3, 4))) = 0;
	virtual void Error(i32 level, const char* fmt, ...) __attribute__((format(printf, 3, 4))) = 0;
	// A notice to the players.
	virtual void PrintNotice(i32 level, const char* fmt, ...) __attribute__((format(printf, 3, 4))) = 0;
	virtual void ProfileBegin(const char* label) = 0;
	virtual void ProfileEnd() = 0;

	// Sends an effect to all clients, or to one. The record is copied at once.
	virtual void SendClientFX(const ClientFXRecord* fx) = 0;
	virtual void SendUniClientFX(i32 client, const ClientFXRecord* fx) = 0;
	void SendClientFX(const ClientFXRecord& fx) { SendClientFX(&fx); }
	void SendUniClientFX(i32 client, const ClientFXRecord& fx) { SendUniClientFX(client, &fx); }
	// These compose a message, which Multicast or Unicast then sends.
	virtual void WriteEventMessage(i32 a, i32 b, i32 c, i32 d, i32 e) = 0;
	virtual void WriteFormMessage(const char* form, const char* command, const char* text) = 0;
	virtual void WriteHudMessage(i32 client, const char* a, const char* b, const char* c) = 0;
	virtual void Multicast(i32 mode, const QVec3* origin) = 0;
	virtual void Unicast(i32 client, bool reliable) = 0;

	virtual i32 GetServerState() = 0; // 2 loading, 4 running
	virtual GameExport* GetGameExports() = 0;
	virtual LevelInfo* GetLevelInfo() = 0;
	virtual ITextDatabase* GetTextDatabase() = 0;
	virtual HostServices* GetHostServices() = 0;

	virtual i32 GetCommandClient() = 0; // -1 means the server's console
	virtual bool IsClientAdmin(i32 client) = 0;
	virtual void KickClient(i32 client) = 0;
	virtual bool CanAddClient() = 0;
	virtual void AddBotClient(i32 entity, const char* name, const char* bot) = 0;

	// These two are always called in pairs.
	virtual void BeginTemplateScript() = 0;
	virtual void EndTemplateScript() = 0;
	virtual void BeginEditorInput() = 0;
	virtual void EndEditorInput() = 0;
	virtual bool IsToolMode() = 0;
};
