#include "game/creatures/scripted_actor.h"

CScriptedActor::CScriptedActor() {
	m_dwType = ET_SCRIPTEDACTOR;
}
