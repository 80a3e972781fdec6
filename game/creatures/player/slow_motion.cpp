#include "game/creatures/player/slow_motion.h"

#include <cfloat>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/render.h"
#include "engine/skip_bits.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/parties.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/weapons/weapon.h"

// --- The speed of the game

static f32 GetTimeScale() {
	const CSysTimer& clock = *gm->pClock;
	return clock.timeScale * (clock.parent ? clock.parent->timeScale : 1);
}

// Games of several never change their speed. But a slow game must return to normal even if the next level is for several
// players.
static bool s_bIsSlow = false;

static void SetTimeScale(f32 scale) {
	if (!g_gamemode || s_bIsSlow) {
		gm->pClock->timeScale = scale;
		s_bIsSlow = scale != 1;
	}
}

void ArchiveSlowMotion(CMedia& media) {
	media.Mark("SlowMotion");
	f32 scale = s_bIsSlow ? gm->pClock->timeScale : 1;
	media.Archive(scale);
	if (!media.saving && scale > 0 && scale < 1) {
		SetTimeScale(scale);
	}
}

CTimeScaleRamp::~CTimeScaleRamp() {
	SetTimeScale(1);
}

void CTimeScaleRamp::Start(f32 from, f32 to, f32 seconds) {
	m_fFrom = from;
	m_fTo = to;
	m_nStart = GetGameTime();
	m_nLength = u32(FloatToInt(seconds * 1000));
}

bool CTimeScaleRamp::Step() {
	if (m_nLength == 0) {
		return false;
	}
	const i64 elapsed = GetGameTime() - m_nStart;
	if (elapsed >= m_nLength) {
		SetTimeScale(m_fTo);
		m_nLength = 0;
		return false;
	}
	const f32 share = f32(elapsed) / f32(m_nLength);
	SetTimeScale((1 - share) * m_fFrom + share * m_fTo);
	return true;
}

void CTimeScaleRamp::Archive(CMedia& media) {
	media.Archive(m_fFrom);
	media.Archive(m_fTo);
	ArchiveGameTime(media, m_nStart);
	media.ArchiveSigned(m_nLength);
	media.Archive(m_nPhase);
}

// --- What both have in common

// The field can't be used together with these two emotions.
void CSlowEmotion::Begin(f32 seconds) {
	if (g_pStatisManager) {
		g_pStatisManager->StopFor(GetPlayer());
	}
	m_Modifiers[EMT_GODMODE].m_bEnabled = true;
	BeginModifiers(seconds);
	SendBegin();
	Highlight(0);
	m_Ramp.m_nPhase = CTimeScaleRamp::IDLE;
	m_Ramp.Stop();
}

void CSlowEmotion::End() {
	SendEnd();
	Highlight(1);
	EndModifiers();
	if (m_bActive) {
		return; // a script has started it again
	}
	m_Ramp.m_nPhase = CTimeScaleRamp::IDLE;
	m_Ramp.Stop();
	SetTimeScale(1);
}

// In multiplayer games, where the speed stays the same, the player is shown in another light instead.
void CSlowEmotion::Highlight(f32 stage) {
	if (!g_gamemode) {
		return;
	}
	gm->SendClientFX(ClientFXRecord(EFX_VYRNHIGHLIGHT, GetPlayer() ? GetPlayer()->dwNumber : NO_ENTITY)
	                     .SetOrigin({m_nType == EET_BERSERK ? 0.0f : 1.0f, FLT_MAX, stage}));
}

void CSlowEmotion::ArchiveRamp(CMedia& media) {
	if (!media.saving && m_bActive) {
		SetTimeScale(1);
	}
	m_Ramp.Archive(media);
}

// --- Berserk

void CEmotionBerserk::OnKnifeKill() {
	m_Ramp.m_nPhase = CTimeScaleRamp::ENTRY;
	m_Ramp.Start(GetTimeScale(), m_System.m_fBerserkKillTimeScale, m_System.m_fBerserkKillEntryTime);
}

void CEmotionBerserk::UpdateRamp() {
	if (m_Ramp.Step()) {
		return;
	}
	if (m_Ramp.m_nPhase == CTimeScaleRamp::ENTRY) {
		m_Ramp.Start(m_System.m_fBerserkKillTimeScale, 1, m_System.m_fBerserkKillExitTime);
		m_Ramp.m_nPhase = CTimeScaleRamp::EXIT;
	} else {
		m_Ramp.m_nPhase = CTimeScaleRamp::IDLE;
	}
}

void CEmotionBerserk::Update() {
	SendProgress();
	UpdateRamp();
	UpdateModifiers();
}

void CEmotionBerserk::End() {
	CSlowEmotion::End();
	m_Modifiers[EMT_GODMODE].m_bEnabled = m_bActive;
}

void CEmotionBerserk::Archive(CMedia& media) {
	CEmotion::Archive(media);
	ArchiveRamp(media);
}

