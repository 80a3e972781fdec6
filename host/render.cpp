#include "host/render.h"

#include "engine/sys_timer.h"
#include "host/format.h"

void RenderRecorder::Draw(DrawnShape::Kind kind, u32 colour, const QVec3& at, std::string text) {
	recorder.drawn.push_back({kind, colour, at, std::move(text)});
	if (recorder.recordCalls) {
		recorder.Call("IRender::Draw", DescribeShape(recorder.drawn.back()));
	}
}

f32 RenderRecorder::GetTime() {
	return clock.f;
}

i32 RenderRecorder::LoadTexture(const char* path) {
	std::string name = path ? path : "";
	size_t index = 0;
	while (index < textures.size() && textures[index] != name) {
		index++;
	}
	if (index == textures.size()) {
		textures.push_back(name);
	}
	return recorder.Answer("IRender::LoadTexture", i32(index) + 1, path);
}

void RenderRecorder::ReleaseTexture(i32 texture) {
	recorder.Call("IRender::ReleaseTexture", texture);
}

void RenderRecorder::DrawLine(const QVec3* a, const QVec3* b, u32 colour) {
	Draw(DrawnShape::Line, colour, *a, Format("to=%g,%g,%g", b->x, b->y, b->z));
}

// Only turned shapes have angles in their text.
static std::string AnglesOf(const Placement* at) {
	const QEuler turn = at ? at->angles : QEuler{};
	const bool turned = turn.elevation != 0 || turn.heading != 0 || turn.roll != 0;
	return turned ? " angles=" + TripleText(turn.elevation, turn.heading, turn.roll) : "";
}

static QVec3 PlaceOf(const Placement* at) {
	return at ? at->position : QVec3{};
}

void RenderRecorder::DrawBox(const BBox* box, u32 colour, const Placement* at, bool flag) {
	Draw(DrawnShape::Box, colour, PlaceOf(at),
	     Format("min=%g,%g,%g max=%g,%g,%g", box->min.x, box->min.y, box->min.z, box->max.x, box->max.y, box->max.z) + AnglesOf(at));
}

void RenderRecorder::DrawSphere(const QVec3* centre, f32 radius, u32 colour) {
	Draw(DrawnShape::Sphere, colour, *centre, Format("radius=%g", radius));
}

void RenderRecorder::DrawArrow(f32 radius, f32 length, u32 colour, const Placement* at, bool flag) {
	Draw(DrawnShape::Arrow, colour, PlaceOf(at), Format("radius=%g length=%g", radius, length) + AnglesOf(at));
}

void RenderRecorder::DrawSprite(i32 texture, const QVec3* at, f32 width, f32 height, u32 colour) {
	Draw(DrawnShape::Sprite, colour, *at, Format("texture=%d width=%g height=%g", texture, width, height));
}

void RenderRecorder::DrawRect(i32 texture, const f32 place[4], u32 colour, const f32 rest[9]) {
	Draw(DrawnShape::Rect, colour, {place[0], place[1], 0}, Format("texture=%d size=%g,%g", texture, place[2], place[3]));
}

void RenderRecorder::FlushDraw() {
	recorder.Call("IRender::FlushDraw");
}

bool Input::IsKeyDown(i32 code) {
	return recorder.Answer("IInput::IsKeyDown", down.count(code) != 0, code);
}

bool Input::IsKeyPressed(i32 code) {
	return recorder.Answer("IInput::IsKeyPressed", pressed.count(code) != 0, code);
}

i32 Input::GetMouseX() {
	return recorder.Answer("IInput::GetMouseX", editorInput ? mouseX : 0);
}

i32 Input::GetMouseY() {
	return recorder.Answer("IInput::GetMouseY", editorInput ? mouseY : 0);
}

void Input::SetInputMode(i32 mode) {
	recorder.Call("IInput::SetInputMode", mode);
}

void Input::Press(i32 code) {
	down.insert(code);
	pressed.insert(code);
}

void Input::MoveMouse(i32 x, i32 y) {
	mouseX += x;
	mouseY += y;
}

void Input::EndFrame() {
	pressed.clear();
	mouseX = mouseY = 0;
}
