// The script classes, and the module's types behind them.
#pragma once

#include "engine/types.h"

// Number, kind of type, type. The script class has the type's name.
#define FOR_EACH_LUA_CLASS(X) \
	X(1, struct, TEmotionStatus) \
	X(2, class, CEmotion) \
	X(3, class, CEmotionSystem) \
	X(4, struct, CStatisParameters) \
	X(5, class, CSysTimer) \
	X(6, class, CEntity) \
	X(7, class, CMonster) \
	X(8, class, CActor) \
	X(9, struct, CLuaEventInfo) \
	X(10, struct, CLuaSMEvent) \
	X(11, class, CBehavior) \
	X(12, class, CEntityManager) \
	X(13, struct, CLuaUBInfo) \
	X(14, class, CTAIBUniversal) \
	X(15, class, CLuaStateMachine) \
	X(16, struct, CLuaSMInfo) \
	X(17, class, CPlayer) \
	X(18, class, CSMVars) \
	X(19, class, CItem) \
	X(20, struct, QEuler) \
	X(21, struct, QVec3) \
	X(22, struct, CVarsContainer)

// The number of a type's script class; 0 for types that scripts don't know.
template <class T>
inline constexpr i32 LuaClassId = 0;

#define LUA_CLASS_ID(id, kind, type) \
	kind type; \
	template <> \
	inline constexpr i32 LuaClassId<type> = id;
FOR_EACH_LUA_CLASS(LUA_CLASS_ID)
#undef LUA_CLASS_ID

inline constexpr i32 MAX_LUA_CLASS = 63;
