// What the AI's debugger shows, and about whom.
#include "game/ai/tai_debugger.h"

#include <algorithm>
#include <cfloat>
#include <cstring>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/params/tai_params.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

CTAIDebugger* g_pTAIDebugger = nullptr;
i32 g_nNavigatorNode = -1;
QVec3 g_vDebugGlance;

// --- Life

CTAIDebugger::CTAIDebugger() {
	static constexpr const char* NAMES[FIELD_COUNT] = {"enemyinfo",  "friendinfo", "friendvis",  "enemyvis",    "aitimer",
	                                                   "masterinfo", "actorinfo",  "actorcount", "mastercount", "corpscount"};
	const HostServices* services = gm->GetHostServices();
	m_pDisplay = services ? services->pDebugDisplay : nullptr;
	for (i32 slot = 0; slot < MAX_PARAMS; slot++) {
		char name[16];
		FormatText(name, sizeof name, "param%d", slot);
		m_hParam[slot] = m_pDisplay ? m_pDisplay->FindField(name) : -1;
	}
	for (i32 field = 0; field < FIELD_COUNT; field++) {
		m_hFields[field] = m_pDisplay ? m_pDisplay->FindField(NAMES[field]) : -1;
	}
	for (Field field : {AI_TIMER, ACTOR_COUNT, MASTER_COUNT, CORPSE_COUNT}) {
		if (m_hFields[field] != -1) {
			m_pDisplay->EnableField(m_hFields[field], 1);
		}
	}
}

CTAIDebugger::~CTAIDebugger() {
	std::for_each(std::begin(m_hFields), std::end(m_hFields), [this](i32 field) { SwitchOff(field); });
	std::for_each(std::begin(m_hParam), std::end(m_hParam), [this](i32 field) { SwitchOff(field); });
}

void CTAIDebugger::Update() {
	char text[32];
	i32 corpses = 0;
	for (i32 slot : g_pAIManager->m_Monsters) {
		corpses += (g_pAIManager->m_Monsters[slot]->m_dwState & ESB_DYING) != 0;
	}
	FormatText(text, sizeof text, "%.2f", f64(g_fAITime));
	SetField(m_hFields[AI_TIMER], text);
	FormatText(text, sizeof text, "a:%d", g_pAIManager->m_Monsters.GetCount() - corpses);
	SetField(m_hFields[ACTOR_COUNT], text);
	FormatText(text, sizeof text, "m:%d", g_pAIManager->m_Masters.GetCount());
	SetField(m_hFields[MASTER_COUNT], text);
	FormatText(text, sizeof text, "c:%d", corpses);
	SetField(m_hFields[CORPSE_COUNT], text);
	if (m_nSelectedMaster == 0) {
		for (Field field : {MASTER_INFO, ENEMY_INFO, FRIEND_INFO, ENEMY_VIS, FRIEND_VIS}) {
			SwitchOff(m_hFields[field]);
		}
		std::for_each(std::begin(m_hParam), std::end(m_hParam), [this](i32 field) { SwitchOff(field); });
	}
	if (m_nSelectedActor == EntityUid::None) {
		SwitchOff(m_hFields[ACTOR_INFO]);
	}
}

// --- Facts

i32 CTAIDebugger::AddParam(const char* name, i32 argument, i32 friendSlot, i32 enemySlot) {
	const auto* row = std::find_if(TAIParamTable.begin(), TAIParamTable.end(),
	                               [name](const TAIParamInfo& param) { return !std::strcmp(param.name, name); });
	const u32 index = u32(row - TAIParamTable.begin());
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	if (!TakesArgument(index, u32(argument), brain.m_Variables.GetCount(), brain.m_MonsterTypes.GetCount())) {
		return -1;
	}
	const i32 slot = m_Params.Take();
	if (slot != -1) {
		m_Params[slot] = {i32(index), argument, enemySlot, friendSlot};
	}
	return slot;
}

bool CTAIDebugger::DelParam(i32 slot) {
	if (!m_Params.IsUsed(slot)) {
		return false;
	}
	m_Params.Release(slot);
	return true;
}

