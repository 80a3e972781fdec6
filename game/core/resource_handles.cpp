#include "game/core/resource_handles.h"

#include "engine/game_import.h"
#include "engine/resources.h"

i32 RegisterSound(const char* name) {
	if (!name || !*name) {
		return -1;
	}
	ResName file;
	file.Set(name);
	return gm->pCM->RegisterSound(&file);
}

i32 RegisterModel(const char* name) {
	if (!name || !*name) {
		return -1;
	}
	ResName file;
	file.Set(name);
	return gm->pCM->RegisterModel(&file);
}
