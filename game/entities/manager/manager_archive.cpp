// What the entity manager saves about itself.
#include <bitset>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/weapons/limits.h"

static bool IsEntityIndex(i32 index) {
	return index >= 0 && index <= NO_ENTITY;
}

static void ArchiveBroadcasts(CEntityManager& em, CMedia& media) {
	TBroadcastRing& ring = em.m_Broadcasts;
	i32 head = ring.head, tail = ring.tail;
	media.ArchiveUnsigned(head);
	media.ArchiveUnsigned(tail);
	const auto isInRing = [](i32 place) { return place >= 0 && place < TBroadcastRing::CAPACITY; };
	if (!media.Require(isInRing(head) && isInRing(tail), "broadcasts")) {
		return;
	}
	if (!media.saving) {
		ring.head = ring.tail = head;
	}
	for (i32 place = head; place != tail && !media.failed; place = (place + 1) % TBroadcastRing::CAPACITY) {
		TBroadcastRing::Entry loaded;
		TBroadcastRing::Entry& entry = media.saving ? ring.entries[place] : loaded;
		media.Archive(entry.frameTag);
		media.Archive(entry.typeMask);
		media.Archive(entry.event);
		if (loaded.event) {
			ring.entries[ring.tail] = loaded;
			ring.tail = (ring.tail + 1) % TBroadcastRing::CAPACITY;
		}
	}
}

static void ArchiveSpawnPositions(CEntityManager& em, CMedia& media) {
	i32 count = media.saving ? em.m_nSpawnPositions : 0;
	media.ArchiveUnsigned(count);
	for (i32 i = 0; i < count && !media.failed; i++) {
		TSpawnPosition loaded;
		TSpawnPosition& position = media.saving ? em.m_SpawnPositions[i] : loaded;
		media.Archive(position.origin);
		media.Archive(position.angles);
		media.ArchiveUnsigned(position.room);
		media.ArchiveSigned(position.flags);
		const bool isGood = media.Require(position.room >= -1 && position.room < MAX_ROOMS, "room of a spawn position");
		if (!media.saving && isGood && em.m_nSpawnPositions < i32(std::size(em.m_SpawnPositions))) {
			em.m_SpawnPositions[em.m_nSpawnPositions++] = position;
		}
	}
}

static void ArchiveClient(CMedia& media, TClientRecord& client) {
	media.Archive(client.entityIndex);
	media.Archive(client.lastCommandWord);
	media.Archive(client.extraText);
	media.Archive(client.gender);
	media.Archive(client.model);
	media.Archive(client.name);
	media.ArchiveUnsigned(client.valueTwo);
	media.ArchiveUnsigned(client.valueThree);
}

static void ArchiveClients(CEntityManager& em, CMedia& media) {
	i32 count = media.saving ? em.m_pClients->GetUsedCount() : 0;
	media.ArchiveUnsigned(count);
	if (media.saving) {
		for (i32 client = 0; client < em.m_pClients->GetCount(); client++) {
			if (TClientRecord* record = em.m_pClients->Find(client)) {
				media.ArchiveUnsigned(record->clientNumber);
				ArchiveClient(media, *record);
			}
		}
		return;
	}
	for (i32 i = 0; i < count && !media.failed; i++) {
		i32 client = -1;
		media.ArchiveUnsigned(client);
		if (!media.failed && (client < 0 || client >= sv_maxclients.Int())) {
			gm->Error(2, "Bad client index has been loaded...");
		}
		// There can't be more clients than entities.
		if (!media.Require(client >= 0 && client < MAX_ENTITIES, "client")) {
			return;
		}
		if (client >= em.m_pClients->GetCount()) {
			em.m_pClients->Grow(client + 5);
		}
		TClientRecord& record = em.m_pClients->GetRecord(client);
		record.Reset();
		record.clientNumber = client;
		ArchiveClient(media, record);
		em.m_pClients->SetInUse(client, true);
	}
}

