#include "game/ai/behaviours/calm/look_to_mark.h"

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/entities/manager/entity_manager.h"

CTAIBLookToMark::CTAIBLookToMark() : m_Marker(g_pEM->FindEntityByName("$client0")) {}

void CTAIBLookToMark::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1) {
		m_Marker = TEntityRef(FindNamedMarker(words, 1));
	}
	m_bDucked |= EqualNoCase(words.GetString(2), "ducked");
}

bool CTAIBLookToMark::Begin() {
	if (!m_Marker.Get()) {
		return End(ebrResultError);
	}
	m_pActor->AIC_Humor(0);
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
	m_pActor->AIC_StandUp();
	return true;
}

bool CTAIBLookToMark::Evaluate() {
	const CEntity* marker = m_Marker.Get();
	if (!marker) {
		return End(ebrResultError);
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WALK);
	m_pActor->AIC_SetDucked(m_bDucked);
	const f32 yaw = WrapDegrees(VectorYaw(marker->origin - m_pActor->origin));
	m_pActor->AIC_SetLegsYaw(yaw, 0);
	m_pActor->AIC_SetBodyYaw(yaw);
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags |= ABF_IGNORE_ENEMY;
	brain.m_nAimModeRequest = 2;
	brain.Update();
	brain.m_dwFlags &= ~ABF_IGNORE_ENEMY;
	return true;
}

void CTAIBLookToMark::Archive(CMedia& media) {
	CBehavior::Archive(media);
	ArchiveUnsignedIndex(m_Marker, media);
	media.Archive(m_bDucked);
}
