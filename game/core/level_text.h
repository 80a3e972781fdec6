// Texts in the level, for debug drawing.
#pragma once

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/types.h"

// Shows a text at that place for one frame.
template <class... Values>
void DrawLevelText(const QVec3& at, const char* format, Values... values) {
	if (IScreenText* text = gm->GetHostServices()->pScreenText) {
		text->PrintAt3D(at.x, at.y, at.z, format, values...);
	}
}