static void ArchiveWakeList(CEntityManager& em, CMedia& media) {
	u32 count = media.saving ? u32(em.m_WakeList.GetCount()) : 0;
	media.Archive(count);
	i32 slot = em.m_WakeList.GetFirst();
	for (u32 i = 0; i < count && !media.failed; i++) {
		media.ArchiveUnsigned(slot);
		if (!media.saving && !media.Require(em.m_WakeList.TakeAt(slot), "wake record")) {
			return;
		}
		TWakeRecord& record = em.m_WakeList[slot];
		media.Archive(record.entity);
		ArchiveGameTime(media, record.wakeTime);
		slot = media.saving ? em.m_WakeList.GetNext(slot) : -1;
	}
	if (media.saving) {
		media.Forget([&em] { em.m_WakeList.OrderFreeAsLoaded(); });
	}
}

// --- Logic groups

// Each record may stand in only one chain, that of a group or the free one, and every chain must end.
static bool AreChainsWhole(const TLogicGroups& groups) {
	std::bitset<MAX_ENTITIES> met;
	const auto follow = [&](i32 member) {
		for (; member != -1; member = groups.members[member].next) {
			if (member < 0 || member >= MAX_ENTITIES || met[size_t(member)]) {
				return false;
			}
			met.set(size_t(member));
		}
		return true;
	};
	for (i32 i = 0; i < groups.groupCount; i++) {
		if (!follow(groups.groups[i].firstMember)) {
			return false;
		}
	}
	return follow(groups.freeHead);
}

static void ArchiveMembers(CMedia& media, TLogicGroups& groups) {
	u32 count = media.saving ? MAX_ENTITIES : 0;
	media.Archive(count);
	if (!media.failed && count > MAX_ENTITIES) {
		gm->Error(2, "Number of group members (%d) exceeds limit (%d). Obsolete save file?", i32(count), MAX_ENTITIES);
		media.failed = true;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		media.Archive(groups.members[i].entity);
		media.ArchiveUnsigned(groups.members[i].next);
	}
}

void CEntityManager::ArchiveLogicGroups(CMedia& media) {
	TLogicGroups& groups = m_LogicGroups;
	media.Mark("LogicGroups");
	media.ArchiveUnsigned(groups.freeHead);
	i32 count = media.saving ? groups.groupCount : 0;
	media.ArchiveUnsigned(count);
	for (i32 i = 0; i < count && !media.failed; i++) {
		TLogicGroup loaded;
		TLogicGroup& group = media.saving ? groups.groups[i] : loaded;
		media.ArchiveUnsigned(group.magic);
		media.ArchiveUnsigned(group.firstMember);
		if (!media.saving && !media.failed && groups.groupCount < i32(std::size(groups.groups))) {
			groups.groups[groups.groupCount++] = group;
		}
	}
	ArchiveMembers(media, groups);
	if (!media.saving && (media.failed || !media.Require(AreChainsWhole(groups), "logic group"))) {
		ResetLogicGroups();
	}
}

// --- The whole

void CEntityManager::Archive(CMedia& media) {
	if (g_developer) {
		gm->DPrintf("CEntityManager::Archive");
	}
	if (!g_pPhysicPool) {
		g_pPhysicPool = MakeObject<CPhysicPool>(TAG_LEVEL);
	}
	media.Mark("CEntityManager");
	CEvtTarget::Archive(media);
	ArchiveGameClock(media);
	media.Archive(m_nFrameCounter);
	media.Archive(m_bLevelStartFreeze);
	media.Archive(m_nReserved);

	media.Archive(m_fMissionTimeLeft);
	media.Archive(m_fMissionNextSend);
	media.ArchiveUnsigned(m_nMissionTimerFlags);
	media.Archive(m_nMissionCountdown);
	ArchiveBroadcasts(*this, media);
	CLimits::Archive(media);
	media.Archive(m_nReserved2);
	media.Archive(m_nSelectedEntity);
	ArchiveSpawnPositions(*this, media);

	media.Archive(m_nNextUID);
	media.Archive(m_nCutsceneCamera);
	media.Require(IsEntityIndex(m_nSelectedEntity) && IsEntityIndex(m_nCutsceneCamera), "entity");
	ArchiveClients(*this, media);
	ArchiveWakeList(*this, media);
	if (g_pPhysicPool) {
		g_pPhysicPool->Archive(media);
	}
	ArchiveLogicGroups(media);
}
