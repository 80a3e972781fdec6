// An invisible box that notices who is inside, and switches.
#pragma once

#include "engine/named_value.h"
#include "game/entities/entity.h"

#define FOR_EACH_TRIGGER_TYPE(X) \
	X(TRT_ONCE, "once") \
	X(TRT_MULTI, "multi") \
	X(TRT_TOGGLE, "toggle") \
	X(TRT_DAMAGE, "damage") \
	X(TRT_HAZARDOUS, "hazardous") \
	X(TRT_MANUAL, "manual") \
	X(TRT_MULTIDAMAGE, "multidamage") \
	X(TRT_LIGHT, "light") \
	X(TRT_EFFECT, "effect") \
	X(TRT_AUDIO_CTRL, "audio_ctrl") \
	X(TRT_HEAVYDAMAGE, "heavydamage") \
	X(TRT_MANUALDELAY, "manualdelay")

enum TTriggerType : i32 {
	FOR_EACH_TRIGGER_TYPE(ENUMERATOR)
};

inline constexpr NamedValue TRIGGER_TYPES[] = {
#define TRIGGER_TYPE_ROW(id, name) {name, id},
	FOR_EACH_TRIGGER_TYPE(TRIGGER_TYPE_ROW)
#undef TRIGGER_TYPE_ROW
};

class CTrigger : public CEntity {
public:
	CTrigger();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	// The effect that it casts, by its name.
	void SetEffect(const char* name);

	TShortString m_sTrackName; // of an audio_ctrl trigger
	TShortString m_sSMVarName;
	i32 m_nTriggerType = TRT_MULTI;
	u32 m_dwActivators = ET_MONSTER;
	f32 m_fDamageAmount = 30;
	f32 m_fPeriod = 0.005f;
	i32 m_nEffectId = -1;
	i32 m_nCastOrigin = 0; // 0 anywhere inside, 1 origin, 2 centre, 3 along a line
};
