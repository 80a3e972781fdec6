// Guns in saved games. The camera's history isn't saved, so it begins again.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/vehicles/technics.h"
#include "game/effects/effects_manager.h"
#include "game/physics/shadows/technic_shadow.h"

void CTechnics::ArchiveBarrel(CMedia& media) {
	media.Archive(m_fAimSpeed);
	media.Archive(m_AICmd);
	media.Archive(m_PrevAICmd);
	media.Archive(m_fLR);
	media.Archive(m_fUD);
	media.Archive(m_vFireDir);
	for (f32* value : {&m_fLRMax, &m_fLRMin, &m_fUDMax, &m_fUDMin, &m_fLRMaxAbs, &m_fLRMinAbs, &m_fUDMaxAbs, &m_fUDMinAbs, &m_fLRSettled,
	                   &m_fUDSettled, &m_fMountDistSq, &m_fAimYawOffset, &m_fAimPitchOffset}) {
		media.Archive(*value);
	}
	media.Archive(m_vLRBoneOfs);
	media.Archive(m_vUDBoneOfs);
	media.Archive(m_fUDBarrelOfs);
	media.Archive(m_fLRBarrelOfs);
}

void CTechnics::ArchiveEnemy(CMedia& media) {
	ArchiveUidFirst(m_Enemy, media);
	media.Archive(m_fEnemyTime);
	media.ArchiveUnsigned(m_uEnemyVis);
	media.Archive(m_iVisOut1);
	media.Archive(m_iVisOut2);
	media.Archive(m_iVisFrame);
	media.ArchiveUnsigned(m_uSide);
	media.Require(m_uSide >= 0 && m_uSide < EAP_COUNT, "party of a vehicle");
}

void CTechnics::ArchiveShape(CMedia& media) {
	static constexpr i32 LOADING_ERROR = 1291; // identifies this error for those who search for it
	bool hasShadow = m_pTechnicShadow;
	media.Archive(hasShadow);
	if (!media.saving) {
		DeleteObject(m_pTechnicShadow);
		m_pTechnicShadow = hasShadow ? MakeObject<CTechnicShadow>(TAG_LEVEL) : nullptr;
	}
	if (m_pTechnicShadow) {
		m_pTechnicShadow->Archive(media);
	}
	char* file = media.saving ? m_PhysicFile.text : nullptr;
	media.ArchiveBuffer(TAG_LEVEL, file);
	if (!media.saving && !media.failed) {
		m_PhysicFile.Set(file);
		im->Free(file);
	}
	for (TShortString& profile : m_WeaponProfiles) {
		bool isSet = !profile.IsEmpty();
		media.Archive(isSet);
		if (isSet) {
			media.Archive(profile);
		}
		CScript parameters;
		if (isSet && !media.saving && !media.failed && !g_ScriptCache.Get(profile.text, parameters)) {
			gm->Error(2, "CTechnics::Archive loading error line %d", LOADING_ERROR);
			gm->Warning(0, "Warning! can't open weapon profile '%s'", profile.text);
			profile.Set("");
		}
	}
}

void CTechnics::Archive(CMedia& media) {
	MarkClass(media, "CTechnics");
	CMonster::Archive(media);
	ArchiveIndex(m_iDriverEnt, media);
	media.ArchiveUnsigned(m_eTechKind);
	media.Archive(m_fMaxTurnSpeed);
	media.Archive(m_fTurnSpeed);
	media.Archive(m_fTurnAccelTime);
	media.Archive(m_fSwayAmplitude);
	media.Archive(m_fSwayPeriod);
	media.Archive(m_fLaunchDelay);
	ArchiveGameSeconds(media, m_fLaunchTime);
	media.Archive(m_fReloadTime);
	ArchiveGameSeconds(media, m_fReadyTime);
	media.Archive(m_iTorpedoes);
	media.ArchiveSigned(m_uTurnKeys);
	media.ArchiveUnsigned(m_iDestroyedModel);
	ArchiveEffectId(media, m_iDeathEffect);
	ArchiveUnsignedIndex(m_iForcedTargetEnt, media);
	media.Archive(m_vLookPoint);
	ArchiveGameTime(media, m_uLookUntil);
	media.ArchiveSigned(m_uTechFlags);
	media.Archive(m_LocalBox);
	media.ArchiveUnsigned(m_iDestroyedModel); // saves hold it twice
	ArchiveBarrel(media);
	ArchiveEnemy(media);
	m_LinkLocker.Archive(media);
	ArchiveShape(media);
	m_ViewFilter.ArchiveSamples(media);
	if (!media.saving) {
		m_PreviousBox = m_WorldBox;
		m_ViewFilter.Reset(origin, angles);
		m_fShownLR = m_fShownUD = FLT_MAX; // so that the bones are turned again
	}
	m_ViewFilter.ArchiveSettings(media);
	media.Archive(m_fDriverSideOfs);
}
