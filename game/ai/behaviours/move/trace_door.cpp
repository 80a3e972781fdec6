#include "game/ai/behaviours/move/trace_door.h"

#include <cmath>
#include <cstring>
#include <string>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/matrix.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/scripting/lua/lua_script.h"

// --- Parameters

void CTAIBTraceDoor::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* LIMBS[] = {"hand", "leg"};
	ReadWord(words.GetString(1), LIMBS, m_nLimb);
	if (words.count > 2) {
		m_Marker = TEntityRef(g_pEM->FindEntityByName(words.GetString(2)));
		if (!m_Marker.Get()) {
			gm->Warning(0, "Cant find mark entity by name %s", words.GetString(2));
		}
	}
	ReadDoor(words, 3, m_FirstDoor);
	ReadDoor(words, 4, m_SecondDoor);
}

void CTAIBTraceDoor::ReadDoor(const CVarsContainer& words, i32 index, TEntityRef& door) {
	const CEntity* entity = words.count > index ? g_pEM->FindEntityByName(words.GetString(index)) : nullptr;
	if (entity && IsDoorEntity(*entity)) {
		door = TEntityRef(entity);
	} else if (entity) {
		gm->Warning(0, "This Entity NOT DOOR OR DOOREX");
	}
}

// --- Beginning and end

// He neither shoots nor reloads, and nobody waits for him. A player before the door is neither pushed through it nor locked in.
void CTAIBTraceDoor::KeepQuiet() {
	m_pActor->YieldToPlayers();
	m_pActor->CountAsStanding();
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD | ABF_HOLD_FIRE;
}

bool CTAIBTraceDoor::Begin() {
	m_nStage = APPROACH;
	KeepQuiet();
	m_pActor->AIC_CancelAttack();
	return true;
}

void CTAIBTraceDoor::Stop() {
	CTAIBaseBehavior::Stop();
	m_pActor->m_pAttackBrain->m_dwFlags &= ~(ABF_NO_RELOAD | ABF_HOLD_FIRE);
	m_pActor->AIC_ForceAnimation("");
}

void CTAIBTraceDoor::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CTAIBaseBehavior::SignalStopActionEvent(kind, event);
	const char* word = GetSignalWord(event, 0).GetString();
	const bool isOver = std::strcmp(word, "end") == 0;
	if (m_nStage == ANIMATE && std::strcmp(word, "trace") == 0) {
		m_bTraceRequested = true;
	} else if (m_nStage == OPEN && isOver) {
		m_nStage = END;
	} else if (m_nStage == ANIMATE && isOver && m_bTraceRequested) {
		Animate();
		if (m_nStage == ANIMATE) {
			m_nStage = END; // his limb has met no door: it is open already
		}
	}
}

// --- A frame

bool CTAIBTraceDoor::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	KeepQuiet();
	switch (m_nStage) {
	case APPROACH: Approach(); break;
	case TURN: Turn(); break;
	case ANIMATE: Animate(); break;
	case OPEN: CallScript(); break;
	default: break;
	}
	if (m_nStage == END) {
		SetResult(ebrReady);
	}
	return m_nStage != END;
}

void CTAIBTraceDoor::Approach() {
	m_dwState |= AIBS_DONTCHECKOBSTACLE; // nobody turns him away from these steps,
	m_pActor->ClearDelay3();             // and he pushes nobody
	const CEntity* marker = m_Marker.Get();
	if (!marker || IsHeldUp()) {
		m_nStage = END;
	} else if (!ApplyMoveDirection(marker->origin, true)) {
		SetResult(ebrGoalReached);
		m_nStage = TURN;
	} else {
		SteerToPoint(marker->origin);
		LookStraight();
	}
}

static bool HasTurned(const TTurnAngle& angle) {
	static constexpr f32 NOTHING = 0.0001f;
	return std::fabs(angle.target - angle.current) <= NOTHING;
}

