/*
 * Passes fatal errors, internal errors and messages either to a handler that the program has set
 * or to a default printer. The defaults for dError and dDebug share one routine that writes to the
 * log and to standard error, while plain messages go to standard error alone. The handlers and the
 * log file are variables of the whole process and have no lock. Each variadic function hands its
 * va_list to a single consumer, because a list that has been walked can't be walked again.
 */
#include "game/physics/library/error.h"

#include <cfenv>
#include <cstdio>
#include <cstdlib>

#include "game/physics/library/game_hooks.h"

namespace physics {

namespace {

dMessageFunction* g_error_handler = nullptr;
dMessageFunction* g_debug_handler = nullptr;
dMessageFunction* g_message_handler = nullptr;
FILE* g_log_file = nullptr;

void log_line(const char* format, va_list arguments) {
	if (!g_log_file)
		g_log_file = std::fopen("ode.log", "wb");
	// If the log can't be opened, the line is dropped, and the next call tries to open it again.
	if (!g_log_file)
		return;
	std::vfprintf(g_log_file, format, arguments);
	std::fputc('\n', g_log_file);
	// Flushed after each line, because dDebug ends in abort, which need not write out buffered
	// text.
	std::fflush(g_log_file);
}

// A server has nobody to click a message box away, so title and text go to the log and to standard error.
void report(const char* title, int code, const char* format, va_list arguments) {
	char text[1000];
	// Formatted once into a buffer, since two outputs need the text and the arguments can be read
	// only once. Text beyond 999 characters is cut off.
	std::vsnprintf(text, sizeof text, format, arguments);
	dLog("%s %d: %s", title, code, text);
	std::fprintf(stderr, "%s %d: %s\n", title, code, text);
	std::fflush(stderr);
}

void printMessage(int code, const char* title, const char* format, va_list arguments) {
	std::fflush(stderr);
	std::fflush(stdout);
	if (code)
		std::fprintf(stderr, "\n%s %d: ", title, code);
	else
		std::fprintf(stderr, "\n%s: ", title);
	std::vfprintf(stderr, format, arguments);
	std::fputc('\n', stderr);
	std::fflush(stderr);
}

} // namespace

int dGetLibraryBuildId() {
	return 80;
}

const char* dGetLibraryConfiguration() {
	return "Common";
}

void dSetErrorHandler(dMessageFunction* handler) {
	g_error_handler = handler;
}

void dSetDebugHandler(dMessageFunction* handler) {
	g_debug_handler = handler;
}

void dSetMessageHandler(dMessageFunction* handler) {
	g_message_handler = handler;
}

dMessageFunction* dGetErrorHandler() {
	return g_error_handler;
}

dMessageFunction* dGetDebugHandler() {
	return g_debug_handler;
}

dMessageFunction* dGetMessageHandler() {
	return g_message_handler;
}

void dError(int code, const char* format, ...) {
	va_list arguments;
	va_start(arguments, format);
	if (g_error_handler)
		g_error_handler(code, format, arguments);
	else
		report("ODE Error", code, format, arguments);
	va_end(arguments);
	// Also reached when a handler returns, so the promise never to return holds.
	std::exit(1);
}

void dDebug(int code, const char* format, ...) {
	va_list arguments;
	va_start(arguments, format);
	if (g_debug_handler)
		g_debug_handler(code, format, arguments);
	else
		report("ODE INTERNAL ERROR", code, format, arguments);
	va_end(arguments);
	std::abort();
}

void dMessage(int code, const char* format, ...) {
	va_list arguments;
	va_start(arguments, format);
	if (g_message_handler)
		g_message_handler(code, format, arguments);
	else
		printMessage(code, "ODE Message", format, arguments);
	va_end(arguments);
}

void dLog(const char* format, ...) {
	va_list arguments;
	va_start(arguments, format);
	log_line(format, arguments);
	va_end(arguments);
}

void dFPUExceptionClear() {
	std::feclearexcept(FE_INVALID | FE_DIVBYZERO);
}

int dFPUExceptionFilter(const void* address) {
	if (!std::fetestexcept(FE_INVALID | FE_DIVBYZERO))
		return 0;
	// The flags stay set until they are cleared, so the same fault would otherwise be answered
	// again.
	dFPUExceptionClear();
	dGamePrintf("ODE SSE exception adress is 0x%08X", static_cast<u32>(reinterpret_cast<uintptr_t>(address)));
	return 1;
}

const char* dDumpIndent(int n) {
	static char spaces[260];
	// Refilled on each call, because the terminator of the previous call is still in the buffer.
	for (char& c : spaces)
		c = ' ';
	// For n = 3 the terminator goes to index 3, after three spaces; for -1 or 260 it goes to index
	// 0.
	spaces[n >= 0 && n < 260 ? n : 0] = 0;
	return spaces;
}

} // namespace physics
