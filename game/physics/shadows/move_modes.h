// How a creature's physics shadow moves its body.
#pragma once

#include "engine/named_value.h"

#define FOR_EACH_MOVE_MODE(X) \
	X(MSJM_GROUND_MOVING) \
	X(MSJM_LADDER_MOVING) \
	X(MSJM_FREE_MOVING) \
	X(MSJM_MOVEDBYENTITY) \
	X(MSJM_CREW) \
	X(MSJM_PASSENGER) \
	X(MSJM_POSITION) \
	X(MSJM_EXACT) \
	X(MSJM_XZFIXING) \
	X(MSJM_DEAD) \
	X(MSJM_GIB) \
	X(MSJM_FREEZE) \
	X(MSJM_AIMINGPASSENGER) \
	X(MSJM_TURNINGPASSENGER)

enum ShadowMoveMode : i32 { FOR_EACH_MOVE_MODE(ENUMERATOR) };

inline constexpr NamedValue MOVE_MODE_NAMES[] = {FOR_EACH_MOVE_MODE(NAMED_ROW)};
