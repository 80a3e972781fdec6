#include "game/editors/entities/undo_store.h"

#include "engine/game_import.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"

void CStack::Push(const TEntitySnapshot& snapshot) {
	Node* node = MakeObject<Node>(TAG_LEVEL, snapshot, m_pHead);
	if (!node) {
		gm->Printf("CStack::Push() : Out of memory");
		return;
	}
	m_pHead = node;
}

bool CStack::Pop(TEntitySnapshot& out) {
	Node* node = m_pHead;
	if (!node) {
		return false;
	}
	out = node->snapshot;
	m_pHead = node->next;
	DeleteObject(node);
	return true;
}

void CStack::Clear() {
	for (TEntitySnapshot dropped; Pop(dropped);) {
	}
}

void CUndoStore::Record(CEntity& entity, i32 operation) {
	m_Current = {operation, entity.GetRef(), entity.angles, entity.origin, *entity.GetLocalBox()};
	m_Undo.Push(m_Current);
	m_Redo.Clear();
}

void CUndoStore::Step(CStack& from, CStack& to) {
	TEntitySnapshot snapshot;
	if (!from.Pop(snapshot)) {
		return;
	}
	CEntity* entity = snapshot.entity.Get();
	if (!entity) {
		from.Clear();
		return;
	}
	entity->SetOrigin(snapshot.origin);
	entity->SetLocalBox(snapshot.localBox);
	entity->SetEuler(snapshot.angles);
	to.Push(m_Current);
	m_Current = snapshot;
}
