// The texts and drawings of the AI's debugger.
#include <algorithm>
#include <cstdarg>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/brain/params/tai_params.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/text/encodings.h"

// --- Fields

void CTAIDebugger::SwitchOff(i32 field) {
	if (field != -1) {
		m_pDisplay->EnableField(field, 0);
	}
}

void CTAIDebugger::SetField(i32 field, const char* text) {
	if (field == -1) {
		return;
	}
	m_pDisplay->EnableField(field, *text != 0);
	if (*text) {
		m_pDisplay->SetFieldText(field, u"%S", AnsiToWide(text));
	}
}

// A text that grows up to its end.
class TTable {
public:
	__attribute__((format(printf, 2, 3))) void Add(const char* format, ...) {
		va_list values;
		va_start(values, format);
		m_nLength += FormatTextV(m_Text + m_nLength, sizeof m_Text - size_t(m_nLength), format, values);
		va_end(values);
	}
	const char* Text() const { return m_Text; }

private:
	char m_Text[1024] = "";
	i32 m_nLength = 0;
};

// --- The squad

void CTAIDebugger::ShowMaster(CTAIMaster& master) {
	ShowMasterInfo(master);
	ShowFriendInfo(master);
	ShowVisibility(master, ENEMY_VIS);
	ShowVisibility(master, FRIEND_VIS);
	ShowEnemyInfo(master);
	ShowParams(master);
}

template <class Record>
static const char* GetRecordName(const TTaggedArray<Record>& records, i32 index, const char* none) {
	return records.Has(index) ? records[index].name.Text() : none;
}

void CTAIDebugger::ShowMasterInfo(const CTAIMaster& master) {
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	TTable text;
	text.Add("%d[%d] %s %s\nFriends:%d\nEnemys:%d\n", master.m_nId, master.m_nPoolIndex, GetPartyName(master.m_nParty),
	         GetRecordName(brain.m_MonsterTypes, master.GetMonsterType(), ""), master.m_Friends.GetCount(), master.m_Enemies.GetCount());
	text.Add("Templ:%s[%s] [%.2f]\n", GetRecordName(brain.m_Conditions, master.m_nCondition, "<NONE>"),
	         GetRecordName(brain.m_Templates, master.m_nTemplate, "<NONE>"), f64(g_fAITime - master.m_fTemplateStartTime));
	text.Add("State: %s; morale %.2f\n%s", master.m_pTemplate ? GetRecordName(master.m_pTemplate->steps, master.m_nStep, "") : "<nostate>",
	         f64(master.m_fMorale), master.m_nActiveIndex != -1 ? "AWAKEN" : "SLEEP");
	SetField(m_hFields[MASTER_INFO], text.Text());
}

static i32 GetShownFriends() {
	return std::clamp(ai_maxfriends.Int(), 1, MAX_SQUAD_FRIENDS);
}
static i32 GetShownEnemies() {
	return std::clamp(ai_maxenemys.Int(), 1, MAX_SQUAD_ENEMIES);
}

static const char* GetStateName(i32 state) {
	return state >= 0 && state < i32(std::size(ENEMY_STATE_NAMES)) ? ENEMY_STATE_NAMES[state] : "_badstate_";
}

void CTAIDebugger::ShowFriendInfo(const CTAIMaster& master) {
	TTable text;
	for (i32 slot = 0; slot < GetShownFriends(); slot++) {
		if (master.m_Friends.IsUsed(slot)) {
			CActor& actor = *master.m_Friends[slot].m_pActor;
			const f32 health = actor.GetHealth();
			text.Add("%3d: Hls %3d,  %u:%9s\n", i32(actor.m_nUID), health < 1 ? 0 : i32(std::min(health, 100.0f)), u32(actor.m_nEnemyUID),
			         GetStateName(actor.m_EnemyMemory.m_nEnemyMemoryState));
		}
	}
	SetField(m_hFields[FRIEND_INFO], text.Text());
}

void CTAIDebugger::ShowEnemyInfo(const CTAIMaster& master) {
	TTable text;
	for (i32 slot = 0; slot < GetShownEnemies(); slot++) {
		if (master.m_Enemies.IsUsed(slot)) {
			const CTAIEnemy& enemy = master.m_Enemies[slot];
			text.Add("%2d: Hls %3d, Tm %5.2f, %9s: %d\n", i32(enemy.m_Entity.uid), enemy.m_nHealthEstimate,
			         f64(g_fAITime - enemy.m_fLastSeen), GetStateName(enemy.m_nState), i32(enemy.m_nSeenBy));
		}
	}
	SetField(m_hFields[ENEMY_INFO], text.Text());
}

// How well friends see enemies, or enemies friends: a line for each friend, a column for each enemy.
void CTAIDebugger::ShowVisibility(const CTAIMaster& master, i32 field) {
	TTable text;
	text.Add("     ");
	for (i32 enemy = 0; enemy < GetShownEnemies(); enemy++) {
		if (master.m_Enemies.IsUsed(enemy)) {
			text.Add("%4d", i32(master.m_Enemies[enemy].m_Entity.uid));
		} else {
			text.Add(" ...");
		}
	}
	text.Add("\n");
	for (i32 slot = 0; slot < GetShownFriends(); slot++) {
		const bool isUsed = master.m_Friends.IsUsed(slot);
		if (isUsed) {
			text.Add("%4d:", i32(master.m_Friends[slot].m_pActor->m_nUID));
		} else {
			text.Add(" ...:");
		}
		for (i32 enemy = 0; enemy < GetShownEnemies(); enemy++) {
			if (isUsed && master.m_Enemies.IsUsed(enemy)) {
				text.Add("%4d",
				         field == ENEMY_VIS ? master.m_Friends[slot].m_FVis[enemy].value : i32(master.m_Enemies[enemy].m_EVis[slot]));
			} else {
				text.Add(" n/a");
			}
		}
		text.Add("\n");
	}
	SetField(m_hFields[field], text.Text());
}