// --- Sniper

void CEmotionSniper::Begin(f32 seconds) {
	CSlowEmotion::Begin(seconds);
	m_nStartTime = GetGameTime();
	m_Ramp.Start(GetTimeScale(), m_System.m_fSniperStartTimeScale, m_System.m_fSniperStartEntryTime);
}

bool CEmotionSniper::IsReloading() const {
	CPlayer* player = GetPlayer();
	const CWeapon* weapon = player ? player->GetWeapon(player->m_nCurrentWeapon) : nullptr;
	return weapon && weapon->m_dwState == EWST_RELOADING;
}

// Reloading takes no time.
void CEmotionSniper::Update() {
	if (IsReloading()) {
		m_fEndTime += f64(g_pSysTimer->df);
		SetTimeScale(1);
		return;
	}
	SendProgress();
	m_Ramp.Step();
	FollowTarget(GetTargetTimeScale());
	UpdateModifiers();
}

// Slows down at once, and speeds up again within a second.
void CEmotionSniper::FollowTarget(f32 scale) {
	static constexpr f32 FULL_SPEED = 0.9f, BACK_TIME = 1;
	const bool isRunning = m_Ramp.Step();
	if (scale < FULL_SPEED) {
		m_Ramp.Stop();
		SetTimeScale(scale);
	} else if (!isRunning) {
		m_Ramp.Start(GetTimeScale(), scale, BACK_TIME);
	}
}

static bool IsVisible(CPlayer& player, const QVec3& eye, CMonster& monster) {
	static constexpr BBox POINT{};
	i32 point = -1;
	for (monster.NextTargetPoint(&point); point != -1; monster.NextTargetPoint(&point)) {
		QVec3 end;
		monster.GetOrigin(end, point);
		TraceResult hit{};
		TraceRequest request{&hit, &eye, &end, &POINT, LETS_SHOTS_PASS | LETS_SOME_SHOTS_PASS};
		request.filter.ignored = &player;
		request.filter.alsoIgnored = player.m_Owner.Get();
		SweepTraceOverlap(request);
		if ((hit.startSolid || hit.fraction < 1) && hit.entity == monster.dwNumber) {
			return true;
		}
	}
	return false;
}

// The distance from the line of sight; the largest float for a creature behind the eye.
static f32 GetAimDistance(CMonster& monster, const QVec3& eye, const QVec3& aim) {
	static constexpr i32 TARGET_POINT = 4;
	static constexpr f32 ON_LINE = 1e-6f;
	QVec3 way;
	monster.GetOrigin(way, TARGET_POINT);
	way = way - eye;
	if (Dot(way, aim) <= 0) {
		return FLT_MAX;
	}
	const QVec3 across = Cross(aim, Cross(way, aim));
	const f32 length = VectorLength(across);
	return length > ON_LINE ? std::fabs(Dot(across, way)) / length : 0;
}

static void DrawTarget(CMonster& monster, const CEmotionSystem& system) {
	if (!game_debug_emotion_sniper || !gm->pRender) {
		return;
	}
	const BBox& box = *monster.GetWorldBoxCached();
	const QVec3 centre = BBoxCenter(box);
	gm->pRender->DrawBox(&box, 0xFFFFFF00, nullptr, false);
	gm->pRender->DrawSphere(&centre, system.m_fSniperInnerRadius, 0xFFFF0000);
	gm->pRender->DrawSphere(&centre, system.m_fSniperOuterRadius, 0xFF0000FF);
}

f32 CEmotionSniper::GetTargetTimeScale() const {
	CPlayer* player = GetPlayer();
	if (!player || !g_pAIManager) {
		return 1;
	}
	QVec3 eye, aim;
	player->GetCenterOffset(eye);
	eye += player->origin;
	player->GetForward(aim);
	CMonster* best = nullptr;
	f32 distance = m_System.m_fSniperOuterRadius;
	for (i32 i : g_pAIManager->m_Monsters) {
		CMonster* monster = g_pAIManager->m_Monsters[i];
		if (IsEnemyParty(i32(monster->m_nParty), i32(player->m_nParty))) {
			const f32 away = GetAimDistance(*monster, eye, aim);
			if (away < distance) {
				distance = away;
				best = monster;
			}
		}
	}
	if (!best || !IsVisible(*player, eye, *best)) {
		return 1;
	}
	DrawTarget(*best, m_System);
	const f32 inner = m_System.m_fSniperInnerRadius, slow = m_System.m_fSniperTimeScale;
	if (distance < inner) {
		return slow;
	}
	const f32 share = (distance - inner) / (m_System.m_fSniperOuterRadius - inner);
	return (1 - share) * slow + share;
}

void CEmotionSniper::Archive(CMedia& media) {
	CEmotion::Archive(media);
	ArchiveGameTime(media, m_nStartTime);
	ArchiveRamp(media);
}
