#include "game/editors/entities/entity_editor.h"

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/model.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

CEntityEditor* g_pEntityEditor = nullptr;

CEntityEditor::CEntityEditor() {}
CEntityEditor::~CEntityEditor() {}

void CEntityEditor::Draw() {
	if (const CEntity* current = g_pEM ? g_pEM->GetEntityAt(m_nCurrent) : nullptr) {
		DrawEntityAnimationEvents(*current);
	}
}

void DrawEntityAnimationEvents(const CEntity& entity) {
	static constexpr i32 LEFT = 50, TOP = 50, LINE = 20, GAP = 30;
	static constexpr const char* CHANNELS[] = {"LO", "HI"};
	enum FrameLines { SERVER = 0,
		              CLIENT = 1 };
	IModel* model = entity.m_pModel;
	IScreenText* text = gm->GetHostServices()->pScreenText;
	if (!model || !text) {
		return;
	}
	i32 y = TOP;
	for (i32 channel = 0; channel < 2; channel++) {
		const TAnimChannelState& now = entity.channels[channel];
		const f32 before = entity.m_PushedChannels[channel].frame;
		const i32 animation = i32(now.animation);
		const char* name = animation == -1 ? nullptr : model->GetAnimationName(animation);
		FrameEventList lines[2] = {};
		for (i32 kind : {SERVER, CLIENT}) {
			if (name) {
				model->GetFrameEvents(kind, animation, before, now.frame, &lines[kind]);
			}
		}
		text->PrintAt(LEFT, y, "%s:'%s'[%d %d] n:%d", CHANNELS[channel], name ? name : "", i32(before), i32(now.frame), lines[SERVER].count);
		y += LINE;
		for (i32 kind : {SERVER, CLIENT}) {
			for (i32 i = 0; i < lines[kind].count; i++, y += LINE) {
				text->PrintAt(LEFT, y, kind == SERVER ? "SERVER:'%s'" : "CLIENT:'%s'", lines[kind].lines[i]);
			}
		}
		y += GAP;
	}
}

void CEntityEditor::WriteSpawnCalls(const char* path) {}

bool CreateEntityEditor() {
	return false;
}

bool DeleteEntityEditor() {
	return false;
}

FOR_EACH_ENTITY_EDITOR_CVAR(DEFINE_CONSOLE_VAR)

void RegisterEntityEditorVars() {
	FOR_EACH_ENTITY_EDITOR_CVAR(REGISTER_CONSOLE_VAR)
}
