#include "game/core/level_state.h"
#include "game/core/module.h"
#include "game/core/stream/media.h"

void ArchiveGame(CMedia* media) {
	media->Mark("GAME");
	ArchiveLevelState(*media);
}
