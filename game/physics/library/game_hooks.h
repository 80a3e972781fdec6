// Everything that the library asks of the game. The game hands its functions in once, before it makes a world;
// without them the library runs alone, and user data is not saved.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

struct dGameHooks {
	// Once for each body in every step of the solver: the game adds its own forces.
	void (*bodyStep)(dxBody* body, dReal step) = nullptr;
	// Once for each awake body in every step.
	void (*bodyActivated)(dxBody* body) = nullptr;
	// Before a joint lets go of its bodies; its user data is still set.
	void (*jointDestroyed)(dxJoint* joint) = nullptr;
	// First and last thing of a collision pass.
	void (*collideBegin)() = nullptr;
	void (*collideEnd)() = nullptr;
	// A number under which a saved user data is found again after a load; -1 for null.
	i32 (*userDataToId)(void* userdata) = nullptr;
	// Null for an id that no longer means anything.
	void* (*idToUserData)(i32 id) = nullptr;
	// Prints one finished line.
	void (*print)(const char* line) = nullptr;
	// Debug drawing, in metres; colours are 0xAARRGGBB.
	void (*drawAABB)(const dReal* box, u32 colour) = nullptr;
	void (*drawText)(const dReal* point, const char* text) = nullptr;
	void (*drawLine)(const dReal* a, const dReal* b, u32 colour) = nullptr;
	// Records that outlive a world come from here; without them from the process heap.
	void* (*alloc)(size_t size) = nullptr;
	void (*free)(void* block) = nullptr;
};

void dSetGameHooks(const dGameHooks& hooks);

// These are called by the library.
void dGameBodyStep(dxBody* body, dReal step);
void dGameBodyActivated(dxBody* body);
void dGameJointDestroyed(dxJoint* joint);
void dGameCollideBegin();
void dGameCollideEnd();
i32 dGameUserDataToId(void* userdata);
void* dGameIdToUserData(i32 id);
void dGamePrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dGameDrawAABB(const dReal* box, u32 colour);
void dGameDrawText(const dReal* point, const char* format, ...) __attribute__((format(printf, 2, 3)));
void dGameDrawLine(const dReal* a, const dReal* b, u32 colour);
void* LibAlloc(size_t size);
void TaggedDelete(void* block);

} // namespace physics
