// Saving and loading an entity. A derived class marks its own name, calls CEntity::Archive, and then archives its own
// values.
#include <cmath>

#include "engine/game_import.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "engine/sys_timer.h"
#include "engine/world.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/archive_owned.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/entities/script_vars.h"
#include "game/entities/tag_array.h"

// --- Model and animation

void CTagArray::Archive(CMedia& media) {
	static constexpr i32 MOST_MATRICES = 1 << 16;
	i32 first = m_nFirstCount, second = m_nSecondCount;
	media.Archive(first);
	media.Archive(second);
	if (!media.saving) {
		Clear();
		if (!media.Require(first >= 0 && first <= MOST_MATRICES && second >= 0 && second <= MOST_MATRICES, "number of tags")) {
			return;
		}
		Init(first, second);
		media.Require(m_nFirstCount == first && m_nSecondCount == second, "memory for tags");
	}
	for (i32 i = 0; i < first + second && !media.failed; i++) {
		media.ArchiveMatrix4x4(m_pFirst[i]);
	}
}

static void ArchiveTags(CMedia& media, CTagArray*& tags) {
	if (ArchiveOwned(media, tags, "memory for tags")) {
		tags->Archive(media);
	}
}

static f32 GetAnimationTime() {
	return gm->pRender ? gm->pRender->GetTime() : gm->pClock->f;
}

void RebaseAnimation(TAnimChannelState& channel) {
	const f32 now = GetAnimationTime();
	channel.blendStart = now - (channel.startTime - channel.blendStart);
	channel.startTime = now - channel.played;
}

// How long the animation hasn't been advanced, because its entity sleeps. What has been played for long isn't exact to the
// millisecond.
static f32 GetMissedTime(const TAnimChannelState& channel, f32 now) {
	static constexpr f32 INEXACT = 0.005f;
	const f32 missed = std::round((now - (channel.startTime + channel.played)) * 1000) * 0.001f;
	return missed > INEXACT ? missed : 0;
}

// A loaded game computes the time at which the animation began. The saved game replaces its own value by the same result, so that
// both agree to the last digit.
static void RoundStartTime(TAnimChannelState& channel) {
	const f32 now = GetAnimationTime(), before = channel.startTime;
	channel.startTime = now - channel.played - GetMissedTime(channel, now);
	channel.blendStart += channel.startTime - before;
}

void ArchiveAnimation(CMedia& media, TAnimChannelState& channel) {
	media.Archive(channel);
	if (!media.saving) {
		RebaseAnimation(channel);
	}
	media.Forget([&channel] { RoundStartTime(channel); });
}

void ArchiveMissedTime(CMedia& media, TAnimChannelState& channel) {
	f32 missed = GetMissedTime(channel, GetAnimationTime());
	media.Archive(missed);
	if (!media.saving) {
		channel.startTime -= missed;
	}
}

void ArchiveMissedAnimations(CMedia& media) {
	ArchiveEachEntity(media, "MissedAnimations", ET_ANY, [&media](CEntity& entity) {
		for (TAnimChannelState& channel : entity.channels) {
			ArchiveMissedTime(media, channel);
		}
	});
}

// --- The entity

void CEntity::ArchiveIdentity(CMedia& media) {
	ArchiveUid(m_nUID, media);
	media.Archive(dwNumber);
}

void CEntity::ArchiveName(CMedia& media) {
	if (g_developer && media.saving && m_pszName) {
		gm->DPrintf("Archiving name '%s'", m_pszName);
	}
	char* name = media.saving ? m_pszName : nullptr;
	ArchiveOwnedText(media, name);
	if (media.saving) {
		return;
	}
	if (name) {
		if (g_developer) {
			gm->DPrintf("Dearchiving name");
			gm->DPrintf("'%s'", name);
		}
		SetName(name, false);
	}
	TaggedDelete(name);
}

// Restores the parts of the entity's model and client that saves don't hold.
void CEntity::RestoreModel() {
	static constexpr i32 NONE = -1;
	m_pModel = nModel != NONE ? gm->pWorld->GetModel(nModel) : nullptr;
	m_pClientRecord = g_pEM->m_pClients->Find(nClient);
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	if (!(m_dwState & ESB_LEVEL_MODEL)) {
		UpdateAnimStates(false); // the next frame's lines count from the records of before
	}
	m_dwState |= ESB_PENDING_ACTION;
}

