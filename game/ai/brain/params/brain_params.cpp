// Facts of the brain itself, and those that it never learns.
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/random.h"

f32 TAIParams::Digit(CTAIMaster& master, u32 argument) {
	return f32(argument);
}

f32 TAIParams::Random(CTAIMaster& master, u32 argument) {
	return f32(::Random() % 101);
}

f32 TAIParams::Morale(CTAIMaster& master, u32 argument) {
	return master.m_fMorale;
}

// Brains may ask about flags, but squads don't play for them.
#define FOR_EACH_FLAG_PARAM(X) \
	X(CTFRoleDistToDropedOwnFlag) \
	X(CTFRoleDistToDropedEnemyFlag) \
	X(CTFBotPurpose) X(CTFRoleHasFlag) \
		X(CTFEnemyHasFlag) X(CTFFoeFlagOnBase) X(CTFOwnFlagOnBase) X(CTFHasEnemyWhoIsFlagCarrier) \
			X(CTFOwnFlagOnGround) X(CTFRoleDistToFriendFlagCarrier) X(CTFRoleDistToEnemyFlagCarrier) \
				X(CTFRoleDistToEnemyBase) X(CTFRolePathLengthToEnemyBase) X(CTFRolePathLengthToEnemyFlagCarrier)

#define ALWAYS_ZERO(name) \
	f32 TAIParams::name(CTAIMaster& master, u32 argument) { return 0; }
FOR_EACH_FLAG_PARAM(ALWAYS_ZERO)
