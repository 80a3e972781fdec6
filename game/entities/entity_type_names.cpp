// Converts type bits to keywords and back.
#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/bits.h"
#include "game/entities/entity_types.h"
#include "game/entities/manager/entity_manager.h"

void CEntityManager::RegisterTypeKeyword(const char* keyword, u32 type) {
	if (type == 0) {
		return;
	}
	m_TypeKeywords.Remove(keyword);
	m_TypeKeywords.Insert(keyword, type);
	CopyText(m_TypeNames[LowestSetBit(type)], keyword);
}

u32 CEntityManager::GetTypeMaskByName(const char* keyword) {
	const intptr_t type = m_TypeKeywords.Find(keyword, 0);
	if (type == 0) {
		gm->Printf("Unknown entity type '%s'", keyword);
		return ET_INVALID_TYPE;
	}
	return u32(type);
}

const char* CEntityManager::GetTypeKeyword(u32 type) {
	return type ? m_TypeNames[LowestSetBit(type)] : "BAD_TYPE";
}

const char* CEntityManager::GetTypeName(u32 mask) {
	static char names[256];
	i32 length = 0;
	names[0] = '\0';
	for (; mask; mask &= mask - 1) {
		length += FormatText(names + length, sizeof names - size_t(length), "%s ", m_TypeNames[LowestSetBit(mask)]);
	}
	return names;
}

u32 CEntityManager::GetTypeMaskFromList(const CVarsContainer* keywords) {
	u32 mask = 0;
	for (i32 i = 0; keywords && i < keywords->count; i++) {
		TShortString keyword;
		keyword.Set(keywords->GetString(i));
		mask |= GetTypeMaskByName(keyword.text);
	}
	return mask;
}
