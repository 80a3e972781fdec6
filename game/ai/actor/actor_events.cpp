// How an actor handles events, except for settings and damage. He hears, sleeps and wakes, obeys level scripts about
// enemies and behaviours, and passes lines of his animations to his weapon.
#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

constinit const EventTable<CActor> CActor::s_Events{
#define ACTOR_EVENT_ROW(name) {ET_##name, &CActor::EH_##name},
	FOR_EACH_ACTOR_EVENT(ACTOR_EVENT_ROW)
#undef ACTOR_EVENT_ROW
		{ET_SetDamageMult, &CActor::EH_SetDamageMult}, // like players, but unlike vehicles
};

static bool IsAIStopped() {
	return ai_disable || g_bAIPaused;
}

static CMonster* GetCreature(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	return entity ? entity->GetMonster() : nullptr;
}

// --- Hearing

bool CActor::IsDeaf() const {
	return (m_dwState & ESB_DYING) || m_nAIIndex == -1 || IsAIStopped() || (m_dwActorSettings & AIAP_NOHEARALARM);
}

bool CActor::IgnoresEvent(const CEvent& event) {
	switch (event.id) {
	case ET_AISound: return WouldIgnoreSound(event.args);
	case ET_EnemyDetected: return WouldIgnoreReport(event.args);
	default: return false;
	}
}

// Arguments: the source of the sound, its type, and its place. For damage to others, the last one is the creature that was
// hurt.
void CActor::EH_AISound(CEvent* event) {
	const CVarsContainer& args = event->args;
	CEntity* source = IsDeaf() || args.count < 2 ? nullptr : g_pEM->GetEntityAt(args.GetInt(0));
	if (!source || source == this) {
		return;
	}
	const i32 type = args.GetInt(1);
	CMonster* creature = source->GetMonster();
	switch (type) {
	case eatDoor: HearDoor(source); break;
	case eatBoom: HearExplosion(args.GetVector(2), source); break;
	case eatShots:
		if (creature) {
			HearShots(*creature, args.count > 2 && args.Get(2).type == EVT_VECTOR ? &args.GetVector(2) : nullptr);
		}
		break;
	case eatSteps:
	case eatReload:
		if (creature) {
			HearEntitySound(creature, type);
		}
		break;
	case eatOtherDamage: {
		const bool isOther = args.count > 2 && args.Get(2).type == EVT_INTEGER && args.GetInt(2) != dwNumber;
		CMonster* victim = creature && isOther ? GetCreature(args.GetInt(2)) : nullptr;
		if (victim && IsFriendParty(i32(victim->m_nParty), i32(m_nParty))) {
			HearDamage(creature);
		}
		break;
	}
	default: break;
	}
}

// Shots by somebody who isn't an enemy reveal where he believes his enemy to be.
void CActor::HearShots(CMonster& shooter, const QVec3* position) {
	if (IsEnemyParty(i32(m_nParty), i32(shooter.m_nParty))) {
		position ? HearPointSound(&shooter, *position, eatShots) : HearEntitySound(&shooter, eatShots);
		return;
	}
	CEntity* enemy = shooter.AIR_GetEnemyPtr();
	CMonster* target = enemy ? enemy->GetMonster() : nullptr;
	const f32 distance = Distance(position ? *position : shooter.origin, origin);
	if (target && IsEnemyParty(i32(m_nParty), i32(target->m_nParty)) && CanHearAgain(eatFriendShots) &&
	    IsLoudEnough(eatFriendShots, distance)) {
		Hear(shooter.AIR_LastEnemyPos() + BBoxCenter(*target->GetLocalBox()), eatFriendShots, target, distance);
	}
}

// --- Sleeping and waking

// In games with several players rooms are always updated, so only what each player was sent last tells who sees them.
static bool IsRoomInView(i32 room) {
	if (!g_gamemode) {
		return room >= 0 && room < g_pEM->m_nRooms && g_pEM->m_Rooms[room].IsVisible();
	}
	return std::ranges::any_of(g_pEM->m_pClients->GetPlayers(), [room](const CEntity* player) {
		const TRoomFilterBuffers& seen = player->m_pClientRecord->seenRooms;
		const i32* rooms = seen.lists[seen.currentList];
		return std::find(rooms, rooms + seen.count, room) != rooms + seen.count;
	});
}

