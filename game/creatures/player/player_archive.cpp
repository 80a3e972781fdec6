// Players in saved games. The pool of ragdolls isn't saved, because physics rebuilds it.
#include <algorithm>

#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/game_items_manager.h"

void CPlayer::ArchiveCommands(CMedia& media) {
	u32 count = m_nCmdWrite - m_nCmdRead;
	media.Archive(count);
	if (!media.Require(count <= MOST_COMMANDS, "waiting commands of a player")) {
		return;
	}
	if (media.saving) {
		for (u32 i = m_nCmdRead; i != m_nCmdWrite; i++) {
			media.Archive(m_UserCmds[i % MOST_COMMANDS]);
		}
		return;
	}
	m_nCmdRead = 0;
	for (m_nCmdWrite = 0; m_nCmdWrite < count; m_nCmdWrite++) {
		media.Archive(m_UserCmds[m_nCmdWrite]);
	}
	m_pLastCmd = nullptr;
	// His client looks from here at once; for the game he hasn't moved.
	if (!(dwFlags & EF_TELEPORTED)) {
		dwFlags |= EF_TELEPORTED;
		NotifyPositionJump(JUMP_FRAMES);
		m_dwState2 |= ESB2_JUMP_SHOWN;
	}
	m_bTellsView = true;
	m_nViewOffsetMode = GetCurrentWeapon() ? VOM_KICK : VOM_NONE;
}

void CPlayer::ArchiveCamera(CMedia& media) {
	TSpectatorCamera& camera = m_SpectatorCamera;
	media.Archive(camera.m_bFlag);
	media.Archive(camera.m_bValid);
	media.Archive(camera.m_Angles);
	media.Archive(camera.m_fFov);
	media.ArchiveUnsigned(camera.m_nMode);
	media.ArchiveUnsigned(camera.m_nRoom);
	media.Archive(camera.m_vPosition);
	media.Archive(m_fScanItemRayLength);
	media.ArchiveUnsigned(m_nCameraMode);
	ArchiveIndex(m_nCameraTarget, media);
}

void CPlayer::ArchiveKicks(CMedia& media) {
	m_ViewKick.Archive(media);
	media.ArchiveSigned(m_dwPlayerFlags);
	if (!media.saving) {
		SetPlayerFlag(PLF_SHELL_SHOCKED, false); // until ArchiveShock, which older saves don't have
	}
	ArchiveGameTime(media, m_nShellShockTime);
	media.Archive(m_CameraKick.m_fAmount);
	media.Archive(m_CameraKick.m_vEyeOffset);
	media.Archive(m_CameraKick.m_vDirection);
	m_CameraKick.Archive(media);
	m_Sway.Archive(media);
}

void TShockCamera::Archive(CMedia& media) {
	for (f32* value : {&m_fStageTime, &m_fFraction, &m_fPush, &m_fFromDistance, &m_fToDistance, &m_fDistance, &m_fTotalTime, &m_fYaw}) {
		media.Archive(*value);
	}
	for (QQuaternion* turn : {&m_Target, &m_Previous, &m_Current}) {
		for (f32* value : {&turn->x, &turn->y, &turn->z, &turn->w}) {
			media.Archive(*value);
		}
	}
	media.Archive(m_vPushDirection);
}

void CPlayer::ArchiveShock(CMedia& media) {
	bool isShocked = HasPlayerFlag(PLF_SHELL_SHOCKED);
	media.Archive(isShocked);
	if (isShocked) {
		media.Archive(m_nShockStage);
		media.Require(m_nShockStage >= -1 && m_nShockStage < SHOCK_STAGES, "stage of a player's fall");
		m_ShockCamera.Archive(media);
	}
	if (!media.saving) {
		SetPlayerFlag(PLF_SHELL_SHOCKED, isShocked && !media.failed);
	}
	if (HasPlayerFlag(PLF_SHOCK_TIMES_CHANGED)) {
		for (TShockStage& stage : g_ShockStages) {
			media.Archive(stage.fDuration);
		}
	}
}

void CPlayer::ArchiveShocks(CMedia& media) {
	ArchiveEachEntity<CPlayer>(media, "Shocks", ET_PLAYER, [&media](CPlayer& player) { player.ArchiveShock(media); });
}

void CPlayer::ArchiveViewModes(CMedia& media) {
	ArchiveEachEntity<CPlayer>(media, "ViewModes", ET_PLAYER, [&media](CPlayer& player) {
		media.Archive(player.m_nViewOffsetMode);
		media.Require(player.m_nViewOffsetMode >= VOM_NONE && player.m_nViewOffsetMode <= VOM_KICK, "view of a player");
	});
}

// By their names up to an empty one, because the numbers of the bits change with the file that describes the items.
void CPlayer::ArchiveGameItems(CMedia& media) {
	ArchiveEachEntity<CPlayer>(media, "GameItems", ET_PLAYER, [&media](CPlayer& player) {
		TShortString name;
		bool isActive = false;
		for (i32 i = 0; media.saving && g_pItemsMgr && i < g_pItemsMgr->GetCount(); i++) {
			const GameItemInfo& item = *g_pItemsMgr->GetByIndex(i);
			if (player.HasItemBit(item.number) && !item.name.IsEmpty()) {
				name = item.name;
				isActive = player.HasItemBit(item.activeNumber);
				media.Archive(name);
				media.Archive(isActive);
			}
		}
		name = {};
		media.Archive(name);
		if (!media.saving && !media.failed) {
			std::fill(std::begin(player.m_GameItems), std::end(player.m_GameItems), u8(0));
		}
		while (!name.IsEmpty() && !media.failed) {
			media.Archive(isActive);
			if (const GameItemInfo* item = g_pItemsMgr ? g_pItemsMgr->FindByName(name.text) : nullptr) {
				player.SetItemBit(item->number, true);
				player.SetItemBit(item->activeNumber, isActive);
			}
			media.Archive(name);
		}
	});
}

