// A renderer without a screen. It records what is drawn, and holds the state of keys and mouse.
#pragma once

#include "engine/render.h"
#include "host/recorder.h"

#include <set>

class CSysTimer;

class RenderRecorder final : public IRender {
public:
	RenderRecorder(Recorder& recorder, CSysTimer& clock) : recorder(recorder), clock(clock) {}

	f32 GetTime() override;
	i32 LoadTexture(const char* path) override;
	void ReleaseTexture(i32 texture) override;
	void DrawLine(const QVec3* a, const QVec3* b, u32 colour) override;
	void DrawBox(const BBox* box, u32 colour, const Placement* at, bool flag) override;
	void DrawSphere(const QVec3* centre, f32 radius, u32 colour) override;
	void DrawArrow(f32 radius, f32 length, u32 colour, const Placement* at, bool flag) override;
	void DrawSprite(i32 texture, const QVec3* at, f32 width, f32 height, u32 colour) override;
	void DrawRect(i32 texture, const f32 place[4], u32 colour, const f32 rest[9]) override;
	void FlushDraw() override;

private:
	void Draw(DrawnShape::Kind kind, u32 colour, const QVec3& at, std::string text);

	Recorder& recorder;
	CSysTimer& clock;
	std::vector<std::string> textures; // a handle is an index in this list + 1
};

class Input final : public IInput {
public:
	explicit Input(Recorder& recorder) : recorder(recorder) {}

	bool IsKeyDown(i32 code) override;
	bool IsKeyPressed(i32 code) override;
	i32 GetMouseX() override;
	i32 GetMouseY() override;
	void SetInputMode(i32 mode) override;

	// The player's input. A press and a movement last until the end of the frame.
	void Press(i32 code);
	void Release(i32 code) { down.erase(code); }
	void MoveMouse(i32 x, i32 y);
	void EndFrame();

	bool editorInput = false; // mouse movement only reaches the module while this is set

private:
	Recorder& recorder;
	std::set<i32> down;
	std::set<i32> pressed;
	i32 mouseX = 0;
	i32 mouseY = 0;
};
