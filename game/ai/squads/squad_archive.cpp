// Squads in saved games.
//
// They are read when all entities have been made, but before these read their own values. So a squad finds its actors now,
// and each actor finds his squad later. Values that can be computed from others aren't saved.
#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/archive_values.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/game_cvars.h"
#include "game/entities/manager/entity_manager.h"

static void PrintName(const char* name) {
	if (g_developer) {
		gm->DPrintf("%s", name);
	}
}

// --- Members

static void ArchiveDistances(CMedia& media, TAIMemberStats& stats) {
	ArchiveEach(media, stats.m_fAvgDist, stats.m_fMaxDist, stats.m_fMinDist);
}

static void ArchiveDirections(CMedia& media, TAIMemberStats& stats) {
	ArchiveEachUnsigned(media, stats.m_nAvgDir, stats.m_nMaxDir, stats.m_nMinDir);
	ArchiveEach(media, stats.m_fDistToBase, stats.m_fDistToBaseTime);
}

void CTAIFriend::Archive(CMedia& media) {
	PrintName("CTAIFriend::Archive");
	media.Mark("friend");
	ArchiveDistances(media, *this);
	ArchiveEachUnsigned(media, m_nMaxEVis, m_nMinEVis, m_nAvgEVis, m_nMaxFCover, m_nMinFCover, m_nAvgFCover);
	ArchiveDirections(media, *this);
	for (i32 enemy = 0; enemy < MAX_SQUAD_ENEMIES; enemy++) {
		char cover = char(m_FCover[enemy]);
		media.Archive(m_FVis[enemy].until);
		media.ArchiveUnsigned(m_FVis[enemy].value);
		media.Archive(cover);
		media.Archive(m_fReachTime[enemy]);
		m_FCover[enemy] = u8(cover);
	}
	CEntity* entity = m_pActor;
	g_pEM->ArchiveEntityPtr(entity, media);
	if (!media.saving) {
		CMonster* creature = entity ? entity->GetMonster() : nullptr; // the ragdoll of a dead actor knows him
		m_pActor = creature && creature->m_dwType == ET_ACTOR ? static_cast<CActor*>(creature) : nullptr;
	}
	ArchiveEachUnsigned(media, m_nRole, m_nRequestedType);
	u16 behavior = u16(m_nBehavior), variant = u16(m_nVariant);
	ArchiveEach(media, behavior, variant);
	m_nBehavior = i16(behavior);
	m_nVariant = i16(variant);
	media.ArchiveUnsigned(m_nIssuedCommand);
	media.Archive(m_fVariantTime);
	ArchiveEachUnsigned(media, m_nMinDistEnemy, m_nMaxDistEnemy, m_nMaxEVisEnemy, m_nMinEVisEnemy, m_nMaxFCoverEnemy, m_nMinFCoverEnemy,
	                    m_nMaxDirEnemy, m_nMinDirEnemy);
}

// Whatever is worked out from such vectors is a number, too. A good save can hold others: scripts throw somebody out of the world, or a
// player turns without end.
static void BringIntoWorld(std::initializer_list<f32*> values) {
	static constexpr f32 FARTHEST = 1e9f;
	for (f32* value : values) {
		if (!(std::fabs(*value) <= FARTHEST)) {
			*value = 0;
		}
	}
}

