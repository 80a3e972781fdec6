// An entity's update in a frame: its time, its events, its move, and what it meets on the way.
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/ai_cvars.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

i32 CEntity::Update() {
	gm->ProfileBegin("CEntity::Update");
	// PreUpdate may have pushed the records already, to pose the tags. The next frame's lines count from here all the same.
	if (!(m_dwState & ESB_CHANNELS_PUSHED)) {
		KeepChannels();
	}
	PreUpdate();

	const TMoment now = GetGameTime();
	if (now > m_dwLoopTimer) {
		m_dwLoopTimer = NEVER;
		nLoopSound = -1;
	}
	if (m_dwState & ESB_PENDING_ACTION) {
		OnPendingAction();
	}
	UpdateAnimStates(true);

	m_nFrameMs = i32(now - m_dwLastUpdate);
	m_dwLastUpdate = now;
	m_fFrameTime = f32(u32(m_nFrameMs)) * 0.001f;

	// The pass resets the marker of every entity that it takes in. An entity that has lost its place in the table must do
	// this itself.
	ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this);
	SetBits(m_dwState, ESB_ANIM_DONE, channels[0].finished);

	EndJump();
	if (m_dwType & ET_PERFORM_MOVE) {
		const QVec3 oldOrigin = origin;
		PreMove();
		const bool moved = Move();
		if (m_dwState & ESB_WORLD_BOX_VALID) {
			RenewTraceBox(); // the box was needed before the move
		}
		if (!moved) {
			m_vVelocity = {};
		} else if (!(m_dwState & ESB_DELETED)) {
			if (!HasJumped()) {
				DeriveVelocity(oldOrigin);
				UpdateRoom(oldOrigin);
			}
			PostMove();
		}
		if (m_dwState & ESB_TRACE_WATER) {
			TraceWater(oldOrigin);
		}
	}
	gm->ProfileEnd();
	return 1;
}

// A jump counts for one update, and clients are told of it before it is forgotten. Creatures count the frames themselves.
void CEntity::EndJump() {
	if (!(dwFlags & EF_TELEPORTED) || IsCreature()) {
		return;
	}
	if (m_dwState2 & ESB2_JUMP_TAKEN) {
		dwFlags &= ~EF_TELEPORTED;
	}
	m_dwState2 ^= ESB2_JUMP_TAKEN;
}

// Actors are moved by their animations and physics objects by their bodies, and vehicles know their own velocity. When no
// time has passed, the old velocity stays.
void CEntity::DeriveVelocity(const QVec3& oldOrigin) {
	static constexpr f32 SHORTEST_PLAYED = 1e-8f, SHORTEST_FRAME = 1e-6f;
	const QVec3 way = origin - oldOrigin;
	if (m_dwType == ET_ACTOR) {
		const TAnimChannelState& animation = channels[0];
		if (animation.played > SHORTEST_PLAYED) {
			m_vVelocity = Normalized(way) * (VectorLength(animation.motion) / animation.played);
		}
	} else if (m_dwType & ET_MOVEDBYPHYSIC) {
		if (m_fFrameTime > SHORTEST_FRAME) {
			m_vVelocity = way / m_fFrameTime;
		}
	} else if (m_dwType != ET_TECHNICS) {
		m_vVelocity = {};
	}
}

void CEntity::TraceWater(const QVec3& oldOrigin) {
	static constexpr i32 NO_WATER_MODEL = 0x12001;
	const QVec3 foot = {0, localBox.min.y, 0};
	const QVec3 start = oldOrigin + foot, end = origin + foot;
	TraceResult result{};
	result.room = NO_WATER_MODEL;
	gm->pWorld->Trace(&result, &start, &end, &localBox, TRACE_WATER);
	const bool inWater = result.fraction < 1.0f;

	if (inWater && !(m_dwState2 & ESB2_IN_WATER)) {
		const i32 splash = g_pEffMgr ? g_pEffMgr->GetEffectId("water_splash") : -1;
		IModel* water = gm->pWorld->GetModel(result.room);
		if (splash != -1 && water) {
			QVec3 moved;
			water->GetDisplacement(&moved);
			g_pEffMgr->CreateEffect(splash, this, start + result.fraction * (end - start) + moved, result.normal, 0);
		}
		CLuaScript::OnCrossWater(dwNumber);
	}
	SetBits(m_dwState2, ESB2_IN_WATER, inWater);
}

