// Marks on the players' compass and flags of the mission timer.
#pragma once

#include "engine/named_value.h"

enum CompasTarget : i32 {
	ECT_ENEMY,
	ECT_ALLY,
	ECT_CIVILIAN,
	ECT_PRIMARY_TARGET,
	ECT_SECONDARY_TARGET,
	ECT_MEDIKIT,
	ECT_PLANE,
	ECT_TORPEDO,
	ECT_REMOVE // takes the mark away
};

enum MissionTimerFlags : i32 {
	MST_DEFAULT = 0,
	MST_ENABLED = 1,
	MST_VISIBLE = 2,
	MST_SET_TIME = 4,
	MST_FORCE_DWORD = 0x40000000
};

inline constexpr NamedValue HUD_CONSTANTS[] = {
	NAMED_VALUE(ECT_ENEMY)
		NAMED_VALUE(ECT_ALLY)
			NAMED_VALUE(ECT_CIVILIAN)
				NAMED_VALUE(ECT_PRIMARY_TARGET)
					NAMED_VALUE(ECT_SECONDARY_TARGET)
						NAMED_VALUE(ECT_MEDIKIT)
							NAMED_VALUE(ECT_PLANE)
								NAMED_VALUE(ECT_TORPEDO)
									NAMED_VALUE(ECT_REMOVE)
										NAMED_VALUE(MST_DEFAULT)
											NAMED_VALUE(MST_ENABLED)
												NAMED_VALUE(MST_VISIBLE)
													NAMED_VALUE(MST_SET_TIME)
														NAMED_VALUE(MST_FORCE_DWORD)};
