// The line's words, and how wide and how deep the place at each window is.
#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/guns/window_sniper.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"

static QVec3 GetLevelForward(CEntity& entity) {
	QVec3 forward;
	entity.GetForward(forward);
	return Normalized(Horizontal(forward));
}

QVec3 TSniperBase::GetWayBack() const {
	return point - farPoint;
}

f32 TSniperBase::GetAdvance(const QVec3& at) const {
	return Dot(at - point, direction);
}

bool TSniperBase::HidesAtWindow() const {
	static constexpr f32 NEAR = 50;
	return LevelDistance(hidePoint, point) <= NEAR;
}

// Values that no marker sets refer to his present place.
CTAIBWindowSniper::CTAIBWindowSniper() {
	for (TSniperBase& base : m_Bases) {
		base.point = base.farPoint = base.hidePoint = m_pActor->origin;
		base.direction = GetLevelForward(*m_pActor);
	}
}

// --- The words

void CTAIBWindowSniper::SetParametrs(const CVarsContainer& words) {
	if (words.count < 3) {
		TellOfBadWords(MakeText("Мало параметров %d - %s", i32(m_pActor->m_nUID), m_pActor->GetPrintName()).text);
	}
	i32 index = 1;
	while (index < words.count && m_nBaseCount < std::size(m_Bases)) {
		index = ReadGroup(words, index);
	}
	if (index < words.count) {
		TellOfBadWords(MakeText("%s: a sniper has %d bases at most, without %s", m_pActor->GetPrintName(), i32(std::size(m_Bases)),
		                        words.GetString(index))
		                   .text);
	}
}

// Whole numbers are widths. Any other word begins the next group.
static bool IsWidth(const CVarsContainer& words, i32 index) {
	CEventVar word = words.Get(index);
	word.DetectType();
	return index < words.count && word.type == EVT_INTEGER;
}

static f32 ReadWidth(const CVarsContainer& words, i32 index) {
	static constexpr f32 WIDEST = 10000;
	return std::clamp(words.GetFloat(index), 0.0f, WIDEST);
}

// Returns the beginning of the next group. A group without its marker is skipped.
i32 CTAIBWindowSniper::ReadGroup(const CVarsContainer& words, i32 index) {
	TSniperBase base = m_Bases[m_nBaseCount];
	CEntity* marker = FindNamedMarker(words, index++);
	if (marker) {
		base.point = marker->origin;
		base.direction = GetLevelForward(*marker);
	}
	if (index < words.count) {
		const CEntity* hide = FindNamedMarker(words, index++);
		if (hide) {
			base.hidePoint = hide->origin;
		}
	}
	if (IsWidth(words, index)) {
		base.widthPositive = base.widthNegative = ReadWidth(words, index++);
	}
	if (IsWidth(words, index)) {
		base.widthNegative = ReadWidth(words, index++);
	}
	if (marker && m_nBaseCount == 0) {
		m_Switch = marker->m_dwType & ET_SWITCH ? marker->GetRef() : TEntityRef();
		m_vSwitchOrigin = marker->origin;
	}
	if (marker) {
		m_Bases[m_nBaseCount++] = base;
	}
	return index;
}

// --- Measuring

TraceResult CTAIBWindowSniper::TraceBody(const QVec3& from, const QVec3& to) {
	static constexpr BBox BODY = {{-300, 0, -300}, {300, 1400, 300}};
	TraceResult way{};
	g_pEM->TraceEx(&way, m_pActor, from, to, BODY, LETS_WALKERS_PASS, 1, true);
	return way;
}

void CTAIBWindowSniper::PrepareBases() {
	for (u32 i = 0; i < m_nBaseCount; i++) {
		PrepareBase(m_Bases[i]);
	}
}

// Moves his place slightly away from obstacles in front of him, but not into the wall behind him.
void CTAIBWindowSniper::PrepareBase(TSniperBase& base) {
	static constexpr f32 FREE_VIEW = 3000, NEAR = 0.3f, BEHIND = 900, BODY = 300, STEP = 300, SAME = 10;
	static constexpr f32 EYES = 1454, RIFLE = 185;
	const QVec3 &ahead = base.direction, side = base.GetSide();
	const bool hidesAtBase = Distance(base.hidePoint, base.point) < SAME;
	QVec3 start = {base.point.x, m_pActor->origin.y + STEP, base.point.z};
	const auto moveTo = [&](const QVec3& point) {
		base.point = point;
		start = {point.x, start.y, point.z};
	};
	const TraceResult view = TraceBody(start, start + ahead * FREE_VIEW);
	if (view.fraction < NEAR) {
		moveTo(view.end - ahead * BEHIND);
	}
	base.farPoint = view.end - ahead * BODY;
	const TraceResult back = TraceBody(start, start - ahead * BODY);
	if (back.fraction < 0.999f) {
		moveTo(back.end + ahead * BODY);
	}
	const auto measure = [&](const QVec3& way, f32 width) {
		return LevelDistance(base.point, TraceBody(start, start + way * (BODY + width)).end) - BODY;
	};
	base.widthPositive = measure(side, base.widthPositive);
	base.widthNegative = measure(-side, base.widthNegative);
	if (hidesAtBase) {
		base.hidePoint = base.point - ahead * 5;
	}
	base.eyeOffset = QVec3{0, EYES, 0} - side * RIFLE;
}

// --- What carries the window

void CTAIBWindowSniper::UpdateSwitchOffset() {
	static constexpr f32 AT_ONCE = 1e10f;
	if (m_Switch.IsEmpty() || !m_pActor->m_pShadow) {
		return;
	}
	const CEntity* carrier = m_Switch.Get();
	const QVec3 way = carrier ? carrier->origin - m_vSwitchOrigin : QVec3{};
	m_pActor->m_pShadow->m_vShiftTarget = Horizontal(way);
	m_pActor->m_pShadow->m_Template.updatepositionshiftspeed = AT_ONCE;
}
