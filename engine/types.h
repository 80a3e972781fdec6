// Types of fixed width, and the simple geometric records that host and module exchange.
#pragma once

#include <cstddef>
#include <cstdint>

using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using f32 = float;
using f64 = double;

// Entity indices run from 0 to 4094. 4095 means no entity wherever an index is stored.
inline constexpr i32 MAX_ENTITIES = 4095;
inline constexpr i32 NO_ENTITY = 4095;
inline constexpr i32 MAX_ROOMS = 128;

// A point or direction. 1000 game units are a metre; y is up.
struct QVec3 {
	f32 x = 0, y = 0, z = 0;
};

// Angles in degrees. Heading 0 looks along +x and heading 90 along -z; positive elevation looks up.
struct QEuler {
	f32 elevation = 0, heading = 0, roll = 0;
};

struct BBox {
	QVec3 min, max;
};

// Row vectors: rows 0 to 2 are the axes forward, up and side, row 3 is the position.
struct QMatrix4 {
	f32 m[4][4];
};

struct Placement {
	QVec3 position;
	QEuler angles;
};

// The usual short text for names and settings: at most 127 characters and a zero.
struct TShortString {
	i32 length = 0;
	char text[128] = {};

	void Set(const char* newText); // cuts what does not fit; null empties
	bool IsEmpty() const { return length == 0; }
};

// The same for file paths: at most 259 characters and a zero.
struct TPathString {
	i32 length = 0;
	char text[260] = {};
};

// The name of a file or resource, as the resource manager expects it.
struct ResName {
	i32 length = 0;
	char text[260] = {};
	i32 last = 0;

	void Set(const char* newText);
};

static_assert(sizeof(QVec3) == 12 && sizeof(QEuler) == 12 && sizeof(BBox) == 24);
static_assert(sizeof(QMatrix4) == 64 && sizeof(Placement) == 24);
static_assert(sizeof(TShortString) == 132 && sizeof(TPathString) == 264 && sizeof(ResName) == 268);
