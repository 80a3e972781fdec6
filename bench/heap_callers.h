// Finds out which places in the code use the heap, and counts their calls. Calls of the headless host are counted apart from the game's.
// This is slow, so use it only where times aren't measured. Include the header in one file of a program.
#pragma once

#include "engine/types.h"

#include <execinfo.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>
#include <vector>

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
}

class HeapCallers {
public:
	HeapCallers() {
		void* warm[1];
		backtrace(warm, 1); // the first call loads a library, and needs the heap itself
		s_Count = 0;
		s_IsWatching = true;
	}
	~HeapCallers() { s_IsWatching = false; }

	static void Note() {
		if (s_IsWatching && s_Count < CAPACITY) {
			s_IsWatching = false;
			Stack& stack = s_Stacks[s_Count++];
			stack.depth = backtrace(stack.places, DEPTH);
			s_IsWatching = true;
		}
	}

	// Lines such as "17 game/ai/actor/actor.cpp:12", the most frequent first, without those of the host.
	std::vector<std::string> GetGameCallers() {
		s_IsWatching = false;
		std::map<std::string, i32> calls;
		std::map<void*, std::string> lines = ReadLines();
		for (i32 i = 0; i < s_Count; i++) {
			for (i32 place = 2; place < s_Stacks[i].depth; place++) {
				const std::string& line = lines[s_Stacks[i].places[place]];
				const bool isTool = line.starts_with("engine/") || line.starts_with("host/memory_manager") ||
				                    line.starts_with("game/core/tagged_memory") || line.starts_with("game/core/level_memory");
				if (!line.empty() && !isTool) {
					calls[line]++;
					break;
				}
			}
		}
		std::vector<std::pair<i32, std::string>> sorted;
		for (const auto& [line, count] : calls) {
			if (!line.starts_with("host/")) {
				sorted.emplace_back(-count, line);
			}
		}
		std::sort(sorted.begin(), sorted.end());
		std::vector<std::string> texts;
		for (const auto& [count, line] : sorted) {
			texts.push_back(std::to_string(-count) + " " + line);
		}
		return texts;
	}

private:
	static constexpr i32 CAPACITY = 200000, DEPTH = 16;
	struct Stack {
		void* places[DEPTH];
		i32 depth;
	};

	// The lines of our own files; empty for those of libraries.
	static std::map<void*, std::string> ReadLines() {
		std::map<void*, std::string> lines;
		for (i32 i = 0; i < s_Count; i++) {
			for (i32 place = 0; place < s_Stacks[i].depth; place++) {
				lines[s_Stacks[i].places[place]];
			}
		}
		const std::string list = "/tmp/heap_callers." + std::to_string(getpid());
		std::FILE* file = std::fopen(list.c_str(), "w");
		std::vector<void*> order;
		for (const auto& entry : lines) {
			order.push_back(entry.first);
			std::fprintf(file, "%zx\n", size_t(entry.first) - GetProgramStart() - 1);
		}
		std::fclose(file);
		// With -a each answer begins with its address; with -i it also contains the lines of inlined functions, the innermost first.
		std::FILE* answers = popen(("addr2line -a -i -e /proc/" + std::to_string(getpid()) + "/exe < " + list).c_str(), "r");
		char text[1024];
		for (size_t place = 0; answers && std::fgets(text, sizeof text, answers);) {
			if (text[0] == '0' && text[1] == 'x') {
				place++;
				continue;
			}
			std::string& line = lines[order[place - 1]];
			for (const char* folder : {"/game/", "/host/", "/engine/"}) {
				if (const char* found = line.empty() ? std::strstr(text, folder) : nullptr) {
					line = std::string(found + 1, std::strcspn(found + 1, " \n"));
				}
			}
		}
		if (answers) {
			pclose(answers);
		}
		unlink(list.c_str());
		return lines;
	}

	static size_t GetProgramStart() {
		extern const char __executable_start;
		return size_t(&__executable_start);
	}

	static inline Stack s_Stacks[CAPACITY];
	static inline i32 s_Count = 0;
	static inline bool s_IsWatching = false;
};

#define HEAP_CALL extern "C" __attribute__((visibility("default")))

HEAP_CALL void* malloc(size_t size) {
	HeapCallers::Note();
	return __libc_malloc(size);
}

HEAP_CALL void* calloc(size_t count, size_t size) {
	HeapCallers::Note();
	return __libc_calloc(count, size);
}

HEAP_CALL void* realloc(void* block, size_t size) {
	HeapCallers::Note();
	return __libc_realloc(block, size);
}
