#include "game/objects/doors/door.h"

#include <cmath>

#include "game/ai/ai_timer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"

CDoor::CDoor() {
	m_dwType = ET_DOOR;
}

// The level object is the model.
void CDoor::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

// Exact also when the door is hinged and its world box reaches far.
void CDoor::TraceAgainst(TraceRequest& request) {
	TraceAgainstModelBox(request, this);
}

void CDoor::OnPhysicTouch() {}

// --- The AI's movers

bool CDoor::IsPassable() {
	return (IsOpened() && IsAnimDone()) || (dwFlags & EF_NOT_SOLID);
}

// Who is clearly nearer takes the passage over.
bool CDoor::RequestPassage(const CEntity* mover) {
	static constexpr f32 RADIUS_STEP = 1500, CLEARLY = 100, GRANT = 0.1f;
	if (!mover) {
		return true;
	}
	m_fPassRadius += RADIUS_STEP;
	const auto distanceOf = [this](const CEntity& entity) { return std::hypot(entity.origin.x - m_vCentre.x, entity.origin.z - m_vCentre.z); };
	if (g_fAITime < m_fPassGrantEnd && m_nPasser != mover->dwNumber) {
		const CEntity* passer = g_pEM->GetEntityAt(m_nPasser);
		if (passer && passer->m_dwType == ET_ACTOR && distanceOf(*passer) - distanceOf(*mover) < CLEARLY) {
			return false;
		}
	}
	m_fPassGrantEnd = g_fAITime + GRANT;
	m_nPasser = mover->dwNumber;
	return true;
}
