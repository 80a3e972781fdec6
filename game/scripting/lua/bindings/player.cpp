// The bodies of clients.
#include "game/creatures/player/player.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// --- Named things that only players carry

template <auto action>
static void WithItem(CPlayer& self, const char* item) {
	(self.*action)(item);
}

template <auto question>
static bool AskForItem(CPlayer& self, const char* item) {
	return (self.*question)(item);
}

static void SetVyrnDamageMode(CPlayer& self, std::optional<bool> on) {
	self.SetPlayerFlag(PLF_VYRN_DAMAGE, on.value_or(true));
}

static void SetPlayerOrigin(CPlayer& self, QVec3 position) {
	self.Dismount(); // or his vehicle would take him back at once
	self.JumpTo(position);
}

void RegisterPlayerClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"AddGameItem", Bind<WithItem<&CEntity::AddGameItem>>},
		{"RemoveGameItem", Bind<WithItem<&CEntity::RemoveGameItem>>},
		{"HasGameItem", Bind<AskForItem<&CEntity::HasGameItem>>},
		{"ActivateGameItem", Bind<WithItem<&CEntity::ActivateGameItem>>},
		{"DeActivateGameItem", Bind<WithItem<&CEntity::DeActivateGameItem>>},
		{"IsGameItemActive", Bind<AskForItem<&CEntity::IsGameItemActive>>},
		{"BlockSpecialAbilities", Bind<&CPlayer::BlockSpecialAbilities>},
		{"BlockManualStatis", Bind<&CPlayer::BlockManualStatis>},
		{"SetOrigin", Bind<SetPlayerOrigin>},
		{"AIT_EvalVisibility", Bind<[](CPlayer& self, CEntity& target) { return self.AIT_EvalVisibility(&target); }>},
		{"IsShellShocked", Bind<[](CPlayer& self) { return (self.m_dwPlayerFlags & PLF_SHELL_SHOCKED) != 0; }>},
		{"SetVyrnDamageMode", Bind<SetVyrnDamageMode>},
		{"GetSpeedKoef", Getter<&CPlayer::m_fSpeedKoef>},
		{"SetSpeedKoef", Setter<&CPlayer::m_fSpeedKoef>},
		{"GetEmotionSystem", Bind<[](CPlayer& self) { return ViewOf<&CPlayer::m_EmotionSystem>(self); }>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CPlayer>, "CPlayer", "CMonster"), METHODS);
}
