#include "game/ai/behaviours/reactions/repair_weapon.h"

#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/core/random.h"
#include "game/weapons/weapon.h"

bool CTAIBRepairWeapon::Begin() {
	if (m_pActor->m_dwMonsterFlags & MNF_DUCKED) {
		return End(ebrReady);
	}
	m_pActor->AIC_ForceAnimation("repair_weapon");
	return true;
}

void CTAIBRepairWeapon::Stop() {
	CTAIBaseBehavior::Stop();
	m_pActor->AIC_ForceAnimation("");
}

bool CTAIBRepairWeapon::Evaluate() {
	if (m_eState == WIPE) {
		return !m_pActor->IsAnimDone() || End(ebrReady);
	}
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	if (weapon && weapon->GetState() == EWST_READY && m_pActor->IsAnimDone()) {
		if (m_pActor->AIR_LastEnemyTrue()) {
			return End(ebrReady);
		}
		m_eState = WIPE;
		m_pActor->AIC_ForceAnimation(RandomShare() > 0.5f ? "wipe_forehead" : "wipe_palm");
	} else if (m_pActor->HasEnemy()) {
		m_pActor->AIC_LegsYawToEnemy();
		m_pActor->AIC_BodyYawToLegs();
	}
	return true;
}

void CTAIBRepairWeapon::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eState);
}
