// Places and sizes of edited objects, to go back to and forth again.
#pragma once

#include "game/entities/entity_ref.h"

// An object before a step of editing.
struct TEntitySnapshot {
	i32 operation = -1; // whoever records the step chooses the number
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

	// Without memory it stays as it is, and says so.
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
	// To be called before the entity is changed. What was taken back until then can't be repeated any more.
	void Record(CEntity& entity, i32 operation);
	void Undo() { Step(m_Undo, m_Redo); }
	void Redo() { Step(m_Redo, m_Undo); }

private:
	void Step(CStack& from, CStack& to);

	CStack m_Undo;
	CStack m_Redo;
	TEntitySnapshot m_Current; // what was recorded or restored last
};
