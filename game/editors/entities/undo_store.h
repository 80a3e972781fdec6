// Undo and redo for the places and sizes of edited objects.
#pragma once

#include "game/entities/entity_ref.h"

// The state of an object before a step of editing.
struct TEntitySnapshot {
	i32 operation = -1; // number of the step, chosen by whoever records it
	TEntityRef entity;
	QEuler angles;
	QVec3 origin;
	BBox localBox;
};

class CStack {
public:
	CStack() = default;
	~CStack() { Clear(); }
	CStack(const CStack&) = delete;
	CStack& operator=(const CStack&) = delete;

	// Without memory the list stays unchanged, with a message.
	void Push(const TEntitySnapshot& snapshot);
	bool Pop(TEntitySnapshot& out); // false when it is empty
	void Clear();

private:
	struct Node {
		TEntitySnapshot snapshot;
		Node* next;
	};
	Node* m_pHead = nullptr;
};

class CUndoStore {
public:
	// Call this before the entity is changed. Steps that have been undone can then no longer be redone.
	void Record(CEntity& entity, i32 operation);
	void Undo() { Step(m_Undo, m_Redo); }
	void Redo() { Step(m_Redo, m_Undo); }

private:
	void Step(CStack& from, CStack& to);

	CStack m_Undo;
	CStack m_Redo;
	TEntitySnapshot m_Current; // the last state that was recorded or restored
};
