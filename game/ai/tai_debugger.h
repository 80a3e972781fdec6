// Shows a squad and an actor while the game is running. Their knowledge and actions appear in fields of the host's debug
// display, and their places are drawn in the level.
#pragma once

#include "game/core/index_list.h"
#include "game/entities/entity_ref.h"

class CActor;
class CTAIMaster;
class IDebugDisplay;
struct PopupMenuRecord;

class CTAIDebugger {
public:
	static constexpr i32 MAX_PARAMS = 32;

	CTAIDebugger();
	~CTAIDebugger();
	CTAIDebugger(const CTAIDebugger&) = delete;

	void Update(); // at the end of an AI frame
	void Render();

	// --- What it shows, selected by unique id; -1 for nobody. For an id that doesn't exist a menu opens ---
	CTAIMaster* SelectMaster(i32 id);
	void SelectActor(i32 uid);
	// Selects the nearest actor in the line of sight of the player to whom developers' commands refer.
	void SelectActorInView();
	CActor* GetSelectedActor() const; // null when he is gone

	// --- Facts about the squad that it shows: see game/ai/brain/params ---
	// The friend and the enemy are slots of the squad, for facts about one. Answers the place in the display, or -1.
	i32 AddParam(const char* name, i32 argument, i32 friendSlot, i32 enemySlot);
	bool DelParam(i32 slot);

	// Before the frame of the selected squad.
	void ShowMaster(CTAIMaster& master);
	void ShowActorInfo(CActor& actor);

	// Whether the selected actor's model has all animations that scripts list under that name; tells which it lacks.
	bool CheckAnimations(const char* name);

	i32 m_nSelectedMaster = 0; // id of the squad; 0 for none
	EntityUid m_nSelectedActor = EntityUid::None;

private:
	enum Field : i32 {
		ENEMY_INFO,
		FRIEND_INFO,
		FRIEND_VIS,
		ENEMY_VIS,
		AI_TIMER,
		MASTER_INFO,
		ACTOR_INFO,
		ACTOR_COUNT,
		MASTER_COUNT,
		CORPSE_COUNT,
		FIELD_COUNT
	};
	struct Param {
		i32 row = 0; // of TAIParamTable
		i32 argument = 0;
		i32 enemySlot = -1;
		i32 friendSlot = -1;
	};

	// A field that the display doesn't have is -1. An empty text switches the field off.
	void SetField(i32 field, const char* text);
	void SwitchOff(i32 field);
	void ShowMasterInfo(const CTAIMaster& master);
	void ShowFriendInfo(const CTAIMaster& master);
	void ShowEnemyInfo(const CTAIMaster& master);
	void ShowVisibility(const CTAIMaster& master, i32 field);
	void ShowParams(CTAIMaster& master);
	void DrawMaster(CTAIMaster& master);
	void ShowMasterMenu();
	void ShowActorMenu();
	void ShowMenu(i32 count, i32 kind);
	static i32 OnMenuItem(i32 item, intptr_t kind);

	IDebugDisplay* m_pDisplay = nullptr;
	i32 m_hFields[FIELD_COUNT];
	i32 m_hParam[MAX_PARAMS];
	TFixedIndexList<Param, MAX_PARAMS> m_Params;
};

// Made by the console command "startdebug"; it lives as long as the AI of the level. Null without it.
extern CTAIDebugger* g_pTAIDebugger;

// The node to which developers send an actor that they steer by hand; -1 for none.
extern i32 g_nNavigatorNode;
// A place that developers have chosen; the behaviour "debug" draws a line to it.
extern QVec3 g_vDebugGlance;
