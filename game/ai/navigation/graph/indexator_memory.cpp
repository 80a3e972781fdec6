#include "game/ai/navigation/graph/indexator_memory.h"

#include "engine/game_import.h"
#include "game/core/ai_cvars.h"

static constexpr i32 SMALLEST_SIZE = 1024;
static constexpr i32 TAG_KIND = 3;

void AllocIndexatorTag(i32 size) {
	if (size == -1) {
		size = ai_memnodeindexator.Int();
		if (size < SMALLEST_SIZE) {
			gm->Error(2, "Can`t allocate index nodes tag - bad cvar ai_memnodeindexator value");
			return;
		}
	}
	im->AllocateTag(TAG_NAVIGATION, size_t(size), TAG_KIND, "node indexator tag");
}

void FreeIndexatorTag() {
	gm->DPrintf("Indexator memory usage %.2f percent; %d bytes.", im->TagUsagePercent(TAG_NAVIGATION),
	            i32(im->AllocatedInTag(TAG_NAVIGATION)));
	im->FreeTag(TAG_NAVIGATION);
}
