// A physics editor with a keyboard.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <memory>

#include "game/editors/physics/editor_keys.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/world/physic_cvars.h"
#include "tests/support/test_host.h"

struct EditorDesk : TestGame {
	EditorDesk() {
		game_physic_editor_enable.Record()->SetInt(1);
		g_fEditorLinearStep = 10;
		g_fEditorAngularStep = 1;
	}

	// Presses the keys and holds them for that many frames.
	void Press(std::initializer_list<i32> keys, i32 frames = 1) {
		for (i32 key : keys) {
			host.input.Press(key);
		}
		for (i32 i = 0; i < frames; i++) {
			recorder.drawn.clear();
			editor->Frame();
			host.input.EndFrame();
		}
		for (i32 key : keys) {
			host.input.Release(key);
		}
	}

	CPhysicEditorBody& Body() { return *editor->bodies.Get(editor->currentBody); }
	PhysicEditorItem& Item() { return *Body().items.Get(Body().currentItem); }
	PhysicJointDesc& Joint() { return editor->joints.Get(editor->currentJoint)->desc; }

	// How often a shape or text was drawn in the last frame; without words all of that kind and colour count.
	i64 CountDrawn(DrawnShape::Kind kind, u32 colour, const char* words = "") const {
		return std::ranges::count_if(recorder.drawn, [&](const DrawnShape& shape) {
			return shape.kind == kind && shape.colour == colour && shape.text.find(words) != std::string::npos;
		});
	}
	bool Shows(const char* words) const {
		return std::ranges::any_of(recorder.drawn, [&](const DrawnShape& shape) { return shape.text.find(words) != std::string::npos; });
	}

	std::unique_ptr<CPhysicEditor> editor = std::make_unique<CPhysicEditor>();
};

inline void CheckAt(const QVec3& value, const QVec3& expected) {
	CHECK(value.x == doctest::Approx(expected.x).epsilon(0.0001));
	CHECK(value.y == doctest::Approx(expected.y).epsilon(0.0001));
	CHECK(value.z == doctest::Approx(expected.z).epsilon(0.0001));
}

inline void CheckTurned(const QEuler& value, const QEuler& expected) {
	CheckAt({value.elevation, value.heading, value.roll}, {expected.elevation, expected.heading, expected.roll});
}
