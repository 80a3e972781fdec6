// 1000 units of the game are one unit, a metre, of the physics.
#pragma once

#include "engine/math/vector.h"

inline constexpr f32 GAME_TO_PHYSIC = 0.001f;
inline constexpr f32 PHYSIC_TO_GAME = 1000.0f;

constexpr f32 ToPhysic(f32 gameLength) {
	return gameLength * GAME_TO_PHYSIC;
}
constexpr QVec3 ToPhysic(const QVec3& gamePoint) {
	return gamePoint * GAME_TO_PHYSIC;
}
constexpr f32 ToGame(f32 physicLength) {
	return physicLength * PHYSIC_TO_GAME;
}
constexpr QVec3 ToGame(const QVec3& physicPoint) {
	return physicPoint * PHYSIC_TO_GAME;
}
