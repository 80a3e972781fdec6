// The import record that the module gets: printing, messages to clients, and questions about clients.
#pragma once

#include "engine/game_import.h"
#include "host/recorder.h"

class Host;

class HostImport final : public GameImport {
public:
	explicit HostImport(Host& host) : host(host) {}

	void Printf(const char* fmt, ...) override __attribute__((format(printf, 2, 3)));
	void DPrintf(const char* fmt, ...) override __attribute__((format(printf, 2, 3)));
	void Warning(i32 category, const char* fmt, ...) override __attribute__((format(printf, 3, 4)));
	void Error(i32 level, const char* fmt, ...) override __attribute__((format(printf, 3, 4)));
	void PrintNotice(i32 level, const char* fmt, ...) override __attribute__((format(printf, 3, 4)));
	void ProfileBegin(const char* label) override;
	void ProfileEnd() override;

	void SendClientFX(const ClientFXRecord* fx) override;
	void SendUniClientFX(i32 client, const ClientFXRecord* fx) override;
	void WriteEventMessage(i32 a, i32 b, i32 c, i32 d, i32 e) override;
	void WriteFormMessage(const char* form, const char* command, const char* text) override;
	void WriteHudMessage(i32 client, const char* a, const char* b, const char* c) override;
	void Multicast(i32 mode, const QVec3* origin) override;
	void Unicast(i32 client, bool reliable) override;

	i32 GetServerState() override;
	GameExport* GetGameExports() override;
	LevelInfo* GetLevelInfo() override;
	ITextDatabase* GetTextDatabase() override;
	HostServices* GetHostServices() override;

	i32 GetCommandClient() override;
	bool IsClientAdmin(i32 client) override;
	void KickClient(i32 client) override;
	bool CanAddClient() override;
	void AddBotClient(i32 entity, const char* name, const char* bot) override;

	void BeginTemplateScript() override;
	void EndTemplateScript() override;
	void BeginEditorInput() override;
	void EndEditorInput() override;
	bool IsToolMode() override;

	// Reports profile sections and template scripts that were begun in this frame but not ended.
	void CheckBalance();

private:
	void SendEffect(i32 client, const ClientFXRecord* fx);
	void Send();

	Host& host;
	SentMessage message; // the one that is being composed
	i32 templateScripts = 0;
};
