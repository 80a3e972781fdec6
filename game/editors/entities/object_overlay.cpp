// Draws the objects, and finds out which one the designer aims at.
#include <cfloat>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/render.h"
#include "game/core/game_clock.h"
#include "game/creatures/player/player.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"

static constexpr u32 WHITE = 0xFFFFFFFF, BLUE = 0xFF0000FF, PINK = 0xFFFF00FF;

namespace {

// Finds the object under the crosshair, which only a player has.
class Aim {
public:
	explicit Aim(CEntity* designer) {
		static constexpr f32 REACH = 30001;
		if (designer && designer->m_dwType == ET_PLAYER) {
			hasRay = true;
			designer->GetCenter(eye);
			QVec3 forward;
			static_cast<CPlayer*>(designer)->GetViewForward(forward);
			end = eye + forward * REACH;
		}
	}
	// The nearest origin counts, not the nearest box. A designer inside a box looks out of it.
	void Try(CFakeObject& object) {
		if (!hasRay) {
			return;
		}
		const BBox box = BBoxMoved(object.localBox, object.origin);
		const f32 distance = VectorLengthSquared(object.origin - eye);
		if (distance < best && !BBoxIntersectsSegment(box, eye, eye) && BBoxIntersectsSegment(box, eye, end)) {
			best = distance;
			found = &object;
		}
	}

	CFakeObject* found = nullptr;

private:
	bool hasRay = false;
	QVec3 eye, end;
	f32 best = FLT_MAX;
};

} // namespace

static QVec3 GetMarkPlace(const CFakeObject& object) {
	return object.origin + QVec3{0, object.localBox.max.y + 200, 0};
}

static void DrawMark(i32 texture, const QVec3& at, u32 colour) {
	static constexpr f32 SIZE = 500;
	gm->pRender->DrawSprite(texture, &at, SIZE, SIZE, colour);
}

// Changes between black and white once a second.
static u32 GetPulsingGrey() {
	return GetGameTime().milliseconds % 1000 * 255 / 1000 * 0x10101;
}

void CEntityEditor::DrawCurrent(CFakeObject& current, const CEntity& designer) const {
	const QVec3 mark = GetMarkPlace(current);
	DrawMark(m_nSecondTexture, mark, PINK);
	gm->pRender->DrawLine(&mark, &designer.origin, WHITE);
	if (IScreenText* text = gm->GetHostServices()->pScreenText) {
		const QVec3 way = designer.origin - current.origin;
		const QVec3 at = designer.origin + QVec3{0, 100, 0} + Normalized(way) * 200;
		text->PrintAt3D(at.x, at.y, at.z, "%.2f", f64(VectorLength(way)));
	}
	DrawEntityAnimationEvents(current);
}

void CEntityEditor::Draw() {
	CEntity* designer = GetDebugEntity();
	Aim aim(designer);
	ForEachEditedObject([&](CFakeObject& object) {
		if (object.m_dwRealType & m_dwAllowMask) {
			aim.Try(object);
		}
		if (object.m_bSelected && gm->pRender) {
			DrawMark(m_nMarkTexture, GetMarkPlace(object), WHITE);
			gm->pRender->DrawBox(object.GetWorldBoxCached(), BLUE, nullptr, false);
		}
	});
	m_Hovered = TEntityRef(aim.found);
	if (aim.found && gm->pRender) {
		gm->pRender->DrawBox(aim.found->GetWorldBoxCached(), GetPulsingGrey(), nullptr, false);
	}
	CFakeObject* current = GetCurrent();
	if (current && designer && gm->pRender) {
		DrawCurrent(*current, *designer);
	}
	UpdateEditing();
	RunPendingLoad();
}

void DrawEntityAnimationEvents(const CEntity& entity) {
	static constexpr i32 LEFT = 50, TOP = 50, LINE = 20, GAP = 30;
	static constexpr const char* CHANNELS[] = {"LO", "HI"};
	enum FrameLines { SERVER = 0, CLIENT = 1 };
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
		text->PrintAt(LEFT, y, "%s:'%s'[%d %d] n:%d", CHANNELS[channel], name ? name : "", i32(before), i32(now.frame),
		              lines[SERVER].count);
		y += LINE;
		for (i32 kind : {SERVER, CLIENT}) {
			for (i32 i = 0; i < lines[kind].count; i++, y += LINE) {
				text->PrintAt(LEFT, y, kind == SERVER ? "SERVER:'%s'" : "CLIENT:'%s'", lines[kind].lines[i]);
			}
		}
		y += GAP;
	}
}
