/*
 * Keeps one table of the game's functions for the whole process and forwards the library's calls
 * through it. Each forwarder tests the pointers it uses, so the table may be partly filled: a
 * missing notification, print or drawing hook does nothing, a missing lookup gives -1 or null, and
 * memory falls back to malloc and free.
 */
#include "game/physics/library/game_hooks.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace physics {

static dGameHooks g_hooks;

// Replaces the whole table, so a hook that is null in the new one is switched off.
void dSetGameHooks(const dGameHooks& hooks) {
	g_hooks = hooks;
}

void dGameBodyStep(dxBody* body, dReal step) {
	if (g_hooks.bodyStep)
		g_hooks.bodyStep(body, step);
}

void dGameBodyActivated(dxBody* body) {
	if (g_hooks.bodyActivated)
		g_hooks.bodyActivated(body);
}

void dGameJointDestroyed(dxJoint* joint) {
	if (g_hooks.jointDestroyed)
		g_hooks.jointDestroyed(joint);
}

void dGameCollideBegin() {
	if (g_hooks.collideBegin)
		g_hooks.collideBegin();
}

void dGameCollideEnd() {
	if (g_hooks.collideEnd)
		g_hooks.collideEnd();
}

i32 dGameUserDataToId(void* userdata) {
	return g_hooks.userDataToId ? g_hooks.userDataToId(userdata) : -1;
}

void* dGameIdToUserData(i32 id) {
	return g_hooks.idToUserData ? g_hooks.idToUserData(id) : nullptr;
}

void dGamePrintf(const char* format, ...) {
	if (!g_hooks.print)
		return;
	char line[1024];
	va_list arguments;
	va_start(arguments, format);
	std::vsnprintf(line, sizeof line, format, arguments);
	va_end(arguments);
	g_hooks.print(line);
}

void dGameDrawAABB(const dReal* box, u32 colour) {
	if (g_hooks.drawAABB)
		g_hooks.drawAABB(box, colour);
}

void dGameDrawText(const dReal* point, const char* format, ...) {
	if (!g_hooks.drawText)
		return;
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	std::vsnprintf(text, sizeof text, format, arguments);
	va_end(arguments);
	g_hooks.drawText(point, text);
}

void dGameDrawLine(const dReal* a, const dReal* b, u32 colour) {
	if (g_hooks.drawLine)
		g_hooks.drawLine(a, b, colour);
}

void* LibAlloc(size_t size) {
	return g_hooks.alloc ? g_hooks.alloc(size) : std::malloc(size);
}

// Must match LibAlloc: the two hooks are tested separately, so set both or neither, and don't
// change them while blocks are in use.
void TaggedDelete(void* block) {
	if (g_hooks.free)
		g_hooks.free(block);
	else
		std::free(block);
}

} // namespace physics
