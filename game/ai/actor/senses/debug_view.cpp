// Shows developers what an actor thinks, as texts in the console and as drawings in the level.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

// --- Texts; the next call of the same one overwrites it

const char* CActor::GetBehaviorDebugName() {
	static char text[128];
	if (!m_pRootBehavior) {
		return "<nobehavior>";
	}
	CBehavior* behavior = m_pRootBehavior->GetDebugBehavior();
	FormatText(text, sizeof text, "[%d]%s", behavior->CountParentBehaviors(), behavior->GetName());
	return text;
}

const char* CActor::GetWeaponDebugText() {
	static constexpr i32 MOST_SHOWN = 99999;
	static char text[256];
	CWeapon* weapon = GetCurrentWeapon();
	if (!weapon || !m_pShadow) {
		return "NO WEAPON";
	}
	const i32 stock = weapon->GetClipAmmo();
	const f32 filling = weapon->GetClipFilling();
	FormatText(text, sizeof text, "[%s%s%s%s] %s %s: %d/%d  %d%s(%.0f%s%%)", weapon->IsFireModeUsable(1) ? "A" : "_",
	           weapon->IsFireModeUsable(2) ? "A" : "_", weapon->IsIdle() ? "R" : "_", weapon->IsReloading() ? "C" : "F",
	           weapon->GetWeaponName(), GetWeaponStateName(weapon->GetState()), weapon->GetAmmo(), weapon->m_nClipCapacity,
	           std::min(stock, MOST_SHOWN), stock > MOST_SHOWN ? "+" : "", f64(std::min(filling, 1.0f) * 100), filling > 1 ? "+" : "");
	return text;
}

const char* CActor::GetAIDebugText() {
	static char text[2048];
	FormatText(text, sizeof text, "%d[%d]-'%s'  %s \n'%s' : '%s' \n%s \n%s \n%s", dwNumber, i32(m_nUID), GetPrintName(),
	           GetBehaviorDebugName(), GetHiAnimationName(), GetLowAnimationName(), GetActionFlagsText(), GetWeaponDebugText(),
	           m_pRootBehavior ? m_pRootBehavior->GetDebugInfoAtDepth().text : "<nobehavior>");
	return text;
}

const char* CActor::GetBehaviorTreeText() {
	static char text[2048];
	i32 length = FormatText(text, sizeof text, "\n\n=============behavior tree BEGIN\n");
	for (CBehavior* behavior = m_pRootBehavior; behavior; behavior = behavior->m_pSubBehavior) {
		length += FormatText(text + length, sizeof text - size_t(length), "%s\n", behavior->GetName());
	}
	FormatText(text + length, sizeof text - size_t(length), "=============behavior tree END\n\n");
	return text;
}

// --- Drawings

static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, YELLOW = 0xFFFFFF00, MAGENTA = 0xFFFF00FF,
					 CYAN = 0xFF00FFFF;

static void DrawLine(const QVec3& from, const QVec3& to, u32 colour) {
	gm->pRender->DrawLine(&from, &to, colour);
}

static void DrawSphere(const QVec3& at, f32 radius, u32 colour) {
	gm->pRender->DrawSphere(&at, radius, colour);
}

static void DrawPointBox(const QVec3& at, f32 halfSize, u32 colour) {
	const QVec3 half = {halfSize, halfSize, halfSize};
	const BBox box = {at - half, at + half};
	gm->pRender->DrawBox(&box, colour, nullptr, false);
}

static void DrawMarker(i32 texture, const QVec3& at, f32 size, u32 colour) {
	gm->pRender->DrawSprite(texture, &at, size, size, colour);
}

void CActor::DrawAIDebug() {
	static constexpr QVec3 ABOVE = {0, 300, 0};
	if (!gm->pRender || !g_pAIManager) {
		return;
	}
	DrawSphere(origin + ABOVE, 20, WHITE);
	if (m_dwState & ESB_DYING) {
		return;
	}
	const bool isSelected = g_pTAIDebugger && g_pTAIDebugger->m_nSelectedActor == m_nUID;
	if (isSelected && m_pRootBehavior && !(m_dwActorState & AISS_NEWBEHAVIOR)) {
		m_pRootBehavior->DebugDrawAtDepth(true);
	}
	if (isSelected && ai_drawmemory) {
		DrawEnemyMemory();
	}
	DrawDirections(isSelected);
	DrawState(isSelected);
	if (nd_drawsafers) {
		DrawSafers();
	}
	if (!(m_dwActorSettings & AIAP_NOESCAPEPRJ)) {
		DrawDangers();
	}
	if (ai_testenemyreachment) {
		PrintReachment();
	}
}