void CEntity::Archive(CMedia& media) {
	const bool loading = !media.saving;
	MarkClass(media, "CEntity");
	ArchiveGameTime(media, m_nLocalClockBase);
	media.Archive(m_nFrozenLocalTime);
	ArchiveGameTime(media, m_dwLoopTimer);
	CEvtTarget::Archive(media);
	media.Archive(static_cast<CEntityState&>(*this));

	media.Archive(m_vPushVelocity);
	media.Archive(m_fMass);
	media.Archive(m_fHealth);
	media.Archive(m_fFov);
	ArchiveGameTime(media, m_dwLastUpdate);
	media.Archive(m_nFrameMs);
	media.Archive(m_fFrameTime);
	ArchiveGameTime(media, m_dwDeleteTime);
	media.Archive(m_vSignalPoint);
	ArchiveGameSeconds(media, m_fNextWakeSignal);
	ArchiveGameSeconds(media, m_fLastBleedTime);
	media.Archive(m_vVelocity);
	media.Archive(m_fInnerRadius);
	media.ArchiveSigned(m_dwState);
	media.ArchiveSigned(m_dwState2);

	media.Archive(m_WorldBox);
	for (f32& value : m_vWorldBoxPadded) {
		media.Archive(value);
	}
	media.Archive(m_vWorldCenter);
	media.Archive(m_fWorldRadius);
	ArchiveIndex(m_nGroundEntity, media);
	media.Archive(m_qBoneController[0]);
	media.Archive(m_qBoneController[1]);
	media.Archive(m_vSaved);
	media.Archive(m_nNearestNodeStamp);
	if (g_pGroundNodes) {
		g_pGroundNodes->ArchiveNodeRef(media, m_pNearestNode);
	}
	media.Archive(m_PushedChannels[0]);
	media.Archive(m_PushedChannels[1]);
	media.Archive(m_vViewOrigin);
	media.Archive(m_aViewAngles);
	media.Archive(m_nGatherStamp);
	media.ArchiveUnsigned(m_nWakeRecord);
	ArchiveRef(m_Link, media);
	media.Archive(m_LinkTag);

	// Only the first client has a stamp here, because multiplayer games can't be saved.
	i32 clientStamp = GetClientStamp(0);
	media.ArchiveUnsigned(clientStamp);
	SetClientStamp(0, clientStamp);
	media.ArchiveSigned(m_dwListMask);
	media.ArchiveSigned(m_dwScriptCallbacks);
	if (loading) {
		for (TAnimChannelState* channel : {&channels[0], &channels[1], &m_PushedChannels[0], &m_PushedChannels[1]}) {
			RebaseAnimation(*channel);
		}
	}
	media.ArchiveUnsigned(m_nListRoom);
	media.Archive(m_nSurface);
	ArchiveName(media);
	if (loading && !media.failed) {
		RestoreModel();
	}

	// Every entity of the save exists by now, so all pointers can be resolved.
	g_pEM->ArchiveEntityPtr(m_pRoomNext, media);
	g_pEM->ArchiveEntityPtr(m_pRoomPrev, media);
	media.Archive(m_mModelAxes);
	media.Archive(m_vModelOrigin);
	media.Archive(m_vProbePoint);
	g_pEM->ArchiveEntityPtr(m_pTypeNext, media);
	g_pEM->ArchiveEntityPtr(m_pTypePrev, media);
	CEntity* owner = m_Owner.Get();
	g_pEM->ArchiveEntityPtr(owner, media);
	m_Owner = TEntityRef(owner);
	for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
		g_pEM->ArchiveEntityPtr(m_pListNext[list], media);
		g_pEM->ArchiveEntityPtr(m_pListPrev[list], media);
	}

	CScriptVars::Archive(media, m_pVars);
	media.Archive(m_nTagStamp);
	ArchiveTags(media, m_pTags);
	if (loading && !media.failed && m_pModel && m_nTagStamp == i32(g_pEM->m_nFrameCounter)) {
		PoseModel(); // the stamp says that the tags are posed
	}
	media.Forget([this] {
		ProlongRemoval(); // so that both games have the same free places
		RoundStartTime(channels[0]);
		RoundStartTime(channels[1]);
	});
}

// A removal that has begun is given time to end in a loaded game.
void CEntity::ProlongRemoval() {
	static constexpr i32 MORE_TIME = 20000;
	if ((m_dwState & ESB_DELETED) && m_dwDeleteTime != NEVER && !(m_dwState2 & ESB2_REMOVED_LATER)) {
		m_dwDeleteTime = m_dwDeleteTime + MORE_TIME;
		m_dwState2 |= ESB2_REMOVED_LATER;
		// Meanwhile nobody may hit it or pick it up, and its name is free for another one.
		dwFlags |= EF_HIDDEN;
		SetName(nullptr, false);
	}
}