void CTAIEnemy::Archive(CMedia& media) {
	PrintName("CTAIEnemy::Archive");
	media.Mark("enemy");
	ArchiveDistances(media, *this);
	ArchiveEachUnsigned(media, m_nMaxFVis, m_nMinFVis, m_nAvgFVis, m_nMaxECover, m_nMinECover, m_nAvgECover);
	ArchiveDirections(media, *this);
	media.ArchiveRaw(m_EVis, sizeof m_EVis);
	media.ArchiveRaw(m_ECover, sizeof m_ECover);
	ArchiveUid(m_nSeenBy, media);
	media.ArchiveUnsigned(m_nState);
	media.Require(m_nState >= AES_NOT_VALID && m_nState <= AES_TRUE, "state of a squad's enemy");
	media.Archive(m_fEVisTime);
	ArchiveUidFirst(m_Entity, media);
	ArchiveEach(media, m_vPos, m_vVelocity, m_ViewAngles, m_fLastSeen, m_nLastSeenFrame);
	if (!media.saving) {
		BringIntoWorld({&m_vPos.x, &m_vPos.y, &m_vPos.z, &m_vVelocity.x, &m_vVelocity.y, &m_vVelocity.z, &m_ViewAngles.elevation,
		                &m_ViewAngles.heading, &m_ViewAngles.roll});
	}
	ArchiveEachUnsigned(media, m_nHealthEstimate, m_nHealthSeen, m_nWeaponType);
	media.Archive(m_fWeaponTime);
	media.ArchiveUnsigned(m_nRoom);
	ArchiveEach(media, m_fRecentTime, m_bIndirect);
	TNavNode* node = const_cast<TNavNode*>(m_pNode);
	g_pGroundNodes->ArchiveNodeRef(media, node);
	m_pNode = node;
}

static void ArchiveAlarm(CMedia& media, TAIAlarm& alarm) {
	ArchiveUid(alarm.m_nSource, media);
	media.ArchiveUnsigned(alarm.m_nType);
	media.Require(alarm.m_nType >= eatNone && alarm.m_nType < eatAlarmCount, "alarm of a squad");
	ArchiveEach(media, alarm.m_fValue, alarm.m_fEndTime);
	media.ArchiveUnsigned(alarm.m_nFriend);
	media.Archive(alarm.m_vPos);
}

// --- Lists of members

// Each record is preceded by its slot. If that slot is taken or doesn't exist, the record is read and dropped.
template <class Record, i32 Capacity, class ArchiveRecord, class Complain>
static void ArchiveMembers(CMedia& media, TFixedIndexList<Record, Capacity>& list, ArchiveRecord archive, Complain complain) {
	u32 count = u32(list.GetCount());
	media.Archive(count);
	if (media.saving) {
		for (i32 slot : list) {
			i32 saved = slot;
			media.ArchiveUnsigned(saved);
			archive(list[slot]);
		}
	}
	for (; !media.saving && count > 0 && !media.failed; count--) {
		i32 slot = -1;
		media.ArchiveUnsigned(slot);
		if (!media.failed && list.TakeAt(slot)) {
			archive(list[slot]);
		} else if (!media.failed) {
			complain();
			Record dropped;
			archive(dropped);
		}
	}
	media.Forget([&list] { list.SortFree(); });
}

// From now on the actors know their squad. If one is deleted before he has read his own values, he leaves it correctly.
void CTAIMaster::TakeLoadedFriends() {
	for (i32 slot : m_Friends) {
		CActor* actor = m_Friends[slot].m_pActor;
		if (actor && !actor->m_pMaster) {
			actor->m_pMaster = this;
			actor->m_nMasterSlot = slot;
		} else {
			gm->Error(1, "AI Load: friend load error");
			m_Friends.Release(slot);
		}
	}
	m_Friends.SortFree();
}

void CTAIMaster::ArchiveMembers(CMedia& media) {
	PrintName("CTAIMasterBase::Archive");
	media.ArchiveRaw(m_PairDir, sizeof m_PairDir);
	media.ArchiveRaw(m_PairOrientation, sizeof m_PairOrientation);
	media.ArchiveRaw(m_PairDist, sizeof m_PairDist);
	media.ArchiveRaw(m_NodeUse, sizeof m_NodeUse);
	media.ArchiveUnsigned(m_nSeniorFriend);
	const auto archive = [&media](auto& record) { record.Archive(media); };
	const auto complain = [] { gm->Error(1, "Load AI friends storage fail - no indexes"); };
	::ArchiveMembers(media, m_Friends, archive, complain);
	if (!media.saving) {
		TakeLoadedFriends();
	}
	::ArchiveMembers(media, m_Enemies, archive, complain);
}