// --- Whom it shows

CTAIMaster* CTAIDebugger::SelectMaster(i32 id) {
	if (id == -1) {
		m_nSelectedMaster = 0;
		return nullptr;
	}
	CTAIMaster* master = g_MasterPool.FindMasterById(id);
	if (master) {
		m_nSelectedMaster = id;
	} else if (g_pAIManager->m_Masters.GetCount() > 0) {
		ShowMasterMenu();
	}
	return master;
}

void CTAIDebugger::SelectActor(i32 uid) {
	if (uid == -1) {
		m_nSelectedActor = EntityUid::None;
		return;
	}
	const CEntity* entity = uid == 0 ? nullptr : g_pEM->FindEntityByUID(EntityUid(uid));
	if (entity && entity->m_dwType == ET_ACTOR) {
		m_nSelectedActor = entity->m_nUID;
	} else if (g_pAIManager->m_Monsters.GetCount() > 0) {
		ShowActorMenu();
	}
}

CActor* CTAIDebugger::GetSelectedActor() const {
	CEntity* entity = m_nSelectedActor == EntityUid::None ? nullptr : g_pEM->FindEntityByUID(m_nSelectedActor);
	return entity && entity->m_dwType == ET_ACTOR ? static_cast<CActor*>(entity) : nullptr;
}

void CTAIDebugger::SelectActorInView() {
	static constexpr f32 REACH = 30001;
	CEntity* viewer = GetDebugEntity();
	if (!viewer) {
		gm->Printf("Debugged entity is not set");
		return;
	}
	if (viewer->m_dwType != ET_PLAYER) {
		return;
	}
	QVec3 eye, look;
	viewer->GetCenterOffset(eye);
	eye += viewer->origin;
	static_cast<CPlayer*>(viewer)->GetViewForward(look);
	f32 nearest = FLT_MAX;
	for (CEntity* entity : g_pEM->m_Entities) {
		if (entity->m_dwType != ET_ACTOR) {
			continue;
		}
		const BBox box = BBoxMoved(*entity->GetLocalBox(), entity->origin);
		const f32 distance = VectorLengthSquared(entity->origin - eye);
		if (distance < nearest && !BBoxContainsPoint(box, eye) && BBoxIntersectsSegment(box, eye, eye + look * REACH)) {
			nearest = distance;
			m_nSelectedActor = entity->m_nUID;
		}
	}
}

// --- Menus

// The items of the open menu, with the indices of the corresponding objects in the AI's lists.
static constexpr i32 MAX_MENU_ITEMS = 10;
static struct MenuItem {
	char text[64];
	i32 id;
	i32 slot;
} g_MenuItems[MAX_MENU_ITEMS];

enum MenuKind : i32 { MENU_MASTERS, MENU_ACTORS };

void CTAIDebugger::ShowMasterMenu() {
	i32 count = 0;
	for (i32 slot : g_pAIManager->m_Masters) {
		const CTAIMaster& master = *g_pAIManager->m_Masters[slot];
		if (master.m_Friends.GetCount() == 0 || count == MAX_MENU_ITEMS) {
			continue;
		}
		char friends[128] = "{ ";
		size_t length = std::strlen(friends);
		for (i32 member : master.m_Friends) {
			const CActor& actor = *master.m_Friends[member].m_pActor;
			length += size_t(FormatText(friends + length, sizeof friends - length, "%d[%d] ", i32(actor.m_nUID), actor.dwNumber));
		}
		FormatText(friends + length, sizeof friends - length, "}");
		MenuItem& item = g_MenuItems[count++];
		FormatText(item.text, sizeof item.text, "%d[%d] %s;  %d: %s", master.m_nId, master.m_nPoolIndex, GetPartyName(master.m_nParty),
		           master.m_Friends.GetCount(), friends);
		item.id = master.m_nId;
		item.slot = slot;
	}
	ShowMenu(count, MENU_MASTERS);
}

