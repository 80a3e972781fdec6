#include "game/objects/items/item.h"

#include "game/entities/entity_pool.h"

static EntityPool<CItem, 251> s_Pool;

CItem::CItem() {
	m_dwType = ET_ITEM;
}

void* CItem::operator new(size_t size) noexcept {
	return s_Pool.Take();
}

void CItem::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CItem::InitPool() {
	s_Pool.Relink();
}