// --- A squad

// Whether all numbers of the plan that the squad follows fit the brain.
bool CTAIMaster::IsPlanWhole() const {
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	if (!m_pTemplate || !m_pTemplate->steps.Has(m_nStep) || !brain.m_Conditions.Has(m_nCondition) || m_nCandidate < 0 ||
	    m_nCandidate >= MAX_TEMPLATE_CANDIDATES) {
		return false;
	}
	for (i32 slot : m_Friends) {
		const CTAIFriend& member = m_Friends[slot];
		if (member.m_nBehavior == -1 || !m_pTemplate->roles.Has(member.m_nRole)) {
			continue;
		}
		const auto& behaviors = m_pTemplate->roles[member.m_nRole].behaviors;
		if (!behaviors.Has(member.m_nBehavior) || !behaviors[member.m_nBehavior].variants.Has(member.m_nVariant)) {
			return false;
		}
	}
	return true;
}

// Checks the values that other code uses without checking.
void CTAIMaster::CheckLoaded() {
	for (i32 slot : m_Friends) {
		CTAIFriend& member = m_Friends[slot];
		if (member.m_nRole < -1 || member.m_nRole >= MAX_SQUAD_FRIENDS) {
			member.m_nRole = -1;
		}
		for (i32* enemy : {&member.m_nMinDistEnemy, &member.m_nMaxDistEnemy, &member.m_nMaxEVisEnemy, &member.m_nMinEVisEnemy,
		                   &member.m_nMaxFCoverEnemy, &member.m_nMinFCoverEnemy, &member.m_nMaxDirEnemy, &member.m_nMinDirEnemy}) {
			if (*enemy < 0 || *enemy >= MAX_SQUAD_ENEMIES) {
				*enemy = -1;
			}
		}
	}
	if (!m_Friends.IsUsed(m_nSeniorFriend)) {
		SelectSeniorFriend();
	}
	if (!m_Enemies.IsUsed(m_nLastEnemy)) {
		m_nLastEnemy = -1;
	}
	m_szTypeName[sizeof m_szTypeName - 1] = 0;
	if (m_nTemplate != -1 && !IsPlanWhole()) {
		DropTemplate();
		m_nStep = -1;
		m_dwMasterFlags |= MSF_DECIDE;
	}
}

// What is measured anew whenever somebody asks.
void CTAIMaster::ForgetMeasured() {
	ReleaseAllParamHandles();
	BindAllParamHandles();
	std::fill(std::begin(m_LeaderCaches), std::end(m_LeaderCaches), TLeaderCriterionCache());
	m_GroupNodeStats = {};
	for (i32 slot : m_Friends) {
		CTAIFriend& member = m_Friends[slot];
		member.m_NodeStats = {};
		std::fill(std::begin(member.m_Reach), std::end(member.m_Reach), TEnemyReachment());
	}
	for (i32 slot : m_Enemies) {
		m_Enemies[slot].m_NodeStats = {};
	}
	m_fAlarmSignalTime = 0;
	// The first update chooses enemies and looks how all stand.
	m_fEnemyChoiceTime = m_fStatsTime = 0;
}

void CTAIMaster::ArchiveTemplateRef(CMedia& media) {
	media.ArchiveUnsigned(m_nCandidate);
	ArchiveEach(media, m_nCondition, m_nTemplate);
	if (!media.saving) {
		const auto& templates = g_pAIManager->m_Brain.m_Templates;
		m_pTemplate = templates.Has(m_nTemplate) ? &templates[m_nTemplate] : nullptr;
	}
}

static void ArchiveCenter(CMedia& media, TGroupCenter& center) {
	ArchiveEach(media, center.pos, center.refreshTime, center.radius);
}

