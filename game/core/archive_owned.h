// Saves an object that its owner may lack.
#pragma once

#include <utility>

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"

// Archives whether there is one, and makes it for an owner who is loaded without it. True when there is one to archive.
template <class T, class... Arguments>
bool ArchiveOwned(CMedia& media, T*& object, const char* what, Arguments&&... arguments) {
	bool exists = object;
	media.Archive(exists);
	if (!exists || media.failed) {
		return false;
	}
	if (!object) {
		object = MakeObject<T>(TAG_LEVEL, std::forward<Arguments>(arguments)...);
	}
	return media.Require(object, what);
}