// Players send this repeatedly. An actor nearby wakes up. One who has been far away for a while and has nothing to do may
// sleep.
void CActor::EH_WakeUpActors(CEvent* event) {
	static constexpr f32 WAKE_MARGIN = 1000, SLEEP_DELAY = 2, LEAST_AWAKE_TIME = 10;
	const bool isAsleep = m_nAIIndex == -1;
	const CEntity* source = g_pEM->GetEntityAt(event->args.GetInt(0));
	if ((m_dwState & (ESB_DELETED | ESB_DYING)) || (m_dwActorState & (AISS_DEAD | AISS_REVIVED | AISS_SCRIPTDRIVEN)) || IsAIStopped() ||
	    (m_dwActorSettings & (isAsleep ? AIAP_MANUALWAKEUP : AIAP_MANUALSLEEP)) || !source) {
		return;
	}
	const f32 reach = std::max(ai_wakeupdist.Float(), 0.0f);
	TDistanceQuery way = {.a = source->origin, .roomA = source->room, .b = origin, .roomB = room};
	gm->pWorld->QueryDistance(&way);
	const bool isClose = way.roomCount <= 1 || IsRoomInView(room);
	if (isAsleep) {
		if (way.distance < reach + WAKE_MARGIN || isClose) {
			AIC_WakeUp();
		}
		return;
	}
	const bool isQuiet = MaySleep() || (way.distance > 4 * reach && way.roomCount > 4);
	const bool isFar = way.distance > reach && !isClose;
	if (!isFar || !isQuiet || g_fAITime <= m_fWakeUpStart + LEAST_AWAKE_TIME) {
		m_dwActorState &= ~AISS_SLEEPCANDIDATE;
	} else if (!(m_dwActorState & AISS_SLEEPCANDIDATE)) {
		m_dwActorState |= AISS_SLEEPCANDIDATE;
		m_fSleepCandidateTime = g_fAITime + SLEEP_DELAY;
	}
}

// Whether its squad has nothing to do that forbids it.
bool CActor::MaySleep() const {
	if (!m_pMaster || (m_pMaster->m_nTemplate == -1 && m_pMaster->m_nCandidate == -1)) {
		return true;
	}
	return m_pMaster->m_pTemplate && (m_pMaster->m_pTemplate->flags & TAITemplate::MaySleep);
}

void CActor::EH_ForceWakeUp(CEvent* event) {
	if (m_dwState & ESB_DELETED) {
		return;
	}
	m_dwActorSettings &= ~AIAP_MANUALWAKEUP;
	if (m_nAIIndex != -1) {
		StayAwake();
	} else if (!IsAIStopped() && !(m_dwState & ESB_DYING)) {
		AIC_WakeUp();
	}
}

void CActor::EH_ForceSleep(CEvent* event) {
	if (!(m_dwState & (ESB_DELETED | ESB_DYING)) && !IsAIStopped() && m_nAIIndex != -1) {
		AIC_Sleep();
	}
}

// --- Enemies

// Finds a creature by name or by index.
static CMonster* FindCreature(const CVarsContainer& args) {
	if (args.count < 1) {
		return nullptr;
	}
	CEventVar who = args.Get(0);
	who.DetectType();
	switch (who.type) {
	case EVT_STRING: return GetCreature(g_pEM->FindEntityIndexByName(who.GetString()));
	case EVT_INTEGER:
	case EVT_FLOAT: return GetCreature(who.GetInt());
	default: return nullptr;
	}
}

// The whole squad fights it from now on.
void CActor::EH_SetEnemy(CEvent* event) {
	static constexpr i32 FULLY_SEEN = 100;
	static constexpr u32 NEW_ENEMY = 0x400;
	CMonster* enemy = m_pMaster ? FindCreature(event->args) : nullptr;
	const i32 record = enemy ? m_pMaster->AddEnemy(m_nMasterSlot, enemy, FULLY_SEEN) : -1;
	if (record == -1) {
		return;
	}
	m_pMaster->SignalRole(m_nMasterSlot, NEW_ENEMY);
	m_pMaster->m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	m_pMaster->m_nForcedTarget = enemy->m_nUID;
	m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
	m_nEnemyIndex = enemy->dwNumber;
	m_nEnemyRecord = record;
	m_nEnemyUID = enemy->m_nUID;
	RememberEnemy(enemy);
}

void CActor::EH_ResetForcedEnemy(CEvent* event) {
	if (m_pMaster) {
		m_pMaster->m_dwMasterFlags |= MSF_CHOOSEENEMIES;
		m_pMaster->m_nForcedTarget = EntityUid::None;
	}
}

void CActor::EH_DeleteEnemy(CEvent* event) {
	if (m_pMaster && event->args.count > 0 && m_nMasterSlot == m_pMaster->m_nSeniorFriend) {
		m_pMaster->InvalidateEnemy(EntityUid(event->args.GetInt(0)));
	}
}

// A friend has seen an enemy. Arguments: the friend, the enemy, and how well he is seen.
void CActor::EH_EnemyDetected(CEvent* event) {
	CMonster* reporter = m_pMaster ? GetCreature(event->args.GetInt(0)) : nullptr;
	CMonster* enemy = GetCreature(event->args.GetInt(1));
	if (!reporter || !enemy || !IsFriendParty(i32(reporter->m_nParty), i32(m_nParty))) {
		return;
	}
	const bool isHeard = IsInCallDistance(*reporter, *enemy);
	const i32 record = isHeard ? m_pMaster->AddEnemyIndirect(m_nMasterSlot, enemy, event->args.GetInt(2)) : -1;
	if (record != -1) {
		m_pMaster->m_Enemies[record].m_nSeenBy = reporter->m_nUID; // an actor takes no notice of its own reports
	}
}