void CActor::DrawDirections(bool isSelected) {
	static constexpr f32 LENGTH = 1200;
	const QVec3 eye = GetEyePosition();
	QVec3 aim;
	GetAimDirection(aim);
	DrawLine(eye, eye + GetLookDirection() * LENGTH, CYAN);
	DrawLine(eye, eye + aim * LENGTH, RED);
	DrawLine(eye, eye + AngleForward({0, m_BodyYaw.current, 0}) * LENGTH, GREEN);
	DrawLine(origin, origin + AngleForward({0, m_LegsYaw.current, 0}) * LENGTH, BLUE);
	DrawLine(origin, origin + Normalized(m_vVelocity) * m_flVelocity, YELLOW);
	if (m_pAttackBrain) {
		DrawPointBox(m_pAttackBrain->m_vAimPoint, 25, RED);
	}
	if (!isSelected) {
		return;
	}
	if (m_pShadow && (m_pShadow->m_dwState & SHS_HARD_LANDING)) {
		DrawSphere(m_pShadow->m_vLastGroundOrigin, 200, WHITE);
		DrawSphere(m_pShadow->m_vTarget, 200, RED);
		DrawSphere(m_pShadow->m_vDrivePoint, 200, MAGENTA);
	}
	if (m_dwActorState & AISS_AIMPOINTSET) {
		DrawSphere(m_vAimPoint[0], 50, GREEN);
		DrawSphere(m_vAimPoint[1], 50, BLUE);
	}
}

static u32 GetPartyColour(u32 party) {
	return party == EAP_NAZI ? YELLOW : party == EAP_NEUTRAL ? MAGENTA : party == EAP_CIVILIAN ? BLUE : WHITE;
}

void CActor::DrawState(bool isSelected) {
	static constexpr f32 TOP = 2200, LINE = 120;
	const HostServices* services = gm->GetHostServices();
	IScreenText* texts = services && m_nParty != EAP_REBEL ? services->pScreenText : nullptr;
	QVec3 alarm;
	i32 type = eatNone;
	const bool isAlarmed = AIR_AlarmInFrame(alarm, type);
	if (isAlarmed) {
		DrawMarker(g_pAIManager->m_hMarkerAlarm, alarm, 200, isSelected ? RED : WHITE);
	}
	const QVec3 top = origin + QVec3{0, TOP, 0};
	if (m_fMoveDirTimeout > 0) {
		DrawMarker(g_pAIManager->m_hMarkerQuestion, top, 300, YELLOW);
	} else if (m_EnemyMemory.m_nEnemyMemoryState == EMS_DOUBTFUL) {
		DrawMarker(g_pAIManager->m_hMarkerQuestion, top, 300, RED); // it is no longer sure where its enemy is
	}
	if (m_pMaster && g_pTAIDebugger && g_pTAIDebugger->m_nSelectedMaster == m_pMaster->m_nId) {
		DrawMarker(g_pAIManager->m_hMarkerMasterActor, top, 600, WHITE);
	}
	if (isSelected) {
		DrawMarker(g_pAIManager->m_hMarkerCurActor, top, 600, RED);
		g_pTAIDebugger->ShowActorInfo(*this);
	}
	if (!texts) {
		return;
	}
	const u32 before = texts->GetColor();
	texts->SetColor(GetPartyColour(m_nParty));
	const auto height = [&](i32 line) { return top.y - LINE * f32(line); };
	texts->PrintAt3D(top.x, height(0), top.z, "%s:%s", m_pShadow ? PhysicMoveModeName(*m_pShadow) : "", GetBodyModeName(m_nMoveType));
	texts->PrintAt3D(top.x, height(1), top.z, "h%.2f [ %.2f %.2f ]", f64(m_fHealth), f64(m_fShellShockStart), f64(m_fShellShockTime));
	texts->PrintAt3D(top.x, height(2), top.z, "%d[%d] %.2f/%.2f (%d)", dwNumber, i32(m_nUID), f64(m_flVelocity), f64(m_fOwnSpeedEstimate),
	                 m_DangerRecords.nCount);
	const i32 health = m_fHealth < 1 ? 0 : i32(std::min(m_fHealth, 100.0f));
	const char* behavior = m_pMaster ? GetBehaviorDebugName() : "<nomaster>";
	if (isAlarmed) {
		texts->PrintAt3D(top.x, height(3), top.z, "%d %s %s(%d)", health, behavior, GetAlarmTypeName(type), m_LinkedEntity.GetIndex());
	} else {
		texts->PrintAt3D(top.x, height(3), top.z, "%d %s", health, behavior);
	}
	texts->SetColor(before);
}

