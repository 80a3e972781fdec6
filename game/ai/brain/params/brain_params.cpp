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
#define ALWAYS_ZERO(name) \
	f32 TAIParams::name(CTAIMaster& master, u32 argument) { return 0; }
ALWAYS_ZERO(CTFRoleDistToDropedOwnFlag)
ALWAYS_ZERO(CTFRoleDistToDropedEnemyFlag)
ALWAYS_ZERO(CTFBotPurpose)
ALWAYS_ZERO(CTFRoleHasFlag)
ALWAYS_ZERO(CTFEnemyHasFlag)
ALWAYS_ZERO(CTFFoeFlagOnBase)
ALWAYS_ZERO(CTFOwnFlagOnBase)
ALWAYS_ZERO(CTFHasEnemyWhoIsFlagCarrier)
ALWAYS_ZERO(CTFOwnFlagOnGround)
ALWAYS_ZERO(CTFRoleDistToFriendFlagCarrier)
ALWAYS_ZERO(CTFRoleDistToEnemyFlagCarrier)
ALWAYS_ZERO(CTFRoleDistToEnemyBase)
ALWAYS_ZERO(CTFRolePathLengthToEnemyBase)
ALWAYS_ZERO(CTFRolePathLengthToEnemyFlagCarrier)