// --- What others notice of a move

// Tests with ai_hidedbgent keep the AI from noticing the developer who watches.
static bool IsHiddenFromAI(const CEntity* entity) {
	static constexpr i32 HIDE_PLAYER = 2;
	return ai_hidedbgent.Int() == HIDE_PLAYER && entity == g_pEM->GetLocalPlayer();
}

void CEntity::UpdateMoveSignal(bool toAI) {
	static constexpr i32 MOST_MASTERS = 20, SOUND_OF_MOVE = 2;
	bool moved = false;
	if (Distance(m_vSignalPoint, origin) > game_tracesignaldist.Float()) {
		m_vSignalPoint = origin;
		moved = true;
		if (toAI && g_pAIManager && g_pAIManager->m_Masters.GetCount() < MOST_MASTERS && !IsHiddenFromAI(this)) {
			g_pAIManager->BroadcastEvent(MakeEvent(ET_AISound, dwNumber, SOUND_OF_MOVE), ET_ACTOR);
		}
	}
	if (m_dwType == ET_PLAYER && (moved || GetGameMoment() > m_fNextWakeSignal)) {
		m_fNextWakeSignal = GetGameMoment() + 1;
		g_pEM->BroadcastEvent(MakeEvent(ET_WakeUpActors, dwNumber), ET_ACTOR);
	}
}

// A gun that has fallen at somebody's feet never enters his box. He takes it when he steps on it.
static bool StepsOn(const CEntity& item, const BBox& oldBox, const BBox& newBox) {
	static constexpr f32 TO_MIDDLE = -0.5f; // removes half of the width on each side
	const auto isOn = [&](const BBox& body) { return BBoxOverlaps(*item.m_pWorldBox, BBoxScaleHorizontal(body, TO_MIDDLE)); };
	return item.m_dwType == ET_PHYSICITEM && !isOn(oldBox) && isOn(newBox);
}

void CEntity::TouchTriggers(const BBox& oldBox, const BBox& newBox) {
	BBox swept = oldBox;
	BBoxAddBox(swept, newBox);
	const bool jumped = IsCreature() && !BBoxOverlaps(oldBox, newBox); // it doesn't burn in fires that lie in between
	TEntityList list;
	g_pEM->GetListEntitiesInBox(this, swept, ET_SCANNERS, EF_HIDDEN, &list);
	for (CEntity* scanner : list) {
		const BBox box = *scanner->m_pWorldBox;
		const bool wasInside = BBoxOverlaps(box, oldBox), isInside = BBoxOverlaps(box, newBox);
		if (jumped && !wasInside && !isInside) {
			continue;
		}
		scanner->OnTouch(this);
		if (isInside && !wasInside) {
			TryPickUp(scanner, true);
			scanner->OnEnter(this);
		} else if (StepsOn(*scanner, oldBox, newBox)) {
			TryPickUp(scanner, true);
		} else if (wasInside && !isInside) {
			scanner->OnLeave(this);
		}
	}
}

void CEntity::TouchTriggersStatic() {
	TEntityList list;
	g_pEM->GetListEntitiesInBox(this, *GetWorldBoxCached(), ET_SCANNERS, EF_HIDDEN, &list);
	for (CEntity* scanner : list) {
		scanner->OnTouch(this);
		TryPickUp(scanner, true);
		scanner->OnEnter(this);
	}
}

// Ignores what triggers don't hold.
static void TellTriggers(const CEntity& entity, i32 id) {
	// These don't move, but triggers find them when they check again.
	static constexpr u32 FOUND =
		ET_ITEM | ET_BREAKABLE | ET_DESTRUCTIBLE | ET_PIROPATRON | ET_DOOR | ET_DOOREX | ET_DIRECTOR | ET_ANIMOBJECT | ET_SCRIPTEDACTOR;
	if (!g_bBuildingLevel && (entity.m_dwType & (ET_TRACEABLE | FOUND))) {
		g_pEM->BroadcastEvent(MakeEvent(id, entity.dwNumber), ET_RESCANACTIVATORS);
	}
}

void CEntity::LeaveTriggers() {
	TellTriggers(*this, ET_RemovingFromWorld);
}

void CEntity::RescanTriggers() {
	TellTriggers(*this, ET_RescanActivators);
}