void CTAIBTraceDoor::Turn() {
	const CEntity* marker = m_Marker.Get();
	if (!marker) {
		m_nStage = END;
		return;
	}
	FaceLike(marker->angles);
	if (HasTurned(m_pActor->m_BodyYaw) && HasTurned(m_pActor->m_LegsYaw) && !m_pActor->AIR_ProcessAttacking() &&
	    !m_pActor->AIR_ProcessReloading()) {
		m_nStage = ANIMATE;
	}
}

void CTAIBTraceDoor::Animate() {
	CEntity *first = m_FirstDoor.Get(), *second = m_SecondDoor.Get();
	if (!first && !second) {
		m_nStage = END;
		return;
	}
	if (m_bTraceRequested) {
		TouchDoors(first, second);
	}
	if (m_nStage == ANIMATE) {
		m_pActor->AIC_ForceAnimation(m_nLimb == HAND ? "door_open_by_hand" : "door_open_by_leg");
	}
}

// One wing may hide the other, so each trace passes the one that has been touched.
void CTAIBTraceDoor::TouchDoors(CEntity* first, CEntity* second) {
	if (m_nHits == 0) {
		const bool hitsFirst = first && IsDoorHit(*first, nullptr);
		const bool hitsSecond = second && IsDoorHit(*second, hitsFirst ? first : nullptr);
		m_nHits = u32(hitsFirst) + u32(hitsSecond);
		m_bFirstHitFirst = !hitsSecond;
	}
	const bool needsOther = m_nHits == 1 && first && second;
	const CEntity *touched = m_bFirstHitFirst ? first : second, *other = m_bFirstHitFirst ? second : first;
	if (needsOther ? IsDoorHit(*other, touched) : m_nHits > 0) {
		m_nStage = OPEN;
	}
}

bool CTAIBTraceDoor::IsDoorHit(const CEntity& door, const CEntity* passed) {
	static constexpr f32 LENGTH = 100;
	static constexpr BBox REACH = {{-450, -450, -450}, {450, 450, 450}};
	QMatrix4 limb;
	if (!m_pActor->GetTagMatrixByName(m_nLimb == HAND ? "hand_point" : "leg_point", limb, false)) {
		return false;
	}
	const QVec3 start = MatrixGetTranslation(limb), end = start + AngleForward(m_pActor->angles) * LENGTH;
	TraceResult hit{};
	TraceRequest request{&hit, &start, &end, &REACH};
	request.filter.ignored = passed;
	SweepTraceDoors(request);
	return IsTraceHit(hit) && hit.entity == door.dwNumber;
}

void CTAIBTraceDoor::CallScript() {
	const auto nameOf = [](const TEntityRef& door) -> std::string {
		const CEntity* entity = door.Get();
		return entity ? entity->GetPrintName() : "UNNAMED";
	};
	std::string doors = nameOf(m_FirstDoor);
	if (!m_SecondDoor.IsEmpty()) {
		doors.append("_").append(nameOf(m_SecondDoor));
	}
	CLuaScript::DoorAutoOpen(doors.c_str(), m_pActor->dwNumber);
}

// --- Debugging and saving

TText CTAIBTraceDoor::GetDebugInfo() {
	return MakeText("%s\nstage: %s", CTAIBaseBehavior::GetDebugInfo().text, m_nStage == ANIMATE ? "eAnim" : m_nStage == END ? "eEnd" : "");
}

void CTAIBTraceDoor::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nStage);
	media.Archive(m_nLimb);
	ArchiveUnsignedIndex(m_FirstDoor, media);
	ArchiveUnsignedIndex(m_SecondDoor, media);
	media.Archive(m_nHits);
	media.Archive(m_bFirstHitFirst);
	media.Archive(m_bTraceRequested);
	ArchiveUidFirst(m_Marker, media);
	media.Require(m_nStage <= END && m_nLimb <= LEG, "stage of opening a door");
}
