#include "game/ai/behaviours/attack/crazy.h"

#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

// --- Whether he can get at his enemy

// Between two nodes there is a way; at the same one there may be a fence. Nobody gets at an enemy who stands on a wall, off the nodes.
bool CTAIBCrazy::WantsContact() {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE || g_fAITime < m_fContactBanUntil || !enemy) {
		return false;
	}
	if (!IsEnemyAtNode() || (enemy->GetFrameNode() == m_pActor->GetFrameNode() && !CanReachEnemyDirectly())) {
		return false;
	}
	return m_pActor->AIR_LastEnemyActual() || g_fAITime < m_fEnemySeenUntil;
}

void CTAIBCrazy::NoteEnemy() {
	if (m_pActor->AIR_LastEnemyTrue()) {
		m_fEnemySeenUntil = g_fAITime + 5 + 5 * RandomShare();
	}
}

bool CTAIBCrazy::SubCondition_CTAIBContactMain(u32 permission) {
	return m_pActor->m_nMoveType != EMT_MOVE_ROPEDOWN && WantsContact();
}

// --- A frame. It never ends by itself

bool CTAIBCrazy::Begin() {
	NoteEnemy();
	return true;
}

bool CTAIBCrazy::Evaluate() {
	if (m_pSubBehavior && m_pSubBehavior->GetType() == (WantsContact() ? behavior_idle : behavior_contactmain)) {
		EndSubBehavior(STOP_NOW, false);
	}
	NoteEnemy();
	UpdateSubBehavior();
	return true;
}

bool CTAIBCrazy::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_contactmain}, {behavior_idle, "1.f 0 10 0 20000.f"}});
}

// A soldier who has just given up would only take his weapon and put it away again.
void CTAIBCrazy::RestoreAfterSubBehavior() {
	static constexpr f32 SHORT_PAUSE = 1;
	CTAIBaseBehavior::RestoreAfterSubBehavior();
	if (m_pSubBehavior->GetType() != behavior_contactmain) {
		return;
	}
	if (m_pSubBehavior->m_dwResult & (ebrResultError | ebrPathNotFound)) {
		m_fContactBanUntil = g_fAITime + 5 + 2 * RandomShare();
	} else if (m_pSubBehavior->m_dwResult & ebrEnemyDisappear) {
		m_fContactBanUntil = g_fAITime + SHORT_PAUSE;
	}
}

// --- Debugging and saving

TText CTAIBCrazy::GetDebugInfo() {
	return MakeText("%s\nactual %s\nactual time %f\ncontact fall time %f", CTAIBaseBehavior::GetDebugInfo().text,
	                WantsContact() ? "true" : "false", f64(m_fEnemySeenUntil), f64(m_fContactBanUntil));
}

void CTAIBCrazy::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fEnemySeenUntil);
	media.Archive(m_fContactBanUntil);
}
