// An actor and its squad, and how it sleeps and wakes.
//
// An actor is awake while it is in the AI's list. A sleeping actor is hidden, isn't solid and has no body in the physics
// world. It only handles its events, because a nearby player wakes it with an event.
#include <utility>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/game_clock.h"
#include "game/core/random.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

// --- The squad

bool CActor::CreateMaster(CTAIMaster* parent) {
	CTAIMaster* master = m_pMaster || !g_pAIManager ? nullptr : g_MasterPool.AllocMaster();
	if (!master) {
		return false;
	}
	CActor* self = this;
	master->AddFriends(&self, 1, i32(m_nParty));
	const bool sleepsWithParent = parent && parent->m_nActiveIndex == -1;
	if (master->m_nActiveIndex == -1 && !sleepsWithParent && !g_pEntityEditor) {
		g_pAIManager->RegisterMaster(master);
	}
	if (parent) {
		master->ShareEnemies(*parent);
		master->SetParentMaster(parent);
	}
	return true;
}

void CActor::DisconnectMaster() {
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalMasterDisconnected(m_pMaster);
	}
	ResetEnemy();
	m_pMaster = nullptr;
	m_nMasterSlot = -1;
}

// --- The enemy that the squad gives

void CActor::ResetEnemy() {
	m_nEnemyUID = EntityUid::None;
	m_nEnemyRecord = -1;
	m_nEnemyIndex = -1;
	m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
}

void CActor::SetEnemy(CTAIEnemy* enemy, i32 record) {
	static constexpr f32 RADIUS_SPREAD = 0.165f;
	const bool isAnother = enemy->m_Entity.uid != m_nEnemyUID;
	if (!isAnother && AIR_GetEnemyPtr()) {
		return;
	}
	m_vSwayAngles = {};
	if (m_pRootBehavior && isAnother) {
		ChainCall call(*this);
		m_pRootBehavior->SignalEnemyChanged();
	}
	TEnemyMemory& memory = m_EnemyMemory;
	if (memory.m_nEnemyMemoryState != EMS_SEEN && enemy->m_nState == AES_TRUE) {
		memory.m_nEnemyStateTime = GetGameTime();
	}
	m_nEnemyIndex = enemy->m_Entity.GetIndex();
	m_nEnemyUID = enemy->m_Entity.uid;
	m_nEnemyRecord = record;
	memory.wHint = 0;
	memory.vPosition = enemy->m_vPos;
	memory.vFacing = enemy->m_ViewAngles;
	memory.pNode = const_cast<TNavNode*>(enemy->m_pNode);
	memory.nRoom = enemy->m_nRoom;
	memory.fTimeSeen = enemy->m_fLastSeen;
	memory.vVelocity = enemy->m_vVelocity;
	memory.m_nEnemyMemoryState = enemy->m_nState;
	memory.fSpeed = 0;
	UpdateSpeedEstimate(memory.vVelocity, memory.fSpeed);
	m_fMemoryRadius = RandomAround(m_fMemoryRadiusBase, RADIUS_SPREAD);

	CEntity* entity = g_pEM->GetEntityOfType(enemy->m_Entity, ET_MONSTER);
	const CMonster* creature = entity ? entity->GetMonster() : nullptr;
	const bool isOnGround = !creature || (creature->m_dwMonsterFlags & MNF_ON_GROUND);
	memory.wFlags = u16((memory.wFlags & ~EMF_ON_GROUND) | EMF_FROM_SQUAD | (isOnGround ? EMF_ON_GROUND : 0));
	memory.vOwnVelocity = m_vVelocity;
	memory.vOwnPosition = origin;
}

// --- Alarms

void CActor::ResetAlarmState() {
	m_nAlarmType = m_nRaisedAlarmType = eatNone;
	m_dwActorState &= ~(AISS_ALARMCHANGED | AISS_ALARM);
}

void CActor::ClearAlarm() {
	ResetAlarmState();
	if (m_pMaster) {
		m_pMaster->OnEnemiesChanged();
	}
}

// --- Sleeping and waking

void CActor::AIC_Sleep() {
	m_dwActorState &= ~AISS_SLEEPCANDIDATE;
	SetFlags(true, EF_NOT_COUNTED);
	UnregisterFromAI();
	if (m_pShadow) {
		m_pShadow->DisablePhysic();
	}
	if (m_pStorm) {
		m_pStorm->ReleaseAll(); // nobody would update it
	}
	// He no longer acts at the marks of his animations. What scripts and others have sent him still counts, as it does while he sleeps.
	ResetMarker();
	for (i32 left = GetQueuedCount(); left > 0; left--) {
		EventPtr event(Dequeue(true));
		if (event->source == EVS_CODE) {
			Post(std::move(event));
		}
	}
	for (CWeapon* weapon : m_pWeapons) {
		if (weapon) {
			weapon->ClearQueue();
		}
	}
}

// Objects at the place where a burning actor is going to stand would throw his large body about.
static void ClearPlace(CActor& actor) {
	if (!actor.m_pShadow || !(actor.m_pShadow->m_dwState & SHS_ENLARGED)) {
		return;
	}
	TEntityList things;
	g_pEM->GetEntitiesTouching(&actor, ET_ODEPHYSIC, &things, false);
	for (CEntity* entity : things) {
		TraceResult hit{};
		TraceRequest request{&hit, &actor.origin, &actor.origin, actor.GetLocalBox()};
		request.filter.ignored = &actor;
		request.filter.only = entity;
		ResetTraceResult(hit);
		NavTraceBox(request);
		if (hit.fraction < 1) {
			entity->Post(NewEvent(ET_Delete));
		}
	}
}

// Who was about to fall asleep doesn't, and counts as just woken.
void CActor::StayAwake() {
	m_dwActorState &= ~AISS_SLEEPCANDIDATE;
	m_fSleepCandidateTime = 0;
	m_fWakeUpStart = g_fAITime;
	if (m_pMaster) {
		m_pMaster->m_dwMasterFlags &= ~(MSF_SLEEPOK | MSF_SLEEPFORCED);
	}
}

void CActor::AIC_WakeUp() {
	if (!g_pAIManager || m_nAIIndex != -1) {
		return;
	}
	ClearPlace(*this);
	StayAwake();
	g_pAIManager->RegisterMonster(this);
	if (m_nAIIndex == -1) {
		return; // there is no room for another one: it sleeps on
	}
	m_dwActorState |= AISS_WASASLEEP; // far from everybody it hasn't been updated since it fell asleep
	SetFlags(false, EF_NOT_COUNTED);
	if (m_pShadow) {
		m_pShadow->EnablePhysic();
	}
	if (m_pMaster && m_pMaster->m_nActiveIndex == -1) {
		g_pAIManager->RegisterMaster(m_pMaster);
	} else if (!m_pMaster && !IsScriptDriven() && !(m_dwState & ESB_DYING) && g_pAIManager->m_Brain.m_MonsterTypes.Has(m_nMonsterType)) {
		CreateMaster(nullptr); // a level script made it after the squads had been formed
	}
	RescanTriggers();
}
