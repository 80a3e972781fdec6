// The library's reports: a fatal error, an internal error and a message, the log file "ode.log", and the
// indentation of its dumps.
#pragma once

#include <cstdarg>

#include "game/physics/library/common.h"

namespace physics {

using dMessageFunction = void(int code, const char* format, va_list arguments);

// Identity of the library, compared by the module when it is loaded.
int dGetLibraryBuildId();
const char* dGetLibraryConfiguration();

// Replace the default reports below; null brings them back.
void dSetErrorHandler(dMessageFunction* handler);
void dSetDebugHandler(dMessageFunction* handler);
void dSetMessageHandler(dMessageFunction* handler);
dMessageFunction* dGetErrorHandler();
dMessageFunction* dGetDebugHandler();
dMessageFunction* dGetMessageHandler();

// Reports to "ode.log" and standard error, then ends the process with status 1.
[[noreturn]] void dError(int code, const char* format, ...) __attribute__((format(printf, 2, 3)));
// The stop for broken invariants, exhausted memory and misuse: reports like dError, then aborts.
[[noreturn]] void dDebug(int code, const char* format, ...) __attribute__((format(printf, 2, 3)));
void dMessage(int code, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Appends a line to "ode.log" in the working directory. The first line of a process replaces the old file.
void dLog(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Floating-point faults of the steps: clear before them, then ask. A fault is printed through the game and answered 1.
void dFPUExceptionClear();
int dFPUExceptionFilter(const void* address);

// A string of n spaces, at most 259; empty for any other n. Valid until the next call.
const char* dDumpIndent(int n);

} // namespace physics
