// Runs the lines for the server that models contain.
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/events/event_names.h"
#include "game/core/events/evt_target.h"
#include "game/core/game_cvars.h"
#include "game/entities/manager/entity_manager.h"

// The kinds of lines, as numbered by the model interface.
enum FrameEventKind : i32 { FEK_SERVER = 0, FEK_INITSERVER = 2 };

bool RunModelInitServer(CEvtTarget* target, i32 handle) {
	IModel* model = gm->pWorld->GetModel(handle);
	if (!model || !model->HasFrameEvents(FEK_INITSERVER, -1)) {
		return false;
	}
	FrameEventList list;
	model->GetFrameEvents(FEK_INITSERVER, -1, 0, 0, &list);
	for (i32 i = 0; i < list.count; i++) {
		if (g_developer) {
			gm->DPrintf("sv_init_cmd : %s", list.lines[i]);
		}
		target->Send(NewEventFromLine(list.lines[i]));
	}
	return true;
}

void RunModelInitServerEx(CEvtTarget* target, i32 handle, const TAnimChannelState& previous, const TAnimChannelState& current) {
	const i32 animation = i32(current.animation);
	IModel* model = gm->pWorld->GetModel(handle);
	if (!model || previous.animation != current.animation || !model->HasFrameEvents(FEK_SERVER, animation)) {
		return;
	}
	FrameEventList list;
	model->GetFrameEvents(FEK_SERVER, animation, previous.frame, current.frame, &list);
	for (i32 i = 0; i < list.count; i++) {
		target->Post(NewEventFromLine(list.lines[i]));
	}
}
