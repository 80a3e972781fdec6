// Debug drawing and the input of the local player's keyboard and mouse.
#pragma once

#include "engine/types.h"

class IRender {
public:
	virtual f32 GetTime() = 0;
	virtual i32 LoadTexture(const char* path) = 0;
	virtual void ReleaseTexture(i32 texture) = 0;
	virtual void DrawLine(const QVec3* a, const QVec3* b, u32 colour) = 0;
	virtual void DrawBox(const BBox* box, u32 colour, const Placement* at, bool flag) = 0; // at may be null
	virtual void DrawSphere(const QVec3* centre, f32 radius, u32 colour) = 0;
	virtual void DrawArrow(f32 radius, f32 length, u32 colour, const Placement* at, bool flag) = 0;
	virtual void DrawSprite(i32 texture, const QVec3* at, f32 width, f32 height, u32 colour) = 0;
	virtual void DrawRect(i32 texture, const f32 place[4], u32 colour, const f32 rest[9]) = 0;
	virtual void FlushDraw() = 0;
};

class IInput {
public:
	virtual bool IsKeyDown(i32 code) = 0;
	virtual bool IsKeyPressed(i32 code) = 0; // true for every caller in the frame in which the key was pressed
	virtual i32 GetMouseX() = 0;             // movement since the last frame
	virtual i32 GetMouseY() = 0;
	virtual void SetInputMode(i32 mode) = 0;
};
