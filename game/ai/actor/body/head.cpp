// The head that turns after somebody, and the short twitch of a body that was hit.
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"

static constexpr i32 HEAD = 1; // bone controller

void TLookLimits::Read(const CVarsContainer& words, i32 first) {
	if (words.count > first) {
		fSmoothing = words.GetFloat(first);
	}
	if (words.count > first + 2) {
		fYawMin = words.GetFloat(first + 1);
		fYawMax = words.GetFloat(first + 2);
	}
	if (words.count > first + 4) {
		fPitchMin = words.GetFloat(first + 3);
		fPitchMax = words.GetFloat(first + 4);
	}
}

void CActor::AIC_SetLookLimits(const TLookLimits& limits) {
	if (!m_pLookLimits) {
		m_pLookLimits = MakeObject<TLookLimits>(TAG_LEVEL);
	}
	if (m_pLookLimits) {
		*m_pLookLimits = limits;
	}
}

// The eyes, or the centre of an entity that has none.
static QVec3 GetLookPoint(CEntity& entity) {
	QMatrix4 eye;
	if (entity.GetTagMatrixByName("eye", eye, false)) {
		return MatrixGetTranslation(eye);
	}
	QVec3 centre;
	entity.GetCenter(centre);
	return centre;
}

// Moves the head a share of the way each frame, within its limits, and back to rest without anything to see.
void CActor::UpdateHeadTracking() {
	static constexpr f32 REST = 3, CLOSE = 0.9999f; // degrees, and a cosine
	if (!m_pLookLimits) {
		return;
	}
	if (!m_pModel) {
		SetControllerAngles(HEAD, 0, 0, 0);
		return;
	}
	const TLookLimits& limits = *m_pLookLimits;
	const QEuler& head = aBoneController[HEAD];
	if (CEntity* target = limits.Target.Get()) {
		const QVec3 way = GetLookPoint(*target) - GetLookPoint(*this);
		const f32 yaw = WrapDegreesSigned(VectorYaw(way) - angles.heading), pitch = VectorPitch(way);
		if (yaw > limits.fYawMin && yaw < limits.fYawMax && pitch > limits.fPitchMin && pitch < limits.fPitchMax) {
			const QVec3 now = AngleForward(head), wanted = AngleForward({pitch, yaw, 0});
			if (Dot(now, wanted) < CLOSE) {
				const QVec3 next = VectorSlerp(now, wanted, limits.fSmoothing);
				SetControllerAngles(HEAD, VectorPitch(next), WrapDegreesSigned(VectorYaw(next)), 0);
			}
			return;
		}
	}
	if (std::fabs(head.elevation) > REST || std::fabs(head.heading) > REST || std::fabs(head.roll) > REST) {
		const f32 kept = 1 / (1 + limits.fSmoothing * limits.fSmoothing);
		SetControllerAngles(HEAD, head.elevation * kept, head.heading * kept, head.roll * kept);
	}
}

// --- The twitch: another animation is blended in and out again, along half a wave

enum PainWobbleKind : i32 { PWK_NONE, PWK_HIT, PWK_KNIFE };

void CActor::BlendPainAnimation(i32 animation) {
	static constexpr u32 BLEND = 0x100;
	AnimControl(animation, BLEND | 1);
	AnimControl(animation, BLEND | 0);
}

void CActor::UpdatePainWobble() {
	const bool isKnife = m_nPainWobbleKind == PWK_KNIFE;
	const f32 duration = (isKnife ? ai_knifepainduration : ai_painduration).Float();
	const f32 amplitude = (isKnife ? ai_knifepainamplitude : ai_painamplitude).Float();
	const f32 elapsed = f32(GetGameMoment()) - m_fPainWobbleStart;
	dwFlags |= EF_EXTRA_CLIENT_DATA;
	if (elapsed >= duration || (m_nPainWobbleKind != PWK_HIT && !isKnife)) {
		m_nPainWobbleAnim = -1;
		m_nPainWobbleAnimSet = 0;
		m_nPainWobbleKind = PWK_NONE;
		if (isKnife) {
			m_dwActorSettingsEx &= ~AIAPX_KNIFEPAIN;
		}
		BlendPainAnimation(-1);
		return;
	}
	if (isKnife) {
		m_dwActorSettingsEx |= AIAPX_KNIFEPAIN;
	}
	if (m_nPainWobbleAnim != i32(channels[0].blendAnimation)) {
		BlendPainAnimation(m_nPainWobbleAnim);
	}
	channels[0].blendWeight = channels[1].blendWeight = amplitude * std::sin(elapsed * 3.14159265f / duration);
}