// Values are read as decisions read them, so that watching them changes nothing.
void CTAIDebugger::ShowParams(CTAIMaster& master) {
	for (i32 slot = 0; slot < MAX_PARAMS; slot++) {
		const Param* param = m_Params.IsUsed(slot) ? &m_Params[slot] : nullptr;
		const TAIParamInfo* info = param ? &TAIParamTable[size_t(param->row)] : nullptr;
		if (!info || (info->scope == TAIParamScope::Role && !master.m_Friends.IsUsed(param->friendSlot)) ||
		    (info->scope == TAIParamScope::Enemy && !master.m_Enemies.IsUsed(param->enemySlot))) {
			SwitchOff(m_hParam[slot]);
			continue;
		}
		master.m_nCurrentEnemy = master.m_Enemies.IsUsed(param->enemySlot) ? param->enemySlot : -1;
		master.m_nCurrentFriend = master.m_Friends.IsUsed(param->friendSlot) ? param->friendSlot : -1;
		const f32 value = ReadParam(master, param->row, u32(param->argument));
		master.m_nCurrentEnemy = master.m_nCurrentFriend = -1;
		char text[128];
		FormatText(text, sizeof text, "%d:%s(%d)= %.1f", slot, info->name, param->argument, f64(value));
		SetField(m_hParam[slot], text);
	}
}

// --- The actor

void CTAIDebugger::ShowActorInfo(CActor& actor) {
	TTable text;
	text.Add("%d[%d] (%s) %s\n", i32(actor.m_nUID), actor.dwNumber, actor.GetBehaviorDebugName(),
	         GetRecordName(g_pAIManager->m_Brain.m_MonsterTypes, actor.m_nMonsterType, ""));
	text.Add("%s - %.2f (%.2f - %.2f)\n", actor.GetPrintName(), f64(actor.GetHealth()), f64(actor.m_fPainLevel), f64(actor.GetArmor()));
	text.Add("%s : %s\n%s\n%s\n%s", actor.GetHiAnimationName(), actor.GetLowAnimationName(), actor.GetActionFlagsText(),
	         actor.GetWeaponDebugText(), actor.m_pRootBehavior ? actor.m_pRootBehavior->GetDebugInfoAtDepth().text : "<nobehavior>");
	SetField(m_hFields[ACTOR_INFO], text.Text());
}

// --- In the world

static void DrawMarker(i32 texture, const QVec3& at, f32 raise, f32 size, u32 colour) {
	const QVec3 raised = at + QVec3{0, raise, 0};
	gm->pRender->DrawSprite(texture, &raised, size, size, colour);
}

void CTAIDebugger::DrawMaster(CTAIMaster& master) {
	static constexpr f32 CENTER_RAISE = 1000;
	const CAIManager& ai = *g_pAIManager;
	if (!master.m_pGroupNode || master.m_nGroupNodeFrame != g_nAIFrame) {
		master.m_pGroupNode = master.GetGroupCenterNode();
		master.m_nGroupNodeFrame = g_nAIFrame;
	}
	DrawMarker(ai.m_hMarkerGroupCenter, master.m_vBase, 500, 500, 0xFFFFFF00);
	if (master.m_FriendCenter.refreshTime < g_fAITime) {
		master.UpdateFriendGroupCenter();
	}
	if (const TNavNode* node = master.m_pGroupNode) {
		const QVec3 center = master.m_FriendCenter.pos + QVec3{0, CENTER_RAISE, 0};
		gm->pRender->DrawLine(&node->pos, &center, 0xFFFFA0A0);
		DrawMarker(ai.m_hMarkerGroupCenter, node->pos, 0, 300, 0xFF00FF00);
	}
	DrawMarker(ai.m_hMarkerGroupCenter, master.m_FriendCenter.pos, CENTER_RAISE, 300, 0xFF00FFFF);
	for (i32 slot : master.m_Enemies) {
		DrawMarker(ai.m_hMarkerCurEnemy, master.m_Enemies[slot].m_vPos, 2000, 400, 0xFFFF00FF);
	}
	if (nd_drawoccupied) {
		master.DrawNodeUse();
	}
}

void CTAIDebugger::Render() {
	static constexpr u32 WHITE = 0xFFFFFFFF;
	if (!gm->pRender || !g_pAIManager) {
		return;
	}
	gm->pRender->DrawBox(&g_pAIManager->m_WorldBounds, WHITE, nullptr, false);
	CTAIMaster* master = m_nSelectedMaster ? g_MasterPool.FindMasterById(m_nSelectedMaster) : nullptr;
	if (master && master->m_Friends.GetCount() > 0) {
		DrawMaster(*master);
	}
	if (CActor* actor = ai_drawweaponinfo ? GetSelectedActor() : nullptr) {
		actor->DumpCurrentWeaponStatistics();
	}
}
