// The format of events in the save stream. This is apart from the other values because only the module has the event pool.
#include "engine/stream/media.h"
#include "engine/stream/media_tags.h"
#include "game/core/events/event.h"

void CMedia::Archive(CEvent*& event) {
	if (!CheckIntegrity(MEDIA_EVENT)) {
		return;
	}
	u32 id = saving ? event->id : 0;
	i32 source = saving ? event->source : 0;
	u32 count = saving ? event->args.count : 0;
	Archive(id);
	Archive(source);
	Archive(count);
	if (saving) {
		for (u32 i = 0; i < count; i++) {
			ArchiveArgument(event->args.values[i], false);
		}
		return;
	}
	// When the pool is empty, the arguments are still read to reach what follows them.
	EventPtr loaded = failed ? nullptr : NewEvent(static_cast<i32>(id), source);
	for (u32 i = 0; i < count && !failed; i++) {
		CEventVar value;
		ArchiveArgument(value, false);
		if (loaded && !failed) {
			loaded->args.Add(value);
		}
	}
	if (!failed) {
		event = loaded.release();
	}
}