void CTAIDebugger::ShowActorMenu() {
	i32 count = 0;
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& monster = *g_pAIManager->m_Monsters[slot];
		if (monster.m_dwType != ET_ACTOR || (monster.m_dwState & ESB_DYING) || monster.IsScriptDriven() || count == MAX_MENU_ITEMS) {
			continue;
		}
		char squad[32] = "<none>";
		if (const CTAIMaster* master = monster.GetMaster()) {
			FormatText(squad, sizeof squad, "%d[%d]", master->m_nId, master->m_nPoolIndex);
		}
		MenuItem& item = g_MenuItems[count++];
		FormatText(item.text, sizeof item.text, "%d[%d] (%s: %s), %s", i32(monster.m_nUID), monster.dwNumber,
		           GetPartyName(i32(monster.m_nParty)), squad, monster.GetBehaviorDebugName());
		item.id = i32(monster.m_nUID);
		item.slot = slot;
	}
	ShowMenu(count, MENU_ACTORS);
}

void CTAIDebugger::ShowMenu(i32 count, i32 kind) {
	const char* texts[MAX_MENU_ITEMS];
	for (i32 i = 0; i < count; i++) {
		texts[i] = g_MenuItems[i].text;
	}
	if (m_pDisplay && count > 0) {
		const PopupMenuRecord menu = {
			.items = texts, .count = count, .callback = OnMenuItem, .user = kind, .left = u_menux.Int(), .top = u_menuy.Int()};
		m_pDisplay->ShowMenu(&menu);
	}
}

// When the choice arrives, the debugger or the chosen object may no longer exist.
i32 CTAIDebugger::OnMenuItem(i32 index, intptr_t kind) {
	if (!g_pTAIDebugger || index < 0 || index >= MAX_MENU_ITEMS) {
		return 1;
	}
	const MenuItem& item = g_MenuItems[index];
	const auto& masters = g_pAIManager->m_Masters;
	const auto& monsters = g_pAIManager->m_Monsters;
	if (kind == MENU_MASTERS) {
		const bool isThere = masters.IsUsed(item.slot) && masters[item.slot]->m_nId == item.id;
		g_pTAIDebugger->m_nSelectedMaster = isThere ? item.id : 0;
	} else {
		const bool isThere = monsters.IsUsed(item.slot) && i32(monsters[item.slot]->m_nUID) == item.id;
		g_pTAIDebugger->m_nSelectedActor = isThere ? EntityUid(item.id) : EntityUid::None;
	}
	return 1;
}

// --- Animations

// The list itself, or the one for single animations.
static bool HasAllAnimations(CActor& actor, const CLuaValue& list) {
	CLuaValue key, value;
	bool hasAny = false, lacksAny = false;
	while (g_pLuaScript->Next(list, key, value)) {
		if (value.IsString() && actor.HasAnimation(value.ToString())) {
			hasAny = true;
		} else {
			gm->Printf("Not allowed: %s", value.ToString());
			lacksAny = true;
		}
	}
	return hasAny && !lacksAny;
}

static bool IsSingleAnimation(CActor& actor, const CLuaValue& list, const char* name) {
	CLuaValue key, value;
	while (list.IsTable() && g_pLuaScript->Next(list, key, value)) {
		if (value.IsString() && EqualNoCase(value.ToString(), name) && actor.HasAnimation(value.ToString())) {
			return true;
		}
	}
	return false;
}

bool CTAIDebugger::CheckAnimations(const char* name) {
	CActor* actor = GetSelectedActor();
	if (!actor) {
		gm->Printf("Not allowed debug actor!");
		return false;
	}
	CLuaValue table;
	if (g_pLuaScript) {
		g_pLuaScript->RunFile("scripts/animdebug.lua");
		table = g_pLuaScript->GetGlobal("anim_table");
	}
	if (!table.IsTable()) {
		gm->Printf("Not find in animation list! ");
		return false;
	}
	if (const CLuaValue list = table.GetField(name); list.IsTable()) {
		return HasAllAnimations(*actor, list);
	}
	const bool isSingle = IsSingleAnimation(*actor, table.GetField("singleanimation"), name);
	gm->Printf("%s", isSingle ? "Single Animations!" : "Not find in animation list or not allowed! ");
	return isSingle;
}
