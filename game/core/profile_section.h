// A stretch of work in the host's profiler.
#pragma once

#include "engine/game_import.h"

// Ends the section however the function is left.
class ProfileSection {
public:
	explicit ProfileSection(const char* label) { gm->ProfileBegin(label); }
	~ProfileSection() { gm->ProfileEnd(); }
	ProfileSection(const ProfileSection&) = delete;
};