// --- Type and behaviour

void CActor::EH_SetMonsterType(CEvent* event) {
	if (!g_pAIManager || event->args.count < 1 || (!m_pMaster && !IsScriptDriven())) {
		return;
	}
	const i32 type = g_pAIManager->m_Brain.FindMonsterType(event->args.GetString(0));
	if (type == -1) {
		gm->Warning(0, "Bad monster type %s; actor %s", event->args.GetString(0), GetPrintName());
	} else if (m_pMaster) {
		m_pMaster->RequestFriendType(m_nMasterSlot, type);
	} else {
		m_nMonsterType = type; // his next squad takes it over
	}
}

void CActor::EH_SetMetaMonsterType(CEvent* event) {
	if (!m_pMaster || !g_pAIManager || event->args.count < 1) {
		return;
	}
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	const i32 metaType = i32(brain.m_MetaMonsterTypeNames.Find(event->args.GetString(0), -1));
	const bool isKnown = m_pMetaTypeMonsterTypes && metaType >= 0 && metaType < m_nMetaTypes;
	const i32 type = isKnown ? m_pMetaTypeMonsterTypes[metaType] : -1;
	if (type >= 0 && type < brain.m_MonsterTypes.GetCount()) {
		m_pMaster->RequestFriendType(m_nMasterSlot, type);
	}
}

void CActor::EH_SetBehavior(CEvent* event) {
	if (event->args.count > 0) {
		AIT_SetBehavior(-1, event->args.GetString(0));
	}
}

void CActor::EH_SendBehaviorEvent(CEvent* event) {
	const CVarsContainer& args = event->args;
	const auto isNumber = [&](i32 i) { return args.Get(i).type == EVT_INTEGER || args.Get(i).type == EVT_FLOAT; };
	const auto isText = [&](i32 i) { return args.count > i && args.Get(i).type == EVT_STRING; };
	CLuaSMEvent message;
	message.type = isText(0) ? args.GetString(0) : "";
	message.ent_id = isNumber(1) ? args.GetInt(1) : NO_ENTITY;
	message.number = isNumber(2) ? args.GetInt(2) : 0;
	message.string = isText(3) ? args.GetString(3) : "";
	SendBehaviorEvent(message);
}

void CActor::EH_ObtainedItem(CEvent* event) {
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalObtainedItemEvent();
	}
}

// --- Lines of animation frames

// Only the upper body's animation counts. Otherwise the lines would count twice when both channels play the same animation.
static bool IsFromAnimation(const CEvent& event) {
	return event.source & EVS_CHANNEL_TWO;
}

// Weapons without a model of their own act at the marks of their owner's animation.
static void PassToWeapon(CWeapon& weapon, const CEvent& event) {
	weapon.Send(event.Clone());
}

void CActor::EH_Fire(CEvent* event) {
	static constexpr u32 GRENADES = 1u << EWI_MOLOTOV | 1u << EWI_GRENADE_M39 | 1u << EWI_GRENADE_STUN;
	CWeapon* weapon = GetCurrentWeapon();
	if (!weapon) {
		return;
	}
	if (m_nCurrentWeapon >= 0 && m_nCurrentWeapon < EWI_TOTAL && (GRENADES & (1u << m_nCurrentWeapon))) {
		m_dwHiddenWeapons |= GRENADES; // it has left the hand
	}
	if (!IsFromAnimation(*event)) {
		return;
	}
	// For a blow with the butt, the animation's line may name the only type of gun that it is meant for.
	if (m_nCurrentWeapon == EWI_BUTTOFWEAPON && event->args.count > 1) {
		CWeapon* gun = GetWeapon(GetButtWeaponId());
		if (gun && std::strcmp(g_pWeaponMgr->GetWeaponTypeName(gun->GetWeaponType()), event->args.GetString(1))) {
			return;
		}
	}
	PassToWeapon(*weapon, *event);
}

void CActor::EH_StopAction(CEvent* event) {
	if (m_dwState & ESB_DYING) {
		m_LegsYaw.target = m_LegsYaw.current;
		return;
	}
	if (IsFromAnimation(*event)) {
		m_dwActorState |= AISS_STOPATTACK;
	}
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalStopActionEvent(event->args.GetInt(1), *event);
	}
	CWeapon* weapon = GetCurrentWeapon();
	if (weapon && IsFromAnimation(*event)) {
		PassToWeapon(*weapon, *event);
	}
}

void CActor::EH_StopRagdollBlend(CEvent* event) {
	if (!(m_dwState & ESB_DYING) && IsFromAnimation(*event) && m_pRagdollForBackUp) {
		m_dwActorState |= AISS_SHELLSHOCKED;
	}
}

// --- The end

void CActor::EH_Delete(CEvent* event) {
	static constexpr i32 DELETED = 6;
	CLuaScript::OnDead(dwNumber, -1, DELETED);
	Delete();
}

void CActor::EH_Die(CEvent* event) {
	Die();
}