void CActor::DrawEnemyMemory() {
	static constexpr u32 STATE_COLOURS[] = {0xFFFF8080, 0xFF80FFFF, 0xFF80FF80, 0xFFFFFF80, RED};
	const TEnemyMemory& memory = m_EnemyMemory;
	if (memory.m_nEnemyMemoryState == EMS_NONE) {
		return;
	}
	static constexpr QVec3 UP = {0, 3000, 0};
	DrawLine(memory.vPosition, memory.vPosition + UP, 0xFFC080FF);
	DrawLine(origin, memory.vPosition, 0xFFFF8080);
	DrawLine(memory.vPosition, memory.vPosition + memory.vVelocity, 0xFF8080FF);
	const i32 state = std::clamp(memory.m_nEnemyMemoryState, 0, i32(std::size(STATE_COLOURS)) - 1);
	DrawMarker(g_pAIManager->m_hMarkerMemory, memory.vPosition, 400, STATE_COLOURS[state]);
	const CEntity* enemy = AIR_GetEnemyPtr();
	DrawMarker(g_pAIManager->m_hMarkerNull, enemy ? enemy->origin : memory.vPosition, 150, WHITE);
	const HostServices* services = gm->GetHostServices();
	if (services && services->pScreenText) {
		const QVec3& at = memory.vPosition;
		services->pScreenText->PrintAt3D(at.x, at.y, at.z, "%u[%d]: %.3f", u32(m_nEnemyUID), m_nEnemyIndex,
		                                 f64(g_fAITime - memory.fTimeSeen));
	}
}

// Draws the nodes that protect against the enemies known to the squad.
void CActor::DrawSafers() {
	static constexpr u32 ANY_TACTIC = 0xFFFFFFFF;
	const HostServices* services = gm->GetHostServices();
	for (i32 i = 0; i < g_pGroundNodes->nodeCount; i++) {
		const TNavNode& node = g_pGroundNodes->nodes[i];
		const i32 tactic = Distance(node.pos, origin) <= nd_drawsaferadius.Float() ? AIR_FindNodeTactic(node, nullptr, ANY_TACTIC) : -1;
		if (tactic == -1) {
			continue;
		}
		DrawLine(origin, node.pos, WHITE);
		DrawMarker(g_pAIManager->m_hMarkerSafer, node.pos, 300, GREEN);
		if (services && services->pScreenText) {
			services->pScreenText->PrintAt3D(node.pos.x, node.pos.y, node.pos.z, "%d", tactic);
		}
	}
}

void CActor::DrawDangers() {
	const HostServices* services = gm->GetHostServices();
	const i32 worst = AIR_CheckDangerestProjectile();
	for (i32 i = m_DangerRecords.nHead; i != -1; i = m_DangerRecords.records[i].nNext) {
		const TDangerRecord& record = m_DangerRecords.records[i];
		const QVec3& at = record.vPosition;
		DrawSphere(at, 100, RED);
		DrawLine(at, at + record.vVelocity, RED);
		if (i == worst) {
			DrawLine(origin, at, YELLOW);
		}
		if (services && services->pScreenText && record.pszTest) {
			services->pScreenText->PrintAt3D(at.x, at.y, at.z, "%s", record.pszTest);
		}
	}
}

void CActor::PrintReachment() {
	static constexpr i32 COLUMN = 20, FIRST_ROW = 32, ROW = 16;
	const HostServices* services = gm->GetHostServices();
	IScreenText* texts = services ? services->pScreenText : nullptr;
	const CTAIEnemy* enemy = GetEnemyRecord();
	if (!texts || !enemy) {
		return;
	}
	TEnemyReachment way;
	AIR_CanReach(way, *enemy);
	i32 row = FIRST_ROW;
	const auto print = [&](const char* name, auto value) {
		if constexpr (std::is_same_v<decltype(value), f32>) {
			texts->PrintAt(COLUMN, row, "%s %f", name, f64(value));
		} else {
			texts->PrintAt(COLUMN, row, "%s %d", name, i32(value));
		}
		row += ROW;
	};
	print("m_flBoundLength", way.m_flBoundLength);
	print("m_flBoundPercent", way.m_flBoundPercent);
	print("m_flFullLength", way.m_flFullLength);
	print("m_flLength", way.m_flLength);
	print("m_flPercent", way.m_flPercent);
	print("m_shBoundBreak", way.m_shBoundBreak);
	print("m_shBoundCount", way.m_shBoundCount);
	print("m_shBreak", way.m_shBreak);
	print("m_shCount", way.m_shCount);
	print("m_shFullCount", way.m_shFullCount);
}
