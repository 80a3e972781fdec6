// Descriptions of things that players carry but that aren't entities.
#pragma once

#include "engine/game_export.h"

// There is one, g_pItemsMgr, from InitGame to ShutdownGame. It reads "scripts/items.imgr" once.
class CGameItemsMgr final : public IGameItems {
public:
	static constexpr i32 CAPACITY = 96;

	~CGameItemsMgr();

	const GameItemInfo* FindById(i32 id) override { return id >= 0 && id < m_nItems ? &m_Items[id] : nullptr; }
	const GameItemInfo* FindByName(const char* name) override;
	const GameItemInfo* GetByIndex(i32 index) override { return &m_Items[index]; }
	i32 GetCount() override { return m_nItems; }
	void Load() override;
	void RegisterResources() override;
	bool IsRegistered() override { return m_bRegistered; }

private:
	GameItemInfo m_Items[CAPACITY];
	i32 m_nItems = 0;
	bool m_bRegistered = false;
};

extern CGameItemsMgr* g_pItemsMgr;
