// A renderer without a screen: it notes what is drawn, and holds the keys and the mouse.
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
	std::vector<std::string> textures; // a handle is a place here + 1
};

class Input final : public IInput {
public:
	explicit Input(Recorder& recorder) : recorder(recorder) {}

	bool IsKeyDown(i32 code) override;
	bool IsKeyPressed(i32 code) override;
	i32 GetMouseX() override;
	i32 GetMouseY() override;
	void SetInputMode(i32 mode) override;

	// What the player does. A press lasts to the end of the frame, movement too.
	void Press(i32 code);
	void Release(i32 code) { down.erase(code); }
	void MoveMouse(i32 x, i32 y);
	void EndFrame();

	bool editorInput = false; // mouse movement reaches the module only then

private:
	Recorder& recorder;
	std::set<i32> down;
	std::set<i32> pressed;
	i32 mouseX = 0;
	i32 mouseY = 0;
};