void CPlayer::ArchiveQuickActions(CMedia& media) {
	ArchiveEachEntity<CPlayer>(media, "QuickActions", ET_PLAYER, [&media](CPlayer& player) {
		player.m_QuickKnife.ArchiveMoment(media);
		for (QuickGrenadeAction& grenade : player.m_QuickGrenades.m_Grenades) {
			grenade.ArchiveMoment(media);
		}
	});
}

void CPlayer::ArchivePullers(CMedia& media) {
	ArchiveEachEntity<CPlayer>(media, "Pullers", ET_PLAYER, [&media](CPlayer& player) {
		ArchiveRef(player.m_Puller.m_Held, media);
		media.Archive(player.m_Puller.m_nBody);
		media.Archive(player.m_Puller.m_nLastFrame);
	});
}

void CPlayer::ArchiveEmotions(CMedia& media) {
	TEmotionStatus& status = m_EmotionStatus;
	media.ArchiveUnsigned(status.m_nKnifeHitCounter);
	media.Archive(status.m_fKnifeHitTimer);
	media.Archive(status.m_fKnifeHitTimerScale);
	media.ArchiveUnsigned(status.m_nEnergyForReturn);
	media.Archive(status.m_nMaxPsychicEnergy);
	media.Archive(status.m_nPsychicEnergy);
	media.ArchiveUnsigned(status.m_nHeadshotCounter);
	media.Archive(status.m_fHeadshotTimer);
	media.Archive(status.m_fHeadshotTimerScale);
	media.Archive(status.m_fShieldEnergyCostMultiplier);
	media.Archive(status.m_fRunEnergyCostMultiplier);
	media.Archive(status.m_fBerserkTimeMultiplier);
	media.Archive(status.m_fSniperTimeMultiplier);
	media.ArchiveUnsigned(status.m_nBonusPoints);
	m_EmotionSystem.Archive(media);
}

void CPlayer::ArchiveAnimations(CMedia& media) {
	for (i32 kind = 0; kind < PAK_TOTAL; kind++) {
		media.ArchiveUnsigned(m_nAnimIds[kind]);
		for (i32& animation : m_nWeaponAnimIds[kind]) {
			media.ArchiveUnsigned(animation);
		}
	}
	ArchiveGameTime(media, m_nAnimChangeTime);
}

void CPlayer::ArchiveHitZones(CMedia& media) {
	CHitZoneSet::ArchiveOwned(media, m_pHitZones, *this);
}

void CPlayer::Archive(CMedia& media) {
	MarkClass(media, "CPlayer");
	CMonster::Archive(media);
	ArchiveIndex(m_nWalkEntity, media);
	media.Archive(m_fSpareFirst);
	media.Archive(m_ForcedViewAngles);
	ArchiveIndex(m_nCameraEntity, media);
	media.Archive(m_fLastYaw);
	media.Archive(m_fLastPitch);
	ArchiveGameTime(media, m_nEntityInfoTime);
	ArchiveGameTime(media, m_nAlarmInfoTime);
	ArchiveCommands(media);
	ArchiveCamera(media);
	CEntity* item = media.saving ? m_ScanItem.Get() : nullptr;
	g_pEM->ArchiveEntityPtr(item, media);
	m_ScanItem = TEntityRef(item);
	if (item && !media.saving && !item->IsAlwaysBlinking()) {
		item->dwRenderFlags &= ~ERF_ALWAYS_BLINKING; // older saves highlight it for everybody
	}
	media.ArchiveUnsigned(m_nPlayerSlot);
	media.Require(m_nPlayerSlot >= 0 && m_nPlayerSlot <= EWS_NONE, "weapon slot of a player");
	ArchiveKicks(media);
	media.ArchiveRaw(m_GameItems, sizeof m_GameItems);
	ArchiveEmotions(media);
	// The body is saved with the creature.
	m_QuickKnife.Archive(media);
	m_QuickGrenades.Archive(media);
	m_QuickKnife.m_pOwner = m_QuickGrenades.m_pOwner = this;
	media.Archive(m_nSpareInput);
	ArchiveAnimations(media);
	media.ArchiveUnsigned(m_nQuickGrenadeId);
	media.Require(m_nQuickGrenadeId >= 0 && m_nQuickGrenadeId <= EWI_TOTAL, "quick grenade of a player");
	media.Archive(m_vOrbitOffset);
	ArchiveIndex(m_nSpectatorTarget, media);
	ArchiveGameTime(media, m_nBurnCheckTime);
	ArchiveGameSeconds(media, m_fLastShotTime);
	ArchiveHitZones(media);
	m_RPGStats.Archive(media);
	media.Archive(m_fAccuracyKoef);
	media.Archive(m_fSpeedKoef);
	ArchiveIndex(m_nFireAttacker, media);
	media.Forget([this] {
		m_pLastCmd = nullptr;
		m_fNextHeadBlood = 0;
		m_nMovingUntil = {};
	});
	if (!media.saving) {
		m_nShownFrame = -1;
		m_nLoadedFrame = i32(g_pEM->m_nFrameCounter);
	}
}