void CTAIMaster::Archive(CMedia& media) {
	PrintName("CTAIMaster::Archive");
	f32 spare = 30000;
	media.Mark("taimaster");
	media.ArchiveUnsigned(m_nPoolIndex);
	ArchiveTemplateRef(media);
	ArchiveMembers(media);
	media.ArchiveRaw(m_szTypeName, sizeof m_szTypeName);
	if (!media.saving) {
		for (i32 slot : m_Friends) {
			InitRoleParamBlock(slot);
		}
		for (i32 slot : m_Enemies) {
			InitEnemyParamBlock(slot);
		}
	}
	media.ArchiveRaw(m_dwRoleWords, sizeof m_dwRoleWords);
	media.ArchiveRaw(m_nRoleFriend, sizeof m_nRoleFriend);
	ArchiveEachUnsigned(media, m_nStep, m_nRequestedType);
	media.Archive(m_nId);
	::ArchiveMembers(
		media, m_Alarms, [&media](TAIAlarm& alarm) { ArchiveAlarm(media, alarm); },
		[] { gm->Error(2, "Error loading master in line %d", 4747); });
	ArchiveEach(media, spare, m_fNearestMasterDist);
	media.ArchiveUnsigned(m_nNearestMaster);
	media.ArchiveRaw(m_Candidates, sizeof m_Candidates);
	ArchiveEachUnsigned(media, m_nTotalUses, m_nTotalSuccesses);
	ArchiveUid(m_nForcedTarget, media);
	media.ArchiveUnsigned(m_nLastEnemy);
	ArchiveEach(media, m_fTemplateStartTime, m_fAvgPairDist);
	ArchiveCenter(media, m_EnemyCenter);
	ArchiveCenter(media, m_FriendCenter);
	media.Archive(m_vBase);
	media.ArchiveUnsigned(m_nBaseRoom);
	ArchiveEach(media, m_fMorale, m_fMoraleTime);
	media.ArchiveSigned(m_dwMasterFlags);
	ArchiveEachUnsigned(media, m_nParty, m_nActiveIndex, m_nParentActive, m_nParentPoolIndex);
	media.Require(m_nParty >= 0 && m_nParty < EAP_COUNT, "party of a squad");
	ArchiveEach(media, m_fMemoryTime, m_fFVisHoldTime, m_fEnemyChoiceTime, m_fStepEndTime, m_fStatsTime, m_fGroupCheckTime);
	g_pGroundNodes->ArchiveNodeRef(media, m_pGroupNode);
	media.Archive(m_nGroupNodeFrame);
	if (!media.saving) {
		m_nActiveIndex = -1; // until the AI's list of squads has been read
		CheckLoaded();
	}
	media.Forget([this] { ForgetMeasured(); });
}

// --- All of them

void CTAIMasterPool::LoadMaster(CMedia& media) {
	i32 slot = -1;
	media.ArchiveUnsigned(slot);
	if (media.failed) {
		return;
	}
	if (!m_Slots || !m_Slots->TakeAt(slot)) {
		gm->Error(1, "Load AI master fail - no indexes");
		CTAIMaster dropped;
		dropped.Archive(media);
		return;
	}
	CTAIMaster* master = MakeMaster(slot);
	master->Archive(media);
	if (master->m_nPoolIndex != slot) {
		gm->Error(1, "Load AI master fail - bad indexes");
		master->m_nPoolIndex = slot;
	}
}

void CTAIMasterPool::Archive(CMedia& media) {
	media.Archive(m_nLastId);
	u32 count = u32(GetCount());
	media.Archive(count);
	if (media.saving) {
		ForEach([&media](CTAIMaster& master) {
			i32 slot = master.m_nPoolIndex;
			media.ArchiveUnsigned(slot);
			master.Archive(media);
		});
	}
	for (; !media.saving && count > 0 && !media.failed; count--) {
		LoadMaster(media);
	}
	if (m_Slots) {
		media.Forget([this] { m_Slots->SortFree(); });
	}
}
