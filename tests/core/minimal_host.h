// Just enough of a host for events and the save stream: memory, the string pool and reports.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "engine/console.h"
#include "engine/cvar_record.h"
#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/string_pool.h"

class MinimalHost : public GameImport, public IMemoryManager, public IStringPool {
public:
	std::vector<std::string> lines;      // every report, with its kind in front
	i32 blocks = 0;                      // allocated and not yet freed
	i32 slots = 0;                       // string slots in use
	i32 allocations = 0;

	MinimalHost() {
		pMemory = this;
		pStrings = this;
		gm = this;
		im = this;
	}
	~MinimalHost() {
		for (StringSlot* slot : m_Slots) {
			std::free(slot->buffer);
			delete slot;
		}
		gm = nullptr;
		im = nullptr;
	}
	i32 Count(const std::string& text) const {
		i32 found = 0;
		for (const std::string& line : lines) {
			found += line.find(text) != std::string::npos;
		}
		return found;
	}

	void* Alloc(size_t size, i32) override {
		blocks++;
		allocations++;
		return std::malloc(size);
	}
	void Free(void* block) override {
		blocks -= block != nullptr;
		std::free(block);
	}
	void AllocateTag(i32, size_t, i32, const char*) override {}
	void FreeTag(i32) override {}
	void ClearTag(i32) override {}
	size_t AllocatedInTag(i32) override { return 0; }
	f32 TagUsagePercent(i32) override { return 0; }
	void Checkpoint(const char*, ...) override {}

	StringSlot* AllocString() override {
		slots++;
		if (m_Free.empty()) {
			m_Slots.push_back(new StringSlot{nullptr, 0});
			return m_Slots.back();
		}
		StringSlot* slot = m_Slots[m_Free.back()];
		m_Free.pop_back();
		return slot;
	}
	u32 GetHandle(StringSlot* slot) override {
		for (u32 i = 0;; i++) {
			if (m_Slots[i] == slot) {
				return i;
			}
		}
	}
	StringSlot* GetString(u32 handle) override { return m_Slots[handle]; }
	void FreeString(u32 handle) override {
		slots--;
		m_Free.push_back(handle);
	}

#define MINIMAL_HOST_REPORT(kind) \
	char text[2048]; \
	va_list list; \
	va_start(list, fmt); \
	std::vsnprintf(text, sizeof text, fmt, list); \
	va_end(list); \
	lines.push_back(std::string(kind) + text);

	void Printf(const char* fmt, ...) override { MINIMAL_HOST_REPORT("print: ") }
	void DPrintf(const char* fmt, ...) override { MINIMAL_HOST_REPORT("developer: ") }
	void Warning(i32, const char* fmt, ...) override { MINIMAL_HOST_REPORT("warning: ") }
	void Error(i32, const char* fmt, ...) override { MINIMAL_HOST_REPORT("error: ") }
	void PrintNotice(i32, const char*, ...) override {}
	void ProfileBegin(const char*) override {}
	void ProfileEnd() override {}
	void SendClientFX(const ClientFXRecord*) override {}
	void SendUniClientFX(i32, const ClientFXRecord*) override {}
	void WriteEventMessage(i32, i32, i32, i32, i32) override {}
	void WriteFormMessage(const char*, const char*, const char*) override {}
	void WriteHudMessage(i32, const char*, const char*, const char*) override {}
	void Multicast(i32, const QVec3*) override {}
	void Unicast(i32, bool) override {}
	i32 GetServerState() override { return 0; }
	GameExport* GetGameExports() override { return nullptr; }
	LevelInfo* GetLevelInfo() override { return nullptr; }
	ITextDatabase* GetTextDatabase() override { return nullptr; }
	HostServices* GetHostServices() override { return nullptr; }
	i32 GetCommandClient() override { return -1; }
	bool IsClientAdmin(i32) override { return false; }
	void KickClient(i32) override {}
	bool CanAddClient() override { return false; }
	void AddBotClient(i32, const char*, const char*) override {}
	void BeginTemplateScript() override {}
	void EndTemplateScript() override {}
	void BeginEditorInput() override {}
	void EndEditorInput() override {}
	bool IsToolMode() override { return false; }

private:
	std::vector<StringSlot*> m_Slots;
	std::vector<u32> m_Free;
};
