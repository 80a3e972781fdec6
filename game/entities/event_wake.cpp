#include "game/core/evt_target.h"

void CEvtTarget::Wake() {
	// Nobody to wake before there is an entity manager.
}
